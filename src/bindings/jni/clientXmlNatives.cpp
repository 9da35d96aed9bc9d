// The native methods of WynClientXml. The name of an overloaded method ends with the types of its parameters.
#include "bindings/jni/natives.h"
#include "quillmark_wynmodule_WynClientXml.h"

using namespace PdfDigSigSub;
using namespace quillmark::jni;

namespace {

// Calls `work` with a copy of the native object and with the streams, and returns the text or number that
// `work` returns. Only an operation that returns a number changes the native object.
// When the output fails, WYN_ERROR_OUTPUT_DATA takes the place of a number, and an error reply with the
// message of this code takes the place of a text. A number below 0 is an error already, and stays.
template <typename Work>
auto withStreams(JNIEnv* env, jobject object, jobject input, jobject output, Work work) {
    return guarded(env, [&] {
        WynClientXmlLxNN client = *nativeOf<WynClientXmlLxNN>(env, object);
        LxJavaStreamIO streams(env, input, output);
        if constexpr (std::is_same_v<decltype(work(client, &streams)), WynWString>) {
            const WynWString text = work(client, &streams);
            return newJavaString(
                env, (streams.finish() ? text : client.createErrorResponse(WYN_ERROR_OUTPUT_DATA)).c_str());
        } else {
            const jint result = work(client, &streams);
            keep(env, object, client);
            return result >= 0 && !streams.finish() ? static_cast<jint>(WYN_ERROR_OUTPUT_DATA) : result;
        }
    });
}

}  // namespace

QUILLMARK_STRICT_LIFETIME(WynClientXml, WynClientXmlLxNN)

jint QUILLMARK_NATIVE(WynClientXml,
                      parseRequest__Ljava_lang_String_2Ljava_io_OutputStream_2)(JNIEnv* env, jobject object,
                                                                                jstring request,
                                                                                jobject payload) {
    return withStreams(env, object, nullptr, payload, [&](WynClientXmlLxNN& client, LxNNStreamIO* streams) {
        return client.parseRequest(textOf(env, request), streams);
    });
}

jint QUILLMARK_NATIVE(WynClientXml, parseRequest__Ljava_io_InputStream_2Ljava_io_OutputStream_2)(
    JNIEnv* env, jobject object, jobject request, jobject payload) {
    return withStreams(env, object, request, payload, [](WynClientXmlLxNN& client, LxNNStreamIO* streams) {
        return client.parseRequest(streams, streams);
    });
}

jstring QUILLMARK_NATIVE(WynClientXml, getSessionId)(JNIEnv* env, jobject object) {
    return withStreams(env, object, nullptr, nullptr,
                       [](WynClientXmlLxNN& client, LxNNStreamIO*) { return client.getSessionId(); });
}

jstring QUILLMARK_NATIVE(WynClientXml, getDateTime)(JNIEnv* env, jobject object) {
    return withStreams(env, object, nullptr, nullptr,
                       [](WynClientXmlLxNN& client, LxNNStreamIO*) { return client.getDateTime(); });
}

jstring QUILLMARK_NATIVE(WynClientXml, createCertResponse__Ljava_io_InputStream_2)(JNIEnv* env,
                                                                                   jobject object,
                                                                                   jobject target) {
    return withStreams(env, object, target, nullptr, [](WynClientXmlLxNN& client, LxNNStreamIO* streams) {
        return client.createCertResponse(streams);
    });
}

jstring QUILLMARK_NATIVE(WynClientXml, createCertResponse__Ljava_io_InputStream_2Ljava_io_OutputStream_2)(
    JNIEnv* env, jobject object, jobject target, jobject reply) {
    return withStreams(env, object, target, reply, [](WynClientXmlLxNN& client, LxNNStreamIO* streams) {
        return client.createCertResponse(streams, streams);
    });
}

jstring QUILLMARK_NATIVE(WynClientXml, createSignResponse__Ljava_lang_String_2)(JNIEnv* env, jobject object,
                                                                                jstring redirect) {
    return withStreams(env, object, nullptr, nullptr, [&](WynClientXmlLxNN& client, LxNNStreamIO*) {
        return client.createSignResponse(textOf(env, redirect));
    });
}

jstring QUILLMARK_NATIVE(WynClientXml, createSignResponse__Ljava_lang_String_2Ljava_io_OutputStream_2)(
    JNIEnv* env, jobject object, jstring redirect, jobject reply) {
    return withStreams(env, object, nullptr, reply, [&](WynClientXmlLxNN& client, LxNNStreamIO* streams) {
        return client.createSignResponse(textOf(env, redirect), streams);
    });
}

jstring QUILLMARK_NATIVE(WynClientXml, createErrorResponse__I)(JNIEnv* env, jobject object, jint code) {
    return withStreams(env, object, nullptr, nullptr, [&](WynClientXmlLxNN& client, LxNNStreamIO*) {
        return client.createErrorResponse(static_cast<WynErrCode>(code));
    });
}

jstring QUILLMARK_NATIVE(WynClientXml, createErrorResponse__Ljava_lang_String_2)(JNIEnv* env, jobject object,
                                                                                 jstring message) {
    return withStreams(env, object, nullptr, nullptr, [&](WynClientXmlLxNN& client, LxNNStreamIO*) {
        return client.createErrorResponse(textOf(env, message));
    });
}
