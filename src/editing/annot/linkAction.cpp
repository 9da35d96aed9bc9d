// Links to places, other files and addresses are read by readTarget() and written by writeTarget(), as for
// bookmarks. For these links, this file only completes the places and converts their coordinates. For every
// other kind of action, the table `otherActions` names the function that reads it, and entriesOf() lists its
// entries.

#include "editing/annot/linkAction.h"

#include <algorithm>
#include <iterator>

#include "pdfbase/annotations/fileNames.h"
#include "pdfbase/annotations/linkTarget.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/pageGeometry.h"

namespace PDF_Base {

using namespace PdfCommon;

namespace {

// --- places

using Mapping = PointAnnot (PageGeometry::*)(const PointAnnot&) const;

// Converts the coordinates of a place from those in the file to those of the shown page, or back. When the
// page is shown turned by 90 or 270 degrees, a horizontal coordinate becomes a vertical one.
class PlaceMapping {
public:
    PlaceMapping(const PageGeometry& geometry, Mapping map)
        : geometry_(geometry), map_(map), isTurned_(geometry.rotation() % 180 != 0) {}

    void apply(DestAnnot& destination) const {
        DestParameter* const p = destination.parameters;
        switch (destination.kind) {
            case DEST_XYZ:
                mapPoint(p[0], p[1]);
                break;
            case DEST_FIT_H:
            case DEST_FIT_BH: {
                const PointAnnot point = mapped(isTurned_ && isToReader() ? p[0].value : 0,
                                                isTurned_ && isToReader() ? 0 : p[0].value);
                p[0].value = p[0].isNull ? 0 : isTurned_ && !isToReader() ? point.x : point.y;
                break;
            }
            case DEST_FIT_V:
            case DEST_FIT_BV: {
                const PointAnnot point = mapped(isTurned_ && isToReader() ? 0 : p[0].value,
                                                isTurned_ && isToReader() ? p[0].value : 0);
                p[0].value = p[0].isNull ? 0 : isTurned_ && !isToReader() ? point.y : point.x;
                break;
            }
            case DEST_FIT_R:
                mapPoint(p[0], p[1]);
                mapPoint(p[2], p[3]);
                sort(p[0], p[2]);
                sort(p[1], p[3]);
                break;
            default:
                break;
        }
    }

private:
    bool isToReader() const { return map_ == static_cast<Mapping>(&PageGeometry::toReader); }
    PointAnnot mapped(float x, float y) const { return (geometry_.*map_)({x, y}); }

    void mapPoint(DestParameter& x, DestParameter& y) const {
        const PointAnnot point = mapped(x.value, y.value);
        if (isTurned_) {
            std::swap(x.isNull, y.isNull);
        }
        x.value = x.isNull ? 0 : point.x;
        y.value = y.isNull ? 0 : point.y;
    }
    static void sort(DestParameter& low, DestParameter& high) {
        if (!low.isNull && !high.isNull && low.value > high.value) {
            std::swap(low, high);
        }
    }

    const PageGeometry& geometry_;
    Mapping map_;
    bool isTurned_;
};

bool isPlaceHere(const LinkTarget& target) {
    return target.action.kind == ACTION_GOTO;
}

DestAnnot converted(DestAnnot destination, PDFDocument& document, Mapping map) {
    PlaceMapping(PageGeometry(document.getPage(destination.page)), map).apply(destination);
    return destination;
}

// Completes a place, because a link must lead somewhere. When the page number can't be right, the link leads
// to the first page. When the kind is unknown, the viewer decides which part of the page it shows.
DestAnnot completed(DestAnnot destination, PDFDocument& document, bool isHere) {
    if (destination.page < 1 || (isHere && destination.page > document.getPageNum())) {
        destination.page = 1;
    }
    if (parameterCount(destination.kind) < 0) {
        destination.kind = DEST_XYZ;
        std::fill(std::begin(destination.parameters), std::end(destination.parameters),
                  DestParameter{0, true});
    }
    return destination;
}

void writePlace(PDFAnnotation& link, const LinkTarget& wanted, const LinkTarget* before) {
    PDFDocument& document = *link.getDoc();
    PDFDictionary& dictionary = *link.getAnnotDictionary();
    const TargetEntry stored = readTarget(dictionary, document);
    LinkTarget target = wanted;
    if (before && wanted.action.kind == before->action.kind && wanted.destination == before->destination) {
        target.destination = stored.destination.dest;  // the stored numbers, which were never converted
    } else if (wanted.action.kind <= ACTION_GOTO_R) {
        const bool isHere = isPlaceHere(wanted);
        target.destination = completed(wanted.destination, document, isHere);
        if (isHere) {
            target.destination = converted(target.destination, document, &PageGeometry::toPage);
        }
    }
    const bool isPlain = stored.holder == &dictionary && !stored.isAction && isPlaceHere(wanted);
    writeTarget(dictionary, document, target, !isPlain);
}

// --- other actions

// Reads and writes the entries of an action. Callers give and get texts in the encoding that narrowEncoding()
// names (see platform/textEncoding.h).
class Entries {
public:
    Entries(PDFDictionary& dictionary, PDFDocument* document)
        : dictionary_(dictionary), document_(document) {}

    void read(const char* key, std::string& text) const {
        PDFObject* const value = entry(&dictionary_, key, document_);
        if (const auto* const string = objectAs<PDFString>(value)) {
            text = narrowText(*string);
        } else if (const auto* const name = objectAs<PDFName>(value)) {
            text = name->text();
        }
    }
    void read(const char* key, bool& value) const {
        if (const auto* const boolean = entry<PDFBoolean>(&dictionary_, key, document_)) {
            value = boolean->getValue();
        }
    }
    void read(const char* key, std::int32_t& value) const {
        const auto number = integerOf(&dictionary_, key, document_);
        if (number && *number >= INT32_MIN && *number <= INT32_MAX) {
            value = static_cast<std::int32_t>(*number);
        }
    }
    void read(const char* key, float& value) const {
        value = static_cast<float>(numberOf(&dictionary_, key, document_).value_or(value));
    }
    void read(const char* key, std::vector<std::string>& texts) const {
        const auto* const array = entry<PDFObjectArray>(&dictionary_, key, document_);
        for (std::size_t i = 0; array && i < array->elements.size(); ++i) {
            const auto* const string = followed<PDFString>(array->elements[i].get(), document_);
            if (string) {
                texts.push_back(narrowText(*string));
            }
        }
    }

    void write(const char* key, const std::string& text) const {
        dictionary_.put(key, text.empty() ? nullptr : textString(text).get());
    }
    void write(const char* key, const std::vector<std::string>& texts) const {
        const auto array = makeObject<PDFObjectArray>();
        for (const std::string& text : texts) {
            if (!text.empty()) {
                storeIn(*array, textString(text).get());
            }
        }
        dictionary_.put(key, array.get());
    }
    void write(const char* key, bool value) const { dictionary_.setValue(key, value); }
    void write(const char* key, std::int32_t value) const { dictionary_.setValue(key, value); }
    void write(const char* key, float value) const { dictionary_.setValue(key, value); }

    PDFDictionary& dictionary() const { return dictionary_; }
    PDFDocument* document() const { return document_; }

private:
    PDFDictionary& dictionary_;
    PDFDocument* document_;
};

// entriesOf() calls `visit` for each entry of an action, with the key of the entry and the member of the
// record that belongs to it. `visit` reads or writes the entry.
template <class Visit>
void entriesOf(const ImportDataActionTD&, Visit visit) {
    visit("/F", &ImportDataActionTD::file);
}
template <class Visit>
void entriesOf(const JavaScriptActionTD&, Visit visit) {
    visit("/JS", &JavaScriptActionTD::script);
}
template <class Visit>
void entriesOf(const SoundActionTD&, Visit visit) {
    visit("/Sound", &SoundActionTD::sound);
    visit("/Volume", &SoundActionTD::volume);
    visit("/Synchronous", &SoundActionTD::synchronous);
    visit("/Repeat", &SoundActionTD::repeat);
    visit("/Mix", &SoundActionTD::mix);
}
template <class Visit>
void entriesOf(const MovieActionTD&, Visit visit) {
    visit("/T", &MovieActionTD::title);
    visit("/Operation", &MovieActionTD::operation);
}
template <class Visit>
void entriesOf(const HideActionTD&, Visit visit) {
    visit("/T", &HideActionTD::target);
    visit("/H", &HideActionTD::hide);
}
template <class Visit>
void entriesOf(const SubmitFormActionTD&, Visit visit) {
    visit("/Fields", &SubmitFormActionTD::fields);
    visit("/Flags", &SubmitFormActionTD::flags);
}
template <class Visit>
void entriesOf(const ResetFormActionTD&, Visit visit) {
    visit("/Fields", &ResetFormActionTD::fields);
    visit("/Flags", &ResetFormActionTD::flags);
}
template <class Visit>
void entriesOf(const ThreadActionTD&, Visit visit) {
    visit("/F", &ThreadActionTD::file);
    visit("/D", &ThreadActionTD::thread);
    visit("/B", &ThreadActionTD::bead);
}
template <class Visit>
void entriesOf(const NamedActionTD&, Visit visit) {
    visit("/N", &NamedActionTD::name);
}

template <class Action>
Action readEntries(const Entries& entries) {
    Action action;
    entriesOf(action, [&](const char* key, auto member) { entries.read(key, action.*member); });
    if constexpr (std::is_same_v<Action, SubmitFormActionTD>) {
        auto* const address = entry<PDFDictionary>(&entries.dictionary(), "/F", entries.document());
        if (address) {
            Entries(*address, entries.document()).read("/F", action.url);
        }
    }
    return action;
}

// Writes the values that differ from `before`, or all when there was no such action. Whatever the record
// can't hold stays, such as the stream of a sound, or references to fields.
template <class Action>
void writeEntries(const Entries& entries, const Action& action, const Action* before) {
    entriesOf(action, [&](const char* key, auto member) {
        if (!before || action.*member != before->*member) {
            entries.write(key, action.*member);
        }
    });
    PDFDictionary& dictionary = entries.dictionary();
    if constexpr (std::is_same_v<Action, NamedActionTD>) {
        putName(dictionary, "/N", action.name);
    } else if constexpr (std::is_same_v<Action, SoundActionTD>) {
        if (!(action.volume >= 0 && action.volume <= 1)) {
            dictionary.remove("/Volume");
        }
    } else if constexpr (std::is_same_v<Action, SubmitFormActionTD>) {
        if (!before || action.url != before->url) {
            const auto address = makeObject<PDFDictionary>();
            putName(*address, "/FS", "/URL");
            Entries(*address, entries.document()).write("/F", action.url);
            dictionary.put("/F", address.get());
        }
    }
}

template <class Action>
LinkAnnot::Action readAs(const Entries& entries) {
    return readEntries<Action>(entries);
}

constexpr struct {
    const char* name;
    LinkAnnot::Action (*read)(const Entries&);
} otherActions[] = {
    // The order is that of LinkAnnot::Action, without its first two members: std::monostate and LinkTarget.
    {"/Named", readAs<NamedActionTD>},           {"/JavaScript", readAs<JavaScriptActionTD>},
    {"/ImportData", readAs<ImportDataActionTD>}, {"/Sound", readAs<SoundActionTD>},
    {"/Movie", readAs<MovieActionTD>},           {"/Hide", readAs<HideActionTD>},
    {"/SubmitForm", readAs<SubmitFormActionTD>}, {"/ResetForm", readAs<ResetFormActionTD>},
    {"/Thread", readAs<ThreadActionTD>},
};
constexpr std::size_t firstOther = 2;
static_assert(std::size(otherActions) + firstOther == std::variant_size_v<LinkAnnot::Action>);

void writeOther(PDFAnnotation& link, const LinkAnnot::Action& wanted, const LinkAnnot::Action& before) {
    auto action = makeObject<PDFDictionary>("/Action");
    if (wanted.index() == before.index()) {  // other links may share the old action, so a copy is changed
        action =
            entry<PDFDictionary>(link.getAnnotDictionary().get(), "/A", link.getDoc())->clone(true).get();
    }
    putName(*action, "/S", otherActions[wanted.index() - firstOther].name);
    std::visit(
        [&](const auto& record) {
            using Record = std::decay_t<decltype(record)>;
            if constexpr (!std::is_same_v<Record, std::monostate> && !std::is_same_v<Record, LinkTarget>) {
                writeEntries(Entries(*action, link.getDoc()), record, std::get_if<Record>(&before));
            }
        },
        wanted);
    link.setAction(*action);
    link.setValue("/Dest", nullptr, true);
}

}  // namespace

LinkAnnot::Action readLinkAction(const PDFAnnotation& link) {
    PDFDocument& document = *link.getDoc();
    PDFDictionary& dictionary = *link.getAnnotDictionary();
    if (auto* const action = entry<PDFDictionary>(&dictionary, "/A", &document)) {
        const auto kind = nameOf(action, "/S", &document);
        for (const auto& other : otherActions) {
            if (kind == other.name) {
                return other.read(Entries(*action, &document));
            }
        }
    }
    const TargetEntry stored = readTarget(dictionary, document);
    if (!stored.isReadable || (!stored.isAction && !dictionary.getValueOf("/Dest"))) {
        return {};
    }
    LinkTarget target = {stored.action, stored.destination.dest};
    if (isPlaceHere(target)) {
        target.destination = converted(target.destination, document, &PageGeometry::toReader);
    }
    return target;
}

void writeLinkAction(PDFAnnotation& link, const LinkAnnot::Action& wanted) {
    const LinkAnnot::Action before = readLinkAction(link);
    if (wanted.index() == 0 || wanted == before) {
        return;
    }
    if (const auto* const target = std::get_if<LinkTarget>(&wanted)) {
        writePlace(link, *target, std::get_if<LinkTarget>(&before));
    } else {
        writeOther(link, wanted, before);
    }
}

}  // namespace PDF_Base
