#include "pdfbase/codecs/jbig2/decoder.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "pdfbase/codecs/jbig2/textRegion.h"

// Segments are decoded in their order. Dictionaries, tables and some regions are kept, because later segments
// refer to them. The other regions are drawn on the page that began last.
namespace jbig2 {

namespace {

// Turns every failure into a number.
template <typename Work>
int resultOf(const Work& work) {
    try {
        work();
        return JBIG2_SUCCESS;
    } catch (JBIG2_RESULT result) {
        return result;
    } catch (const std::bad_alloc&) {
        return JBIG2_OUT_OF_MEMORY;
    } catch (const std::exception&) {
        return JBIG2_BAD_DATA;
    }
}

Bitmap decodeGeneric(DataView data, const RegionInfo& info, Budget& budget) {
    const std::uint32_t flags = data.next(1);
    if ((flags & 1) != 0) {
        return GenericRegion::decodeFax(info.width, info.height, data.rest(), budget);
    }
    GenericParams parameters;
    parameters.width = info.width;
    parameters.height = info.height;
    parameters.contextTemplate = static_cast<int>(flags >> 1 & 3);
    parameters.typicalRows = (flags >> 3 & 1) != 0;
    data.readOffsets(parameters.adaptive, adaptivePixels(parameters.contextTemplate));
    ArithDecoder decoder(data.rest(), budget);
    Contexts contexts = GenericRegion::newContexts(parameters.contextTemplate, budget);
    return GenericRegion::decode(parameters, decoder, contexts);
}

}  // namespace

int Decoder::run(ByteView data) {
    return resultOf([&] {
        SegmentReader segments(data);
        while (const std::optional<Segment> segment = segments.next()) {
            budget_.spendItems(1);
            decodeSegment(*segment);
        }
        for (Page& page : pages_) {
            if (page.growsDown && page.endOfStripes > 0) {
                page.bitmap.setHeight(page.endOfStripes, page.isBlack);
            }
        }
    });
}

void Decoder::decodeSegment(const Segment& segment) {
    const int type = segment.header.type;
    const DataView data(segment.data);
    switch (type) {
        case SYMBOL_DICTIONARY:
            return keepSymbols(segment);
        case PATTERN_DICTIONARY:
            kept_.emplace(segment.header.number, PatternDictionary::decodeSegment(data, budget_));
            return;
        case TABLES:
            kept_.emplace(segment.header.number, readCodeTable(segment.data, budget_));
            return;
        case PAGE_INFORMATION:
            return beginPage(data);
        case END_OF_PAGE:
            currentPage();
            return;
        case END_OF_STRIPE:
            return endStripe(data);
        default:
            break;
    }
    for (const int kind : {TEXT_REGION, HALFTONE_REGION, GENERIC_REGION, REFINEMENT_REGION}) {
        if (type == kind || type == kind + 2 || type == kind + 3) {
            decodeRegion(segment, kind);
        }
    }
}

void Decoder::decodeRegion(const Segment& segment, int kind) {
    const SegmentHeader& header = segment.header;
    DataView data(segment.data);
    RegionInfo info = RegionInfo::read(data);
    info.height = std::min<std::int64_t>(info.height, segment.rows.value_or(UINT32_MAX));
    Bitmap region;
    Operator combination = info.combination;
    if (kind == TEXT_REGION) {
        region = TextRegion::decodeSegment(data, info.width, info.height, symbolsOf(header), tablesOf(header),
                                           budget_);
    } else if (kind == GENERIC_REGION) {
        region = decodeGeneric(data, info, budget_);
    } else {
        if (header.references.size() > 1) {
            throw JBIG2_TOO_MANY_REFERENCES;
        }
        if (kind == HALFTONE_REGION) {
            const auto* const dictionary =
                header.references.empty() ? nullptr
                                          : std::get_if<PatternDictionary>(&referred(header.references[0]));
            if (dictionary == nullptr) {
                throw JBIG2_BAD_REFERENCE;
            }
            region = HalftoneRegion::decodeSegment(data, info.width, info.height, *dictionary, budget_);
        } else {
            region = decodeRefinement(header, data, info);
            // When the page itself is refined, black dots can become white, too.
            if (header.references.empty()) {
                combination = Operator::REPLACE;
            }
        }
    }
    if (header.type == kind) {
        kept_.emplace(header.number, std::move(region));
    } else {
        draw(region, info, combination);
    }
}

Bitmap Decoder::decodeRefinement(const SegmentHeader& header, DataView data, const RegionInfo& info) {
    const std::uint32_t flags = data.next(1);
    RefinementParams parameters;
    parameters.width = info.width;
    parameters.height = info.height;
    parameters.contextTemplate = static_cast<int>(flags & 1);
    parameters.typicalRows = (flags >> 1 & 1) != 0;
    if (parameters.contextTemplate == 0) {
        data.readOffsets(parameters.adaptive, 2);
    }
    if (header.references.empty()) {
        parameters.reference = currentPage().bitmap.part(budget_, info.x, info.y, info.width, info.height);
    } else if (const auto* const region = std::get_if<Bitmap>(&referred(header.references[0]))) {
        parameters.reference = *region;
    } else {
        throw JBIG2_BAD_REFERENCE;
    }
    ArithDecoder decoder(data.rest(), budget_);
    Contexts contexts = RefinementRegion::newContexts(parameters.contextTemplate, budget_);
    return RefinementRegion::decode(parameters, decoder, contexts);
}

void Decoder::keepSymbols(const Segment& segment) {
    const SegmentHeader& header = segment.header;
    const SymbolDictionary* before = nullptr;
    for (const std::uint32_t number : header.references) {
        if (const auto* const dictionary = std::get_if<SymbolDictionary>(&referred(number))) {
            before = dictionary;
        }
    }
    kept_.emplace(header.number, SymbolDictionary::decodeSegment(DataView(segment.data), symbolsOf(header),
                                                                 tablesOf(header), before, budget_));
}

void Decoder::beginPage(DataView data) {
    constexpr std::uint32_t unknownHeight = 0xFFFFFFFF;
    const std::uint32_t width = data.next(4);
    const std::uint32_t height = data.next(4);
    data.skip(8);  // the resolution
    Page page;
    page.isBlack = (data.next(1) >> 2 & 1) != 0;
    const std::uint32_t highestStripe = data.next(2) & 0x7FFF;
    page.growsDown = height == unknownHeight;
    page.bitmap = Bitmap(budget_, width, page.growsDown ? highestStripe : height, page.isBlack);
    pages_.push_back(std::move(page));
}

void Decoder::endStripe(DataView data) {
    Page& page = currentPage();
    const std::int64_t end = std::int64_t{data.next(4)} + 1;
    if (page.growsDown) {
        page.endOfStripes = std::max(page.endOfStripes, end);
        page.bitmap.setHeight(std::max<std::int64_t>(page.bitmap.height(), end), page.isBlack);
    }
}

void Decoder::draw(const Bitmap& region, const RegionInfo& info, Operator with) {
    Page& page = currentPage();
    const std::int64_t end = info.y + region.height();
    if (page.growsDown && end > page.bitmap.height()) {
        page.bitmap.setHeight(end, page.isBlack);
    }
    page.bitmap.combine(region, info.x, info.y, with);
}

Page& Decoder::currentPage() {
    require(!pages_.empty());
    return pages_.back();
}

const Decoder::Kept& Decoder::referred(std::uint32_t number) const {
    const auto found = kept_.find(number);
    if (found == kept_.end()) {
        throw JBIG2_BAD_REFERENCE;
    }
    return found->second;
}

std::vector<Bitmap> Decoder::symbolsOf(const SegmentHeader& header) {
    std::vector<Bitmap> symbols;
    for (const std::uint32_t number : header.references) {
        if (const auto* const dictionary = std::get_if<SymbolDictionary>(&referred(number))) {
            budget_.spendItems(dictionary->symbols.size());
            symbols.insert(symbols.end(), dictionary->symbols.begin(), dictionary->symbols.end());
        }
    }
    return symbols;
}

std::vector<SharedTable> Decoder::tablesOf(const SegmentHeader& header) const {
    std::vector<SharedTable> tables;
    for (const std::uint32_t number : header.references) {
        if (const auto* const table = std::get_if<SharedTable>(&referred(number))) {
            tables.push_back(*table);
        }
    }
    return tables;
}

int Decoder::takeFirstPage(PDF_Base::FilterOutput& output) const {
    return resultOf([&] {
        require(!pages_.empty());
        const Page& page = pages_.front();
        output.append(page.bitmap.bytes());
        // On a page that began black, the unused bits at the end of each row are black, too.
        const int padding = (8 - page.bitmap.width() % 8) % 8;
        for (std::size_t i = page.bitmap.stride(); page.isBlack && padding > 0 && i <= output.size();
             i += page.bitmap.stride()) {
            output.data()[i - 1] |= static_cast<std::uint8_t>((1 << padding) - 1);
        }
    });
}

}  // namespace jbig2

int FtCJbig2Decode(const std::uint8_t* data, std::int32_t size, std::uint8_t** outBuffer,
                   std::uint32_t* outSize) {
    PDF_Base::FilterOutput output;
    jbig2::Decoder decoder(PDF_Base::maximumFilterOutput);
    if (size < 0 || decoder.run({data, static_cast<std::size_t>(size)}) != jbig2::JBIG2_SUCCESS ||
        decoder.takeFirstPage(output) != jbig2::JBIG2_SUCCESS) {
        return 1;
    }
    auto* const buffer = static_cast<std::uint8_t*>(std::malloc(std::max<std::size_t>(output.size(), 1)));
    if (buffer == nullptr) {
        return 1;
    }
    std::copy_n(output.data(), output.size(), buffer);
    *outBuffer = buffer;
    *outSize = static_cast<std::uint32_t>(output.size());
    return 0;
}
