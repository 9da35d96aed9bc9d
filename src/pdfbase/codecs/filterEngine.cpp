#include "pdfbase/codecs/filterEngine.h"

#include <algorithm>
#include <limits>
#include <new>

#include "pdfbase/codecs/asciiFilters.h"
#include "pdfbase/codecs/ccitt.h"
#include "pdfbase/codecs/flate.h"
#include "pdfbase/codecs/jbig2/decoder.h"
#include "pdfbase/codecs/jpeg.h"
#include "pdfbase/codecs/jpeg2000.h"
#include "pdfbase/codecs/lzw.h"
#include "pdfbase/codecs/predictor.h"
#include "pdfbase/codecs/runLength.h"

// Decoding runs the codec first, and then the predictor over all of its output. Codecs throw when there is no
// memory, or when the output would exceed its limit. This file turns these exceptions into result codes.
namespace PDF_Base {

namespace {

constexpr std::size_t largestInput = std::numeric_limits<std::int32_t>::max();

template <typename Codec>
int resultOf(ByteView input, Codec codec) {
    if (input.size() > largestInput) {
        return FILTER_NO_MEMORY;
    }
    try {
        return codec();
    } catch (const std::bad_alloc&) {
        return FILTER_NO_MEMORY;
    } catch (const std::length_error&) {
        return FILTER_NO_MEMORY;
    } catch (const std::exception&) {
        return FILTER_NOT_SUPPORTED;  // a library that is loaded on first use isn't there
    }
}

int decodeJbig2(ByteView input, const FilterContTD& parameters, FilterOutput& output) {
    jbig2::Decoder decoder(output.limit());
    const auto globals = static_cast<std::size_t>(std::max(parameters.jbig2GlobalsLength, 0));
    int result = decoder.run({parameters.jbig2Globals, globals});
    if (result == jbig2::JBIG2_SUCCESS) {
        result = decoder.run(input);
    }
    if (result == jbig2::JBIG2_SUCCESS) {
        result = decoder.takeFirstPage(output);
    }
    return result == jbig2::JBIG2_SUCCESS         ? FILTER_SUCCESS
           : result == jbig2::JBIG2_OUT_OF_MEMORY ? FILTER_NO_MEMORY
                                                  : FILTER_JBIG2_ERROR;
}

int decodeWithCodec(ByteView input, FtCParamTD parameters, FilterOutput& output) {
    switch (parameters.type) {
        case FILTER_FLATE:
            return FtCFlateDecode(input, output);
        case FILTER_LZW:
            return FtCLzwDecode(input, parameters, output);
        case FILTER_ASCIIHEX:
            return FtCAsciiHexDecode(input, output);
        case FILTER_ASCII85:
            return FtCAscii85Decode(input, output);
        case FILTER_RUNLENGTH:
            return FtCRunLengthDecode(input, output);
        case FILTER_CCITT:
            return FtCCcittDecode(input, parameters, output);
        case FILTER_DCT:
            return FtCDctDecode(input, parameters, output);
        case FILTER_JPX:
            return FtCJpxDecode(input, parameters, output);
        case FILTER_JBIG2:
            return decodeJbig2(input, parameters, output);
        case FILTER_UNSUPPORTED:
            return FILTER_NOT_SUPPORTED;
        default:
            return FILTER_SUCCESS;
    }
}

FILTER_COLOR_SPACE colorSpaceOf(int colors) {
    return colors == 1   ? COLOR_SPACE_GRAY
           : colors == 3 ? COLOR_SPACE_RGB
           : colors == 4 ? COLOR_SPACE_CMYK
                         : COLOR_SPACE_UNKNOWN;
}

int encodeWithCodec(ByteView input, const FtCParamTD& parameters, bool endMark, FilterOutput& output) {
    switch (parameters.type) {
        case FILTER_FLATE:
            return FtCFlateEncode(input, parameters.quality, output);
        case FILTER_ASCIIHEX:
            return FtCAsciiHexEncode(input, output);
        case FILTER_ASCII85:
            return FtCAscii85Encode(input, output, endMark);
        case FILTER_RUNLENGTH:
            return FtCRunLengthEncode(input, output);
        case FILTER_CCITT:
            return FtCCcittEncode(input, parameters, output);
        case FILTER_DCT:
            return FtCDctEncode(input, parameters, output);
        case FILTER_JPX:
            return FtCJpxEncode(input, parameters, output);
        case FILTER_UNSUPPORTED:
            return FILTER_NOT_SUPPORTED;
        default:
            return FILTER_SUCCESS;
    }
}

int appendTo(FtCMemBlockTD& block, ByteView bytes) {
    if (bytes.empty()) {
        return FILTER_SUCCESS;
    }
    if (bytes.size() > largestInput) {
        return FILTER_NO_MEMORY;
    }
    return FtCMemBlockAppend(&block, bytes.data(), static_cast<int>(bytes.size()));
}

ByteView contentOf(const FtCMemBlockTD& block) {
    return {block.data, block.length > 0 ? static_cast<std::size_t>(block.length) : 0};
}

}  // namespace

int decodeFilter(ByteView input, const FilterContTD& parameters, FilterOutput& output) {
    int result = resultOf(input, [&] { return decodeWithCodec(input, {parameters}, output); });
    // ASCIIHex, ASCII85 and RunLength may have decoded a part of the data before they failed. This part is
    // kept.
    const bool isText = parameters.type >= FILTER_ASCIIHEX && parameters.type <= FILTER_RUNLENGTH;
    if (result != FILTER_SUCCESS && !isText) {
        output.clear();
    }
    // ASCII85 data often lacks only its end mark, so the predictor runs in spite of this error.
    const bool usable = result == FILTER_SUCCESS || result == FILTER_ASCII85_ERROR;
    if (!usable || output.size() == 0 || !isPredictor(parameters.predictor)) {
        return result;
    }
    const std::vector<std::uint8_t> differences = output.take();
    return resultOf(input, [&] { return FtCPredictDecode(differences, parameters, output); });
}

int encodeFilter(ByteView input, const FilterContTD& parameters, bool endMark, FilterOutput& output) {
    return resultOf(input, [&] {
        return encodeWithCodec(input, {parameters, colorSpaceOf(parameters.colors)}, endMark, output);
    });
}

}  // namespace PDF_Base

int FtCDecode(FtCMemBlockTD* input, FtCMemBlockTD* output, const PDF_Base::FilterContTD* parameters) {
    FtCMemBlockRewind(output, 1);
    input->position = input->length;
    PDF_Base::FilterOutput decoded;
    const int result = PDF_Base::decodeFilter(PDF_Base::contentOf(*input), *parameters, decoded);
    const int appended = PDF_Base::appendTo(*output, decoded.view());
    return result != FILTER_SUCCESS ? result : appended;
}

int FtCEncode(FtCMemBlockTD* input, FtCMemBlockTD* output, const PDF_Base::FilterContTD* parameters,
              int flag) {
    PDF_Base::FilterOutput encoded;
    const int result = PDF_Base::encodeFilter(PDF_Base::contentOf(*input), *parameters, flag == 2, encoded);
    if (parameters->type == FILTER_FLATE || parameters->type == FILTER_RUNLENGTH ||
        parameters->type == FILTER_CCITT) {
        FtCMemBlockRewind(output, 1);
    }
    const int appended = PDF_Base::appendTo(*output, encoded.view());
    return result != FILTER_SUCCESS ? result : appended;
}
