// Forms calculate by scripts in their fields, in the order of /CO. These scripts find fields by their names,
// and call functions that scripts of the document define. So a merged form goes on calculating only where all
// of this still means the same.

#include <unicode/uchar.h>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/copy/merging.h"
#include "pdfbase/copy/stoppedForms.h"
#include "pdfbase/document/documentState.h"
#include "pdfbase/io/structureReader.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

// Returns the text of a script, or nothing when it can't be read or has more than `limit` bytes.
std::optional<std::u16string> scriptText(PDFDocument* document, PDFObject* action, std::size_t limit) {
    PDFObject* const script = entry(followed<PDFDictionary>(action, document), "/JS", document);
    const auto* const stream = objectAs<PDFStream>(script);
    if (!stream) {
        const auto* const text = objectAs<PDFString>(script);
        return text && text->bytes().size() <= limit ? std::optional(text->text()) : std::nullopt;
    }
    PDFFilter filters;
    if (!stream->isDecodedStream()) {
        filters.read(stream->getParam());
    }
    std::vector<std::uint8_t> bytes;
    if (filters.decode(stream->bytes(), bytes, limit) != 0 || bytes.size() > limit) {
        return std::nullopt;
    }
    return PDFString(std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size())).text();
}

// Returns the names of the functions and variables that a script defines for all other scripts. Braces in
// comments and texts hide which definitions stand inside functions. Where braces don't match, all of them
// count.
std::set<std::u16string> definitionsIn(std::u16string_view script) {
    const auto isPartOfName = [](char16_t c) { return u_isalnum(c) || c == u'_' || c == u'$'; };
    std::set<std::u16string> outerNames, innerNames;
    std::u16string_view before;
    int depth = 0;
    for (std::size_t at = 0, end = 0; at < script.size(); at = end) {
        end = at + 1;
        if (!isPartOfName(script[at])) {
            depth += script[at] == u'{' ? 1 : script[at] == u'}' ? -1 : 0;
            continue;
        }
        while (end < script.size() && isPartOfName(script[end])) {
            ++end;
        }
        const std::u16string_view name = script.substr(at, end - at);
        const std::size_t next = std::min(script.find_first_not_of(u" \t\r\n", end), script.size());
        const bool isAssigned = script.substr(next, 1) == u"=" && script.substr(next + 1, 1) != u"=";
        if (before == u"function" || isAssigned) {
            (depth == 0 ? outerNames : innerNames).emplace(name);
        }
        before = name;
    }
    if (depth != 0) {
        outerNames.merge(innerNames);
    }
    return outerNames;
}

}  // namespace

bool DocumentScripts::take(PDFDocImpl& source) {
    if (!isReadable_) {
        return false;
    }
    std::size_t left = 4'000'000;  // many names may stand for the same long script
    std::map<std::string, SourceValue> named;
    std::set<std::u16string> texts, definitions;
    for (const NamedValue& script : readNameTree(source, "/JavaScript")) {
        const auto text = scriptText(source.owner, script.value.get(), left);
        if (!text) {
            return false;
        }
        left -= std::min(left, text->size() + 1);
        if (texts_.contains(*text)) {
            continue;
        }
        definitions.merge(definitionsIn(*text));
        texts.insert(*text);
        if (!named.emplace(script.name, SourceValue{&source, script.value}).second ||
            named_.contains(script.name)) {
            return false;
        }
    }
    if (std::ranges::any_of(definitions, [this](auto& name) { return definitions_.contains(name); })) {
        return false;
    }
    hasOthers_ = hasOthers_ || (&source != &document_ && !named.empty());
    named_.merge(named);
    texts_.merge(texts);
    definitions_.merge(definitions);
    return true;
}

void DocumentScripts::write(ObjectCopier& copier, PlannedChanges& changes) {
    if (hasOthers_) {
        PlacedValues(document_, copier).writeNameTree("/JavaScript", named_, changes);
    }
}

const std::set<const PDFDocument*>& stoppedForms(const PDFDocument& document) {
    return document.getDocImpl()->merge.stoppedForms;
}

}  // namespace PDF_Base
