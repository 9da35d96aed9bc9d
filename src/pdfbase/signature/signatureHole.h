#pragma once

// For the library's own sources.

#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/signature/byteRange.h"
#include "pdfbase/signature/foundParts.h"

namespace PDF_Base {

// Some readers go without the second digit of an escape: for them "/#5z" is "/#50".
std::string withWholeEscapes(std::string_view name);

// Whether the name, as it is written, is this one for some readers. They undo its escapes, so that
// "/L#65ngth" is
// "/Length", or end it earlier.
bool isReadAs(std::string_view name, std::string_view meant);

// Whether the name has escapes that nobody needs to write one: for letters and digits, of which all names
// consist that matter to a reader, or for its end. Before PDF 1.2 "#" is a character like others.
bool hidesLetters(std::string_view name);

// Whether other readers may decode this stream in another way: they undo escapes, and know short names of the
// entries for filters.
bool isReadOtherwise(PDFDictionary& stream);

// Where the objects with their contents end whose keywords "obj" end at `starts`, for whoever sees them end
// first. An object that hasn't an end that all can see has none at all. `objects` are all in the file.
std::vector<std::int64_t> endsOfObjects(PDFDocument& document, std::istream& file,
                                        const std::vector<FoundObject>& objects,
                                        const std::vector<std::int64_t>& starts);

// For what is parsed anew for each signature: a small file has room for thousands.
void countParsed(PDFDocument& document, std::int64_t bytes);

// Whether somebody who reads the document may take the bytes of a signature, which nobody signs, for a part
// of something else: of a page's contents, for example.
bool isReadAsContent(PDFDocument& document, const CheckedByteRange& range);

// Whether nobody has a reason to search the file for objects.
bool hasPlainReferences(PDFDocument& document);

// Whether readers take other contents out of a stream, or out of another file. That was so before somebody
// signed: a reason not to sign, and none to call a signature forged.
bool hasDoubtfulContents(PDFDocument& document);

}  // namespace PDF_Base
