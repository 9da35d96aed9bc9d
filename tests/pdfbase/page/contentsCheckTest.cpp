// Whether readers agree on the commands that draw a page.

#include "pdfbase/page/contentsCheck.h"

#include <gtest/gtest.h>

#include <sstream>
#include <string>
#include <string_view>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/document/document.h"
#include "pdfbase/object/failure.h"
#include "support/pdfBuilder.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

// The stream is declared before the document and so outlives it. A Failure passes through to the
// caller, which the test of the costly parts relies on.
bool isReadAlike(const PdfBuilder& pdf) {
    std::istringstream source(pdf.build());
    PDFDocument document;
    EXPECT_EQ(document.load(source), LOAD_DONE);
    return haveSameCommands(document);
}

// The bytes of end replace as many at the end of the packed data. Flate data in this form closes
// with a checksum of four bytes, so "sums" spoils the checksum and leaves the text itself
// readable.
std::string packed(const std::string& text, std::string_view end = "") {
    const auto bytes = packWithFlate({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    return streamObject("/Filter/FlateDecode",
                        std::string(bytes->begin(), bytes->end() - std::ssize(end)).append(end));
}

PdfBuilder withPage(const std::string& entries) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]" + entries + ">>";
    return pdf;
}

// This fills a rectangle and is put behind the text under test, since a disagreement matters when
// something is drawn after it. The leading line break ends a word or comment that stands before
// it.
const std::string drawing = "\n0 0 9 9 re f";

}  // namespace

TEST(ContentsCheck, KnowsWhatReadersDisagreeOn) {
    // The false cases are texts where one reader may draw what another doesn't. An open "[" may
    // swallow the rectangle, "5-3" may be one number or two, and a surplus 0 before Tj may hide
    // the string. In the last case, the picture may end at the first EI, and then the rectangle
    // before the second is drawn. The same odd words are harmless inside a string, a comment or
    // the data of a picture, as the first and third cases show.
    const struct {
        std::string contents;
        bool isAlike;
    } cases[] = {
        {"1 0 0 1 -.5 +2. cm 0 g % endstream\n[(a\\)(b)endstream)-20<4 1>]TJ", true},
        {"/Span<</A[1<</B/C>>]/D(>>)>>BDC EMC /P/Q BDC EMC [1 2]0 d", true},
        {"BI/W 1/H 1/F[/Fl]ID \xFF[ endstream 5-3 re\nEI q", true},
        // Mistakes of honest programs.
        {"7 unknown 3.05e-05 --2 Td /X Do -17041269709199021965312.00 0 0 rg 1E+4 0,5 1.2.3 . 0.-26 cm",
         true},
        {"0 0 9 9re 0 0 m 1 1 lineto stroke -1.#IND nan -nan 0.00000-35 l 0 g 0 rg Qq", true},
        {"pageresources<<##1>> x[m] n >>", true},
        {"(a)Tj endstream", false},
        {"endobj", false},
        {"[", false},
        {"[1 0 0 rg", false},
        {"<<", false},
        {"/P<</A>>BDC", false},
        {"]", true},
        {"(a)] Tj", false},
        {")", false},
        {"/P<4z1>DP", false},
        {"5-3 g", false},
        {"+-3 g", false},
        {"(a)TjX", false},
        {"(a) 0 Tj", false},
        {"[(a)null 5 (b)]TJ", false},
        {"[(a)-5.5<41>]TJ q 1 w Q", true},
        {"(a) 1 1 1 rg", false},
        {"ETBT", false},
        {"Q", false},
        {"/A#2(b)MP", false},
        {"0 0 9 9 re fX", false},
        {"BI/W 1/H 1", false},
        {"BI/W 9/H 1 ID 1 EI 0 0 9 9 re f\nEI Q", false},
    };
    // The answer may not depend on how the text is stored. It is tried plain, then packed behind
    // 300,000 line breaks and with a spoilt checksum, and last as a part of its own with the
    // drawing in a second part.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.contents);
        PdfBuilder pdf = withPage("/Contents 20 0 R");
        pdf.objects[20] = streamObject("", c.contents + drawing);
        EXPECT_EQ(isReadAlike(pdf), c.isAlike);
        pdf.objects[20] = packed(std::string(300'000, '\n') + c.contents + drawing, "sums");
        EXPECT_EQ(isReadAlike(pdf), c.isAlike);
        pdf = withPage("/Contents[20 0 R 21 0 R]");
        pdf.objects[20] = packed(c.contents);
        pdf.objects[21] = streamObject("", drawing);
        EXPECT_EQ(isReadAlike(pdf), c.isAlike);
    }
}

TEST(ContentsCheck, ReadsPartsAsOne) {
    // Readers may join the parts with or without a gap. "0 0 9" and "9 re f" give either four
    // numbers or 99 as the third of three, so they disagree; a blank at the end of the first part
    // settles it. A backslash at the end may escape the bracket that follows or the gap, but a
    // doubled one has already escaped itself. A comment may end with its part or run on into the
    // next.
    const struct {
        std::string first, second;
        bool isAlike;
    } cases[] = {
        {"0 0 9", "9 re f", false},
        {"0 0 9 ", "9 re f", true},
        {"0 0 9 9", "re f", true},
        {"[(a", "b)]TJ", true},
        {"(a)T", "j", false},
        {"q (a)Tj Q", "q (b)Tj Q", true},
        {"/X", "Y Do", false},
        {"/X", "gs (a)Tj", true},
        {"%", "( \n1 g endstream (a)Tj %)", false},
        {"(a)Tj % end", "(b)Tj", false},
        {"(a)Tj % end", " \n(b)Tj", true},
        {"(a\\", ")Tj (b)Tj", false},
        {"(a\\\\", ")Tj", true},
        {"(a\\", "n)Tj", true},
        {"BI/W 9/H 9 ID 1 EI (a)Tj", "EI Q", false},
        {"BI/W 9/H 9 ID 1 EI q", "EI Q", true},
        {"BI/W 9/H 9 ID \xFF", "\xFF ( \nEI Q endstream (a)Tj", false},
        {"q", "(a)Tj Q Q", true},
        {"/A#2(0 0 9 9 re f)MP", "", false},
        {"endstream", "0 g", true},  // nothing is drawn afterwards
        {"(a)Tj [", "", true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.first + "|" + c.second);
        PdfBuilder pdf = withPage("/Contents[20 0 R 21 0 R]");
        pdf.objects[20] = streamObject("", c.first);
        pdf.objects[21] = streamObject("", c.second);
        EXPECT_EQ(isReadAlike(pdf), c.isAlike);
    }
}

TEST(ContentsCheck, KnowsWhereReadersShowAnotherPart) {
    // The page inherits its box and resources from object 2, and the entries of a case override
    // them. Corners in reverse order are fine, but a box with three, five or six numbers is not.
    // Null resources fail too, because the parent has some that a reader might use instead. The
    // form is checked although no command draws it.
    const struct {
        const char* page;
        const char* form;
        bool isAlike;
    } cases[] = {
        {"", "/BBox[0 0 9 9]/Matrix[1 0 0 1 0 0]", true},
        {"/CropBox[0 0 9 9]", "/BBox[0 0 9 9]", true},
        {"/CropBox[0 0 9]", "/BBox[0 0 9 9]", false},
        {"/CropBox[0 0 9/A]", "/BBox[0 0 9 9]", false},
        {"/MediaBox[0 0 9 9 0 0]", "/BBox[0 0 9 9]", false},
        {"/MediaBox[9 9 0 0]", "/BBox[0 0 9 9]", true},
        {"", "", false},
        {"/MediaBox[0 0 0 0]", "/BBox[0 0 9 9]", false},
        {"/Resources 99 0 R", "/BBox[0 0 9 9]", false},
        {"/Resources null", "/BBox[0 0 9 9]", false},
        {"", "/BBox[0 0 9 9 9]", false},
        {"", "/BBox[0 0 9 9]/Matrix[1 0 0 1 0]", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.page) + c.form);
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[2] =
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 9 9]/Resources<</XObject<</X 20 0 R>>>>>>";
        pdf.objects[3] = std::string("<</Type/Page/Parent 2 0 R") + c.page + ">>";
        pdf.objects[20] = streamObject(std::string("/Subtype/Form") + c.form, drawing);
        EXPECT_EQ(isReadAlike(pdf), c.isAlike);
    }
}

TEST(ContentsCheck, KnowsValuesThatReadersTakeForOthers) {
    const std::string look = "/Rect[0 0 9 9]/AP<</N 20 0 R>>";
    const std::string states = "/Subtype/Widget/Rect[0 0 9 9]/AP<</N<</On 20 0 R>>>>";
    const struct {
        std::string place, entries;
        bool isAlike;
    } cases[] = {
        {"page", "/Rotate -90/UserUnit 1.5", true},
        {"page", "/Rotate 90.0", false},
        {"page", "/Rotate 45", false},
        {"page", "/UserUnit 0", false},
        {"annotation", "/Subtype/Stamp/F 4" + look, true},
        {"annotation", "/Subtype/Stamp/F 2.5" + look, false},
        {"annotation", "/Subtype/Stamp/Rect[0 0 9]/AP<</N 20 0 R>>", false},
        {"annotation", "/Subtype/Stamp/AP<</N 20 0 R>>", false},
        {"annotation", look, false},
        {"annotation", "/Subtype/Stamp/Rect[0 0 9 9]/AP 20 0 R", false},
        {"annotation", states + "/AS/On", true},
        {"annotation", states, false},
        {"annotation", "/Subtype/Screen/Rect[0 0 9 9]/AP<</N<<>>>>", true},
        {"font", "/Encoding<</Differences[49/M/I 60/K]>>/FirstChar 49/Widths[1 2.5]", true},
        {"font", "/Encoding<</Differences[49.0/M]>>", false},
        {"font", "/FirstChar 49.0", false},
        {"font", "/Subtype/Type3", false},
        {"state", "/ca .5/SMask<</S/Alpha/G 20 0 R>>", true},
        {"state", "/SMask<</G 20 0 R>>", false},
        {"picture", "/Width 1/Height 1/ImageMask true/Mask[0 0]/Decode[1 0.0]", true},
        {"picture", "/Width 1.5/Height 1", false},
        {"picture", "/ImageMask 1", false},
        {"picture", "/Mask[0.0 0.5]", false},
        {"pattern", "/PaintType 1/XStep 5/YStep 5.5", true},
        {"pattern", "/PaintType 1/XStep 5", false},
        {"pattern", "/PaintType 1/XStep 0/YStep 5", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.place + c.entries);
        // Each file has all five kinds of objects, and the entries go to the one that the case
        // names; the others stay bare. Those bare ones have to pass, or the true cases would fail.
        // Note that 90.0 fails where an integer is expected, while a width or a step may have a
        // fraction.
        const auto at = [&c](std::string_view place) { return c.place == place ? c.entries : ""; };
        PdfBuilder pdf =
            withPage(at("page") + "/Annots[<</Type/Annot" + at("annotation") +
                     ">>]/Resources<</Font<</F<</Type/Font" + at("font") + ">>>>/ExtGState<</G<<" +
                     at("state") + ">>>>/XObject<</X 21 0 R>>/Pattern<</P 22 0 R>>>>");
        pdf.objects[20] = streamObject("/Subtype/Form/BBox[0 0 9 9]", drawing);
        pdf.objects[21] = streamObject("/Subtype/Image" + at("picture"), "");
        pdf.objects[22] = streamObject("/PatternType 1/BBox[0 0 9 9]" + at("pattern"), drawing);
        EXPECT_EQ(isReadAlike(pdf), c.isAlike);
    }
}

TEST(ContentsCheck, FindsAllThatDraws) {
    // Readers disagree on this text, so the answer is false where the check reads object 20 as
    // commands. An image's data isn't commands, and /Other leads to nothing that is drawn, so both
    // of those stay true.
    const std::string odd = "endstream" + drawing;
    const auto openPicture = [](const std::string& size) {  // a block that goes on
        // The length 7 is given because the bytes contain zeros, where a plain C string would end.
        // A picture of 1 by 1 fits into the few bytes that follow; one of 200 by 100 needs 2500
        // even with one bit per pixel.
        return streamObject("/Filter/FlateDecode",
                            std::string("x\1\0\xFF\xFF\0\0", 7) + "BI/W " + size + " ID 1\nEI Q");
    };
    const struct {
        const char* entries;
        std::string object;
        bool isAlike;
    } cases[] = {
        {"/Resources<</XObject<</X 20 0 R>>>>", streamObject("/Subtype/Form/BBox[0 0 9 9]", odd), false},
        {"/Resources<</XObject<</X 20 0 R>>>>", streamObject("/Subtype/Image", odd), true},
        {"/Resources<</XObject<</X 21 0 R>>>>", streamObject("/Subtype/Form/BBox[0 0 9 9]", odd), false},
        {"/Resources<</Pattern<</X 20 0 R>>>>", streamObject("/PatternType 1", odd), false},
        {"/Resources<</Font<</X<</CharProcs<</X 20 0 R>>>>>>>>", streamObject("", odd), false},
        {"/Resources<</ExtGState<</X<</SMask<</G 20 0 R>>>>>>>>", streamObject("", odd), false},
        {"/Annots[<</AP<</N 20 0 R>>>>]", streamObject("", odd), false},
        {"/Annots[<</AP<</N<</On 20 0 R>>>>>>]", streamObject("", odd), false},
        {"/Contents 22 0 R", streamObject("", odd), false},
        {"/Contents[22 0 R]", streamObject("", odd), false},
        {"/Resources<</XObject<</X 22 0 R>>>>", streamObject("", odd), false},
        {"/Other 20 0 R", streamObject("/Subtype/Form/BBox[0 0 9 9]", odd), true},
        {"/Contents 20 0 R", streamObject("/Filter/ASCIIHexDecode/DecodeParms<<>>", "71>"), true},
        {"/Contents 20 0 R", streamObject("/Filter[/ASCIIHexDecode]/DecodeParms<<>>", "71>"), false},
        {"/Contents 20 0 R", streamObject("/Filter/ASCIIHexDecode/DecodeParms<</Predictor 16>>", "71>"),
         false},
        {"/Contents 20 0 R", streamObject("/Type/Metadata", "q"), false},
        {"/Contents 20 0 R", streamObject("/Filter[" + repeated("/FlateDecode", 100) + "]", ""), false},
        {"/Contents 20 0 R", openPicture("1/H 1"), true},
        {"/Contents 20 0 R", openPicture("200/H 100"), false},
        // Readers differ on damaged data whatever it holds.
        {"/Contents 20 0 R", streamObject("/Filter/FlateDecode", "x\x9C\xFF\xFF"), true},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.entries);
        PdfBuilder pdf = withPage(c.entries);
        pdf.objects[20] = c.object;
        // This form also names itself, so the check must not follow it for ever. Object 22 is
        // nothing but a reference to 20, which has to be followed as well.
        pdf.objects[21] =
            streamObject("/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</X 20 0 R/Y 21 0 R>>>>", "/X Do");
        pdf.objects[22] = "20 0 R";
        EXPECT_EQ(isReadAlike(pdf), c.isAlike);
    }
}

TEST(ContentsCheck, ReadsPagesThatOthersInheritFrom) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    // Object 5 is the second page and now also the parent of the first. Having met it as a parent
    // may not keep the check from reading its own contents, object 6, which the second half makes
    // odd.
    pdf.objects[3] = "<</Type/Page/Parent 5 0 R/Contents 4 0 R>>";
    EXPECT_TRUE(isReadAlike(pdf));
    pdf.objects[6] = streamObject("", "endstream" + drawing);
    EXPECT_FALSE(isReadAlike(pdf));
}

// Otherwise it takes minutes.
TEST(ContentsCheck, LooksOnceAtWhatPagesShare) {
    // Each of the 30,000 pages uses the same list of 30,000 parts, which alone makes 900 million
    // steps if it is read anew for each page. The forms and the long arrays are shared in the same
    // way. The odd form at the end shows that looking once still means looking.
    constexpr int many = 30'000;
    std::string kids, parts, forms;
    PdfBuilder pdf;
    for (int i = 0; i < many; ++i) {
        const int number = 10 + i;
        kids += std::to_string(number) + " 0 R ";
        parts += "4 0 R ";
        forms += "/X" + std::to_string(i) + " 5 0 R";
        pdf.objects[number] =
            "<</Type/Page/Parent 2 0 R/Contents 3 0 R/Annots[<</Subtype/Stamp/Rect[0 0 9 9]/AS/X1/AP<</N 6 0 "
            "R>>>>]"
            "/Resources<</Font<</A<</Widths 7 0 R/Encoding 8 0 R>>/B<</Encoding<</Differences 7 0 "
            "R>>>>>>>>>>";
    }
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R>>";
    pdf.objects[2] = "<</Type/Pages/Count " + std::to_string(many) + "/MediaBox[0 0 9 9]/Kids[" + kids +
                     "]/Resources<</XObject<<" + forms + ">>>>>>";
    pdf.objects[3] = "[" + parts + "]";
    pdf.objects[4] = streamObject("", drawing);
    pdf.objects[5] = streamObject("/Subtype/Form/BBox[0 0 9 9]", drawing);
    pdf.objects[6] = "<<" + forms + ">>";
    pdf.objects[7] = "[" + repeated("1 ", 500'000) + "]";
    pdf.objects[8] = "<</Differences" + pdf.objects[7] + ">>";
    EXPECT_TRUE(isReadAlike(pdf));
    pdf.objects[5] = streamObject("/Subtype/Form/BBox[0 0 9 9]", "endstream" + drawing);
    EXPECT_FALSE(isReadAlike(pdf));
}

TEST(ContentsCheck, KnowsWhatASharedArrayWasPlainFor) {
    PdfBuilder pdf =
        withPage("/Resources<</Font<</A<</Widths 20 0 R>>/B<</Encoding<</Differences 20 0 R>>>>>>>>");
    // As widths these numbers are fine, but 2.5 is no character code for the differences. A result
    // remembered from font A may therefore not be used for font B.
    pdf.objects[20] = "[1 2.5]";
    EXPECT_FALSE(isReadAlike(pdf));
}

// Each of the many parts costs much, and yields next to nothing.
TEST(ContentsCheck, GivesUpPartsThatTakeForEver) {
    // A million blanks pack into little and decode to nothing as hexadecimal text, so 300 such
    // parts mean 300 million bytes for no output. In the second case each part adds one letter to
    // an open string of a million, which is costly if the string is read again from its start each
    // time.
    const auto blanks = packWithFlate(std::vector<std::uint8_t>(1'000'000, ' '));
    const struct {
        std::string first, others;
    } cases[] = {
        {"q", streamObject("/Filter[/FlateDecode/ASCIIHexDecode]", {blanks->begin(), blanks->end()})},
        {'(' + std::string(1'000'000, 'a'), streamObject("", "a")},
    };
    for (const auto& [first, others] : cases) {
        PdfBuilder pdf = withPage("/Contents[20 0 R " + repeated("21 0 R ", 300) + "]");
        pdf.objects[20] = packed(first + " ");
        pdf.objects[21] = others;
        EXPECT_THROW(isReadAlike(pdf), Failure) << first[0];
    }
}

TEST(ContentsCheck, GivesUpAWordWithoutAnEnd) {
    PdfBuilder pdf = withPage("/Contents 20 0 R");
    // The word does end before the drawing, but after nine million letters. Here the check answers
    // false instead of throwing a Failure.
    pdf.objects[20] = packed(std::string(9'000'000, 'a') + drawing);
    EXPECT_FALSE(isReadAlike(pdf));
}
