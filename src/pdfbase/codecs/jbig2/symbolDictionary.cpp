#include "pdfbase/codecs/jbig2/symbolDictionary.h"

#include <algorithm>

#include "pdfbase/codecs/jbig2/standardTables.h"
#include "pdfbase/codecs/jbig2/textRegion.h"

// The symbols are stored in classes. All symbols of a class have the same height. A symbol is made from known
// symbols, or has a bitmap of its own. In Huffman coding, the bitmaps of a class are cut out of one wide
// bitmap.
namespace jbig2 {

namespace {

struct SymbolDictParams {
    bool isHuffman = false;
    bool refines = false;
    int contextTemplate = 0;
    int refinementTemplate = 0;
    std::array<Offset, 4> adaptive{};
    std::array<Offset, 2> refinementAdaptive{};
    std::uint32_t exported = 0;
    std::uint32_t added = 0;
};

class SymbolDecoder {
public:
    SymbolDecoder(const SymbolDictParams& parameters, std::vector<Bitmap> known, DataView data,
                  Budget& budget)
        : parameters_(parameters),
          budget_(budget),
          knownBefore_(known.size()),
          symbols_(std::move(known)),
          reader_(parameters.isHuffman, data.rest(), budget),
          text_(SymbolIds(idBits(), reader_)) {}

    void chooseTables(std::uint32_t flags, std::vector<SharedTable> tables) {
        TableChoice choice(std::move(tables));
        addedHeight_.table = choice.choose(flags >> 2 & 3, {4, 5});
        addedWidth_.table = choice.choose(flags >> 4 & 3, {2, 3});
        bitmapSize_.table = choice.choose(flags >> 6 & 1, {1}, 1);
        instances_.table = choice.choose(flags >> 7 & 1, {1}, 1);
        exportRun_.table = standardTable(1);
        text_.stripDistance.table = standardTable(11);
        text_.first.table = standardTable(6);
        text_.distance.table = standardTable(8);
        text_.refinementSize.table = standardTable(1);
        for (Number* const number : {&text_.addedWidth, &text_.addedHeight, &text_.shiftX, &text_.shiftY}) {
            number->table = standardTable(15);
        }
    }

    void prepareContexts(const LearnedContexts* learned) {
        const bool needsGeneric = !parameters_.isHuffman && !parameters_.refines;
        if (needsGeneric) {
            generic_ = GenericRegion::newContexts(parameters_.contextTemplate, budget_);
        }
        if (parameters_.refines) {
            text_.refinement = RefinementRegion::newContexts(parameters_.refinementTemplate, budget_);
        }
        if (learned != nullptr) {
            goOnWith(learned->generic, generic_);
            goOnWith(learned->refinement, text_.refinement);
        }
    }

    void decodeSymbols() {
        std::int64_t height = 0;
        while (missing() > 0) {
            height += reader_.read(addedHeight_);
            require(height >= 0);
            decodeClass(height);
        }
    }

    std::vector<Bitmap> exportedSymbols() {
        std::vector<Bitmap> exported;
        std::size_t next = 0;
        for (bool isExported = false; exported.size() < parameters_.exported; isExported = !isExported) {
            require(next < symbols_.size());
            const std::int64_t run = reader_.read(exportRun_);
            require(run >= 0 && static_cast<std::uint64_t>(run) <= symbols_.size() - next);
            const auto first = symbols_.begin() + static_cast<std::ptrdiff_t>(next);
            if (isExported) {
                budget_.spendItems(static_cast<std::uint64_t>(run));
                exported.insert(exported.end(), first, first + run);
            }
            next += static_cast<std::size_t>(run);
        }
        require(exported.size() == parameters_.exported);
        return exported;
    }

    std::shared_ptr<const LearnedContexts> learned() {
        auto learned = std::make_shared<LearnedContexts>(budget_);
        learned->held.add(generic_.size() + text_.refinement.size());
        learned->generic = std::move(generic_);
        learned->refinement = std::move(text_.refinement);
        return learned;
    }

private:
    int idBits() const {
        const int bits = bitsFor(knownBefore_ + std::uint64_t{parameters_.added});
        return !parameters_.refines ? 0 : parameters_.isHuffman ? std::max(bits, 1) : bits;
    }
    std::size_t missing() const { return parameters_.added - (symbols_.size() - knownBefore_); }

    static void goOnWith(const Contexts& learned, Contexts& contexts) {
        if (!contexts.empty()) {
            require(learned.size() == contexts.size());
            contexts = learned;
        }
    }

    void decodeClass(std::int64_t height) {
        std::int64_t width = 0;
        std::int64_t totalWidth = 0;
        std::vector<std::int64_t> widths;
        while (const std::optional<std::int64_t> added = reader_.readOrEnd(addedWidth_)) {
            require(missing() > widths.size());
            width += *added;
            require(width >= 0);
            totalWidth += width;
            if (parameters_.refines) {
                symbols_.push_back(decodeRefined(width, height));
            } else if (parameters_.isHuffman) {
                widths.push_back(width);
            } else {
                GenericParams generic;
                generic.width = width;
                generic.height = height;
                generic.contextTemplate = parameters_.contextTemplate;
                generic.adaptive = parameters_.adaptive;
                symbols_.push_back(GenericRegion::decode(generic, reader_.arithmetic(), generic_));
            }
        }
        if (parameters_.isHuffman && !parameters_.refines) {
            cutSymbols(decodeCollective(totalWidth, height), widths);
        }
    }

    Bitmap decodeRefined(std::int64_t width, std::int64_t height) {
        const std::int64_t instances = reader_.read(instances_);
        require(instances > 0 && instances <= INT32_MAX);
        if (instances > 1) {
            budget_.requireItems(static_cast<std::uint64_t>(instances));
            TextRegionParams text;
            text.width = width;
            text.height = height;
            text.instances = static_cast<std::uint32_t>(instances);
            text.refines = true;
            text.refinementTemplate = parameters_.refinementTemplate;
            text.refinementAdaptive = parameters_.refinementAdaptive;
            return TextRegion::decode(text, symbols_, reader_, text_);
        }
        const std::uint64_t id = text_.ids.read(reader_);
        RefinementParams refinement;
        refinement.width = width;
        refinement.height = height;
        refinement.contextTemplate = parameters_.refinementTemplate;
        refinement.adaptive = parameters_.refinementAdaptive;
        refinement.shiftX = reader_.read(text_.shiftX);
        refinement.shiftY = reader_.read(text_.shiftY);
        require(id < symbols_.size());
        refinement.reference = symbols_[static_cast<std::size_t>(id)];
        return reader_.readRefinement(refinement, text_.refinementSize, text_.refinement);
    }

    // Reads a bitmap that has all symbols of a class side by side. The bitmap is in fax coding, or consists
    // of plain rows when the stated size is 0.
    Bitmap decodeCollective(std::int64_t width, std::int64_t height) {
        const std::int64_t size = reader_.read(bitmapSize_);
        require(size >= 0);
        if (size > 0) {
            const ByteView data = reader_.huffman().takeBytes(static_cast<std::uint64_t>(size));
            return GenericRegion::decodeFax(width, height, data, budget_);
        }
        Bitmap bitmap(budget_, width, height);
        const std::uint64_t bytes = std::uint64_t{bitmap.stride()} * static_cast<std::uint64_t>(height);
        const ByteView data = reader_.huffman().takeBytes(bytes);
        if (bytes > 0) {
            std::copy(data.begin(), data.end(), bitmap.row(0));
        }
        return bitmap;
    }

    void cutSymbols(const Bitmap& collective, const std::vector<std::int64_t>& widths) {
        std::int64_t x = 0;
        for (const std::int64_t width : widths) {
            symbols_.push_back(collective.part(budget_, x, 0, width, collective.height()));
            x += width;
        }
    }

    const SymbolDictParams& parameters_;
    Budget& budget_;
    std::size_t knownBefore_;
    std::vector<Bitmap> symbols_;
    EntropyReader reader_;
    Number addedHeight_, addedWidth_, bitmapSize_, instances_, exportRun_;
    TextRegionCoders text_;
    Contexts generic_;
};

}  // namespace

SymbolDictionary SymbolDictionary::decodeSegment(DataView data, std::vector<Bitmap> known,
                                                 std::vector<SharedTable> tables,
                                                 const SymbolDictionary* before, Budget& budget) {
    const std::uint32_t flags = data.next(2);
    SymbolDictParams parameters;
    parameters.isHuffman = (flags & 1) != 0;
    parameters.refines = (flags >> 1 & 1) != 0;
    parameters.contextTemplate = static_cast<int>(flags >> 10 & 3);
    parameters.refinementTemplate = static_cast<int>(flags >> 12 & 1);
    const bool goesOn = (flags >> 8 & 1) != 0;
    const bool isLearnedFrom = (flags >> 9 & 1) != 0;
    if (!parameters.isHuffman) {
        data.readOffsets(parameters.adaptive, adaptivePixels(parameters.contextTemplate));
    }
    if (parameters.refines && parameters.refinementTemplate == 0) {
        data.readOffsets(parameters.refinementAdaptive, 2);
    }
    parameters.exported = data.next(4);
    parameters.added = data.next(4);
    budget.requireItems(parameters.added);

    SymbolDecoder decoder(parameters, std::move(known), data, budget);
    if (parameters.isHuffman) {
        decoder.chooseTables(flags, std::move(tables));
    }
    const LearnedContexts* const learned = goesOn && before != nullptr ? before->learned.get() : nullptr;
    require(!goesOn || learned != nullptr);
    decoder.prepareContexts(learned);
    decoder.decodeSymbols();
    SymbolDictionary dictionary;
    dictionary.symbols = decoder.exportedSymbols();
    if (isLearnedFrom) {
        dictionary.learned = decoder.learned();
    }
    return dictionary;
}

}  // namespace jbig2
