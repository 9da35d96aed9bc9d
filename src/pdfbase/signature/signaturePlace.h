#pragma once

// For the library's own sources.

namespace PDF_Base {

class PDFDictionary;
class PDFDocument;
struct IndirectObj;
struct CheckedByteRange;
struct DocumentSignature;

// Whether a signature stands at a place in the document where a signature may stand. `signature.range` must
// have a value.
//
// No signature covers its own value. So the signed bytes have a hole: the hexadecimal string of /Contents.
// Somebody could use this hole to make the document show something that nobody has signed. To prevent that,
// all of these rules must hold. Each rule begins with the name of the function that checks it:
//
// - checkedByteRange(): The signed bytes begin with the first byte of the file, and have only one hole.
// - belongsToSignature(): Only the signature uses the string in the hole.
// - objectAround(): Exactly one object of the file overlaps the hole.
// - saysWhatWasSigned(): The date, the reason and similar entries are those that were signed.
// - isMoved(): The hole is where it was when somebody signed.
// - isOtherFile(): Without the hole, the signed bytes aren't a working PDF file.
// - isOtherDictionary(): Without the hole, the signature dictionary isn't complete.
// - isQuoted(): The signed bytes aren't a letter, a receipt or an archive that only quotes the document.
//
// The tests in tests/signmodule/verdicts/ try a forged and an honest file for each rule. Add a rule only when
// viewers that follow the standard would otherwise deceive people. That a single program shows odd files in
// its own way is no reason.
bool isInPlace(PDFDocument& document, const DocumentSignature& signature);

// An object may be nothing but a reference to another object. Returns the reference to the object at the end
// of such a chain. All objects of the chain must have been loaded.
IndirectObj lastReference(PDFDocument& document, IndirectObj reference);

// The rule of this name in the list above; its code is in signatureStatement.cpp. A later update may have
// replaced the signature dictionary, or objects that the dictionary refers to. So the dictionary is compared
// with `then`, the dictionary that was signed. `revision` is the document as it was signed. `holder` is the
// number of the object in `revision` that is `then` or contains it.
bool saysWhatWasSigned(PDFDocument& document, const DocumentSignature& signature, PDFDocument& revision,
                       PDFDictionary& then, const IndirectObj& holder);

}  // namespace PDF_Base
