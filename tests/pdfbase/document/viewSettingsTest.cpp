/*
 * Checks the settings in the catalog that tell a viewer how to open a document, and the document
 * information. The tests build small files in memory, read them through the getters, change them
 * through the setters, and then look at the open document or at a saved copy. Comparing the
 * written text shows both what a setter changes and what it has to leave alone.
 */
#include "pdfbase/object/array.h"
#include "savedDocument.h"
#include "support/environmentVariable.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

namespace {

// Saves the document, opens the result and resolves the entry there. A clone of the value then
// goes into an otherwise empty document, whose saved text shows it in the library's own spelling.
// The result is what stands between "obj\n", 4 characters long, and "\r\nendobj". A missing entry
// gives an empty string.
std::string catalogEntry(PDFDocument& document, const char* key) {
    OpenDocument again(saved(document, false));
    std::ostringstream output;
    PDFObject* const value = again.document.getCatalog()->getParsedValueOf(&again.document, key);
    if (!value) {
        return "";
    }
    PDFDocument holder;
    const auto reference = holder.addObject(value->clone(true).get());
    holder.save(output, false);
    const std::string text = output.str();
    const std::size_t start = text.find("obj\n") + 4;
    return text.substr(start, text.find("\r\nendobj") - start);
}

// The entries go into the catalog as raw PDF text, so they must be complete pairs of key and
// value. Of the three pages, the third is object 7, which the tests below use as a target.
PdfBuilder withCatalog(const std::string& entries) {
    PdfBuilder pdf = PdfBuilder::withPages(3);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R" + entries + ">>";
    return pdf;
}

}  // namespace

TEST(ViewSettings, LayoutModeAndPreferences) {
    OpenDocument plain(withCatalog("").build());
    // These values show that a getter that returns false leaves its argument alone.
    B_PDFPageLayout layout = PdfCommon::LAYOUT_TWO_PAGE_LEFT;
    B_PDFPageMode mode = PdfCommon::MODE_USE_OC;
    B_ViewPreference preference;
    EXPECT_FALSE(plain.document.getPDFPageLayout(layout));
    EXPECT_FALSE(plain.document.getPDFPageMode(mode));
    EXPECT_FALSE(plain.document.getViewPreference(preference));
    EXPECT_EQ(layout, PdfCommon::LAYOUT_TWO_PAGE_LEFT);

    OpenDocument open(
        withCatalog("/PageLayout/Odd/PageMode/UseAttachments/ViewerPreferences<</HideMenubar true"
                    "/NonFullScreenPageMode/FullScreen/Direction/R2L/PrintScaling/None>>")
            .build());
    EXPECT_TRUE(open.document.getPDFPageLayout(layout));
    // /Odd is no layout that PDF knows. The getter still reports an entry, but falls back to
    // single pages.
    EXPECT_EQ(layout, PdfCommon::LAYOUT_SINGLE_PAGE);
    EXPECT_TRUE(open.document.getPDFPageMode(mode));
    EXPECT_EQ(mode, PdfCommon::MODE_USE_ATTACHMENTS);
    EXPECT_TRUE(open.document.getViewPreference(preference));
    EXPECT_TRUE(preference.hideMenubar && preference.rightToLeft && !preference.hideToolbar);
    // /FullScreen makes no sense as the mode after leaving full screen, so it is read as 0, the
    // same as /UseNone.
    EXPECT_EQ(preference.nonFullScreenPageMode, 0);

    PDFDocument created;
    for (PDFDocument* document : {&open.document, &created}) {
        document->setPDFPageLayout(PdfCommon::LAYOUT_TWO_COLUMN_RIGHT);
        document->setPDFPageMode(PdfCommon::MODE_FULL_SCREEN);
        document->setViewPreference({});
        if (document == &created) {
            saved(created, false);  // the first save makes the catalog
        }
        EXPECT_STREQ(objectAs<PDFName>(document->getCatalog()->getValueOf("/PageLayout"))->getName(),
                     "/TwoColumnRight");
        EXPECT_STREQ(objectAs<PDFName>(document->getCatalog()->getValueOf("/PageMode"))->getName(),
                     "/FullScreen");
        auto* const values =
            objectAs<PDFDictionary>(document->getCatalog()->getValueOf("/ViewerPreferences"));
        // The opened document had four entries. The default preferences remove /HideMenubar and
        // /Direction and replace /NonFullScreenPageMode, which leaves 2. The created document has
        // only /NonFullScreenPageMode.
        EXPECT_EQ(values->size(),
                  document == &created ? 1 : 2);  // the opened document keeps its /PrintScaling
        EXPECT_STREQ(objectAs<PDFName>(values->getValueOf("/NonFullScreenPageMode"))->getName(), "/UseNone");
    }
}

TEST(ViewSettings, BaseAddress) {
    EnvironmentVariable utf8("PLX_MBCS_ENCODING", "UTF-8");
    OpenDocument open(withCatalog("/URI<</Base(http://a.example/%C3%A9%20/)>>").build());
    B_URIEntry entry;
    ASSERT_TRUE(open.document.getURIEntry(entry));
    // Reading turns %C3%A9 into é but leaves %20 escaped. The entry in the file stays as it was.
    EXPECT_EQ(std::string(entry.uriText, static_cast<std::size_t>(entry.uriLength)),
              "http://a.example/é%20/");
    EXPECT_EQ(catalogEntry(open.document, "/URI"), "<</Base (http://a.example/%C3%A9%20/)>>");

    std::string text = "http://b.example/é";
    open.document.setURIEntry({text.data(), static_cast<std::int32_t>(text.size()), 0});
    // Overwriting the caller's buffer shows that the document has kept its own copy of the
    // address.
    text.assign(text.size(), 'x');
    EXPECT_EQ(catalogEntry(open.document, "/URI"), "<</Base (http://b.example/%C3%A9)>>");
    // With 1 as the last member, the text is taken as hexadecimal digits. They go into a
    // hexadecimal string and aren't escaped with percent signs.
    open.document.setURIEntry({"61623a", 6, 1});
    EXPECT_EQ(catalogEntry(open.document, "/URI"), "<</Base <61623A>>>");
}

TEST(ViewSettings, OpenAction) {
    unsigned number = 0;
    B_DisplayPos position;
    OpenDocument plain(withCatalog("").build());
    EXPECT_FALSE(plain.document.getPageNo(number));
    // The pages count from 1 to 3, so 0 and 4 lie just outside. Such a number is ignored and
    // writes no /OpenAction.
    for (const int outside : {0, 4}) {
        plain.document.setPageNo(outside);
        EXPECT_EQ(catalogEntry(plain.document, "/OpenAction"), "");
    }
    plain.document.setDisplayPos({});  // asks for no change
    EXPECT_EQ(catalogEntry(plain.document, "/OpenAction"), "");
    plain.document.setPageNo(2);
    // The page that was set appears in the saved file, but getPageNo() doesn't report it for this
    // document yet.
    EXPECT_FALSE(plain.document.getPageNo(number));
    // catalogEntry() copies the action into another document, which lacks the page. So the reference to the
    // page becomes null.
    EXPECT_EQ(catalogEntry(plain.document, "/OpenAction"), "<</D [ null /XYZ null null null ] /S /GoTo >>");

    // Each text ends with the bracket that closes the destination, because the check below joins
    // it to the rest of the action. The second case gives "<</D [ 7 0 R /Fit ] /S /GoTo >>".
    const struct {
        B_DisplayPos position;
        const char* fit;
    } fits[] = {{{true, true, false}, "/FitH null ] "},
                {{true, false, false}, "/Fit ] "},
                {{false, false, true}, "/FitV null ] "}};
    for (const auto& c : fits) {
        OpenDocument open(withCatalog("/OpenAction[7 0 R/XYZ 1 2 3]").build());
        ASSERT_TRUE(open.document.getPageNo(number));
        EXPECT_EQ(number, 3U);
        ASSERT_TRUE(open.document.getDisplayPos(position));
        // Only the way of fitting changes. The action must still lead to object 7, although
        // setPageNo() isn't called.
        open.document.setDisplayPos(c.position);
        const std::string file = saved(open.document, false);
        EXPECT_NE(file.find(std::string("<</D [ 7 0 R ") + c.fit + "/S /GoTo >>"), std::string::npos)
            << c.fit;
        OpenDocument again(file);
        ASSERT_TRUE(again.document.getPageNo(number));
        EXPECT_EQ(number, 3U);
    }
}

// getPageNo() finds the page to which /OpenAction leads, also when /OpenAction has only the name of a
// destination. Setting the same page and the same way of fitting it into the window changes nothing.
TEST(ViewSettings, OpensAtANamedDestination) {
    // The string is looked up in the /Names tree and the name in the /Dests dictionary. The other
    // two are a /GoTo action and a plain destination. All four lead to object 7.
    for (const char* const action : {"(there)", "/there", "<</S/GoTo/D(there)>>", "[7 0 R/XYZ 1 2 3]"}) {
        OpenDocument open(withCatalog("/Names<</Dests<</Names[(there)[7 0 R/XYZ 1 2 3]]>>>>"
                                      "/Dests<</there<</D[7 0 R/XYZ 1 2 3]>>>>/OpenAction" +
                                      std::string(action))
                              .build());
        const std::string before = catalogEntry(open.document, "/OpenAction");
        unsigned number = 0;
        B_DisplayPos position;
        ASSERT_TRUE(open.document.getPageNo(number));
        ASSERT_TRUE(open.document.getDisplayPos(position));
        EXPECT_EQ(number, 3U) << action;
        open.document.setPageNo(3);
        open.document.setDisplayPos(position);
        EXPECT_EQ(catalogEntry(open.document, "/OpenAction"), before);
        // A real change can't keep the name, since the named destination has its own way of
        // fitting. An explicit destination replaces it.
        open.document.setDisplayPos({true, false, false});
        EXPECT_NE(saved(open.document, false).find("<</D [ 7 0 R /Fit ]"), std::string::npos) << action;
    }
}

TEST(Information, SetAndRead) {
    OpenDocument open(PdfBuilder::withPages(1).build());
    const auto record = std::make_unique<InfoDic>();
    EXPECT_FALSE(open.document.getinfoDic(*record));
    // copy() adds no terminating zero. The text ends properly because the rest of the new record
    // is zero.
    std::u16string(u"Titel äß").copy(record->title, 20);
    record->creationDate = {2006, 3, 7, 9, 5, 1, '+', 9, 0};
    open.document.setinfoDic(*record);
    ASSERT_NE(open.document.getFileInfo(), nullptr);

    const auto expectRecord = [](PDFDocument& document) {
        const auto read = std::make_unique<InfoDic>();
        ASSERT_TRUE(document.getinfoDic(*read));
        EXPECT_EQ(std::u16string(read->title), u"Titel äß");
        EXPECT_EQ(read->creationDate.year, 2006);
        // The record's author is empty, and an empty text is written as the byte order mark alone.
        EXPECT_EQ(objectAs<PDFString>(document.getFileInfo()->getValueOf("/Author"))->bytes(), "\xFE\xFF");
    };
    expectRecord(open.document);
    OpenDocument again(saved(open.document, true));
    expectRecord(again.document);
    record->creationDate = {};  // the document keeps its date
    again.document.setinfoDic(*record);
    expectRecord(again.document);
    // A date with seconds, such as D:20060307090501, has 2 + 14 = 16 characters. A time zone makes
    // it longer.
    EXPECT_GE(objectAs<PDFString>(again.document.getFileInfo()->getValueOf("/ModDate"))->getLenth(), 16);
}

TEST(Information, WhatNobodyChangesKeepsItsBytes) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    // The PDF reader, not C++, resolves these escapes. The byte \200 is the bullet U+2022 in
    // PDFDocEncoding.
    pdf.objects[5] = "<</Title(Old)/Keywords(one\\ttwo\\n\\200)/Author()/CreationDate(yesterday)>>";
    pdf.trailer += " /Info 5 0 R";
    OpenDocument open(pdf.build());
    const auto record = std::make_unique<InfoDic>();
    ASSERT_TRUE(open.document.getinfoDic(*record));
    EXPECT_EQ(std::u16string(record->keywords), u"one\ttwo\n\u2022");
    // Only three characters are copied, without a zero. The old title has three as well, so its
    // terminating zero still fits.
    std::u16string(u"New").copy(record->title, 4);
    open.document.setinfoDic(*record);
    OpenDocument again(saved(open.document, true));
    const auto bytes = [&](const char* key) {
        return objectAs<PDFString>(again.document.getFileInfo()->getValueOf(key))->bytes();
    };
    // The changed title becomes UTF-16 with a byte order mark: 2 + 3 * 2 = 8 bytes. The length is
    // given because the text contains zero bytes.
    EXPECT_EQ(bytes("/Title"), std::string_view("\xFE\xFF\0N\0e\0w", 8));
    // An entry whose text is the same as before isn't encoded again. The bullet stays a single
    // byte, the empty author gets no byte order mark, and even a date that can't be parsed
    // survives.
    EXPECT_EQ(bytes("/Keywords"), "one\ttwo\n\x80");
    EXPECT_EQ(bytes("/Author"), "");
    EXPECT_EQ(bytes("/CreationDate"), "yesterday");
}

TEST(Information, FillingAnEmptyStringReachesAnUpdate) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[5] = "<</Text()>>";
    OpenDocument open(pdf.build());
    // The string is changed in place, deep inside object 5, and nothing else tells the document
    // about it. The update must still notice the change and write the object.
    objectAs<PDFString>(open.dictionary(5)->getValueOf("/Text"))->putString(std::string_view("filled"));
    EXPECT_NE(saved(open.document, true).find("(filled)"), std::string::npos);
}
