// A set call first does everything that can fail: it makes the picture and the file, and checks the
// rectangle. Then it writes the entries, adds a new annotation to its page, and writes the popup.

#include "editing/annot/annotsOperation.h"

#include <algorithm>
#include <cmath>
#include <exception>
#include <functional>
#include <span>

#include "editing/annot/appearance.h"
#include "editing/annot/attachedFile.h"
#include "editing/annot/baseEntries.h"
#include "editing/annot/borders.h"
#include "editing/annot/linkAction.h"
#include "editing/annot/markUpEntries.h"
#include "pdfbase/annotations/packedForm.h"
#include "pdfbase/annotations/turnedAnnotation.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"

namespace PDF_Base {

using namespace PdfCommon;

namespace {

constexpr std::string_view noteIcons[] = {"Comment",      "Key",       "Note",  "Help",
                                          "NewParagraph", "Paragraph", "Insert"};
constexpr std::string_view attachmentIcons[] = {"Graph", "PushPin", "Paperclip", "Tag"};
constexpr std::string_view stampNames[] = {"Approved", "Experimental",        "NotApproved",  "AsIs",
                                           "Expired",  "NotForPublicRelease", "Confidential", "Final",
                                           "Sold",     "Departmental",        "ForComment",   "TopSecret",
                                           "Draft",    "ForPublicRelease"};

// The pictures of a kind of annotation.
struct PictureKind {
    AnnotsType type;
    std::span<const std::string_view> names;
    std::string_view fallback;
};
constexpr PictureKind notes = {ANNOT_TEXT, noteIcons, "Note"};
constexpr PictureKind attachments = {ANNOT_FILE_ATTACHMENT, attachmentIcons, "PushPin"};
constexpr PictureKind stamps = {ANNOT_STAMP, stampNames, "Draft"};

// Returns the name without the prefix "SB" or "SBA" that the names of stamps may have. Returns an empty text
// when we have no picture of this name.
std::string_view pictureName(const PictureKind& kind, std::string_view name) {
    for (const std::string_view prefix : {"", "SB", "SBA"}) {
        if (name.starts_with(prefix) && (prefix.empty() || kind.type == ANNOT_STAMP)) {
            const auto known = std::find(kind.names.begin(), kind.names.end(), name.substr(prefix.size()));
            if (known != kind.names.end()) {
                return *known;
            }
        }
    }
    return {};
}

// Returns the name of the annotation's picture without the slash, or an empty text when the annotation names
// no picture.
std::string storedName(const PDFAnnotation& annotation) {
    const char* const name = annotation.getName();
    return name && *name == '/' ? name + 1 : std::string();
}

std::string nameOrDefault(const PDFAnnotation& annotation, const PictureKind& kind) {
    const std::string name = storedName(annotation);
    return name.empty() ? std::string(kind.fallback) : name;
}

Look lookOf(const AnnotBaseData& base, const MarkUpAnnot& markUp) {
    Look look;
    if (base.mask & AnnotBaseData::COLOR) {
        look.color = base.color;
    }
    if (markUp.mask & MarkUpAnnot::OPACITY) {
        look.opacity = markUp.opacity;
    }
    return look;
}

bool isFinite(const RectangleAnnot& rectangle) {
    return std::isfinite(rectangle.left) && std::isfinite(rectangle.top) && std::isfinite(rectangle.right) &&
           std::isfinite(rectangle.bottom);
}

void removeEntriesOfKind(PDFDictionary& dictionary) {
    for (const char* const key : {"/A", "/AP", "/AS", "/Dest", "/FS", "/H", "/IC", "/InkList", "/L", "/LE",
                                  "/Name", "/Open", "/PA", "/QuadPoints", "/RD", "/State", "/StateModel"}) {
        dictionary.remove(key);
    }
}

// Whether annotations of this type are added with PDFPage::insertAnnotation(). All others are added with
// appendAnnots().
bool isListedKind(AnnotsType type) {
    return type == ANNOT_TEXT || type == ANNOT_STAMP || type == ANNOT_LINK || type == ANNOT_FILE_ATTACHMENT;
}

// Stores what `give` returns. False, with nothing stored, when there is no annotation.
template <class Value, class Give>
bool assignIf(const PDFAnnotation* annotation, Value& value, Give give) {
    if (annotation) {
        value = give();
    }
    return annotation != nullptr;
}

// Turns exceptions into false, except those for missing memory.
template <class Work>
bool succeeds(Work work) {
    try {
        return work();
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception&) {
        return false;
    }
}

}  // namespace

struct CAnnotsOperation::State {
    std::optional<PDFAnnotation> annotation;  // empty when the handle has no annotation
    PDFSmartPtr<PDFIndirect> reference;
    PDFSmartPtr<PDFPage> page;
    bool isNew = false;  // the annotation is on no page yet

    std::optional<AnnotBaseData> base;
    std::optional<MarkUpAnnot> markUp;
    std::string path;  // the path that the caller gave for the attached file

    // Deleting an annotation empties its dictionary. So an empty dictionary means that the annotation was
    // deleted, unless it is new.
    bool isAlive() const {
        return annotation && (isNew || annotation->getAnnotDictionary()->size() > 0) && annotation->getDoc();
    }
    PageGeometry geometry() const { return PageGeometry(page.get()); }

    // The properties that the annotation has now (`baseBefore`, `markUpBefore`), and those that it will get
    // (`base`, `markUp`).
    struct Situation {
        PageGeometry geometry;
        bool becomesNew;  // whether the annotation is new, or changes its kind
        AnnotBaseData baseBefore, base;
        MarkUpAnnot markUpBefore, markUp;

        // The degrees by which a picture has to be turned on the page so that the reader sees it upright.
        int uprightTurn(const AnnotBaseData& data) const {
            const bool isTurning = placementOf(data.type, data.flags) == PageGeometry::TURNING;
            return isTurning ? geometry.rotation() : 0;
        }
    };
    Situation situationFor(AnnotsType type) const {
        Situation now;
        now.geometry = geometry();
        now.baseBefore = readBase(*annotation, now.geometry);
        now.markUpBefore = readMarkUp(*annotation, now.geometry);
        now.base = base.value_or(now.baseBefore);
        now.base.type = type;
        now.markUp = markUp.value_or(now.markUpBefore);
        now.becomesNew = isNew || now.baseBefore.type != type;
        const bool isPlaced = now.becomesNew || now.base.rect != now.baseBefore.rect;
        if (isPlaced && now.geometry.rotation() != 0) {
            now.base.flags = flagsOnTurnedPage(type, now.base.flags);
        }
        return now;
    }

    bool write(const Situation& now, const PictureChange& picture, const std::function<void()>& writeKind);
    bool writePlain(std::initializer_list<AnnotsType> types, const std::function<void()>& writeKind);
    bool writePictured(const PictureKind& kind, const std::string& wantedName,
                       const std::function<void()>& writeKind);
    std::optional<StampAnnot::Picture> readStampPicture() const;
    bool keepsPicture(const StampAnnot& stamp) const;
    bool writeWithPicture(const StampAnnot::Picture& picture);
};

bool CAnnotsOperation::State::write(const Situation& now, const PictureChange& picture,
                                    const std::function<void()>& writeKind) {
    if (!isFinite(now.base.rect) || (isNew && !page)) {
        return false;
    }
    if (now.becomesNew && !isNew) {
        removeEntriesOfKind(*annotation->getAnnotDictionary());
    }
    writeBase(*annotation, now.geometry, now.base, now.becomesNew, picture);
    const bool hasMarkUp = now.base.type != ANNOT_LINK;
    if (hasMarkUp) {
        writeMarkUp(*annotation, now.markUp, now.geometry);
    }
    writeKind();
    if (isNew) {
        if (isListedKind(now.base.type)) {
            auto* const listed = new PDFAnnotation(annotation->getAnnotDictionary(), annotation->getDoc());
            page->insertAnnotation(*listed);  // the page owns `listed` from now on
            reference = listed->getIndirect();
        } else {
            reference = annotation->getDoc()->addObject(annotation->getAnnotDictionary().get());
            page->appendAnnots(reference.get());
        }
        annotation->setIndirect(reference.get());
        isNew = false;
    }
    if (hasMarkUp && page) {
        writePopup(*annotation, *page, now.markUp.popup, now.geometry);
        reference = annotation->getIndirect();
    }
    return true;
}

// Writes a record that belongs to annotations of these types. The annotation gets:
// - the only type, when `types` holds just one
// - else the type that the caller chose with setBaseData(), when `types` holds it
// - else the type that it has already, when `types` holds it
// Returns false when none of these cases applies, or when writing fails.
bool CAnnotsOperation::State::writePlain(std::initializer_list<AnnotsType> types,
                                         const std::function<void()>& writeKind) {
    if (!isAlive()) {
        return false;
    }
    AnnotsType present = ANNOT_OTHER;
    annotation->getSubtype(present);
    const auto isOne = [&](AnnotsType type) {
        return std::find(types.begin(), types.end(), type) != types.end();
    };
    const AnnotsType type = types.size() == 1           ? *types.begin()
                            : base && isOne(base->type) ? base->type
                                                        : present;
    return isOne(type) && succeeds([&] {
               const Situation now = situationFor(type);
               const Look before = lookOf(now.baseBefore, now.markUpBefore);
               const Look wanted = lookOf(now.base, now.markUp);
               const bool isSameLook = before == wanted && hasSameBorder(now.baseBefore, now.base);
               return write(now, {}, [&] {
                   writeKind();
                   if (!isSameLook) {
                       annotation->getAnnotDictionary()->remove("/AP");
                   }
               });
           });
}

// Writes an annotation with a picture. The picture is drawn anew when its name or opacity changes, and an
// icon also when its colour changes. A picture whose name we don't know stays until another name is asked
// for.
bool CAnnotsOperation::State::writePictured(const PictureKind& kind, const std::string& wantedName,
                                            const std::function<void()>& writeKind) {
    const Situation now = situationFor(kind.type);
    const bool isSameName = !now.becomesNew && wantedName == nameOrDefault(*annotation, kind);
    std::string_view name = pictureName(kind, isSameName ? storedName(*annotation) : wantedName);
    if (!isSameName && name.empty()) {
        name = kind.fallback;  // a name without a picture is no error. Callers rely on it.
    }
    const bool isStamp = kind.type == ANNOT_STAMP;
    const std::optional<int> turnBefore = now.becomesNew ? std::nullopt : turnOfPicture(*annotation);
    // The turn that the reader sees: a new picture stands upright, an existing one keeps its direction.
    const int seenTurn = turnBefore ? *turnBefore - now.uprightTurn(now.baseBefore) : 0;
    const int turn = seenTurn + now.uprightTurn(now.base);

    const Look before = lookOf(now.baseBefore, now.markUpBefore);
    const Look wanted = lookOf(now.base, now.markUp);
    const bool isSameLook = before.opacity == wanted.opacity && (isStamp || before.color == wanted.color);

    PDFSmartPtr<PDFDictionary> appearance;
    if (!name.empty() && !(isSameName && isSameLook)) {
        PDFDocument& document = *annotation->getDoc();
        appearance =
            isStamp ? stampAppearance(document, name, wanted) : iconAppearance(document, name, wanted);
    }
    const PictureSize size = name.empty() ? PictureSize() : isStamp ? stampSize : iconSize(name);
    const int pictureTurn = (seenTurn % 360 + 360) % 360;
    return write(now, {size.width, size.height, pictureTurn, !isSameName, appearance != nullptr}, [&] {
        if (!isSameName) {
            annotation->setName(("/" + std::string(name)).c_str());
        }
        if (appearance) {
            annotation->setValue("/AP", appearance.get(), true);
        }
        turnPictures(*annotation, appearance ? turn : turn - turnBefore.value_or(turn));
        writeKind();
    });
}

// Returns no value when the stamp has no picture, or one for each state, such as "on" and "off".
std::optional<StampAnnot::Picture> CAnnotsOperation::State::readStampPicture() const {
    PDFDocument& document = *annotation->getDoc();
    auto* const pictures = entry<PDFDictionary>(annotation->getAnnotDictionary().get(), "/AP", &document);
    auto* const form = pictures ? objectAs<PDFIndirect>(pictures->getValueOf("/N")) : nullptr;
    if (!form || !entry<PDFStream>(pictures, "/N", &document)) {
        return std::nullopt;
    }
    const Situation now = situationFor(ANNOT_STAMP);
    return StampAnnot::Picture{packForm(document, *form), storedName(*annotation),
                               lookOf(now.baseBefore, now.markUpBefore).opacity,
                               now.uprightTurn(now.baseBefore)};
}

// Whether the annotation becomes a stamp with the picture of the one that was read. It does so in the cases
// in which a stamp that is changed keeps its picture: see writePictured().
bool CAnnotsOperation::State::keepsPicture(const StampAnnot& stamp) const {
    const Situation now = situationFor(ANNOT_STAMP);
    if (!now.becomesNew || !stamp.picture) {
        return false;
    }
    const std::string& name = stamp.picture->name;
    return stamp.name == (name.empty() ? stamps.fallback : name) &&
           (pictureName(stamps, name).empty() ||
            stamp.picture->opacity == lookOf(now.base, now.markUp).opacity);
}

bool CAnnotsOperation::State::writeWithPicture(const StampAnnot::Picture& picture) {
    const Situation now = situationFor(ANNOT_STAMP);
    const PDFSmartPtr<PDFIndirect> form = unpackForm(*annotation->getDoc(), picture.form);
    return form && write(now, {}, [&] {
               if (!picture.name.empty()) {
                   annotation->setName(("/" + picture.name).c_str());
               }
               const auto pictures = makeObject<PDFDictionary>();
               pictures->put("/N", form->clone(true).get());
               annotation->setValue("/AP", pictures.get(), true);
               turnPictures(*annotation, now.uprightTurn(now.base) - picture.turn);
           });
}

CAnnotsOperation::CAnnotsOperation() : state_(std::make_shared<State>()) {}

CAnnotsOperation::CAnnotsOperation(PDFAnnotation* annotation, int page) : CAnnotsOperation() {
    if (annotation) {
        state_->annotation = *annotation;
        state_->reference = annotation->getIndirect();
        state_->isNew = annotation->getAnnotDictionary()->size() == 0;
        if (PDFDocument* const document = annotation->getDoc()) {
            state_->page = document->getPage(page);
        }
    }
}

PDFAnnotation* CAnnotsOperation::getAnnot() const {
    return state_->isAlive() ? &*state_->annotation : nullptr;
}

AnnotsType CAnnotsOperation::getAnnotsType() const {
    AnnotsType type = ANNOT_OTHER;
    if (const PDFAnnotation* const annotation = getAnnot()) {
        annotation->getSubtype(type);
    }
    return type;
}

PDFPage* CAnnotsOperation::getPage() const {
    return state_->isAlive() ? state_->page.get() : nullptr;
}

void CAnnotsOperation::forget() {
    *state_ = State();
}

// --- the records that all kinds share

bool CAnnotsOperation::setBaseData(const AnnotBaseData& data) {
    return assignIf(getAnnot(), state_->base, [&] { return data; });
}

bool CAnnotsOperation::getBaseData(AnnotBaseData& data) const {
    return assignIf(getAnnot(), data, [&] { return readBase(*getAnnot(), state_->geometry()); });
}

bool CAnnotsOperation::setMarkUpData(const MarkUpAnnot& data) {
    return assignIf(getAnnot(), state_->markUp, [&] { return data; });
}

bool CAnnotsOperation::getMarkUpData(MarkUpAnnot& data) const {
    return assignIf(getAnnot(), data, [&] { return readMarkUp(*getAnnot(), state_->geometry()); });
}

// --- the kinds with pictures, and links

bool CAnnotsOperation::setTextData(const TextAnnot& data) {
    return getAnnot() && succeeds([&] { return state_->writePictured(notes, data.icon, [] {}); });
}

bool CAnnotsOperation::getTextData(TextAnnot& data) const {
    return assignIf(getAnnot(), data.icon, [&] { return nameOrDefault(*getAnnot(), notes); });
}

bool CAnnotsOperation::setStampData(const StampAnnot& data) {
    return getAnnot() && succeeds([&] {
               return state_->keepsPicture(data) ? state_->writeWithPicture(*data.picture)
                                                 : state_->writePictured(stamps, data.name, [] {});
           });
}

bool CAnnotsOperation::getStampData(StampAnnot& data) const {
    return assignIf(getAnnot(), data, [&] {
        StampAnnot read = {nameOrDefault(*getAnnot(), stamps)};
        const bool isReadable = succeeds([&] {
            read.picture = state_->readStampPicture();
            return true;
        });
        if (!isReadable) {
            read.picture = {std::make_shared<const std::string>(), storedName(*getAnnot()), std::nullopt};
        }
        return read;
    });
}

bool CAnnotsOperation::setLinkData(const LinkAnnot& data) {
    return getAnnot() && succeeds([&] {
               PDFAnnotation& link = *getAnnot();
               const State::Situation now = state_->situationFor(ANNOT_LINK);
               return state_->write(now, {}, [&] {
                   writeLinkAction(link, data.action);
                   HighlightMode before = HIGHLIGHT_NONE;
                   link.getH(before);
                   if (now.becomesNew || data.highlight != before) {
                       link.setH(data.highlight);
                   }
               });
           });
}

bool CAnnotsOperation::getLinkData(LinkAnnot& data) const {
    if (!getAnnot()) {
        return false;
    }
    data = {readLinkAction(*getAnnot()), HIGHLIGHT_NONE};
    getAnnot()->getH(data.highlight);
    return true;
}

bool CAnnotsOperation::setFAttachData(const AnnotFAttach& data) {
    return getAnnot() && succeeds([&] {
               PDFAnnotation& annotation = *getAnnot();
               const FileChange change = prepareFile(annotation, data);
               if (!change.isPossible) {
                   return false;
               }
               const bool isDone = state_->writePictured(
                   attachments, data.icon, [&] { writeAttachedFile(annotation, data, change); });
               if (isDone) {
                   state_->path = data.path;
               }
               return isDone;
           });
}

bool CAnnotsOperation::getFAttachData(AnnotFAttach& data) const {
    return getAnnot() && succeeds([&] {
               AnnotFAttach read;
               read.icon = nameOrDefault(*getAnnot(), attachments);
               read.path = state_->path;
               const bool isFile = readAttachedFile(*getAnnot(), read);
               data = std::move(read);
               return isFile;
           });
}

// --- markings and figures

namespace {

std::optional<std::array<float, 3>> interiorOf(const PDFAnnotation& annotation) {
    std::array<float, 3> color = {-1, -1, -1};
    annotation.getIC(color[0], color[1], color[2]);
    return color[2] >= 0 ? std::optional(color) : std::nullopt;
}

void writeInterior(PDFAnnotation& annotation, const std::array<float, 3>& color) {
    const auto before = interiorOf(annotation);
    if (before ? *before != color : color != std::array<float, 3>()) {
        annotation.setIC(color[0], color[1], color[2]);
        annotation.getAnnotDictionary()->remove("/AP");
    }
}

}  // namespace

bool CAnnotsOperation::setTextMarkUpData(const TextMarkUpAnnot& data) {
    return state_->writePlain({ANNOT_HIGHLIGHT, ANNOT_UNDERLINE, ANNOT_STRIKE_OUT, ANNOT_SQUIGGLY}, [&] {
        TextMarkUpAnnot before;
        if (!getTextMarkUpData(before) || before.corners != data.corners) {
            putNumbers(*getAnnot()->getAnnotDictionary(), "/QuadPoints", std::span(data.corners));
            getAnnot()->getAnnotDictionary()->remove("/AP");
        }
    });
}

bool CAnnotsOperation::getTextMarkUpData(TextMarkUpAnnot& data) const {
    const auto numbers =
        getAnnot() ? numbersOf(getAnnot()->getAnnotDictionary().get(), "/QuadPoints", getAnnot()->getDoc())
                   : std::nullopt;
    if (!numbers || numbers->size() < data.corners.size()) {
        return false;
    }
    std::copy_n(numbers->begin(), data.corners.size(), data.corners.begin());
    return true;
}

bool CAnnotsOperation::setInkData(const InkAnnot& data) {
    return state_->writePlain({ANNOT_INK}, [&] {
        InkAnnot before;
        if (getInkData(before) && before.strokes == data.strokes) {
            return;
        }
        const auto strokes = makeObject<PDFObjectArray>();
        for (const std::vector<float>& stroke : data.strokes) {
            if (!stroke.empty()) {
                const auto points = makeObject<PDFObjectArray>();
                for (const float number : stroke) {
                    storeIn(*points, new PDFNumeric(number));
                }
                storeIn(*strokes, points.get());
            }
        }
        getAnnot()->setInkList(strokes);
        getAnnot()->getAnnotDictionary()->remove("/AP");
    });
}

bool CAnnotsOperation::getInkData(InkAnnot& data) const {
    PDFSmartPtr<PDFObjectArray> list;
    if (getAnnot()) {
        getAnnot()->getInkList(list);
    }
    if (!list) {
        return false;
    }
    // Without this limit, a small file could fill the memory: its list may refer to one long stroke many
    // times.
    constexpr std::size_t mostNumbers = 10'000'000;
    std::size_t numbers = 0;
    InkAnnot read;
    for (const auto& element : list->elements) {
        const auto stroke = numbersIn(element.get(), getAnnot()->getDoc());
        numbers += stroke ? stroke->size() : 0;
        if (!stroke || numbers > mostNumbers) {
            return false;
        }
        read.strokes.push_back(*stroke);
    }
    data = std::move(read);
    return true;
}

bool CAnnotsOperation::setLineData(const LineAnnot& data) {
    return state_->writePlain({ANNOT_LINE}, [&] {
        PDFAnnotation& line = *getAnnot();
        LineAnnot before;
        getLineData(before);
        const bool isNew = !line.getAnnotDictionary()->getValueOf("/L");
        if (isNew || before.start != data.start || before.end != data.end) {
            line.setL(data.start.x, data.start.y, data.end.x, data.end.y);
            line.getAnnotDictionary()->remove("/AP");
        }
        if (before.startStyle != data.startStyle || before.endStyle != data.endStyle) {
            line.setLE(data.startStyle, data.endStyle);
            line.getAnnotDictionary()->remove("/AP");
        }
        writeInterior(line, data.interiorColor);
    });
}

bool CAnnotsOperation::getLineData(LineAnnot& data) const {
    if (!getAnnot()) {
        return false;
    }
    data = {};
    getAnnot()->getL(data.start.x, data.start.y, data.end.x, data.end.y);
    getAnnot()->getLE(data.startStyle, data.endStyle);
    data.interiorColor = interiorOf(*getAnnot()).value_or(std::array<float, 3>());
    return true;
}

bool CAnnotsOperation::setSquareCircleData(const SquareCircleAnnot& data) {
    return state_->writePlain({ANNOT_SQUARE, ANNOT_CIRCLE},
                              [&] { writeInterior(*getAnnot(), data.interiorColor); });
}

bool CAnnotsOperation::getSquareCircleData(SquareCircleAnnot& data) const {
    return assignIf(getAnnot(), data.interiorColor,
                    [&] { return interiorOf(*getAnnot()).value_or(std::array<float, 3>()); });
}

bool CAnnotsOperation::setPopUpData(const PopUpAnnot& data) {
    if (getAnnotsType() != ANNOT_POPUP || !isFinite(data.rect)) {
        return false;
    }
    writePopupEntries(*getAnnot(), data, state_->geometry());
    return true;
}

bool CAnnotsOperation::getPopUpData(PopUpAnnot& data) const {
    return assignIf(getAnnot(), data, [&] { return readPopupEntries(*getAnnot(), state_->geometry()); });
}

}  // namespace PDF_Base
