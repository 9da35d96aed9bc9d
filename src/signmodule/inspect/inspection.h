#pragma once

#include <iosfwd>
#include <string>
#include <vector>

#include "signmodule/inspect/documentInput.h"
#include "signmodule/records/names.h"

// Functions that report on a signed document, or write the document or parts of it. WynModuleImpl's
// operations of the same names call these functions, and then check that the output was written. WynModule.h
// describes the results. The functions throw only std::bad_alloc.
namespace PdfDigSigSub::inspection {

WynErrCode clearDigSig(const InputPdf& pdf, std::ostream& output, int version);
WynErrCode getDocVersionPdf(const InputPdf& pdf, std::ostream& output, int version, std::string& reason);
WynErrCode getSignData(const InputPdf& pdf, std::ostream& output, int version);
WynErrCode getSignCert(const InputPdf& pdf, std::ostream& output, int version);
WynErrCode getTimeStampToken(const InputPdf& pdf, std::ostream& output, int version);
WynErrCode getTimeStampCert(const InputPdf& pdf, std::ostream& output, int version);

WynErrCode getFieldNames(const InputPdf& pdf, std::vector<std::u16string>& names);
WynErrCode getDocVersion(const InputPdf& pdf);
WynErrCode getDocVersion(const InputPdf& pdf, int fieldNumber);
WynErrCode getFieldNum(const InputPdf& pdf, int version);
WynErrCode getMdpPermission(const InputPdf& pdf, int version);

WynErrCode signatureCertNames(const InputPdf& pdf, int version, WynCertNames& names);
WynErrCode signatureCertAltNames(const InputPdf& pdf, int version, WynCertAltNames& names);
WynErrCode timestampCertNames(const InputPdf& pdf, int version, WynCertNames& names);
WynErrCode timestampCertAltNames(const InputPdf& pdf, int version, WynCertAltNames& names);
WynErrCode getCertImageNames(std::istream& certificate, WynCertNames& names, WynCertAltNames& altNames);

// `profile` may be null.
WynErrCode getDigSigProfile(const InputPdf& pdf, int fieldNumber, WynWString* profile);

}  // namespace PdfDigSigSub::inspection
