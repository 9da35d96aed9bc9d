/*
 * Checks the objects that describe bookmarks and annotations, the lists that hold such values, and
 * the wrapper that hands out strings and streams. The descriptions are used without a document
 * here: setters are called directly and getters tell what was kept, corrected or ignored. Narrow
 * texts are converted by the encoding in PLX_MBCS_ENCODING, which is therefore set before them.
 * What the wrapper hands out must be given back to it, and for an output stream this is the moment
 * when the file is replaced.
 */
#include <gtest/gtest.h>

#include <array>
#include <sstream>

#include "operations/editing/collections.h"
#include "operations/editing/toolNetWrapper.h"
#include "operations/signing/signedFile.h"
#include "operations/values/dateInfo.h"
#include "support/environmentVariable.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

TEST(Descriptions, StartEmptyAndKeepWhatTheyKnow) {
    QmOutlineInfo outline;
    for (const int value :
         {int{outline.getDestType()}, int{outline.getViewStyle()}, outline.getCurrentPage(),
          outline.getParentIndex(), outline.getCurrentIndex(), int{outline.getLinkedNewWindowType()}}) {
        EXPECT_EQ(value, 0);
    }
    EXPECT_FALSE(outline.getHasChildren() || outline.getOutlineExpand());
    EXPECT_EQ(outline.getTitle(), "");
    // Values outside the enumerations aren't stored: both types fall back to 0. The font type 7
    // ends as 3 instead.
    outline.setDestType(static_cast<LINK_DEST_TYPE>(7));
    outline.setViewStyle(static_cast<OUTLINE_VIEW_TYPE>(9));
    outline.setFontType(7);
    EXPECT_EQ(outline.getDestType(), 0);
    EXPECT_EQ(outline.getViewStyle(), 0);
    EXPECT_EQ(outline.getFontType(), 3);
    // When another kind of target is chosen, the data of the other kinds isn't lost.
    outline.setLinkedFileName("linked.pdf", FILE_SYSTEM_ANY);
    outline.setFileNameToLaunch("launched.exe", FILE_SYSTEM_ANY);
    outline.setViewStyle(VIEW_FIT_H);
    outline.setCurrentPage(4);
    for (const auto type : {DEST_TYPE_OTHER_PDF, DEST_TYPE_LAUNCH, DEST_TYPE_WEB_PAGE, DEST_TYPE_PAGE}) {
        outline.setDestType(type);
        EXPECT_EQ(outline.getViewStyle(), VIEW_FIT_H);
        EXPECT_EQ(outline.getCurrentPage(), 4);
        EXPECT_EQ(outline.getLinkedFileName(FILE_SYSTEM_ANY), "linked.pdf");
        EXPECT_EQ(outline.getFileNameToLaunch(FILE_SYSTEM_ANY), "launched.exe");
    }

    QmAnnotInfo annotation;
    EXPECT_EQ(annotation.getAnnotType(), ANNOT_TYPE_NONE);
    EXPECT_EQ(annotation.getCommBorderStyle(), BORDER_NONE);
    EXPECT_EQ(annotation.getLinkHighlight(), HIGHLIGHT_NONE);
    EXPECT_EQ(annotation.getMarkUpCA(), 1);
    // Larger than the 256 entries that a border pattern can hold, so that the limit is seen below.
    std::array<float, 300> values{};
    EXPECT_EQ(annotation.getCommBorderPatternCounter(), 1);
    EXPECT_EQ(annotation.getCommBorderPattern(values.data(), 300)[0], 3);
    // The values start as something other than 0, which shows that a call returning false still
    // sets all four to 0.
    std::array<float, 4> r = {1, 2, 3, 4};
    EXPECT_FALSE(annotation.getPopUpRect(r[0], r[1], r[2], r[3]));
    EXPECT_EQ(r, (std::array<float, 4>{}));
    QmDateInfo date;
    annotation.getCommDate(date);
    // The date of a new description is a fixed one and not the present time.
    EXPECT_EQ(date.getDateString(), "19800101000000Z00'00'");
    annotation.setAnnotType(static_cast<ANNOT_TYPE>(9));
    // An unknown border style becomes a solid one, although a style that was not set reads as
    // none.
    annotation.setCommBorderStyle(static_cast<BORDER_STYLE_TYPE>(7));
    EXPECT_EQ(annotation.getAnnotType(), ANNOT_TYPE_NONE);
    EXPECT_EQ(annotation.getCommBorderStyle(), BORDER_SOLID);
    values.fill(5);
    annotation.setCommBorderPattern(values.data(), 300);
    EXPECT_EQ(annotation.getCommBorderPatternCounter(), 256);
    date.setOffset(-330);
    annotation.setMarkUpDate(date);
    annotation.getMarkUpDate(date);
    EXPECT_EQ(date.getOffset(), -330);
}

TEST(Descriptions, HaveTextsInAllForms) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "WINDOWS31J");
    const std::string narrow = "\x95\x5C.pdf";  // 表.pdf, whose second byte is a backslash
    const std::u16string wide = u"表.pdf";
    QmOutlineInfo info;
    char small[5] = "old";
    char16_t wideSmall[5] = u"old";
    const auto expectBoth = [&] {
        EXPECT_EQ(info.getTitle(), narrow);
        EXPECT_EQ(info.getTitleW(), wide);
        // Clearing the title makes each later check depend on its own setter. Otherwise a setter
        // that does nothing would pass with the title left by the one before.
        info.setTitle("");
    };
    info.setTitle(narrow);
    expectBoth();
    info.setTitle(narrow.c_str());
    expectBoth();
    info.setTitleW(wide);
    expectBoth();
    info.setTitleW(wide.c_str());
    // The size includes the terminating zero. Of 5 bytes, two go to the first sign, one to the dot
    // and one to the letter. In the wide form 3 units hold the sign and the dot.
    EXPECT_STREQ(info.getTitle(small, 5), "\x95\x5C.p");
    EXPECT_EQ(std::u16string(info.getTitleW(wideSmall, 3)), u"表.");
    expectBoth();
    info.setTitle("Chapter");
    // With a size of 0 nothing is written, not even a terminating zero, so the buffer still has
    // the text from the call above.
    EXPECT_STREQ(info.getTitle(small, 0), "\x95\x5C.p");
    EXPECT_EQ(info.getTitle(nullptr, 5), nullptr);
    info.setTitle(static_cast<const char*>(nullptr));
    EXPECT_EQ(info.getTitle(), "");

    // A drive such as C: becomes the first folder, backslashes become slashes, and doubled ones
    // count once. Links and programs keep this whole path, while an attached file keeps only its
    // last part.
    constexpr struct {
        const char16_t* path;
        const char16_t* stored;
        const char16_t* name;
    } paths[] = {
        {u"C:\\docs\\a.pdf", u"/C/docs/a.pdf", u"a.pdf"}, {u"dir\\b.pdf", u"dir/b.pdf", u"b.pdf"},
        {u"D:\\\\x\\表\\c", u"/D/x/表/c", u"c"},          {u"/home/me/表.pdf", u"/home/me/表.pdf", u"表.pdf"},
        {u"\\\\server\\d", u"/server/d", u"d"},           {u"", u"", u""},
    };
    QmAnnotInfo annotation;
    for (const auto& path : paths) {
        info.setLinkedFileNameW(path.path, FILE_SYSTEM_DOS);
        info.setFileNameToLaunchW(path.path, FILE_SYSTEM_MAC);
        annotation.setAttachedFileNameW(path.path, FILE_SYSTEM_UNIX);
        EXPECT_EQ(info.getLinkedFileNameW(FILE_SYSTEM_DOS), path.stored);
        EXPECT_EQ(info.getFileNameToLaunchW(FILE_SYSTEM_MAC), path.stored);
        EXPECT_EQ(annotation.getAttachedFileNameW(FILE_SYSTEM_UNIX), path.name);
        // Each file system has its own entry. The name was set for another one, so the general
        // entry stays empty.
        EXPECT_EQ(info.getLinkedFileName(FILE_SYSTEM_ANY), "");
    }
    // 4 is no known file system. Setter and getter both ignore it and must not reach beyond their
    // entries.
    info.setLinkedFileName("x", static_cast<FILE_SYSTEM_CODE_TYPE>(4));
    EXPECT_EQ(info.getLinkedFileName(static_cast<FILE_SYSTEM_CODE_TYPE>(4)), "");
    const std::string address = "http://example.com/" + std::string(3000, 'a');
    info.setWebPageURI(address);
    EXPECT_EQ(info.getWebPageURI(), address);

    info.setWinAppLaunchInfoW(u"表", u"d", WINAPP_PRINT, u"p");
    WINAPP_LAUNCH_INFO_TYPE operation = WINAPP_OPEN;
    char file[4] = "f", directory[4] = "g", parameters[4] = "h";
    // One missing buffer makes the whole call do nothing: the other buffers and the operation keep
    // their values, too.
    info.getWinAppLaunchInfo(file, 4, nullptr, 4, operation, parameters, 4);
    EXPECT_EQ(std::string(file) + parameters, "fh");
    EXPECT_EQ(operation, WINAPP_OPEN);
    info.getWinAppLaunchInfo(file, 4, directory, 4, operation, parameters, 4);
    // The literal is in two parts because "\x5C" followed by a "d" would be read as one longer
    // escape.
    EXPECT_EQ(std::string(file) + directory + parameters,
              "\x95\x5C"
              "dp");
    EXPECT_EQ(operation, WINAPP_PRINT);
}

TEST(Descriptions, AreValues) {
    QmAnnotInfoObject list;
    EXPECT_EQ(list.begin(), list.end());
    {
        QmAnnotInfo info;
        info.setCommContentsW(u"note");
        // The list takes a copy, so the change in the next line doesn't reach the entry, and the
        // entries outlive `info`.
        list.push(info);
        info.setCommContentsW(u"other");
        info = *&info;
        list.push(info);
    }
    // Copied lists are independent in both directions: changing an entry of one and clearing the
    // other leave the respective other list alone.
    QmAnnotInfoObject copy = list;
    list.begin()->setCommContents("changed");
    EXPECT_EQ(copy.begin()->getCommContents() + (copy.begin() + 1)->getCommContents(), "noteother");
    copy.clear();
    EXPECT_EQ(list.size(), 2);

    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    QmStringObject texts;
    texts.push("é");
    texts.push(std::string("é"));
    texts.push(u"é");
    texts.push(std::u16string(u"é"));
    // All four forms are stored as the same wide text, so one comparison finds all of them.
    EXPECT_EQ(std::count(texts.begin(), texts.end(), u"é"), 4);
}

TEST(ToolNetWrapper, HandsOutStringsAndFiles) {
    const TemporaryFolder folder;
    const std::string path = folder.file("a.txt");
    writeFile(path, "old");
    QmToolNetWrapper wrapper;
    EXPECT_STREQ(wrapper.getTempfile(), "");
    std::string* const narrow = wrapper.newCstring(u"abc");
    std::u16string* const wide = wrapper.newWstring(narrow->c_str());
    EXPECT_EQ(*wide, u"abc");
    wrapper.deleteCstring(narrow);
    wrapper.deleteWstring(wide);

    std::ostream* output = wrapper.newOstream(std::u16string(path.begin(), path.end()));
    *output << "new";
    // Until the stream is given back, the file keeps its old content.
    EXPECT_EQ(readFile(path), "old");
    wrapper.deleteOstream(output);
    EXPECT_EQ(readFile(path), "new");
    output = wrapper.newOstream(path);
    *output << "newer";
    output->setstate(std::ios::badbit);  // callers do this when their data ended too early
    // A stream in a bad state is thrown away, so half-written data doesn't replace a complete
    // file.
    wrapper.deleteOstream(output);
    EXPECT_EQ(readFile(path), "new");
    // After a failed operation the file is replaced only if the caller writes something itself. An
    // empty output then means that the old content stays.
    for (const std::string later : {"", "newer"}) {  // what the caller writes when the operation has failed
        output = wrapper.newOstream(path);
        EXPECT_THROW(QmToolkit().mergeFile(*output, QmFileInfo()), QmToolException);
        *output << later;
        wrapper.deleteOstream(output);
        EXPECT_EQ(readFile(path), later.empty() ? "new" : later);
    }
    output = wrapper.newOstream(folder.file("none/a.txt").c_str());
    // A file that can't be opened still gives a stream, not null. Its state tells the failure, and
    // it has to be given back like the others.
    EXPECT_FALSE(*output);
    wrapper.deleteOstream(output);
    wrapper.deleteOstream(nullptr);

    std::istream* input = wrapper.newIstream(path.c_str());
    EXPECT_EQ(input->get(), 'n');
    wrapper.deleteIstream(input);
    input = wrapper.newIstream(folder.file("none.txt"));
    EXPECT_FALSE(*input);
    wrapper.deleteIstream(input);
}
