#pragma once

#include <jni.h>

#include <optional>
#include <string>

#include "signmodule/records/wideString.h"

// Converts texts between Java and the module. A text of the module ends at its first U+0000.
namespace quillmark::jni {

// The text for the module, which is empty when `text` is null.
PdfDigSigSub::WynWString textOf(JNIEnv* env, jstring text);

jstring newJavaString(JNIEnv* env, const char16_t* text);

// An argument that may be null.
class OptionalText {
public:
    OptionalText(JNIEnv* env, jstring text) : given_(text != nullptr), text_(textOf(env, text)) {}
    const PdfDigSigSub::WynWString* get() const { return given_ ? &text_ : nullptr; }

private:
    bool given_;
    PdfDigSigSub::WynWString text_;
};

// The password of a document as the module takes it: a narrow text, or null.
class Password {
public:
    Password(JNIEnv* env, jstring text);
    const char* get() const { return bytes_ ? bytes_->c_str() : nullptr; }

private:
    std::optional<std::string> bytes_;
};

}  // namespace quillmark::jni
