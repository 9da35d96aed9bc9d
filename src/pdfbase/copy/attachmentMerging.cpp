// Files that are attached to a document belong to none of its pages. So a merge takes over all attached files
// of a document, whichever pages it takes. Programs show attached files by their file names, but find them by
// their names in the name tree. So each file needs a file name and a name in the tree that no other file has.

#include <algorithm>
#include <set>

#include "pdfbase/copy/merging.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

// Adds a number to a file name: the second "invoice.xml" becomes "invoice (2).xml".
template <class Text>
Text numbered(Text name, int number) {
    using Character = typename Text::value_type;
    const std::string addition = " (" + std::to_string(number) + ")";
    const std::size_t folder = name.rfind(Character('/'));
    const std::size_t dot = name.rfind(Character('.'));
    const bool hasEnding = dot != Text::npos && (folder == Text::npos || dot > folder);
    name.insert(hasEnding ? dot : name.size(), Text(addition.begin(), addition.end()));
    return name;
}

// Adds the number in the encoding that the name has. With the number 1, the name stays as it is.
PDFSmartPtr<PDFString> numbered(const PDFString& name, int number) {
    return number == 1 ? makeObject<PDFString>(name.bytes())
           : name.isPDFUnicodeEncoding()
               ? textForFile(numbered(name.text(), number))
               : makeObject<PDFString>(std::string_view(numbered(std::string(name.bytes()), number)));
}

class FreeNames {
public:
    // Finds a free name and takes it. Returns 1 when this is `name` itself. Otherwise returns the number with
    // which numbered() makes the free name.
    int numberFor(const std::u16string& name) {
        int number = ++wanted_[name];
        while (number > 1 && !wanted_.try_emplace(numbered(name, number), 1).second) {
            number = ++wanted_[name];
        }
        return number;
    }

private:
    std::map<std::u16string, int> wanted_;  // the last number that was tried behind each name
};

const PDFString* fileName(PDFDictionary* file, PDFDocument* document) {
    const auto* const name = entry<PDFString>(file, "/UF", document);
    return name ? name : entry<PDFString>(file, "/F", document);
}

std::vector<PDFSmartPtr<PDFObject>> associatedFiles(PDFDocImpl& document) {
    const auto* const files = entry<PDFObjectArray>(document.getCatalog(), "/AF", document.owner);
    return files ? files->elements : std::vector<PDFSmartPtr<PDFObject>>();
}

}  // namespace

Attachments prepareAttachments(PDFDocImpl& document, const SourceList& sources, ObjectCopier& copier) {
    Attachments attachments;
    FreeNames names;
    FreeNames fileNames;
    std::set<const PDFObject*> known;
    const auto takeFile = [&](PDFDocImpl& holder, PDFObject* value) {
        auto* const file = followed<PDFDictionary>(value, holder.owner);
        const PDFString* const name = fileName(file, holder.owner);
        const int number = name && known.insert(file).second ? fileNames.numberFor(name->text()) : 1;
        if (number == 1 || &holder == &document) {
            return;
        }
        const PDFSmartPtr<PDFDictionary> renamed(file->clone(true).get());
        for (const char* const entryName : {"/F", "/UF"}) {
            if (const auto* const old = entry<PDFString>(file, entryName, holder.owner)) {
                renamed->put(entryName, numbered(*old, number));
            }
        }
        copier.replace(keyOf(value, holder), renamed.get());
    };
    const auto take = [&](PDFDocImpl& holder) {
        for (const NamedValue& file : readNameTree(holder, "/EmbeddedFiles")) {
            const PDFString name{std::string_view(file.name)};
            const auto free = numbered(name, names.numberFor(name.text()));
            attachments.named.emplace(free->bytes(), SourceValue{&holder, file.value});
            takeFile(holder, file.value.get());
        }
        for (const auto& file : associatedFiles(holder)) {
            takeFile(holder, file.get());
        }
    };
    take(document);
    const std::size_t own = attachments.named.size();
    for (PDFDocImpl* const source : sources) {
        // equalDocument() returns another document that holds the same file. When that document is one of the
        // sources, too, the attachments are taken from there.
        if (std::find(sources.begin(), sources.end(), copier.equalDocument(*source)) != sources.end()) {
            continue;
        }
        take(*source);
        for (const auto& file : associatedFiles(*source)) {
            attachments.associated.push_back({source, file});
        }
    }
    if (attachments.named.size() == own) {
        attachments.named.clear();  // no file comes along, so the name tree stays as it is
    }
    return attachments;
}

PDFSmartPtr<PDFObject> PlacedValues::of(const SourceValue& value) {
    PDFObject* const object = followed(value.value.get(), value.source->owner);
    PDFSmartPtr<PDFObject>& place = known_[object];
    if (object && !place) {
        place =
            value.source == &document_
                ? value.value
                : PDFSmartPtr<PDFObject>(copier_.add(*value.source, value.value.get(), ObjectCopier::PAGE));
    }
    return place ? place->clone(true) : nullptr;
}

void PlacedValues::writeNameTree(const char* key, const std::map<std::string, SourceValue>& named,
                                 PlannedChanges& changes) {
    const auto names = makeObject<PDFObjectArray>();
    for (const auto& [name, value] : named) {
        if (const auto place = of(value)) {
            appendTo(*names, new PDFString(std::string_view(name)));
            appendTo(*names, place);
        }
    }
    if (!names->elements.empty()) {
        PDFDictionary& tree = changes.neededEntry(changes.neededEntry(changes.catalog(), "/Names"), key);
        tree.clear();
        tree.put("/Names", names);
    }
}

void mergeAttachments(PDFDocImpl& document, const Attachments& attachments, ObjectCopier& copier,
                      PlannedChanges& changes) {
    PlacedValues values(document, copier);
    values.writeNameTree("/EmbeddedFiles", attachments.named, changes);
    for (const SourceValue& file : attachments.associated) {
        if (const auto value = values.of(file)) {
            appendTo(changes.array(changes.catalog(), "/AF"), value);
        }
    }
}

}  // namespace PDF_Base
