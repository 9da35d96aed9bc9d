#include "pdfbase/codecs/filterChain.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>
#include <sstream>
#include <string_view>

#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/codecs/predictor.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

// Reading first lists the filters, then gives each its parameters. Decoding hands the output of one filter to
// the next; the stream itself changes only when the last filter has succeeded.
namespace PDF_Base {

namespace {

constexpr std::array<std::string_view, 7> filterNames = {  // in the order of FILTER_TYPE, which begins with 1
    "/FlateDecode",     "/LZWDecode",      "/ASCIIHexDecode", "/ASCII85Decode",
    "/RunLengthDecode", "/CCITTFaxDecode", "/DCTDecode"};

bool isFlateOrLzw(FILTER_TYPE type) {
    return type == FILTER_FLATE || type == FILTER_LZW;
}

// Returns the names in /Filter. When an element of an array is no name, the result has an empty text in its
// place. The result is one empty text when the array has very many elements: thousands of streams may share
// it, and each would read it anew.
std::vector<std::string> namesIn(PDFObject* filter) {
    const auto nameOf = [](PDFObject* value) {
        // No filter has a longer name, and copies of a huge name would cost memory.
        constexpr std::size_t longest = 32;
        const auto* name = followed<PDFName>(value);
        return name == nullptr ? std::string()
                               : std::string(name->getName(), strnlen(name->getName(), longest));
    };
    PDFObject* value = followed(filter);
    if (filter != nullptr && value == nullptr) {
        return {std::string()};  // the object of /Filter is missing, but the bytes are still encoded
    }
    std::vector<std::string> names;
    if (auto* array = objectAs<PDFObjectArray>(value)) {
        constexpr std::size_t most = 100;
        if (array->elements.size() > most) {
            return {std::string()};
        }
        for (const auto& element : array->elements) {
            names.push_back(nameOf(element.get()));
        }
    } else if (objectAs<PDFName>(value) != nullptr) {
        names.push_back(nameOf(value));
    }
    return names;
}

FilterContTD filterWith(FILTER_TYPE type, PDFDictionary* parameters) {
    FilterContTD filter;
    filter.type = type;
    const auto value = [parameters](const char* key, std::int32_t absent) {
        using Limits = std::numeric_limits<std::int32_t>;
        const std::int64_t given = integerOf(parameters, key).value_or(absent);
        return static_cast<std::int32_t>(std::clamp<std::int64_t>(given, Limits::min(), Limits::max()));
    };
    if (isFlateOrLzw(type)) {
        filter.predictor = value("/Predictor", 1);
        filter.columns = value("/Columns", 1);
        filter.colors = value("/Colors", 1);
        filter.bitsPerComponent = value("/BitsPerComponent", 8);
        filter.earlyChange = value("/EarlyChange", 1);
    } else if (type == FILTER_CCITT) {
        const auto* align = entry<PDFBoolean>(parameters, "/EncodedByteAlign");
        filter.encodedByteAlign = align != nullptr && align->getValue() ? 1 : 0;
        const auto* blackIs1 = entry<PDFBoolean>(parameters, "/BlackIs1");
        filter.blackIs1 = blackIs1 != nullptr && blackIs1->getValue() ? 1 : 0;
        filter.k = value("/K", 0);
        filter.columns = value("/Columns", 1728);
        filter.rows = value("/Rows", 0);
    }
    return filter;
}

// Fills in defaults: filters that callers put together leave most fields 0.
FilterContTD withDefaults(FilterContTD filter) {
    if (!isFlateOrLzw(FILTER_TYPE(filter.type))) {
        filter.predictor = 0;
    }
    if (filter.type != FILTER_CCITT) {
        filter.rows = 0;
    }
    if (filter.columns == 0) {
        filter.columns = filter.type == FILTER_CCITT ? 1728 : 1;
    }
    if (filter.colors <= 0) {
        filter.colors = 1;
    }
    if (filter.bitsPerComponent <= 0) {
        filter.bitsPerComponent = 8;
    }
    return filter;
}

// Passes the bytes through all filters, one after the other. When `work` isn't null, all filters share the
// limit, and the sizes of their outputs are added to `work`. Otherwise each filter may reach the limit, but
// all together produce at most four times as much: a small file may name thousands of filters that hand on
// the same large data.
template <typename Run>
int passThrough(const std::vector<FilterContTD>& filters, ByteView bytes, std::vector<std::uint8_t>& result,
                std::size_t limit, std::size_t* work, Run run) {
    constexpr std::size_t fullOutputs = 4;
    const std::size_t most =
        work ? limit : fullOutputs * std::min(limit, std::numeric_limits<std::size_t>::max() / fullOutputs);
    std::size_t uncounted = 0;
    std::size_t& produced = work ? *work : uncounted;
    std::vector<std::uint8_t> current;
    for (const FilterContTD& filter : filters) {
        FilterOutput output(std::min(limit, most - produced));
        const int code = run(bytes, filter, output);
        produced += output.peak();
        if (code != FILTER_SUCCESS) {
            return code;
        }
        current = output.take();
        bytes = current;
    }
    if (filters.empty()) {
        current.assign(bytes.begin(), bytes.end());
    }
    result = std::move(current);
    return FILTER_SUCCESS;
}

// Many files lack the end mark of ASCII85 data, but the data itself is complete. So a missing mark is added
// first. An error then means that the data is damaged.
int undoAscii85(ByteView input, const FilterContTD& filter, FilterOutput& output) {
    if (std::ranges::find(input, '~') != input.end()) {
        return decodeFilter(input, filter, output);
    }
    std::vector<std::uint8_t> marked(input.begin(), input.end());
    marked.push_back('~');
    const int result = decodeFilter(marked, filter, output);
    return result == FILTER_SUCCESS && output.size() == 0 ? static_cast<int>(FILTER_ASCII85_ERROR) : result;
}

int undo(const std::map<unsigned, FilterContTD>& filters, ByteView bytes, std::vector<std::uint8_t>& decoded,
         std::size_t limit, std::size_t* work) {
    std::vector<FilterContTD> order;
    for (const auto& [index, filter] : filters) {
        if (filter.type < FILTER_FLATE || filter.type > FILTER_CCITT) {
            return FILTER_CHAIN_UNSUPPORTED;
        }
        order.push_back(withDefaults(filter));
    }
    return passThrough(order, bytes, decoded, limit, work,
                       [](ByteView input, const FilterContTD& filter, FilterOutput& output) {
                           return filter.type == FILTER_ASCII85 ? undoAscii85(input, filter, output)
                                                                : decodeFilter(input, filter, output);
                       });
}

}  // namespace

FILTER_TYPE PDFFilter::GetFilterType(const std::string& name) {
    const auto found = std::ranges::find(filterNames, name);
    return found == filterNames.end() ? FILTER_UNSUPPORTED : FILTER_TYPE(found - filterNames.begin() + 1);
}

void PDFFilter::read(PDFDictionary* dictionary) {
    const std::vector<std::string> names = namesIn(dictionary->getValueOf(PDFName("/Filter")));
    std::vector<FILTER_TYPE> types;
    std::transform(names.begin(), names.end(), std::back_inserter(types), GetFilterType);

    PDFObject* parameters = entry(dictionary, "/DecodeParms");
    auto* array = objectAs<PDFObjectArray>(parameters);
    // When there are several filters but only one dictionary of parameters, one filter that can use the
    // dictionary gets it.
    auto owner = std::find_if(types.rbegin(), types.rend(), isFlateOrLzw);
    if (owner == types.rend()) {
        owner = std::find(types.rbegin(), types.rend(), FILTER_CCITT);
    }
    const std::size_t ownerIndex = static_cast<std::size_t>(types.rend() - owner) - 1;

    for (std::size_t i = 0; i < types.size(); ++i) {
        if (names[i] == "/Crypt") {
            continue;  // the security handler has decrypted the stream already
        }
        PDFObject* own = i == ownerIndex ? parameters : nullptr;
        if (array != nullptr) {
            own = i < array->elements.size() ? followed(array->elements[i].get()) : nullptr;
        }
        addFilter(static_cast<unsigned>(i), filterWith(types[i], objectAs<PDFDictionary>(own)));
    }
}

int PDFFilter::filterStream(PDFStream& stream) const {
    std::vector<std::uint8_t> decoded;
    const int result = decode(stream.bytes(), decoded);
    if (result == FILTER_SUCCESS) {
        stream.storeContent(std::move(decoded));
        stream.setIsDecodedStream(true);
    }
    return result;
}

int PDFFilter::decode(ByteView bytes, std::vector<std::uint8_t>& decoded, std::size_t limit) const {
    return undo(filters_, bytes, decoded, limit, nullptr);
}

CountedDecoding::CountedDecoding(const PDFFilter& chain, ByteView bytes, std::vector<std::uint8_t>& decoded,
                                 std::size_t limit) {
    constexpr std::size_t forEach = 64;
    const std::size_t least = chain.filters_.size() * forEach;
    work = std::min(least, limit);
    if (least <= limit) {
        result = undo(chain.filters_, bytes, decoded, limit, &work);
    }
}

CountedDecoding::CountedDecoding(const PDFStream& stream, std::vector<std::uint8_t>& decoded,
                                 std::size_t limit) {
    std::ostringstream copy;  // because stream.bytes() would keep the bytes in memory
    stream.copyContentTo(copy);
    const std::string_view stored = copy.view();
    PDFFilter filters;
    if (!stream.isDecodedStream()) {
        filters.read(stream.getParam());
    }
    *this = CountedDecoding(filters, {reinterpret_cast<const std::uint8_t*>(stored.data()), stored.size()},
                            decoded, limit);
}

int PDFFilter::DeflateStream(ByteView bytes, std::vector<std::uint8_t>& encoded, bool forward) const {
    std::vector<FilterContTD> order;
    for (const auto& [index, filter] : filters_) {
        const bool canEncode = filter.type >= FILTER_FLATE && filter.type <= FILTER_JPX &&
                               filter.type != FILTER_LZW && filter.type != FILTER_JBIG2 &&
                               !isPredictor(filter.predictor);
        if (!canEncode) {
            return FILTER_CHAIN_UNSUPPORTED;
        }
        order.insert(forward ? order.end() : order.begin(),
                     filter.type == FILTER_CCITT ? withDefaults(filter) : filter);
    }
    return passThrough(order, bytes, encoded, std::numeric_limits<std::int32_t>::max(), nullptr,
                       [](ByteView input, const FilterContTD& filter, FilterOutput& output) {
                           return encodeFilter(input, filter, true, output);
                       });
}

std::optional<std::vector<std::uint8_t>> PDFFilter::encode(ByteView bytes) const {
    std::vector<std::uint8_t> encoded;
    if (DeflateStream(bytes, encoded, false) != FILTER_SUCCESS) {
        return std::nullopt;
    }
    return encoded;
}

int PDFFilter::defilterStreamType(char* buffer, unsigned& length, bool forward) const {
    constexpr std::size_t spareBytes = 128;
    std::vector<std::uint8_t> encoded;
    const int result = DeflateStream({reinterpret_cast<std::uint8_t*>(buffer), length}, encoded, forward);
    if (result != FILTER_SUCCESS) {
        return result;
    }
    if (encoded.size() > length + spareBytes) {
        return FILTER_NO_MEMORY;
    }
    std::copy(encoded.begin(), encoded.end(), buffer);
    length = static_cast<unsigned>(encoded.size());
    return FILTER_SUCCESS;
}

std::optional<std::vector<std::uint8_t>> packWithFlate(ByteView bytes, int quality) {
    PDFFilter chain;
    chain.addFilter(0, {.type = FILTER_FLATE, .quality = quality});
    return chain.encode(bytes);
}

}  // namespace PDF_Base
