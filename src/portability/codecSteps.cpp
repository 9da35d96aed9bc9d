/*
 * Carries a text through a conversion one character at a time, with the state between the steps
 * kept in CconvContext. decodeCodeSets() finds the next source code and hands it to deliver(),
 * selectDestCode() picks a code of the destination charset, and putDestCode() writes it through a
 * UnitWriter. The status links the steps: CCONV_DECODED asks for writing, CCONV_READY for the next
 * character, and CCONV_DEST_FULL for another try with the same `destCode`. When the source is cut
 * or the destination is full, `sourceUsed` and `destUsed` stay where they were, so the caller can
 * go on from there.
 */
#include "portability/codecSteps.h"

#include <algorithm>
#include <cstring>

namespace quillmark {

namespace {

// Whether the charset uses the UCS-2 codecs. decodeCodeSets() replaces unwanted control characters in texts
// of such a charset.
bool isUcs2(const CconvCharset& charset) {
    return charset.encodeRuleName.starts_with("constISO-10646-UCS-2") &&
           charset.decodeRuleName.starts_with("destISO-10646-UCS-2");
}

bool isUnwantedControl(std::uint32_t code) {
    return code >= 1 && code <= 31 && code != '\t' && code != '\n' && code != '\r';
}

// Whether a code of the set can begin with the last bytes of the source. When the codes are transformed, or
// have the least significant byte first, the bytes don't tell, and the answer is yes.
bool canBegin(const CconvContext& context, const CodeSet& set, CodeTransform transform, std::int32_t left) {
    if (!context.srcAttr.bigEndian || transform) {
        return true;
    }
    // The missing low bytes can have any value, so the bytes that are left stand for a range of
    // codes. With a width of 2 and the single byte 0x81, it goes from 0x8100 to 0x81FF. The caller
    // passes a `left` of at least 1, which keeps the shift below 32.
    const int missing = 8 * (set.width - left);
    const std::uint32_t first =
        readNumber(static_cast<const char*>(context.source) + context.sourceUsed, left, true) << missing;
    const std::uint32_t last = first | ((1U << missing) - 1);
    return set.isUserDefined()
               ? set.userCount > 0 && first < set.userStart + set.userCount && last >= set.userStart
               : set.decodeTable.mayHold(first, last);
}

// Tries the difference tables of the code set at this index in their order, and takes the first
// nonzero code. A table that can't be loaded is passed over. A nonzero `destMultiLength` tells
// putDestCode() that `destCode` may hold several codes.
bool findInDifferenceTables(CconvContext& context, std::size_t setIndex) {
    const CconvCharset& charset = *context.dstCharset;
    if (setIndex >= charset.differenceTables.size()) {
        return false;
    }
    for (const auto& table : charset.differenceTables[setIndex]) {
        if (!charset.registry->ensureLoaded(*table)) {
            continue;
        }
        if (const std::uint32_t code = table->lookup(context.codePoint)) {
            context.destCode = code;
            context.destMultiLength = static_cast<std::uint16_t>(table->width());
            return true;
        }
    }
    return false;
}

void chooseDestSet(CconvContext& context, const CodeSet& set) {
    context.dstSetId = set.id;
    context.dstSetKind = static_cast<std::uint16_t>(set.kind);
    context.destCodeWidth = static_cast<std::uint16_t>(set.width);
}

}  // namespace

std::uint32_t readNumber(const void* bytes, int count, bool bigEndian) {
    const auto* first = static_cast<const unsigned char*>(bytes);
    std::uint32_t number = 0;
    for (int i = 0; i < count; ++i) {
        number = number << 8 | first[bigEndian ? i : count - 1 - i];
    }
    return number;
}

void copyLanguage(char (&to)[260], const char* from) {
    // At most 259 bytes are copied, which leaves room for the final zero. memcpy() must not get a
    // null pointer even for a length of 0, hence the empty string.
    const std::size_t length = from ? strnlen(from, sizeof to - 1) : 0;
    std::memcpy(to, from ? from : "", length);
    to[length] = '\0';
}

void deliver(CconvContext& context, std::int32_t position, const CodeSet& set, std::uint32_t rawCode,
             std::uint32_t mappedCode, std::uint32_t codePoint) {
    context.srcSetId = set.id;
    context.srcSetKind = static_cast<std::uint16_t>(set.kind);
    context.rawCode = rawCode;
    context.mappedCode = mappedCode;
    context.codePoint = codePoint;
    ++context.charsDecoded;
    endDecoding(context, CCONV_DECODED, position);
}

void decodeCodeSets(CconvContext& context, CodeTransform transform) {
    const std::int32_t left = context.sourceLength - context.sourceUsed;
    if (left < 1) {
        context.status = CCONV_DONE;
        return;
    }
    const auto* start = static_cast<const unsigned char*>(context.source) + context.sourceUsed;
    const bool replacesControls = !transform && isUcs2(*context.srcCharset);
    int widestRead = 0;
    bool hasOneByteSet = false;
    bool isCut = false;
    // The first set that knows the code wins, even when an earlier, wider set was cut off by the
    // end of the source.
    for (const CodeSet* set : context.srcCharset->codeSets) {
        hasOneByteSet = hasOneByteSet || set->width == 1;
        if (set->width > left) {
            isCut = isCut || canBegin(context, *set, transform, left);
            continue;
        }
        widestRead = std::max(widestRead, set->width);
        const std::uint32_t raw = readNumber(start, set->width, context.srcAttr.bigEndian);
        const std::uint32_t mapped = transform ? transform(raw)
                                     : replacesControls && isUnwantedControl(raw)
                                         ? context.dstAttr.narrowSubstitute
                                         : raw;
        const std::uint32_t codePoint = !set->isUserDefined()      ? set->decodeTable.lookup(mapped)
                                        : set->hasUserCode(mapped) ? userDefinedCodePoint(*set, mapped)
                                                                   : 0;
        if (codePoint != 0) {
            deliver(context, context.sourceUsed + set->width, *set, raw, mapped, codePoint);
            return;
        }
    }
    if (isCut) {
        context.status = CCONV_SOURCE_CUT;
        return;
    }
    // When the charset has codes of one byte, a zero byte is skipped alone, without the byte behind it.
    const int skipped = (*start == 0 && hasOneByteSet) || widestRead == 0 ? 1 : widestRead;
    // Without `skipInvalid` the position stays, and another call would meet the same bytes. With
    // it, the widest code that was read is skipped: 2 bytes when sets of 1 and 2 bytes were tried
    // and the first byte isn't zero.
    endDecoding(context, CCONV_SOURCE_INVALID,
                context.sourceUsed + (context.srcAttr.skipInvalid ? skipped : 0));
}

bool selectDestCode(CconvContext& context) {
    if (context.status == CCONV_DEST_FULL) {
        return true;  // the code from the last call is still waiting
    }
    if (context.status == CCONV_TERMINATING) {
        context.status = CCONV_DONE;
        return false;
    }
    const CconvCharset& charset = *context.dstCharset;
    const bool isUserDefined = context.srcSetKind == static_cast<std::uint16_t>(CodeSetKind::userDefined);
    // When both charsets have the same code set, the code stays the same, and no table is needed.
    const CodeSet* shared = isUserDefined ? nullptr : charset.findCodeSet(context.srcSetId);
    if (shared && !shared->isUserDefined()) {
        context.destCode = context.mappedCode;
        chooseDestSet(context, *shared);
        return true;
    }
    // The decoder may have left the code point out. The source set is looked for in the whole
    // registry, because the destination charset needn't contain it.
    if (context.codePoint == 0) {
        const CodeSet* source = charset.registry->findCodeSet(context.srcSetId);
        context.codePoint = source ? source->decodeTable.lookup(context.mappedCode) : 0;
    }
    // Code points from userDefinedCodePoint() start at 0xE60000, so the tables below get 0x3013 in
    // their place.
    if (context.codePoint >= 0xE00000) {
        context.codePoint = 0x3013;
    }
    if (context.codePoint != 0) {
        for (std::size_t i = 0; i < charset.codeSets.size(); ++i) {
            const CodeSet& set = *charset.codeSets[i];
            if (set.isUserDefined()) {
                continue;
            }
            context.destCode = set.encodeTable.lookup(context.codePoint);
            // A code of 0 means that nothing was found. The difference tables of this set are
            // tried before the next set.
            if (context.destCode != 0 || findInDifferenceTables(context, i)) {
                chooseDestSet(context, set);
                return true;
            }
        }
    }
    context.status = CCONV_UNMAPPABLE;
    return false;
}

unsigned char* reserveDest(CconvContext& context, int count) {
    if (context.destCapacity - context.destUsed < count) {
        context.status = CCONV_DEST_FULL;
        return nullptr;
    }
    unsigned char* place = static_cast<unsigned char*>(context.dest) + context.destUsed;
    context.destUsed += count;
    return place;
}

bool writeCodeUnit(CconvContext& context, std::uint32_t code, int width) {
    unsigned char* place = reserveDest(context, width);
    if (!place) {
        return false;
    }
    // The lowest byte is taken first: 0x1234 with a width of 2 becomes 12 34 when big-endian,
    // otherwise 34 12.
    for (int i = 0; i < width; ++i) {
        place[context.dstAttr.bigEndian ? width - 1 - i : i] = static_cast<unsigned char>(code);
        code >>= 8;
    }
    ++context.charsEncoded;
    context.status = CCONV_READY;
    return true;
}

bool putDestCode(CconvContext& context, UnitWriter writer) {
    const int width = context.destCodeWidth;
    const std::int32_t usedBefore = context.destUsed;
    const std::uint32_t encodedBefore = context.charsEncoded;
    const auto put = [&](std::uint32_t code) {
        if (writer(context, code, width)) {
            return true;
        }
        // Takes back the codes that were already written for this character. The status stays as
        // the writer set it, so after CCONV_DEST_FULL the next call writes the whole sequence
        // again. Otherwise the CR of a CR LF could appear twice.
        context.destUsed = usedBefore;
        context.charsEncoded = encodedBefore;
        return false;
    };

    if (context.destMultiLength != 0) {
        // A length below the width would give a count of 0, and the character would vanish while
        // the result says success.
        if (context.destMultiLength < width) {
            context.status = CCONV_UNKNOWN_CHARSET;
            return false;
        }
        // The codes are stored in one number, the first code in its highest bytes.
        const int count = context.destMultiLength / width;
        const int unused = context.destMultiLength % width;
        for (int i = 0; i < count; ++i) {
            // With a width of 2 and a length of 4, 0x12345678 is written as 0x1234 and 0x5678. A
            // length of 3 gives one code, and the shift by 8 drops the odd byte. Shifting 32 bits
            // by 32 or more is undefined, hence the tests for the shift and for a width of 4.
            const int shift = 8 * ((count - 1 - i) * width + unused);
            const std::uint32_t mask = width < 4 ? (1U << 8 * width) - 1 : ~0U;
            if (!put(shift < 32 ? context.destCode >> shift & mask : 0)) {
                return false;
            }
        }
        return true;
    }
    if (!context.dstAttr.normaliseLineEnds || context.destCode != '\r') {
        return put(context.destCode);
    }
    switch (context.dstAttr.lineEnd) {
        case 2:
            return put('\r');
        case 3:
            return put('\n');
        case 4:
        case 5:
            // 0x2028 and 0x2029 don't fit in one byte, so a set of that width gets CR LF instead.
            if (width > 1) {
                return put(context.dstAttr.lineEnd == 4 ? 0x2028 : 0x2029);
            }
            [[fallthrough]];
        default:
            return put('\r') && put('\n');
    }
}

}  // namespace quillmark
