#pragma once

#include <jni.h>

// The Java classes of the binding have properties that are plain texts or numbers. The native methods
// get...() and set...() of these properties only call stringProperty() or intProperty().
namespace quillmark::jni {

enum class TextProperty {
    WynCertDefineFingerPrint,
    WynCertDefineFilePath,
    WynCertDefinePkcs12Passwd,
    WynCertInfoName,
    WynCertInfoFilePath,
    WynModuleSignSelectName,
    WynModuleCertSelectName,
    WynModuleOutputSelectName,
    WynModuleVersion,
    WynModuleErrorMessage,
    WynModuleErrorReason,
    WynModuleWarning,
    WynOutputInfoName,
    WynOutputInfoUserPassword,
    WynOutputInfoOwnerPassword,
    WynSigFieldName,
    WynSignInfoName,
    WynSignInfoReason,
    WynSignInfoLocation,
    WynSignInfoContactInfo,
    WynSignInfoTimestampUrl,
    WynSignInfoTimestampUserId,
    WynSignInfoTimestampPasswd,
    WynCertNamesFingerPrint,
    WynCertNamesSerial,
    WynCertNamesIssuerCN,
    WynCertNamesIssuerOU,
    WynCertNamesIssuerO,
    WynCertNamesIssuer,
    WynCertNamesSubjectCN,
    WynCertNamesSubjectOU,
    WynCertNamesSubjectO,
    WynCertNamesSubject,
    WynCertNamesNotBefore,
    WynCertNamesNotAfter,
    WynCertNamesOption,
    count
};

enum class IntProperty {
    WynCertInfoGraphicType,
    WynCertInfoTextFlag,
    WynNamesSetSize,
    WynOutputInfoLinearizeFlags,
    WynOutputInfoUserAccessFlag,
    WynOutputInfoEncryptionType,
    WynOutputInfoEncryptionLength,
    WynOutputInfoRevision,
    WynOutputInfoCertsNum,
    WynSigFieldPage,
    WynSignInfoSignType,
    WynSignInfoMdpPermissionType,
    WynSignInfoAppearanceType,
    WynSignInfoAddCert,
    WynSignInfoTimestampType,
    WynEncryptionCertUserAccessPermissions,
    count
};

// When `isGet` is true, both functions return the property and ignore `value`. Otherwise they set the
// property. Setting a property that Java can only read is an error.
jstring stringProperty(JNIEnv* env, jobject object, jstring value, TextProperty property, bool isGet);
jint intProperty(JNIEnv* env, jobject object, jint value, IntProperty property, bool isGet);

}  // namespace quillmark::jni
