/*
 * Walks from the pages to all streams with commands that it can reach, and stops at the first
 * thing on which readers may differ. isPassed() takes the pages first: their contents are read at
 * once, while references to forms, patterns, glyphs, masks and looks are put in forms_. It then
 * works off that list, to which each form may add more. Any difference clears isAlike_, which is
 * never set again and ends both loops. Other threads read large streams, and their answers are
 * collected before the result is given. All reading is charged to one budget.
 */
#include "pdfbase/page/contentsCheck.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <deque>
#include <future>
#include <map>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/contentReading.h"
#include "pdfbase/page/statedValues.h"
#include "pdfbase/signature/pictureData.h"
#include "platform/inflater.h"

namespace PDF_Base {

namespace {

// The entries on the way to forms and what is like them. "*" stands for all, and in front of a stream for
// nothing.
using Path = std::span<const std::string_view>;

// seen_ uses the address of the remaining steps as their identity, so each path needs an array of
// its own that lives as long as the check. That way the same /Resources can be walked once for
// forms and once more for fonts.
constexpr std::string_view inForms[] = {"/Resources", "/XObject", "*"};
constexpr std::string_view inPatterns[] = {"/Resources", "/Pattern", "*"};
constexpr std::string_view inGlyphs[] = {"/Resources", "/Font", "*", "/CharProcs", "*"};
constexpr std::string_view inMasks[] = {"/Resources", "/ExtGState", "*", "/SMask", "/G"};
constexpr std::string_view inLooks[] = {"/Annots", "*", "/AP", "/N", "*"};
constexpr std::string_view inPages[] = {"/Contents", "*"};

// What leads on from annotations, fonts, masks and states, whose values count, too.
constexpr std::string_view leadingOn[] = {"/AP", "/CharProcs", "/G", "/SMask"};

// What streams may still be unpacked to.
using Budget = std::atomic<std::int64_t>;

void take(Budget& budget, std::size_t bytes) {
    // The test uses the result of this one subtraction. Reading the budget again could give a
    // value that another thread has changed in the meantime.
    if ((budget -= static_cast<std::int64_t>(bytes)) < 0) {
        UnpackingBudget::fail();
    }
}

void read(ContentReading& reading, ByteView text) {
    reading.read({reinterpret_cast<const char*>(text.data()), text.size()});
}

// In small pieces, since memory that wasn't used before costs more time than reading. False when the data is
// damaged: what comes before that place is read. Nobody minds a wrong checksum.
bool readFlate(ContentReading& reading, ByteView bytes, Budget& budget) {
    constexpr std::size_t headerSize = 2, usualSize = std::size_t{1} << 17, mostSize = std::size_t{1} << 22;
    quillmark::Inflater inflater(quillmark::Inflater::Format::RAW, maximumFilterOutput);
    // The raw format knows neither the two header bytes of zlib nor its checksum, so the header is
    // cut off here. The minimum keeps subspan() in range for streams of fewer than two bytes.
    inflater.give(bytes.subspan(std::min(headerSize, bytes.size())));
    std::string text;
    std::size_t wanted = usualSize;
    for (ByteView piece = inflater.next(); !piece.empty() && !reading.isDifferent();
         piece = inflater.next()) {
        take(budget, piece.size());
        text.append(reinterpret_cast<const char*>(piece.data()), piece.size());
        if (text.size() >= wanted) {
            const std::size_t blank = text.find_last_of(" \r\n") + 1;  // 0 when there is none
            // The cut is behind the last blank, so that no word is divided. Without any blank
            // nothing is read yet, and more text is gathered, up to 4 MiB, where a cut inside a
            // word is accepted.
            const std::size_t end = text.size() < mostSize ? blank : text.size();
            reading.read(std::string_view(text).substr(0, end));
            text.erase(0, end);
            // What is left over or unfinished is gone through again next time, so the next piece
            // has to grow with it, or the time would grow with the square of the length. When 128
            // KiB hold no blank, for example, the next try waits for 256 KiB.
            wanted = std::max({usualSize, 2 * text.size(), reading.unfinished()});
        }
    }
    reading.read(text);
    return inflater.state() == quillmark::Inflater::State::END;
}

class ContentsCheck {
public:
    explicit ContentsCheck(PDFDocImpl& document)
        : document_(document),
          values_(document.owner),
          budget_(static_cast<std::int64_t>(document.source.unpacking.left())) {}

    bool isPassed();

private:
    // Nothing that is only looked at stays in memory, if it isn't to be kept. What is used is a reference
    // where the object is one.
    template <typename Use>
    void visit(PDFObject* value, Use use, bool isKept = false) {
        const auto* const reference = objectAs<PDFIndirect>(value);
        XRefEntries& entries = document_.source.xrefEntries;
        const auto entry = reference ? entries.find(reference->getReference()) : entries.end();
        // An inner visit to the same object finds it loaded and leaves it alone. Only the visit
        // that loaded it drops it, so `use` must not keep pointers into the object.
        const bool wasLoaded = entry == entries.end() || entry->second.object;
        PDFObject* const object = followed(value, document_.owner);
        PDFObject* const link =
            object && entry != entries.end() ? objectAs<PDFIndirect>(entry->second.object.get()) : nullptr;
        // When the object is itself only a reference, `use` gets that reference and not what it
        // leads to. The callers then start again with it, so that isNew() sees each link of such a
        // chain and a circle ends.
        use(link ? link : object);
        if (!wasLoaded && !isKept) {
            entry->second.object = nullptr;
        }
    }

    bool isNew(PDFObject* value, Path rest);
    void findForms(PDFObject* value, Path path);
    void findFormsOf(PDFDictionary* owner);
    bool hasStates(PDFObject* look);
    bool hasPlainLook(PDFDictionary& annotation);
    bool hidesInherited(PDFPage& page, PDFDictionary& dictionary) const;
    void checkPage(PDFPage& page);
    void checkContents(PDFObject* value);
    void checkForm(const IndirectObj& reference);
    void checkStream(const PDFStream& stream);
    void readPart(PDFObject* value, ContentReading& reading);
    void readStream(const PDFStream& stream, ContentReading& reading);
    bool isPlainFlate(const PDFStream& stream) const;
    void finishOldest();

    PDFDocImpl& document_;
    StatedValues values_;
    Budget budget_;
    std::set<std::pair<IndirectObj, const std::string_view*>> seen_;  // with the rest of the path
    std::set<const PDFDictionary*> seenPages_, seenNodes_;            // which stay in memory
    std::vector<IndirectObj> forms_;                                  // to be read
    std::set<IndirectObj> freshParts_;        // that pages may share: nothing in them is odd or unfinished
    std::map<IndirectObj, bool> haveStates_;  // looks, which annotations may share
    bool isAlike_ = true;
    // Being the last member, this is destroyed first. The future of a thread begun by std::async
    // waits for it there, while budget_, which the thread still uses, exists.
    std::deque<std::future<bool>> begun_;  // streams that other threads read; ends first
};

// Thousands of pages may share what has thousands of entries.
bool ContentsCheck::isNew(PDFObject* value, Path rest) {
    // Null is never new, and a direct value always is, since it has no number to remember. With no
    // steps left the key holds null instead of an address, so a form that is reached on several
    // paths is listed only once.
    const auto* const reference = objectAs<PDFIndirect>(value);
    return value && (!reference ||
                     seen_.emplace(reference->getReference(), rest.empty() ? nullptr : rest.data()).second);
}

void ContentsCheck::findForms(PDFObject* value, Path path) {
    if (!isNew(value, path)) {
        return;
    }
    if (path.empty()) {
        // Streams are always objects of their own, so a direct value here can't be a form and is
        // passed over.
        if (const auto* const reference = objectAs<PDFIndirect>(value)) {
            forms_.push_back(reference->getReference());
        }
        return;
    }
    visit(value, [&](PDFObject* object) {
        auto* const dictionary = objectAs<PDFDictionary>(object);
        if (dictionary && path[0] == "*") {
            for (const auto& [name, element] : dictionary->entries()) {
                findForms(element.get(), path.subspan(1));
            }
        } else if (dictionary) {
            // The next key tells what the dictionary is: before "/AP" it is an annotation, before
            // "/CharProcs" a font. It is checked even when it lacks that key.
            isAlike_ = isAlike_ &&
                       (std::ranges::count(leadingOn, path[0]) == 0 || values_.arePlain(*dictionary)) &&
                       (path[0] != "/AP" || hasPlainLook(*dictionary));
            findForms(dictionary->getValueOf(PDFName(std::string(path[0]))), path.subspan(1));
        } else if (const auto* const list = objectAs<PDFObjectArray>(object)) {
            for (const auto& element : list->elements) {
                findForms(element.get(), path.subspan(1));
            }
        } else if (objectAs<PDFStream>(object)) {
            // The value is handed on, not the object, because only a reference can be put in
            // forms_. For a look directly under /N, this uses up the "*", and the empty path lists
            // the stream.
            findForms(value, path.subspan(1));
        } else if (objectAs<PDFIndirect>(object)) {
            findForms(object, path);
        }
    });
}

bool ContentsCheck::hasStates(PDFObject* look) {
    const auto* const reference = objectAs<PDFIndirect>(look);
    const auto known = reference ? haveStates_.find(reference->getReference()) : haveStates_.end();
    if (known != haveStates_.end()) {
        return known->second;
    }
    bool isFound = false;
    visit(look, [&](PDFObject* object) {
        // A stream under /N is a single look and has no states. A dictionary there has one entry
        // for each state.
        const auto* const states = followed<PDFDictionary>(object, document_.owner);
        isFound = states && !states->entries().empty();
    });
    if (reference) {
        haveStates_.emplace(reference->getReference(), isFound);
    }
    return isFound;
}

// Readers differ on the state of an annotation that has several looks and doesn't name one.
bool ContentsCheck::hasPlainLook(PDFDictionary& annotation) {
    const auto* const looks = entry<PDFDictionary>(&annotation, "/AP", document_.owner);
    return !looks || !hasStates(looks->getValueOf("/N")) ||
           isPresent(entry(&annotation, "/AS", document_.owner));
}

void ContentsCheck::findFormsOf(PDFDictionary* owner) {
    for (const Path path : {Path(inForms), Path(inPatterns), Path(inGlyphs), Path(inMasks)}) {
        findForms(owner->getValueOf(PDFName(std::string(path[0]))), path.subspan(1));
    }
}

bool ContentsCheck::isPlainFlate(const PDFStream& stream) const {
    PDFDictionary* const parameters = stream.getParam();
    PDFObject* filter = entry(parameters, "/Filter", document_.owner);
    // A list with one filter means the same as the filter alone. Longer lists, and streams with
    // parameters such as predictors, take the general way in readStream().
    if (const auto* const list = objectAs<PDFObjectArray>(filter); list && list->elements.size() == 1) {
        filter = followed(list->elements[0].get(), document_.owner);
    }
    const auto* const name = objectAs<PDFName>(filter);
    return name && *name == "/FlateDecode" && !stream.isDecodedStream() &&
           !isPresent(parameters->getValueOf("/DecodeParms"));
}

void ContentsCheck::readStream(const PDFStream& stream, ContentReading& reading) {
    const ByteView bytes = stream.bytes();
    bool isWhole = true;
    isAlike_ = isAlike_ && hasPlainPacking(*stream.getParam(), document_.owner);
    if (!isAlike_) {
        return;
    }
    // The unfinished text is charged again with each part, because it is read again with each.
    // Otherwise thousands of tiny parts behind one long open text would cost much time and hardly
    // any budget.
    take(budget_, bytes.size() + reading.unfinished());  // much of it may stand for nothing
    if (isPlainFlate(stream)) {
        isWhole = readFlate(reading, bytes, budget_);
        isAlike_ = isAlike_ && (isWhole || !hasOpenPicture(bytes));
    } else if (stream.isDecodedStream() || !isPresent(stream.getParam()->getValueOf("/Filter"))) {
        read(reading, bytes);
    } else {
        PDFFilter filters;
        filters.read(stream.getParam());
        std::vector<std::uint8_t> text;
        const auto [result, work] = CountedDecoding(filters, bytes, text, mostContents(bytes.size()));
        take(budget_, result == FILTER_NO_MEMORY ? maximumFilterOutput : work);
        read(reading, text);
        isWhole = result == FILTER_SUCCESS;
        isAlike_ = isAlike_ && !lacksPictureData({reinterpret_cast<const char*>(text.data()), text.size()});
    }
    // What readers make of damaged data differs anyway, and is nobody's intention: the next part is read for
    // itself.
    if (!isWhole && !reading.isDifferent()) {
        // readFlate() also returns false when it stopped early at a difference. Starting anew is
        // only for data that is really damaged.
        reading.startAnew();
    }
}

void ContentsCheck::readPart(PDFObject* value, ContentReading& reading) {
    const auto* const reference = objectAs<PDFIndirect>(value);
    const bool wasFresh = reading.isFresh();
    // A part that was once read from a fresh state and left it fresh would change nothing now, so
    // it needn't be read again. After an unfinished part it must be, since its words may then mean
    // something else.
    if (!reference || (wasFresh && freshParts_.contains(reference->getReference()))) {
        return;
    }
    // The last argument is true from the second visit on. A part used once is dropped at once,
    // while one that proves to be shared stays in memory and isn't loaded for each page.
    visit(
        value,
        [&](PDFObject* object) {
            if (const auto* const stream = followed<PDFStream>(object, document_.owner)) {
                reading.beginPart();
                readStream(*stream, reading);
            }
        },
        !isNew(value, Path(inPages).subspan(1)));
    if (wasFresh && reading.isFresh()) {
        freshParts_.insert(reference->getReference());
    }
}

// One that stands for itself. Another thread reads a large one.
void ContentsCheck::checkStream(const PDFStream& stream) {
    constexpr std::size_t large = std::size_t{1} << 16, mostThreads = 4;
    const ByteView bytes = stream.bytes();
    if (bytes.size() < large || !isPlainFlate(stream)) {
        ContentReading reading;
        readStream(stream, reading);
        isAlike_ = isAlike_ && !reading.isDifferent();
        return;
    }
    isAlike_ = isAlike_ && hasPlainPacking(*stream.getParam(), document_.owner);
    take(budget_, bytes.size());
    // At most four streams are under way, which also limits the copies in memory. The oldest is
    // waited for, even if a later one is done.
    if (begun_.size() == mostThreads) {
        finishOldest();
    }
    // The thread gets a copy, since visit() may drop the stream while it runs. It touches no
    // member but the atomic budget_ and returns its answer, so that isAlike_ is changed by the
    // calling thread alone.
    begun_.push_back(std::async([this, copy = std::vector(bytes.begin(), bytes.end())] {
        ContentReading reading;
        const bool isWhole = readFlate(reading, copy, budget_);
        return !reading.isDifferent() && (isWhole || !hasOpenPicture(copy));
    }));
}

void ContentsCheck::finishOldest() {
    // get() stands apart from the condition below, which would skip it once isAlike_ is false. It
    // also passes on an exception from the thread.
    const bool isAlike = begun_.front().get();
    begun_.pop_front();
    isAlike_ = isAlike_ && isAlike;
}

void ContentsCheck::checkContents(PDFObject* value) {
    if (!isNew(value, inPages)) {
        return;
    }
    visit(value, [this](PDFObject* object) {
        if (const auto* const stream = objectAs<PDFStream>(object)) {
            checkStream(*stream);
        } else if (const auto* const parts = objectAs<PDFObjectArray>(object)) {
            // All parts share one reading, because a text, bracket or word may begin in one part
            // and end in another.
            ContentReading reading;
            for (const auto& part : parts->elements) {
                readPart(part.get(), reading);
            }
            isAlike_ = isAlike_ && !reading.isDifferent();
        } else if (objectAs<PDFIndirect>(object)) {
            checkContents(object);
        }
    });
}

// Where the page's own value is of no use, some readers take the one from above.
bool ContentsCheck::hidesInherited(PDFPage& page, PDFDictionary& dictionary) const {
    const auto isAbove = [&](const char* key) {
        constexpr int deepestTree = 100;  // a circle ends there, too
        PDFDictionary* node = page.getParent(&dictionary);
        for (int level = 0; node && level < deepestTree && !isPresent(node->getValueOf(key)); ++level) {
            node = page.getParent(node);
        }
        return node && isPresent(node->getValueOf(key));
    };
    const auto box = numbersOf(&dictionary, "/MediaBox", document_.owner);
    // A box such as [0 0 0 792] has no width and is empty.
    const bool isEmpty = box && box->size() == 4 && ((*box)[0] == (*box)[2] || (*box)[1] == (*box)[3]);
    PDFObject* const resources = dictionary.getValueOf("/Resources");
    // Only a reference that leads to nothing is lost. A page without the key inherits in the usual
    // way, and nothing is hidden.
    const bool isLost = resources && !isPresent(followed(resources, document_.owner));
    return (isEmpty && isAbove("/MediaBox")) || (isLost && isAbove("/Resources"));
}

void ContentsCheck::checkPage(PDFPage& page) {
    PDFDictionary* const dictionary = page.getPageDic();
    if (!dictionary || !seenPages_.insert(dictionary).second) {
        return;
    }
    checkContents(dictionary->getValueOf("/Contents"));
    isAlike_ = isAlike_ && !hidesInherited(page, *dictionary);
    // A node that was seen before had everything above it visited, too, so the climb can end
    // there. This also ends circles.
    for (PDFDictionary* node = dictionary; node && seenNodes_.insert(node).second;
         node = page.getParent(node)) {
        isAlike_ = isAlike_ && values_.arePlain(*node);
        findFormsOf(node);  // some take what is missing from above
    }
    findForms(dictionary->getValueOf("/Annots"), Path(inLooks).subspan(1));
}

void ContentsCheck::checkForm(const IndirectObj& reference) {
    const PDFSmartPtr<PDFIndirect> value(
        new PDFIndirect(reference.number, reference.generation, document_.owner));
    visit(value.get(), [this](PDFObject* object) {
        const auto* const stream = objectAs<PDFStream>(object);
        isAlike_ = isAlike_ && (!stream || values_.arePlain(*stream->getParam()));
        const auto* const kind =
            stream ? entry<PDFName>(stream->getParam(), "/Subtype", document_.owner) : nullptr;
        // Patterns and glyphs have no /Subtype, so a missing one counts as a form. Pictures name
        // theirs and are left out.
        if (stream && (!kind || *kind == "/Form")) {
            checkStream(*stream);
            // This only adds to forms_, which isPassed() works off. Forms nested thousands deep
            // therefore don't nest calls.
            findFormsOf(stream->getParam());
        } else if (objectAs<PDFIndirect>(object)) {
            findForms(object, {});
        }
    });
}

bool ContentsCheck::isPassed() {
    const int pageCount = document_.owner->getPageNum();
    for (int number = 1; number <= pageCount && isAlike_; ++number) {
        if (PDFPage* const page = document_.owner->getPage(number)) {
            checkPage(*page);
        }
    }
    while (!forms_.empty() && isAlike_) {
        // A copy is needed, since the entry is removed and checkForm() may make the list grow.
        const IndirectObj next = forms_.back();
        forms_.pop_back();
        checkForm(next);
    }
    while (!begun_.empty()) {
        finishOldest();
    }
    return isAlike_;
}

}  // namespace

bool haveSameCommands(PDFDocument& document) {
    PDFDocImpl& state = *document.getDocImpl();
    const bool wasAmbiguous = state.source.isAmbiguous;  // much of what is read matters to nobody else
    const bool isPassed = ContentsCheck(state).isPassed();
    state.source.isAmbiguous = wasAmbiguous;
    return isPassed;
}

}  // namespace PDF_Base
