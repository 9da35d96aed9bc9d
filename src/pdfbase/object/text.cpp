/*
 * Stores a string as raw bytes and looks at their first bytes to tell the encoding. Each change of
 * the content ends in fill(), which adds spare zeros that bytes() hides again. The setters reach
 * it through putString(), which handles the modified flag. The UTF-16 getters reach it through
 * convertTo(), so they rewrite the storage of a constant string without a mark. Pointers and views
 * into the storage become invalid when it is filled again.
 */
#include "pdfbase/object/text.h"

#include <bit>
#include <cstring>
#include <stdexcept>

#include "pdfbase/object/documentEncoding.h"
#include "pdfbase/object/originObject.h"
#include "pdfbase/object/uriText.h"
#include "pdfbase/syntax/hexText.h"
#include "platform/textEncoding.h"

namespace PDF_Base {

namespace {

constexpr std::string_view bigEndianMark = "\xFE\xFF";
constexpr std::string_view littleEndianMark = "\xFF\xFE";
constexpr bool machineIsBigEndian = std::endian::native == std::endian::big;
// The length is given because a plain literal would end at its first zero. With content of 5
// bytes, one zero completes the third unit and the other two form the closing zero unit.
constexpr std::string_view spareZeros("\0\0\0", 3);

std::string unitBytes(const char16_t* units, long count) {
    // Tested before the cast, which would turn a negative count into a huge size.
    if (count < 0) {
        throw std::length_error("negative length of a string");
    }
    return std::string(reinterpret_cast<const char*>(units),
                       units ? static_cast<std::size_t>(count) * sizeof(char16_t) : 0);
}

void swapUnits(std::string& bytes) {
    for (std::size_t i = 0; i + 1 < bytes.size(); i += 2) {
        std::swap(bytes[i], bytes[i + 1]);
    }
}

}  // namespace

PDFString::PDFString(const char* text) : PDFString(std::string_view(text ? text : "")) {}

PDFString::PDFString(const char* bytes, int length, bool noEdit) : PDFString() {
    putString(bytes, length);
    noEdit_ = noEdit;
}

PDFString::PDFString(std::string_view bytes) : PDFString() {
    fill(std::string(bytes));
}

PDFString::PDFString(const char16_t* units, int count) : PDFString() {
    std::string content = unitBytes(units, count);
    // The bytes are compared with both marks, so units that begin with a mark are recognised in
    // either byte order and kept as they are.
    if (content.starts_with(bigEndianMark) || content.starts_with(littleEndianMark)) {
        fill(std::move(content));
    } else {
        putUniStr(units, count);
    }
}

PDFString::PDFString(const char16_t* units, int count, bool bigEndian) : PDFString() {
    putUniStr(units, count, bigEndian);
}

PDFString::PDFString(std::u16string_view text) : PDFString(text.data(), static_cast<int>(text.size())) {}

PDFString::PDFString(const PDFOriginObj* origin) : PDFString() {
    if (origin && origin->view().starts_with('<')) {
        fill(readHexText(origin->view().substr(1), false));
    }
}

PDFString& PDFString::operator=(const PDFString& other) {
    // Assigning a string to itself would otherwise mark it as modified and clear two of its flags.
    if (this != &other) {
        putString(other.bytes());
        writeAsStored_ = other.writeAsStored_;
        hex_ = false;
        noEdit_ = false;
    }
    return *this;
}

void PDFString::fill(std::string&& content) const {
    content += spareZeros;
    storage_ = std::move(content);
}

std::string_view PDFString::bytes() const {
    // An empty storage means never filled. A string filled with nothing still holds the three
    // zeros.
    return storage_.empty() ? std::string_view()
                            : std::string_view(storage_).substr(0, storage_.size() - spareZeros.size());
}

void PDFString::putString(const char* bytes, long length) {
    if (length < 0) {
        throw std::length_error("negative length of a string");
    }
    putString(std::string_view(bytes, bytes ? static_cast<std::size_t>(length) : 0));
}

void PDFString::putString(std::string_view newBytes) {
    std::string content(newBytes);  // a copy, because `newBytes` may be a part of the old content
    if (!storage_.empty()) {
        setModified(true);
    }
    fill(std::move(content));
}

void PDFString::putUniStr(const char16_t* units, long count, bool bigEndian) {
    // The units aren't converted, so `bigEndian` must be true to their real order. A little-endian
    // "A" is stored as FF FE 41 00.
    putString(std::string(bigEndian ? bigEndianMark : littleEndianMark) + unitBytes(units, count));
}

void PDFString::putUniStr(const char16_t* units, long count) {
    putUniStr(units, count, machineIsBigEndian);
}

void PDFString::setHexStr(const char* digits, int count) {
    hex_ = true;
    putString(readHexText(std::string_view(digits, digits && count > 0 ? static_cast<std::size_t>(count) : 0),
                          true));
}

bool PDFString::isPDFUnicodeEncoding() const {
    return bytes().starts_with(bigEndianMark) || bytes().starts_with(littleEndianMark);
}

std::u16string PDFString::text() const {
    // The conversion rewrites the storage, so it runs on a copy.
    const PDFString copy(bytes());
    const char16_t* units = copy.getCPUEndianUniStr();
    // The size is read after the conversion, which changes it. "Hi" becomes 6 bytes with the mark:
    // 6 / 2 - 1 = 2 units.
    return std::u16string(units, copy.bytes().size() / 2 - 1);
}

const char16_t* PDFString::convertTo(bool bigEndian) const {
    if (!isPDFUnicodeEncoding()) {
        std::u16string units(1, u'\uFEFF');
        if (isPDFDocEncoding()) {
            const CDocCode encoding;
            for (char byte : bytes()) {
                // Without the cast, bytes from 0x80 up could become negative codes where char is
                // signed.
                units += encoding.getUnicode(static_cast<unsigned char>(byte));
            }
        } else {
            units += quillmark::decodeText(bytes().substr(utf8Mark_.size()), "UTF-8").value();
        }
        fill(unitBytes(units.data(), static_cast<long>(units.size())));
    }
    // The units are in UTF-16 by now, but perhaps in the other order. The mark is swapped along
    // with the text, so it still tells the truth.
    if (bytes().starts_with(bigEndianMark) != bigEndian) {
        std::string swapped(bytes());
        swapUnits(swapped);
        fill(std::move(swapped));
    }
    // Points into the storage behind the mark. Asking the same string for the other byte order
    // makes this pointer invalid.
    return reinterpret_cast<const char16_t*>(storage_.data()) + 1;
}

const char16_t* PDFString::getCPUEndianUniStr() const {
    return convertTo(machineIsBigEndian);
}

const char16_t* PDFString::getBigEndianUniStr() const {
    return convertTo(true);
}

const char16_t* PDFString::getLittleEndianUniStr() const {
    return convertTo(false);
}

void PDFString::treatUnicodeStr() {
    if (!isPDFUnicodeEncoding()) {
        return;
    }
    const std::string_view content = bytes();
    const std::string_view escape =
        content.starts_with(bigEndianMark) ? std::string_view("\0\x1B", 2) : std::string_view("\x1B\0", 2);
    std::string kept;
    bool inEscape = false;
    // Goes by whole units, so an escape pattern that straddles two characters isn't taken for one.
    // "A", ESC, "en", ESC, "B" leaves "AB", and the mark at the front is kept.
    for (std::size_t i = 0; i + 1 < content.size(); i += 2) {
        const std::string_view unit = content.substr(i, 2);
        if (unit == escape) {
            inEscape = !inEscape;
        } else if (!inEscape) {
            kept += unit;
        }
    }
    // The size is rounded down to whole units, so an odd last byte alone doesn't count as a
    // removal. With nothing removed, the string isn't rewritten or marked.
    if (kept.size() < content.size() / 2 * 2) {
        putString(kept);
    }
}

void PDFString::URIEncodeToCode() {
    if (const auto converted = decodeUri(bytes())) {
        putString(*converted);
    }
}

void PDFString::toURIEncode() {
    putString(textToUri(bytes()));
}

PDFSmartPtr<PDFObject> PDFString::clone(bool deep) {
    // The deep copy uses the copy constructor and so keeps the hex and no-edit flags, which
    // assignment would clear.
    return deep ? makeObject<PDFString>(*this) : PDFSmartPtr<PDFString>(this);
}

PDFSmartPtr<PDFString> textForFile(std::u16string_view text) {
    const auto string = makeObject<PDFString>(text);
    // Called for its effect: it turns the stored units to big-endian, and the returned pointer
    // isn't needed.
    string->getBigEndianUniStr();
    return string;
}

PDFSmartPtr<PDFObject> PDFName::clone(bool deep) {
    return deep ? makeObject<PDFName>(*this) : PDFSmartPtr<PDFName>(this);
}

}  // namespace PDF_Base
