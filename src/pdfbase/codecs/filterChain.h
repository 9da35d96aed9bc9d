#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "pdfbase/codecs/filterTypes.h"
#include "pdfbase/export.h"

namespace PDF_Base {

class PDFDictionary;
class PDFStream;

// The filters of a stream in the order in which they are undone, with their parameters. A chain is read from
// the stream's dictionary or put together by hand. It decodes the stream, or encodes bytes. A chain that
// fails anywhere, or names a filter that we can't undo, changes nothing.
class PDFCORE_EXPORT PDFFilter {
public:
    // Adds the filters in /Filter, except /Crypt, with their parameters in /DecodeParms. The first filter in
    // /Filter has the index 0. When the chain already has a filter with the same index, the old filter stays.
    // References are followed.
    void read(PDFDictionary* parameters);
    void addFilter(unsigned index, FilterContTD filter) { filters_.emplace(index, filter); }

    // Decodes the content in place and marks it as decoded. The modified flag and /Length stay as they are.
    // Returns 0 for success, 2000 for a filter that can't be undone, or else the result of the filter that
    // failed; see FILTER_RESULT.
    int filterStream(PDFStream& stream) const;
    // Decodes bytes like filterStream(), with the same results. `decoded` changes only on success. Each
    // filter may produce at most `limit` bytes, and all together four times as many.
    int decode(ByteView bytes, std::vector<std::uint8_t>& decoded,
               std::size_t limit = maximumFilterOutput) const;

    // Encodes bytes for a stream with these filters. Returns nothing when encoding fails, and when there is
    // no encoder for a filter: for LZW, JBIG2, unknown filters, and every filter with a predictor.
    std::optional<std::vector<std::uint8_t>> encode(ByteView bytes) const;
    // Encodes in place, for callers that keep a buffer of `length` + 128 bytes. Returns 2 and changes nothing
    // when the result is longer than that. `forward` applies the first filter first. New code uses encode().
    int defilterStreamType(char* buffer, unsigned& length, bool forward) const;

private:
    static FILTER_TYPE GetFilterType(const std::string& name);
    int DeflateStream(ByteView bytes, std::vector<std::uint8_t>& encoded, bool forward) const;

    std::map<unsigned, FilterContTD> filters_;

    friend struct CountedDecoding;
};

// Packs bytes for a stream with the filter /FlateDecode. Returns nothing when memory runs out, or when the
// bytes or the packed bytes have 2 GiB or more.
PDFCORE_EXPORT std::optional<std::vector<std::uint8_t>> packWithFlate(ByteView bytes, int quality = 9);

}  // namespace PDF_Base
