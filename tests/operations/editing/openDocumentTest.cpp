/*
 * Checks how a toolkit opens, queries and writes PDF files, with passwords, settings and failures.
 * Most tests start from the same two-page PDF built in memory, protect it with "u" as user
 * password and "o" as owner password where rights matter, and hand it to a toolkit. Results are
 * judged from outside the toolkit under test: the written bytes are parsed again by infoOf() and
 * protectionOf(), or by the qpdf program. Failing calls are compared by the number codeOf()
 * returns, with 0 for a call that succeeds.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <functional>

#include "openToolkit.h"
#include "operations/editing/collections.h"
#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;
using testing::HasSubstr;

namespace {

// The catalog is replaced so that the file carries settings of its own, which a later test looks
// for in the output. Object 5 is the second page, so the open action leads to page 2.
std::string document() {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.header = "%PDF-1.4";
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/ViewerPreferences<</HideMenubar true>>/OpenAction[5 0 R/FitH 9]>>";
    return pdf.build();
}

}  // namespace

// Runs eleven ways to open a file against five ways to write one. Every input is tried once, and
// the outputs are reused in turn: input 7 goes with output 2, and input 10 with output 0.
TEST(OpenDocument, TakesEveryFormOfInputAndOutput) {
    const TemporaryFolder folder;
    const std::string path = folder.file("a.pdf"), result = folder.file("b.pdf");
    // Copies each char into one UTF-16 unit, which is right only while the folder's path is plain
    // ASCII.
    const std::u16string widePath(path.begin(), path.end()), wideResult(result.begin(), result.end());
    writeFile(path, protectPdf(document(), "u", "o"));
    // Five of the inputs share this stream, so opening must work again on a stream that an earlier
    // round has already read.
    std::ifstream in(path, std::ios::binary);
    // The password is the single byte "o", given by the length 1 in the calls. The extra "!" would
    // make it wrong if the toolkit read up to the terminating zero instead.
    const auto* const bytes = reinterpret_cast<const unsigned char*>("o!");
    QmToolkit toolkit;
    const std::function<void()> inputs[] = {
        [&] { toolkit.inputOutline(path.c_str(), "o"); },
        [&] { toolkit.inputOutline(widePath.c_str(), u"o"); },
        [&] { toolkit.inputOutline(path, "o"); },
        [&] { toolkit.inputOutline(widePath, u"o"); },
        [&] { toolkit.inputOutline(in, std::string("o")); },
        [&] { toolkit.inputOutline(in, std::u16string(u"o")); },
        [&] { toolkit.inputOutline(in, "o"); },
        [&] { toolkit.inputOutline(in, u"o"); },
        [&] { toolkit.inputOutline(path.c_str(), bytes, 1); },
        [&] { toolkit.inputOutline(widePath.c_str(), bytes, 1); },
        [&] { toolkit.inputOutline(in, bytes, 1); },
    };
    const std::function<void()> outputs[] = {
        [&] { toolkit.outputOutline(result.c_str(), {}); },
        [&] { toolkit.outputOutline(wideResult.c_str(), {}); },
        [&] { toolkit.outputOutline(result, {}); },
        [&] { toolkit.outputOutline(wideResult, {}); },
        [&] {
            // The stream is local to the lambda, so its destructor flushes and closes the file
            // before the test reads it.
            std::ofstream out(result, std::ios::binary);
            toolkit.outputOutline(out, {});
        },
    };
    for (std::size_t i = 0; i < std::size(inputs); ++i) {
        SCOPED_TRACE(i);
        inputs[i]();
        EXPECT_EQ(toolkit.getOutlineMaxpage(), 2);
        outputs[i % std::size(outputs)]();
        EXPECT_EQ(infoOf(readFile(result)).getMaxPageNumber(), 2);
        // Without this, a round that wrote nothing could pass on the file left by the round
        // before.
        std::filesystem::remove(result);
    }
}

// Opens the file with the user password, which allows queries but no changes. The same two lists
// of calls then run a second time without a document, so they must stay free of anything that
// depends on the first run.
TEST(OpenDocument, NeedsADocumentAndItsOwner) {
    OpenToolkit open(protectPdf(document(), "u", "o"), "u");
    QmToolkit& toolkit = open.toolkit;
    QmOutlineInfo outline;
    QmAnnotInfo annotation;
    annotation.setAnnotType(ANNOT_TYPE_TEXT);
    float size = 0;
    QmStringObject texts;
    texts.push("a");
    // The file has no bookmarks, yet asking for them counts as success: finding nothing isn't an
    // error.
    const std::function<void()> queries[] = {
        [&] { toolkit.getOutlineMaxpage(); },      [&] { toolkit.getOutlinePaperSize(1, size, size); },
        [&] { toolkit.getOutlineRotate(1); },      [&] { toolkit.getOutlineMaxIndex(); },
        [&] { toolkit.enumOutline(0, outline); },  [&] { toolkit.nextOutline(outline); },
        [&] { toolkit.enumAnnot(1, annotation); }, [&] { toolkit.nextAnnot(annotation); },
        [&] { toolkit.enumAnnot(0, annotation); },
    };
    // Writing is among the changes, so even an unedited copy needs the owner password.
    const std::function<void()> changes[] = {
        [&] { toolkit.modifyOutline(outline); },     [&] { toolkit.deleteOutline(0); },
        [&] { toolkit.addOutline(outline); },        [&] { toolkit.insertOutline(1, outline); },
        [&] { toolkit.appendOutline(1, outline); },  [&] { toolkit.createAnnot(1, annotation); },
        [&] { toolkit.modifyAnnot(1, annotation); }, [&] { toolkit.deleteAnnot(1, annotation); },
        [&] { toolkit.deleteAllAnnots(0); },         [&] { open.write(); },
    };
    for (const auto& query : queries) {
        EXPECT_EQ(codeOf(query), 0);
    }
    for (const auto& change : changes) {
        EXPECT_EQ(codeOf(change), 3002);
    }
    // Pages count from 1, so in this file of two pages both 3 and 0 are out of range.
    EXPECT_EQ(codeOf([&] { toolkit.getOutlineRotate(3); }), 161);
    EXPECT_EQ(codeOf([&] { toolkit.getOutlinePaperSize(0, size, size); }), 161);

    // A copied toolkit doesn't take over the open document, while the one it was copied from keeps
    // it.
    QmToolkit copy(toolkit);
    EXPECT_EQ(codeOf([&] { copy.getOutlineMaxpage(); }), 160);
    EXPECT_EQ(codeOf([&] { toolkit.inputOutline(open.source, "x"); }), 5002);  // closes the old document
    for (const auto& query : queries) {
        EXPECT_EQ(codeOf(query), 160);
    }
    // The changes gave 3002 before and give 160 now, so a missing document is reported ahead of
    // missing owner rights.
    for (const auto& change : changes) {
        EXPECT_EQ(codeOf(change), 160);
    }
    EXPECT_EQ(codeOf([&] { toolkit.addEncryptDictionaryData("a", texts); }), 160);
    std::istringstream rubbish("rubbish");
    EXPECT_EQ(codeOf([&] { toolkit.inputOutline(rubbish, ""); }), 1000);
    EXPECT_EQ(codeOf([&] { toolkit.inputOutline("/nowhere/a.pdf", ""); }), 1005);
}

// Compares an output that keeps the document's own settings with one that replaces them. The two
// rounds differ in web optimization alone, which must not disturb the other settings.
TEST(OpenDocument, HasTheSettingsOfEachOutput) {
    OpenToolkit open(protectPdf(document(), "u", "o"), "o");
    // With both switches off, the output keeps the protection and the viewer settings of the
    // source, as the checks on `kept` show.
    QmFileInfo silent;
    silent.setDocInfo(false);
    silent.setEncryption(false);
    QmFileInfo settings;
    settings.setStringData(STRING_TITLE, "Edited");
    settings.setPageLayout(PAGE_LAYOUT_TWO_PAGE_LEFT);
    settings.setViewPreference(1);
    settings.setHaveUserPassword(true);
    settings.setUserPassword("new");
    for (const bool optimized : {false, true}) {
        SCOPED_TRACE(optimized);
        const std::string kept = open.write(silent);
        EXPECT_TRUE(kept.starts_with("%PDF-1.4"));
        EXPECT_EQ(protectionOf(kept, "u"), "R3 P-4 user");
        EXPECT_EQ(infoOf(kept, "o").getViewPreference(), 2);
        EXPECT_EQ(infoOf(kept, "o").getOpenFirstPage(), 2);
        EXPECT_EQ(infoOf(kept, "o").getOpenActionFirstPage(), OPEN_ACTION_FIT_WIDTH);

        settings.setWebOptimize(optimized);
        // A new toolkit takes the changed settings, so that `open` sees nothing but silent writes
        // during the loop.
        OpenToolkit fresh(protectPdf(document(), "u", "o"), "o");
        const std::string file = fresh.write(settings);
        EXPECT_TRUE(file.starts_with("%PDF-1.5"));
        // Just a user password was set, so it also opens the file as owner. In `kept`, where the
        // owner password differs, "u" opens it as user only.
        EXPECT_EQ(protectionOf(file, "new"), "R3 P-4 owner user");
        const QmFileInfo info = infoOf(file, "new");
        EXPECT_EQ(info.getStringData(STRING_TITLE), "Edited");
        EXPECT_EQ(info.getPageLayout(), PAGE_LAYOUT_TWO_PAGE_LEFT);
        EXPECT_EQ(info.getViewPreference(), 1);
        EXPECT_EQ(info.getWebOptimize(), optimized);
    }
    // The protection that was chosen for one output doesn't apply to the next.
    QmFileInfo noProtection;
    // Default settings remove the protection from this output. The silent write after it still has
    // the old one, so the held document itself wasn't changed.
    EXPECT_EQ(protectionOf(open.write(noProtection), ""), "plain");
    EXPECT_EQ(protectionOf(open.write(silent), "u"), "R3 P-4 user");
}

TEST(OpenDocument, LeavesOldFilesWhenAnOutputFails) {
    const TemporaryFolder folder;
    OpenToolkit open(document());
    // On Linux /dev/full can be opened but refuses every write, so this reaches the failure while
    // writing. The next call fails earlier, because the folder "none" doesn't exist.
    EXPECT_EQ(codeOf([&] { open.toolkit.outputOutline("/dev/full", {}); }), 1003);
    EXPECT_EQ(codeOf([&] { open.toolkit.outputOutline(folder.file("none/a.pdf"), {}); }), 1003);
    std::ofstream closed;
    EXPECT_EQ(codeOf([&] { open.toolkit.outputOutline(closed, {}); }), 1003);
    writeFile(folder.file("old.pdf"), "old");
    QmFileInfo impossible;
    impossible.setHaveUserPassword(true);
    // Forty characters are more than the 32 bytes that a password of this kind of protection can
    // use. The settings have to be refused before the target is opened for writing, since opening
    // would already empty the old file.
    impossible.setUserPassword(std::string(40, 'x'));
    EXPECT_EQ(codeOf([&] { open.toolkit.outputOutline(folder.file("old.pdf"), impossible); }), 3001);
    EXPECT_EQ(readFile(folder.file("old.pdf")), "old");
}

// Custom entries are collected first and show up in the encryption dictionary of the next output.
// A single text becomes a string and several become an array.
TEST(OpenDocument, AddsEntriesToTheProtection) {
    OpenToolkit open(document());
    QmToolkit& toolkit = open.toolkit;
    QmStringObject none, one, three, empty;
    one.push("single");
    three.push(u"first");
    three.push("second");
    three.push("third");
    empty.push("");
    empty.push("");
    std::istringstream stream("streamed");
    QmStreamObject streams;
    streams.push(stream);
    QmStreamObject noStreams;
    // An object without any text or stream is refused, and so is the name O, which the standard
    // protection uses for its own data. The slash before a name is optional.
    EXPECT_FALSE(toolkit.addEncryptDictionaryData("None", none));
    EXPECT_FALSE(toolkit.addEncryptDictionaryData(u"None", noStreams));
    EXPECT_FALSE(toolkit.addEncryptDictionaryData("/O", one));
    EXPECT_FALSE(toolkit.addEncryptDictionaryData("O", streams));
    EXPECT_TRUE(toolkit.addEncryptDictionaryData("One", one));
    EXPECT_TRUE(toolkit.addEncryptDictionaryData(u"/Three", three));
    EXPECT_TRUE(toolkit.addEncryptDictionaryData(std::string("Empty"), empty));
    EXPECT_TRUE(toolkit.addEncryptDictionaryData(std::string("Stream"), streams));
    // The source file is unprotected, so without this password the output would have no encryption
    // dictionary to hold the entries.
    QmFileInfo settings;
    settings.setHaveUserPassword(true);
    settings.setUserPassword("u");
    const std::string file = open.write(settings);
    EXPECT_EQ(protectionOf(file, "u"), "R3 P-4 owner user");

    const TemporaryFolder folder;
    writeFile(folder.file("a.pdf"), file);
    const std::string trailer =
        runTool({"qpdf", "--password=u", "--show-object=trailer", folder.file("a.pdf")}).output;
    // Skips the nine characters of "/Encrypt " and reads up to the next space. From "/Encrypt 12 0
    // R" this takes "12", the object that qpdf is then asked to show.
    const std::size_t at = trailer.find("/Encrypt ") + 9;
    const std::string number = trailer.substr(at, trailer.find(' ', at) - at);
    const std::string entries =
        runTool({"qpdf", "--password=u", "--show-object=" + number, folder.file("a.pdf")}).output;
    for (const char* const expected :
         {"/One (single)", "/Three [ (first) (second) (third) ]", "/Empty ()", "/Stream (streamed)"}) {
        EXPECT_THAT(entries, HasSubstr(expected));
    }
    toolkit.outputTopPagePreviewData("a", "b", "c", 1);
}
