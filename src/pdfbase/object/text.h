#pragma once

#include <string>
#include <string_view>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

class PDFOriginObj;

// A PDF string: bytes, and how they are to be written. When the bytes begin with a byte-order mark, they are
// text in UTF-16, otherwise in PDFDocEncoding. The mark is part of the content and counts in its length.
class PDFCORE_EXPORT PDFString : public PDFObject {
public:
    PDFString() : PDFObject(OBJ_STRING) {}
    explicit PDFString(const char* text);
    PDFString(const char* bytes, int length, bool noEdit = false);
    explicit PDFString(std::string_view bytes);
    // These constructors put a byte-order mark in front of the units. `bigEndian` tells which byte order the
    // units have. The constructors without `bigEndian` expect the byte order of this machine. They also
    // accept units that already begin with a mark, and add no second mark.
    PDFString(const char16_t* units, int count);
    PDFString(const char16_t* units, int count, bool bigEndian);
    explicit PDFString(std::u16string_view text);
    // Reads a string in hexadecimal digits, such as <48656C6C6F>, up to the first character that is no digit.
    // Any other object gives an empty string.
    explicit PDFString(const PDFOriginObj* origin);
    PDFString(const PDFString&) = default;
    // Copies the bytes and the flag of IsWriteNotToBigEndian(). Clears the flags of getStringType() and
    // isNoEdit().
    PDFString& operator=(const PDFString& other);

    // The next functions replace the content. They mark the string as modified if it was filled before.
    void putString(const char* bytes, long length);  // throws std::length_error for a negative length
    void putString(std::string_view bytes);
    // `bigEndian` tells the byte order of the units. Without it, they have that of this machine.
    void putUniStr(const char16_t* units, long count, bool bigEndian);
    void putUniStr(const char16_t* units, long count);
    void setHexStr(const char* digits, int count);

    // Returns the bytes, which the string owns. They may contain zeros. Returns null when the string was
    // never filled.
    const char* getString() const { return storage_.empty() ? nullptr : storage_.data(); }
    long getLenth() const { return static_cast<long>(bytes().size()); }
    std::string_view bytes() const;

    // Both are false for UTF-8, which has a byte-order mark, too.
    bool isPDFDocEncoding() const { return !isPDFUnicodeEncoding() && !bytes().starts_with(utf8Mark_); }
    bool isPDFUnicodeEncoding() const;  // UTF-16

    // Returns the text without a byte-order mark, whichever encoding the string has. The string doesn't
    // change.
    std::u16string text() const;

    // The next three functions convert the string itself to UTF-16 in the byte order that they name, without
    // marking it as modified. They return a pointer to the first unit behind the byte-order mark. A zero unit
    // follows the text.
    const char16_t* getCPUEndianUniStr() const;
    const char16_t* getBigEndianUniStr() const;
    const char16_t* getLittleEndianUniStr() const;

    // Removes language escape sequences (ESC ... ESC) from a string in UTF-16.
    void treatUnicodeStr();

    // URIEncodeToCode() converts percent-escaped UTF-8 to the narrow encoding of the interfaces, and
    // toURIEncode() converts it back; see uriText.h. Content that can't be converted stays as it is.
    void URIEncodeToCode();
    void toURIEncode();

    // True: the string is written as <...> instead of (...).
    void putStringType(bool hex) { hex_ = hex; }
    bool getStringType() const { return hex_; }
    // True: the bytes already have the escapes of a literal string, so the writer adds none.
    void setNoEdit(const bool& noEdit) { noEdit_ = noEdit; }
    bool isNoEdit() const { return noEdit_; }
    bool getEditMode() const { return noEdit_; }
    // True: the writer leaves a Unicode string in the byte order in which it is stored.
    void setWirteNotToBigEndian(bool asStored) { writeAsStored_ = asStored; }
    bool IsWriteNotToBigEndian() const { return writeAsStored_; }

    PDFSmartPtr<PDFObject> clone(bool deep) override;
    static ObjType getStaticType() { return OBJ_STRING; }

private:
    void fill(std::string&& content) const;
    const char16_t* convertTo(bool bigEndian) const;

    static constexpr std::string_view utf8Mark_ = "\xEF\xBB\xBF";  // since PDF 2.0
    bool writeAsStored_ = false;
    bool noEdit_ = false;
    bool hex_ = false;
    // The content and three zero bytes, so that content of odd length can be read as units, too; empty when
    // the string was never filled.
    mutable std::string storage_;
};

// A string that holds the text in the byte order of files, which is big-endian.
PDFCORE_EXPORT PDFSmartPtr<PDFString> textForFile(std::u16string_view text);

// A PDF name. It keeps its leading slash and its escapes as they were given. Names are compared byte by byte.
class PDFCORE_EXPORT PDFName : public PDFObject {
public:
    PDFName() : PDFObject(OBJ_NAME) {}
    PDFName(const char* text) : PDFObject(OBJ_NAME), text_(text ? text : "") {}
    PDFName(std::string text) : PDFObject(OBJ_NAME), text_(std::move(text)) {}
    PDFName(const PDFName&) = default;
    PDFName& operator=(const PDFName& other) = default;

    void putName(const char* text) { text_ = text ? text : ""; }
    const char* getName() const { return text_.c_str(); }
    const std::string& text() const { return text_; }

    bool operator==(const PDFName& other) const { return text_ == other.text_; }
    bool operator<(const PDFName& other) const { return text_ < other.text_; }

    PDFSmartPtr<PDFObject> clone(bool deep) override;
    static ObjType getStaticType() { return OBJ_NAME; }

private:
    std::string text_;
};

// PDFName needs names that begin with a slash. This function adds the slash if `name` has none.
inline std::string withSlash(std::string name) {
    return name.starts_with('/') ? name : '/' + name;
}

}  // namespace PDF_Base
