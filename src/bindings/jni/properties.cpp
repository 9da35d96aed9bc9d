#include "bindings/jni/properties.h"

#include <iterator>
#include <stdexcept>

#include "bindings/jni/exceptions.h"
#include "bindings/jni/handles.h"
#include "bindings/jni/texts.h"

namespace quillmark::jni {

using namespace PdfDigSigSub;

namespace {

struct TextAccess {
    WynWString (*get)(JNIEnv* env, jobject object);
    void (*set)(JNIEnv* env, jobject object, const WynWString& text);  // null when Java only reads the text
};

struct IntAccess {
    jint (*get)(JNIEnv* env, jobject object);
    void (*set)(JNIEnv* env, jobject object, jint value);  // null when Java only reads the number
};

template <typename Native, WynWString Native::*member>
constexpr TextAccess text = {
    [](JNIEnv* env, jobject object) { return nativeOf<Native>(env, object).get()->*member; },
    [](JNIEnv* env, jobject object, const WynWString& value) {
        change<Native>(env, object, [&](Native& native) { native.*member = value; });
    }};

template <typename Native, WynWString (Native::*getter)() const>
WynWString get(JNIEnv* env, jobject object) {
    return (nativeOf<Native>(env, object).get()->*getter)();
}

template <typename Native, void (Native::*setter)(const WynWString&)>
void set(JNIEnv* env, jobject object, const WynWString& value) {
    change<Native>(env, object, [&](Native& native) { (native.*setter)(value); });
}

template <WynWString (WynModule::*getter)() const>
WynWString get(JNIEnv* env, jobject object) {
    const auto shared = nativeOf<SharedModule>(env, object);
    const WynModule& module = *shared->settings;
    return (module.*getter)();
}

template <typename Native, auto member>
jint getNumber(JNIEnv* env, jobject object) {
    return static_cast<jint>(nativeOf<Native>(env, object).get()->*member);
}

template <typename Native, auto member>
void setNumber(JNIEnv* env, jobject object, jint value) {
    change<Native>(env, object, [&](Native& native) { native.*member = value; });
}

template <typename Native, auto member>
constexpr IntAccess number = {getNumber<Native, member>, setNumber<Native, member>};

template <typename Native, int Native::*member>
constexpr IntAccess counted = {getNumber<Native, member>, nullptr};

// The texts in the order of TextProperty.
constexpr TextAccess texts[] = {
    text<WynCertDefine, &WynCertDefine::fingerPrint>,
    text<WynCertDefine, &WynCertDefine::filePath>,
    text<WynCertDefine, &WynCertDefine::pkcs12Passwd>,
    text<WynCertInfo, &WynCertInfo::name>,
    text<WynCertInfo, &WynCertInfo::filePath>,
    {get<&WynModule::getSignSelectName>, nullptr},
    {get<&WynModule::getCertSelectName>, nullptr},
    {get<&WynModule::getOutputSelectName>, nullptr},
    {get<&WynModule::getVersion>, nullptr},
    {text<SharedModule, &SharedModule::errorMessage>.get, nullptr},
    {text<SharedModule, &SharedModule::errorReason>.get, nullptr},
    {text<SharedModule, &SharedModule::warning>.get, nullptr},
    text<WynOutputInfo, &WynOutputInfo::name>,
    {get<WynOutputInfo, &WynOutputInfo::getUserPasswd>, set<WynOutputInfo, &WynOutputInfo::setUserPasswd>},
    {get<WynOutputInfo, &WynOutputInfo::getOwnerPasswd>, set<WynOutputInfo, &WynOutputInfo::setOwnerPasswd>},
    text<WynSigField, &WynSigField::name>,
    text<WynSignInfo, &WynSignInfo::name>,
    text<WynSignInfo, &WynSignInfo::reason>,
    text<WynSignInfo, &WynSignInfo::location>,
    text<WynSignInfo, &WynSignInfo::contactInfo>,
    text<WynSignInfo, &WynSignInfo::timestampUrl>,
    text<WynSignInfo, &WynSignInfo::timestampUserId>,
    text<WynSignInfo, &WynSignInfo::timestampPasswd>,
    text<WynCertNames, &WynCertNames::fingerPrint>,
    text<WynCertNames, &WynCertNames::serial>,
    text<WynCertNames, &WynCertNames::issuerCN>,
    text<WynCertNames, &WynCertNames::issuerOU>,
    text<WynCertNames, &WynCertNames::issuerO>,
    text<WynCertNames, &WynCertNames::issuer>,
    text<WynCertNames, &WynCertNames::subjectCN>,
    text<WynCertNames, &WynCertNames::subjectOU>,
    text<WynCertNames, &WynCertNames::subjectO>,
    text<WynCertNames, &WynCertNames::subject>,
    text<WynCertNames, &WynCertNames::notBefore>,
    text<WynCertNames, &WynCertNames::notAfter>,
    text<WynCertNames, &WynCertNames::option>,
};
static_assert(std::size(texts) == static_cast<std::size_t>(TextProperty::count));

// The numbers in the order of IntProperty.
constexpr IntAccess numbers[] = {
    number<WynCertInfo, &WynCertInfo::graphicType>,
    number<WynCertInfo, &WynCertInfo::textFlag>,
    counted<WynNamesSet, &WynNamesSet::count>,
    number<WynOutputInfo, &WynOutputInfo::linearizeFlags>,
    number<WynOutputInfo, &WynOutputInfo::userAccessFlag>,
    number<WynOutputInfo, &WynOutputInfo::encryptionType>,
    number<WynOutputInfo, &WynOutputInfo::encryptionLength>,
    number<WynOutputInfo, &WynOutputInfo::revision>,
    counted<WynOutputInfo, &WynOutputInfo::certsNum>,
    number<WynSigField, &WynSigField::page>,
    number<WynSignInfo, &WynSignInfo::signType>,
    number<WynSignInfo, &WynSignInfo::mdpPermissionType>,
    number<WynSignInfo, &WynSignInfo::appearanceType>,
    number<WynSignInfo, &WynSignInfo::addCert>,
    number<WynSignInfo, &WynSignInfo::timestampType>,
    number<WynEncryptionCert, &WynEncryptionCert::userAccessPermissions>,
};
static_assert(std::size(numbers) == static_cast<std::size_t>(IntProperty::count));

}  // namespace

jstring stringProperty(JNIEnv* env, jobject object, jstring value, TextProperty property, bool isGet) {
    return guarded(env, [&]() -> jstring {
        const TextAccess& access = texts[static_cast<std::size_t>(property)];
        if (isGet) {
            return newJavaString(env, access.get(env, object).c_str());
        }
        if (!access.set) {
            throw std::logic_error("this text cannot be set");
        }
        access.set(env, object, textOf(env, value));
        return nullptr;
    });
}

jint intProperty(JNIEnv* env, jobject object, jint value, IntProperty property, bool isGet) {
    return guarded(env, [&] {
        const IntAccess& access = numbers[static_cast<std::size_t>(property)];
        if (isGet) {
            return access.get(env, object);
        }
        if (!access.set) {
            throw std::logic_error("this number cannot be set");
        }
        access.set(env, object, value);
        return jint(0);
    });
}

}  // namespace quillmark::jni
