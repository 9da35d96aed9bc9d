#pragma once

#include <optional>

#include "pdfbase/codecs/jbig2/dataView.h"

namespace jbig2 {

// The types that the decoder understands. A region with one of these types is kept for later segments. A
// region whose type is higher by 2 or 3 is drawn at once. Segments of all other types are passed over.
enum SegmentType : int {
    SYMBOL_DICTIONARY = 0,
    TEXT_REGION = 4,
    PATTERN_DICTIONARY = 16,
    HALFTONE_REGION = 20,
    GENERIC_REGION = 36,
    REFINEMENT_REGION = 40,
    PAGE_INFORMATION = 48,
    END_OF_PAGE = 49,
    END_OF_STRIPE = 50,
    END_OF_FILE = 51,
    TABLES = 53,
};

struct SegmentHeader {
    std::uint32_t number = 0;
    int type = 0;
    std::vector<std::uint32_t> references;
    std::uint32_t length = 0;

    static constexpr std::uint32_t unknownLength = 0xFFFFFFFF;
};

struct Segment {
    SegmentHeader header;
    ByteView data;
    // The real number of rows of a region whose length wasn't known at its beginning.
    std::optional<std::uint32_t> rows;
};

// The data that every region begins with: its size, its place on the page, and how it is drawn there.
struct RegionInfo {
    std::int64_t width = 0;
    std::int64_t height = 0;
    std::int64_t x = 0;
    std::int64_t y = 0;
    Operator combination = Operator::OR;

    static constexpr std::size_t size = 17;
    static RegionInfo read(DataView& data);
};

// Whether data begins with the identifier of JBIG2 files.
bool isFile(ByteView data);

// Reads the segments of a file, or of data as it is embedded in other files. The segments hold no copies of
// `data`, so `data` must stay in memory while they are used.
class SegmentReader {
public:
    explicit SegmentReader(ByteView data);
    // Returns the next segment, or no value at the end.
    std::optional<Segment> next();

private:
    SegmentHeader readHeader();
    void readFileHeader();
    void findEnd(Segment& segment);

    DataView data_;
    // Whether all headers stand in front of the data. In other files, each header stands in front of its
    // data.
    bool headersFirst_ = false;
    std::vector<SegmentHeader> headers_;
    std::size_t nextHeader_ = 0;
};

}  // namespace jbig2
