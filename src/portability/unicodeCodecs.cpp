#include "portability/unicodeCodecs.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <limits>
#include <string>

#include "portability/charsetIds.h"
#include "portability/codecSteps.h"
#include "portability/kvl.h"

// How a character is decoded: first a byte-order mark is skipped. Then the next code point is read, and the
// code set that has it is found. When a language tag comes instead of a character, the name behind it becomes
// the language of the text.
//
// How a character is encoded: first its code is chosen. Then a byte-order mark is written in front of the
// first character, and a language tag when the language has changed. The code comes last. UCS-2 has no
// language tags.

namespace quillmark {

namespace {

constexpr std::uint32_t languageTag = 0xE0001;
constexpr std::uint32_t firstTagCharacter = 0xE0020;
constexpr std::uint32_t cancelTag = 0xE007F;

std::int32_t bytesLeft(const CconvContext& context) {
    return ByteReader(context).left();
}

const unsigned char* sourcePlace(const CconvContext& context) {
    return static_cast<const unsigned char*>(context.source) + context.sourceUsed;
}

// Skips a byte-order mark at the start of the text, and takes the byte order from it. Does nothing when the
// caller doesn't want this. Returns false when more bytes are needed to tell whether there is a mark.
bool skipByteOrderMark(CconvContext& context, int width) {
    if (!context.srcAttr.detectBom) {
        return true;
    }
    if (bytesLeft(context) < width) {
        context.status = CCONV_SOURCE_CUT;
        return false;
    }
    context.srcAttr.detectBom = 0;
    for (const std::uint32_t bigEndian : {1U, 0U}) {
        if (readNumber(sourcePlace(context), width, bigEndian != 0) == 0xFEFF) {
            context.srcAttr.bigEndian = bigEndian;
            context.sourceUsed += width;
            break;
        }
    }
    return true;
}

// Reads one code point, moves `sourceUsed` behind it, and returns CCONV_DECODED. Returns CCONV_DONE at the
// end of the source. Returns CCONV_SOURCE_CUT when only a part of a code point is left. `sourceUsed` then
// stays in front of this part.
using CodePointReader = int (*)(CconvContext& context, std::uint32_t& codePoint);

int endStatus(const CconvContext& context) {
    return bytesLeft(context) == 0 ? CCONV_DONE : CCONV_SOURCE_CUT;
}

int readUcs4(CconvContext& context, std::uint32_t& codePoint) {
    if (bytesLeft(context) < 4) {
        return endStatus(context);
    }
    codePoint = readNumber(sourcePlace(context), 4, context.srcAttr.bigEndian);
    context.sourceUsed += 4;
    return CCONV_DECODED;
}

// The surrogates of a pair may come in either order, and the second unit isn't checked.
int readUtf16(CconvContext& context, std::uint32_t& codePoint) {
    const std::int32_t left = bytesLeft(context);
    if (left < 2) {
        return endStatus(context);
    }
    const std::uint32_t first = readNumber(sourcePlace(context), 2, context.srcAttr.bigEndian);
    if (first < 0xD800 || first > 0xDFFF) {
        codePoint = first;
        context.sourceUsed += 2;
        return CCONV_DECODED;
    }
    if (left < 4) {
        return CCONV_SOURCE_CUT;
    }
    const std::uint32_t second = readNumber(sourcePlace(context) + 2, 2, context.srcAttr.bigEndian);
    const bool isHighFirst = first <= 0xDBFF;
    codePoint = 0x10000 + (((isHighFirst ? first : second) - 0xD800) << 10) +
                ((isHighFirst ? second : first) - 0xDC00);
    context.sourceUsed += 4;
    return CCONV_DECODED;
}

// The bytes behind the first byte of a character aren't checked, and forms that are longer than needed are
// accepted. FE and FF, which never occur in UTF-8, are skipped in front of a character.
int readUtf8(CconvContext& context, std::uint32_t& codePoint) {
    ByteReader in(context);
    int lead = in.next();
    for (; lead >= 0xFE; lead = in.next()) {
        context.sourceUsed = in.position();
    }
    if (lead < 0) {
        return CCONV_DONE;
    }
    const int following = lead < 0xC0   ? 0
                          : lead < 0xE0 ? 1
                          : lead < 0xF0 ? 2
                          : lead < 0xF8 ? 3
                          : lead < 0xFC ? 4
                                        : 5;
    if (in.left() < following) {
        return CCONV_SOURCE_CUT;
    }
    codePoint = static_cast<std::uint32_t>(following == 0 ? lead : lead & (0x3F >> following));
    for (int i = 0; i < following; ++i) {
        codePoint = codePoint << 6 | static_cast<std::uint32_t>(in.next() & 0x3F);
    }
    context.sourceUsed = in.position();
    return CCONV_DECODED;
}

bool deliverFromSet(CconvContext& context, std::uint32_t code) {
    for (const CodeSet* set : context.srcCharset->codeSets) {
        const std::uint32_t codePoint = !set->isUserDefined()    ? set->decodeTable.lookup(code)
                                        : set->hasUserCode(code) ? userDefinedCodePoint(*set, code)
                                                                 : 0;
        if (codePoint != 0) {
            deliver(context, context.sourceUsed, *set, code, code, codePoint);
            return true;
        }
    }
    return false;
}

// Reads the name behind a language tag. The name ends at the first code point that is no tag character. This
// code point is decoded as the next character, and the name becomes the language of the text. When no code
// set has the character, the language stays as it was, and the status becomes CCONV_SOURCE_INVALID. A cancel
// tag also ends the name. The name then becomes the language, but the status is CCONV_SOURCE_INVALID, because
// no character was found.
void readLanguage(CconvContext& context, CodePointReader read, std::int32_t start) {
    char name[260] = {};
    std::size_t length = 0;
    while (true) {
        std::uint32_t code = 0;
        if (const int status = read(context, code); status != CCONV_DECODED) {
            endDecoding(context, status, start);
            return;
        }
        if (code == languageTag) {
            std::memset(name, 0, sizeof name);
            length = 0;
        } else if (code >= firstTagCharacter && code < cancelTag) {
            name[length++] = static_cast<char>(code);
            if (length == sizeof name) {
                context.status = CCONV_SOURCE_INVALID;
                return;
            }
        } else {
            const bool isDelivered = code != cancelTag && deliverFromSet(context, code);
            if (isDelivered || code == cancelTag) {
                copyLanguage(context.requestedLanguage, name);
            }
            context.status = isDelivered ? CCONV_DECODED : CCONV_SOURCE_INVALID;
            return;
        }
    }
}

void decodeCodePoint(CconvContext& context, CodePointReader read) {
    const std::int32_t start = context.sourceUsed;
    std::uint32_t code = 0;
    if (const int status = read(context, code); status != CCONV_DECODED) {
        context.status = status;
        return;
    }
    if (deliverFromSet(context, code)) {
        return;
    }
    if (code == languageTag) {
        readLanguage(context, read, start);
    } else if (code >= firstTagCharacter && code <= cancelTag) {
        // Outside of a language tag, a tag character gets no code set. Every encoder then treats it as a
        // character that the destination lacks.
        context.srcSetId = 0;
        context.srcSetKind = 0;
        ++context.charsDecoded;
        context.status = CCONV_DECODED;
    } else {
        context.status = CCONV_SOURCE_INVALID;
    }
}

void decodeFixedUnits(CconvContext& context, int markWidth, CodePointReader read) {
    if (bytesLeft(context) == 0) {
        context.status = CCONV_DONE;
    } else if (skipByteOrderMark(context, markWidth)) {
        decodeCodePoint(context, read);
    }
}

// Enlarges the caller's buffer, which must come from KVL_malloc, by `length` bytes. Returns false when the
// buffer can't grow.
bool growDest(CconvContext& context, int length) {
    if (context.destCapacity > std::numeric_limits<std::int32_t>::max() - length) {
        return false;
    }
    void* grown = KVL_realloc(context.dest, static_cast<std::size_t>(context.destCapacity + length));
    if (!grown) {
        return false;
    }
    std::memset(static_cast<char*>(grown) + context.destCapacity, 0, static_cast<std::size_t>(length));
    context.dest = grown;
    context.destCapacity += length;
    return true;
}

// Writes a byte-order mark if the caller wants one. Call selectDestCode() first: when there is no room for
// the mark, the encoder is called again, and then uses the code that was chosen in the first call.
bool putByteOrderMark(CconvContext& context, int length, UnitWriter writer) {
    if (!context.dstAttr.writeBom) {
        return true;
    }
    const bool fits = std::int64_t{context.sourceLength} + context.destUsed + length <= context.destCapacity;
    if (!fits && !growDest(context, length)) {
        context.status = CCONV_DEST_FULL;
        return false;
    }
    const std::uint32_t encodedBefore = context.charsEncoded;
    if (!writer(context, 0xFEFF, length)) {
        return false;
    }
    context.charsEncoded = encodedBefore;
    context.dstAttr.writeBom = 0;
    return true;
}

// Writes a language tag when the language of the text has changed. Does nothing when `language` in
// CconvDestAttr was empty.
bool putLanguageTag(CconvContext& context, UnitWriter writer) {
    if (context.initLanguage[0] == '\0') {
        return true;
    }
    if (context.requestedLanguage[0] == '\0') {
        copyLanguage(context.requestedLanguage, context.initLanguage);
    }
    if (std::strcmp(context.writtenLanguage, context.requestedLanguage) == 0) {
        return true;
    }
    const bool isBack = std::strcmp(context.requestedLanguage, context.initLanguage) == 0;
    const std::int32_t usedBefore = context.destUsed;
    const std::uint32_t encodedBefore = context.charsEncoded;
    bool isWritten = writer(context, languageTag, 4) && (!isBack || writer(context, cancelTag, 4));
    for (const char* letter = context.requestedLanguage; isWritten && !isBack && *letter; ++letter) {
        isWritten = writer(context, 0xE0000 + static_cast<unsigned char>(*letter), 4);
    }
    if (!isWritten) {
        context.destUsed = usedBefore;
        context.charsEncoded = encodedBefore;
        return false;
    }
    copyLanguage(context.writtenLanguage, context.requestedLanguage);
    return true;
}

void encodeCodePoint(CconvContext& context, int markLength, UnitWriter writer) {
    if (selectDestCode(context) && putByteOrderMark(context, markLength, writer) &&
        putLanguageTag(context, writer)) {
        putDestCode(context, writer);
    }
}

bool writeUcs4(CconvContext& context, std::uint32_t code, int) {
    return writeCodeUnit(context, code, 4);
}

bool writeUtf16(CconvContext& context, std::uint32_t code, int) {
    if (code <= 0xFFFF) {
        return writeCodeUnit(context, code, 2);
    }
    if (code > 0x10FFFF) {
        context.status = CCONV_UNMAPPABLE;
        return false;
    }
    const std::int32_t usedBefore = context.destUsed;
    const std::uint32_t encodedBefore = context.charsEncoded;
    if (writeCodeUnit(context, 0xD800 + ((code - 0x10000) >> 10), 2) &&
        writeCodeUnit(context, 0xDC00 + (code & 0x3FF), 2)) {
        return true;
    }
    context.destUsed = usedBefore;
    context.charsEncoded = encodedBefore;
    return false;
}

bool writeUtf8(CconvContext& context, std::uint32_t code, int) {
    if (code == 0 || code > 0x7FFFFFFF) {
        context.status = CCONV_UNMAPPABLE;
        return false;
    }
    const int length = code < 0x80        ? 1
                       : code < 0x800     ? 2
                       : code < 0x10000   ? 3
                       : code < 0x200000  ? 4
                       : code < 0x4000000 ? 5
                                          : 6;
    unsigned char* place = reserveDest(context, length);
    if (!place) {
        return false;
    }
    for (int i = length - 1; i > 0; --i) {
        place[i] = static_cast<unsigned char>(0x80 | (code & 0x3F));
        code >>= 6;
    }
    // When the character has several bytes, the first byte begins with as many one bits as there are bytes.
    place[0] = static_cast<unsigned char>(length == 1 ? code : (0xFF00U >> length | code));
    ++context.charsEncoded;
    context.status = CCONV_READY;
    return true;
}

// Whether a character is written as it is, and not as a reference. This is true for nearly all characters of
// WINDOWS31J, and for the substitutes that usually replace missing characters, such as "?".
bool inWindows31JRepertoire(const CconvContext& context, std::uint32_t code) {
    for (const std::uint32_t setId : {jisRomanSet, kanaSet, jisX0208Set, necExtensionSet, ibmExtensionSet}) {
        if (context.srcSetId == setId) {
            return true;
        }
    }
    if (code >= 0xE000 && code <= 0xF8FF) {
        return code <= 0xE758;
    }
    if (code >= 0xFF00 && code <= 0xFFFE) {
        return (code >= 0xFF01 && code <= 0xFF5E) || (code >= 0xFF61 && code <= 0xFF9F) ||
               (code >= 0xFFE0 && code <= 0xFFE2) || code == 0xFFE5;
    }
    if (code == context.narrowSubst.code || code == context.wideSubst.code) {
        return true;
    }
    const CharsetRegistry& registry = *context.dstCharset->registry;
    const CconvCharset* windows = registry.findCharset("WINDOWS31J");
    return windows && std::any_of(windows->codeSets.begin(), windows->codeSets.end(), [&](CodeSet* set) {
               registry.ensureLoaded(set->encodeTable);
               return !set->isUserDefined() && set->encodeTable.lookup(context.codePoint) != 0;
           });
}

bool putCharRef(CconvContext& context, std::uint32_t code) {
    char text[16];
    const int length =
        std::snprintf(text, sizeof text, context.dstAttr.charRefMode == 1 ? "&#x%X;" : "&#%u;", code);
    if (context.destCapacity - context.destUsed <= 2 * length) {
        context.status = CCONV_DEST_FULL;
        return false;
    }
    for (int i = 0; i < length; ++i) {
        writeCodeUnit(context, static_cast<unsigned char>(text[i]), 2);
    }
    return true;
}

bool writeUcs2(CconvContext& context, std::uint32_t code, int) {
    if (context.dstAttr.charRefMode && (code > 0xFFFF || !inWindows31JRepertoire(context, code))) {
        return putCharRef(context, code);
    }
    if (code > 0xFFFF) {
        context.status = CCONV_UNMAPPABLE;
        return false;
    }
    return writeCodeUnit(context, code, 2);
}

}  // namespace

void decodeUcs2(CconvContext& context) {
    if (bytesLeft(context) == 0) {
        context.status = CCONV_DONE;
    } else if (skipByteOrderMark(context, 2)) {
        decodeCodeSets(context, nullptr);
    }
}

void encodeUcs2(CconvContext& context) {
    bool isSelected = selectDestCode(context);
    // A code point beyond 16 bits can still be written as a reference.
    if (!isSelected && context.status == CCONV_UNMAPPABLE && context.dstAttr.charRefMode &&
        context.codePoint >= 0x10000 && context.codePoint <= 0x10FFFF) {
        context.destCode = context.codePoint;
        context.destCodeWidth = 2;
        isSelected = true;
    }
    if (isSelected && putByteOrderMark(context, 2, writeCodeUnit)) {
        putDestCode(context, writeUcs2);
    }
}

void decodeUcs4(CconvContext& context) {
    decodeFixedUnits(context, 4, readUcs4);
}

void encodeUcs4(CconvContext& context) {
    encodeCodePoint(context, 4, writeUcs4);
}

void decodeUtf16(CconvContext& context) {
    decodeFixedUnits(context, 2, readUtf16);
}

void encodeUtf16(CconvContext& context) {
    encodeCodePoint(context, 2, writeUtf16);
}

void decodeUtf8(CconvContext& context) {
    if (context.srcAttr.detectBom) {
        if (bytesLeft(context) < 3) {
            context.status = CCONV_SOURCE_CUT;
            return;
        }
        context.srcAttr.detectBom = 0;
        context.sourceUsed += std::memcmp(sourcePlace(context), "\xEF\xBB\xBF", 3) == 0 ? 3 : 0;
    }
    decodeCodePoint(context, readUtf8);
}

void encodeUtf8(CconvContext& context) {
    encodeCodePoint(context, 3, writeUtf8);
}

}  // namespace quillmark
