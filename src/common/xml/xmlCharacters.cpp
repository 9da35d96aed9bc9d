#include <unicode/utf16.h>

#include <algorithm>
#include <charconv>

#include "common/base/LxError.h"
#include "common/uri/uriText.h"
#include "common/xml/XmlSerializerImpl.h"
#include "common/xml/scanning.h"
#include "platform/textEncoding.h"
#include "platform/threadObject.h"

// Turns the characters of a document into bytes of UTF-8 or Shift_JIS. Characters that XML forbids are left
// out or replaced. In a Shift_JIS document, characters that this encoding lacks become character references,
// but in a name they are an error.
namespace TrelCommon {

using icu::UnicodeString;

namespace {

// The bytes of a character in Shift_JIS, or 0 when no bytes give the same character back.
std::uint16_t findShiftJis(char16_t character) {
    const std::u16string_view text(&character, 1);
    const auto bytes = quillmark::encodeText(text, "WINDOWS31J", quillmark::Unmappable::refuse);
    if (!bytes || quillmark::decodeText(*bytes, "WINDOWS31J") != text) {
        return 0;
    }
    std::uint16_t code = 0;
    for (const char byte : *bytes) {
        code = static_cast<std::uint16_t>(code << 8 | static_cast<unsigned char>(byte));
    }
    return code;
}

std::uint16_t toShiftJis(char32_t character) {
    static constexpr std::uint16_t unknown = 1;
    auto& codes = quillmark::threadObject([] { return std::vector<std::uint16_t>(0x10000, unknown); });
    if (character > 0xFFFF) {
        return 0;
    }
    std::uint16_t& code = codes[character];
    if (code == unknown) {
        code = findShiftJis(static_cast<char16_t>(character));
    }
    return code;
}

void appendReference(OutputBytes& bytes, char32_t character) {
    char digits[8];
    const auto end =
        std::to_chars(std::begin(digits), std::end(digits), static_cast<std::uint32_t>(character)).ptr;
    bytes += "&#";
    bytes += std::string_view(digits, static_cast<std::size_t>(end - digits));
    bytes += ';';
}

void appendUtf8(OutputBytes& bytes, char32_t character) {
    const auto append = [&bytes](char32_t value) { bytes += static_cast<char>(value); };
    if (character < 0x800) {
        append(0xC0 | character >> 6);
    } else {
        if (character < 0x10000) {
            append(0xE0 | character >> 12);
        } else {
            append(0xF0 | character >> 18);
            append(0x80 | (character >> 12 & 0x3F));
        }
        append(0x80 | (character >> 6 & 0x3F));
    }
    append(0x80 | (character & 0x3F));
}

}  // namespace

// Throws when the encoding can't express a name: references have no meaning in names. Call this function
// before anything is written, so that callers can go on without this name.
void XmlSerializerImpl::checkNames(LxName prefix, LxName name) const {
    const auto isMissing = [](char16_t unit) { return unit >= 0x80 && toShiftJis(unit) == 0; };
    for (const LxName one : {prefix, name}) {
        const std::u16string_view units = isShiftJis_ ? uriText::view(one.toString()) : u"";
        if (std::any_of(units.begin(), units.end(), isMissing)) {
            throw LxError(2068, u"A name has characters that Shift_JIS lacks.",
                          u"TrelCommon::XmlSerializerImpl");
        }
    }
}

void XmlSerializerImpl::writeShiftJis(char32_t character, Mode mode) {
    if (const std::uint16_t code = toShiftJis(character); code != 0) {
        if (code > 0xFF) {
            bytes_ += static_cast<char>(code >> 8);
        }
        bytes_ += static_cast<char>(code);
        return;
    }
    if (mode == Mode::cdata) {
        bytes_ += "]]>";  // references have no meaning in a CDATA section
    }
    appendReference(bytes_, character);
    if (mode == Mode::cdata) {
        bytes_ += "<![CDATA[";
    }
}

// Writes the plain characters at the start of `units`, and returns their number. A plain character is written
// as a single byte and never needs an escape.
std::size_t XmlSerializerImpl::writePlain(std::u16string_view units, Mode mode) {
    const char16_t lineEnd = mode == Mode::attribute ? u' ' : u'\n';
    const std::size_t length = lengthUntil(units, [lineEnd](char16_t unit) {
        const bool isAsciiLetter = static_cast<char16_t>(unit - u' ') < 0x60;
        // (unit | 2) == '>' finds "<" and ">". (unit | 4) == '&' finds the quotation mark and "&".
        return (!isAsciiLetter & (unit != lineEnd)) | ((unit | 2) == u'>') | ((unit | 4) == u'&');
    });
    copyUnits(units.data(), static_cast<std::ptrdiff_t>(length), bytes_.extend(length));
    return length;
}

void XmlSerializerImpl::write(std::u16string_view units, Mode mode) {
    const bool isEscaped = mode == Mode::text || mode == Mode::attribute;
    const bool isAttribute = mode == Mode::attribute;
    for (std::size_t i = writePlain(units, mode); i < units.size(); ++i) {
        const char16_t unit = units[i];
        if (unit < 0x80) {
            const char byte = static_cast<char>(unit);
            if (unit >= 0x40 ||
                (unit >= u' ' && unit != u'&' && unit != u'<' && unit != u'>' && unit != u'"')) {
                i += writePlain(units.substr(i), mode) - 1;
            } else if (unit == u'\t' || unit == u'\n' || unit == u'\r') {
                // Without a reference, these blanks in an attribute would be read as spaces, and a carriage
                // return in a text as a line feed.
                isAttribute || (isEscaped && unit == u'\r') ? appendReference(bytes_, unit) : bytes_ += byte;
            } else if (unit < u' ') {
                continue;
            } else if (!isEscaped || (unit == u'"' && !isAttribute)) {
                bytes_ += byte;
            } else {
                bytes_ += unit == u'&' ? "&amp;" : unit == u'<' ? "&lt;" : unit == u'>' ? "&gt;" : "&quot;";
            }
            continue;
        }
        char32_t character = unit;
        if (U16_IS_LEAD(unit) && i + 1 < units.size() && U16_IS_TRAIL(units[i + 1])) {
            character = static_cast<char32_t>(U16_GET_SUPPLEMENTARY(unit, units[i + 1]));
            ++i;
        } else if (U16_IS_SURROGATE(unit) || unit >= 0xFFFE) {
            character = 0xFFFD;
        }
        if (isEscaped && (character == 0x85 || character == 0x2028)) {
            appendReference(bytes_, character);  // otherwise they would be read as line feeds
        } else if (isShiftJis_) {
            writeShiftJis(character, mode);
        } else {
            appendUtf8(bytes_, character);
        }
    }
}

}  // namespace TrelCommon
