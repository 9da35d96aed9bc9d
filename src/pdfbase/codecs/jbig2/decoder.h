#pragma once

#include <cstdint>
#include <map>
#include <variant>
#include <vector>

#include "pdfbase/codecs/jbig2/halftoneRegion.h"
#include "pdfbase/codecs/jbig2/segments.h"
#include "pdfbase/codecs/jbig2/symbolDictionary.h"
#include "pdfbase/export.h"

extern "C" {
// Decodes a JBIG2 file, or JBIG2 data from a PDF file. Returns 0 and gives the dots of the first page: rows
// of whole bytes, 1 for black, in memory that the caller gives to free(). After any failure, returns 1 and
// stores nothing.
PDFCORE_EXPORT int FtCJbig2Decode(const std::uint8_t* data, std::int32_t size, std::uint8_t** outBuffer,
                                  std::uint32_t* outSize);
}

namespace jbig2 {

struct Page {
    Bitmap bitmap;
    bool isBlack = false;    // the page is black before anything is drawn
    bool growsDown = false;  // the height of the page isn't known at the beginning
    std::int64_t endOfStripes = 0;
};

// Decodes the pages of JBIG2 data. `limit` restricts the work and memory, see Budget.
class PDFCORE_EXPORT Decoder {
public:
    explicit Decoder(std::size_t limit) : budget_(limit) {}

    // Decodes more data. Its segments may refer to segments of earlier calls. In PDF files, for example,
    // several pictures may refer to the same segments, which have a stream of their own. Returns a
    // JBIG2_RESULT and throws nothing.
    int run(ByteView data);
    // Puts the dots of the first page into `output`, which must be empty. Returns a JBIG2_RESULT, which is
    // JBIG2_BAD_DATA when there is no page.
    int takeFirstPage(PDF_Base::FilterOutput& output) const;

    const std::vector<Page>& pages() const { return pages_; }

private:
    using Kept = std::variant<SymbolDictionary, PatternDictionary, SharedTable, Bitmap>;

    void decodeSegment(const Segment& segment);
    void decodeRegion(const Segment& segment, int kind);
    Bitmap decodeRefinement(const SegmentHeader& header, DataView data, const RegionInfo& info);
    void keepSymbols(const Segment& segment);
    void beginPage(DataView data);
    void endStripe(DataView data);
    void draw(const Bitmap& region, const RegionInfo& info, Operator with);

    Page& currentPage();
    const Kept& referred(std::uint32_t number) const;
    std::vector<Bitmap> symbolsOf(const SegmentHeader& header);
    std::vector<SharedTable> tablesOf(const SegmentHeader& header) const;

    Budget budget_;
    std::vector<Page> pages_;
    std::map<std::uint32_t, Kept> kept_;
};

}  // namespace jbig2
