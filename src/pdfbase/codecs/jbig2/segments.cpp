#include "pdfbase/codecs/jbig2/segments.h"

#include <algorithm>

namespace jbig2 {

namespace {

constexpr std::array<std::uint8_t, 8> identifier = {0x97, 0x4A, 0x42, 0x32, 0x0D, 0x0A, 0x1A, 0x0A};
constexpr std::size_t smallestHeader = 11;

}  // namespace

RegionInfo RegionInfo::read(DataView& data) {
    RegionInfo info;
    info.width = data.next(4);
    info.height = data.next(4);
    info.x = data.nextSigned();
    info.y = data.nextSigned();
    info.combination = operatorOf(static_cast<int>(data.next(1) & 7));
    return info;
}

bool isFile(ByteView data) {
    return data.size() >= identifier.size() && std::equal(identifier.begin(), identifier.end(), data.begin());
}

SegmentReader::SegmentReader(ByteView data) : data_(data) {
    if (isFile(data)) {
        readFileHeader();
    }
}

void SegmentReader::readFileHeader() {
    data_.skip(identifier.size());
    const std::uint32_t flags = data_.next(1);
    if ((flags & 2) == 0) {
        data_.skip(4);  // the number of pages
    }
    headersFirst_ = (flags & 1) == 0;
    while (headersFirst_ && (headers_.empty() || headers_.back().type != END_OF_FILE)) {
        headers_.push_back(readHeader());
    }
}

SegmentHeader SegmentReader::readHeader() {
    require(data_.rest().size() >= smallestHeader);
    SegmentHeader header;
    header.number = data_.next(4);
    const std::uint32_t flags = data_.next(1);
    header.type = static_cast<int>(flags & 0x3F);
    std::uint64_t count = data_.rest().front() >> 5;
    if (count < 7) {
        data_.skip(1);
    } else {
        count = data_.next(4) & 0x1FFFFFFF;
        data_.skip((count + 8) / 8);  // these bits tell which segments are needed later
    }
    const int width = header.number <= 256 ? 1 : header.number <= 65536 ? 2 : 4;
    require(count * static_cast<std::uint64_t>(width) <= data_.rest().size());
    for (; count > 0; --count) {
        header.references.push_back(data_.next(width));
    }
    // The page's number isn't needed: a region belongs to the page that began last.
    data_.skip((flags & 0x40) != 0 ? 4 : 1);
    header.length = data_.next(4);
    return header;
}

std::optional<Segment> SegmentReader::next() {
    Segment segment;
    if (headersFirst_) {
        segment.header = std::move(headers_[nextHeader_++]);
    } else if (data_.rest().empty()) {
        return {};
    } else {
        segment.header = readHeader();
    }
    if (segment.header.type == END_OF_FILE) {
        return {};
    }
    if (segment.header.length == SegmentHeader::unknownLength) {
        findEnd(segment);
    } else {
        require(segment.header.length <= data_.rest().size());
        segment.data = data_.rest().first(segment.header.length);
        data_.skip(segment.header.length);
    }
    return segment;
}

// Only generic regions may be written before their length is known. Two bytes end their data, and the number
// of rows follows.
void SegmentReader::findEnd(Segment& segment) {
    constexpr std::array<std::uint8_t, 2> endOfFax = {0x00, 0x00};
    constexpr std::array<std::uint8_t, 2> endOfArithmetic = {0xFF, 0xAC};
    const ByteView data = data_.rest();
    const int type = segment.header.type;
    require((type == GENERIC_REGION + 2 || type == GENERIC_REGION + 3) && data.size() > RegionInfo::size);
    const auto& mark = (data[RegionInfo::size] & 1) != 0 ? endOfFax : endOfArithmetic;
    const auto found = std::search(data.begin() + RegionInfo::size + 1, data.end(), mark.begin(), mark.end());
    require(found != data.end());
    segment.data = data.first(static_cast<std::size_t>(found - data.begin()) + mark.size());
    data_.skip(segment.data.size());
    segment.rows = data_.next(4);
}

}  // namespace jbig2
