/*
 * Checks a PDFDocument from outside: how it numbers new objects, what it answers with nothing
 * loaded, what a second load() leaves of the first, and which version it reports. Files come from
 * PdfBuilder and pass through string streams, so a test can change single objects or the header
 * before it loads them. Other tests load and save with streams set to throw, and with a target
 * that can't be written.
 */
#include "pdfbase/document/document.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "pdfbase/document/openedDocument.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "support/pdfBuilder.h"

using namespace PDF_Base;

TEST(Document, NewOneNumbersItsObjects) {
    PDFDocument document;
    for (const unsigned number : {1U, 2U, 3U}) {
        const auto object = makeObject<PDFDictionary>();
        const auto reference = document.addObject(object.get());
        EXPECT_EQ(reference->getReference(), IndirectObj(number, 0));
        EXPECT_EQ(reference->getDoc(), &document);
        // The document hands back the very object that was added, not a copy of it.
        EXPECT_EQ(document.parseIndirectObj(reference.get()), object.get());
    }
    // With nothing loaded, the getters answer with null or 0. Only the encryption settings exist
    // from the start.
    EXPECT_EQ(document.getCatalog(), nullptr);
    EXPECT_EQ(document.getFileInfo(), nullptr);
    EXPECT_EQ(document.getIstream(), nullptr);
    EXPECT_EQ(document.getPage(1), nullptr);
    EXPECT_EQ(document.getPageNum(), 0);
    EXPECT_NE(document.getEncrypt(), nullptr);
    EXPECT_EQ(document.getPDFUserInfo(), nullptr);
    EXPECT_EQ(document.createFont(u"", 400, false, false, false), nullptr);
}

TEST(Document, LoadedOne) {
    PdfBuilder builder = PdfBuilder::withPages(2);
    // The preamble stands in front of the header, and getPDFUserInfo() returns it unchanged.
    builder.preamble = "mail header\n";
    std::istringstream first(builder.build());
    PDFDocument document;
    ASSERT_EQ(document.load(first), LOAD_DONE);
    EXPECT_STREQ(document.getPDFUserInfo(), "mail header\n");
    for (const std::string& unreadable : {std::string(), std::string("%PDF-1.0\n"), std::string(12, '\n'),
                                          std::string(1024, 'x'), std::string("%PDF-")}) {
        EXPECT_FALSE(document.setPDFUserInfo(unreadable));
    }
    // A refused text leaves the earlier one in place.
    EXPECT_STREQ(document.getPDFUserInfo(), "mail header\n");
    EXPECT_EQ(document.getIstream(), &first);
    PDFIndirect catalog(1, 0, &document);
    EXPECT_EQ(document.getSourceFileIndPos(&catalog), -1);
    EXPECT_EQ(document.getPage(0), nullptr);
    EXPECT_EQ(document.getPage(3), nullptr);
    // Two pages take the numbers 1 to 6: the catalog, the page tree, and a page and its contents
    // twice. The next free number is 7. For the five pages below it is 2 + 5 * 2 + 1 = 13, so the
    // object added here no longer counts.
    EXPECT_EQ(document.addObject(new PDFDictionary)->getNumber(), 7U);

    // A second load() forgets the first document.
    std::istringstream second(PdfBuilder::withPages(5).build());
    ASSERT_EQ(document.load(second), LOAD_DONE);
    EXPECT_EQ(document.getPageNum(), 5);
    EXPECT_EQ(document.getPDFUserInfo(), nullptr);
    EXPECT_EQ(document.addObject(new PDFDictionary)->getNumber(), 13U);
}

TEST(Document, UsesStreamsThatThrow) {
    const std::string file = PdfBuilder::withPages(2).build();
    const std::size_t references = file.rfind("startxref");
    // The second source gives a wrong place for its cross references, so it has to be rebuilt.
    // Reading then takes another path, which must cope with the same streams.
    for (const std::string& source : {file, file.substr(0, references) + "startxref\n7\n%%EOF\n"}) {
        std::istringstream input(source);
        std::ostringstream output;
        for (std::ios* const stream : {static_cast<std::ios*>(&input), static_cast<std::ios*>(&output)}) {
            // With these settings, merely reaching the end of the input throws. The hexadecimal
            // flag would spoil numbers that are read or written through the stream as decimal
            // ones.
            stream->exceptions(std::ios::failbit | std::ios::badbit | std::ios::eofbit);
            stream->setf(std::ios::hex, std::ios::basefield);
        }
        {
            // The block ends the life of the opened document before the streams are checked, so
            // changes to their settings must have been undone by then.
            OpenedDocument opened(input, {}, OpenedFor::REWRITING);
            ASSERT_EQ(opened.result(), LOAD_DONE);
            EXPECT_EQ(opened.isRebuilt(), source != file);
            EXPECT_EQ(opened.pageCount(), 2);
            opened.document().save(output, false);
        }
        std::istringstream written(output.str());
        PDFDocument document;
        EXPECT_EQ(document.load(written), LOAD_DONE);
        EXPECT_EQ(document.getPageNum(), 2);
        for (std::ios* const stream : {static_cast<std::ios*>(&input), static_cast<std::ios*>(&output)}) {
            EXPECT_EQ(stream->exceptions(), std::ios::failbit | std::ios::badbit | std::ios::eofbit);
            EXPECT_TRUE(stream->flags() & std::ios::hex);
        }
    }

    std::istringstream source(file);
    PDFDocument document;
    ASSERT_EQ(document.load(source), LOAD_DONE);
    // On Linux, each write to this device fails as if the disk were full. The save has to report
    // that with the library's own Failure, not with the exception of the stream, and must leave
    // the stream's settings as they were.
    std::ofstream full("/dev/full");
    full.exceptions(std::ios::failbit | std::ios::badbit);
    EXPECT_THROW(document.save(full, false), Failure);
    EXPECT_EQ(full.exceptions(), std::ios::failbit | std::ios::badbit);
}

TEST(Document, Versions) {
    const struct {
        const char* text;
        // The code is 100 plus the digit behind "1.", so 1.4 gives 104. The percent sign may be
        // missing, but not "PDF-". Other texts, version 2.0 and null give 0.
        int code;
    } codes[] = {{"%PDF-1.0", 100}, {"%PDF-1.4", 104}, {"PDF-1.7", 107},
                 {"1.4", 0},        {"%PDF-2.0", 0},   {nullptr, 0}};
    for (const auto& c : codes) {
        EXPECT_EQ(PDFDocument().CheckPDFVersion(c.text), c.code);
    }
    // The header says 1.3. The catalog's /Version counts only when it is higher and well formed,
    // so 1.6 wins, while 1.2, 1.60 and 2.0 leave 1.3 in force.
    const struct {
        const char* catalog;
        const char* version;
    } versions[] = {{"/1.6", "%PDF-1.6"}, {"/1.2", "%PDF-1.3"}, {"/1.60", "%PDF-1.3"}, {"/2.0", "%PDF-1.3"}};
    for (const auto& c : versions) {
        PdfBuilder builder = PdfBuilder::withPages(1);
        builder.header = "%PDF-1.3";
        builder.objects[1] = std::string("<</Type/Catalog/Pages 2 0 R/Version ") + c.catalog + ">>";
        std::istringstream file(builder.build());
        PDFDocument document;
        ASSERT_EQ(document.load(file), LOAD_DONE);
        EXPECT_EQ(document.getVersion(), c.version);
        EXPECT_EQ(document.CheckDestFilePDFVersion(), document.CheckSourceFilePDFVersion());
        document.setVersion("%PDF-1.7");
        EXPECT_EQ(document.CheckPDFVersion(), 107);
        // setVersion() changes the code that CheckPDFVersion() returns, but not the version that
        // was read from the file.
        EXPECT_EQ(document.getVersion(), c.version);
    }
}

TEST(Document, LaterVersionsStay) {
    PdfBuilder builder = PdfBuilder::withPages(1);
    builder.header = "%PDF-2.0";
    // The lower version in the catalog must not replace the 2.0 of the header.
    builder.objects[1] = "<</Type/Catalog/Pages 2 0 R/Version/1.7>>";
    const std::string later = builder.build();
    builder.header = "%PDF-x.0";
    const std::string unknown = builder.build();
    for (const bool isProtected : {false, true}) {
        std::istringstream source(later), none(unknown);
        PDFDocument document;
        document.acceptLaterVersions();
        ASSERT_EQ(document.load(source), LOAD_DONE);
        EXPECT_EQ(document.getVersion(), "%PDF-2.0");
        // The codes end at 107, so a later version is reported as 1.7 here, while getVersion()
        // keeps the real text.
        EXPECT_EQ(document.CheckSourceFilePDFVersion(), 107);
        // Encryption must not change the version in the header either.
        if (isProtected) {
            document.getEncrypt()->setUserPwd(reinterpret_cast<const unsigned char*>("a"), 1);
        }
        std::ostringstream whole;
        document.save(whole, false);
        EXPECT_TRUE(whole.str().starts_with("%PDF-2.0\n"));
        PDFDocument other;
        other.acceptLaterVersions();
        // Accepting later versions doesn't mean accepting a header without a version number.
        EXPECT_EQ(other.load(none), LOAD_NO_PDF);
    }
}
