/*
 * Turns the bytes of Japanese encodings into codes of a code set, and such codes back into bytes.
 * A decoder reads through a ByteReader, finds the code set by the lead byte, the byte pair or the
 * last escape sequence, and delivers the code or ends with a status; decodeSame() and
 * decodeOasysWin() leave this to decodeCodeSets(). For a character, an encoder first calls
 * selectDestCode() and then putDestCode(). What must last between calls, such as the source
 * position and the current code sets of ISO-2022-JP, is kept in the CconvContext.
 */
#include "portability/japaneseCodecs.h"

#include <array>
#include <initializer_list>
#include <optional>

#include "portability/charsetIds.h"
#include "portability/codecSteps.h"
#include "portability/shiftJisCodes.h"

namespace quillmark {

namespace {

// Callers pass the start plus 1 to reject only the first byte, or the reader's position to reject
// all bytes read.
void endInvalid(CconvContext& context, std::int32_t position) {
    endDecoding(context, CCONV_SOURCE_INVALID, position);
}

void endCut(CconvContext& context, std::int32_t start) {
    endDecoding(context, CCONV_SOURCE_CUT, start);
}

// Delivers a code if the charset lists the code set `setId`. Otherwise the source counts as invalid. The code
// point is looked up later.
void deliverListed(CconvContext& context, const ByteReader& in, std::uint32_t setId, std::uint32_t code) {
    if (const CodeSet* set = context.srcCharset->findCodeSet(setId)) {
        deliver(context, in.position(), *set, code, code, 0);
    } else {
        endInvalid(context, context.sourceUsed + 1);
    }
}

// Decodes an encoding in which every character has two bytes. `setOf` returns the code set of a pair, or 0.
template <typename SetOf>
void decodePair(CconvContext& context, int lowMask, SetOf setOf) {
    const std::int32_t start = context.sourceUsed;
    ByteReader in(context);
    const int high = in.next();
    const int low = in.next();
    if (high < 0 || low < 0) {
        // An end before the first byte is the normal end of the text. An end between the two bytes
        // leaves half a character.
        endDecoding(context, high < 0 ? CCONV_DONE : CCONV_SOURCE_CUT, start);
        return;
    }
    if (const std::uint32_t setId = setOf(high, low)) {
        // A single byte behind a zero keeps its top bit, whatever the mask: 00 B1 gives B1.
        // Otherwise the top bit of the high byte is dropped: with the mask 7F, B0 A1 gives 3021.
        const int code = high == 0 ? low : (high & 0x7F) << 8 | (low & lowMask);
        deliverListed(context, in, setId, static_cast<std::uint32_t>(code));
    } else {
        endInvalid(context, start + 1);
    }
}

// Delivers a code for the Shift_JIS decoders, which also use code sets that the charset doesn't list. Returns
// false when there is no such set, or when it doesn't have the code.
bool deliverRegistered(CconvContext& context, const ByteReader& in, std::uint32_t setId,
                       std::uint32_t rawCode, std::uint32_t code) {
    const CodeSet* set = context.srcCharset->registry->findCodeSet(setId);
    // The code point is needed here already, because a 0 makes the caller try the next code set.
    const std::uint32_t codePoint = set ? set->decodeTable.lookup(code) : 0;
    if (codePoint == 0) {
        return false;
    }
    deliver(context, in.position(), *set, rawCode, code, codePoint);
    return true;
}

bool deliverUserDefined(CconvContext& context, const ByteReader& in, std::uint32_t rawCode,
                        std::uint32_t code) {
    // Codes of the user-defined range get a calculated code point instead of one from the table.
    const CodeSet* set = context.srcCharset->registry->findCodeSet(windowsUserSet);
    if (!set || !set->hasUserCode(code)) {
        return false;
    }
    deliver(context, in.position(), *set, rawCode, code, userDefinedCodePoint(*set, code));
    return true;
}

// Decodes a zero byte. A zero byte ends a WINDOWS31J text when it is the last byte of the source, or when
// another zero byte follows.
void decodeZero(CconvContext& context, ByteReader& in, bool isWindows) {
    const std::int32_t start = context.sourceUsed;
    const int second = in.next();
    // A negative value means the end of the source, so this covers both the last byte and a second
    // zero.
    if (second <= 0 && isWindows) {
        endDecoding(context, CCONV_DONE, in.position());
    } else if (second < 0) {
        endCut(context, start);
    } else {
        // Two zeros are rejected together. Before any other byte only the zero is rejected, as
        // that byte may begin a character.
        endInvalid(context, second == 0 ? in.position() : start + 1);
    }
}

void decodeShiftJisCode(CconvContext& context, bool isWindows) {
    const std::int32_t start = context.sourceUsed;
    ByteReader in(context);
    const int lead = in.next();
    if (lead < 0) {
        context.status = CCONV_DONE;
        return;
    }
    if (lead == 0) {
        decodeZero(context, in, isWindows);
        return;
    }
    // Half-width kana are single bytes inside the range of the lead bytes, so they must be sorted
    // out before a trail byte is read.
    const bool isKana = lead >= 0xA1 && lead <= 0xDF;
    if (lead < 0x80 || isKana) {
        const auto code = static_cast<std::uint32_t>(lead);
        if (!deliverRegistered(context, in, isKana ? kanaSet : jisRomanSet, code, code)) {
            endInvalid(context, in.position());
        }
        return;
    }
    // This leaves 81 to 9F and E0 to FC as lead bytes.
    if (lead == 0x80 || lead == 0xA0 || lead > 0xFC) {
        endInvalid(context, in.position());
        return;
    }
    const int trail = in.next();
    if (trail < 0) {
        endCut(context, start);
        return;
    }
    const auto raw = static_cast<std::uint32_t>(lead << 8 | trail);
    const std::uint32_t code = sjisToJis(raw);
    // The first set that has the code wins, so the order matters: the extensions and the
    // user-defined codes are tried only for WINDOWS31J, and only when JIS X 0208 lacks the code.
    const bool isFound =
        code != 0 && (deliverRegistered(context, in, jisX0208Set, raw, code) ||
                      (isWindows && (deliverRegistered(context, in, necExtensionSet, raw, code) ||
                                     deliverRegistered(context, in, ibmExtensionSet, raw, code) ||
                                     deliverUserDefined(context, in, raw, code))));
    if (!isFound) {
        endInvalid(context, in.position());
    }
}

// A code that Shift_JIS lacks must not become a zero byte, which would end the text.
bool writeShiftJis(CconvContext& context, std::uint32_t code, int width) {
    const std::uint32_t shiftJis = jisToSjis(code);
    // Code 0 itself may become 0; for any other code, a 0 means that there is no counterpart.
    if (shiftJis == 0 && code != 0) {
        context.status = CCONV_UNMAPPABLE;
        return false;
    }
    return writeCodeUnit(context, shiftJis, width);
}

// Reserves the room for all bytes at once, so a character is never written in part. Without room,
// the place is null and the loop writes nothing.
bool putBytes(CconvContext& context, std::initializer_list<std::uint32_t> bytes) {
    unsigned char* place = reserveDest(context, static_cast<int>(bytes.size()));
    for (std::uint32_t byte : bytes) {
        if (place) {
            *place++ = static_cast<unsigned char>(byte);
        }
    }
    return place != nullptr;
}

// Writes the characters of EUC-JP and the escape sequences of ISO-2022-JP. Leaves the last byte of the
// destination free.
bool putBytesBelowEnd(CconvContext& context, std::initializer_list<std::uint32_t> bytes) {
    // An equal size is refused, too: three bytes need four free ones.
    if (context.destCapacity - context.destUsed <= static_cast<std::int32_t>(bytes.size())) {
        context.status = CCONV_DEST_FULL;
        return false;
    }
    return putBytes(context, bytes);
}

// Counts a character only when its bytes are written. After a failure, the status stays as the
// failed step left it.
bool endUnit(CconvContext& context, bool isWritten) {
    if (isWritten) {
        ++context.charsEncoded;
        context.status = CCONV_READY;
    }
    return isWritten;
}

bool refuseSet(CconvContext& context) {
    context.status = CCONV_UNMAPPABLE;
    return false;
}

// The code set decides the number of bytes, so the width isn't used. Code 3021 becomes B0 A1 in
// JIS X 0208 and 8F B0 A1 in JIS X 0212; the kana B1 becomes 8E B1.
bool writeEucJp(CconvContext& context, std::uint32_t code, int) {
    const std::uint32_t high = code >> 8 | 0x80;
    const std::uint32_t low = (code & 0xFF) | 0x80;
    switch (context.dstSetId) {
        case asciiSet:
            return endUnit(context, putBytesBelowEnd(context, {code}));
        case kanaSet:
            return endUnit(context, putBytesBelowEnd(context, {0x8E, code}));
        case jisX0208Set:
            return endUnit(context, putBytesBelowEnd(context, {high, low}));
        case jisX0212Set:
            return endUnit(context, putBytesBelowEnd(context, {0x8F, high, low}));
        default:
            return refuseSet(context);
    }
}

// Every character takes two bytes, and their top bits tell the sets apart: code 3021 becomes B0 A1
// in JIS X 0208, but B0 21 in JIS X 0212. decodeEucJpFix() relies on this.
bool writeEucJpFix(CconvContext& context, std::uint32_t code, int) {
    const std::uint32_t high = code >> 8 | 0x80;
    switch (context.dstSetId) {
        case asciiSet:
        case kanaSet:
            return endUnit(context, putBytes(context, {0, code}));
        case jisX0208Set:
            return endUnit(context, putBytes(context, {high, (code & 0xFF) | 0x80}));
        case jisX0212Set:
            return endUnit(context, putBytes(context, {high, code & 0xFF}));
        default:
            return refuseSet(context);
    }
}

struct Designation {
    std::uint32_t setId;
    char middle;
    char last;
};
// Serves both directions: putDesignation() searches by set, readDesignation() by the two bytes
// behind the ESC.
constexpr std::array designations = {
    Designation{jisX0208Set, '$', 'B'},
    Designation{jis1978Set, '$', '@'},
    Designation{jisRomanSet, '(', 'J'},
    Designation{asciiSet, '(', 'B'},
};

bool putDesignation(CconvContext& context, std::uint32_t setId) {
    for (const Designation& each : designations) {
        if (each.setId == setId) {
            const bool isWritten = putBytesBelowEnd(context, {0x1B, static_cast<std::uint32_t>(each.middle),
                                                              static_cast<std::uint32_t>(each.last)});
            // The shift may change only after the sequence is written. Otherwise a full
            // destination would make the next call leave it out.
            if (isWritten) {
                context.encodeShift = setId;
            }
            return isWritten;
        }
    }
    return refuseSet(context);
}

// Reads the rest of an escape sequence, behind the ESC. Returns nothing when the sequence is cut or unknown.
std::optional<std::uint32_t> readDesignation(ByteReader& in) {
    // At the end of the source these are negative and match no entry, so a cut sequence needs no
    // test of its own.
    const int middle = in.next();
    const int last = in.next();
    for (const Designation& each : designations) {
        if (each.middle == middle && each.last == last) {
            return each.setId;
        }
    }
    return std::nullopt;
}

// The code must be selected first, because writers such as writeEucJp() depend on `dstSetId`.
void encode(CconvContext& context, UnitWriter writer) {
    if (selectDestCode(context)) {
        putDestCode(context, writer);
    }
}

}  // namespace

void decodeSame(CconvContext& context) {
    decodeCodeSets(context, nullptr);
}

void encodeSame(CconvContext& context) {
    encode(context, writeCodeUnit);
}

// Without the Windows flag, codes found only in the NEC, IBM or user-defined sets are invalid, and
// a zero byte never ends the text.
void decodeShiftJis(CconvContext& context) {
    decodeShiftJisCode(context, false);
}

void decodeWindows31J(CconvContext& context) {
    decodeShiftJisCode(context, true);
}

void encodeShiftJis(CconvContext& context) {
    encode(context, writeShiftJis);
}

void decodeEucJp(CconvContext& context) {
    const std::int32_t start = context.sourceUsed;
    ByteReader in(context);
    const int lead = in.next();
    if (lead < 0) {
        context.status = CCONV_DONE;
        return;
    }
    if (lead <= 0x7E) {
        deliverListed(context, in, asciiSet, static_cast<std::uint32_t>(lead));
        return;
    }
    // Bytes from 7F on that are below A0 begin no character, except 8E before kana and 8F before
    // JIS X 0212.
    if (lead < 0xA0 && lead != 0x8E && lead != 0x8F) {
        endInvalid(context, start + 1);
        return;
    }
    // Brings all forms to two values. B0 A1 gives B0 and A1, and so does 8F B0 A1. For 8E B1, the
    // FF stands in for a third byte, so that none is read and the range test passes.
    const int second = lead >= 0xA0 ? lead : in.next();
    const int third = lead == 0x8E ? 0xFF : in.next();
    // This must come before the range test, which would take the negative value of a cut character
    // for an invalid byte.
    if (second < 0 || third < 0) {
        endCut(context, start);
    } else if (second < 0xA0 || third < 0xA0) {
        endInvalid(context, start + 1);
    } else if (lead == 0x8E) {
        deliverListed(context, in, kanaSet, static_cast<std::uint32_t>(second));
    } else {
        deliverListed(context, in, lead == 0x8F ? jisX0212Set : jisX0208Set,
                      static_cast<std::uint32_t>((second & 0x7F) << 8 | (third & 0x7F)));
    }
}

void encodeEucJp(CconvContext& context) {
    encode(context, writeEucJp);
}

// B0 A1 and B0 21 both give code 3021; only the top bit of the second byte decides between the two
// sets.
void decodeEucJpFix(CconvContext& context) {
    decodePair(context, 0x7F, [](int high, int low) {
        if (high == 0) {
            return low >= 0xA0 ? kanaSet : low <= 0x7E ? asciiSet : 0;
        }
        return high < 0xA0 ? 0 : low >= 0xA0 ? jisX0208Set : low >= 0x21 && low <= 0x7E ? jisX0212Set : 0;
    });
}

void encodeEucJpFix(CconvContext& context) {
    encode(context, writeEucJpFix);
}

void decodeIso2022Jp(CconvContext& context) {
    ByteReader in(context);
    int lead = in.next();
    // Several escape sequences may follow each other; the last one counts.
    while (lead == 0x1B) {
        const std::optional<std::uint32_t> setId = readDesignation(in);
        if (!setId) {
            context.status = CCONV_SOURCE_CUT;
            return;
        }
        // Set and position are stored together, so a sequence stays in force and isn't read again
        // when the source ends behind it.
        context.decodeShift = *setId;
        context.sourceUsed = in.position();
        lead = in.next();
    }
    if (lead < 0) {
        context.status = CCONV_DONE;
        return;
    }
    const CodeSet* set = context.srcCharset->findCodeSet(context.decodeShift);
    if (!set || set->width > 2) {
        endInvalid(context, context.sourceUsed + 1);
        return;
    }
    const auto code = static_cast<std::uint32_t>(lead);
    if (set->width == 1) {
        deliver(context, in.position(), *set, code, code, 0);
    } else if (lead == '\r' || lead == '\n' || lead == '\t') {
        // Line ends and tabs are single bytes even while a two-byte set is selected. The set stays
        // selected.
        deliverListed(context, in, asciiSet, code);
    } else if (const int trail = in.next(); trail < 0) {
        context.status = CCONV_SOURCE_CUT;
    } else {
        const std::uint32_t both = code << 8 | static_cast<std::uint32_t>(trail);
        deliver(context, in.position(), *set, both, both, 0);
    }
}

// The escape sequence stays written even when there is no room for the character behind it.
void encodeIso2022Jp(CconvContext& context) {
    // The text must end in ASCII. If the last escape sequence finds no room, the status isn't
    // CCONV_DONE, and termination can be tried again.
    if (context.status == CCONV_TERMINATING) {
        if (context.encodeShift == asciiSet || putDesignation(context, asciiSet)) {
            context.status = CCONV_DONE;
        }
    } else if (selectDestCode(context) &&
               (context.encodeShift == context.dstSetId || putDesignation(context, context.dstSetId))) {
        // Here `encodeShift` equals `dstSetId`, either from before or through putDesignation().
        putDestCode(context);
    }
}

void decodeOasysWin(CconvContext& context) {
    decodeCodeSets(context, sjisToJis);
}

// The top bit of the first byte selects the set and is then dropped, while the second byte stays
// whole: 30 21 is code 3021 of jis1978Set, B0 21 the same code of oasysExtensionSet. First bytes
// from 01 to 20 are invalid.
void decodeOasysOnline(CconvContext& context) {
    decodePair(context, 0xFF, [](int high, int low) {
        if (high == 0) {
            return low < 0xA0 ? jisRomanSet : kanaSet;
        }
        return high >= 0x80 ? oasysExtensionSet : high > 0x20 ? jis1978Set : 0;
    });
}

}  // namespace quillmark
