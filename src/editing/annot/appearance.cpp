// The drawing of a picture is a form. More forms around this form set the opacity.

#include "editing/annot/appearance.h"

#include <algorithm>
#include <charconv>
#include <span>
#include <string>

#include "editing/annot/drawings/drawings.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/fontEncoding.h"
#include "pdfbase/object/stream.h"

namespace PDF_Base {

namespace {

// The forms around a drawing are larger by this much, so that nothing of its edge is cut off.
constexpr double iconEdge = 0.000152588;
constexpr double stampEdge = 0.00015;

bool isFraction(float value) {
    return value >= 0 && value <= 1;
}

// The number with a decimal point, whatever the locale says.
std::string decimals(double value) {
    std::array<char, 64> text;
    const auto end =
        std::to_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed, 6);
    return {text.data(), end.ptr};
}

std::string boxEntry(double left, double bottom, double right, double top) {
    return "/BBox[" + decimals(left) + " " + decimals(bottom) + " " + decimals(right) + " " + decimals(top) +
           "]";
}

std::string matrixEntry(double x, double y) {
    return "/Matrix[1 0 0 1 " + decimals(x) + " " + decimals(y) + "]";
}

std::vector<std::uint8_t> packed(std::string_view content) {
    auto bytes = packWithFlate({reinterpret_cast<const std::uint8_t*>(content.data()), content.size()});
    if (!bytes) {
        throw Failure(Failure::WRITING, "cannot compress a drawing");
    }
    return std::move(*bytes);
}

// Adds objects to the document. dictionary() and form() return the text of a reference to the new object.
class ObjectMaker {
public:
    explicit ObjectMaker(PDFDocument& document) : document_(document) {}

    std::string dictionary(std::string_view text) { return add(parsed(text).get()); }

    std::string form(const std::string& entries, std::string_view content, bool pack) {
        const auto parameters = parsed("<</Type/XObject/Subtype/Form/FormType 1" + entries +
                                       (pack ? "/Filter/FlateDecode" : "") + ">>");
        const auto stream = makeObject<PDFStream>(parameters.get());
        stream->storeContent(pack ? packed(content)
                                  : std::vector<std::uint8_t>(content.begin(), content.end()));
        return add(stream.get());
    }

    static PDFSmartPtr<PDFDictionary> parsed(std::string_view text) {
        const auto dictionary = makeObject<PDFDictionary>();
        dictionary->setContent(text.data(), static_cast<long>(text.size()));
        return dictionary;
    }

private:
    std::string add(PDFObject* object) {
        const auto reference = document_.addObject(object);
        return " " + std::to_string(reference->getNumber()) + " " +
               std::to_string(reference->getGeneration()) + " R ";
    }

    PDFDocument& document_;
};

std::string opacityState(float opacity) {
    const std::string value = decimals(opacity);
    return "/ExtGState<</R0<</Type/ExtGState/AIS false/ca " + value + "/CA " + value + ">>>>";
}

// Returns the drawing in another colour. Only the first blue for filling and the first blue for lines are
// replaced.
std::string recoloured(std::string_view drawing, const std::array<float, 3>& color) {
    std::string text(drawing);
    const std::string wanted = decimals(color[0]) + " " + decimals(color[1]) + " " + decimals(color[2]) + " ";
    for (const std::string_view blue : {"0 0 1 rg", "0 0 1 RG"}) {
        if (const std::size_t found = text.find(blue); found != std::string::npos) {
            text.replace(found, blue.size() - 2, wanted);
        }
    }
    return text;
}

// The fonts in the resources of an icon with letters; empty for other icons. The drawings show the letters as
// shapes, so nothing uses these fonts, but callers rely on it.
std::string fontResources(ObjectMaker& objects, std::string_view name) {
    const bool isBold = name == "Help";
    if (!isBold && name != "NewParagraph" && name != "Paragraph") {
        return {};
    }
    const std::string fontName = isBold ? "/HeBo" : "/Helv";
    const std::string encoding = objects.dictionary(encodingOfFonts);
    const std::string font =
        objects.dictionary("<</Type/Font/Subtype/Type1/Name" + fontName + "/BaseFont" +
                           (isBold ? "/Helvetica-Bold" : "/Helvetica") + "/Encoding" + encoding + ">>");
    return "/Font<<" + fontName + font + ">>";
}

std::string iconForm(ObjectMaker& objects, const IconDrawing& icon, std::string_view drawing,
                     const Look& look, const std::string& fonts) {
    std::string form =
        objects.form(boxEntry(0, 0, icon.width, icon.height) + "/Resources<</ProcSet[/PDF]" + fonts + ">>",
                     look.color ? recoloured(drawing, *look.color) : std::string(drawing), true);
    if (!look.opacity) {
        return form;
    }
    const std::string matrix = matrixEntry(iconEdge, iconEdge);
    form =
        objects.form(boxEntry(-iconEdge, -iconEdge, icon.width + iconEdge, icon.height + iconEdge) + matrix +
                         "/Group<</S/Transparency>>/Resources<</ProcSet[/PDF]/XObject<</Form" + form + ">>>>",
                     "/Form Do", false);
    return objects.form(
        boxEntry(-iconEdge, -iconEdge, icon.width + 3 * iconEdge, icon.height + 3 * iconEdge) + matrix +
            "/Resources<</ProcSet[/PDF]/XObject<</MWFOForm" + form + ">>" + opacityState(*look.opacity) +
            ">>",
        "/R0 gs\r\n/MWFOForm Do", false);
}

Look usable(Look look) {
    if (look.color && !std::all_of(look.color->begin(), look.color->end(), isFraction)) {
        look.color.reset();
    }
    if (look.opacity && !isFraction(*look.opacity)) {
        look.opacity.reset();
    }
    return look;
}

}  // namespace

PictureSize iconSize(std::string_view name) {
    const IconDrawing* const icon = findIcon(name);
    return icon ? PictureSize{static_cast<float>(icon->width), static_cast<float>(icon->height)}
                : PictureSize();
}

PDFSmartPtr<PDFDictionary> iconAppearance(PDFDocument& document, std::string_view name, const Look& given) {
    const IconDrawing* const icon = findIcon(name);
    if (!icon) {
        return nullptr;
    }
    const Look look = usable(given);
    ObjectMaker objects(document);
    const std::string fonts = fontResources(objects, name);
    const std::string normal = iconForm(objects, *icon, icon->normal, look, fonts);
    const std::string pressed = iconForm(objects, *icon, icon->pressed, look, fonts);
    return ObjectMaker::parsed("<</N" + normal + "/D" + pressed + ">>");
}

PDFSmartPtr<PDFDictionary> stampAppearance(PDFDocument& document, std::string_view name, const Look& given) {
    const bool isEnglish = document.getAnnotAPLang() == APPEARANCE_ENGLISH;
    const StampDrawing* const stamp = findStamp(name, isEnglish);
    if (!stamp) {
        return nullptr;
    }
    ObjectMaker objects(document);
    const std::string state =
        isEnglish ? "/GS2" + objects.dictionary(
                                 "<</Type/ExtGState/SA true/OP false/HT" +
                                 objects.dictionary("<</Type/Halftone/HalftoneType 1/HalftoneName(Default)"
                                                    "/Frequency 60/Angle 45/SpotFunction/Round>>") +
                                 ">>")
                  : "/GS1" + objects.dictionary("<</Type/ExtGState/SA false/OP false/HT/Default>>");
    const std::string resources = objects.dictionary("<</ProcSet[/PDF]/ExtGState<<" + state + ">>>>");
    const auto& [left, bottom, right, top] = stamp->box;
    std::string form = objects.form(
        boxEntry(left, bottom, right, top) + matrixEntry(-left, -bottom) + "/Name/FRM/Resources" + resources,
        stamp->content, true);
    const Look look = usable(given);
    if (look.opacity && *look.opacity != 1) {
        form = objects.form(
            boxEntry(-stampEdge, -stampEdge, right - left + stampEdge, top - bottom + stampEdge) +
                matrixEntry(stampEdge, stampEdge) +
                "/Group<</S/Transparency/I true/K true>>/Resources<</ProcSet[/PDF]/XObject<</Form" + form +
                ">>" + opacityState(*look.opacity) + ">>",
            "/R0 gs\r\n/Form Do", false);
    }
    return ObjectMaker::parsed("<</N" + form + ">>");
}

}  // namespace PDF_Base
