// The native methods of the Java classes that only hold values, such as WynSignInfo.
#include <algorithm>
#include <stdexcept>

#include "bindings/jni/natives.h"
#include "quillmark_wynmodule_WynCertAltNames.h"
#include "quillmark_wynmodule_WynCertDefine.h"
#include "quillmark_wynmodule_WynCertInfo.h"
#include "quillmark_wynmodule_WynCertNames.h"
#include "quillmark_wynmodule_WynEncryptionCert.h"
#include "quillmark_wynmodule_WynNamesSet.h"
#include "quillmark_wynmodule_WynOutputInfo.h"
#include "quillmark_wynmodule_WynRectF.h"
#include "quillmark_wynmodule_WynSigField.h"
#include "quillmark_wynmodule_WynSignInfo.h"

using namespace PdfDigSigSub;
using namespace quillmark::jni;

namespace {

constexpr jint mostRecipients = 100000;

}  // namespace

QUILLMARK_LIFETIME(WynSignInfo, WynSignInfo)
QUILLMARK_TEXT(WynSignInfo, Name)
QUILLMARK_INT(WynSignInfo, SignType)
QUILLMARK_INT(WynSignInfo, MdpPermissionType)
QUILLMARK_VALUE(WynSignInfo, SigField, sigField, WynSigField)
QUILLMARK_INT(WynSignInfo, AppearanceType)
QUILLMARK_INT(WynSignInfo, AddCert)
QUILLMARK_TEXT(WynSignInfo, Reason)
QUILLMARK_TEXT(WynSignInfo, Location)
QUILLMARK_TEXT(WynSignInfo, ContactInfo)
QUILLMARK_INT(WynSignInfo, TimestampType)
QUILLMARK_TEXT(WynSignInfo, TimestampUrl)
QUILLMARK_TEXT(WynSignInfo, TimestampUserId)
QUILLMARK_TEXT(WynSignInfo, TimestampPasswd)

QUILLMARK_LIFETIME(WynCertInfo, WynCertInfo)
QUILLMARK_TEXT(WynCertInfo, Name)
QUILLMARK_VALUE(WynCertInfo, CertDefine, certDefine, WynCertDefine)
QUILLMARK_INT(WynCertInfo, GraphicType)
QUILLMARK_TEXT(WynCertInfo, FilePath)
QUILLMARK_INT(WynCertInfo, TextFlag)

QUILLMARK_LIFETIME(WynCertDefine, WynCertDefine)
QUILLMARK_TEXT(WynCertDefine, FingerPrint)
QUILLMARK_TEXT(WynCertDefine, FilePath)
QUILLMARK_TEXT(WynCertDefine, Pkcs12Passwd)

QUILLMARK_LIFETIME(WynEncryptionCert, WynEncryptionCert)
QUILLMARK_VALUE(WynEncryptionCert, CertDefine, certDefine, WynCertDefine)
QUILLMARK_INT(WynEncryptionCert, UserAccessPermissions)

QUILLMARK_LIFETIME(WynOutputInfo, WynOutputInfo)
QUILLMARK_TEXT(WynOutputInfo, Name)
QUILLMARK_INT(WynOutputInfo, LinearizeFlags)
QUILLMARK_INT(WynOutputInfo, UserAccessFlag)
QUILLMARK_INT(WynOutputInfo, EncryptionType)
QUILLMARK_INT(WynOutputInfo, EncryptionLength)
QUILLMARK_INT(WynOutputInfo, Revision)
QUILLMARK_TEXT(WynOutputInfo, UserPassword)
QUILLMARK_TEXT(WynOutputInfo, OwnerPassword)
QUILLMARK_INT_GETTER(WynOutputInfo, CertsNum)

QUILLMARK_LIFETIME(WynSigField, WynSigField)
QUILLMARK_TEXT(WynSigField, Name)
QUILLMARK_INT(WynSigField, Page)

QUILLMARK_LIFETIME(WynNamesSet, WynNamesSet)
QUILLMARK_INT_GETTER(WynNamesSet, Size)

QUILLMARK_LIFETIME(WynCertNames, WynCertNames)
QUILLMARK_TEXT_GETTER(WynCertNames, FingerPrint)
QUILLMARK_TEXT_GETTER(WynCertNames, Serial)
QUILLMARK_TEXT_GETTER(WynCertNames, IssuerCN)
QUILLMARK_TEXT_GETTER(WynCertNames, IssuerOU)
QUILLMARK_TEXT_GETTER(WynCertNames, IssuerO)
QUILLMARK_TEXT_GETTER(WynCertNames, Issuer)
QUILLMARK_TEXT_GETTER(WynCertNames, SubjectCN)
QUILLMARK_TEXT_GETTER(WynCertNames, SubjectOU)
QUILLMARK_TEXT_GETTER(WynCertNames, SubjectO)
QUILLMARK_TEXT_GETTER(WynCertNames, Subject)
QUILLMARK_TEXT_GETTER(WynCertNames, NotBefore)
QUILLMARK_TEXT_GETTER(WynCertNames, NotAfter)
QUILLMARK_TEXT_GETTER(WynCertNames, Option)

QUILLMARK_LIFETIME(WynCertAltNames, WynCertAltNames)

#define QUILLMARK_COORDINATE(Name, member)                                                                   \
    jfloat QUILLMARK_NATIVE(WynRectF, get##Name)(JNIEnv * env, jobject object) {                             \
        return guarded(env, [&] { return nativeOf<Rectangle>(env, object)->member; });                       \
    }                                                                                                        \
    void QUILLMARK_NATIVE(WynRectF, set##Name)(JNIEnv * env, jobject object, jfloat value) {                 \
        guarded(env,                                                                                         \
                [&] { change<Rectangle>(env, object, [&](Rectangle& native) { native.member = value; }); }); \
    }

QUILLMARK_LIFETIME(WynRectF, Rectangle)
QUILLMARK_COORDINATE(Ax, ax)
QUILLMARK_COORDINATE(Ay, ay)
QUILLMARK_COORDINATE(Bx, bx)
QUILLMARK_COORDINATE(By, by)

jint QUILLMARK_NATIVE(WynCertDefine, setX509Data)(JNIEnv* env, jobject object, jobject certificate) {
    return guarded(env, [&]() -> jint {
        getNativeObject(env, object);
        LxJavaStreamIO input(env, certificate, nullptr);
        WynCertDefineLxNN define;
        const WynErrCode result = define.setX509Data(&input);
        if (result == WYN_SUCCESS) {
            changeIfOpen<WynCertDefine>(env, object,
                                        [&](WynCertDefine& native) { native.x509Data = define.x509Data; });
        }
        return result;
    });
}

jboolean QUILLMARK_NATIVE(WynEncryptionCert, getUapUse)(JNIEnv* env, jobject object) {
    return guarded(env, [&]() -> jboolean { return nativeOf<WynEncryptionCert>(env, object)->uapUse != 0; });
}

void QUILLMARK_NATIVE(WynEncryptionCert, setUapUse)(JNIEnv* env, jobject object, jboolean value) {
    guarded(env, [&] {
        change<WynEncryptionCert>(env, object,
                                  [&](WynEncryptionCert& native) { native.uapUse = value == JNI_TRUE; });
    });
}

jobject QUILLMARK_NATIVE(WynSigField, getRectangle)(JNIEnv* env, jobject object) {
    return guarded(env, [&] {
        const auto field = nativeOf<WynSigField>(env, object);
        return wrap(env, Rectangle{field->ax, field->ay, field->bx, field->by});
    });
}

void QUILLMARK_NATIVE(WynSigField, setRectangle)(JNIEnv* env, jobject object, jobject rectangle) {
    guarded(env, [&] {
        const auto source = nativeOf<Rectangle>(env, rectangle);
        change<WynSigField>(env, object, [&](WynSigField& field) {
            field.ax = source->ax;
            field.ay = source->ay;
            field.bx = source->bx;
            field.by = source->by;
        });
    });
}

jstring QUILLMARK_NATIVE(WynNamesSet, getName)(JNIEnv* env, jobject object, jint index) {
    return guarded(env, [&] {
        const auto names = nativeOf<WynNamesSet>(env, object);
        if (index < 0 || index >= names->size()) {
            throw std::out_of_range("no name has this index");
        }
        return newJavaString(env, (*names)[index].c_str());
    });
}

jint QUILLMARK_NATIVE(WynNamesSet, findName)(JNIEnv* env, jobject object, jstring name) {
    return guarded(env, [&]() -> jint {
        const int index = nativeOf<WynNamesSet>(env, object)->find(textOf(env, name));
        if (index < 0) {
            throw std::out_of_range("no such name");
        }
        return index;
    });
}

jobject QUILLMARK_NATIVE(WynOutputInfo, getCerts)(JNIEnv* env, jobject object, jint index) {
    return guarded(env, [&] {
        const auto info = nativeOf<WynOutputInfo>(env, object);
        const WynEncryptionCert* recipient = info->getCerts(index);
        if (!recipient) {
            throw std::out_of_range("no recipient has this index");
        }
        return wrap(env, *recipient);
    });
}

void QUILLMARK_NATIVE(WynOutputInfo, allocCerts)(JNIEnv* env, jobject object, jint count) {
    guarded(env, [&] {
        if (count > mostRecipients) {
            throw std::length_error("so many recipients fit into no document");
        }
        change<WynOutputInfo>(env, object, [&](WynOutputInfo& info) { info.allocCerts(std::max(count, 0)); });
    });
}

void QUILLMARK_NATIVE(WynOutputInfo, freeCerts)(JNIEnv* env, jobject object) {
    guarded(env, [&] { change<WynOutputInfo>(env, object, [](WynOutputInfo& info) { info.freeCerts(); }); });
}
