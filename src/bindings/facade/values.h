#pragma once

#include "signmodule/records/names.h"
#include "signmodule/records/parameters.h"
#include "signmodule/records/resultCodes.h"
#include "signmodule/records/settingValues.h"

// PdfDigSig::WynModule takes and fills the same records as PdfDigSigSub::WynModule. Programs that are built
// with another compiler can use these records, too, because they have no members such as std::string, whose
// layout depends on the compiler.
namespace PdfDigSig {

using PdfDigSigSub::WynCertAltNames;
using PdfDigSigSub::WynCertDefine;
using PdfDigSigSub::WynCertInfo;
using PdfDigSigSub::WynCertNames;
using PdfDigSigSub::WynEncryptionCert;
using PdfDigSigSub::WynNamesSet;
using PdfDigSigSub::WynOutputInfo;
using PdfDigSigSub::WynSigField;
using PdfDigSigSub::WynSignInfo;
using PdfDigSigSub::WynWString;

using enum PdfDigSigSub::WynVerifyFlags;
using enum PdfDigSigSub::WynPermissions;

}  // namespace PdfDigSig

// Names that programs use without a namespace.
using PdfDigSigSub::WynCertResult;
using PdfDigSigSub::WynErrCode;
using PdfDigSigSub::WynHashType;
using PdfDigSigSub::WynSignDataType;
using PdfDigSigSub::WynVerifyResult;
using enum PdfDigSigSub::WynCertResult;
using enum PdfDigSigSub::WynErrCode;
using enum PdfDigSigSub::WynHashType;
using enum PdfDigSigSub::WynSignDataType;
using enum PdfDigSigSub::WynVerifyResult;
