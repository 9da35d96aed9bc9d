#include "pdfbase/signature/signaturePlace.h"

#include <algorithm>
#include <cstring>
#include <istream>
#include <string>
#include <string_view>
#include <vector>

#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/io/extendedSource.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/signature/documentSignature.h"
#include "pdfbase/signature/judgingState.h"
#include "pdfbase/signature/signedRevision.h"
#include "pdfbase/syntax/characterClass.h"
#include "pdfbase/syntax/tokens.h"

namespace PDF_Base {

namespace {

using Object = SignedRevision::Object;

// The numbers of the objects that notes refer to. Viewers show the /Contents of such an object as the text of
// a note: a pop-up window shows the text of its note, and the notes of a group show the text of the first
// note.
const std::set<unsigned>& shownObjects(PDFDocument& document) {
    auto& known = judgingState(document).shownObjects;
    if (known) {
        return *known;
    }
    known.emplace();
    std::vector<PDFSmartPtr<PDFObject>> shown;
    std::set<const PDFDictionary*> taken;
    const auto take = [&](PDFObject* object) {
        const auto* const note = followed<PDFDictionary>(object, &document);
        if (!note || !taken.insert(note).second) {
            return;
        }
        for (const char* const key : {"/IRT", "/Parent", "/Popup"}) {
            if (PDFObject* const value = note->getValueOf(key)) {
                shown.emplace_back(value);
            }
        }
    };
    visitAnnotations(document, [&](PDFPage&, PDFObject* element) {
        take(element);
        while (!shown.empty()) {
            const PDFSmartPtr<PDFObject> next = shown.back();
            shown.pop_back();
            const auto* const reference = objectAs<PDFIndirect>(next.get());
            if (!reference) {
                take(next.get());
            } else if (known->insert(reference->getNumber()).second) {
                take(next.get());
                known->insert(lastReference(document, reference->getReference()).number);
            }
        }
        return true;
    });
    return *known;
}

// Whether only the signature uses its /Contents. When the dictionary has a /Subtype, it may also be a note,
// and viewers would show the /Contents as its text. They would do the same for a note that refers to the
// signature. When the /Contents are an object of their own, anything may refer to them.
bool belongsToSignature(PDFDocument& document, const DocumentSignature& signature) {
    PDFDictionary& dictionary = *signature.dictionary;
    return !dictionary.getValueOf("/Subtype") && !objectAs<PDFIndirect>(dictionary.getValueOf("/Contents")) &&
           !(signature.reference && shownObjects(document).contains(signature.reference->number));
}

// Returns the object that overlaps the hole. Returns null when no object overlaps it, or more than one. An
// object that has several numbers counts as one.
const Object* objectAround(const SignedRevision& revision, const CheckedByteRange& range) {
    const Object* found = nullptr;
    for (const Object& object : revision.objects()) {
        const bool reachesIn = object.start < range.offset2 && object.end > range.length1;
        if (reachesIn && found && found->start != object.start) {
            return nullptr;
        }
        if (reachesIn) {
            found = &object;
        }
    }
    return found;
}

// Whether somebody has moved the hole. The digest is made from the bytes around the hole, as if they were
// joined. So the digest stays the same when somebody takes the hole out and puts it in elsewhere. But the
// bytes between the two places have then moved, and references to objects there lead to other objects. The
// /ByteRange that the signer wrote still tells where the hole was, because it is signed, too.
bool isMoved(PDFDocument& document, const CheckedByteRange& range) {
    const auto isElsewhere = [&range](const StatedRange& stated) {
        return stated.statedAt < range.end() && stated.length1 >= 0 &&
               stated.length1 + stated.length2 == range.length1 + range.length2 &&
               (stated.length1 != range.length1 || stated.offset2 != range.offset2);
    };
    const auto& ranges = rangesIn(document);
    // A /ByteRange without numbers may refer to an object that has them. When objects have moved, this
    // reference may lead to another object. So all arrays of four numbers are checked.
    const bool hasOthers = std::ranges::any_of(ranges, [](const auto& stated) { return stated.length1 < 0; });
    return std::ranges::any_of(ranges, isElsewhere) ||
           (hasOthers && std::ranges::any_of(rangesIn(document, RangeSearch::IN_OBJECT), isElsewhere));
}

// Whether the signed bytes are a file of their own without the hole. Such a file has the same digest, so
// somebody may have signed that file and not this one. In that file, everything behind the hole stands nearer
// to the beginning, by the length of the hole. So the same references lead to other bytes there than in this
// file.
//
// This function may also return true when the time for the document's signatures runs out. A hostile file can
// have thousands of references into one long comment, and it takes long to read all these places.
bool isOtherFile(PDFDocument& document, const SignedRevision& revision, const CheckedByteRange& range) {
    const quillmark::TimeAllowance::Use time(*judgingState(document).time);
    const std::int64_t hole = range.offset2 - range.length1;
    ByteCursor cursor(*revision.document().getIstream());
    const auto isBehind = [&](std::int64_t place) {
        return place >= range.length1 && place + hole < range.end();
    };
    const auto numberAt = [&cursor](std::int64_t place) {  // -1 where no object is
        cursor.seek(place);
        const auto number = readInteger(cursor);
        return number && readInteger(cursor) && readToken(cursor) == "obj" ? *number : -1;
    };
    const auto isSection = [&](std::int64_t place) {
        cursor.seek(place);
        return readToken(cursor) == "xref" || numberAt(place) >= 0;
    };
    const auto leadsElsewhere = [&](const SourceState& references) {
        return std::ranges::any_of(references.sectionPositions,
                                   [&](std::int64_t place) {
                                       return isBehind(place) && (time.isOver() || isSection(place + hole));
                                   }) ||
               std::ranges::any_of(references.xrefEntries, [&](const auto& row) {
                   const auto& [reference, entry] = row;
                   return entry.kind == XRefEntry::AT_OFFSET && isBehind(entry.location) &&
                          (time.isOver() || numberAt(entry.location + hole) == reference.number);
               });
    };
    const SourceState& known = revision.document().getDocImpl()->source;
    if (!known.file) {
        return leadsElsewhere(known);
    }
    // The file's own cross references are damaged, and were replaced. Without the hole they may be sound.
    ExtendedSource source(*known.file, range.end());
    PDFDocument asStated;
    asStated.acceptLaterVersions();
    asStated.setLoadOption(0);
    asStated.getDocImpl()->load(source);
    return leadsElsewhere(asStated.getDocImpl()->source);
}

// Whether each key has a value behind it. `items` holds only the first character of each item.
bool arePairs(std::string_view items) {
    for (; items.size() >= 2 && items.front() == '/'; items.remove_prefix(2)) {
    }
    return items.empty();
}

// Whether the dictionary around the hole is also complete without the hole. An honest dictionary then lacks
// the value of /Contents. When no value is missing, somebody may have signed a file with this other
// dictionary, in which /Contents has the item behind the hole as its value.
bool isOtherDictionary(PDFDocument& document, const CheckedByteRange& range, const Object& object) {
    std::istream& file = *document.getIstream();
    const std::string joined =
        textAt(file, object.start, range.length1 - object.start).value_or("") +
        textAt(file, range.offset2, std::max<std::int64_t>(object.end - range.offset2, 0)).value_or("");
    ByteCursor cursor{std::string_view(joined)};
    // The dictionaries and arrays that are open. Each text holds the first character of each item.
    std::vector<std::string> open(1);
    for (std::string token = readToken(cursor); !token.empty(); token = readToken(cursor)) {
        if (token == "(") {
            skipText(cursor);
        } else if (token == "<") {
            cursor.skipBehind(">");
        } else if (token.front() == '/' || isRegular(static_cast<unsigned char>(token.front()))) {
            // The token may be only the start of a long or odd word.
            cursor.skipUntil([](char c) { return !isRegular(static_cast<unsigned char>(c)); });
        }
        std::string& items = open.back();
        if (token == ">>" && !arePairs(items)) {
            return false;
        }
        if (token == "R" && items.size() >= 2) {  // a reference such as "5 0 R" is one item
            items.pop_back();
        } else if (token != ">>" && token != "]") {
            items.push_back(token.front());
        } else if (open.size() > 1) {
            open.pop_back();
        }
        if (token == "<<" || token == "[") {
            open.emplace_back();
        }
    }
    return true;
}

// Whether these lines are the header of something else than a PDF file, such as a mail. The header of a PDF
// file that was downloaded has the line "Content-Type: application/pdf", and names no other type.
bool isHeaderOfOther(const std::string& lines) {
    constexpr std::string_view ofPdf = "content-type: application/pdf";
    bool isOfPdf = strcasestr(lines.c_str(), "content-") == nullptr;
    for (const char* at = lines.c_str(); (at = strcasestr(at, "content-type:")) != nullptr; ++at) {
        if (strncasecmp(at, ofPdf.data(), ofPdf.size()) != 0) {
            return true;
        }
        isOfPdf = true;
    }
    return !isOfPdf;
}

// Whether somebody has signed a mail, a letter, a receipt or an archive that only quotes the document.
// Somebody who quotes a contract hasn't signed it. But some programs put a few lines of their own in front of
// all their documents, or the header of a download. Such lines are accepted when nothing else is there: no
// second paragraph, no binary data, and nothing behind the end of the document.
bool isQuoted(PDFDocument& document, const CheckedByteRange& range) {
    constexpr char escape = '\x1B';  // begins commands for printers, and Japanese texts
    const auto trimmed = [](std::string text) {
        constexpr std::string_view white("\0\t\n\f\r ", 6);
        text.erase(text.find_last_not_of(white) + 1);
        return text.erase(0, text.find_first_not_of(white));
    };
    const std::string before = trimmed(document.getDocImpl()->source.preamble);
    if (before.empty()) {
        return false;
    }
    std::string lines = before;  // without blanks; zero bytes between words stay, since archives have them
    std::erase_if(lines, [](char c) { return c != '\n' && c != '\0' && isWhite(c); });
    return isHeaderOfOther(before) || lines.find("\n\n") != std::string::npos ||
           std::ranges::any_of(lines, [](unsigned char c) { return c < ' ' && c != '\n' && c != escape; }) ||
           !trimmed(signedEnd(*document.getIstream(), range)).ends_with("%%EOF");
}

}  // namespace

IndirectObj lastReference(PDFDocument& document, IndirectObj reference) {
    constexpr int longestChain = 100;
    const auto& entries = document.getDocImpl()->source.xrefEntries;
    for (int steps = 0; steps < longestChain; ++steps) {
        const auto found = entries.find(reference);
        const auto* const next =
            found == entries.end()
                ? nullptr
                : objectAs<PDFIndirect>(found->second.object ? found->second.object.get()
                                                             : found->second.storedObject.get());
        if (!next) {
            break;
        }
        reference = next->getReference();
    }
    return reference;
}

bool isInPlace(PDFDocument& document, const DocumentSignature& signature) {
    const CheckedByteRange& range = *signature.range;
    if (!belongsToSignature(document, signature)) {
        return false;
    }
    const auto revision = SignedRevision::of(document, range);
    const Object* const object = revision ? objectAround(*revision, range) : nullptr;
    if (!object) {
        return false;
    }
    PDFIndirect reference(object->reference);
    const PDFSmartPtr<PDFObject> holder(revision->document().parseIndirectObj(&reference, false));
    auto* then = objectAs<PDFDictionary>(holder.get());
    if (then && !then->getValueOf("/ByteRange")) {  // the object is the field, with the signature in it
        then = objectAs<PDFDictionary>(then->getValueOf("/V"));
    }
    return then && saysWhatWasSigned(document, signature, revision->document(), *then, object->reference) &&
           !isMoved(document, range) && !isOtherFile(document, *revision, range) &&
           !isOtherDictionary(document, range, *object) && !isQuoted(document, range);
}

}  // namespace PDF_Base
