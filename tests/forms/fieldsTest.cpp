/*
 * Exercises how signature fields are read, named, signed, deleted and created, and how their
 * properties and flags are written. Some tests start from PDF text built by hand, others from
 * blank pages with fields added through the API. Most then save or sign the form and open the
 * resulting bytes in a second OpenForm, so that what they check has gone through the file and not
 * just through memory.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "openForm.h"
#include "support/pdfBuilder.h"
#include "support/qpdfCheck.h"

using namespace PDF_Acroform;
using namespace PDF_Base;

namespace {

// Two pages with signature fields as other programs write them: a field without /P, a field that is two
// levels down, and a field with a widget on each page.
std::string foreignForm() {
    // Objects 3 and 5 are the two pages. Each new entry goes in before the last ">>" of a page,
    // which keeps what the builder has already put there.
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm 10 0 R>>";
    // The first element has to spell out std::pair, because the element type can't be deduced from
    // a bare {5, "17 0 R"}.
    for (const auto& [page, annotations] : {std::pair(3, "11 0 R 14 0 R 16 0 R"), {5, "17 0 R"}}) {
        pdf.objects[page].insert(pdf.objects[page].rfind(">>"), "/Annots[" + std::string(annotations) + "]");
    }
    const std::string widget = "/Type/Annot/Subtype/Widget/Rect[10 10 90 50]/F 4";
    pdf.objects[10] = "<</Fields[11 0 R 12 0 R 15 0 R]>>";
    pdf.objects[11] = "<</FT/Sig/T(alone)" + widget + ">>";
    // A full name joins the /T of each level with dots, so objects 12, 13 and 14 give
    // "form.inner.sig". Objects 16 and 17 have no /T or /FT of their own and take both from object
    // 15, so they are two widgets of the one field "split".
    pdf.objects[12] = "<</T(form)/Kids[13 0 R]>>";
    pdf.objects[13] = "<</T(inner)/Parent 12 0 R/Kids[14 0 R]>>";
    pdf.objects[14] = "<</FT/Sig/T(sig)/Parent 13 0 R" + widget + ">>";
    pdf.objects[15] = "<</FT/Sig/T(split)/Kids[16 0 R 17 0 R]>>";
    pdf.objects[16] = "<</Parent 15 0 R/P 3 0 R" + widget + ">>";
    pdf.objects[17] = "<</Parent 15 0 R" + widget + ">>";
    return pdf.build();
}

}  // namespace

TEST(Fields, OfOtherProducersAreSignedUnderTheirNames) {
    const std::string file = foreignForm();
    for (const char16_t* name : {u"alone", u"form.inner.sig", u"split"}) {
        // Each round opens the untouched file again, so a signature from one round can't influence
        // the next.
        const OpenForm form(file);
        EXPECT_EQ(form.names(), "alone form.inner.sig split");
        CSigField& field = form.field(name);
        // "alone" and "sig" have no /P, so only the /Annots of the page tells where they are.
        // "split" is on both pages, and the page of its first widget counts.
        EXPECT_EQ(field.getacroform()->getPageNo(), 1);
        // Setting the name that the field already has must change nothing. For "form.inner.sig"
        // the full name must not end up in the /T of the lowest level, which would give
        // "form.inner.form.inner.sig".
        field.setTcontents(PDFString(std::u16string_view(name)));
        field.setFfflag(1);
        beginSignature(field);
        const std::string result = form.sign(field);
        expectClean(result);

        const OpenForm again(result);
        EXPECT_EQ(again.names(), "alone form.inner.sig split");
        PDFSmartPtr<PDFDictionary> signature;
        EXPECT_EQ(again.field(name).getacroform()->getSignature(signature, true),
                  PDFAcroform::SignatureState::PRESENT);
        std::ostringstream report;
        EXPECT_TRUE(again.field(name).getacroform()->verifySignature(nullptr, 0, report));
        int flags = 0;
        EXPECT_TRUE(again.field(name).getFfflag(flags));
        EXPECT_EQ(flags, 1);
    }
}

TEST(Fields, AreDeletedFromFormAndPage) {
    const std::string file = foreignForm();
    for (const char16_t* name : {u"alone", u"form.inner.sig", u"split"}) {
        const OpenForm form(file);
        // Of the three fields only "split" has a widget on page 2, namely object 17.
        EXPECT_EQ(form->findFirstAcroform(2), &form.field(u"split"));
        form->findFirstAcroform(0);
        EXPECT_TRUE(form->deleteAcroform(&form.field(name), 1));
        // Page 2 becomes empty exactly when "split" is deleted. This shows that both of its
        // widgets go, although the first one is on page 1. The string_view makes this a comparison
        // of the text and not of pointers.
        EXPECT_EQ(form->findFirstAcroform(2) == nullptr, name == std::u16string_view(u"split"));
        EXPECT_EQ(form->findSignature(icu::UnicodeString(name)), nullptr);
        // Both files come from the same form, so the incremental save must leave it in a state
        // from which the full one still works.
        for (const bool incremental : {true, false}) {
            const std::string result = form.save(incremental);
            expectClean(result);
            EXPECT_FALSE(OpenForm(result)->findTcontents(PDFString(std::u16string_view(name))));
        }
    }
    const OpenForm form(file);
    EXPECT_FALSE(form->deleteAcroform(nullptr, 1));
}

TEST(Fields, KeepTheirNamesInTheHierarchy) {
    const OpenForm form(foreignForm());
    CSigField& field = form.field(u"form.inner.sig");
    // The new name differs only in its last part, so the parents "form" and "inner" stay as they
    // are.
    field.setTcontents(PDFString(u"form.inner.other"));
    EXPECT_EQ(form.names(), "alone form.inner.other split");
    EXPECT_EQ(OpenForm(form.save(true)).names(), "alone form.inner.other split");
}

TEST(Fields, NewOnesNeedAPage) {
    const OpenForm form(PdfBuilder::withPages(2).build());
    // Pages count from 1. With two pages, 3 is just past the end and 0 just before the start, and
    // both give a null pointer instead of a field.
    EXPECT_EQ(form->createNewAcroform(FIELD_SIGNATURE, 3), nullptr);
    EXPECT_EQ(form->createNewAcroform(FIELD_SIGNATURE, 0), nullptr);
    form.newField(u"here", 2);
    EXPECT_EQ(form->findFirstAcroform(1), nullptr);
    EXPECT_NE(form->findFirstAcroform(2), nullptr);

    const std::string result = form.save(true);
    const OpenForm again(result);
    EXPECT_EQ(again.field(u"here").getacroform()->getPageNo(), 2);
    // The form says so already now. When it says so only after somebody has signed, his signature looks
    // broken.
    EXPECT_NE(result.find("/SigFlags 3"), std::string::npos);
}

TEST(Fields, PropertiesComeBack) {
    const OpenForm form(PdfBuilder::withPages(1).build());
    CSigField& created = form.newField(u"field");
    PL_ColorTD color;
    PL_BorderTD border;
    PL_uFontTD font;
    int number = 0;
    // A new field has none of these properties, and each getter says so by returning false. The ||
    // makes the check fail as soon as one of them returns true.
    EXPECT_FALSE(created.getBGcolor(color) || created.getBCcolor(color) || created.getBorder(border) ||
                 created.getFont(font) || created.getRotate(number) || created.getFfflag(number));

    // Values such as 12.5, 0.5 and 0.25 are exact both in binary and as short decimals, so writing
    // them as text and reading them back loses nothing.
    float dashes[] = {3, 1};
    font.size = 12.5F;
    font.color = PL_ColorTD(COLOR_RGB, 0, 0.5F, 1, 0);
    created.setRectangle({100, 50, 80, 20}, false);
    created.setBGcolor({COLOR_GRAY, 0.5F, 0, 0, 0});
    created.setBCcolor({COLOR_RGB, 1, 0, 0.25F, 0});
    // The second 2 is the number of entries in dashes, the first one is the width.
    created.setBorder({BORDER_DASHED, 2, dashes, 2, 0});
    created.setFont(font);
    created.setRotate(270);
    created.setFfflag(3);

    const OpenForm again(form.save(false));
    const CSigField& field = again.field(u"field");
    PL_RectangleTD rectangle;
    EXPECT_TRUE(field.getRectangle(rectangle));
    // The rectangle was set with its sides the wrong way round. Each pair comes back in ascending
    // order: 100, 50 as 50, 100 and 80, 20 as 20, 80.
    EXPECT_TRUE(rectangle == PL_RectangleTD(50, 100, 20, 80));
    EXPECT_TRUE(field.getBGcolor(color));
    // A gray of 0.5 comes back as RGB with 0.5 in all three parts, so the color space that was set
    // isn't kept.
    EXPECT_FALSE(color != PL_ColorTD(COLOR_RGB, 0.5F, 0.5F, 0.5F, 0));
    EXPECT_TRUE(field.getBCcolor(color));
    EXPECT_FALSE(color != PL_ColorTD(COLOR_RGB, 1, 0, 0.25F, 0));
    EXPECT_TRUE(field.getBorder(border));
    EXPECT_EQ(border.subtype, BORDER_DASHED);
    EXPECT_EQ(border.width, 2);
    EXPECT_THAT(border.pattern.dashes, testing::ElementsAre(3, 1));
    PL_uFontTD found;
    EXPECT_TRUE(field.getFont(found));
    EXPECT_EQ(found.size, 12.5F);
    EXPECT_FALSE(found.color != font.color);
    EXPECT_TRUE(field.getRotate(number));
    EXPECT_EQ(number, 270);

    // Texts and lists as long as these aren't read. Thousands of fields may share a single one, and reading
    // it for each field would take too long.
    created.getacroform()->setContents("/DA", new PDFString("/Helv 12 Tf" + std::string(100'000, ' ')));
    // The temporary vector lives until the end of this statement, so its data is valid for the
    // whole call but not after it.
    created.setBorder({BORDER_DASHED, 2, std::vector<float>(100'000, 1).data(), 100'000, 0});
    EXPECT_FALSE(created.getFont(found));
    // Unlike the font, the border is still found, just without its dashes. The variable holds 3
    // and 1 from the earlier call, so getBorder has to clear them too.
    EXPECT_TRUE(created.getBorder(border));
    EXPECT_THAT(border.pattern.dashes, testing::IsEmpty());

    // Flags of 0 read like flags that were never set, whereas a border that is switched off still
    // counts as a border.
    created.setFfflag(0);
    created.setBorder({BORDER_OFF, 2, nullptr, 0, 0});
    EXPECT_FALSE(created.getFfflag(number));
    EXPECT_TRUE(created.getBorder(border));
    EXPECT_EQ(border.subtype, BORDER_OFF);
}

// Some viewers take the flag "invisible" for "hidden", and PDF/A forbids fields that people don't see.
TEST(Fields, AreSeen) {
    enum : int { INVISIBLE = 1, HIDDEN = 2, PRINT = 4, READ_ONLY = 64, LOCKED = 128 };
    const PL_RectangleTD place(10, 110, 20, 60);
    // "before" is the /F in the file, "asked" goes to setFflag and "written" is what must be there
    // in the end. In "an archive", 1 + 64 + 128 = 193 is asked and 196 written: INVISIBLE goes and
    // PRINT comes in. A field without a place may stay invisible, but not in an archive. There
    // HIDDEN is dropped if it is new, and kept if the file already had it.
    const struct {
        const char* what;
        bool isArchive;
        PL_RectangleTD place;
        int before, asked, written;
    } cases[] = {
        {"the usual flags", false, place, 0, INVISIBLE | PRINT | LOCKED, PRINT | LOCKED},
        {"hidden on purpose", false, place, 0, HIDDEN | INVISIBLE, HIDDEN},
        {"no place", false, {}, 0, INVISIBLE | PRINT, INVISIBLE | PRINT},
        {"an archive", true, place, 0, INVISIBLE | READ_ONLY | LOCKED, PRINT | READ_ONLY | LOCKED},
        {"no place in an archive", true, {}, 0, INVISIBLE | PRINT | LOCKED, PRINT | LOCKED},
        {"newly hidden in an archive", true, place, PRINT, HIDDEN, PRINT},
        {"hidden before", true, place, HIDDEN, HIDDEN | LOCKED, HIDDEN | LOCKED},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/Metadata 8 0 R/AcroForm<</Fields[9 0 R]>>>>";
        // The pdfaid:part attribute alone makes the file an archive. It stands before the
        // declaration of its prefix, which XML allows within one tag.
        pdf.objects[8] =
            streamObject("",
                         "<rdf:RDF "
                         "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description "
                         "rdf:about='' " +
                             std::string(test.isArchive ? "pdfaid:part='1' " : "") +
                             "xmlns:pdfaid='http://www.aiim.org/pdfa/ns/id/'/></rdf:RDF>");
        // The widget has no /Rect, so its place comes from setRectangle alone.
        pdf.objects[9] =
            "<</FT/Sig/T(field)/Type/Annot/Subtype/Widget/P 3 0 R/F " + std::to_string(test.before) + ">>";
        const OpenForm form(pdf.build());
        CSigField& field = form.field(u"field");
        field.setRectangle(test.place, false);
        field.setFflag(test.asked);
        field.buildAppearance();
        int flags = 0;
        // The result needs no check of its own: no case expects 0, so flags that couldn't be read
        // fail the comparison below.
        field.getFflag(flags);
        EXPECT_EQ(flags, test.written);
    }
}
