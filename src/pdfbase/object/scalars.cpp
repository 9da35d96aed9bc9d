#include "pdfbase/object/scalars.h"

#include <charconv>
#include <limits>

#include "pdfbase/object/numberText.h"

namespace PDF_Base {

namespace {

long cutToInteger(double value) {
    constexpr double limit = 9223372036854775808.0;  // 2^63
    if (value >= limit) {
        return std::numeric_limits<long>::max();
    }
    if (value <= -limit) {
        return std::numeric_limits<long>::min();
    }
    return value == value ? static_cast<long>(value) : 0;
}

}  // namespace

PDFSmartPtr<PDFObject> PDFBoolean::clone(bool) {
    return makeObject<PDFBoolean>(value_);
}

PDFNumeric::PDFNumeric(long value) {
    store(value);
}

PDFNumeric::PDFNumeric(float value) {
    store(value);
}

PDFNumeric::PDFNumeric(const PDFNumeric& other) : PDFObject(other), integer_(0) {
    if (other.isA(OBJ_REAL)) {
        real_ = other.real_;
    } else {
        integer_ = other.integer_;
    }
    if (other.sourceText_) {
        sourceText_ = std::make_unique<const std::string>(*other.sourceText_);
    }
}

PDFNumeric::~PDFNumeric() = default;

void PDFNumeric::store(long value) {
    if (value < std::numeric_limits<std::int32_t>::min() ||
        value > std::numeric_limits<std::int32_t>::max()) {
        store(static_cast<float>(value));
        return;
    }
    integer_ = static_cast<std::int32_t>(value);
    kind_ = OBJ_INTEGER;
    sourceText_.reset();
}

void PDFNumeric::store(float value) {
    real_ = value;
    kind_ = OBJ_REAL;
    sourceText_.reset();
}

long PDFNumeric::getInt() const {
    if (kind_ != OBJ_REAL) {
        return integer_;
    }
    if (sourceText_) {
        std::string_view text = *sourceText_;
        text.remove_prefix(text.starts_with('+') ? 1 : 0);
        long whole = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), whole);
        if (error == std::errc()) {
            return whole;
        }
    }
    return cutToInteger(real_);
}

float PDFNumeric::getReal() const {
    return kind_ == OBJ_REAL ? real_ : static_cast<float>(integer_);
}

void PDFNumeric::setValue(long value) {
    store(value);
    markSelfModified();
}

void PDFNumeric::setValue(float value) {
    store(value);
    markSelfModified();
}

void PDFNumeric::keepSourceText(std::string_view source) {
    sourceText_.reset();
    if (!isSameNumber(source, numberText(*this))) {
        sourceText_ = std::make_unique<const std::string>(source);
    }
}

std::string_view PDFNumeric::getSourceText() const {
    return sourceText_ ? std::string_view(*sourceText_) : std::string_view();
}

PDFSmartPtr<PDFObject> PDFNumeric::clone(bool deep) {
    return deep ? makeObject<PDFNumeric>(*this) : PDFSmartPtr<PDFNumeric>(this);
}

PDFNumeric* numberIn(PDFObject* object) {
    return dynamic_cast<PDFNumeric*>(object);
}

PDFSmartPtr<PDFObject> PDFNull::clone(bool deep) {
    return deep ? makeObject<PDFNull>() : PDFSmartPtr<PDFNull>(this);
}

}  // namespace PDF_Base
