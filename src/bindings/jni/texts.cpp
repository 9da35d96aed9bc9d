#include "bindings/jni/texts.h"

#include <string_view>
#include <vector>

#include "bindings/jni/exceptions.h"
#include "portability/narrowText.h"

namespace quillmark::jni {

using PdfDigSigSub::WynWString;

namespace {

std::u16string unitsOf(JNIEnv* env, jstring text) {
    const jsize length = env->GetStringLength(text);
    // The characters are copied, since jchar and char16_t are different types.
    std::vector<jchar> units(static_cast<std::size_t>(length));
    env->GetStringRegion(text, 0, length, units.data());
    return {units.begin(), units.end()};
}

}  // namespace

WynWString textOf(JNIEnv* env, jstring text) {
    return text ? WynWString(unitsOf(env, text).c_str()) : WynWString();
}

jstring newJavaString(JNIEnv* env, const char16_t* text) {
    const std::u16string_view source = text ? text : u"";
    std::vector<jchar> units(source.begin(), source.end());
    units.push_back(0);  // an empty text needs an address, too
    const jstring result = env->NewString(units.data(), static_cast<jsize>(source.size()));
    if (!result) {
        throwModuleException(env, noTextMade);
        throw PendingException();
    }
    return result;
}

Password::Password(JNIEnv* env, jstring text) {
    if (text) {
        bytes_ = passwordToNarrow(unitsOf(env, text));
    }
}

}  // namespace quillmark::jni
