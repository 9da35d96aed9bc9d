#include "mergedFile.h"
#include "pdfbase/copy/fileKey.h"

using namespace PDF_Base;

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
    // What each was given since has the same number, and is its own.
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
    // New documents have nothing in common, however alike.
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
    EXPECT_THROW(saved(b.document, true), std::exception);  // the source's bytes cannot hold them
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
