#pragma once

// For the library's own sources.

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
struct IndirectObj;
struct CheckedByteRange;
struct DocumentSignature;

// Whether the value of a signature stands where it may stand in its document. The value itself isn't signed,
// and the signer may have meant something else by the bytes around it. So the signature counts only when all
// of the following holds. A reader that follows the standard then gets all that it shows from the signed
// bytes. Each line is checked by the function that it names:
//
//   checkedByteRange()     all bytes are signed but one hexadecimal string, the /Contents of the dictionary
//   belongsToSignature()   nothing else shows this string
//   objectAround()         exactly one object reaches into this string, by its end or its stated length
//   saysWhatWasSigned()    that object says who signed, when and why, and nothing later says otherwise
//   isMoved()              the string stands where it stood when somebody signed
//   isOtherFile()          without the string, the signed bytes are no sound file of their own
//   isOtherDictionary()    without the string, the dictionary is no sound dictionary either
//   isQuoted()             the document is no part of a letter, a receipt or an archive that somebody signed
//
// tests/signmodule/verdicts/ has a forged and an honest file for each rule. A new rule is worth it only when
// readers that follow the standard would be deceived; what single programs make of odd files is no reason.
bool isInPlace(PDFDocument& document, const DocumentSignature& signature);

// The rule of this name in the list above; its code is in signatureStatement.cpp. A later update may have
// replaced the signature dictionary, or objects that the dictionary refers to. So the dictionary is compared
// with `then`, the dictionary that was signed. `revision` is the document as it was signed, and `holder` is
// the object in `revision` that holds `then`.
bool saysWhatWasSigned(PDFDocument& document, const DocumentSignature& signature, PDFDocument& revision,
                       PDFDictionary& then, const IndirectObj& holder);

}  // namespace PDF_Base
