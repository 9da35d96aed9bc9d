#include "pdfbase/fields/keptButtons.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <string_view>
#include <utility>

#include "pdfbase/fields/inheritedEntry.h"
#include "pdfbase/object/entries.h"

namespace PDF_Base {

namespace {

std::string nameOfPlace(std::size_t place) {
    return "/" + std::to_string(place);
}

// Whether a state is named by one of `count` places.
std::optional<std::size_t> placeIn(std::string_view state, std::size_t count) {
    std::size_t place = 0;
    const std::string_view digits = state.substr(std::min<std::size_t>(1, state.size()));
    std::from_chars(digits.data(), digits.data() + digits.size(), place);
    return place < count && state == nameOfPlace(place) ? std::optional(place) : std::nullopt;
}

// Returns the texts of /Opt when there is one for each of `count` kids, otherwise null. Texts that are longer
// than any real one don't count: thousands of fields may share them, and each would get a copy.
PDFObjectArray* textsOf(PDFDictionary& field, std::size_t count, PDFDocument* document) {
    constexpr std::size_t longest = 4096;
    const auto* const type = inheritedEntry<PDFName>(&field, "/FT", document);
    auto* const texts = inheritedEntry<PDFObjectArray>(&field, "/Opt", document);
    const bool isComplete =
        type && *type == "/Btn" && texts && texts->elements.size() == count &&
        std::ranges::all_of(texts->elements, [](const auto& element) {
            const auto* const text = objectAs<PDFString>(element.get());
            return text ? text->bytes().size() <= longest : objectAs<PDFIndirect>(element.get()) != nullptr;
        });
    return isComplete ? texts : nullptr;
}

// The name of the state in which the button at this place is on.
std::string stateOf(PDFDictionary& widget, std::size_t place, PDFDocument* document) {
    const std::string own = nameOfPlace(place);
    auto* const states = entry<PDFDictionary>(entry<PDFDictionary>(&widget, "/AP", document), "/N", document);
    const auto shown = nameOf(&widget, "/AS", document);
    if (states && shown && *shown != "/Off" && states->getValueOf(*shown)) {
        return *shown;
    }
    if (states && !states->getValueOf(own)) {  // several buttons may share their looks
        for (const auto& [name, look] : states->entries()) {
            if (name != "/Off") {
                return name;
            }
        }
    }
    return own;
}

void renameState(PDFDictionary& widget, const std::string& from, const std::string& to,
                 PDFDocument* document) {
    if (nameOf(&widget, "/AS", document) == from) {
        widget.put("/AS", new PDFName(to));
    }
    auto* const looks = entry<PDFDictionary>(&widget, "/AP", document);
    if (!looks) {
        return;
    }
    const auto renamed = makeObject<PDFDictionary>();
    for (const char* const kind : {"/N", "/D", "/R"}) {
        auto* const states = entry<PDFDictionary>(looks, kind, document);
        const auto own = makeObject<PDFDictionary>();
        const std::string off = "/Off";
        for (const auto& [before, after] : {std::pair(from, to), std::pair(off, off)}) {
            if (auto* const look = states ? objectAs<PDFIndirect>(states->getValueOf(before)) : nullptr) {
                own->put(after, look->clone(true));
            }
        }
        if (states) {
            renamed->put(kind, own.get());
        } else if (auto* const look = objectAs<PDFIndirect>(looks->getValueOf(kind))) {
            renamed->put(kind, look->clone(true));
        }
    }
    widget.put("/AP", renamed.get());
}

}  // namespace

KeptButtons::KeptButtons(PDFDictionary& field, PDFDictionary& changed, PDFDocument* document)
    : document_(document) {
    const auto* const kids = entry<PDFObjectArray>(&field, "/Kids", document);
    oldTexts_ = kids ? textsOf(field, kids->elements.size(), document) : nullptr;
    if (!oldTexts_) {
        return;
    }
    for (const auto& kid : kids->elements) {
        auto* const widget = followed<PDFDictionary>(kid.get(), document);
        // A kid with a name is a field of its own. In a hostile file, thousands of fields share their kids.
        if (!widget || widget->getValueOf("/T") || entry(widget, "/Parent", document) != &field) {
            oldTexts_ = nullptr;
            return;
        }
        states_.push_back(stateOf(*widget, states_.size(), document));
    }
    // Buttons that go on together share the state of one of them. Other names that look like places are
    // texts.
    const bool arePlaces = std::ranges::all_of(states_, [this](const std::string& state) {
        const auto place = placeIn(state, states_.size());
        return !place || states_[*place] == state;
    });
    if (!arePlaces) {
        states_.clear();
    }
    for (const char* const key : {"/V", "/DV"}) {
        const auto* const value = inheritedEntry<PDFName>(&changed, key, document);
        if (value && placeIn(value->text(), states_.size())) {
            values_.emplace(key, value->text());
        }
    }
}

void KeptButtons::keep(std::size_t place, const std::function<PDFDictionary*()>& widget) {
    if (!oldTexts_) {
        return;
    }
    const std::string newPlace = nameOfPlace(texts_->elements.size());
    appendTo(*texts_, oldTexts_->elements[place]->clone(true));
    if (states_.empty() || !placeIn(states_[place], states_.size())) {
        return;
    }
    const std::string& state = states_[place];
    const std::string& name = names_.try_emplace(state, newPlace).first->second;
    PDFDictionary* const changed = name == state ? nullptr : widget();
    if (changed) {
        renameState(*changed, state, name, document_);
    }
}

void KeptButtons::finish(PDFDictionary& field) const {
    if (!oldTexts_) {
        return;
    }
    field.put("/Opt", texts_.get());
    for (const auto& [key, value] : values_) {
        const auto name = names_.find(value);
        field.put(key, new PDFName(name == names_.end() ? "/Off" : name->second));
    }
}

void keepOtherButtons(PDFDictionary& field, PDFDictionary& copy, PDFDocument* document,
                      const std::function<bool(PDFObject*)>& isLost,
                      const std::function<PDFDictionary*(const IndirectObj&)>& copyOf) {
    KeptButtons buttons(field, copy, document);
    if (!buttons.haveTexts()) {
        return;
    }
    const auto* const kids = entry<PDFObjectArray>(&field, "/Kids", document);
    for (std::size_t place = 0; place < kids->elements.size(); ++place) {
        PDFObject* const kid = kids->elements[place].get();
        if (!isLost(kid)) {
            buttons.keep(place, [&]() {
                const auto* const reference = objectAs<PDFIndirect>(kid);
                return reference ? copyOf(reference->getReference()) : nullptr;
            });
        }
    }
    buttons.finish(copy);
}

}  // namespace PDF_Base
