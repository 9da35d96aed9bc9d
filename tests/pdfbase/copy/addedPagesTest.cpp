#include <array>
#include <set>

#include "mergedFile.h"
#include "pdfbase/copy/fileKey.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "support/faults.h"
#include "support/peakOfMemory.h"
#include "support/processorTime.h"

using namespace PDF_Base;

namespace {

// Checks that no annotation refers to an annotation of another page, and that no two pages share an
// annotation.
void expectOwnAnnotations(PDFDocument& document) {
    std::set<IndirectObj> onOthers;
    for (int number = 1; number <= document.getPageNum(); ++number) {
        SCOPED_TRACE(number);
        PDFPage& page = *document.getPage(number);
        std::set<IndirectObj> own;
        for (const auto& element : objectAs<PDFObjectArray>(page.getAnnots())->elements) {
            const auto* const reference = objectAs<PDFIndirect>(element.get());
            ASSERT_NE(reference, nullptr);
            EXPECT_TRUE(own.insert(reference->getReference()).second);
            EXPECT_TRUE(onOthers.insert(reference->getReference()).second);
        }
        for (const IndirectObj& reference : own) {
            PDFIndirect named(reference.number, reference.generation, &document);
            auto& annotation = *objectAs<PDFDictionary>(document.parseIndirectObj(&named));
            EXPECT_TRUE(isSameObject(annotation.getValueOf("/P"), page.getPageIndObj()));
            for (const char* const key : {"/Popup", "/IRT", "/Parent"}) {
                const bool isField =
                    key == std::string("/Parent") && nameOf(&annotation, "/Subtype", &document) == "/Widget";
                const auto* const other = objectAs<PDFIndirect>(annotation.getValueOf(key));
                EXPECT_TRUE(!other || isField || own.contains(other->getReference())) << key;
            }
        }
    }
}

PDFDictionary& dictionaryOf(PDFDocument& document, unsigned number) {
    PDFIndirect reference(number, 0, &document);
    return *objectAs<PDFDictionary>(document.parseIndirectObj(&reference));
}

// Expects that a widget is among the kids of its field, and this field among those of the field above it.
void expectAmongKids(PDFObject* widget, PDFDocument& document) {
    while (const auto* const part = followed<PDFDictionary>(widget, &document)) {
        PDFObject* const above = part->getValueOf("/Parent");
        const auto* const kids =
            entry<PDFObjectArray>(followed<PDFDictionary>(above, &document), "/Kids", &document);
        EXPECT_TRUE(!above || std::ranges::any_of(kids->elements, [&](const auto& kid) {
            return isSameObject(kid.get(), widget);
        }));
        widget = above;
    }
}

// Returns a line for each field: its name, the number of its widgets, and "signed" when the field has a
// value.
std::string fieldsOf(PDFDocument& document) {
    auto* const form = entry<PDFDictionary>(document.getCatalog(), "/AcroForm", &document);
    std::string fields;
    for (const auto& element : entry<PDFObjectArray>(form, "/Fields", &document)->elements) {
        auto* const field = followed<PDFDictionary>(element.get(), &document);
        const auto* const kids = entry<PDFObjectArray>(field, "/Kids", &document);
        fields += std::string(entry<PDFString>(field, "/T", &document)->bytes()) + ' ' +
                  std::to_string(kids ? kids->elements.size() : 1) +
                  (field->getValueOf("/V") ? " signed" : "") + '\n';
    }
    return fields;
}

}  // namespace

// Deleting the notes of a page doesn't touch those of its copy. Pages 3 and 4 are copies of the source's
// pages 2 and 1. These two copies share one copy of the field "Both pages".
TEST(AddedPages, SecondCopiesHaveTheirOwnAnnotations) {
    PdfBuilder pdf = textPages("A", 2);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[90 0 R 92 0 R]>>>>";
    pdf.objects[3].insert(2, "/StructParents 0/Annots[80 0 R 81 0 R 82 0 R 90 0 R 93 0 R]");
    pdf.objects[5].insert(2, "/Annots[94 0 R]");
    pdf.objects[80] =
        "<</Subtype/Text/Rect[0 0 9 9]/Contents(a note)/P 3 0 R/Popup 81 0 R/StructParent 1/AP<</N 95 0 "
        "R>>>>";
    pdf.objects[81] = "<</Subtype/Popup/Rect[0 0 9 9]/Parent 80 0 R/P 3 0 R>>";
    pdf.objects[82] = "<</Subtype/Text/Rect[0 0 9 9]/Contents(a reply)/P 3 0 R/IRT 80 0 R>>";
    pdf.objects[90] =
        "<</Subtype/Widget/FT/Sig/T(Signature)/Rect[0 0 9 9]/P 3 0 R/V 91 0 R/F 5/AP<</N 95 0 R>>>>";
    pdf.objects[91] = "<</Type/Sig/Filter/Adobe.PPKLite/ByteRange[0 1 2 3]/Contents<00>>>";
    pdf.objects[92] = "<</FT/Tx/T(Both pages)/Kids[93 0 R 94 0 R]>>";
    pdf.objects[93] = "<</Subtype/Widget/Parent 92 0 R/Rect[0 0 9 9]/P 3 0 R>>";
    pdf.objects[94] = "<</Subtype/Widget/Parent 92 0 R/Rect[0 0 9 9]/P 5 0 R>>";
    pdf.objects[95] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "");
    LoadedFile source(pdf.build());
    const std::string before = saved(source.document, false);
    for (const bool intoItself : {false, true}) {
        SCOPED_TRACE(intoItself);
        LoadedFile own(pdf.build());
        PDFDocument made;
        PDFDocument& target = intoItself ? own.document : made;
        PDFDocument& from = intoItself ? own.document : source.document;
        if (!intoItself) {
            addPages(target, from);
        }
        EXPECT_TRUE(target.addPage(from.getPage(2)));
        EXPECT_TRUE(target.addPage(from.getPage(1)));
        EXPECT_TRUE(target.addPage(target.getPage(4)));  // page 4 is a copy itself
        std::string file = saved(target, false);
        EXPECT_EQ(wordsOf(file), "A1 A2 A2 A1 A1 ");
        EXPECT_EQ(countOf(file, "/StructParent"), 2);  // one in the first page, one in its note
        LoadedFile result(file);
        expectOwnAnnotations(result.document);
        EXPECT_EQ(fieldsOf(result.document), std::string(intoItself ? "Signature 1 signed\n" : "") +
                                                 "Both pages 2\nBoth pages+0000000002 2\n"
                                                 "Both pages+0000000002+0000000003 1\n");
        EXPECT_EQ(countOf(file, "/Subtype /Stamp"), intoItself ? 2 : 3);  // copied signatures become stamps
        ASSERT_TRUE(result.document.getPage(4)->initAnnotation());
        EXPECT_TRUE(result.document.getPage(4)->eraseAnnotation());
        file = saved(result.document, false);
        EXPECT_EQ(countOf(file, "(a note)"), 2);
        EXPECT_EQ(countOf(file, "(a reply)"), 2);
        EXPECT_EQ(countOf(file, "/Subtype /Popup"), 2);
    }
    const std::string after = saved(source.document, false);
    EXPECT_EQ(after.substr(0, after.find("/ModDate")), before.substr(0, before.find("/ModDate")));
}

// Other programs copy a page by letting the copy share its annotations, or by naming the page again in the
// page tree. Here all pages get half their size, page 2 also loses its notes, and page 3 is turned. A field
// still is one field, with a widget on each page.
TEST(CopiedPages, ChangeAlone) {
    PdfBuilder shared = textPages("A", 3);
    shared.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[90 0 R 91 0 R]/CO[90 0 R]>>>>";
    shared.objects[60] = "[80 0 R 81 0 R 90 0 R 92 0 R 93 0 R]";
    shared.objects[3].insert(2, "/Annots 60 0 R");
    shared.objects[5].insert(2, "/Annots 60 0 R");
    shared.objects[7].insert(2, "/Annots[80 0 R 81 0 R 82 0 R 90 0 R 92 0 R 93 0 R]");
    shared.objects[80] = "<</Subtype/Text/Rect[0 0 8 8]/Contents(a note)/P 3 0 R/Popup 81 0 R>>";
    shared.objects[81] = "<</Subtype/Popup/Rect[0 0 8 8]/Parent 80 0 R/P 3 0 R>>";
    shared.objects[82] = "<</Subtype/Text/Rect[0 0 8 8]/Contents(a reply)/P 7 0 R/IRT 80 0 R>>";
    shared.objects[90] =
        "<</Subtype/Widget/FT/Tx/T(Total)/V(9)/Rect[0 0 8 8]/P 3 0 R/AA<</C<</S/JavaScript/JS(1)>>/E<</S"
        "/JavaScript/JS(2)>>>>>>";
    shared.objects[91] = "<</FT/Btn/Ff 49152/T(Choice)/V/1/Opt[(no)(yes)]/Kids[92 0 R 93 0 R]>>";
    for (const std::string place : {"0", "1"}) {
        shared.objects[place == "0" ? 92 : 93] =
            "<</Subtype/Widget/Parent 91 0 R/Rect[0 0 8 8]/P 3 0 R/AP<</N<</" + place +
            " 94 0 R/Off 94 0 R>>>>>>";
    }
    shared.objects[94] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 8 8]", "");
    PdfBuilder repeated = shared;
    std::string& kids = repeated.objects[2];
    kids.replace(kids.find("5 0 R 7 0 R"), 11, "3 0 R 3 0 R");

    for (const bool isRepeated : {false, true}) {
        SCOPED_TRACE(isRepeated);
        std::istringstream source((isRepeated ? repeated : shared).build());
        const OpenedDocument opened(source, DocumentKey(), OpenedFor::REWRITING);
        PDFDocument& document = opened.document();
        for (int number = 1; number <= 3; ++number) {
            float width = 0, height = 0;
            document.getPageSize(width, height, number);
            EXPECT_TRUE(document.getPage(number)->setPageSize(width / 2, height / 2));
        }
        document.getPage(2)->initAnnotation();
        document.getPage(2)->eraseAnnotation();
        document.getPage(3)->setPDFRotation(90, true);

        const std::string file = saved(document, false);
        EXPECT_EQ(wordsOf(file), isRepeated ? "A1 A1 A1 " : "A1 A2 A3 ");
        EXPECT_EQ(countOf(file, "(a note)"), 2);
        EXPECT_EQ(countOf(file, "(a reply)"), isRepeated ? 0 : 1);
        EXPECT_EQ(countOf(file, "/Rotate 90"), 1);
        EXPECT_EQ(countOf(file, "0.500000 0 0 0.500000 0 0 cm"), 3);
        LoadedFile result(file);
        expectOwnAnnotations(result.document);
        EXPECT_EQ(fieldsOf(result.document), "Total 3 signed\nChoice 6 signed\n");
        for (int number = 1; number <= 3; ++number) {
            const auto* const annotations =
                objectAs<PDFObjectArray>(result.document.getPage(number)->getAnnots());
            for (const auto& annotation : annotations->elements) {
                auto* const widget = followed<PDFDictionary>(annotation.get(), &result.document);
                if (nameOf(widget, "/Subtype") == "/Widget") {
                    EXPECT_EQ(numbersOf(widget, "/Rect"), (std::vector<float>{0, 0, 4, 4}));
                    EXPECT_FALSE(widget->getValueOf("/T"));
                }
            }
        }
        auto* const form = entry<PDFDictionary>(result.document.getCatalog(), "/AcroForm", &result.document);
        const auto& fields = entry<PDFObjectArray>(form, "/Fields", &result.document)->elements;
        const auto& calculated = entry<PDFObjectArray>(form, "/CO", &result.document)->elements;
        EXPECT_TRUE(isSameObject(calculated.at(0).get(), fields.at(0).get()));
        auto* const total = followed<PDFDictionary>(fields.at(0).get(), &result.document);
        EXPECT_EQ(entry<PDFDictionary>(total, "/AA")->size(), 1U);  // the widgets keep the other action
        // Each button has its text, and goes on together with its copies.
        auto* const choice = followed<PDFDictionary>(fields.at(1).get(), &result.document);
        std::string texts;
        for (const auto& text : entry<PDFObjectArray>(choice, "/Opt")->elements) {
            texts += std::string(objectAs<PDFString>(text.get())->bytes()) + ' ';
        }
        EXPECT_EQ(texts, "no yes no no yes yes ");
        EXPECT_EQ(integerOf(choice, "/Ff"), 49152 | 1 << 25);
    }
}

// Some programs write option buttons that don't name their field. The first of two copied pages is deleted.
TEST(CopiedPages, KeepTheirButtons) {
    for (const bool areShared : {false, true}) {
        SCOPED_TRACE(areShared);
        PdfBuilder pdf = textPages("A", 2);
        pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[90 0 R]>>>>";
        pdf.objects[3].insert(2, "/Annots[91 0 R 92 0 R]");
        pdf.objects[5].insert(2, areShared ? "/Annots[91 0 R 92 0 R]" : "");
        pdf.objects[90] = "<</FT/Btn/Ff 49152/T(Payment)/V/Card/Kids[91 0 R 92 0 R]>>";
        pdf.objects[91] = "<</Subtype/Widget/Rect[0 0 9 9]/AS/Off/AP<</N<</Cash 93 0 R/Off 93 0 R>>>>>>";
        pdf.objects[92] = "<</Subtype/Widget/Rect[9 0 18 9]/AS/Card/AP<</N<</Card 93 0 R/Off 93 0 R>>>>>>";
        pdf.objects[93] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "");
        std::istringstream source(pdf.build());
        const OpenedDocument opened(source, DocumentKey(), OpenedFor::REWRITING);
        PDFDocument& document = opened.document();
        if (!areShared) {
            EXPECT_TRUE(document.addPage(document.getPage(1)));
        }
        EXPECT_TRUE(document.deletePage(1));
        LoadedFile result(saved(document, false));
        EXPECT_EQ(fieldsOf(result.document),
                  areShared ? "Payment 2 signed\n" : "Payment+0000000001 2 signed\n");
        auto* const form = entry<PDFDictionary>(result.document.getCatalog(), "/AcroForm", &result.document);
        auto* const field = followed<PDFDictionary>(
            entry<PDFObjectArray>(form, "/Fields", &result.document)->elements.at(0).get(), &result.document);
        const auto& kids = entry<PDFObjectArray>(field, "/Kids", &result.document)->elements;
        const auto& shown =
            objectAs<PDFObjectArray>(result.document.getPage(areShared ? 1 : 2)->getAnnots())->elements;
        for (const std::size_t button : {0, 1}) {
            EXPECT_TRUE(isSameObject(kids.at(button).get(), shown.at(button).get()));
        }
    }
}

// A signature can have only one widget, so the pages go on sharing it.
TEST(CopiedPages, ShareTheirSignature) {
    PdfBuilder pdf = textPages("A", 3);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[90 0 R]>>>>";
    pdf.objects[90] = "<</Subtype/Widget/FT/Sig/T(Signature)/Rect[0 0 8 8]/P 3 0 R>>";
    for (const int page : {3, 5, 7}) {
        pdf.objects[page].insert(2, "/Annots[90 0 R]");
    }
    std::istringstream source(pdf.build());
    const OpenedDocument opened(source, DocumentKey(), OpenedFor::REWRITING);
    for (int number = 1; number <= 3; ++number) {
        PDFPage& page = *opened.document().getPage(number);
        float width = 0, height = 0;
        page.getPageSize(width, height);
        EXPECT_TRUE(page.setPageSize(width / 2, height / 2));
        auto* const annotations = objectAs<PDFObjectArray>(page.getAnnots());
        auto* const signature =
            followed<PDFDictionary>(annotations->elements.at(0).get(), &opened.document());
        EXPECT_TRUE(signature->getValueOf("/T"));
        EXPECT_EQ(numbersOf(signature, "/Rect"), (std::vector<float>{0, 0, 4, 4}));
    }
}

// Nine million copies of notes would fill the memory.
TEST(CopiedPages, SoonOpenWhenTheyShareTooMuch) {
    constexpr int count = 3'000;
    PdfBuilder pdf = PdfBuilder::withPages(count);
    std::string list;
    for (int i = 0; i < count; ++i) {
        pdf.objects[3 + 2 * i].insert(2, "/Annots 9000 0 R");
        pdf.objects[10'000 + i] = "<</Subtype/Text/Rect[0 0 9 9]>>";
        list += std::to_string(10'000 + i) + " 0 R ";
    }
    pdf.objects[9'000] = "[" + list + "]";
    std::istringstream source(pdf.build());
    const ProcessorTime time;
    const OpenedDocument opened(source, DocumentKey(), OpenedFor::REWRITING);
    EXPECT_EQ(opened.pageCount(), count);
    EXPECT_LT(time.seconds(), 30);
}

// The page lists the buttons of a field in the reverse order. The copy of the field must keep the order of
// its kids, because the entry /Opt lists the values of the kids in this order. Copying must not search the
// whole list again for each button: this would take half a minute.
TEST(AddedPages, FieldsKeepTheOrderOfTheirKids) {
    constexpr int first = 100, count = 60'000;
    std::string kids, annotations;
    PdfBuilder pdf = textPages("A", 1);
    for (int i = 0; i < count; ++i) {
        const std::string number = std::to_string(first + i);
        pdf.objects[first + i] = "<</Subtype/Widget/Parent 90 0 R/Rect[0 0 9 9]/Number " + number + ">>";
        kids += number + " 0 R ";
        annotations += std::to_string(first + count - 1 - i) + " 0 R ";
    }
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[90 0 R]>>>>";
    pdf.objects[3].insert(2, "/Annots[" + annotations + "]");
    pdf.objects[90] = "<</FT/Btn/Ff 49152/T(choice)/Kids[" + kids + "]>>";
    LoadedFile file(pdf.build());
    const ProcessorTime time;
    ASSERT_TRUE(file.document.addPage(file.document.getPage(1)));
    EXPECT_LT(time.seconds(), 10);
    auto* const form = entry<PDFDictionary>(file.document.getCatalog(), "/AcroForm", &file.document);
    const auto& fields = entry<PDFObjectArray>(form, "/Fields", &file.document)->elements;
    auto* const copy = followed<PDFDictionary>(fields.at(1).get(), &file.document);
    const auto& copies = entry<PDFObjectArray>(copy, "/Kids", &file.document)->elements;
    ASSERT_EQ(copies.size(), count);
    for (int i = 0; i < count; ++i) {
        auto* const button = followed<PDFDictionary>(copies[i].get(), &file.document);
        ASSERT_EQ(numberIn(button->getValueOf("/Number"))->getInt(), first + i);
    }
}

TEST(AddedPages, ShareWhatTheSameFileHas) {
    PdfBuilder first = textPages("A", 2);
    PdfBuilder other = first;
    other.objects[50].replace(other.objects[50].find("Helvetica"), 9, "Times-Foo");  // of equal length
    struct Case {
        std::string second;
        bool change;
        int fonts;
    };
    for (const Case& c :
         {Case{first.build(), false, 1}, Case{other.build(), false, 2}, Case{first.build(), true, 2}}) {
        LoadedFile a(first.build());
        LoadedFile b(c.second);
        if (c.change) {
            PDFIndirect font(50, 0, &b.document);
            objectAs<PDFDictionary>(b.document.parseIndirectObj(&font))->setValue("/Mark", 1);
        }
        PDFDocument target;
        addPages(target, a.document);
        addPages(target, b.document);
        const std::string file = saved(target, false);
        EXPECT_EQ(countOf(file, "/Type /Font"), c.fonts);
        EXPECT_EQ(wordsOf(file), "A1 A2 A1 A2 ");
    }
    // Two documents of the same file each get a new object. Both objects have the same number, and both are
    // kept.
    LoadedFile copies[] = {LoadedFile(first.build()), LoadedFile(first.build())};
    PDFDocument both;
    for (LoadedFile& copy : copies) {
        const auto seal = makeObject<PDFDictionary>(PDFName(&copy == copies ? "/Mine" : "/Yours"));
        copy.document.getPage(1)->getResource()->put("/Seal", copy.document.addObject(seal.get()).get());
        addPages(both, copy.document);
    }
    const std::string file = saved(both, false);
    EXPECT_EQ(countOf(file, "/Mine"), 1);
    EXPECT_EQ(countOf(file, "/Yours"), 1);
    // New documents never count as the same file, even when they are alike.
    PDFDocument a;
    PDFDocument b;
    PDFDocument target;
    EXPECT_TRUE(target.addPage(new PDFPage(&a)));
    EXPECT_TRUE(target.addPage(new PDFPage(&b)));
    EXPECT_NE(target.getPage(1)->getEqualDoc(), target.getPage(2)->getEqualDoc());
}

TEST(AddedPages, BelongToTheDocument) {
    LoadedFile a(textPages("A", 1).build());
    LoadedFile b(textPages("B", 1).build());
    PDFIndirect page(3, 0, nullptr);
    EXPECT_FALSE(b.document.addPage(nullptr));
    EXPECT_FALSE(b.document.isThisPageInDoc(&a.document, page));
    EXPECT_TRUE(b.document.addPage(a.document.getPage(1)));
    EXPECT_TRUE(b.document.isThisPageInDoc(&a.document, page));
    EXPECT_TRUE(b.document.isThisPageInDoc(&b.document, page));
    EXPECT_EQ(b.document.getPageNum(), 2);
    EXPECT_THROW(saved(b.document, true), std::exception);  // an update can't add pages of other documents
}

// Somebody writes on an added page, and then deletes this page.
TEST(AddedPages, TakeAlongWhatWasWrittenOnThem) {
    LoadedFile letterhead(textPages("A", 1).build());
    LoadedFile opened(textPages("B", 1).build());
    PDFDocument made;
    ASSERT_TRUE(made.addPage(letterhead.document.getPage(1)));
    for (PDFDocument* const letter : {&opened.document, &made}) {
        SCOPED_TRACE(letter == &made);
        ASSERT_TRUE(letter->addPage(letterhead.document.getPage(1)));
        constexpr std::string_view text = "BT /F 20 Tf 20 60 Td (Brown) Tj ET";
        const auto stream =
            makeObject<PDFStream>(new PDFDictionary, text.data(), static_cast<long>(text.size()));
        letter->getPage(2)->addPDFContent(letter->addObject(stream.get()).get());
        EXPECT_EQ(countOf(saved(*letter, false), "(Brown)"), 1);
        ASSERT_TRUE(letter->deletePage(2));
        const std::string file = saved(*letter, false);
        EXPECT_EQ(countOf(file, "(Brown)"), 0);
        EXPECT_EQ(wordsOf(file), letter == &made ? "A1 " : "B1 ");
    }
}

// Whichever function gives the resources or annotations of an added page, a change of them is a change of
// this page alone.
TEST(AddedPages, LeaveTheLetterheadAsItIs) {
    PdfBuilder pdf = textPages("A", 1);
    pdf.objects[3].insert(2, "/Resources 60 0 R/Annots 61 0 R");
    pdf.objects[60] = "<</Font<</F 50 0 R>>>>";
    pdf.objects[61] = "[62 0 R]";
    pdf.objects[62] = "<</Subtype/Text/Rect[0 0 9 9]>>";
    PDFObject* (*const ways[])(PDFPage&) = {
        [](PDFPage& page) -> PDFObject* { return page.getResource(); },
        [](PDFPage& page) { return page.getObject("/Resources", true); },
        [](PDFPage& page) {
            return followed(objectAs<PDFObjectArray>(page.getAnnots())->elements.at(0).get());
        },
        [](PDFPage& page) {
            return followed(objectAs<PDFObjectArray>(page.getObject("/Annots", true))->elements.at(0).get());
        },
    };
    for (const auto& ask : ways) {
        SCOPED_TRACE(&ask - ways);
        LoadedFile letterhead(pdf.build());
        PDFDocument letter;
        ASSERT_TRUE(letter.addPage(letterhead.document.getPage(1)));
        objectAs<PDFDictionary>(ask(*letter.getPage(1)))->put("/Seal", new PDFString("Brown"));
        EXPECT_EQ(countOf(saved(letter, false), "(Brown)"), 1);
        EXPECT_EQ(countOf(saved(letterhead.document, false), "(Brown)"), 0);
    }
}

// A program makes letters from a template. What was filled in goes with the page, also into other documents,
// and the next letter has nothing of it.
TEST(AddedPages, KeepWhatWasFilledIn) {
    PdfBuilder pdf = textPages("A", 2);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[80 0 R 83 0 R]>>>>";
    pdf.objects[3].insert(2, "/Annots[80 0 R 81 0 R 84 0 R]");
    pdf.objects[5].insert(2, "/Annots[85 0 R]");
    pdf.objects[80] = "<</Subtype/Widget/FT/Tx/T(Name)/V(nobody)/Rect[0 0 9 9]/P 3 0 R>>";
    pdf.objects[81] = "<</Subtype/Text/Contents(nobody)/Rect[9 0 18 9]/P 3 0 R/Popup 82 0 R>>";
    pdf.objects[82] = "<</Subtype/Popup/Parent 81 0 R/Rect[9 9 18 18]>>";
    pdf.objects[83] = "<</FT/Tx/T(Both)/V(nobody)/Kids[84 0 R 85 0 R]>>";
    pdf.objects[84] = "<</Subtype/Widget/Parent 83 0 R/Rect[18 0 27 9]/P 3 0 R>>";
    pdf.objects[85] = "<</Subtype/Widget/Parent 83 0 R/Rect[18 0 27 9]/P 5 0 R>>";
    LoadedFile form(pdf.build());
    const auto fillIn = [](PDFDocument& letter, int number, const char* name) {
        PDFPage& page = *letter.getPage(number);
        const auto& annotations = objectAs<PDFObjectArray>(page.getAnnots())->elements;
        followed<PDFDictionary>(annotations.at(0).get())->put("/V", new PDFString(name));
        followed<PDFDictionary>(annotations.at(1).get())->put("/Contents", new PDFString(name));
        entry<PDFDictionary>(followed<PDFDictionary>(annotations.at(2).get()), "/Parent")
            ->put("/V", new PDFString(name));
        page.getResource()->put("/Seal", new PDFString(name));
    };
    const auto expectNames = [](PDFDocument& letter, int anns, int nobodies, const std::string& fields) {
        const std::string file = saved(letter, false);
        EXPECT_EQ(countOf(file, "(Ann)"), anns);
        EXPECT_EQ(countOf(file, "(nobody)"), nobodies);
        LoadedFile result(file);
        EXPECT_EQ(fieldsOf(result.document), fields);
    };
    PDFDocument letter;
    EXPECT_TRUE(letter.addPage(form.document.getPage(2)));
    EXPECT_TRUE(letter.addPage(form.document.getPage(1)));
    fillIn(letter, 2, "Ann");
    const std::string fields = "Name 1 signed\nBoth 2 signed\n";
    const std::string copies = "Name+0000000002 1 signed\nBoth+0000000003 1 signed\n";
    expectNames(letter, 4, 0, fields);
    EXPECT_TRUE(letter.addPage(letter.getPage(2)));
    expectNames(letter, 8, 0, fields + copies);
    for (const int number : {2, 3}) {
        SCOPED_TRACE(number);
        PDFDocument archive;
        EXPECT_TRUE(archive.addPage(letter.getPage(number)));
        const std::string taken = number == 2 ? "Name 1 signed\nBoth 1 signed\n" : copies;
        expectNames(archive, 4, 0, taken);
        EXPECT_TRUE(archive.addPage(form.document.getPage(1)));
        fillIn(letter, number, "Ann again");  // the archive stays as it is
        expectNames(archive, 4, 3, number == 2 ? taken + copies : "Name 1 signed\nBoth 1 signed\n" + taken);
    }
    EXPECT_TRUE(letter.deletePage(3));
    EXPECT_TRUE(letter.deletePage(2));
    EXPECT_TRUE(letter.addPage(form.document.getPage(1)));
    letter.getPage(1)->getResource();
    expectNames(letter, 0, 3, fields);
    EXPECT_EQ(countOf(saved(letter, false), "(Ann"), 0);
    expectNames(form.document, 0, 3, fields);
}

// A program fills in a template of two pages for one customer after the other, and saves all letters at the
// end. "A2" stands for adding page 2 when the template is filled in for A, "-1" for adding page 1 when nobody
// has filled it in, "A=1" for adding the first of the letters once more, "!1" for asking for its annotations,
// and "<1" for deleting it. At the end, the template is filled in for Z. Pages follow it as long as none is
// added again; then only blank ones do.
TEST(AddedPages, SayWhatTheirTemplateSaid) {
    PdfBuilder pdf = textPages("A", 2);
    pdf.objects[3].insert(2, "/Annots[80 0 R 81 0 R 82 0 R]");
    pdf.objects[5].insert(2, "/Annots 87 0 R");
    pdf.objects[87] = "[83 0 R 84 0 R 85 0 R]";
    pdf.objects[86] = "<</FT/Tx/T(Both)/V(-)/Kids[82 0 R 85 0 R]>>";
    for (const int note : {80, 83}) {
        const std::string name = std::to_string(note);
        pdf.objects[note] = "<</Subtype/Text/Contents(-)/Rect[0 0 9 9]>>";
        pdf.objects[note + 1] = "<</Subtype/Widget/FT/Tx/T(" + name + ")/V(-)/Rect[9 0 18 9]>>";
        pdf.objects[note + 2] = "<</Subtype/Widget/Parent 86 0 R/Rect[18 0 27 9]>>";
    }
    PdfBuilder tree = pdf;  // in many forms, all fields stand below one
    tree.objects[88] = "<</T(Form)/Kids[81 0 R 84 0 R 86 0 R]>>";
    for (const int field : {81, 84, 86}) {
        tree.objects[field].insert(2, "/Parent 88 0 R");
    }
    // The note of a page, its own field, and the field that both pages have.
    const auto partsOf = [](PDFDocument& document, int number) {
        const auto& annotations = objectAs<PDFObjectArray>(document.getPage(number)->getAnnots())->elements;
        const auto part = [&](std::size_t i) {
            return followed<PDFDictionary>(annotations.at(i).get(), &document);
        };
        return std::array{std::pair(part(0), "/Contents"), std::pair(part(1), "/V"),
                          std::pair(entry<PDFDictionary>(part(2), "/Parent", &document), "/V")};
    };
    const struct {
        const char* steps;
        const char* letters;
        bool hasForm = true;  // some programs copy pages without their form
    } cases[] = {
        {"A1", "ZZZ "},
        {"A1 B2", "ZZZ ZZZ "},
        {"A1 B2 C1", "AAA BBB CCC "},
        {"A1 B1 B2 C1", "AAA BBB BBB CCC "},
        {"-1 A2 B2", "ZZZ AAA BBB "},
        {"-1 A=1", "ZZZ AAA "},
        {"A1 B1 C1", "AAA BBB CCC "},
        {"-1 B1", "--- BBB "},
        {"A1 A2 B1 C1 C2", "AAA AAA BBB CCC CCC "},
        {"A1 B2 C1 C2", "AAA BBB CCC CCC "},
        {"A1 A2 <1 B1 B2 C1", "AAA BBB BBB CCC "},
        {"A1 A2 !1 B1", "AAA AAA BBB "},
        {"-2 A1 A2", "--- AAA AAA "},
        {"A1 A2 B1 B2 C1", "AAA AAA BBB BBB CCC ", false},
    };
    for (std::size_t i = 0; i < 2 * std::size(cases); ++i) {
        const auto& [steps, letters, hasForm] = cases[i / 2];
        const bool isTree = i % 2 != 0;
        SCOPED_TRACE(std::string(steps) + (isTree ? ", with all fields below one" : ""));
        PdfBuilder& source = isTree ? tree : pdf;
        source.objects[1] = "<</Type/Catalog/Pages 2 0 R";
        source.objects[1] += !hasForm ? ">>"
                             : isTree ? "/AcroForm<</Fields[88 0 R]>>>>"
                                      : "/AcroForm<</Fields[81 0 R 84 0 R 86 0 R]>>>>";
        LoadedFile form(source.build());
        const auto fillIn = [&](char customer) {
            for (const int number : {1, 2}) {
                for (const auto& [part, key] : partsOf(form.document, number)) {
                    part->put(key, new PDFString(std::string_view(&customer, 1)));
                }
            }
        };
        PDFDocument made;
        std::istringstream words(steps);
        for (std::string step; words >> step;) {
            if (step[0] == '<') {
                EXPECT_TRUE(made.deletePage(step[1] - '0'));
                continue;
            }
            if (step[0] == '!') {
                EXPECT_TRUE(made.getPage(step[1] - '0')->getAnnots());
                continue;
            }
            if (step[0] != '-') {
                fillIn(step[0]);
            }
            const int number = step.back() - '0';
            EXPECT_TRUE(made.addPage((step[1] == '=' ? made : form.document).getPage(number)));
        }
        fillIn('Z');
        LoadedFile result(saved(made, false));
        std::string found;
        for (int number = 1; number <= result.document.getPageNum(); ++number) {
            for (const auto& [part, key] : partsOf(result.document, number)) {
                found += entry<PDFString>(part, key, &result.document)->bytes();
            }
            found += ' ';
            const auto* const annotations =
                objectAs<PDFObjectArray>(result.document.getPage(number)->getAnnots());
            expectAmongKids(annotations->elements[1].get(), result.document);
            expectAmongKids(annotations->elements[2].get(), result.document);
        }
        EXPECT_EQ(found, letters);
    }
}

// Programs look for the fields of the first letter by their names. In many forms, all fields stand below one.
TEST(AddedPages, KeepTheNamesOfTheirFields) {
    PdfBuilder pdf = textPages("A", 2);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[80 0 R]>>>>";
    pdf.objects[3].insert(2, "/Annots[81 0 R]");
    pdf.objects[5].insert(2, "/Annots[82 0 R]");
    pdf.objects[80] = "<</T(Form)/Kids[81 0 R 82 0 R]>>";
    pdf.objects[81] = "<</Subtype/Widget/FT/Tx/T(Name)/Parent 80 0 R/Rect[0 0 9 9]>>";
    pdf.objects[82] = "<</Subtype/Widget/FT/Tx/T(Sum)/Parent 80 0 R/Rect[0 0 9 9]>>";
    LoadedFile form(pdf.build());
    PDFDocument letters;
    for (const char* const customer : {"Ann", "Bob"}) {
        dictionaryOf(form.document, 81).put("/V", new PDFString(customer));
        EXPECT_TRUE(letters.addPage(form.document.getPage(1)));
    }
    LoadedFile result(saved(letters, false));
    EXPECT_EQ(fieldsOf(result.document), "Form 1\nForm+0000000001 1\n");
}

// The pages have one field in common.
TEST(AddedPages, OfLongFormsTakeLittleMemory) {
    constexpr int count = 5000, first = 20'000;
    PdfBuilder pdf = PdfBuilder::withPages(count);
    std::string widgets;
    for (int page = 0; page < count; ++page) {
        const std::string widget = std::to_string(first + page) + " 0 R ";
        pdf.objects[3 + 2 * page].insert(2, "/Annots[" + widget + "]");
        pdf.objects[first + page] = "<</Subtype/Widget/Parent 19999 0 R/Rect[0 0 9 9]>>";
        widgets += widget;
    }
    pdf.objects[19'999] = "<</FT/Tx/T(Name)/Kids[" + widgets + "]>>";
    LoadedFile form(pdf.build());
    dictionaryOf(form.document, 19'999).put("/V", new PDFString("Ann"));
    PDFDocument made;
    const long before = peakOfMemory();
    addPages(made, form.document);
    EXPECT_LT(peakOfMemory() - before, 800 << 10);
}

// A program puts a numbered page between the others. Looking at thousands of pages again with each of these
// would take minutes.
TEST(AddedPages, SoonStopFollowingInLongRuns) {
    PdfBuilder pdf = textPages("A", 2);
    for (const int page : {3, 5}) {
        pdf.objects[page].insert(2, "/Annots[" + std::to_string(80 + page) + " 0 R]");
        pdf.objects[80 + page] = "<</Subtype/Text/Rect[0 0 9 9]>>";
    }
    LoadedFile source(pdf.build());
    PDFDocument made;
    dictionaryOf(source.document, 85).put("/Contents", new PDFString("then"));
    for (int number = 1; number <= 30; ++number) {
        dictionaryOf(source.document, 83).setValue("/Number", number);
        EXPECT_TRUE(made.addPage(source.document.getPage(1)));
        if (number == 2) {
            EXPECT_TRUE(made.addPage(source.document.getPage(2)));
        }
    }
    dictionaryOf(source.document, 85).put("/Contents", new PDFString("now"));
    EXPECT_EQ(countOf(saved(made, false), "(then)"), 1);
}

// A program may go on with its letters when the template can't be read for the next one.
TEST(AddedPages, OutliveFailures) {
    PdfBuilder pdf = textPages("A", 1);
    pdf.objects[3].insert(2, "/CropBox 61 0 R");
    pdf.objects[61] = "[0 0 99 99]";
    // The box is far from all other objects, so that it is read by itself.
    pdf.objects[60] = pdf.objects[62] = streamObject("", std::string(20'000, ' '));
    failAtEveryPoint("the next letter", [file = pdf.build()](Faults& faults) {
        FaultyInput input(faults, file);
        PDFDocument form, letters;
        if (form.load(input) != LOAD_DONE || !letters.addPage(form.getPage(1))) {
            throw Failure(Failure::READING, "no template");
        }
        form.getPage(1)->getPageDic()->setValue("/Mark", 1);
        try {
            letters.addPage(form.getPage(1));
        } catch (const Failure&) {
            input.clear();
        }
        float width = 0, height = 0;
        letters.getPageSize(width, height, 1);
        return std::to_string(width);
    });
}

TEST(AddedPages, FileKeys) {
    EXPECT_EQ(hashFileKey(""), 0);
    EXPECT_EQ(hashFileKey("abc"), 0x6783);
    PdfBuilder pdf = textPages("A", 2);
    pdf.trailer += "/ID[<0102><03>]";
    const std::string file = pdf.build();
    LoadedFile a(file);
    CFileKey key;
    a.document.getPDFFile(key);
    EXPECT_EQ(std::string(key.fileId.data(), 4), std::string("\1\2\3\0", 4));
    EXPECT_EQ(key.fileLength, static_cast<int>(file.size()));
    EXPECT_EQ(key.filePages, 2);
    EXPECT_EQ(key.infoHash, 0);
}
