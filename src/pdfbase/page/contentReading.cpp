#include "pdfbase/page/contentReading.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <utility>

#include "pdfbase/page/contentWords.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/hexText.h"

namespace PDF_Base {

namespace {

constexpr auto isRegularByte = [](char c) { return isRegular(static_cast<unsigned char>(c)); };

enum class Use : std::uint8_t { NONE, STATE, PATH, PAINTING, SHOWING };

constexpr std::size_t longestOperator = 3;

constexpr std::uint32_t codeOf(std::string_view word) {
    std::uint32_t code = 0;
    for (const char c : word) {
        code = code << 8 | static_cast<unsigned char>(c);
    }
    return code;
}

constexpr std::size_t placeOf(std::uint32_t code) {
    return (code * 0x9E3779B1U) >> 24U;
}

// What stands in front of an operator: one character for each operand, in the order of a file.
constexpr char aNumber = 'n', aName = '/', aText = '(', anArray = '[', another = '?';

struct Operator {
    std::uint32_t code = 0;
    Use use = Use::NONE;
    std::string_view operands;  // empty where any will do
};

constexpr auto operators = [] {
    std::array<Operator, 256> places;  // more than twice as many: most are where they are looked for first
    const auto add = [&places](std::string_view words, Use use, std::string_view operands = "") {
        while (!words.empty()) {
            const std::string_view word = words.substr(0, words.find(' '));
            words.remove_prefix(std::min(word.size() + 1, words.size()));
            std::size_t place = placeOf(codeOf(word));
            while (places[place].code != 0) {
                place = (place + 1) % places.size();
            }
            places[place] = {codeOf(word), use, operands};
        }
    };
    add("Tj '", Use::SHOWING, "(");
    add("TJ", Use::SHOWING, "[");
    add("\"", Use::SHOWING, "nn(");
    add("Do", Use::SHOWING, "/");
    add("f F f* B B* b b* S s sh", Use::PAINTING);
    add("m l c v y h re W W*", Use::PATH);
    add("gs ri cs CS", Use::STATE, "/");
    add("Tf", Use::STATE, "/n");
    add("Tc Tw Tz TL Tr Ts w J j M i g G", Use::STATE, "n");
    add("Td TD", Use::STATE, "nn");
    add("rg RG", Use::STATE, "nnn");
    add("k K", Use::STATE, "nnnn");
    add("Tm", Use::STATE, "nnnnnn");
    add("BT ET T* q Q cm d sc SC scn SCN n BMC BDC EMC MP DP BX EX d0 d1 BI ID EI", Use::STATE);
    return places;
}();

const Operator& operatorOf(std::string_view word) {
    static constexpr Operator none;
    if (word.empty() || word.size() > longestOperator) {
        return none;
    }
    const std::uint32_t code = codeOf(word);
    std::size_t place = placeOf(code);
    while (operators[place].code != code && operators[place].code != 0) {
        place = (place + 1) % operators.size();
    }
    return operators[place];
}

Use useOf(std::string_view word) {
    return operatorOf(word).use;
}

// Some find several operators in one word. "Qq" changes nothing for them.
bool areOperators(std::string_view word) {
    unsigned reached = 1;  // one bit for each of the next places
    for (std::size_t at = 0; at < word.size(); ++at, reached >>= 1U) {
        for (std::size_t length = 1; (reached & 1U) != 0 && length <= longestOperator; ++length) {
            const bool isThere = at + length <= word.size() && useOf(word.substr(at, length)) != Use::NONE;
            reached |= isThere ? 1U << length : 0;
        }
    }
    return reached != 0 && word != "Qq";
}

// Some pass over what isn't hexadecimal, others take it for a digit.
bool isHexText(std::string_view text) {
    const auto isDigit = [](char c) { return hexDigitValue(static_cast<unsigned char>(c)) >= 0; };
    const auto strange = std::find_if(text.begin() + 1, text.end(), [&](char c) {
        return !isDigit(c) && !isWhite(static_cast<unsigned char>(c));
    });
    return std::none_of(strange, text.end(), isDigit);
}

// Programs write "--5", "0.-26", "1,5", "1.2.3", "3e-05", "1.#INF" and "12m" by mistake, but no other signs.
bool isMeantNumber(std::string_view word) {
    const auto skip = [&word](std::string_view characters) {
        const bool isThere = !word.empty() && characters.find(word[0]) != std::string_view::npos;
        word.remove_prefix(isThere ? 1 : 0);
        return isThere;
    };
    const auto skipDigits = [&] {
        while (skip("0123456789")) {
        }
    };
    if (!skip("+") && skip("-")) {
        skip("-");
    }
    skipDigits();
    while (skip(".,")) {
        skipDigits();
        skip("-");
        skipDigits();
    }
    return word.empty() || (word[0] != '-' && word[0] != '+');
}

// Some show a text although more stands in front of the operator, or something else.
bool areUsual(std::string_view operands, const Operator& known) {
    return operands.empty() || known.operands.empty() || operands == known.operands ||
           (known.use != Use::SHOWING && operands.size() <= known.operands.size());
}

// Some take the delimiter behind it for a digit.
bool endsInEscape(std::string_view name) {
    constexpr std::size_t escapeSize = 3;
    const std::size_t sign = name.rfind('#');
    return sign != std::string_view::npos && sign + escapeSize > name.size();
}

constexpr std::size_t longestKept = std::size_t{1} << 22;  // no real text is longer

constexpr char inArray = '[', beforeKey = 'k', beforeValue = 'v';

bool isNumberLike(std::string_view word) {
    return isDecimalDigit(word[0]) || word[0] == '-' || word[0] == '.' || word[0] == '+';
}

std::string_view firstWordOf(std::string_view part) {
    const auto end = std::find_if_not(part.begin(), part.end(), isRegularByte);
    return part.substr(0, static_cast<std::size_t>(end - part.begin()));
}

// At the very end, with the slash of a name. Empty for a command, which goes on for nobody.
std::string_view unfinishedWordOf(std::string_view part) {
    const auto behind = std::find_if_not(part.rbegin(), part.rend(), isRegularByte);
    const std::string_view word = part.substr(static_cast<std::size_t>(part.rend() - behind));
    const bool isName = !word.empty() && behind != part.rend() && *behind == '/';
    return isName ? part.substr(part.size() - word.size() - 1) : useOf(word) == Use::NONE ? word : "";
}

}  // namespace

void ContentReading::startAnew() {
    constexpr int unknown = 1 << 20;
    *this = {};
    savedStates_ = unknown;
}

bool ContentReading::isFresh() const {
    return open_.empty() && begun_.empty() && lastWord_.empty() && operands_.empty() && !hasPath_ &&
           savedStates_ == 0 && !isPicture_ && !hasDrawn_ && !isOdd_ && !isDifferent_;
}

void ContentReading::read(std::string_view part) {
    if (part.empty()) {
        return;
    }
    isDifferent_ = isDifferent_ || (std::exchange(isAtStart_, false) && !isJoinedAlike(part));
    joinWords(std::exchange(lastWord_, {}), firstWordOf(part));
    if (begun_.empty()) {
        readWords(part);
    } else {
        readWords(std::exchange(begun_, {}).append(" ").append(part));
    }
    lastWord_ = begun_.empty() ? unfinishedWordOf(part) : "";
    isDifferent_ = isDifferent_ || lastWord_.size() >= longestKept;
}

// The last part may have ended in a comment, which goes on in this one for some, or in the middle of an
// escape.
bool ContentReading::isJoinedAlike(std::string_view next) const {
    if (begun_.starts_with('%')) {
        const std::string_view line = next.substr(0, next.find_first_of("\r\n"));
        return std::ranges::all_of(line, [](char c) { return isWhite(static_cast<unsigned char>(c)); });
    }
    const std::size_t slashes = begun_.size() - (begun_.find_last_not_of('\\') + 1);
    return !begun_.starts_with('(') || slashes % 2 == 0 ||
           std::string_view("()\\").find(next[0]) == std::string_view::npos;
}

// Some put nothing between the parts.
void ContentReading::joinWords(const std::string& last, std::string_view next) {
    if (last.empty() || next.empty()) {
        return;
    }
    if (last[0] == '/') {
        isOdd_ = isOdd_ || useOf(next) == Use::NONE;
    } else if (isNumberLike(last)) {
        isOdd_ = isOdd_ || isNumberLike(next);
    } else {
        isDifferent_ = isDifferent_ || useOf(last + std::string(next)) == Use::SHOWING;
    }
}

void ContentReading::readWords(std::string_view contents) {
    ContentWords words(contents);
    for (auto kind = words.next(); kind != ContentWords::END && !isDifferent_; kind = words.next()) {
        const std::string_view word = words.text();
        switch (kind) {
            case ContentWords::REGULAR:
                if (isNumberLike(word)) {
                    isOdd_ = isOdd_ || !isMeantNumber(word);
                    addOperand(aNumber);
                } else if (word == "nan" || word == "inf") {
                    addOperand(aNumber);
                } else if (word == "true" || word == "false" || word == "null") {
                    addOperand(another);
                } else if (word == "ID" && isPicture_) {
                    isPicture_ = !words.skipPicture();
                    begun_ = isPicture_ ? word : "";  // what its data held doesn't matter
                    isBehindPicture_ = !isPicture_;
                    hasDrawn_ = false;
                    operands_.clear();
                } else {
                    takeOperator(word);
                }
                break;
            case ContentWords::ARRAY:
            case ContentWords::DICTIONARY:
                addOperand(kind == ContentWords::ARRAY ? anArray : another);
                open_ += kind == ContentWords::ARRAY ? inArray : beforeKey;
                isDifferent_ = open_.size() > longestKept;
                break;
            case ContentWords::ARRAY_END:
            case ContentWords::DICTIONARY_END:
                if (!open_.empty() && (open_.back() == inArray) == (kind == ContentWords::ARRAY_END)) {
                    isOdd_ = isOdd_ || open_.back() == beforeValue;
                    open_.pop_back();
                    break;
                }
                [[fallthrough]];
            case ContentWords::STRAY:
                // All pass over one behind a command, but for that of a text.
                isOdd_ = isOdd_ || !operands_.empty() || word == ")";
                break;
            case ContentWords::BROKEN:
                begun_ = word[0] == '%' ? word.substr(0, 1) : word;
                isDifferent_ = begun_.size() > longestKept;
                break;
            default:
                if (kind == ContentWords::NAME && endsInEscape(word)) {
                    isOdd_ = true;
                    isDifferent_ = words.rest().starts_with('(');  // for some the text holds commands
                }
                isOdd_ = isOdd_ || (kind == ContentWords::HEX_TEXT && !isHexText(word));
                addOperand(kind == ContentWords::NAME     ? aName
                           : kind == ContentWords::NUMBER ? aNumber
                                                          : aText);
        }
    }
}

void ContentReading::addOperand(char kind) {
    constexpr std::size_t mostOperands = 8;  // more are as good as that
    if (open_.empty()) {
        operands_.append(operands_.size() < mostOperands ? 1 : 0, kind);
    } else if (open_.back() != inArray) {  // what can't be a key is passed over
        open_.back() = open_.back() == beforeKey && kind == aName ? beforeValue : beforeKey;
    } else if (open_.size() == 1 && kind != aNumber && kind != aText && !operands_.empty()) {
        operands_.back() = another;  // no array of texts
    }
}

void ContentReading::takeOperator(std::string_view word) {
    // Some stop at the first three. The last one is left when a picture ended before.
    isOdd_ =
        isOdd_ || isPicture_ || word == "endstream" || word == "endobj" || word == "stream" || word == "EI";
    const Operator& known = operatorOf(word);
    Use use = known.use;
    const bool isKnown = use != Use::NONE;
    if (open_.empty()) {
        const bool isEnd = word == "Q" && savedStates_ == 0;  // for some
        isOdd_ = isOdd_ || isEnd || (isKnown ? !areUsual(operands_, known) : areOperators(word));
        savedStates_ += word == "q" ? 1 : word == "Q" && !isEnd ? -1 : 0;
    }
    for (std::size_t length = longestOperator; length > 0 && use == Use::NONE; --length) {
        use = useOf(word.substr(0, length));
    }
    if (isKnown && open_.empty()) {
        isDifferent_ = isOdd_ && (use == Use::SHOWING || use == Use::PAINTING);
    } else {  // a command only for those who find it at the start of a word, or in a bracket left open
        isDifferent_ = (use == Use::SHOWING && !operands_.empty()) || (use == Use::PAINTING && hasPath_);
    }
    // For some the picture only ends here.
    isDifferent_ = isDifferent_ || (hasDrawn_ && word == "EI");
    hasDrawn_ = hasDrawn_ || (isBehindPicture_ && (use == Use::SHOWING || use == Use::PAINTING));
    hasPath_ = isKnown && use == Use::PATH;
    isPicture_ = word == "BI";
    if (open_.empty()) {
        operands_.clear();
    } else {
        addOperand(another);
    }
}

}  // namespace PDF_Base
