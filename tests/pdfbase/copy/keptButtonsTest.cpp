#include <array>

#include "mergedFile.h"
#include "pdfbase/object/entries.h"
#include "support/processorTime.h"

using namespace PDF_Base;

namespace {

using Looks = std::array<std::string, 4>;

// Makes a file with a button on each of its four pages. `field` has the entries of the field that they belong
// to.
std::string withButtons(const std::string& field, const Looks& looks) {
    PdfBuilder pdf = textPages("A", 4);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[60 0 R]>>>>";
    pdf.objects[60] = "<</T(group)/Kids[61 0 R 62 0 R 63 0 R 64 0 R]" + field + ">>";
    for (int i = 0; i < 4; ++i) {
        pdf.objects[3 + 2 * i].insert(2, "/Annots[" + std::to_string(61 + i) + " 0 R]");
        pdf.objects[61 + i] = "<</Subtype/Widget/Parent 60 0 R/Rect[0 0 9 9]" + looks[i] + ">>";
    }
    pdf.objects[70] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "");
    pdf.objects[71] = "<</N 72 0 R/D 72 0 R>>";
    pdf.objects[72] = "<</0 70 0 R/1 70 0 R/2 70 0 R/3 70 0 R/Off 70 0 R>>";
    return pdf.build();
}

// Makes the looks of four buttons from the names of their states. `shown` is the state of the field.
Looks statesNamed(const Looks& names, const std::string& shown) {
    Looks looks;
    for (int i = 0; i < 4; ++i) {
        const std::string states = "<<" + names[i] + " 70 0 R/Off 70 0 R>>";
        looks[i] = "/AP<</N" + states + "/D" + states + ">>/AS" + (names[i] == shown ? shown : "/Off");
    }
    return looks;
}

// Returns a line for each field: its value, its texts, and for each button the names of its states. A star
// marks the state that the button shows.
std::string fieldsIn(const std::string& file) {
    LoadedFile loaded(file);
    PDFDocument& document = loaded.document;
    auto* const form = entry<PDFDictionary>(document.getCatalog(), "/AcroForm", &document);
    std::string fields;
    for (const auto& element : entry<PDFObjectArray>(form, "/Fields", &document)->elements) {
        auto* const field = followed<PDFDictionary>(element.get(), &document);
        fields += nameOf(field, "/V", &document).value_or("-") + ":";
        for (const auto& text : entry<PDFObjectArray>(field, "/Opt", &document)->elements) {
            fields += " " + std::string(objectAs<PDFString>(text.get())->bytes());
        }
        for (const auto& kid : entry<PDFObjectArray>(field, "/Kids", &document)->elements) {
            auto* const button = followed<PDFDictionary>(kid.get(), &document);
            auto* const looks = entry<PDFDictionary>(button, "/AP", &document);
            fields += " ";
            for (const char* const kind : {"/N", "/D"}) {
                for (const auto& [name, look] : entry<PDFDictionary>(looks, kind, &document)->entries()) {
                    fields += name == "/Off" ? "" : name;
                }
            }
            fields += nameOf(button, "/AS", &document) == "/Off" ? "" : "*";
        }
        fields += "\n";
    }
    return fields;
}

}  // namespace

// Programs find the text of a button by its place, or by the name of its state, which may be a place, too.
TEST(KeptButtons, HaveTheirOwnTexts) {
    const std::string options = "/FT/Btn/Ff 49152";
    const std::string shared = "/AP 71 0 R/AS";
    const struct {
        std::string field;
        Looks looks;
        const char* kept;  // what is left without the first page
    } cases[] = {
        {options + "/Opt[(a)(b)(c)(d)]/V/2", statesNamed({"/0", "/1", "/2", "/3"}, "/2"),
         "/1: b c d /0/0 /1/1* /2/2\n"},
        // The chosen button is gone.
        {options + "/Opt[(a)(b)(c)(d)]/V/0", statesNamed({"/0", "/1", "/2", "/3"}, "/0"),
         "/Off: b c d /0/0 /1/1 /2/2\n"},
        // Two and two buttons go on together.
        {options + "/Opt[(a)(b)(a)(b)]/V/0", statesNamed({"/0", "/1", "/0", "/1"}, "/0"),
         "/1: b a b /0/0 /1/1* /0/0\n"},
        {options + "/Opt[(a)(b)(c)(d)]/V/2",
         {shared + "/Off", shared + "/Off", shared + "/2", shared + "/Off"},
         "/1: b c d /0/0 /1/1* /2/2\n"},
        // These names aren't places, although the second row looks so.
        {options + "/Opt[(a)(b)(c)(d)]/V/y", statesNamed({"/w", "/x", "/y", "/z"}, "/y"),
         "/y: b c d /x/x /y/y* /z/z\n"},
        {options + "/Opt[(1)(0)(3)(2)]/V/3", statesNamed({"/1", "/0", "/3", "/2"}, "/3"),
         "/3: 0 3 2 /0/0 /3/3* /2/2\n"},
        // The rows of a list don't belong to its widgets.
        {"/FT/Ch/Opt[(a)(b)(c)(d)]", statesNamed({"/0", "/1", "/2", "/3"}, ""),
         "-: a b c d /1/1 /2/2 /3/3\n"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.field);
        const std::string file = withButtons(c.field, c.looks);
        LoadedFile edited(file), source(file);
        ASSERT_TRUE(edited.document.deletePage(1));
        EXPECT_EQ(fieldsIn(saved(edited.document, false)), c.kept);
        PDFDocument merged;
        for (const int page : {2, 3, 4, 2, 3, 4}) {  // the second time, the pages get copies of the field
            EXPECT_TRUE(merged.addPage(source.document.getPage(page)));
        }
        EXPECT_EQ(fieldsIn(saved(merged, false)), repeated(c.kept, 2));
    }
}

// In a small file, thousands of fields can share their buttons and texts. Adding their page twice must not
// take minutes.
TEST(KeptButtons, OfManyFieldsTakeLittleTime) {
    constexpr int count = 5000, fields = 100, buttons = fields + count;
    std::string allFields, allButtons;
    PdfBuilder pdf = PdfBuilder::withPages(1);
    for (int i = 0; i < count; ++i) {
        const std::string field = std::to_string(fields + i) + " 0 R ";
        allFields += field;
        allButtons += std::to_string(buttons + i) + " 0 R ";
        pdf.objects[fields + i] = "<</FT/Btn/T(a)/Kids 10 0 R/Opt 11 0 R>>";
        pdf.objects[buttons + i] = "<</Subtype/Widget/Rect[0 0 9 9]/Parent " + field + ">>";
    }
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + allFields + "]>>>>";
    pdf.objects[3].insert(2, "/Annots[" + allButtons + "]");
    pdf.objects[10] = "[" + allButtons + "]";
    pdf.objects[11] = "[" + repeated("(a)", count) + "]";
    LoadedFile source(pdf.build());
    PDFDocument merged;
    const ProcessorTime time;
    addPages(merged, source.document);
    addPages(merged, source.document);
    EXPECT_FALSE(saved(merged, false).empty());
    EXPECT_LT(time.seconds(), 10);
}
