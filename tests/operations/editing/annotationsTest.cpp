/*
 * Checks how annotations are created, listed, changed and deleted through the toolkit, and what of
 * them is found again in the written file. A QmAnnotInfo carries the values, and createAnnot() or
 * enumAnnot() also ties it to one annotation, which modifyAnnot() and deleteAnnot() then act on.
 * enumAnnot() starts the listing of a page and nextAnnot() continues it, so their order matters.
 * Results are judged by the values read back, by the rendered picture of a page, or by external
 * tools. The tie between an info and its annotation ends when the document is closed.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "openToolkit.h"
#include "pdfbase/codecs/filterChain.h"
#include "support/environmentVariable.h"
#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"
#include "support/shownPages.h"
#include "support/texts.h"

using namespace QMPlexaCP;

namespace {

// Object 3 is the dictionary of page 1. Inserting 2 characters before its end puts the array in
// front of the closing ">>". Without an argument the page gets an empty /Annots array.
std::string twoPages(const std::string& annotations = "") {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[3].insert(pdf.objects[3].size() - 2, "/Annots[" + annotations + "]");
    return pdf.build();
}

// Fills fields for several kinds at once, so that the same info can be used with each type. The
// rectangle is given as left, top, right, bottom, and 80 lies above 40. "Unknown" is no icon name
// that is kept: it is read back as "Note" further down.
QmAnnotInfo described(ANNOT_TYPE type, const std::string& contents = "text") {
    QmAnnotInfo info;
    info.setAnnotType(type);
    info.setCommRect(20, 80, 60, 40);
    info.setCommContents(contents);
    info.setCommBorderStyle(BORDER_SOLID);
    info.setCommBorderWidth(3);
    info.setCommColor(1, 0, 0);
    info.setStampIconName("SBFinal");
    info.setTextIconName("Unknown");
    return info;
}

// Gives one entry for each annotation, in the order of the page, as the number of its type and its
// contents, such as "2 a". A page that doesn't exist gives an empty list, just like a page without
// annotations.
std::vector<std::string> listed(QmToolkit& toolkit, int page) {
    std::vector<std::string> found;
    QmAnnotInfo info;
    for (bool isFound = toolkit.enumAnnot(page, info); isFound; isFound = toolkit.nextAnnot(info)) {
        found.push_back(std::to_string(info.getAnnotType()) + " " + info.getCommContents());
    }
    // The call that finds nothing more has to reset the info. Otherwise a caller would still see
    // the values of the last annotation after the loop.
    EXPECT_EQ(info.getAnnotType(), ANNOT_TYPE_NONE);
    EXPECT_EQ(info.getCommContents(), "");
    return found;
}

using Names = std::vector<std::string>;

}  // namespace

TEST(Annotations, AreMadeChangedTurnedAndDeleted) {
    // The page without annotations is the measure for both ends of the test: a new annotation has
    // to change this picture, and its deletion has to bring it back.
    const std::string empty = picture(twoPages(), 1);
    const ANNOT_TYPE types[] = {ANNOT_TYPE_LINK, ANNOT_TYPE_TEXT, ANNOT_TYPE_STAMP,
                                ANNOT_TYPE_FILE_ATTACHMENT};
    for (const ANNOT_TYPE type : types) {
        SCOPED_TRACE(type);
        OpenToolkit open(twoPages());
        QmToolkit& toolkit = open.toolkit;
        const std::string number = std::to_string(type);
        std::istringstream content("attached");
        QmAnnotInfo info = described(type);
        info.readAttachedFile(content);
        // A stream has no path from which a name could be taken, so the caller sets one.
        info.setAttachedFileName("C:\\data\\report.xls", FILE_SYSTEM_ANY);
        ASSERT_TRUE(toolkit.createAnnot(1, info));
        EXPECT_EQ(listed(toolkit, 1), Names{number + " text"});
        const std::string made = picture(open.write(), 1);
        EXPECT_NE(made, empty);

        info.setCommRect(60, 60, 90, 20);
        info.setCommContents("changed");
        // The annotation is on page 1, so naming page 2 is refused. The refusal must leave the
        // info usable, because the next line changes the same annotation with it.
        EXPECT_FALSE(toolkit.modifyAnnot(2, info));
        EXPECT_TRUE(toolkit.modifyAnnot(1, info));
        EXPECT_EQ(listed(toolkit, 1), Names{number + " changed"});
        EXPECT_NE(picture(open.write(), 1), made);

        // `info` now comes from enumAnnot(), and still stands for the same annotation.
        ASSERT_TRUE(toolkit.enumAnnot(1, info));
        // Picks a type that differs from the present one: a stamp becomes a text note, and the
        // other three become stamps. The contents have to survive the change.
        const ANNOT_TYPE other = type == ANNOT_TYPE_STAMP ? ANNOT_TYPE_TEXT : ANNOT_TYPE_STAMP;
        info.setAnnotType(other);
        EXPECT_TRUE(toolkit.modifyAnnot(1, info));
        EXPECT_EQ(listed(toolkit, 1), Names{std::to_string(other) + " changed"});
        // A copy stands for the same annotation as the info it was made from. Once the annotation
        // is deleted through the copy, the original info has nothing left to act on, and both
        // calls after that return false.
        const QmAnnotInfo copy = info;
        EXPECT_TRUE(toolkit.deleteAnnot(1, copy));
        EXPECT_FALSE(toolkit.deleteAnnot(1, info));
        EXPECT_FALSE(toolkit.modifyAnnot(1, info));
        EXPECT_EQ(picture(open.write(), 1), empty);
    }
}

TEST(Annotations, AreListedBesideOtherKinds) {
    // Of these five, the listing gives the text note, the stamp and the attached file, with the
    // types 2, 3 and 4. The square and the form field are passed over, but they mustn't end the
    // listing early.
    OpenToolkit open(
        twoPages("<</Subtype/Square/Rect[0 0 9 9]>><</Subtype/Text/Rect[0 0 9 9]/Contents(a)>>"
                 "<</Subtype/Widget/Rect[0 0 9 9]>><</Subtype/Stamp/Rect[0 0 9 9]/Contents(b)>>"
                 "<</Subtype/FileAttachment/Rect[0 0 9 9]/Contents(c)>>"));
    QmToolkit& toolkit = open.toolkit;
    EXPECT_EQ(listed(toolkit, 1), (Names{"2 a", "3 b", "4 c"}));
    EXPECT_EQ(listed(toolkit, 2), Names{});
    // Pages 0 and 3 don't exist in a file of two pages. The listing reports that as nothing found
    // and doesn't throw.
    EXPECT_EQ(listed(toolkit, 0), Names{});
    EXPECT_EQ(listed(toolkit, 3), Names{});
    EXPECT_FALSE(toolkit.createAnnot(1, described(ANNOT_TYPE_NONE)));
    EXPECT_FALSE(toolkit.createAnnot(3, described(ANNOT_TYPE_TEXT)));
    // This info was filled by hand and not tied to an annotation. That a text note is on page 1
    // isn't enough to delete it.
    EXPECT_FALSE(toolkit.deleteAnnot(1, described(ANNOT_TYPE_TEXT)));
    EXPECT_TRUE(toolkit.createAnnot(2, described(ANNOT_TYPE_TEXT)));
    EXPECT_FALSE(toolkit.deleteAllAnnots(3));
    EXPECT_FALSE(toolkit.deleteAllAnnots(-1));
    // Here 0 stands for all pages, while it is no page for the listing. The note that was just
    // added to page 2 makes sure that more than the first page is covered.
    EXPECT_TRUE(toolkit.deleteAllAnnots(0));
    EXPECT_EQ(listed(toolkit, 1), Names{});
    EXPECT_EQ(listed(toolkit, 2), Names{});
    // A form field is an annotation too, but deleting all annotations must keep it, or the form
    // would lose its field.
    EXPECT_THAT(open.write(), testing::HasSubstr("/Widget"));
}

TEST(Annotations, KeepWhatWasSaidOfThem) {
    OpenToolkit open(
        twoPages("<</Subtype/Link/Rect[0 0 9 9]/A<</S/JavaScript/JS(run)>>>>"
                 "<</Subtype/Text/Rect[0 0 9 9]/Popup<</Subtype/Popup/Rect[0 0 0 0]/Open true>>>>"));
    QmToolkit& toolkit = open.toolkit;
    QmAnnotInfo script;
    ASSERT_TRUE(toolkit.enumAnnot(1, script));
    // Only the contents change. The action of the link has to stay in the file, which is checked
    // by looking for "(run)" in the output.
    script.setCommContents("a script");
    EXPECT_TRUE(toolkit.modifyAnnot(1, script));
    QmAnnotInfo withWindow;
    // The listing goes on behind the link, although the link was modified in between.
    ASSERT_TRUE(toolkit.nextAnnot(withWindow));
    withWindow.setCommContents("a window without a size");
    EXPECT_TRUE(toolkit.modifyAnnot(1, withWindow));

    QmAnnotInfo link = described(ANNOT_TYPE_LINK);
    link.setLinkType(LINK_ANNOT_OTHER_PDF);
    link.setLinkedFileName("b.pdf", FILE_SYSTEM_ANY);
    link.setLinkViewStyle(VIEW_FIT_H);
    link.setLinkViewParam(50, 0, 0, 0);
    link.setLinkPage(3);
    link.setLinkHighlight(HIGHLIGHT_PUSH);
    EXPECT_TRUE(toolkit.createAnnot(1, link));

    // The lengths 5000 and 500 add up to the 5500 that are checked after reading, so a text that
    // was cut on the way would be noticed.
    QmAnnotInfo note = described(ANNOT_TYPE_TEXT, std::string(5000, 'n'));
    note.setMarkUpText(std::string(500, 'a'));
    note.setMarkUpSubj("subject");
    note.setMarkUpCA(0.5F);
    // Left and right are both 10, so this rectangle has no width. The note is still created, but
    // getPopUpRect() returns false for it after reading.
    note.setPopUpRect(10, 20, 10, 5);
    EXPECT_TRUE(toolkit.createAnnot(2, note));
    note.setPopUpRect(10, 90, 60, 50);
    note.setPopUpOpen(true);
    note.setCommBorderStyle(BORDER_DASHED);
    // A second createAnnot() with the same info adds another annotation and doesn't change the
    // first, so page 2 ends up with two notes.
    EXPECT_TRUE(toolkit.createAnnot(2, note));

    const std::string file = open.write();
    EXPECT_THAT(file, testing::HasSubstr("(run)"));
    // A second toolkit opens the written bytes, so the values below come from the file and not
    // from what the first toolkit holds in memory.
    OpenToolkit again(file);
    QmAnnotInfo read;
    ASSERT_TRUE(again.toolkit.enumAnnot(1, read));
    EXPECT_EQ(read.getCommContents(), "a script");
    ASSERT_TRUE(again.toolkit.nextAnnot(read));
    EXPECT_EQ(read.getCommContents(), "a window without a size");
    EXPECT_TRUE(read.getPopUpOpen());
    // New annotations are listed behind the existing ones, so the link comes third on page 1.
    ASSERT_TRUE(again.toolkit.nextAnnot(read));
    EXPECT_EQ(read.getLinkType(), LINK_ANNOT_OTHER_PDF);
    EXPECT_EQ(read.getLinkedFileName(FILE_SYSTEM_ANY), "b.pdf");
    EXPECT_EQ(read.getLinkViewStyle(), VIEW_FIT_H);
    EXPECT_EQ(read.getLinkPage(), 3);
    EXPECT_EQ(read.getLinkHighlight(), HIGHLIGHT_PUSH);
    EXPECT_EQ(read.getCommBorderStyle(), BORDER_SOLID);
    float left = 0, top = 0, right = 0, bottom = 0;
    ASSERT_TRUE(again.toolkit.enumAnnot(2, read));
    EXPECT_FALSE(read.getPopUpRect(left, top, right, bottom));
    ASSERT_TRUE(again.toolkit.nextAnnot(read));
    EXPECT_TRUE(read.getPopUpRect(left, top, right, bottom));
    EXPECT_EQ(left + top + right + bottom, 10 + 90 + 60 + 50);
    EXPECT_TRUE(read.getPopUpOpen());
    EXPECT_EQ(read.getCommContents().size() + read.getMarkUpText().size(), 5500U);
    // The icon name "Unknown" from described() has become "Note".
    EXPECT_EQ(read.getMarkUpSubj() + read.getTextIconName(), "subjectNote");
    EXPECT_EQ(read.getMarkUpCA(), 0.5F);
    EXPECT_EQ(read.getCommBorderStyle(), BORDER_DASHED);
}

TEST(Annotations, LookTheSameInAnotherDocument) {
    // Each case gives the entries added to the stamp, the rotation of the page, a name to choose
    // before copying, where null leaves the name alone, and whether the copy should look like the
    // source.
    const struct {
        const char* what;
        const char* name;
        int rotation;
        const char* renamed;
        bool isSame;
    } cases[] = {
        {"a stamp of a browser, which has no name", "", 0, nullptr, true},
        {"the same on a turned page", "", 90, nullptr, true},
        {"a seal with a name of ours", "/Name/Approved", 0, nullptr, true},
        {"an unknown name", "/Name/Seal", 270, nullptr, true},
        {"another name was chosen", "", 0, "Final", false},
    };
    for (const auto& [what, name, rotation, renamed, isSame] : cases) {
        SCOPED_TRACE(what);
        PdfBuilder pdf = PdfBuilder::withPages(1);
        std::string& page = pdf.objects[3];
        page.insert(page.size() - 2, "/Rotate " + std::to_string(rotation));
        // Built before the stamp is added, so the target has the same page with the same rotation,
        // only without its annotation.
        const std::string empty = pdf.build();
        page.insert(page.size() - 2, "/Annots[10 0 R]");
        pdf.objects[10] = std::string("<</Subtype/Stamp/F 4/Rect[20 30 80 50]/AP<</N 11 0 R>>") + name + ">>";
        // The appearance draws a second form, which draws the rectangle. Copying must therefore
        // follow references to further objects, not just take the outer stream. The entry
        // /Name/Drawn marks the inner form so that it can be counted in the output.
        pdf.objects[11] =
            streamObject("/Subtype/Form/BBox[0 0 30 10]/Resources<</XObject<</Seal 12 0 R>>>>", "/Seal Do");
        pdf.objects[12] = streamObject("/Subtype/Form/Name/Drawn/BBox[0 0 30 10]", "0 0 1 rg 2 2 20 6 re f");
        const std::string source = pdf.build();

        std::vector<QmAnnotInfo> stamps(2);
        {
            // The source is encrypted, and it is closed at the end of this block, before the
            // stamps are used. The infos must therefore carry the appearance themselves, in a form
            // that can be written to another file.
            OpenToolkit open(protectPdf(source, "", "o"));
            ASSERT_TRUE(open.toolkit.enumAnnot(1, stamps[0]));
            stamps[1] = stamps[0];
        }
        OpenToolkit target(empty);
        for (QmAnnotInfo& stamp : stamps) {
            if (renamed) {
                // Choosing a name replaces the appearance that was read. The picture then differs,
                // and the inner form isn't written at all.
                stamp.setStampIconName(renamed);
            }
            ASSERT_TRUE(target.toolkit.createAnnot(1, stamp));
        }
        const std::string copy = target.write();
        EXPECT_EQ(picture(copy, 1) == picture(source, 1), isSame);
        EXPECT_EQ(countOf(copy, "/Name /Drawn"), isSame ? 1 : 0);  // both copies show the same form
    }
}

// Without a picture, viewers show an icon for a note, however narrow its rectangle is.
TEST(Annotations, AreSeenWhenTheirRectanglesAreNarrow) {
    const std::string empty = picture(twoPages(), 1);
    // The note is only 0.05 wide. One round copies it to page 2, the other changes it where it is,
    // and both must draw something visible.
    for (const bool isCopy : {true, false}) {
        OpenToolkit open(twoPages("<</Subtype/Text/Rect[20 20 20.05 40]/Contents(a)>>"));
        QmAnnotInfo note;
        ASSERT_TRUE(open.toolkit.enumAnnot(1, note));
        note.setCommColor(1, 0, 0);
        EXPECT_TRUE(isCopy ? open.toolkit.createAnnot(2, note) : open.toolkit.modifyAnnot(1, note));
        EXPECT_NE(picture(open.write(), isCopy ? 2 : 1), empty);
    }
}

TEST(Annotations, HaveFiles) {
    const TemporaryFolder folder;
    const std::string path = folder.file("a.bin");
    writeFile(path, "content");
    QmAnnotInfo info = described(ANNOT_TYPE_FILE_ATTACHMENT);
    // A file that can't be read is reported by an exception with code 1005, whereas
    // writeAttachedFile() below returns its error as a number.
    EXPECT_EQ(codeOf([&] { info.readAttachedFile(folder.file("none")); }), 1005);
    EXPECT_EQ(info.readAttachedFileW(std::u16string(path.begin(), path.end())), 0);
    EXPECT_EQ(info.writeAttachedFile(folder.file("b.bin")), 0);  // nothing is embedded yet
    EXPECT_FALSE(std::ifstream(folder.file("b.bin")).is_open());
    info.setAttachedFileName(path, FILE_SYSTEM_ANY);
    OpenToolkit open(twoPages());
    ASSERT_TRUE(open.toolkit.createAnnot(1, info));
    // Written twice, because reading the data for the first output mustn't use it up.
    for (int i = 0; i < 2; ++i) {
        std::ostringstream output;
        EXPECT_EQ(info.writeAttachedFile(output), 0);
        EXPECT_EQ(output.str(), "content");
    }
    // Only the last part of the path that was set above is kept as the name. The icon name is a
    // default, as described() sets none for files.
    EXPECT_EQ(info.getAttachedFileName(FILE_SYSTEM_ANY) + info.getAttachedFileIconName(), "a.binPushPin");
    // Opening /dev/full works and writing to it fails, while the second path fails because its
    // folder doesn't exist. Both give the same code.
    EXPECT_EQ(info.writeAttachedFile("/dev/full"), 161);
    EXPECT_EQ(info.writeAttachedFile(folder.file("none/b.bin")), 161);

    // An attached file gets its name from its path, also when another file was attached before. A name that
    // the caller has set stays. Empty files can be attached, too.
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    writeFile(folder.file("契約.txt"), "text");
    writeFile(folder.file("empty"), "");
    OpenToolkit named(twoPages());
    QmAnnotInfo file = described(ANNOT_TYPE_FILE_ATTACHMENT);
    file.readAttachedFile(folder.file("契約.txt"));
    ASSERT_TRUE(named.toolkit.createAnnot(1, file));
    // The same info is used again. The name must become "empty" and not stay the one taken from
    // the first path.
    file.readAttachedFile(folder.file("empty").c_str());
    ASSERT_TRUE(named.toolkit.createAnnot(1, file));
    file.setAttachedFileName("own name", FILE_SYSTEM_ANY);
    file.readAttachedFile(path);
    ASSERT_TRUE(named.toolkit.createAnnot(1, file));
    std::istringstream stream("of a stream");
    // A new info, because the name set for the former one would stay. Without a path and a name,
    // the file is stored as "attachment".
    QmAnnotInfo nameless = described(ANNOT_TYPE_FILE_ATTACHMENT);
    nameless.readAttachedFile(stream);
    ASSERT_TRUE(named.toolkit.createAnnot(1, nameless));
    writeFile(folder.file("out.pdf"), named.write());
    const TemporaryFolder saved;
    // An independent program extracts the files, so their names and contents aren't only judged by
    // the code that wrote them.
    EXPECT_EQ(runTool({"pdfdetach", "-saveall", "-o", saved.path(), folder.file("out.pdf")}).exitCode, 0);
    EXPECT_EQ(readFile(saved.file("契約.txt")), "text");
    EXPECT_TRUE(std::ifstream(saved.file("empty")).is_open());
    EXPECT_EQ(readFile(saved.file("own name")), "content");
    EXPECT_EQ(readFile(saved.file("attachment")), "of a stream");
    OpenToolkit read(readFile(folder.file("out.pdf")));
    ASSERT_TRUE(read.toolkit.enumAnnot(1, file) && read.toolkit.nextAnnot(file));
    // An empty attachment is still an attachment: the old content has to be replaced by nothing.
    // This differs from an info without data, for which no file is made above.
    writeFile(folder.file("b.bin"), "old");
    EXPECT_EQ(file.writeAttachedFile(folder.file("b.bin")), 0);
    EXPECT_EQ(readFile(folder.file("b.bin")), "");
}

TEST(Annotations, TellWhenTheirFilesAreDamaged) {
    std::string text;
    // The squares give a text that can be packed but hardly repeats itself, so half of the packed
    // data really lacks a part of it.
    for (int i = 0; i < 1000; ++i) {
        text += std::to_string(i * i);
    }
    const auto bytes =
        PDF_Base::packWithFlate({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    const std::string packed(bytes->begin(), bytes->end());
    const std::string half = packed.substr(0, packed.size() / 2);
    const std::size_t size = text.size();
    // Each case gives the data of the stream, the size noted beside it, and the result of writing
    // the file: 0 for success or 161.
    const struct {
        const char* what;
        std::string data;
        std::size_t size;
        int result;
    } cases[] = {{"rubbish", "rubbish", 7, 161},
                 {"half of the data", half, size, 161},
                 {"no checksum", packed.substr(0, packed.size() - 4), size, 0},
                 {"a wrong size", packed, size + 1, 0}};
    const TemporaryFolder folder;
    const std::string path = folder.file("file");
    for (const auto& [what, data, noted, result] : cases) {
        SCOPED_TRACE(what);
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[3].insert(
            pdf.objects[3].size() - 2,
            "/Annots[<</Subtype/FileAttachment/Rect[0 0 9 9]/FS<</F(x)/EF<</F 50 0 R>>>>>>]");
        pdf.objects[50] =
            streamObject("/Filter/FlateDecode/Params<</Size " + std::to_string(noted) + ">>", data);
        OpenToolkit open(pdf.build());
        QmAnnotInfo info;
        ASSERT_TRUE(open.toolkit.enumAnnot(1, info));
        writeFile(path, "old");
        EXPECT_EQ(info.writeAttachedFile(path), result);
        // When the data can't be unpacked, the file that was there keeps its content. The target
        // therefore mustn't be emptied before the data has been read.
        EXPECT_EQ(readFile(path), result == 0 ? text : "old");
    }
}

TEST(Annotations, HaveEncryptedFilesWhereOnlyFilesAre) {
    const std::string text = "the attached text";
    const auto packed =
        PDF_Base::packWithFlate({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
    // In the first round /EFF names a filter for embedded files, while other streams and strings
    // stay plain. In the second round nothing names a filter, so attached files stay plain, too.
    for (const std::string filter : {"/EFF/StdCF", ""}) {
        SCOPED_TRACE(filter);
        std::string file = protectPdf(twoPages(), "", "owner", {"128", "--use-aes=y"});
        // The file keeps its length, so that its cross references stay right.
        const std::string event = "/AuthEvent /DocOpen ", chosen = "/StmF /StdCF /StrF /StdCF";
        std::string identity = filter + "/StmF/Identity/StrF/Identity";
        // The two pieces to be replaced have 20 and 25 characters. The new text has 38 with /EFF
        // and 28 without, and is filled with blanks to 45. /AuthEvent can go, as /DocOpen is its
        // default.
        identity.resize(event.size() + chosen.size(), ' ');
        file.replace(file.find(chosen), chosen.size(), identity);
        file.erase(file.find(event), event.size());

        OpenToolkit open(file, "owner");
        QmAnnotInfo info = described(ANNOT_TYPE_FILE_ATTACHMENT);
        std::istringstream content(text);
        info.readAttachedFile(content);
        ASSERT_TRUE(open.toolkit.createAnnot(1, info));
        const std::string written = open.write(plain());
        // The packed bytes can be found in the output exactly when they aren't encrypted. With
        // /EFF they must be missing, without it they must be there.
        EXPECT_EQ(written.find(std::string(packed->begin(), packed->end())) == std::string::npos,
                  !filter.empty());
        OpenToolkit again(written, "owner");
        std::ostringstream read;
        ASSERT_TRUE(again.toolkit.enumAnnot(1, info));
        EXPECT_EQ(info.writeAttachedFile(read), 0);
        EXPECT_EQ(read.str(), text);
    }
}

TEST(Annotations, EndWithTheirDocument) {
    QmAnnotInfo info = described(ANNOT_TYPE_TEXT);
    {
        OpenToolkit open(twoPages());
        EXPECT_TRUE(open.toolkit.createAnnot(1, info));
        OpenToolkit other(twoPages());
        // Both documents have the same structure, so page and object numbers alone would fit. The
        // info must be refused because it belongs to the other document.
        EXPECT_FALSE(other.toolkit.deleteAnnot(1, info));
        open.toolkit.closeOutline();
        // With no document open, the call throws 160. It doesn't return false as it does for an
        // annotation that can't be found.
        EXPECT_EQ(codeOf([&] { open.toolkit.deleteAnnot(1, info); }), 160);
        open.toolkit.inputOutline(open.source, "");
        // Opening the same source again doesn't revive the tie. The info keeps its values, though,
        // and can be used to create a new annotation.
        EXPECT_FALSE(open.toolkit.modifyAnnot(1, info));
        EXPECT_FALSE(open.toolkit.deleteAnnot(1, info));
        EXPECT_TRUE(open.toolkit.createAnnot(1, info));
    }
    // Assigned to itself after its document is gone, the info must neither lose its contents nor
    // need the document.
    info = *&info;
    EXPECT_EQ(info.getCommContents(), "text");
}
