/*
 * Draws a mark into a form that can be placed on many pages, either once or as a pattern of tiles.
 * The opacity is set in the outer form before anything is drawn there, since it only affects what
 * follows. The mark itself is painted at full strength when it goes into a group or a tile.
 */
#include "editing/watermark/stampForm.h"

#include "contents/mark.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"

namespace PDFWaterMark {

using namespace PDF_Base;

namespace {

// Adds the object to the resources of the drawing, under this name.
void nameIn(PDFTemplate& drawing, const char* category, const char* name, PDFObject* object) {
    // The category gets a new dictionary with just this name, so use this once for each category
    // of a drawing.
    const auto names = makeObject<PDFDictionary>();
    names->put(name, object);
    drawing.getPageResources()->getResources()->put(category, names.get());
}

void setOpacity(PDFTemplate& drawing, float opacity) {
    if (opacity < 1) {
        const auto state = makeObject<PDFDictionary>("/ExtGState");
        // /ca is for fills and pictures, /CA for strokes.
        state->setValue("/ca", opacity);
        state->setValue("/CA", opacity);
        nameIn(drawing, "/ExtGState", "/Faint", state.get());
        drawing.setLiteral("/Faint gs\n");
    }
}

std::unique_ptr<DrawnForm> emptyForm(PDFDocument& document, Size size) {
    auto form = std::make_unique<DrawnForm>(&document);
    form->setBoundingBox(Rectangle(size.width, size.height));
    return form;
}

}  // namespace

std::unique_ptr<DrawnForm> makeStamp(PDFDocument& document, Mark& mark, float opacity) {
    const Size size{mark.width(), mark.height()};
    auto form = emptyForm(document, size);
    if (opacity < 1) {
        // The mark becomes a transparency group; without it, overlapping parts of the mark would shine
        // through each other.
        const auto whole = emptyForm(document, size);
        mark.paint(*whole, whole->getBoundingBox());
        PDFIndirect reference = whole->getIndirectReference();
        const auto group = makeObject<PDFDictionary>("/Group");
        putName(*group, "/S", "/Transparency");
        objectAs<PDFStream>(document.parseIndirectObj(&reference))->put("/Group", group.get());
        // The opacity belongs to the outer form, so the group is blended once. Set inside at 0.5,
        // it would let two overlapping parts cover 0.75 of the background; here they cover 0.5
        // like the rest.
        setOpacity(*form, opacity);
        form->addTemplate(whole.get(), 0, 0);
    } else {
        mark.paint(*form, form->getBoundingBox());
    }
    return form;
}

std::unique_ptr<DrawnForm> makeTiles(PDFDocument& document, Mark& mark, float opacity, Size tile, Size area) {
    PDFTemplate drawing(&document);
    drawing.setBoundingBox(Rectangle(tile.width, tile.height));
    mark.paint(drawing, mark.fittedInto(drawing.getBoundingBox()));
    const auto pattern = makeObject<PDFStream>(new PDFDictionary);
    fillForm(drawing, *pattern);
    PDFDictionary& entries = *pattern->getParam();
    putName(entries, "/Type", "/Pattern");
    // The stream was filled as a form. A pattern is told by its /PatternType instead.
    entries.remove("/Subtype");
    // Type 1 is a tiling pattern, and paint type 1 takes the colours from the tile's own contents.
    entries.setValue("/PatternType", 1);
    entries.setValue("/PaintType", 1);
    entries.setValue("/TilingType", 1);
    // The steps equal the size of the tile's box, so that tiles meet without gaps or overlaps.
    entries.setValue("/XStep", tile.width);
    entries.setValue("/YStep", tile.height);

    auto form = emptyForm(document, area);
    setOpacity(*form, opacity);
    nameIn(*form, "/Pattern", "/Tile", document.addObject(pattern.get()).get());
    // The colour space must be chosen before scn can name the pattern. A pattern used in a form
    // starts at the form's origin, not the page's, which puts the first tile at 0 0.
    form->setLiteral("/Pattern cs /Tile scn\n");
    // Tiles at the upper and right edges may be cut: an area 250 wide shows two and a half tiles
    // of 100.
    form->rectangle(0, 0, area.width, area.height);
    form->fill();
    return form;
}

}  // namespace PDFWaterMark
