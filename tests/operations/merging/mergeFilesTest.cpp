#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <sstream>

#include "editing/join/plexaMerge.h"
#include "operations/signing/signedFile.h"
#include "pdfbase/copy/mergedFile.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"
#include "support/protectedPdf.h"
#include "support/shownPages.h"

using namespace QMPlexaCP;
using testing::HasSubstr;
using testing::Not;

namespace {

// A document whose pages show `name` and their number, such as "A1" and "A2". A closed bookmark leads to the
// second page, and has another bookmark below it.
std::string pages(const std::string& name, int count, const std::string& header = "%PDF-1.4") {
    PdfBuilder pdf = textPages(name, count);
    pdf.header = header;
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/Outlines 60 0 R>>";
    pdf.objects[60] = "<</Type/Outlines/First 61 0 R/Last 61 0 R/Count 1>>";
    pdf.objects[61] =
        "<</Title(" + name + ")/Parent 60 0 R/First 62 0 R/Last 62 0 R/Count -1/Dest[5 0 R/Fit]>>";
    pdf.objects[62] = "<</Title(" + name + ".1)/Parent 61 0 R/Dest[5 0 R/Fit]>>";
    return pdf.build();
}

std::string merged(QmToolkit& toolkit, const QmFileInfo& settings = {}) {
    std::ostringstream output;
    toolkit.mergeFile(output, settings);
    return output.str();
}

// A stream that can only be read from its start to its end.
class Pipe : public std::stringbuf {
public:
    explicit Pipe(const std::string& bytes) : std::stringbuf(bytes, std::ios::in) {}

private:
    pos_type seekoff(off_type, std::ios::seekdir, std::ios::openmode) override {
        return pos_type(off_type(-1));
    }
    pos_type seekpos(pos_type, std::ios::openmode) override { return pos_type(off_type(-1)); }
};

}  // namespace

TEST(MergeFiles, TakesEveryFormOfInputAndOutput) {
    const TemporaryFolder folder;
    writeFile(folder.file("a.pdf"), protectPdf(pages("A", 5), "u", "o"));
    const std::string path = folder.file("a.pdf");
    const std::u16string widePath(path.begin(), path.end());
    const auto* const bytes = reinterpret_cast<const unsigned char*>("o!");
    std::ifstream in(path, std::ios::binary);
    QmToolkit toolkit;
    const std::function<void()> inputs[] = {
        [&] { toolkit.appendMergeFile(path.c_str(), "o", "1-3,5"); },
        [&] { toolkit.appendMergeFile(widePath.c_str(), u"o", u"1-3,5"); },
        [&] { toolkit.appendMergeFile(path, "o", "1-3,5"); },
        [&] { toolkit.appendMergeFile(widePath, u"o", u"1-3,5"); },
        [&] { toolkit.appendMergeFile(in, std::string("o"), "1-3,5"); },
        [&] { toolkit.appendMergeFile(in, std::u16string(u"o"), u"1-3,5"); },
        [&] { toolkit.appendMergeFile(in, "o", "1-3,5"); },
        [&] { toolkit.appendMergeFile(in, u"o", u"1-3,5"); },
        [&] { toolkit.appendMergeFile(path.c_str(), bytes, 1, "1-3,5"); },
        [&] { toolkit.appendMergeFile(widePath.c_str(), bytes, 1, u"1-3,5"); },
        [&] { toolkit.appendMergeFile(in, bytes, 1, "1-3,5"); },
    };
    const std::function<void()> additions[] = {
        [&] { toolkit.appendMergeFile(1, " 4 - 5 "); },
        [&] { toolkit.appendMergeFile(1, u"4-5"); },
        [&] { toolkit.appendMergeFile(1, std::string("4-5,3-1")); },
        [&] { toolkit.appendMergeFile(1, std::u16string(u"4,5")); },
    };
    const std::string output = folder.file("out.pdf");
    const std::u16string wideOutput(output.begin(), output.end());
    const std::function<void()> outputs[] = {
        [&] { toolkit.mergeFile(output.c_str(), {}); }, [&] { toolkit.mergeFile(wideOutput.c_str(), {}); },
        [&] { toolkit.mergeFile(output, {}); },         [&] { toolkit.mergeFile(wideOutput, {}); },
        [&] { writeFile(output, merged(toolkit)); },
    };
    for (std::size_t i = 0; i < std::size(inputs); ++i) {
        SCOPED_TRACE(i);
        toolkit.clearMergeFile();
        inputs[i]();
        additions[i % std::size(additions)]();
        outputs[i % std::size(outputs)]();
        EXPECT_EQ(wordsOf(readFile(output)), "A1 A2 A3 A5 A4 A5 ");
        std::filesystem::remove(output);
    }
}

TEST(MergeFiles, JoinsDocumentsAgainAndAgain) {
    std::istringstream a(pages("A", 3));
    Pipe pipe(protectPdf(pages("B", 2, "%PDF-1.6"), "", "o"));
    std::istream b(&pipe);
    std::string file;
    {
        QmToolkit first;
        first.appendMergeFile(a, "", "1,3");
        first.appendMergeFile(b, "o", "0");
        first.appendMergeFile(1, "3");
        const QmToolkit second(first);
        for (int i = 0; i < 2; ++i) {
            file = merged(first);
            EXPECT_EQ(wordsOf(file), "A1 A3 B1 B2 A3 ");
        }
        first.clearMergeFile();
        EXPECT_EQ(codeOf([&] { merged(first); }), 131);
        first = second;
        a.seekg(0, std::ios::end);
        file = merged(first);
    }
    EXPECT_EQ(wordsOf(file), "A1 A3 B1 B2 A3 ");
    EXPECT_TRUE(file.starts_with("%PDF-1.6"));
    EXPECT_EQ(protectionOf(file, ""), "plain");
}

// An invoice has its data in an attached file. When the merged document gets a password, the attached file is
// encrypted, too. A document that is merged twice brings its attached files once.
TEST(MergeFiles, KeepsAttachedFiles) {
    PdfBuilder invoice = textPages("A", 2);
    invoice.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/AF[90 0 R]/Names<</EmbeddedFiles<</Names[(invoice.xml)90 0 R]>>>>>>";
    invoice.objects[90] = "<</Type/Filespec/F(invoice.xml)/AFRelationship/Data/EF<</F 91 0 R>>>>";
    invoice.objects[91] = streamObject("/Type/EmbeddedFile", "<invoice/>");
    const TemporaryFolder folder;
    writeFile(folder.file("a.pdf"), protectPdf(invoice.build(), "", "o"));
    invoice.objects[91] = streamObject("/Type/EmbeddedFile", "<another/>");
    writeFile(folder.file("b.pdf"), invoice.build());
    QmToolkit toolkit;
    toolkit.appendMergeFile(folder.file("a.pdf"), "o", "2");
    toolkit.appendMergeFile(folder.file("a.pdf"), "o", "");
    toolkit.appendMergeFile(folder.file("b.pdf"), "", "");
    for (const bool optimized : {false, true}) {
        for (const std::string password : {"", "u"}) {
            SCOPED_TRACE(std::to_string(optimized) + password);
            QmFileInfo settings;
            settings.setWebOptimize(optimized);
            settings.setHaveUserPassword(!password.empty());
            settings.setUserPassword(password);
            const std::string file = merged(toolkit, settings);
            expectClean(file, password);
            EXPECT_EQ(file.find("(invoice.xml)") == std::string::npos, !password.empty());
            writeFile(folder.file("out.pdf"), file);
            const std::pair<const char*, const char*> attached[] = {
                {"invoice.xml", "<invoice/>"}, {"invoice (2).xml", "<another/>"}, {"invoice (3).xml", ""}};
            for (const auto& [name, content] : attached) {
                EXPECT_EQ(runTool({"qpdf", "--password=" + password, std::string("--show-attachment=") + name,
                                   folder.file("out.pdf")})
                              .output,
                          content);
            }
        }
    }
}

// CPlexaMerge takes the wanted pages as a text: "2:1" is page 1 of the second input, and "1:0" stands for all
// pages of the first input. The inputs may be open already.
TEST(MergeFiles, TakesSelectionsAsTexts) {
    const struct {
        const char* selection;
        int code;
        const char* words;
    } cases[] = {{"2:1 1:2 1:0 ", 0, "B1 A2 A1 A2 "},
                 {"1:2", 0, "A2 "},
                 {"", 131, ""},
                 {"3:1 ", 5006, ""},
                 {"1:3 ", 5006, ""},
                 {"1 2", 5006, ""},
                 {"1:x", 5006, ""}};
    for (const auto& [selection, code, words] : cases) {
        for (const bool areOpen : {false, true}) {
            SCOPED_TRACE(selection + std::string(areOpen ? " open" : ""));
            std::istringstream a(pages("A", 2)), b(pages("B", 2));
            std::istream* const inputs[] = {&a, &b};
            std::ostringstream out;
            std::ostream* const outputs[] = {&out};
            PLEXO_MERGE::CPlexaMerge engine;
            if (!areOpen) {
                ASSERT_EQ(engine.InitInputFile(inputs, 2, outputs, 1), 0);
            }
            for (std::istream* const input : inputs) {
                if (areOpen) {
                    engine.AddInput(std::make_shared<PDF_Base::OpenedDocument>(
                        *input, PDF_Base::DocumentKey(), PDF_Base::OpenedFor::REWRITING));
                } else {
                    EXPECT_EQ(engine.SetSourcePassword(input, nullptr, 0), 1);
                }
            }
            engine.SetPageSelection(selection);
            EXPECT_EQ(areOpen ? engine.MergeSelectFile(out, {}) : engine.MergeSelectFile(), code);
            EXPECT_EQ(code == 0 ? wordsOf(out.str()) : out.str(), words);
        }
    }
}

TEST(MergeFiles, KeepsTheBookmarksThatAreWanted) {
    std::istringstream a(pages("A", 3));
    std::istringstream b(pages("B", 3));
    QmToolkit toolkit;
    toolkit.appendMergeFile(a, "", "1,3");
    toolkit.appendMergeFile(b, "", "");
    QmFileInfo settings;
    EXPECT_THAT(outlineOf(merged(toolkit, settings)),
                testing::AllOf(HasSubstr("A (-1):"), HasSubstr("B (-1): page 4 /Fit\n  B.1: page 4 /Fit\n")));
    settings.setRemoveInvalidOutlines(true);
    EXPECT_EQ(outlineOf(merged(toolkit, settings)), "B (-1): page 4 /Fit\n  B.1: page 4 /Fit\n");
    settings.setCanOutlines(false);
    EXPECT_EQ(outlineOf(merged(toolkit, settings)), "no /Outlines\n");
}

TEST(MergeFiles, HasTheSettings) {
    std::istringstream a(pages("A", 3));
    QmToolkit toolkit;
    toolkit.appendMergeFile(a, "", "");
    for (const bool optimized : {false, true}) {
        SCOPED_TRACE(optimized);
        QmFileInfo settings;
        settings.setWebOptimize(optimized);
        settings.setStringData(STRING_TITLE, "Joined");
        settings.setPageLayout(PAGE_LAYOUT_TWO_PAGE_LEFT);
        settings.setPageMode(PAGE_MODE_THUMBS);
        settings.setOpenFirstPage(optimized ? 1 : 2);
        settings.setOpenActionFirstPage(OPEN_ACTION_FIT_WIDTH);
        settings.setURIActionsURI("http://example.com/");
        settings.setPDFHeaderString("%mine\n");
        settings.setViewPreference(1);
        settings.setHaveUserPassword(true);
        settings.setUserPassword("u");
        settings.setHaveOwnerPassword(true);
        settings.setOwnerPassword("o");
        const std::string file = merged(toolkit, settings);
        EXPECT_TRUE(file.starts_with("%mine\n%PDF-1.5"));
        EXPECT_EQ(protectionOf(file, "u"), "R3 P-4 user");
        std::istringstream in(file);
        QmFileInfo found;
        toolkit.getFileInfo(in, "o", found);
        EXPECT_EQ(found.getMaxPageNumber(), 3);
        EXPECT_EQ(found.getWebOptimize(), optimized);
        EXPECT_EQ(found.getStringData(STRING_TITLE), "Joined");
        EXPECT_EQ(found.getPageLayout(), PAGE_LAYOUT_TWO_PAGE_LEFT);
        EXPECT_EQ(found.getPageMode(), PAGE_MODE_THUMBS);
        EXPECT_EQ(found.getOpenFirstPage(), settings.getOpenFirstPage());
        EXPECT_EQ(found.getOpenActionFirstPage(), OPEN_ACTION_FIT_WIDTH);
        EXPECT_EQ(found.getURIActionsURI(), "http://example.com/");
        EXPECT_EQ(found.getViewPreference(), 1);
    }
}

TEST(MergeFiles, RefusesAndStaysAsItWas) {
    const TemporaryFolder folder;
    std::istringstream a(pages("A", 10));
    std::istringstream locked(protectPdf(pages("B", 2), "u", "o"));
    std::istringstream rubbish("no document at all");
    const std::string output = folder.file("out.pdf");
    QmToolkit toolkit;
    EXPECT_EQ(codeOf([&] { toolkit.mergeFile(output, {}); }), 131);
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(1, "1"); }), 132);
    toolkit.appendMergeFile(a, "", "3-1");
    EXPECT_EQ(codeOf([&] { toolkit.mergeFile(output, {}); }), 131);
    toolkit.appendMergeFile(1, "1");

    for (const char* const selection :
         {"0-2", "2-11", "1,", ",", "1,,2", "1;3", "x", "-3", "1 2", "1-3;", "4294967297", "1-4294967297",
          "99999999999999999999", "1-99999999999999999999"}) {
        SCOPED_TRACE(selection);
        EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(a, "", selection); }), 132);
        EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(1, selection); }), 132);
    }
    std::string long10(10'000'000, '1');
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(1, long10); }), 132);
    for (std::size_t i = 0; i + 5 < long10.size(); i += 5) {
        long10.replace(i, 5, "1-10,");
    }
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(1, long10); }), 132);

    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(2, "1"); }), 132);
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(0, "1"); }), 132);
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(locked, "u", "1"); }), 3002);
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(locked, "x", "1"); }), 5002);
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(rubbish, "", "1"); }), 1000);
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(folder.file("none.pdf"), "", "1"); }), 1005);
    EXPECT_EQ(codeOf([&] { toolkit.mergeFile(folder.file("none/out.pdf"), {}); }), 1003);
    EXPECT_EQ(codeOf([&] { toolkit.mergeFile("/dev/full", {}); }), 1003);
    EXPECT_FALSE(std::filesystem::exists(output));
    EXPECT_EQ(wordsOf(merged(toolkit)), "A1 ");

    for (int i = 2; i < 500; ++i) {
        toolkit.appendMergeFile(1, "2");
    }
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(1, "1"); }), 130);
    EXPECT_EQ(codeOf([&] { toolkit.appendMergeFile(a, "", "1"); }), 130);
    toolkit.clearMergeFile();
    for (int i = 0; i < 500; ++i) {
        toolkit.appendMergeFile(a, "", "1");
    }
    EXPECT_EQ(countOf(wordsOf(merged(toolkit)), "A1 "), 500);
}

TEST(MergeFiles, TellsWhyAnInputCantBeRead) {
    std::stringstream a(pages("A", 3));
    QmToolkit toolkit;
    toolkit.appendMergeFile(a, "", "");
    a.str("");
    try {
        merged(toolkit);
        ADD_FAILURE();
    } catch (const QmToolException& error) {
        EXPECT_EQ(error.getErrorCode(), 1000);
        EXPECT_NE(error.getReason(), "");
    }
}

// Merging removes a signature. Its field is removed, too, because viewers may draw over an empty signature
// field. In their place, a stamp annotation shows the picture of the signature.
TEST(MergeFiles, EndsSignaturesButKeepsTheirPictures) {
    // This document has two signature fields, "Sig" and "Free". Only "Sig" is signed. The widget of "Sig" is
    // an object of its own, and has no /Parent.
    PdfBuilder nested = textPages("N", 1);
    nested.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[80 0 R]>>>>";
    nested.objects[80] = "<</T(Up)/Kids 86 0 R>>";
    nested.objects[86] = "[81 0 R 84 0 R]";
    nested.objects[81] = "<</T(Sig)/FT/Sig/Parent 80 0 R/V 83 0 R/Kids[82 0 R]>>";
    nested.objects[82] = "<</Type/Annot/Subtype/Widget/P 3 0 R/Rect[0 0 9 9]/F 5/AP<</N 85 0 R>>>>";
    nested.objects[83] =
        "<</Type/Sig/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.detached/ByteRange[0 1 2 3]/Contents<00>>>";
    nested.objects[84] = "<</T(Free)/FT/Sig/Subtype/Widget/Parent 80 0 R/P 3 0 R/Rect[0 9 9 19]>>";
    nested.objects[85] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "");
    nested.objects[3].insert(nested.objects[3].size() - 2, "/Annots[82 0 R 84 0 R]");

    const std::string signedFile = sign(pages("A", 2));
    std::istringstream a(signedFile);
    std::istringstream b(nested.build());
    QmToolkit toolkit;
    toolkit.appendMergeFile(a, "", "");
    toolkit.appendMergeFile(b, "", "");
    QmFileInfo settings;
    settings.setHaveUserPassword(true);
    settings.setUserPassword("u");
    const std::string file = merged(toolkit, settings);
    EXPECT_EQ(protectionOf(file, "u"), "R3 P-4 owner user");
    const std::string plainFile = merged(toolkit);
    EXPECT_THAT(plainFile, Not(HasSubstr("/ByteRange")));
    EXPECT_EQ(countOf(plainFile, "/FT /Sig"), 1);
    EXPECT_EQ(countOf(plainFile, "/T "), 2);
    const std::string picture = objectWith(plainFile, "/Subtype /Stamp");
    EXPECT_THAT(picture, testing::AllOf(HasSubstr("/AP"), HasSubstr("/F 68"), HasSubstr("/Rect [0 0 9 9 ]")));
    EXPECT_EQ(a.str(), signedFile);

    // The merged document can be signed anew.
    Signing how;
    how.field = "New";
    EXPECT_EQ(complaintsAbout(sign(plainFile, how), 1), "");
}

// One of the two forms centres its texts. In both forms, the widget has no /Parent.
TEST(MergeFiles, KeepsFieldsAsTheyLook) {
    PdfBuilder centred = textPages("A", 1);
    centred.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[80 0 R]/Q 1/DA(/F 9 Tf)>>>>";
    centred.objects[80] = "<</T(a)/FT/Tx/V(text)/Kids[81 0 R]>>";
    centred.objects[81] = "<</Type/Annot/Subtype/Widget/Rect[0 0 9 9]>>";
    centred.objects[3].insert(centred.objects[3].size() - 2, "/Annots[81 0 R]");
    PdfBuilder other = centred;
    other.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[80 0 R]/DA(/F 7 Tf)>>>>";
    std::istringstream a(centred.build()), b(other.build());
    QmToolkit toolkit;
    toolkit.appendMergeFile(a, "", "");
    toolkit.appendMergeFile(b, "", "");
    const std::string file = merged(toolkit);
    EXPECT_THAT(objectWith(file, "(a)"), testing::AllOf(HasSubstr("/Q 1"), HasSubstr("/F 9 Tf")));
    EXPECT_THAT(objectWith(file, "(a+"), testing::AllOf(Not(HasSubstr("/Q")), HasSubstr("/F 7 Tf")));
}

TEST(MergeFiles, TellsWhichFormsStopCalculating) {
    PdfBuilder form = textPages("A", 1);
    form.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[80 0 R]/CO[80 0 R]>>>>";
    form.objects[80] = "<</T(a)/FT/Tx/Type/Annot/Subtype/Widget/Rect[0 0 9 9]>>";
    form.objects[3].insert(form.objects[3].size() - 2, "/Annots[80 0 R]");
    std::istringstream a(form.build()), b(form.build());
    QmToolkit toolkit;
    toolkit.appendMergeFile(a, "", "");
    merged(toolkit);
    EXPECT_EQ(toolkit.getWarning(), "");
    toolkit.appendMergeFile(b, "", "");
    merged(toolkit);
    EXPECT_EQ(
        toolkit.getWarning(),
        "Input 2: The form no longer calculates, because some of its fields are left out, or another input "
        "has fields or scripts with the same names.");
}

// One form asks viewers to draw all fields anew. Viewers would then also draw the field of the other form,
// and show "1000" in place of "1,000.00".
TEST(MergeFiles, DrawsTheFieldsOfFormsThatAskForIt) {
    PdfBuilder asking = textPages("A", 1);
    asking.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[80 0 R]/NeedAppearances true/DA(/F 9 Tf)>>>>";
    asking.objects[80] = "<</T(a)/FT/Tx/V(text)/Type/Annot/Subtype/Widget/F 4/Rect[0 0 90 20]>>";
    asking.objects[3].insert(asking.objects[3].size() - 2, "/Annots[80 0 R]");
    PdfBuilder formatted = asking;
    formatted.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[80 0 R]/DA(/F 9 Tf)>>>>";
    formatted.objects[80] =
        "<</T(a)/FT/Tx/V(1000)/Type/Annot/Subtype/Widget/F 4/Rect[0 0 90 20]/AP<</N 81 0 R>>>>";
    formatted.objects[81] =
        streamObject("/Type/XObject/Subtype/Form/BBox[0 0 90 20]/Resources<</Font<</F 50 0 R>>>>",
                     "/Tx BMC BT /F 9 Tf 2 5 Td (1,000.00) Tj ET EMC");
    // Nobody knows whether this value is more than a thousand. So it is drawn as it is stored, unless the
    // request may stay, because all inputs with fields have it.
    PdfBuilder uncertain = asking;
    uncertain.objects[80].replace(
        uncertain.objects[80].find("(text)"), 6,
        "(1,234)/AA<</F<</S/JavaScript/JS(AFNumber_Format\\(2,0,0,0,\"\",true\\))>>>>");
    PdfBuilder unwritable = asking;  // with a letter that no font has
    unwritable.objects[80].replace(unwritable.objects[80].find("(text)"), 6, "<FEFF00610378>");
    PdfBuilder contract = asking;  // with a field only for a signature
    contract.objects[1] = formatted.objects[1];
    contract.objects[80] = "<</T(a)/FT/Sig/Type/Annot/Subtype/Widget/F 4/Rect[0 0 90 20]>>";
    const std::string stored =
        "Input 2: Some fields show their values as they are stored, perhaps in another format.";
    const struct {
        std::string first, second, shown, warning;
        bool isAsking = false;
    } cases[] = {
        {formatted.build(), asking.build(), "text", ""},
        {formatted.build(), uncertain.build(), "1,234", stored},
        {formatted.build(), unwritable.build(), "a",
         "Input 2: The field \"a\" couldn't be drawn, perhaps for lack of a font. Some programs show another "
         "value there, or none."},
        {asking.build(), uncertain.build(), "1,234", "", true},
        {contract.build(), uncertain.build(), "1,234", "", true},
        {textPages("A", 1).build(), uncertain.build(), "1,234", "", true}};
    for (const auto& [first, second, shown, warning, isAsking] : cases) {
        std::istringstream a(first), b(second);
        QmToolkit toolkit;
        toolkit.appendMergeFile(a, "", "");
        toolkit.appendMergeFile(b, "", "");
        for (int time = 0; time < 2; ++time) {
            const std::string file = merged(toolkit);
            EXPECT_THAT(shownBy(file),
                        testing::ElementsAre(HasSubstr(first == formatted.build() ? "1,000.00" : ""),
                                             HasSubstr(shown)));
            EXPECT_EQ(file.find("/NeedAppearances") != file.npos, isAsking);
            EXPECT_EQ(toolkit.getWarning(), warning);
        }
    }
}
