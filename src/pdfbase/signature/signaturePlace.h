#pragma once

// For the library's own sources.

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
struct IndirectObj;
struct CheckedByteRange;
struct DocumentSignature;

// Whether the value of a signature stands where it may stand in its document. The signature must have a
// range. The value itself isn't signed, and the signer may have meant something else by the bytes around it.
// So the signature counts only when all of the following holds. A viewer that follows the standard then shows
// what was signed, unless something was added later. Each line is checked by the function that it names:
//
//   checkedByteRange()     the signed bytes begin at 0 and leave out only one hexadecimal string, the
//   /Contents belongsToSignature()   nothing else shows this string objectAround()         exactly one object
//   overlaps this string; a stream counts as long as its /Length
//                          says, if that is longer than its real content
//   saysWhatWasSigned()    that object says who signed, when and why, and nothing later says otherwise
//   isMoved()              the string stands where it stood when somebody signed
//   isOtherFile()          without the string, the signed bytes are no sound file of their own
//   isOtherDictionary()    without the string, the dictionary is no sound dictionary either
//   isQuoted()             the document is no part of a letter, a receipt or an archive that somebody signed
//
// tests/signmodule/verdicts/ has a forged and an honest file for each rule. Add a rule only when viewers that
// follow the standard would otherwise deceive people. That a single program shows odd files in its own way is
// no reason.
bool isInPlace(PDFDocument& document, const DocumentSignature& signature);

// The rule of this name in the list above; its code is in signatureStatement.cpp. A later update may have
// replaced the signature dictionary, or objects that the dictionary refers to. So the dictionary is compared
// with `then`, the dictionary that was signed. `revision` is the document as it was signed, and `holder` is
// the object in `revision` that holds `then`.
bool saysWhatWasSigned(PDFDocument& document, const DocumentSignature& signature, PDFDocument& revision,
                       PDFDictionary& then, const IndirectObj& holder);

}  // namespace PDF_Base
