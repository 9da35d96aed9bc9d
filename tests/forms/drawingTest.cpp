// Forms that ask viewers to draw all their fields anew.

#include <gmock/gmock.h>

#include <array>
#include <cstdio>

#include "forms/fieldDrawing.h"
#include "openForm.h"
#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/object/entries.h"
#include "support/pdfBuilder.h"
#include "support/processorTime.h"
#include "support/qpdfCheck.h"
#include "support/shownPages.h"
#include "support/texts.h"

using namespace PDF_Acroform;
using namespace PDF_Base;

namespace {

// The name /A leads to object 20 of formWith, a font called NobodyHasThis-Bold, and 1 0 0 rg asks
// for red text. A field without a /DA of its own falls back to the form's default, which names the
// font /B with the size 12.
constexpr const char* arial = "/DA(/A 10 Tf 1 0 0 rg)";

// A page of 200 x 200 with this field, a widget in the middle of the page.
PdfBuilder formWith(const std::string& field) {
    // The builder's catalog and page, objects 1 and 3, are replaced below. Object 2 stays, because
    // both of them name it as the page tree.
    PdfBuilder pdf = PdfBuilder::withPages(1);
    // NeedAppearances is the request that asksForDrawing looks for in the tests. The default /DA
    // names a font /B that /DR doesn't list, so a field without its own /DA has to be drawn
    // although its font can't be looked up.
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</NeedAppearances true/Fields[10 0 R]/DA(/B 12 Tf 0 g)"
        "/DR<</Font<</A 20 0 R>>>>>>>>";
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[10 0 R]>>";
    // The given entries follow the defaults, so /Rect is left out when the field brings its own,
    // because a dictionary may hold each key once. A widget below object 11 gets no name, because
    // object 11 has one. In pictures, y counts from the top: the default box from 100 to 120 is
    // seen from 80 to 100.
    pdf.objects[10] = "<</Type/Annot/Subtype/Widget/F 4" +
                      std::string(field.find("/Parent 11") == field.npos ? "/T(field)" : "") +
                      std::string(field.find("/Rect") == field.npos ? "/Rect[20 100 180 120]" : "") + field +
                      ">>";
    // The six letters before the plus sign mark a subset of a font. No font file is embedded and
    // there is no descriptor, so whoever draws with it needs another font in its place.
    pdf.objects[20] = "<</Type/Font/Subtype/TrueType/BaseFont/ABCDEF+NobodyHasThis-Bold>>";
    return pdf;
}

// One RGB pixel written in hex, with the > that ends ASCIIHexDecode data. A matrix such as 160 0 0
// 20 0 0 cm stretches it over the entire default widget, so the color of one point tells whether
// the image was painted.
std::string greenDot() {
    return streamObject(
        "/Type/XObject/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceRGB/BitsPerComponent 8"
        "/Filter/ASCIIHexDecode",
        "00FF00>");
}

// The file with a red signature in the lower left corner.
std::string signedSeen(const std::string& file, bool incremental = true) {
    // Most tests go through here: they hand in a form that asks for drawing, add a visible
    // signature, and examine the signed file. Nothing here calls drawFields, so these tests check
    // that signing with a visible signature draws the other fields, too.
    const OpenForm form(file);
    CSigField& field = form.newField(u"Signature");
    beginSignature(field);
    // The background is set before the look is built. It appears as ff0000 at the point 50, 170 of
    // the picture, that is 30 points above the lower edge of the page.
    field.setBGcolor({COLOR_RGB, 1, 0, 0, 0});
    field.buildAppearance();
    return form.sign(field, incremental);
}

// The first place in the document where Poppler finds this word: left, top, right, bottom.
std::array<double, 4> placeOf(const std::string& file, const std::string& word) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    // With -bbox, pdftotext writes a tag for each word with its corners, measured in points from
    // the upper left corner of the page. The last argument, a dash, sends this to the standard
    // output.
    const std::string shown = runTool({"pdftotext", "-bbox", folder.file("in.pdf"), "-"}).output;
    // Four zeros are returned when the word isn't found. The expectation below doesn't end the
    // test, so the caller's own checks then run with these zeros.
    std::array<double, 4> place{};
    // The signs around the word make sure that it is a whole word: "A" isn't found within "Max
    // Arm", for example.
    const std::size_t at = shown.find(">" + word + "<");
    EXPECT_NE(at, std::string::npos) << word << " in " << shown;
    if (at != std::string::npos) {
        // The match lies behind the opening tag, so the search goes backwards from there to the
        // nearest "<word". The tag lists xMin, yMin, xMax and yMax, which is the order left, top,
        // right, bottom of the result.
        std::sscanf(shown.c_str() + shown.rfind("<word", at),
                    R"(<word xMin="%lf" yMin="%lf" xMax="%lf" yMax="%lf")", place.data(), &place[1],
                    &place[2], &place[3]);
    }
    return place;
}

}  // namespace

// Each case is signed in both ways of saving. After that the value must be readable on the page,
// the request to draw must be gone, and the signature must cover what was drawn.
TEST(Drawing, ShowsTheValuesOfFormsThatAskForIt) {
    // Object 30 is an old look with a green bar and the text "old". No expected text contains that
    // word, so a look that stayed unchanged would be noticed.
    const std::string stale = "/AP<</N 30 0 R>>";
    // Texts that begin with FEFF are UTF-16, those with EFBBBF are UTF-8, and blanks between hex
    // digits don't count. A language code between two 001B units isn't shown. Lists scroll until
    // the chosen row is seen: of the rows a to d, a field 20 points high with the value c shows
    // "cd", and one 42 points high with the value d shows "bcd".
    const struct {
        const char* what;
        std::string field, shown;
    } cases[] = {
        {"text", "/FT/Tx/V(Max Neumann)", "Max Neumann"},
        {"an old look", "/FT/Tx/V(Max Neumann)" + stale, "Max Neumann"},
        {"a barcode", "/FT/Tx/V(Max)/PMD<<>>/AP<</N 31 0 R>>", ""},
        {"no value any more", "/FT/Tx" + stale, ""},
        {"a font that nobody has", std::string("/FT/Tx/V(Max)") + arial, "Max"},
        {"other letters", "/FT/Tx/V<FEFF0141006F0064017A 5951 7D04>", "Łodź契約"},
        {"a text in UTF-8", "/FT/Tx/V<EFBBBF C581 C3B3 64C5BA>", "Łódź"},
        {"a text with its language", "/FT/Tx/V<FEFF 001B6465001B 00D6006C>", "Öl"},
        {"bytes that stand for nothing", "/FT/Tx/V<0B4D AD61 78 00>", "Max"},
        {"a text in a stream", "/FT/Tx/V 40 0 R", "From a stream"},
        {"the value of the field above", "/Parent 11 0 R", "Above"},
        {"the value of the field above, and the same again", "/Parent 11 0 R/V(Above)", "Above"},
        {"a choice below a field with an empty text", "/Parent 12 0 R/FT/Ch/Ff 131072/V[(Max)]/Opt[(Max)]",
         "Max"},
        {"the value of a field above that the widget doesn't name", "/Q 0", "Above"},
        {"paragraphs", "/FT/Tx/Ff 4096/V(One\\r\\n\\rTwo)/Rect[20 50 180 120]", "OneTwo"},
        {"one character a cell", "/FT/Tx/Ff 16777216/MaxLen 8/V(A 1)", "A1"},
        {"a wide blank in a cell", "/FT/Tx/Ff 16777216/MaxLen 8/V<FEFF3000>", ""},
        {"a password", "/FT/Tx/Ff 8192/V(secret)", "******"},
        {"an amount that is long for its field", "/FT/Tx/V(1234567.891)/Rect[20 100 30 120]", "1234567.891"},
        {"a choice", "/FT/Ch/Ff 131072/V(DE)/Opt[[(FR)(France)][(DE)(Germany)]]", "Germany"},
        {"own words in place of a choice", "/FT/Ch/Ff 393216/V(Mars)/Opt[[(FR)(France)]]", "Mars"},
        {"a list", "/FT/Ch/V[(b)(c)]/Opt[(a)(b)[(c)(see)]]/Rect[20 50 180 120]", "absee"},
        {"a list that is too long", "/FT/Ch/V(c)/Opt[(a)(b)(c)(d)]", "cd"},
        {"a list with room for all but the first row", "/FT/Ch/V(d)/Opt[(a)(b)(c)(d)]/Rect[20 78 180 120]",
         "bcd"},
        {"a list that names only its chosen rows", "/FT/Ch/V[(b)(c)]/Rect[20 50 180 120]", "bc"},
        {"the second of two choices with the same value",
         "/FT/Ch/Ff 131072/V(1)/I[1]/Opt[[(1)(Max)][(1)(Ann)]]", "Ann"},
        {"a choice that is only the number of a row",
         "/FT/Ch/Ff 131072/V null/I[1]/Opt[[(FR)(France)][(DE)(Germany)]]", "Germany"},
        {"a number", "/FT/Tx/V 12.5", "12.5"},
        {"a button to press", "/FT/Btn/Ff 65536/MK<</CA(Send)>>", "Send"},
    };
    for (const auto& [what, field, shown] : cases) {
        SCOPED_TRACE(what);
        PdfBuilder pdf = formWith(field);
        // Without a type of its own, the widget takes it from object 11, so the form's list of
        // fields has to start there. In the case with only /Q 0 the widget doesn't point back to
        // its parent, and the link can be found solely through /Kids of object 11.
        if (field.find("/FT") == field.npos) {
            pdf.objects[1].replace(pdf.objects[1].find("10 0 R"), 6, "11 0 R");
        }
        pdf.objects[11] = "<</T(above)/FT/Tx/V(Above)/DA(/A 9 Tf 0 g)/Kids[10 0 R]>>";
        // The green bar, 4 points wide, stands outside the part between /Tx BMC and EMC, and the
        // old text inside it. New text may replace only that part, which is why the check of the
        // bar below expects it to survive.
        pdf.objects[30] =
            streamObject("/Type/XObject/Subtype/Form/BBox[0 0 160 20]/Resources<<>>",
                         "q 0 1 0 rg 0 0 4 20 re f /Tx BMC BT 0 g /F 9 Tf 3 3 Td (old) Tj ET EMC Q");
        // This field has an empty text as its value, while its widget has the array [(Max)]. The
        // widget's own value has to win, and the empty one above must not count as a
        // contradiction.
        pdf.objects[12] = "<</T(above)/V()/Kids[10 0 R]>>";
        // A look of nothing but a bar, without any text. The barcode case uses it and expects an
        // empty text, so the value "Max" must not be written over it.
        pdf.objects[31] =
            streamObject("/Type/XObject/Subtype/Form/BBox[0 0 160 20]", "0 1 0 rg 0 0 4 20 re f");
        pdf.objects[40] = streamObject("", "From a stream");
        for (const bool incremental : {true, false}) {
            const std::string file = signedSeen(pdf.build(), incremental);
            // There is one string for each page, and the text of all fields on the page runs
            // together in it. The rows "a", "b" and "see" of a list come back as "absee", for
            // example.
            EXPECT_EQ(shownBy(file), std::vector{shown});
            const std::string page = picture(file, 1);
            EXPECT_EQ(colorAt(page, 50, 170), "ff0000");
            // The widget begins at 20 from the left and 80 from the top, so this point lies 1 to
            // the right and 2 below its corner, within the green bar of the objects 30 and 31.
            // Fields without an old look have no bar and stay white there.
            EXPECT_EQ(colorAt(page, 21, 82), field.find("/AP") == field.npos ? "ffffff" : "00ff00");
            EXPECT_FALSE(asksForDrawing(*OpenForm(file)->getDoc()));
            // "Whole file" matters here: the fields have to be drawn before the signature is made,
            // because bytes that came later would lie outside of what it covers.
            EXPECT_EQ(checkedSignatures(file), "Signature, whole file: valid");
            expectClean(file);
        }
    }
}

// Some viewers turn each piece of Arabic text around by itself, so words in several pieces would change
// places.
TEST(Drawing, WritesArabicWordsInOnePiece) {
    // The value holds plain letters in reading order, and the expected text has their joined
    // shapes. The first word, of four letters, becomes an initial, two medial and a final shape,
    // the second one an initial, a medial and a final. If the word were written in pieces, this
    // sequence would be torn apart.
    const std::string file = signedSeen(
        formWith("/FT/Tx/V<FEFF 0645062D0645062F 0020 0639064406CC 0020 00410042 002D 00310032>").build());
    EXPECT_FALSE(asksForDrawing(*OpenForm(file)->getDoc()));
    EXPECT_THAT(shownBy(file).at(0), testing::HasSubstr("\uFEE3\uFEA4\uFEE4\uFEAA \uFECB\uFEE0\uFBFD"));
    EXPECT_EQ(countOf(file, "/FontFile"), 1);  // "AB-12" and the blanks have no font of their own
}

// U+200C keeps letters apart that would be joined otherwise. The direction mark U+200F doesn't.
TEST(Drawing, JoinsArabicLettersAsTheirTextAsks) {
    // The same letter, 0647, stands on both sides of 200C. It takes its final shape FEEA before
    // the mark and its initial shape FEEB after it. Across 200F, 0633 and 0644 still join as FEB3
    // and FEDE. Neither mark turns up in the shown text.
    const std::string file =
        signedSeen(formWith("/FT/Tx/V<FEFF 062E062706460647 200C 06470627 0020 0633200F0644>").build());
    EXPECT_THAT(shownBy(file).at(0), testing::HasSubstr("\uFEA7\uFE8E\uFEE7\uFEEA\uFEEB\uFE8E \uFEB3\uFEDE"));
}

// A vowel point that stood beside its letter would be read with another one. In a comb, both share a cell.
TEST(Drawing, KeepsHebrewPointsAtTheirLetters) {
    // The value has four letters and three points, seven characters in all, but the comb has only
    // four cells. It fits only if a point doesn't use up a cell of its own.
    for (const char* field : {"/FT/Tx", "/FT/Tx/Ff 16777216/MaxLen 4"}) {
        const std::string file =
            signedSeen(formWith(field + std::string("/V<FEFF 05E905B805C1 05DC 05D505B9 05DD>")).build());
        EXPECT_THAT(shownBy(file).at(0), testing::AllOf(testing::HasSubstr("\u05E9\u05B8\u05C1"),
                                                        testing::HasSubstr("\u05D5\u05B9")))
            << field;
    }
}

// Numbers get the style and the currency that the field's script asks for, and keep the decimals that people
// typed. When viewers may show something else, the form stays as it is, and they still draw the value
// themselves.
TEST(Drawing, WritesNumbersAsTheFormDoesWhenThatIsCertain) {
    // The flag isCertain says that the drawn text can't differ from what viewers would write.
    // Where it is false, the request to draw must remain in the signed file.
    struct Case {
        const char *value, *script, *shown;
        bool isCertain = true;
    };
    // A backslash passes through two readers before the script sees it: four in this source are
    // two in the PDF string and one in JavaScript. For the formats, -1234.567 with 2 decimals in
    // style 2 would round to -1.234,57, but the three typed decimals stay: "-1.234,567 €".
    // Decimals that come from calculating don't count as typed, so 1999.9999999999998 without
    // decimals becomes "2.000".
    std::vector<Case> cases = {
        {"232324", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "232,324.00"},
        {"-1234.567", "AFNumber_Format(2, 2, 0, 0, \" \\\\u20ac\", false);", "-1.234,567 €"},
        {"-1999.6", "AFNumber_Format(0,4,\"ParensRed\",null,\"EUR \",true)", "(EUR 1'999.6)"},
        {"1234.56", "AFNumber_Format(0, 2, 0, 0, \" \\\\u20ac\", false);", "1.234,56 €"},
        {"1999.9999999999998", "AFNumber_Format(0, 2, 0, 0, \"\", true);", "2.000"},
        {".5", "AFNumber_Format(1,1,0,0,\"\",true)", "0.5"},
        {"0,125", "AFPercent_Format(1, 3)", "12,5%"},
        {"0.195", "AFPercent_Format(0, 0)", "19.5%"},
        {"19", "AFPercent_Format(0, 0)", "19", false},                     // perhaps 19 %
        {"4.2567", "AFNumber_Format(2, 2, 0, 0, \"\", true);", "4,2567"},  // a rate of exchange
        {"12", "AFNumber_Format(2, 0, 0, 0, \"\\\\xa3\", true);", "£12.00"},
        {"1234.2500000000001", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "1,234.25"},
        {"250.000", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "250.000"},  // perhaps a quarter of a million
        {"99,50", "AFNumber_Format(3, 0, 0, 0, \"\", true);", "99,50"},      // "99,500" would be more
        {"0,32789012", "AFNumber_Format(2, 0, 0, 0, \" \\\\u20ac\", false);", "0,32789012"},
        {"0,5", "AFPercent_Format(0, 0)", "0,5", false},  // perhaps half a percent
        {"12.0", "AFNumber_Format(0, 0, 0, 0, \"\", true);", "12"},
        {"5e-7", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "0.00"},
        {"19.990000", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "19.99"},
        {"2500", "AFNumber_Format(2, 0, 0, 0, \"\\\\u24\", true);", "2500"},  // no viewer can run this
        {"2500", "AFNumber_Format(2, 0, 0, 0, \"\\\\u{24}\", true);", "2500", false},
        {"2500", "write(\"C:\\\\\\\\user\")", "2500", false},
        {"2500", "/* C:\\\\user */ AFNumber_Format(2, 0, 0, 0, \"\", true); // amount", "2,500.00"},
        {"-0.00", "AFNumber_Format(2, 0, 2, 0, \"\", true);", "0.00"},
        {"12.255", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "12.255"},  // a half
        {"12,255", "AFNumber_Format(2, 2, 0, 0, \" \\\\u20ac\", false);", "12,255 €"},
        {"12.25499999999", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "12.255"},
        {"-12", "AFNumber_Format(2, 0, 1, 0, \"\", true);", "-12",
         false},  // in red, perhaps without its minus
        {"1,234", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "1,234",
         false},  // more than a thousand, or than one
        {"1.234", "AFNumber_Format(2, 2, 0, 0, \"\", true);", "1.234", false},
        {"12 pieces", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "12 pieces", false},
        {"12", "AFNumber_Format(2, 0, 0, 0, \"\", true); more();", "12", false},
        {"12", "AFNumber_Format(2, 0, 0, 0, currency, true);", "12", false},
        {"12", "event.value = 'AFNumber_Format(2,0,0,0,\"\",true)'", "12", false},
        {"5551234567", "AFSpecial_Format(2);", "(555) 123-4567"},
        {"12345", "AFSpecial_Format(2);", "12345", false},
        {"2026-12-29", "AFDate_FormatEx(\"dd.mm.yyyy\");", "2026-12-29"},
        {"", "AFNumber_Format(2, 0, 0, 0, \"\", true);", ""},
    };
    // The call to more() follows after a comment of 5,000 dashes and a line end. A check that read
    // only the beginning of the script would take it for the plain number format and write
    // "2,500.00", although the script goes on.
    const std::string longer =
        "AFNumber_Format(2, 0, 0, 0, \"\", true); //" + std::string(5000, '-') + "\\n more();";
    // The case keeps a bare pointer into the string above, so that string must stay unchanged and
    // outlive the loop.
    cases.push_back({"2500", longer.c_str(), "2500", false});
    for (const auto& [value, script, shown, isCertain] : cases) {
        // Parentheses end or nest a PDF string, so those of the script get a backslash:
        // AFPercent_Format(1, 3) is stored as AFPercent_Format\(1, 3\). Backslashes are copied as
        // they are, because the cases already hold the ones that the PDF string needs.
        std::string escaped;
        for (const char c : std::string(script)) {
            escaped += c == '(' || c == ')' ? std::string("\\") + c : std::string(1, c);
        }
        const std::string field =
            "/FT/Tx/V(" + std::string(value) + ")/AA<</F<</S/JavaScript/JS(" + escaped + ")>>>>";
        const std::string file = signedSeen(formWith(field).build());
        // In each uncertain case the expected text is the stored value itself, without any format.
        // In the others it is the formatted text, or the value as typed where the format would
        // change its meaning.
        EXPECT_EQ(shownBy(file), std::vector<std::string>{shown}) << script;
        EXPECT_EQ(asksForDrawing(*OpenForm(file)->getDoc()), !isCertain) << value << ' ' << script;
    }
}

// Who writes "99,50" or "250.000" would take "12,500" for 12.5.
TEST(Drawing, WritesNoThousandsCommaWherePeopleMayTakeItForADecimalOne) {
    // These scripts are raw strings that already carry the backslashes before their parentheses,
    // so unlike in the test above they go into the file without further escaping.
    const std::string amount = R"(AFNumber_Format\(0, 0, 0, 0, "$", true\);)";
    // Nearly all cases have the value 12500 and differ in the second field alone. Beside "99,50",
    // "250.000" or "1.234,56 EUR" the comma is dropped and "$12500" remains. Beside "1,234", a
    // phone number or "v1.250" it stays "$12,500". For the same reason 12 with three decimals
    // stays "12" and doesn't become "12.000".
    const struct {
        const char* value;
        std::string script;
        const char *other, *shown;
    } cases[] = {{"12500", amount, "/V(99,50)", "$1250099,50"},
                 {"12500", amount, "/V(250.000)", "$12500250.000"},
                 {"12500", amount, "/V(1.234,56 EUR)", "$125001.234,56 EUR"},
                 {"12", R"(AFNumber_Format\(3, 0, 0, 0, "", true\);)", "/V(99,50)", "1299,50"},
                 {"12500", amount, R"(/V(7)/AA<</F<</S/JavaScript/JS(write\("\\u7a"\))>>>>)", "$125007"},
                 {"12500", amount, "/V(CHF 99,50)", "$12500CHF 99,50"},
                 {"12500", amount, "/V(1,234)", "$12,5001,234"},
                 {"12500", amount, "/V(Ann, 217.555.0134)", "$12,500Ann, 217.555.0134"},
                 {"12500", amount, "/V(Ages 5,7)", "$12,500Ages 5,7"},
                 {"12500", amount, "/V(v1.250)", "$12,500v1.250"},
                 {"12500", amount, R"(/V(7)/AA<</F<</S/JavaScript/JS(write\("\\ua3"\))>>>>)", "$12,5007"},
                 {"12", amount, "/V(99,50)", "$1299,50"},
                 {"0.5", R"(AFPercent_Format\(0, 0\);)", "/V(99,50)", "50%99,50"}};
    for (const auto& [value, script, other, shown] : cases) {
        PdfBuilder pdf =
            formWith("/FT/Tx/V(" + std::string(value) + ")/AA<</F<</S/JavaScript/JS(" + script + ")>>>>");
        // The second widget is added to the page but not to /Fields, which still lists object 10
        // alone. Its content can influence the first field only if the page's annotations are read
        // as well.
        pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[10 0 R 11 0 R]>>";
        pdf.objects[11] =
            "<</Type/Annot/Subtype/Widget/F 4/T(other)/Rect[20 50 180 70]/FT/Tx" + std::string(other) + ">>";
        const std::string file = signedSeen(pdf.build());
        // Both fields are on one page, so their texts form one string, the upper field first:
        // "$12500" and "99,50" make "$1250099,50".
        EXPECT_EQ(shownBy(file), std::vector<std::string>{shown});
        EXPECT_FALSE(asksForDrawing(*OpenForm(file)->getDoc()));
    }
}

// A look stays when its text is the value in the format that the script gives it. Viewers write that in
// several ways. Other looks are drawn anew, but only when it is certain what viewers write: not with a script
// of the form's own.
TEST(Drawing, KeepsLooksThatShowTheValueInTheirOwnFormat) {
    // In these raw strings the backslash before each parenthesis belongs to the PDF string. The
    // script named own calls a function that the form doesn't define here, so its result can't be
    // worked out, and only the old look can tell what it writes.
    const std::string date = R"(AFDate_FormatEx\("mmm d, yyyy"\);)", special = R"(AFSpecial_Format\(2\);)",
                      own = R"(event.value = own\(event.value\);)",
                      hiding = R"(if \(event.value == 0\) event.value = "";)",
                      percentage = R"(event.value = event.value * 100 + " %";)",
                      time = R"(AFDate_FormatEx\("mmm d, yyyy h:MM tt"\);)",
                      seconds = R"(AFTime_FormatEx\("h:MM:ss tt"\);)",
                      dayFirst = R"(AFDate_FormatEx\("dd/mm/yyyy"\);)",
                      amount = R"(AFNumber_Format\(2, 2, 0, 0, "", true\);)",
                      whole = R"(AFNumber_Format\(0, 0, 1, 0, "$", true\);)",
                      weight = R"(AFNumber_Format\(3, 2, 0, 0, "", true\);)",
                      point = R"(AFNumber_Format\(1, 0, 0, 0, "", true\);)";
    // There are three outcomes. If the text of the look fits the value and script, it is shown. If
    // it doesn't fit but the format is known, the value is written anew and the case is still
    // certain. If it doesn't fit and the script is the form's own, the stored value is expected
    // and the request stays.
    const struct {
        // Values and looks encode the same sign differently. The value "\2405" is the byte 240 in
        // octal and then a 5, which PDF text strings read as "€5". The look writes "\2005",
        // because WinAnsiEncoding has the euro sign at 200 octal.
        std::string value, script;
        // The look is put directly before a Tj operator, so it must end with a string. The case
        // with /Span therefore shows "$ 12" by a Tj of its own and leaves an empty string for the
        // last one. Line ends, tabs and hex digits test how such strings are read.
        const char *look, *shown;
        // A half may be rounded either way: for 12.255, both 12,26 and 12,25 are accepted, but
        // 12,27 isn't. Where no half is involved there is one right result: 12.546 fits "12.55
        // kg", while "12.54 kg" leaves the form uncertain.
        bool isCertain = true;
    } cases[] = {
        {"3/1/2026", date, "(Mar 1, 2026)", "Mar 1, 2026"},
        {"3/1/2026", date, "(Mar 1, 20\\\n26)", "Mar 1, 2026"},  // an escaped line end stands for nothing
        {"4/1/2026", date, "(Mar 1, 2026)", "4/1/2026"},
        {"", date, "(Mar 1, 2026)", ""},
        {"1/2/2026", dayFirst, "(01/02/2026)", "01/02/2026"},
        {"1/2/2026", dayFirst, "(02/01/2026)", "1/2/2026"},
        {"1 Feb 2026", dayFirst, "(01/02/2026)", "01/02/2026"},
        {"2026-02-01", dayFirst, "(01/02/2026)", "01/02/2026"},
        {"2026-01-02", dayFirst, "(01/02/2026)", "2026-01-02"},
        {"1.2.26", dayFirst, "(01/02/2026)", "01/02/2026"},
        {"1.2.27", dayFirst, "(01/02/2026)", "1.2.27"},
        {"1/3/2026", date, "(Mar 1, 2026)", "1/3/2026"},
        {"3/1/2026", R"(AFDate_FormatEx\("dddd, mmmm d, yyyy"\);)", "(Sunday, March 1, 2026)",
         "Sunday, March 1, 2026"},
        {"3/1/2026 2:30 pm", time, "(Mar 1, 2026 2:30 am)", "3/1/2026 2:30 pm"},
        {"2026-03-01 14:30", time, "(Mar 1, 2026 2:30 pm)", "Mar 1, 2026 2:30 pm"},
        {"2:30:15 am", seconds, "(2:30:15 pm)", "2:30:15 am"},
        {"14:30:15", seconds, "(2:30:15 pm)", "2:30:15 pm"},
        {"14:30", R"(AFTime_Format\(1\);)", "(2:30 pm)", "2:30 pm"},
        {"5551234567", special, "(\\(555\\) 123-4567)", "(555) 123-4567"},
        {"5551234568", special, "(\\(555\\) 123-4567)", "(555) 123-4568"},
        {"12345 Bonn", special, "(12345 Berlin)", "12345 Bonn", false},
        {"+49/30 123", special, "(+4930-123)", "+4930-123"},
        {"max", own, "<4D 41\t5\r\n8>", "MAX"},
        {"Max", own, "(Max Neumann)", "Max", false},
        {"", own, "(hello)", "", false},
        {"", own, "()", ""},
        {"12", own, "($ 12)", "$ 12"},
        {"12", own, "/Span <</ActualText ($ 12)>> BDC ($ 12) Tj EMC ()", "$ 12"},
        {"1234.5", own, "(1.234,50 EUR)", "1.234,50 EUR"},
        {"\2405", own, "(\2005)", "€5"},
        {"12", own, "($ 12.5)", "12", false},
        {"01234", own, "(1234)", "01234", false},
        {"01234", own, "(0 12 34)", "0 12 34"},
        {"12.4", own, "($ 12)", "12.4", false},
        {"12.54", own, "(12.5 kg)", "12.54", false},
        {"12.546", own, "(12.55 kg)", "12.55 kg"},
        {"12.546", own, "(12.54 kg)", "12.546", false},
        {"-71.39999999999999", own, "(-71,40 EUR)", "-71,40 EUR"},
        {"1234567.5", own, "(Rs.12,34,567.50)", "Rs.12,34,567.50"},
        {"1234567", own, "(1.234,567 kg)", "1234567", false},
        {"1234", own, "(12.34 EUR)", "1234", false},
        {"1.234,50", own, "(EUR 1.234,50)", "EUR 1.234,50"},
        {"1.234,50", own, "(EUR 1.234,56)", "1.234,50", false},
        {"50", own, "($.50)", "50", false},
        {"99.9", R"(event.value += " \\u20ac inkl. 19 % MwSt.";)", "(99.90 \200 inkl. 19 % MwSt.)",
         "99.90 € inkl. 19 % MwSt."},
        {"10", own, "(10-20 EUR)", "10", false},
        {"8", own, "(8:30)", "8", false},
        {"01067", own, "(01067 Dresden)", "01067 Dresden"},
        {"0012", own, "(12)", "0012", false},
        {"0", hiding, "()", ""},
        {"0", hiding, "(-)", "-"},
        {"0", hiding, "(none)", "0", false},
        {"0", R"(event.value = \(event.value != 0\) ? own\(event.value\) : '\\u2013';)", "(\226)", "–"},
        {"0", R"(event.value = \(event.value == 0 ? "" : own\(event.value\)\);)", "()", ""},
        {"0", R"(var v = Number\(event.value\); if \(v == 0\) v = ""; event.value = v;)", "()", ""},
        {"0", "// Don't show zeros\nif \\(event.value == 0\\) event.value = '';", "()", ""},
        {"2500", R"(AFNumber_Format\(2, 0, 0, 0, "\\u24", true\);)", "($2,500.00)", "$2,500.00"},
        {"0", R"(if \(event.value < 0\) event.target.textColor = color.red;)", "()", "0", false},
        {"0", R"(var sign = event.value < 0 ? "-" : ""; event.value = sign + own\(event.value\);)", "()", "0",
         false},
        {"0", R"(if \(event.value <= 0\) event.value = "-" + own\(event.value\);)", "()", "0", false},
        {"0", R"(event.value = \(event.value < 0 ? "-" : ""\) + own\(event.value\);)", "()", "0", false},
        {"0", R"(event.value = own\(event.value\) + \(event.value < 0 ? "-" : ""\);)", "()", "0", false},
        {"0", R"(event.value = event.value == 0 ? "" : "EUR " + own\(event.value\);)", "()", ""},
        {"5", hiding, "()", "5", false},
        {"0", own, "()", "0", false},
        {"0", R"(if \(event.value\) event.value += " kg";)", "()", "0", false},
        {"0", amount, "()", "0,00"},
        {"0.19", percentage, "(19 %)", "19 %"},
        {"19", percentage, "(19 %)", "19", false},
        {"50", R"(if \(event.value <= 100\) event.value += " %";)", "(50 %)", "50 %"},
        {"0.5", R"(if \(event.value <= 100\) event.value += " %";)", "(50 %)", "0.5", false},
        {"12.5", R"(event.value = Math.round\(event.value * 100\) / 100 + " %";)", "(12.5 %)", "12.5 %"},
        {"12.54", amount, "(12,5)", "12,54"},
        {"12", own, "($ 112)", "12", false},
        {"12", own, "($ -12)", "12", false},
        {"12", own, "(12,00-)", "12", false},
        {"12", own, "(12,00 EUR-)", "12", false},
        {"1250000", R"(AFNumber_Format\(2, 0, 0, 0, "US-$ ", true\);)", "(-US-$ 1,250,000.00)",
         "US-$ 1,250,000.00"},
        {"1250", R"(AFNumber_Format\(2, 0, 2, 0, "Dollar ", true\);)", "(\\(Dollar 1,250.00\\))",
         "Dollar 1,250.00"},
        {"-12", own, "(12,00- EUR)", "12,00- EUR"},
        {"12", own, "(\226 12)", "12", false},
        {"12", own, "(12,-)", "12,-"},
        {"-12", own, "(US-$ 12)", "-12", false},
        {"-12", own, "(-$ 12)", "-$ 12"},
        {"-12", own, "(EUR-12)", "EUR-12"},
        {"-12.5", own, "(CHF -12.50)", "CHF -12.50"},
        {"-12", own, "(\\(US\\) $ 12)", "-12", false},
        {"12", own, "()", "12", false},
        {"12.255", amount, "(12,26)", "12,26"},
        {"12.255", amount, "(12,25)", "12,25"},
        {"12.255", amount, "(12,27)", "12.255", false},
        {"12.4", amount, "(12)", "12,40"},
        {"12 pieces", amount, "(12,00)", "12 pieces", false},
        {"1234567.891", amount, "(1.234.567,89)", "1.234.567,89"},
        {"5.7e-14", amount, "(0,00)", "0,00"},
        {"0.5", R"(AFNumber_Format\(2, 4, 0, 0, "CHF ", true\);)", "(CHF 0,50)", "CHF 0,50"},
        {"12.5", amount, "(                                             12,50)", "12,50"},
        {"1234.5", whole, "($1234)", "$1234"},
        {"1234.5", whole, "($1235)", "$1235"},
        {"1234.5", whole, "($1236)", "$1,234.5"},
        {"-1234.5", whole, "($1234)", "-1234.5", false},
        {"1000", weight, "(1,000)", "1.000,000"},  // the look shows one kilogram, not a thousand
        {"0.006", amount, "(6,00)", "0,006"},
        {"12.346", point, "(12,346.0)", "12.346"},
        {"1", point, "(10)", "1.0"},
        {"1250", whole, "($12.50)", "$1,250"},
        {"12", whole, "($.12)", "$12"},
        {"-0.004", amount, "(0.00)", "0.00"},
        {"-1234.5", R"(AFNumber_Format\(2, 0, 2, 0, " \\u20ac", false\);)", "(\\(1234,50 \200\\))",
         "(1234,50 €)"},
    };
    for (const auto& [value, script, look, shown, isCertain] : cases) {
        PdfBuilder pdf =
            formWith("/FT/Tx/V(" + value + ")/AP<</N 30 0 R>>/AA<</F<</S/JavaScript/JS(" + script + ")>>>>");
        // The text stands between /Tx BMC and EMC, where form fields keep their variable text. The
        // font has WinAnsiEncoding, so the bytes of the look can be turned into characters and
        // compared with the value.
        pdf.objects[30] =
            streamObject("/Type/XObject/Subtype/Form/BBox[0 0 160 20]/Resources<</Font<</F 31 0 R>>>>",
                         "/Tx BMC BT 0 g /F 9 Tf 3 3 Td " + std::string(look) + " Tj ET EMC");
        pdf.objects[31] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>";
        const std::string file = signedSeen(pdf.build());
        EXPECT_EQ(shownBy(file), std::vector<std::string>{shown}) << value << " " << look;
        // An empty look is accepted for 0 when the script itself empties such values, as the one
        // named hiding does. The same look with the value 5, or with a script that doesn't do this
        // visibly, leaves the request in place.
        EXPECT_EQ(asksForDrawing(*OpenForm(file)->getDoc()), !isCertain) << value << " " << look;
    }
}

// Some viewers show no text when its font is missing in the resources of the look. No viewer shows a look
// that has no size, or a text without one.
TEST(Drawing, ReplacesLooksThatLackTheirFontOrSize) {
    // The color tells which look is there: green is the background of the old one, white means
    // that the field was drawn anew. The text can't tell this, because it has to be "Max" either
    // way.
    const struct {
        const char *font, *size, *color, *textStyle = "/F 9 Tf";
    } cases[] = {{"/F 31 0 R", "160 20", "00ff00"},
                 {"", "160 20", "ffffff"},
                 {"/F 31 0 R", "0 0", "ffffff"},
                 {"/F 31 0 R", "-160 20", "ffffff"},
                 {"/F 31 0 R", "15 20", "ffffff"},  // too narrow for the capital letter
                 {"/F 31 0 R", "20 20", "ffffff"},  // wide enough, but not for the margins, too
                 {"/F 31 0 R", "160 20", "ffffff", "/F 0 Tf"},
                 {"/F 31 0 R", "160 20", "ffffff", ""}};
    for (const auto& [font, size, color, textStyle] : cases) {
        PdfBuilder pdf = formWith("/FT/Tx/V(Max)/AP<</N 30 0 R>>");
        // The green area is 160 by 20 whatever the box says, and the default widget has this size,
        // too. The text style can be empty or have the size 0, so that the look names the string
        // but gives it no usable size.
        pdf.objects[30] =
            streamObject("/Type/XObject/Subtype/Form/BBox[0 0 " + std::string(size) + "]/Resources<</Font<<" +
                             font + ">>>>",
                         "0 1 0 rg 0 0 160 20 re f BT 0 g " + std::string(textStyle) + " 3 3 Td (Max) Tj ET");
        pdf.objects[31] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>";
        const std::string file = signedSeen(pdf.build());
        EXPECT_EQ(shownBy(file), std::vector<std::string>{"Max"});
        // This point lies at 150 of the 160 points of the widget's width and halfway up, far to
        // the right of the short text, so it shows the background.
        EXPECT_EQ(colorAt(picture(file, 1), 170, 90), color);
    }
}

// A look in a font of many characters is drawn anew, because letters may be missing there. When it shows the
// number in the format of the script, its text stays.
TEST(Drawing, KeepsTheTextOfLooksInLargeFonts) {
    // Nothing defines this function, so the text of the old look is the one source for what the
    // form would write. Compared with it are the value -71.4 and the look "-71,40 €", for example.
    const std::string own = "event.value = own(event.value)";
    const struct {
        std::string value, script, look;
        const char* shown;
        bool isCertain = true;
        // The blanks are added to the font's list of characters. With 1 << 20 of them, more than a
        // million bytes, the same look and value as in the case above become uncertain.
        std::size_t blanks = 0;  // in the list of characters
    } cases[] = {{"-71.4", own, "-71,40 \x80", "-71,40 €"},
                 {"-71.4", own, "-71,40 \x80", "-71.4", false, 1 << 20},  // such a long list isn't read
                 {"102.255", "AFNumber_Format(2, 2, 0, 0, \"\", true);", "102,26", "102,26"},
                 {"102.25", "AFNumber_Format(0, 2, 0, 0, \"\", true);", "102", "102,25"},
                 {"1234", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "1234", "1234.00"},
                 {"99,50", "AFNumber_Format(2, 0, 0, 0, \"\", true);", "99,50", "99,50"},
                 {"47.6045", "AFNumber_Format(2, 2, 0, 0, \"\", true);", "47,60", "47,60"},  // calculated
                 {"12", own, "12\x90\x91", "12kg"},
                 {"12", own, "13 \x80", "12", false},
                 {"12", own, "12 \xA0", "12", false},  // a Hebrew letter
                 {"12", own, "12 \xB0", "12", false},  // a code that the font doesn't explain
                 {"Max", "", "Max", "Max"}};
    for (const auto& [value, script, look, shown, isCertain, blanks] : cases) {
        PdfBuilder pdf =
            formWith("/FT/Tx/V(" + value + ")/AP<</N 30 0 R>>/AA<</F<</S/JavaScript/JS 33 0 R>>>>");
        // The font uses Identity-H, so every character of the look takes two bytes: "7" becomes 00
        // 37. The zero byte is built by count, because a literal "\0" would end at once and add
        // nothing. No look here has a parenthesis or backslash, so the codes need no escaping.
        std::string codes;
        for (const char c : look) {
            codes += std::string(1, '\0') + c;
        }
        pdf.objects[30] =
            streamObject("/Type/XObject/Subtype/Form/BBox[0 0 160 20]/Resources<</Font<</F 31 0 R>>>>",
                         "0 1 0 rg 0 0 160 20 re f /Tx BMC BT 0 g /F 9 Tf 3 3 Td (" + codes + ") Tj ET EMC");
        pdf.objects[31] = "<</Type/Font/Subtype/Type0/BaseFont/Arial/Encoding/Identity-H/ToUnicode 32 0 R>>";
        // The codes 20 to 7E stand for themselves, 80 for the euro sign, A0 for a Hebrew letter,
        // and 90 and 91 for "k" and "g". So "12" with the codes 90 and 91 reads as "12kg". The
        // code B0 isn't listed, and a look that uses it can't be read completely.
        pdf.objects[32] = streamObject("",
                                       "1 begincodespacerange <0000> <FFFF> endcodespacerange "
                                       "1 beginbfrange <0020> <007E> <0020> endbfrange 2 beginbfchar <0080> "
                                       "<20AC> <00A0> <05E9> endbfchar "
                                       "1 beginbfrange <0090> <0091> [<006B> <0067>] endbfrange" +
                                           std::string(blanks, ' '));
        // The script is a stream here, not a string, so its parentheses need no backslashes. In
        // the last case it is empty, and the plain value "Max" is expected.
        pdf.objects[33] = streamObject("", script);
        const std::string file = signedSeen(pdf.build());
        EXPECT_EQ(asksForDrawing(*OpenForm(file)->getDoc()), !isCertain) << look;
        // When the request stays, the viewer decides on the text, so it is compared only for the
        // cases that are certain.
        if (isCertain) {
            EXPECT_EQ(shownBy(file), std::vector<std::string>{shown}) << look;
        }
    }
}

// Some programs write the bytes of windows-1252 into a look, though its font has other characters there.
TEST(Drawing, ReplacesLooksWhoseFontHasOtherCharacters) {
    // The same bytes serve as value and as look, and the question is whether the font gives them
    // the same meaning. Octal 374 is 252, "ü" in the value. WinAnsiEncoding or a difference
    // 252/udieresis agrees, MacRomanEncoding has another character there. With the euro sign at
    // octal 240 it is the reverse: WinAnsiEncoding has it elsewhere, and only the difference
    // 160/Euro keeps the look.
    const struct {
        const char *font, *value;
        bool stays = false;
    } cases[] = {
        {"/Type1/Encoding/WinAnsiEncoding", "M\374ller", true},
        {"/Type1/Encoding<</Differences[252/udieresis]>>", "M\374ller", true},
        {"/Type1/Encoding<</Differences[24/breve 160/Euro]>>", "\2405", true},
        {"/Type1/Encoding/WinAnsiEncoding/FirstChar -9223372036854775808/Widths[500 500]", "Max", true},
        {"/Type1/Encoding/WinAnsiEncoding", "\2405"},
        {"/Type1", "Max", true},
        {"/Type1", "M\374ller"},
        {"/Type1/Encoding/MacRomanEncoding", "M\374ller"},
        {"/Type0/Encoding/Identity-H/DescendantFonts[32 0 R]", "Max "}};
    for (const auto& [font, value, stays] : cases) {
        PdfBuilder pdf = formWith("/FT/Tx/V(" + std::string(value) + ")/AP<</N 30 0 R>>");
        // The entire widget is painted green first, so a look that stays is recognized by its
        // background. In the case with Type0, the four bytes of "Max " are read as two characters
        // of two bytes each, which is why that value ends with a blank.
        pdf.objects[30] =
            streamObject("/Type/XObject/Subtype/Form/BBox[0 0 160 20]/Resources<</Font<</F 31 0 R>>>>",
                         "0 1 0 rg 0 0 160 20 re f BT 0 g /F 9 Tf 3 3 Td (" + std::string(value) + ") Tj ET");
        // The subtype comes first in each case and the rest of the font's entries follow it. One
        // case sets FirstChar to the smallest 64-bit number, so that a plain subtraction of it
        // from a character code would overflow. Such a font must not prevent the look from
        // staying.
        pdf.objects[31] = "<</Type/Font/BaseFont/Helvetica/Subtype" + std::string(font) + ">>";
        pdf.objects[32] =
            "<</Type/Font/Subtype/CIDFontType2/BaseFont/Helvetica"
            "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>>>";
        EXPECT_EQ(colorAt(picture(signedSeen(pdf.build()), 1), 170, 90), stays ? "00ff00" : "ffffff")
            << font << ' ' << value;
    }
}

// A look of this length isn't read.
TEST(Drawing, ReplacesLongLooksOfFieldsWithoutValue) {
    // Each pair "20" is one blank after decoding, so the look grows by 70,000 bytes that paint
    // nothing.
    std::string blanks;
    for (int i = 0; i < 70'000; ++i) {
        blanks += "20";
    }
    PdfBuilder pdf = formWith("/FT/Tx/AP<</N 30 0 R>>");
    pdf.objects[30] = streamObject(
        "/Type/XObject/Subtype/Form/BBox[0 0 160 20]/Filter/ASCIIHexDecode/Resources<</Font<</F 31 0 R>>>>",
        "4254202F462039205466203320332054642028 6F6C64 2920546A204554" + blanks + ">");
    pdf.objects[31] = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>";
    // The field has no value, so nothing may be shown. If a look that is too long to read were
    // simply kept, its old text would still appear here.
    EXPECT_EQ(shownBy(signedSeen(pdf.build())), std::vector<std::string>{""});
}

// A picture may stand for the value, such as a barcode. Nobody can tell, so the form stays as it is. A
// picture that the look only could paint doesn't count.
TEST(Drawing, LeavesFormsWithPicturesThatMayStandForAValue) {
    for (const bool isPainted : {true, false}) {
        PdfBuilder pdf = formWith("/FT/Tx/V(4711)/AP<</N 30 0 R>>");
        // Both looks list the image in their resources, but only one has the operator Do that
        // paints it. So it isn't enough to search the resources: the content of the look decides.
        pdf.objects[30] =
            streamObject("/Type/XObject/Subtype/Form/BBox[0 0 160 20]/Resources<</XObject<</X 31 0 R>>>>",
                         std::string("q 160 0 0 20 0 0 cm ") + (isPainted ? "/X Do" : "") + " Q");
        pdf.objects[31] = greenDot();
        const std::string file = signedSeen(pdf.build());
        EXPECT_EQ(shownBy(file), std::vector<std::string>{"4711"});
        // With the painted image, the request stays, and the viewer writes "4711" by itself.
        // Without it, the value is drawn at signing and the request goes. The text is the same in
        // both cases, so this line is the one that tells them apart.
        EXPECT_EQ(asksForDrawing(*OpenForm(file)->getDoc()), isPainted);
    }
}

// The look has a font that its resources lack, so that some viewers don't show its caption.
TEST(Drawing, KeepsThePicturesOfPushButtons) {
    PdfBuilder pdf = formWith("/FT/Btn/Ff 65536/MK<</CA(Go)>>/AP<</N 30 0 R>>");
    // The resources list the image but no font /Helv, which the caption uses. A text field with
    // such a look would be drawn anew, but here that would lose the image that covers the button.
    pdf.objects[30] =
        streamObject("/Type/XObject/Subtype/Form/BBox[0 0 160 20]/Resources<</XObject<</X 31 0 R>>>>",
                     "q 160 0 0 20 0 0 cm /X Do Q BT /Helv 9 Tf (Go) Tj ET");
    pdf.objects[31] = greenDot();
    EXPECT_EQ(colorAt(picture(signedSeen(pdf.build()), 1), 170, 90), "00ff00");
}

// In a font like Wingdings, this letter is a tick.
TEST(Drawing, LeavesFormsWhoseFontsHaveSignsForLetters) {
    for (const std::string encoding : {"", "/Encoding/WinAnsiEncoding"}) {
        PdfBuilder pdf = formWith("/FT/Tx/V(\374)/DA(/A 10 Tf 0 g)");
        // Flags 4 marks a font with signs of its own. Without an encoding, the code 374 can't be
        // taken for "ü", and the form is left to the viewers. WinAnsiEncoding settles what the
        // code means, so the field can be drawn.
        pdf.objects[20] =
            "<</Type/Font/Subtype/TrueType/BaseFont/NobodyHasThis/FontDescriptor 21 0 R" + encoding + ">>";
        pdf.objects[21] = "<</Type/FontDescriptor/FontName/NobodyHasThis/Flags 4>>";
        EXPECT_EQ(asksForDrawing(*OpenForm(signedSeen(pdf.build()))->getDoc()), encoding.empty());
    }
}

// The widget has actions of its own, and the field above it has the script.
TEST(Drawing, FindsTheScriptOfTheFieldAbove) {
    // The widget has /AA with an action for the focus, but none for the format. A search that
    // stopped at the first /AA it met would miss the script and show "1234.5". The type and the
    // value come from object 11, too.
    PdfBuilder pdf = formWith("/Parent 11 0 R/AA<</Fo<</S/JavaScript/JS(more\\(\\))>>>>");
    pdf.objects[11] =
        "<</T(above)/FT/Tx/V(1234.5)/Kids[10 0 R]"
        "/AA<</F<</S/JavaScript/JS(AFNumber_Format\\(2, 0, 0, 0, \"\", true\\);)>>>>>>";
    EXPECT_EQ(shownBy(signedSeen(pdf.build())), std::vector<std::string>{"1,234.50"});
}

// Once the fields are drawn, the form no longer asks viewers to draw them. So a button needs a look that
// every viewer can show, and the name of its state.
TEST(Drawing, KeepsButtonsMarked) {
    // The caption n is a filled square in ZapfDingbats and the text color is blue, so a new mark
    // turns the middle of the button blue. The background is green, which is seen when a new look
    // has no mark. The font name /Z isn't in the form's resources.
    const std::string frame = "/Rect[20 100 40 120]/DA(/Z 0 Tf 0 0 1 rg)/MK<</BG[0 1 0]/CA(n)>>",
                      option = "/FT/Btn/Ff 32768/V/On/AP<</N<</On 30 0 R>>>>" + frame;
    // The expected colors stand for outcomes: blue is a new mark, green a new look without one,
    // and red the old look of object 30. White means that nothing was painted at this point, as in
    // a hidden button or a look that was emptied.
    const struct {
        const char* what;
        // These entries go to the second widget, object 11, which has the same field name. They
        // can give it a value or make it the chosen option. When they are left out, it is set to
        // /Off.
        std::string field, color, other = {};
        bool isCertain = true;
    } cases[] = {
        {"chosen", "/FT/Btn/V/On" + frame, "0000ff"},
        {"not chosen", "/FT/Btn/V/Off" + frame, "00ff00"},
        {"a state without its look", "/FT/Btn/V/On/AS/On/AP<</N<</On<<>>>>>>" + frame, "0000ff"},
        {"another radio button is chosen", "/FT/Btn/Ff 32768/V/Other/AS/Off" + frame, "00ff00"},
        {"a look that stays", "/FT/Btn/V/On/AS/On/AP<</N<</On 30 0 R>>>>" + frame, "ff0000"},
        {"a state with an empty name", "/FT/Btn/Ff 32768/V/ /AS/ /AP<</N<</Off 33 0 R/ 30 0 R>>>>" + frame,
         "ff0000"},
        {"looks in an object of their own", "/FT/Btn/V/On/AS/On/AP<</N 34 0 R>>" + frame, "ff0000"},
        {"a look without its font", "/FT/Btn/V/On/AS/On/AP<</N<</On 31 0 R/Off 30 0 R>>>>" + frame, "0000ff"},
        {"a mark in the encoding of letters", "/FT/Btn/V/On/AS/On/AP<</N<</On 35 0 R>>>>" + frame, "0000ff"},
        {"the same mark for both states",
         "/FT/Btn/V/Off/AS/Off/Rect[20 100 40 120]/AP<</N<</On 36 0 R/Off 36 0 R>>>>", "ffffff"},
        {"a cross for the empty state",
         "/FT/Btn/V/Off/AS/Off/Rect[20 100 40 120]/AP<</N<</On 30 0 R/Off 37 0 R>>>>", "ffffff"},
        {"an empty state that shows its number on a scale",
         "/FT/Btn/V/Off/AS/Off/Rect[20 100 40 120]/AP<</N<</On 30 0 R/Off 38 0 R>>>>", "ff0000"},
        {"the same frame for both states", "/FT/Btn/V/On/AS/On/AP<</N<</On 30 0 R/Off 30 0 R>>>>" + frame,
         "0000ff"},
        {"the same frame for both states, not chosen",
         "/FT/Btn/V/Off/AS/Off/AP<</N<</On 30 0 R/Off 30 0 R>>>>" + frame, "ff0000"},
        {"a look without a size", "/FT/Btn/V/On/AS/On/AP<</N<</On 32 0 R>>>>" + frame, "0000ff"},
        {"a look that paints nothing", "/FT/Btn/V/On/AS/On/AP<</N<</On 33 0 R>>>>" + frame, "0000ff"},
        {"only the value names the state", option, "ff0000"},
        {"only the value of the other option names its state", option, "ff0000", "/V/On"},
        {"the value is a state of the other option",
         "/FT/Btn/V/Yes/AP<</N<</On 30 0 R/Off 33 0 R>>>>" + frame, "ffffff", "/AS/Yes"},
        {"the other option is chosen, too", option, "", "/AS/Yes", false},
        {"a state that has no look", "/FT/Btn/V/Yes/AS/Yes/AP<</N<</On 30 0 R>>>>" + frame, "", "", false},
        {"only the value names the state, and the empty state has a look",
         "/FT/Btn/V/On/AP<</N<</On 30 0 R/Off 33 0 R>>>>" + frame, "", "", false},
        {"a look whose corners come in another order",
         "/FT/Btn/V/Off/AS/Off/Rect[20 100 40 120]/AP<</N<</On 33 0 R/Off 39 0 R>>>>", "ff0000"},
        {"an empty state that has no look", "/FT/Btn/V/ /AS/ /AP<</N<</On 30 0 R>>>>" + frame, "", "", false},
        {"one of several options, nobody knows which", "/FT/Btn/Ff 32768/V/On" + frame, "", "", false},
        {"two options without looks are chosen", "/FT/Btn/V/On/AS/On" + frame, "", "/AS/Yes", false},
        {"one look for all states, which lacks its font", "/FT/Btn/V/On/AS/On/AP<</N 31 0 R>>" + frame, "",
         "", false},
        {"one of several options, but nobody sees it", "/FT/Btn/Ff 32768/V/On/F 2" + frame, "ffffff"},
    };
    for (const auto& [what, field, color, other, isCertain] : cases) {
        PdfBuilder pdf = formWith(field);
        pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[10 0 R 11 0 R]>>";
        // The second widget lies to the right of the first one, from 60 to 80, so it doesn't
        // disturb the color that is checked. Its only look is for the state /Yes. It shares the
        // name of the first widget, so both count as options of one field.
        pdf.objects[11] = "<</Subtype/Widget/T(field)/FT/Btn/Rect[60 100 80 120]/AP<</N<</Yes 30 0 R>>>>" +
                          other + (other.empty() ? "/AS/Off" : "") + ">>";
        const std::string form = "/Type/XObject/Subtype/Form", red = "1 0 0 rg 0 0 20 20 re f";
        pdf.objects[30] = streamObject(form + "/BBox[0 0 20 20]", red);
        // The mark uses the font /ZaDb, but the look has no resources at all, so some viewers
        // would show no mark.
        pdf.objects[31] = streamObject(form + "/BBox[0 0 20 20]", "BT /ZaDb 9 Tf (4) Tj ET");
        // This look paints the same red area but has no /BBox, so it has no size.
        pdf.objects[32] = streamObject(form, red);
        pdf.objects[33] = streamObject(form + "/BBox[0 0 20 20]", "q Q");
        pdf.objects[34] = "<</On 30 0 R>>";
        // With WinAnsiEncoding the code of "4" means the digit, not the tick that ZapfDingbats has
        // there by itself. Viewers may disagree about this look, so it has to be replaced.
        pdf.objects[35] =
            streamObject(form +
                             "/BBox[0 0 20 20]/Resources<</Font<</ZaDb<</Type/Font/Subtype/Type1"
                             "/BaseFont/ZapfDingbats/Encoding/WinAnsiEncoding>>>>>>",
                         "BT /ZaDb 9 Tf (4) Tj ET");
        // This look is nothing but a mark, without a frame. As the look for /Off it would make an
        // unchosen button seem chosen.
        pdf.objects[36] = streamObject(form +
                                           "/BBox[0 0 20 20]/Resources<</Font<</F<</Type/Font/Subtype/Type1"
                                           "/BaseFont/ZapfDingbats>>>>>>",
                                       "BT /F 20 Tf 2 2 Td (n) Tj ET");
        // The same look with another sign: "8" is a cross in ZapfDingbats. It counts as a mark,
        // too, although it differs from the mark for /On.
        pdf.objects[37] = pdf.objects[36];
        pdf.objects[37].replace(pdf.objects[37].find("(n)"), 3, "(8)");
        // The "8" again, but in Helvetica, where it is a plain digit beside a red area. It mustn't
        // be mistaken for a cross, so this look for /Off stays.
        pdf.objects[38] = streamObject(
            form + "/BBox[0 0 20 20]/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>",
            red + " 0 g BT /F 5 Tf 2 2 Td (8) Tj ET");
        // The corners of the box are given as upper left and lower right. PDF allows any two
        // opposite corners, so the look has a proper size of 20 by 20 and stays.
        pdf.objects[39] = streamObject(form + "/BBox[0 20 20 0]", red);
        const std::string file = signedSeen(pdf.build());
        EXPECT_EQ(asksForDrawing(*OpenForm(file)->getDoc()), !isCertain) << what;
        // The uncertain cases have no expected color, because there it is left to the viewer how
        // the button looks.
        if (isCertain) {
            EXPECT_EQ(colorAt(picture(file, 1), 30, 90), color) << what;
        }
        expectClean(file);
    }
}

// In a merged document, uncertain values have to be drawn, too. Nobody knows which of these options is
// chosen, so none is marked.
TEST(Drawing, MarksNoOptionWhenNobodyKnowsWhich) {
    // In the test above, signing leaves a radio button like this one alone, as the case "one of
    // several options, nobody knows which". Here drawFields is called directly with DRAWN, so that
    // it has to decide.
    PdfBuilder pdf = formWith("/FT/Btn/Ff 32768/V/On/MK<</BG[1]>>");
    const OpenForm form(pdf.build());
    EXPECT_TRUE(drawFields(*form->getDoc(), UncertainForm::DRAWN).hasStoredValues);
    EXPECT_FALSE(asksForDrawing(*form->getDoc()));
    auto* const acroForm = entry<PDFDictionary>(form->getDoc()->getCatalog(), "/AcroForm", form->getDoc());
    auto* const fields = entry<PDFObjectArray>(acroForm, "/Fields", form->getDoc());
    // The widget had no /AS before, so this state was written by drawFields. /Off is the state in
    // which no option is marked.
    EXPECT_EQ(nameOf(followed<PDFDictionary>(fields->elements[0].get(), form->getDoc()), "/AS"), "/Off");
}

// When a letter has no font, viewers have to draw the text or list themselves. Values that are too large
// together leave the looks that are there. The request to draw all fields always goes, because it would
// change those of other documents, too.
TEST(Drawing, LeavesWhatNobodyCanDraw) {
    // The change tells what becomes of the old look: "gone" means that the widget has no /N any
    // more, "none" that the old one is still there. U+0378 isn't assigned to a character, so no
    // font can be expected to have it. The third text has 5,000,000 letters.
    const struct {
        std::string field;
        const char16_t* change;
    } cases[] = {{"/FT/Tx/V<FEFF00610378>", u"gone"},
                 {"/FT/Ch/V(a)/Opt[(a)<FEFF0378>]", u"gone"},
                 {"/FT/Tx/V(" + std::string(5'000'000, 'i') + ")", u"none"}};
    for (const auto& [field, change] : cases) {
        PdfBuilder pdf = formWith("/AP<</N 30 0 R>>" + field);
        pdf.objects[30] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 160 20]",
                                       "/Tx BMC BT 0 g /F 9 Tf 3 3 Td (old) Tj ET EMC");
        const OpenForm form(pdf.build());
        PDFDocument* const document = form->getDoc();
        const DrawnForm drawn = drawFields(*document, UncertainForm::DRAWN);
        // The field isn't drawn in any of these cases, and its name is reported in undrawnFields
        // so that the caller can learn of it. The request to draw is removed all the same, as the
        // check below shows.
        EXPECT_FALSE(drawn.hasStoredValues);
        EXPECT_EQ(drawn.undrawnFields, std::vector<std::u16string>{u"field"});
        EXPECT_FALSE(asksForDrawing(*document));
        auto* const acroForm = entry<PDFDictionary>(document->getCatalog(), "/AcroForm", document);
        auto* const fields = entry<PDFObjectArray>(acroForm, "/Fields", document);
        auto* const looks = entry<PDFDictionary>(followed<PDFDictionary>(fields->elements[0].get(), document),
                                                 "/AP", document);
        const auto* const look = entry<PDFStream>(looks, "/N", document);
        // The old look has 45 bytes and is stored without a filter. A length of more than 60
        // therefore means that another look has taken its place.
        EXPECT_EQ(!look ? u"gone" : look->bytes().size() > 60 ? u"new" : u"none", std::u16string(change));
    }
}

// Some programs paint the mark of the chosen row in front of the text. The old mark must not stay when
// another row is chosen.
TEST(Drawing, MarksOnlyTheChosenRowsOfLists) {
    // The value "b" is the export value of the second row in the first case, but of both rows in
    // the others. Without /I nobody can tell which one is meant. /I[1] counts from 0 and chooses
    // the second row.
    for (const auto& [rows, isCertain] : {std::pair("/Opt[(a)(b)]", true),
                                          {"/Opt[[(b)(one)][(b)(two)]]", false},
                                          {"/I[1]/Opt[[(b)(one)][(b)(two)]]", true}}) {
        PdfBuilder pdf = formWith("/FT/Ch/V(b)/Rect[20 50 180 120]/AP<</N 30 0 R>>" + std::string(rows));
        // The red bar reaches from 55 to 70 in a box 70 points high, so it marks the first row.
        // The value chooses the second row, so this old mark is wrong and has to go, although it
        // stands before /Tx BMC.
        pdf.objects[30] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 160 70]",
                                       "1 0 0 rg 0 55 160 15 re f /Tx BMC BT 0 g /F 9 Tf (ab) Tj ET EMC");
        const std::string file = signedSeen(pdf.build());
        EXPECT_EQ(asksForDrawing(*OpenForm(file)->getDoc()), !isCertain) << rows;
        if (isCertain) {
            const std::string page = picture(file, 1);
            // The field begins at 80 from the top of the page. At 88 lies the first row, where the
            // red mark was, and at 103 the second one, which must have the new mark. The point 170
            // is to the right of the short texts.
            EXPECT_EQ(colorAt(page, 170, 88), "ffffff") << rows;
            EXPECT_EQ(colorAt(page, 170, 103), "99bfd9") << rows;
        }
    }
}

// A small file must not become a large one. If each character of a very long text got its own cell, the file
// would need much room for the places of the cells.
TEST(Drawing, GivesCellsToShortTextsOnly) {
    const std::string text(50'000, 'i');
    // The limit leaves 10 bytes for each of the 50,000 characters, and the value itself already
    // takes one of them. A separate position for each character would soon use up the rest.
    EXPECT_LT(signedSeen(formWith("/FT/Tx/Ff 16777216/MaxLen 8/V(" + text + ")").build()).size(), 500'000);
}

// A text that is too large for its field gets a smaller font size. The search for this size must not try
// each of thousands of sizes.
TEST(Drawing, SoonFindsTheSizeOfLargeTexts) {
    const std::string place = "/Rect[0 0 20000 20000]";
    // The first text has 2,600 words, so lines can break at blanks. The second is a single word of
    // 1,400 letters that has no such place. Both ask for the size 1000 in a field of 20,000 points
    // and have to be fitted.
    for (const auto& [word, count] : {std::pair("i ", 2600), {"i", 1400}}) {
        PdfBuilder pdf =
            formWith("/FT/Tx/Ff 4096/DA(/A 1000 Tf 0 g)/V(" + repeated(word, count) + ")" + place);
        std::string widgets;
        // 200 widgets share the field, its text and its size. If the search for the font size were
        // slow, its time would be multiplied by their number.
        for (int number = 100; number < 300; ++number) {
            pdf.objects[number] = "<</Subtype/Widget/Parent 10 0 R" + place + ">>";
            widgets += std::to_string(number) + " 0 R ";
        }
        pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[" + widgets + "]>>";
        const std::string file = pdf.build();
        // The clock starts after the file is built, so that it measures the signing and the
        // reading of the result.
        const ProcessorTime time;
        EXPECT_FALSE(asksForDrawing(*OpenForm(signedSeen(file))->getDoc()));
        EXPECT_LT(time.seconds(), 10) << word;
    }
}

// Many fields may share one huge object, or a small one that unpacks to much data. Such an object must not be
// read anew for each field. When the values of all fields are too large together, the form stays as it is.
TEST(Drawing, SoonReadsWhatManyFieldsShare) {
    // The 40,000,000 equal bytes shrink to a small stream. Unpacked anew for each of the 2,000
    // widgets below, they would come to 80 GB.
    const auto packed = packWithFlate(std::vector<std::uint8_t>(40'000'000, 'a'), 1);
    const std::string longText = '(' + std::string(10'000'000, 'a') + ')';
    std::string states;
    for (int state = 0; state < 300'000; ++state) {
        states += "/" + std::to_string(state) + " 0";
    }
    // The shared object is number 40, and the field refers to it in various places: as value,
    // options, script, look or box. The flag isLeft says that the form keeps its request when it
    // is signed, which is expected where the values, options or scripts are too large together.
    const struct {
        const char* what;
        std::string field, shared;
        bool isLeft = false;
    } cases[] = {
        {"a packed text", "/FT/Tx/V 40 0 R",
         streamObject("/Filter/FlateDecode", std::string(packed->begin(), packed->end())), true},
        {"texts that aren't shown", "/FT/Ch/V[(a)" + repeated(" 40 0 R", 20) + "]", longText, true},
        {"a list of empty texts", "/FT/Tx/V 40 0 R", '[' + repeated("()", 5000) + ']', true},
        {"a list of empty rows", "/FT/Ch/V(a)/Opt 40 0 R", '[' + repeated("[]", 5000) + ']', true},
        {"a script", "/FT/Tx/V(Max)/AA<</F<</S/JavaScript/JS 40 0 R>>>>", longText, true},
        {"a look", "/FT/Tx/V(Max)/AP<</N 40 0 R>>",
         streamObject("/BBox[0 0 160 20]", "0 0 4 20 re f /Tx BMC EMC" + std::string(20'000'000, ' '))},
        {"a look that decodes to nothing", "/FT/Tx/V(Max)/AP<</N 40 0 R>>",
         streamObject("/BBox[0 0 9 9]/Filter/ASCIIHexDecode", std::string(20'000'000, ' ') + '>')},
        {"the states of a button", "/FT/Btn/AP<</N 40 0 R>>", "<<" + states + ">>"},
        {"the box of a look", "/FT/Tx/V(Max)/AP<</N 41 0 R>>", '[' + repeated("0 ", 500'000) + ']'},
    };
    for (const auto& [what, field, shared, isLeft] : cases) {
        PdfBuilder pdf = formWith(field);
        pdf.objects[40] = shared;
        // The case with the box needs one more step: the look is this small object, and its /BBox
        // points to an array of 500,000 numbers.
        pdf.objects[41] = streamObject("/BBox 40 0 R", "");
        std::string widgets;
        for (int number = 100; number < 2100; ++number) {
            // Each copy has its own entries but refers to the same shared object. So it isn't
            // enough to remember what was read for a field: the result has to be kept for the
            // object.
            pdf.objects[number] = pdf.objects[10];
            widgets += std::to_string(number) + " 0 R ";
        }
        pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Annots[" + widgets + "]>>";
        const std::string file = pdf.build();
        const ProcessorTime time;
        EXPECT_EQ(asksForDrawing(*OpenForm(signedSeen(file))->getDoc()), isLeft) << what;
        // The second round uses the file before signing and forces the drawing, as for a merged
        // document. Then the request has to go in each case, even where signing left the form as
        // it was.
        const OpenForm merged(file);
        drawFields(*merged->getDoc(), UncertainForm::DRAWN);
        EXPECT_FALSE(asksForDrawing(*merged->getDoc())) << what;
        // The limit covers both rounds together, the signing and the forced drawing.
        EXPECT_LT(time.seconds(), 20) << what;
    }
}

// The default widget reaches from 20 to 180 across and, counted from the top, from 80 to 100. The
// expected places follow from these numbers, with a margin of about 2 points and the default font
// size of 12.
TEST(Drawing, PutsValuesWhereViewersPutThem) {
    const auto place = [](const std::string& field, const std::string& word) {
        return placeOf(signedSeen(formWith("/FT/Tx/V(Max)" + field).build()), word);
    };
    const auto left = place("", "Max"), middle = place("/Q 1", "Max"), right = place("/Q 2", "Max");
    // The left edge of the widget plus its margin gives 22. At the right it is 180 less 2, which
    // is 178. For centered text, left and right add up to 200, because the middle of the widget is
    // at 100.
    EXPECT_NEAR(left[0], 22, 2);
    EXPECT_NEAR(middle[0] + middle[2], 200, 1);
    EXPECT_NEAR(right[2], 178, 2);
    EXPECT_NEAR((left[1] + left[3]) / 2, 90, 3);
    EXPECT_NEAR(left[3] - left[1], 12, 3);
    const auto tiny = place("/DA(/A 2 Tf 0 g)", "Max");
    EXPECT_NEAR(tiny[3] - tiny[1], 2, 0.5);
    // Text of the size 0 is as large as its field allows.
    const auto fitted = place("/DA(/A 0 Tf 0 g)/Rect[20 100 180 140]", "Max");
    // The field is 40 points high here. A word more than 20 high shows that the size was chosen
    // for the field and isn't a fixed one such as 12.
    EXPECT_GT(fitted[3] - fitted[1], 20);
    const auto narrow = place("/DA(/A 0 Tf 0 g)/Rect[20 100 40 140]", "Max");
    // The field is only 20 points wide now, and its right edge is at 40. The width has to limit
    // the size, too, or the word would be cut off.
    EXPECT_LT(narrow[2], 40);
    // A paragraph keeps the wide blank that it begins with. A line that has only blanks stays, too.
    const std::string paragraphs =
        signedSeen(formWith("/FT/Tx/Ff 4096/Rect[20 20 180 180]/V<FEFF30000041000D3000000D0042>").build());
    const auto indented = placeOf(paragraphs, "A"), below = placeOf(paragraphs, "B");
    // The blank U+3000 is as wide as the font size, so "A" begins 12 points further to the right
    // than "B", which starts its line without a blank.
    EXPECT_NEAR(indented[0] - below[0], 12, 1);
    // The line between them holds nothing but a blank, and "B" stands two lines below "A". At 1.18
    // times the font size for a line, this makes 2 * 1.18 * 12 = 28.32 points. If the empty line
    // were dropped, it would be half of that.
    EXPECT_NEAR(below[1] - indented[1], 2 * 1.18 * 12, 1);
    // The field is turned, so its text stands on its side.
    const auto turned = place("/MK<</R 90>>/Rect[20 40 40 180]", "Max");
    // The word is wider than high when it is written upright, so a box that is higher than wide
    // shows that the text follows the rotation of 90 degrees.
    EXPECT_GT(turned[3] - turned[1], turned[2] - turned[0]);
}

// Fields aren't drawn anew in four cases: the new signature is invisible, somebody has signed the document
// already, a value has a character that no font has, or a widget has another value than its field.
TEST(Drawing, LeavesOthersAlone) {
    const std::string file = formWith("/FT/Tx/V(Max)").build();
    const OpenForm unseen(file);
    CSigField& field = unseen.newField(u"One");
    // An empty rectangle makes this signature invisible, so the file that comes from it is the
    // case in which no page changes its look.
    field.setRectangle({}, false);
    beginSignature(field);
    const std::string once = unseen.sign(field);
    // The second signature is visible, but drawing the fields now would change a document that
    // "One" has already signed. Both signatures must stay valid, and the later one covers the
    // whole file.
    const std::string twice = signedSeen(once);
    EXPECT_EQ(checkedSignatures(twice), "One: valid\nSignature, whole file: valid");
    // The value is a surrogate pair for a code point in a private use area, to which no standard
    // assigns a character.
    const std::string unwritable = signedSeen(formWith("/FT/Tx/V<FEFFDBC4DD23>").build());
    // The widget says "old" and the field above it "new", so it isn't clear which of them viewers
    // would show. When both values are the same, the first test of this file expects the field to
    // be drawn.
    PdfBuilder twoValues = formWith("/FT/Tx/V(old)/Parent 11 0 R");
    twoValues.objects[11] = "<</T(above)/V(new)/Kids[10 0 R]>>";
    for (const std::string& other : {once, twice, unwritable, signedSeen(twoValues.build())}) {
        const OpenForm form(other);
        EXPECT_TRUE(asksForDrawing(*form->getDoc()));
        // The search starts behind the length of the unsigned file, so it looks at what signing
        // added. After the invisible signature there is no look at all. In the other files the
        // signature brings its own, so an /AP is found there although the fields weren't drawn.
        EXPECT_EQ(other.find("/AP", file.size()) == other.npos, other == once);
    }
}
