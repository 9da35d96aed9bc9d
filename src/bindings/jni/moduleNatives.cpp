// The native methods of WynModule, and what happens when the virtual machine loads the library.
#include "bindings/jni/natives.h"
#include "quillmark_wynmodule_WynModule.h"
#include "signmodule/api/WynModuleImpl.h"

using namespace PdfDigSigSub;
using namespace quillmark::jni;

namespace {

// A copy of the module that verifies with the same directory servers.
std::shared_ptr<WynModuleLxNN> copyOf(const WynModuleLxNN& module) {
    auto copy = std::make_shared<WynModuleLxNN>(module);
    WynModuleImpl* const target = WynModuleImpl::getWynModuleImplPtr(*copy);
    const WynModuleImpl* const source = WynModuleImpl::getWynModuleImplPtr(module);
    if (target && source) {
        target->useDirectoryServersOf(*source);
    }
    return copy;
}

// Calls `work` with a module that no other thread uses, and keeps the texts for the result.
template <typename Work>
auto operate(JNIEnv* env, jobject object, Work work) {
    const auto module = copyOf(*nativeOf<SharedModule>(env, object)->settings);
    auto result = work(*module);
    SharedModule ended(module);
    changeIfOpen<SharedModule>(env, object, [&](SharedModule& shared) {
        ended.settings = shared.settings;  // another thread may have loaded them meanwhile
        shared = ended;
    });
    return result;
}

// Calls `load` with a module, whose settings all later operations use.
template <typename Load>
void loadSettings(JNIEnv* env, jobject object, Load load) {
    guarded(env, [&] {
        const auto module = copyOf(*nativeOf<SharedModule>(env, object)->settings);
        load(*module);
        keep(env, object, SharedModule(module));
    });
}

// The arguments that most operations on a document have in common.
struct Document {
    const WynModuleLxNN& module;
    LxNNStreamIO* streams;  // input and output in one
    const char* password;
    const WynCertInfo* key;
};

// Makes a Document from the Java arguments, and calls `work` with it.
template <typename Work>
auto onDocument(JNIEnv* env, jobject object, jobject input, jobject output, jstring password, jobject key,
                Work work) {
    return guarded(env, [&] {
        return operate(env, object, [&](const WynModuleLxNN& module) {
            const auto certificate = optionalNative<WynCertInfo>(env, key);
            const Password narrow(env, password);
            LxJavaStreamIO streams(env, input, output);
            auto result = work(Document{module, &streams, narrow.get(), certificate.get()});
            if constexpr (std::is_same_v<decltype(result), jint>) {
                return result >= WYN_SUCCESS && !streams.finish() ? module.outputFailed() : result;
            } else {
                return result;
            }
        });
    });
}

// Like onDocument(), for operations that write: without an output stream, such an operation fails, because
// its result would be lost.
template <typename Work>
jint writeDocument(JNIEnv* env, jobject object, jobject input, jobject output, jstring password, jobject key,
                   Work work) {
    if (!output) {
        throwModuleException(env, noNativeObject, "The output stream is null.");
        return 0;
    }
    return onDocument(env, object, input, output, password, key, work);
}

// inspect() runs an operation that only reads a document. extract() runs an operation that also writes.
// `numbers` are the operation's own arguments.
template <typename Operation, typename... Numbers>
jint inspect(JNIEnv* env, jobject object, jobject input, jstring password, jobject key, Operation operation,
             Numbers... numbers) {
    return onDocument(env, object, input, nullptr, password, key, [&](const Document& document) -> jint {
        return (document.module.*operation)(document.streams, numbers..., document.password, document.key);
    });
}

template <typename Operation, typename... Numbers>
jint extract(JNIEnv* env, jobject object, jobject input, jobject output, jstring password, jobject key,
             Operation operation, Numbers... numbers) {
    return writeDocument(env, object, input, output, password, key, [&](const Document& document) -> jint {
        return (document.module.*operation)(document.streams, document.streams, numbers..., document.password,
                                            document.key);
    });
}

// The names of a certificate; null when the operation fails.
template <typename Operation>
jobject certificateNames(JNIEnv* env, jobject object, jobject input, jstring password, jobject key,
                         Operation operation, jint version) {
    return onDocument(env, object, input, nullptr, password, key, [&](const Document& document) -> jobject {
        WynCertNames names;
        const WynErrCode result =
            (document.module.*operation)(document.streams, version, names, document.password, document.key);
        return result < 0 ? nullptr : wrap(env, names);
    });
}

template <typename Operation>
jint alternativeNames(JNIEnv* env, jobject object, jobject input, jobject names, jstring password,
                      jobject key, Operation operation, jint version) {
    return onDocument(env, object, input, nullptr, password, key, [&](const Document& document) -> jint {
        WynCertAltNames found = *nativeOf<WynCertAltNames>(env, names);
        const jint result =
            (document.module.*operation)(document.streams, version, found, document.password, document.key);
        keep(env, names, found);
        return result;
    });
}

// Returns a Java object with a value from the settings. When the operation fails, the object has default
// values and no exception is thrown: programs ask getErrorMessage() why the operation failed.
template <typename Value>
jobject setting(JNIEnv* env, jobject object, WynErrCode (WynModule::*operation)(Value&) const) {
    return guarded(env, [&] {
        return operate(env, object, [&](const WynModuleLxNN& module) {
            Value value;
            (module.*operation)(value);
            return wrap(env, value);
        });
    });
}

template <typename Value>
jobject setting(JNIEnv* env, jobject object, jstring name,
                WynErrCode (WynModule::*operation)(const WynWString&, Value&) const) {
    return guarded(env, [&] {
        return operate(env, object, [&](const WynModuleLxNN& module) {
            Value value;
            (module.*operation)(textOf(env, name), value);
            return wrap(env, value);
        });
    });
}

}  // namespace

jint JNICALL JNI_OnLoad(JavaVM*, void*) {
    return JNI_VERSION_1_8;
}

QUILLMARK_STRICT_LIFETIME(WynModule, SharedModule)
QUILLMARK_TEXT_GETTER(WynModule, SignSelectName)
QUILLMARK_TEXT_GETTER(WynModule, CertSelectName)
QUILLMARK_TEXT_GETTER(WynModule, OutputSelectName)
QUILLMARK_TEXT_GETTER(WynModule, Version)
QUILLMARK_TEXT_GETTER(WynModule, ErrorMessage)
QUILLMARK_TEXT_GETTER(WynModule, ErrorReason)
QUILLMARK_TEXT_GETTER(WynModule, Warning)

void QUILLMARK_NATIVE(WynModule, load)(JNIEnv* env, jobject object) {
    loadSettings(env, object, [](WynModuleLxNN& module) { module.load(); });
}

void QUILLMARK_NATIVE(WynModule, loadSetting)(JNIEnv* env, jobject object, jstring path) {
    loadSettings(env, object, [&](WynModuleLxNN& module) { module.loadSetting(textOf(env, path)); });
}

jobject QUILLMARK_NATIVE(WynModule, getSignNames)(JNIEnv* env, jobject object) {
    return setting(env, object, &WynModule::getSignNames);
}

jobject QUILLMARK_NATIVE(WynModule, getSignInfo)(JNIEnv* env, jobject object, jstring name) {
    return setting(env, object, name, &WynModule::getSignInfo);
}

jobject QUILLMARK_NATIVE(WynModule, getCertNames)(JNIEnv* env, jobject object) {
    return setting(env, object, &WynModule::getCertNames);
}

jobject QUILLMARK_NATIVE(WynModule, getCertInfo)(JNIEnv* env, jobject object, jstring name) {
    return setting(env, object, name, &WynModule::getCertInfo);
}

jobject QUILLMARK_NATIVE(WynModule, getOutputNames)(JNIEnv* env, jobject object) {
    return setting(env, object, &WynModule::getOutputNames);
}

jobject QUILLMARK_NATIVE(WynModule, getOutputInfo)(JNIEnv* env, jobject object, jstring name) {
    return setting(env, object, name, &WynModule::getOutputInfo);
}

jint QUILLMARK_NATIVE(WynModule, getDefaultCertFlag)(JNIEnv* env, jobject object, jboolean verify) {
    return guarded(env, [&] {
        return static_cast<jint>(
            nativeOf<SharedModule>(env, object)->settings->getDefaultCertFlag(verify != 0));
    });
}

// --- sign

jint QUILLMARK_NATIVE(WynModule, addDigSig)(JNIEnv* env, jobject object, jobject input, jobject output,
                                            jobject outputInfo, jint fieldCount, jobject field,
                                            jstring fieldName, jobject signInfo, jobject certInfo,
                                            jint flags) {
    return writeDocument(env, object, input, output, nullptr, nullptr, [&](const Document& document) -> jint {
        const auto protection = nativeOf<WynOutputInfo>(env, outputInfo);
        const auto fields = optionalNative<WynSigField>(env, field);
        const auto sign = optionalNative<WynSignInfo>(env, signInfo);
        const auto certificate = optionalNative<WynCertInfo>(env, certInfo);
        const OptionalText name(env, fieldName);
        if (fields && fieldCount > 1) {  // Java gives one field only, and the module would read beyond it
            return WynModuleImpl::getWynModuleImplPtr(document.module)
                ->setErrorMessage(WYN_ERROR_ARGUMENTS_MISMATCH);
        }
        return document.module.addDigSig(document.streams, document.streams, *protection, fieldCount,
                                         fields.get(), name.get(), sign.get(), certificate.get(),
                                         static_cast<unsigned int>(flags));
    });
}

jint QUILLMARK_NATIVE(WynModule, makeDigSig)(JNIEnv* env, jobject object, jobject input, jobject output,
                                             jobject outputInfo, jboolean createField, jstring fieldName,
                                             jobject signInfo, jobject certInfo, jint dataType,
                                             jstring signingTime) {
    return writeDocument(env, object, input, output, nullptr, nullptr, [&](const Document& document) -> jint {
        const OptionalText time(env, signingTime);
        return document.module.makeDigSig(
            document.streams, document.streams, *nativeOf<WynOutputInfo>(env, outputInfo), createField != 0,
            textOf(env, fieldName), *nativeOf<WynSignInfo>(env, signInfo),
            *nativeOf<WynCertInfo>(env, certInfo), static_cast<WynSignDataType>(dataType), time.get());
    });
}

jint QUILLMARK_NATIVE(WynModule, getTarget)(JNIEnv* env, jobject object, jobject input, jobject output,
                                            jint hashType, jint version, jstring password, jobject key) {
    return extract(env, object, input, output, password, key, &WynModuleLxNN::getTarget,
                   static_cast<WynHashType>(hashType), version);
}

jint QUILLMARK_NATIVE(WynModule, makeEmbed)(JNIEnv* env, jobject object, jobject input, jobject output,
                                            jobject signature, jstring password, jobject key) {
    return writeDocument(env, object, input, output, password, key, [&](const Document& document) -> jint {
        LxJavaStreamIO data(env, signature, nullptr);
        return document.module.makeEmbed(document.streams, document.streams, &data, document.password,
                                         document.key);
    });
}

jint QUILLMARK_NATIVE(WynModule, addTimeStamp)(JNIEnv* env, jobject object, jobject input, jobject output,
                                               jobject signInfo, jstring password, jobject key) {
    return writeDocument(env, object, input, output, password, key, [&](const Document& document) -> jint {
        return document.module.addTimeStamp(document.streams, document.streams,
                                            *nativeOf<WynSignInfo>(env, signInfo), document.password,
                                            document.key);
    });
}

// --- extract

jint QUILLMARK_NATIVE(WynModule, getSignData)(JNIEnv* env, jobject object, jobject input, jobject output,
                                              jint version, jstring password, jobject key) {
    return extract(env, object, input, output, password, key, &WynModuleLxNN::getSignData, version);
}

jint QUILLMARK_NATIVE(WynModule, getSignCert)(JNIEnv* env, jobject object, jobject input, jobject output,
                                              jint version, jstring password, jobject key) {
    return extract(env, object, input, output, password, key, &WynModuleLxNN::getSignCert, version);
}

jint QUILLMARK_NATIVE(WynModule, getTimeStampToken)(JNIEnv* env, jobject object, jobject input,
                                                    jobject output, jint version, jstring password,
                                                    jobject key) {
    return extract(env, object, input, output, password, key, &WynModuleLxNN::getTimeStampToken, version);
}

jint QUILLMARK_NATIVE(WynModule, getTimeStampCert)(JNIEnv* env, jobject object, jobject input, jobject output,
                                                   jint version, jstring password, jobject key) {
    return extract(env, object, input, output, password, key, &WynModuleLxNN::getTimeStampCert, version);
}

jint QUILLMARK_NATIVE(WynModule, clearDigSig)(JNIEnv* env, jobject object, jobject input, jobject output,
                                              jstring password, jobject key, jint version) {
    return extract(env, object, input, output, password, key, &WynModuleLxNN::clearDigSig, version);
}

jint QUILLMARK_NATIVE(WynModule, getDocVersionPdf)(JNIEnv* env, jobject object, jobject input, jobject output,
                                                   jstring password, jobject key, jint version) {
    return extract(env, object, input, output, password, key, &WynModuleLxNN::getDocVersionPdf, version);
}

// --- inspect

jobject QUILLMARK_NATIVE(WynModule, getFieldNames)(JNIEnv* env, jobject object, jobject input,
                                                   jstring password, jobject key) {
    return onDocument(env, object, input, nullptr, password, key, [&](const Document& document) {
        WynNamesSet names;
        document.module.getFieldNames(document.streams, names, document.password, document.key);
        return wrap(env, names);
    });
}

jint QUILLMARK_NATIVE(WynModule, getDigSigProfile)(JNIEnv* env, jobject object, jobject input,
                                                   jstring password, jobject key, jstring, jint fieldNumber) {
    return inspect(env, object, input, password, key, &WynModuleLxNN::getDigSigProfile, fieldNumber, nullptr);
}

jstring QUILLMARK_NATIVE(WynModule, getDigSigProfileText)(JNIEnv* env, jobject object, jobject input,
                                                          jstring password, jobject key, jint fieldNumber) {
    return onDocument(env, object, input, nullptr, password, key, [&](const Document& document) -> jstring {
        WynWString profile;
        const WynErrCode result = document.module.getDigSigProfile(document.streams, fieldNumber, &profile,
                                                                   document.password, document.key);
        return result < 0 ? nullptr : newJavaString(env, profile.c_str());
    });
}

jint QUILLMARK_NATIVE(WynModule, getMaxDocVersion)(JNIEnv* env, jobject object, jobject input,
                                                   jstring password, jobject key) {
    return onDocument(env, object, input, nullptr, password, key, [&](const Document& document) -> jint {
        return document.module.getDocVersion(document.streams, document.password, document.key);
    });
}

jint QUILLMARK_NATIVE(WynModule, getDocVersion)(JNIEnv* env, jobject object, jobject input, jstring password,
                                                jobject key, jint fieldNumber) {
    return onDocument(env, object, input, nullptr, password, key, [&](const Document& document) -> jint {
        return document.module.getDocVersion(document.streams, fieldNumber, document.password, document.key);
    });
}

jint QUILLMARK_NATIVE(WynModule, getFieldNum)(JNIEnv* env, jobject object, jobject input, jstring password,
                                              jobject key, jint version) {
    return inspect(env, object, input, password, key, &WynModuleLxNN::getFieldNum, version);
}

jint QUILLMARK_NATIVE(WynModule, getMdpPermission)(JNIEnv* env, jobject object, jobject input,
                                                   jstring password, jobject key, jint version) {
    return inspect(env, object, input, password, key, &WynModuleLxNN::getMdpPermission, version);
}

jobject QUILLMARK_NATIVE(WynModule, signatureCertNames)(JNIEnv* env, jobject object, jobject input,
                                                        jstring password, jobject key, jint version) {
    return certificateNames(env, object, input, password, key, &WynModuleLxNN::signatureCertNames, version);
}

jint QUILLMARK_NATIVE(WynModule, signatureCertAltNames)(JNIEnv* env, jobject object, jobject input,
                                                        jint version, jobject names, jstring password,
                                                        jobject key) {
    return alternativeNames(env, object, input, names, password, key, &WynModuleLxNN::signatureCertAltNames,
                            version);
}

jobject QUILLMARK_NATIVE(WynModule, timestampCertNames)(JNIEnv* env, jobject object, jobject input,
                                                        jstring password, jobject key, jint version) {
    return certificateNames(env, object, input, password, key, &WynModuleLxNN::timestampCertNames, version);
}

jint QUILLMARK_NATIVE(WynModule, timestampCertAltNames)(JNIEnv* env, jobject object, jobject input,
                                                        jint version, jobject names, jstring password,
                                                        jobject key) {
    return alternativeNames(env, object, input, names, password, key, &WynModuleLxNN::timestampCertAltNames,
                            version);
}

jint QUILLMARK_NATIVE(WynModule, getCertImageNames)(JNIEnv* env, jobject object, jobject certificate,
                                                    jobject names, jobject altNames) {
    return onDocument(
        env, object, certificate, nullptr, nullptr, nullptr, [&](const Document& document) -> jint {
            WynCertNames found = *nativeOf<WynCertNames>(env, names);
            WynCertAltNames alternative = *nativeOf<WynCertAltNames>(env, altNames);
            const jint result = document.module.getCertImageNames(document.streams, found, alternative);
            keep(env, names, found);
            keep(env, altNames, alternative);
            return result;
        });
}

// --- verify

jint QUILLMARK_NATIVE(WynModule, signatureVerify)(JNIEnv* env, jobject object, jobject input,
                                                  jstring password, jobject key, jint version) {
    return inspect(env, object, input, password, key, &WynModuleLxNN::signatureVerify, version);
}

jint QUILLMARK_NATIVE(WynModule, timestampVerify)(JNIEnv* env, jobject object, jobject input,
                                                  jstring password, jobject key, jint version) {
    return inspect(env, object, input, password, key, &WynModuleLxNN::timestampVerify, version);
}

jint QUILLMARK_NATIVE(WynModule, allVerify)(JNIEnv* env, jobject object, jobject input, jstring password,
                                            jobject key, jint flags) {
    return inspect(env, object, input, password, key, &WynModuleLxNN::allVerify, flags);
}

jint QUILLMARK_NATIVE(WynModule, signatureCertVerify)(JNIEnv* env, jobject object, jobject input,
                                                      jstring password, jobject key, jint version,
                                                      jint flags) {
    return inspect(env, object, input, password, key, &WynModuleLxNN::signatureCertVerify, version, flags);
}

jint QUILLMARK_NATIVE(WynModule, timestampCertVerify)(JNIEnv* env, jobject object, jobject input,
                                                      jstring password, jobject key, jint version,
                                                      jint flags) {
    return inspect(env, object, input, password, key, &WynModuleLxNN::timestampCertVerify, version, flags);
}
