// The file has these parts, in this order: header, parameters, first cross references, hint stream, what is
// needed to open the document, the first page, the other pages, the rest, main cross references. The parts in
// front of the hint stream get enough room before their contents are known, and are filled up with blanks. So
// every position is known as soon as the objects are measured.

#include "linearizer/linearization.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <ostream>
#include <sstream>
#include <utility>

#include "linearizer/hintTables.h"
#include "pdfbase/io/crossReferenceWriter.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/contentSecurity.h"

namespace PDF_Linearizer {

using namespace PDF_Base;

namespace {

constexpr std::int64_t largestPosition = std::numeric_limits<std::uint32_t>::max();

// About this many bytes of measured objects are kept in memory. The file gets these bytes later, so the
// objects aren't read a second time.
constexpr std::int64_t mostKept = 8 * 1024 * 1024;

// With this many objects, plain cross references have 100 kB, and some viewers fetch all of them before they
// show the first page. Packed into streams, they have a tenth of that.
constexpr std::size_t manyObjects = 5000;

// Tells the writer which number the object behind a reference has in the new file.
class NewNumbers : public ReferenceNumbers {
public:
    NewNumbers(const FileContents& contents, const ObjectUse& use, const FileLayout& layout)
        : contents_(contents), use_(use), layout_(layout) {}

    std::optional<IndirectObj> numberOf(const PDFIndirect& reference) const override {
        const auto plain = contents_.numberOf(reference);
        const ObjectUse::Index object = plain ? use_.find(*plain) : ObjectUse::none;
        const unsigned number = object == ObjectUse::none ? 0 : layout_.numberOf(object);
        return number == 0 ? std::nullopt : std::optional(IndirectObj(number, 0));
    }

private:
    const FileContents& contents_;
    const ObjectUse& use_;
    const FileLayout& layout_;
};

PDFSmartPtr<PDFStream> flateStream(std::string_view content) {
    const auto parameters = makeObject<PDFDictionary>();
    parameters->setValue("/Filter", "/FlateDecode", true);
    const auto stream = makeObject<PDFStream>(parameters.get());
    stream->storeContent(std::vector<std::uint8_t>(content.begin(), content.end()));
    stream->setIsDecodedStream(true);  // the writer compresses it
    return stream;
}

void padTo(std::string& text, std::int64_t length) {
    constexpr std::string_view lineEnd = "\r\n";
    const auto end = static_cast<std::size_t>(length) - lineEnd.size();
    if (text.size() > end) {
        throw Failure(Failure::WRITING, "no room in front of the file");
    }
    text.resize(end, ' ');
    text += lineEnd;
}

bool opensWithBookmarks(PreparedObjects& objects) {
    const PDFSmartPtr<PDFDictionary> catalog(objects.load(objects.catalog()).get());
    const auto* const mode = catalog ? followed<PDFName>(catalog->getValueOf("/PageMode")) : nullptr;
    return mode && *mode == "/UseOutlines";
}

class LinearFile {
public:
    LinearFile(FileContents& contents, const LinearizationOptions& options)
        : contents_(contents),
          options_(options),
          objects_(contents),
          use_(objects_),
          packsObjects_(options.packsObjects.value_or(
              contents.comesPacked() || (use_.objects().size() >= manyObjects && contents.mayBePacked()))),
          firstPage_(options.firstPage >= 1 && options.firstPage <= objects_.pages().size()
                         ? options.firstPage - 1
                         : 0),
          sections_(arrangeSections(use_, objects_, firstPage_, opensWithBookmarks(objects_))),
          layout_(use_, sections_, packsObjects_),
          numbers_(contents, use_, layout_) {
        const auto* const encrypt = objectAs<PDFIndirect>(contents.trailer().getValueOf("/Encrypt"));
        if (auto& filters = contents.security().filters) {
            filters->encryptObject =
                encrypt ? numbers_.numberOf(*encrypt).value_or(IndirectObj()) : IndirectObj();
        }
        makeHeader();
    }

    void measure() {
        std::int64_t total = 0;
        std::ostringstream text;
        PDFWriter writer(text, numbers_, contents_.security(), form(false));
        PDFWriter counter(text, numbers_, contents_.security(), form(true));
        for (FileItem& item : layout_.items) {
            const bool isContent = !item.isObjectStream && use_.objects()[item.objects.front()].isStream;
            const bool isKept = !isContent && writer.position() < mostKept;
            PDFWriter& used = isKept ? writer : counter;
            const std::int64_t start = used.position();
            writeItem(used, item);
            item.length = used.position() - start;
            total += item.length;
            if (isKept) {
                writer.finish();
                item.text = text.str();
                text.str({});
            }
        }
        checkLength(total);
        frontLength_ = frontPosition_ + roomForReferences();
        makeHintStream();
        const std::int64_t endOfItems = frontLength_ + hintLength() + total;
        checkLength(endOfItems);
        makeMainReferences(endOfItems);
        fileLength_ = endOfItems + static_cast<std::int64_t>(mainReferences_.size());
        checkLength(fileLength_);
        makeFront(endOfItems);
    }

    void write(std::ostream& output) {
        PDFWriter writer(output, numbers_, contents_.security(), form(false));
        writer.put(contents_.preamble());
        writer.put(front_);
        writer.put(hintStream_);
        std::int64_t expected = preambleLength() + frontLength_ + hintLength();
        for (const FileItem& item : layout_.items) {
            checkPosition(writer, expected);
            if (item.text.empty()) {
                writeItem(writer, item);
            } else {
                writer.put(item.text);
            }
            expected += item.length;
        }
        checkPosition(writer, expected);
        writer.put(mainReferences_);
        writer.finish();
    }

    std::map<IndirectObj, std::int64_t> positions() const {
        std::map<IndirectObj, std::int64_t> positions;
        std::int64_t position = preambleLength() + frontLength_ + hintLength();
        for (const FileItem& item : layout_.items) {
            if (!item.isObjectStream) {
                positions.emplace(use_.objects()[item.objects.front()].reference, position);
            }
            position += item.length;
        }
        return positions;
    }

    std::map<IndirectObj, unsigned> numbers() const {
        std::map<IndirectObj, unsigned> numbers;
        for (ObjectUse::Index object = 0; object < use_.objects().size(); ++object) {
            if (layout_.numberOf(object) != 0) {
                numbers.emplace(use_.objects()[object].reference, layout_.numberOf(object));
            }
        }
        return numbers;
    }

private:
    PDFWriter::StreamForm form(bool onlyMeasures) const {
        PDFWriter::StreamForm form = contents_.streamForm();
        form.hasFixedLengths = true;
        form.onlyMeasures = onlyMeasures;
        return form;
    }

    static void checkLength(std::int64_t length) {
        if (length > largestPosition) {
            throw Failure(Failure::UNSUPPORTED, "too long to be optimised");
        }
    }
    // Throws when the next item wouldn't begin where the cross references and the hints say.
    static void checkPosition(const PDFWriter& writer, std::int64_t expected) {
        if (writer.position() != expected) {
            throw Failure(Failure::WRITING, "the document changed while it was written");
        }
    }

    std::int64_t preambleLength() const { return static_cast<std::int64_t>(contents_.preamble().size()); }
    std::int64_t hintLength() const { return static_cast<std::int64_t>(hintStream_.size()); }

    PDFSmartPtr<PDFObject> load(ObjectUse::Index object) {
        const auto loaded = objects_.load(use_.objects()[object].reference);
        if (!loaded) {
            throw Failure(Failure::READING, "The document can't be read any more");
        }
        return loaded;
    }

    void writeItem(PDFWriter& writer, const FileItem& item) {
        const IndirectObj number(item.number, 0);
        if (item.isObjectStream) {
            writer.writeIndirect(number, *packed(item));
            return;
        }
        const ObjectUse::Index object = item.objects.front();
        contents_.write(writer, use_.objects()[object].reference, number, *load(object));
    }

    // Makes the object stream of an item. In an encrypted file, the whole stream is encrypted, and not each
    // object in it.
    PDFSmartPtr<PDFStream> packed(const FileItem& item) {
        std::ostringstream text;
        PDFWriter writer(text, numbers_, contents_.security(), form(false));
        std::string places;
        for (const ObjectUse::Index object : item.objects) {
            places +=
                std::to_string(layout_.numberOf(object)) + ' ' + std::to_string(writer.position()) + ' ';
            writer.writeObject(load(object).get());
            writer.put("\n");
        }
        writer.finish();
        const auto stream = flateStream(places + text.str());
        stream->getParam()->setValue("/Type", "/ObjStm", true);
        stream->getParam()->setValue("/N", static_cast<long>(item.objects.size()));
        stream->getParam()->setValue("/First", static_cast<long>(places.size()));
        return stream;
    }

    void makeHeader() {
        const std::string lowest = packsObjects_ ? "%PDF-1.5" : "%PDF-1.3";
        front_ = std::max(contents_.version(), lowest) + "\r%\xE2\xE3\xCF\xD3\r\n";
        constexpr std::int64_t usualPosition = 266;
        constexpr std::int64_t roomForParameters = 200;
        // Viewers look for the parameters in the first 1,024 bytes only, and some can't open a file whose
        // parameters stand behind them.
        constexpr std::int64_t searched = 1024;
        const std::int64_t room = searched - preambleLength() - std::ssize(front_) - roomForParameters;
        const std::string comments =
            options_.comments.substr(0, static_cast<std::size_t>(std::max<std::int64_t>(room, 0)));
        front_ += comments.substr(0, comments.rfind('\n') + 1);  // whole lines only
        headerLength_ = static_cast<std::int64_t>(front_.size());
        // The place of the first cross references. Comments may move it further back.
        frontPosition_ = std::max(usualPosition, headerLength_ + roomForParameters);
    }

    std::string parameters(std::int64_t endOfItems) const {
        std::int64_t endOfFirstPage = frontLength_ + hintLength();
        for (std::size_t item = 0; item < layout_.frontEnd; ++item) {
            endOfFirstPage += layout_.items[item].length;
        }
        const ObjectUse::Index page = use_.find(objects_.pages()[firstPage_]);
        const auto entry = [](const char* key, std::int64_t value) { return key + std::to_string(value); };
        return std::to_string(layout_.parametersNumber) + " 0 obj\r\n<</Linearized 1" +
               entry("/L ", fileLength_) + entry("/H [ ", frontLength_) + entry(" ", hintLength()) + "]" +
               entry("/O ", layout_.numberOf(page)) + entry("/E ", endOfFirstPage) +
               entry("/N ", static_cast<std::int64_t>(objects_.pages().size())) +
               entry("/T ", endOfItems + firstRow_) +
               (firstPage_ == 0 ? "" : entry("/P ", static_cast<std::int64_t>(firstPage_))) +
               ">>\r\nendobj\r";
    }

    // --- cross references

    template <typename Write>
    std::string written(Write&& write) {
        std::ostringstream text;
        PDFWriter writer(text, numbers_, contents_.security(), form(false));
        write(writer);
        writer.finish();
        return text.str();
    }

    // Returns the cross references for the items from `begin` to `end` - 1. The first of these items stands
    // at `position`.
    CrossReferenceRows rowsOf(std::size_t begin, std::size_t end, std::int64_t position) const {
        CrossReferenceRows rows;
        for (std::size_t i = begin; i < end; ++i) {
            const FileItem& item = layout_.items[i];
            rows[item.number] = {1, position, 0};
            position += item.length;
            for (unsigned index = 0; item.isObjectStream && index < item.objects.size(); ++index) {
                rows[layout_.numberOf(item.objects[index])] = {2, item.number, index};
            }
        }
        return rows;
    }

    // Returns a section of cross references, and behind it "startxref" with the position `start`.
    std::string references(PDFDictionary& trailer, const CrossReferenceRows& rows, unsigned size,
                           unsigned number, std::int64_t start) {
        if (packsObjects_) {
            trailer.setValue("/Type", "/XRef", true);
        }
        return written([&](PDFWriter& writer) { writeSection(writer, trailer, rows, size, number); }) +
               "\r\nstartxref\r\n" + std::to_string(start) + "\r\n%%EOF\r\n";
    }

    void makeMainReferences(std::int64_t position) {
        std::int64_t start = position - lengthBehindFront();
        CrossReferenceRows rows = rowsOf(layout_.frontEnd, layout_.items.size(), start);
        rows[0] = {0, 0, packsObjects_ ? 0U : 65'535U};
        if (packsObjects_) {
            rows[layout_.mainReferencesNumber] = {1, position, 0};
        }
        const auto trailer = makeObject<PDFDictionary>();
        if (PDFObject* const identifiers = contents_.trailer().getValueOf("/ID")) {
            trailer->put("/ID", identifiers->clone(true));
        }
        mainReferences_ = references(*trailer, rows, layout_.parametersNumber, layout_.mainReferencesNumber,
                                     frontPosition_);
        // The parameter /T is the position of the last character in front of the first row. When the cross
        // references are a stream, /T is the position of this stream.
        firstRow_ =
            packsObjects_ ? 0 : static_cast<std::int64_t>(mainReferences_.find("0000000000 65535")) - 1;
    }

    std::int64_t lengthBehindFront() const {
        std::int64_t length = 0;
        for (std::size_t item = layout_.frontEnd; item < layout_.items.size(); ++item) {
            length += layout_.items[item].length;
        }
        return length;
    }

    std::string frontReferences(std::int64_t mainPosition) {
        CrossReferenceRows rows = rowsOf(0, layout_.frontEnd, frontLength_ + hintLength());
        rows[layout_.parametersNumber] = {1, headerLength_, 0};
        rows[layout_.hintsNumber] = {1, frontLength_, 0};
        if (packsObjects_) {
            rows[layout_.frontReferencesNumber] = {1, frontPosition_, 0};
        }
        const PDFSmartPtr<PDFObject> copy = contents_.trailer().clone(true);
        auto& trailer = *objectAs<PDFDictionary>(copy.get());
        const auto previous = makeObject<PDFNumeric>(static_cast<long>(mainPosition));
        // PDFNumeric rounds numbers above 2,147,483,647.
        previous->keepSourceText(std::to_string(mainPosition));
        trailer.put("/Prev", previous.get());
        return references(trailer, rows, layout_.size, layout_.frontReferencesNumber, 0);
    }

    // Returns how many bytes are kept free for the first cross references. This is enough for any positions.
    std::int64_t roomForReferences() {
        constexpr std::int64_t rowLength = 20;
        constexpr std::int64_t roomForTrailer = 400;
        const auto items = static_cast<std::int64_t>(layout_.frontEnd);
        const std::int64_t usual = rowLength * (items + 3) + roomForTrailer;
        auto needed = static_cast<std::int64_t>(frontReferences(largestPosition).size());
        if (packsObjects_) {
            constexpr std::int64_t longestRow = 8;
            const std::int64_t rows = (layout_.size - layout_.parametersNumber) * longestRow;
            needed += rows + rows / 1000 + 100;  // in case nothing can be compressed
        }
        return std::max(usual, needed + 2);
    }

    void makeHintStream() {
        const HintTables hints = makeHintTables(layout_, sections_, frontLength_);
        const auto stream = flateStream(hints.bytes);
        for (const auto& [key, offset] : hints.offsets) {
            stream->getParam()->setValue(key, static_cast<long>(offset));
        }
        hintStream_ = written([&](PDFWriter& writer) {
            writer.writeIndirect({layout_.hintsNumber, 0}, *stream);
        });
    }

    void makeFront(std::int64_t mainPosition) {
        front_ += parameters(mainPosition);
        padTo(front_, frontPosition_);
        front_ += frontReferences(mainPosition);
        padTo(front_, frontLength_);
    }

    FileContents& contents_;
    const LinearizationOptions& options_;
    PreparedObjects objects_;
    ObjectUse use_;
    const bool packsObjects_;
    const std::size_t firstPage_;
    const Sections sections_;
    FileLayout layout_;
    NewNumbers numbers_;

    // All positions count from the header.
    std::int64_t headerLength_ = 0;
    std::int64_t frontPosition_ = 0;  // the position of the first cross references
    std::int64_t frontLength_ = 0;    // the position of the hint stream
    std::int64_t firstRow_ = 0;       // the position for /T, but counted from the start of `mainReferences_`
    std::int64_t fileLength_ = 0;
    std::string front_;
    std::string hintStream_;
    std::string mainReferences_;
};

}  // namespace

Linearization::Linearization(LinearizationOptions options) : options_(std::move(options)) {}
Linearization::~Linearization() = default;

std::map<IndirectObj, std::int64_t> Linearization::write(FileContents& contents, std::ostream& output) {
    numbers_.clear();
    LinearFile file(contents, options_);
    file.measure();
    file.write(output);
    numbers_ = file.numbers();
    return file.positions();
}

unsigned Linearization::newNumber(const IndirectObj& reference) const {
    const auto found = numbers_.find(reference);
    return found == numbers_.end() ? 0 : found->second;
}

}  // namespace PDF_Linearizer
