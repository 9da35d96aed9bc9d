// Counts how many characters of a text are good and bad in ISO-2022-JP, where escape sequences tell how to
// read the bytes behind them. Does the same for the encodings with units of two and four bytes.
#include <algorithm>
#include <vector>

#include "portability/detection/assignedCodes.h"
#include "portability/detection/blockScan.h"

namespace quillmark {

namespace {

// Tells how the bytes behind an escape sequence are read. In unknown mode each byte counts as bad
// until the next ESC.
enum class Mode { ascii, katakana, pairs, unknown };

// Returns the mode to which an escape sequence switches. The ESC was already read. `length` becomes the
// number of bytes behind the ESC that belong to the sequence, or 0 when the sequence is cut.
Mode readEscape(const BlockScan& scan, Mode mode, std::size_t& length) {
    length = 0;
    if (!scan.hasMore(2)) {
        return mode;
    }
    const int first = scan.peek();
    const int second = scan.peek(1);
    length = 2;
    if (first == '(') {
        return second == 'B' || second == 'J' ? Mode::ascii : second == 'I' ? Mode::katakana : Mode::unknown;
    }
    if (first == '$' && second == '(') {
        // This form needs a third byte. D switches to pairs, while with another byte the whole
        // sequence is skipped and the old mode stays.
        length = scan.hasMore(3) ? 3 : 0;
        return length != 0 && scan.peek(2) == 'D' ? Mode::pairs : mode;
    }
    return first == '$' && (second == '@' || second == 'B') ? Mode::pairs : Mode::unknown;
}

// Counts a line end and notes its kind. In ASCII, each kind is noted. In katakana, and at the end of the
// text, a kind is noted only when no line end was noted before.
void takeLineEnd(BlockScan& scan, int byte, Mode mode) {
    const bool isCr = byte == 0x0D;
    if (!scan.hasMore()) {
        ++scan.good;
        if (scan.isLast()) {
            scan.sawLineEnd(isCr ? DTCT_CR : DTCT_LF);
        } else {
            // A CR here can be the first half of a CR LF whose LF comes later, so no kind is
            // noted.
            scan.cutOff(1);
        }
        return;
    }
    // LF CR counts as a pair just like CR LF. In CR CR the first CR is noted alone, and the second
    // stays for the next round.
    const bool isPair = scan.peek() == (isCr ? 0x0A : 0x0D);
    const std::uint32_t kind = isPair ? DTCT_CRLF : isCr ? DTCT_CR : DTCT_LF;
    if (mode == Mode::ascii) {
        scan.saw(kind);
    } else {
        scan.sawLineEnd(kind);
    }
    scan.good += isPair ? 2 : 1;
    scan.skip(isPair ? 1 : 0);
}

// Holds one flag for each 16-bit code, filled on the first call and shared by later ones. The set
// is never freed, so the reference stays valid until the program ends.
const std::vector<bool>& assigned() {
    static const auto& set = *[] {
        auto* const codes = new std::vector<bool>(65536);
        for (const auto& [first, last] : assignedCodes) {
            std::fill(codes->begin() + first, codes->begin() + last + 1, true);
        }
        return codes;
    }();
    return set;
}

// CR isn't handled here, since its kind depends on the unit behind it, which the callers read.
void noteSeparators(BlockScan& scan, std::uint32_t code) {
    if (code == 0x0A) {
        scan.sawLineEnd(DTCT_LF);
    } else if (code == 0x2028 || code == 0x2029) {
        scan.saw(code == 0x2028 ? DTCT_U2028 : DTCT_U2029);
    }
}

}  // namespace

void scoreIso2022Jp(BlockScan& scan) {
    Mode mode = Mode::ascii;
    while (scan.hasMore()) {
        const int byte = scan.next();
        if (byte == 0x1B) {
            std::size_t length = 0;
            mode = readEscape(scan, mode, length);
            if (length == 0) {
                scan.cutOff(1);
            }
            scan.skip(length);
        } else if (mode == Mode::unknown) {
            ++scan.bad;
        } else if (mode == Mode::pairs) {
            // A bad first byte is dropped alone, and the next byte is tried as a first byte. A
            // good one takes the next byte with it, and both count as one character: 24 22 is one
            // good, 24 80 one bad.
            if (!isWithin(byte, 0x21, 0x7E)) {
                ++scan.bad;
            } else if (scan.hasMore()) {
                scan.count(isWithin(scan.next(), 0x21, 0x7E));
            } else {
                scan.cutOff(1);
            }
        } else if (byte == 0x0A || byte == 0x0D) {
            takeLineEnd(scan, byte, mode);
        } else {
            scan.count(isWhiteSpace(byte) ||
                       (mode == Mode::ascii ? isWithin(byte, 0x21, 0x7E) : isWithin(byte, 0xA1, 0xDF)));
        }
    }
    scan.add();
}

void scoreEucJpFix(BlockScan& scan) {
    const bool isOdd = scan.length() % 2 != 0;
    while (scan.hasMore()) {
        const int first = scan.next();
        // An ESC in the place of a first byte rules the encoding out, and nothing is added.
        if (first == 0x1B) {
            return;
        }
        // A zero here announces a single-byte character in the second byte. When the first byte
        // fits neither form, only this byte is dropped, so the pairs shift by one.
        if (first != 0 && !isWithin(first, 0xA1, 0xF4)) {
            ++scan.bad;
            continue;
        }
        if (!scan.hasMore()) {
            break;
        }
        const int second = scan.next();
        if (first != 0) {
            scan.count(isWithin(second, 0x21, 0x7E) || second >= 0xA1);
            continue;
        }
        scan.count(isWithin(second, 0x21, 0x7E) || isWithin(second, 0xA1, 0xDF) || isWhiteSpace(second));
        if (second == 0x0A) {
            scan.sawLineEnd(DTCT_LF);
        } else if (second == 0x0D && scan.hasMore(2) && scan.peek() == 0 && scan.peek(1) == 0x0A) {
            scan.sawLineEnd(DTCT_CRLF);
            ++scan.good;
            scan.skip(2);
        } else if (second == 0x0D && (scan.hasMore() || scan.isLast())) {
            scan.sawLineEnd(DTCT_CR);
        }
    }
    if (!isOdd) {
        scan.addIfGood();
    }
}

void scoreUcs2(BlockScan& scan, bool bigEndian) {
    const auto& codes = assigned();
    const auto next = [&] {
        const int first = scan.next();
        const int second = scan.next();
        return static_cast<std::uint32_t>(bigEndian ? first << 8 | second : second << 8 | first);
    };
    while (scan.hasMore(2)) {
        const std::uint32_t code = next();
        scan.count(codes[code]);
        if (code != 0x0D) {
            noteSeparators(scan, code);
        } else if (scan.hasMore(2)) {
            // The unit behind the CR is used up here and must be counted here too. An LF thus
            // doesn't come back in the next round as a line end of its own.
            const std::uint32_t following = next();
            scan.count(codes[following]);
            scan.sawLineEnd(following == 0x0A ? DTCT_CRLF : DTCT_CR);
        } else if (scan.isLast()) {
            scan.sawLineEnd(DTCT_CR);
        }
    }
    if (scan.hasMore()) {
        // One byte is left over, so the text isn't made of two-byte units, and its good characters
        // are dropped.
        scan.good = 0;
    }
    scan.add();
}

void scoreUcs4(BlockScan& scan, bool bigEndian) {
    const auto& codes = assigned();
    const auto next = [&] {
        std::uint32_t value = 0;
        for (int index = 0; index < 4; ++index) {
            const auto byte = static_cast<std::uint32_t>(scan.next());
            // Big-endian order puts the first byte highest, at a shift of 24 bits. The byte is
            // unsigned, since 0xFF shifted that far doesn't fit into an int.
            value |= byte << 8 * (bigEndian ? 3 - index : index);
        }
        return value;
    };
    while (scan.hasMore(4)) {
        const std::uint32_t value = next();
        const std::uint32_t plane = value >> 16;
        // One such unit ends the scan without adding anything. Higher planes only count as bad: 41
        // 00 00 00 in big-endian order has plane 0x4100.
        if (isWithin(static_cast<int>(plane), 17, 127)) {
            return;
        }
        // Only the low 16 bits are looked up, so 0x00010041 is judged like 0x0041.
        scan.count(plane < 128 && codes[value & 0xFFFF]);
        if (value != 0x0D) {
            noteSeparators(scan, value);
        } else if (scan.hasMore(4)) {
            const std::uint32_t following = next();
            scan.count(following >> 16 <= 16 && codes[following & 0xFFFF]);
            scan.sawLineEnd(following == 0x0A ? DTCT_CRLF : DTCT_CR);
        } else if (scan.isLast()) {
            scan.sawLineEnd(DTCT_CR);
        }
    }
    scan.addIfGood();
}

}  // namespace quillmark
