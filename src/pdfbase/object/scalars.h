#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "pdfbase/object/smartPointer.h"

namespace PDF_Base {

class PDFCORE_EXPORT PDFBoolean : public PDFObject {
public:
    PDFBoolean() : PDFBoolean(true) {}
    explicit PDFBoolean(bool value) : PDFObject(OBJ_BOOLEAN), value_(value) {}

    bool getValue() const { return value_; }
    void setValue(bool value) { value_ = value; }

    PDFSmartPtr<PDFObject> clone(bool deep) override;
    static ObjType getStaticType() { return OBJ_BOOLEAN; }

private:
    bool value_;
};

// A std::int32_t or a float; the kind tells which. A larger integer becomes a float. A number may also have a
// source text. This text is written in place of the value, because the value may be less exact.
class PDFCORE_EXPORT PDFNumeric : public PDFObject {
public:
    PDFNumeric() : PDFNumeric(0) {}
    explicit PDFNumeric(int value) : PDFNumeric(static_cast<long>(value)) {}
    explicit PDFNumeric(long value);
    explicit PDFNumeric(float value);
    explicit PDFNumeric(double value) : PDFNumeric(static_cast<float>(value)) {}
    PDFNumeric(const PDFNumeric& other);
    PDFNumeric& operator=(const PDFNumeric&) = delete;
    ~PDFNumeric() override;

    // The fraction of a real number is cut off. A large integer that has a source text is returned exactly if
    // it fits in 64 bits.
    long getInt() const;
    float getReal() const;

    // The setters mark only the number as modified, not its container: inside a document use setNumber() of
    // dictionary.h.
    void setValue(int value) { setValue(static_cast<long>(value)); }
    void setValue(long value);
    void setValue(float value);
    void setValue(double value) { setValue(static_cast<float>(value)); }

    // Sets the value without marking the number as modified, because it is used when a file is read. Removes
    // the source text.
    void store(long value);
    void store(float value);

    // Keeps `source` as the source text, but only when the value would be written as another number.
    void keepSourceText(std::string_view source);
    // The source text, which is written in place of the value; empty when the number has none.
    std::string_view getSourceText() const;

    PDFSmartPtr<PDFObject> clone(bool deep) override;
    // Because of this result, a PDFSmartPtr<PDFNumeric> made from a PDFObject takes only integers. numberIn()
    // takes reals, too.
    static ObjType getStaticType() { return OBJ_INTEGER; }

private:
    union {
        std::int32_t integer_;
        float real_;
    };
    std::unique_ptr<const std::string> sourceText_;
};

// Returns the object as a number. Returns null when it is neither an integer nor a real.
PDFCORE_EXPORT PDFNumeric* numberIn(PDFObject* object);

class PDFCORE_EXPORT PDFNull : public PDFObject {
public:
    PDFNull() : PDFObject(OBJ_NULL) {}

    PDFSmartPtr<PDFObject> clone(bool deep) override;
    static ObjType getStaticType() { return OBJ_NULL; }
};

}  // namespace PDF_Base
