/*
 * Compares the texts that LxUri and LxDataUri produce with tables of expected results. An LxUri
 * first normalises its text; a second constructor resolves a reference against such a base, and
 * further methods split, compare or change the result. The later tests create real files to check
 * that a path turned into a URI and back still names the same file, and that paths of another
 * system are never found. Whether a text counts as escaped depends on its form, which explains
 * many of the expected values.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <span>

#include "common/uri/LxDataUri.h"
#include "common/uri/LxUri.h"
#include "support/temporaryFolder.h"

using icu::UnicodeString;
using TrelCommon::LxUri;

namespace {

// ICU marks a missing value as bogus. Writing it out as a word lets the tables tell it from an
// empty text.
std::string utf8(const UnicodeString& text) {
    std::string result;
    return text.isBogus() ? "bogus" : text.toUTF8String(result);
}

struct Case {
    UnicodeString given;
    const char* expected;
};

struct Resolution {
    UnicodeString base;
    UnicodeString reference;
    const char* expected;
};

// The base goes through normalisation before the reference is applied, so a base such as "/tmp/x"
// already acts as a "file:" URI.
void expectResolved(std::span<const Resolution> cases) {
    for (const Resolution& c : cases) {
        EXPECT_EQ(utf8(LxUri(LxUri(c.base), c.reference)), c.expected)
            << utf8(c.base) << " + " << utf8(c.reference);
    }
}

}  // namespace

TEST(UriText, Normalised) {
    // A plain path is taken literally, so its "%" is escaped: "50%20" becomes "50%2520". Text
    // inside "url(...)" counts as escaped already, so "a%20b" stays, but "%2g" is no valid escape
    // and becomes "%252g". U+0085 takes two bytes in UTF-8, hence "%C2%85". Relative paths and web
    // addresses keep their blanks. Without the closing parenthesis, "url(" is ordinary text.
    const Case cases[] = {
        {u"", ""},
        {u"  C:\\Docs\\a b.xml ", "file:///C:/Docs/a%20b.xml"},
        {u"C:x.xml", "file:///C:x.xml"},
        {u"\\\\server\\share\\x.xml", "file://server/share/x.xml"},
        {u"/tmp/x", "file:/tmp/x"},
        {u"\\tmp\\x", "file:/tmp/x"},
        {u"/tmp/a\\b.pdf", "file:/tmp/a%5Cb.pdf"},
        {u"/tmp/50%20 契約\u0085.pdf", "file:/tmp/50%2520%20契約%C2%85.pdf"},
        {u"sub\\x y.xml", "sub/x y.xml"},
        {u"\"sub/a.xml\"", "sub/a.xml"},
        {u"'", ""},
        {u"HTTP://H/a b", "HTTP://H/a b"},
        {u"url('a b.xml')", "a%20b.xml"},
        {u"url( a%20b.xml )", "a%20b.xml"},
        {u"url(a%2gb.xml)", "a%252gb.xml"},
        {u"url(http://h/a b)", "http://h/a b"},
        {u"url(a b.xml", "url(a b.xml"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(utf8(LxUri(c.given)), c.expected) << utf8(c.given);
    }
}

TEST(UriText, ResolvedAgainstUri) {
    // Folders are counted up to the query, so the slash in "?x=1/2" doesn't matter. A ".." that
    // would go above the root is dropped: from /a/b/, "../../../d.xml" ends at /d.xml. The root of
    // a drive path is its drive and that of a "jar:" URI is the "!/", so neither is left. In
    // "../.." only the first step is carried out. An unwrapped "c%20d" is a literal name and
    // becomes "c%2520d", while "url(c%20d)" stays as it is.
    const Resolution cases[] = {
        {u"http://h/a/b/c.xml?x=1", u"d.xml", "http://h/a/b/d.xml"},
        {u"http://h/a/b/c.xml?x=1/2", u"../d.xml", "http://h/a/d.xml"},
        {u"http://h/a/b/c.xml?x=1", u"../../../d.xml", "http://h/d.xml"},
        {u"http://h/a/b/c.xml?x=1", u"/d.xml", "http://h/d.xml"},
        {u"http://h/a/b/c.xml?x=1", u"d e.xml", "http://h/a/b/d%20e.xml"},
        {u"http://h/a/b/c.xml?x=1", u".", "http://h/a/b/"},
        {u"http://h/a/b/c.xml?x=1", u"", ""},
        {u"http://h", u"d.xml", "http://h/d.xml"},
        {u"HTTP://H/a/b/../.", u"d.xml", "http://H/a/d.xml"},
        {u"http://h/a/b/c", u"../..", "http://h/a/.."},
        {u"http://h/a/b", u"HTTPS://i/c d", "HTTPS://i/c d"},
        {u"http://h/a/b", u"url(c%20d)", "http://h/a/c%20d"},
        {u"http://h/a/b", u"c%20d", "http://h/a/c%2520d"},
        {u"http://h/a/b", u"//i/x", "file://i/x"},
        {u"http://h/a/b", u"url(//i/x)", "http://h/a///i/x"},
        {u"file:///C:/dir/a.xml", u"..\\x.xml", "file:///C:/x.xml"},
        {u"file:///C:/dir/a.xml", u"/x.xml", "file:///C:/x.xml"},
        {u"file:///C:/dir/a.xml", u"D:\\y.xml", "file:///D:/y.xml"},
        {u"file://localhost/d/a.xml", u"../../x", "file:///x"},
        {u"file:/tmp/d/a.xml", u"../../../../x.xml", "file:/x.xml"},
        {u"file:/tmp/d/a.xml", u"/etc/x", "file:/etc/x"},
        {u"file:/tmp/d/a.xml", u"/etc/x\\y", "file:/etc/x%5Cy"},
        {u"file:/tmp/d/a.xml", u"file:sub/x.xml", "file:/tmp/d/sub/x.xml"},
        {u"file:/tmp/d/a.xml", u"file:/abs", "file:/abs"},
        {u"file:/tmp/d/a.xml", u"file:/C:/x", "file:///C:/x"},
        {u"file:/tmp/d/a.xml", u"file://C:/x", "file:///C:/x"},
        {u"jar:file:///C:/p.zip!/word/doc.xml", u"../media/i.png", "jar:file:///C:/p.zip!/media/i.png"},
        {u"jar:file:///C:/p.zip!/word/doc.xml", u"../../../i.png", "jar:file:///C:/p.zip!/i.png"},
        {u"file:/tmp/d/a.xml", u"jar:p.zip!/x", "jar:file:/tmp/d/p.zip!/x"},
    };
    expectResolved(cases);
}

TEST(UriText, ResolvedAgainstPath) {
    // A relative base has no root, so surplus steps are kept: "word/document.xml" with
    // "../../x.xml" gives "../x.xml". Nothing is escaped here. In "./report:final.pdf" the leading
    // "./" keeps "report:" from being read as a scheme.
    const Resolution cases[] = {
        {u"", u"../x.xml", "../x.xml"},
        {u"./", u"x.xml", "x.xml"},
        {u"a.xml", u"/x.xml", "/x.xml"},
        {u"dir/sub/a.xml", u"../b.xml", "dir/b.xml"},
        {u"dir/a.xml", u"b c%20d.xml", "dir/b c%20d.xml"},
        {u"word/document.xml", u"../customXml/item1.xml", "customXml/item1.xml"},
        {u"word/document.xml", u"../../x.xml", "../x.xml"},
        {u"word/document.xml", u"..", "./"},
        {u"word/document.xml", u".", "word/"},
        {u"a/b/c/d.xml", u"../..", "a/b/.."},
        {u"../a.xml", u"../x.xml", "../../x.xml"},
        {u"../..", u"x.xml", "../../x.xml"},
        {u"./a.xml", u"../x", "../x"},
        {u"./a/./b.xml", u"../x", "./x"},
        {u"a/../b.xml", u"../x", "a/../../x"},
        {u"a/b:c/d.xml", u"../../report:final.pdf", "./report:final.pdf"},
        {u"url(word/document.xml)", u"/word/media/i.png", "/word/media/i.png"},
        // A base that begins with "/" normally becomes a "file:" URI. Written as "url(...)", it stays without
        // a scheme.
        {u"url(/a/b.xml)", u"../../x", "/x"},
        {u"url(/a/b.xml)", u"x", "/a/x"},
    };
    expectResolved(cases);
}

TEST(UriText, LocalPathAndItsParts) {
    // Only "file:" URIs are unescaped; a relative path and a web address keep their "%20". Drive
    // and server paths come back with backslashes. In a Unix path a backslash from "%5C" belongs
    // to the name and doesn't separate folders. The base and the name are split at the last
    // separator, and the base is "./" if there is none.
    const struct {
        UnicodeString text;
        const char* path;
        const char* base;
        const char* name;
    } cases[] = {
        {u"file:///C:/a%20b/x.xml", "C:\\a b\\x.xml", "C:\\a b\\", "x.xml"},
        {u"file:/C:/x", "C:\\x", "C:\\", "x"},
        {u"file:C:/x", "C:\\x", "C:\\", "x"},
        {u"file://server/share/x", "\\\\server\\share\\x", "\\\\server\\share\\", "x"},
        {u"file:///tmp/x", "/tmp/x", "/tmp/", "x"},
        {u"file://LocalHost/tmp/x", "/tmp/x", "/tmp/", "x"},
        {u"FILE:/tmp/a%5Cb%e3%81%82", "/tmp/a\\bあ", "/tmp/", "a\\bあ"},
        {u"sub/x%20y.xml", "sub/x%20y.xml", "sub/", "x%20y.xml"},
        {u"a.xml", "a.xml", "./", "a.xml"},
        {u"http://h/a/b%20c", "http://h/a/b%20c", "http://h/a/", "b%20c"},
        {u"", "", "./", ""},
    };
    for (const auto& c : cases) {
        const LxUri uri(c.text);
        EXPECT_EQ(utf8(uri.getLocalPath()), c.path) << utf8(c.text);
        EXPECT_EQ(utf8(uri.getBaseString()), c.base) << utf8(c.text);
        EXPECT_EQ(utf8(uri.getFileName()), c.name) << utf8(c.text);
    }
    // Incomplete or invalid escapes stay as they are.
    EXPECT_EQ(utf8(LxUri::unescape(u"%E3%81%82%zz%4")), "あ%zz%4");
    // The byte FF can't occur in UTF-8, so it becomes the replacement character.
    EXPECT_EQ(utf8(LxUri::unescape(u"a%FFb")), "a\uFFFDb");
}

TEST(UriText, Tests) {
    EXPECT_EQ(utf8(LxUri(u"HTTP://h/").getScheme()), "HTTP");
    EXPECT_EQ(utf8(LxUri(u"url(C:x)").getScheme()), "");
    EXPECT_TRUE(LxUri(u"/tmp/x").isAbsolute());
    EXPECT_FALSE(LxUri(u"sub/x").isAbsolute());
    EXPECT_TRUE(LxUri(u"sub/x").isFile());
    EXPECT_FALSE(LxUri(u"https://h/x").isFile());
    // Both texts lead to the same local path once unescaped. The comparison minds upper and lower
    // case, and it is false for web addresses even when they are equal.
    EXPECT_TRUE(LxUri(u"/tmp/a b").isSameFile(LxUri(u"file:///tmp/a%20b")));
    EXPECT_FALSE(LxUri(u"/tmp/A.pdf").isSameFile(LxUri(u"/tmp/a.pdf")));
    EXPECT_FALSE(LxUri(u"http://h/x").isSameFile(LxUri(u"http://h/x")));
}

TEST(UriText, Changed) {
    // The old extension comes back empty if the name has none, and bogus if there is no file name
    // to change. The dot in the folder "a.b" doesn't count.
    const struct {
        UnicodeString text;
        const char* oldExtension;
        const char* changed;
    } cases[] = {
        {u"dir/c.xml", ".xml", "dir/c.pdf"},
        {u"dir/c.tar.gz", ".gz", "dir/c.tar.pdf"},
        {u"a.b/c", "", "a.b/c.pdf"},
        {u"a.b/", "bogus", "a.b/"},
        {u"", "bogus", ""},
    };
    for (const auto& c : cases) {
        LxUri uri(c.text);
        EXPECT_EQ(utf8(uri.setExtension(u".pdf")), c.oldExtension);
        EXPECT_EQ(utf8(uri), c.changed);
    }
    // Each step works on the result of the one before. The fragment begins at the first "#", so
    // "#p3#4" goes as a whole. A null extension removes ".xml" and leaves "dir/c", to which
    // toDirectory() adds a slash only once.
    LxUri uri(u"dir/c.xml#p3#4");
    EXPECT_EQ(utf8(uri.removeFragment()), "#p3#4");
    EXPECT_EQ(utf8(uri.removeFragment()), "");
    EXPECT_EQ(utf8(uri.setExtension(nullptr)), ".xml");
    EXPECT_EQ(utf8(uri.toDirectory()), "dir/c/");
    EXPECT_EQ(utf8(uri.toDirectory()), "dir/c/");
    EXPECT_EQ(utf8(LxUri().toDirectory()), "/");
}

// Programs pass on the text that fromPath() gives. An LxUri that is made from this text must still name the
// same file.
TEST(UriText, FromPathNamesExactlyThatFile) {
    TemporaryFolder folder;
    // These names contain what the LxUri constructor would trim, strip or interpret: blanks at the
    // end, quotes, "url(...)", a colon, "#" and "%". fromPath() has to escape them so that its
    // text survives being parsed again.
    for (const char* name : {"契約書.pdf", "blank at the end ", "ideographic blank\u3000", "report:final.pdf",
                             "a#b%20.pdf", "a\\b.pdf", "'q'", "what?", "url(x)", "\u0085", "\xff.pdf"}) {
        const std::string path = folder.file(name);
        writeFile(path, "x");
        // The path begins with "/" itself, so three slashes stand in front. They must not be read
        // as the start of a server name.
        EXPECT_TRUE(LxUri(LxUri::fromPath("//" + path).toString()).isFileExists()) << name;
        std::filesystem::remove(path);
        // With the file gone the answer must change, which rules out that some other existing path
        // was tested above.
        EXPECT_FALSE(LxUri::fromPath(path).isFileExists()) << name;
    }
    // A colon after one letter makes a drive only at the start of a path, not behind a slash.
    EXPECT_EQ(utf8(LxUri::fromPath("/a:/b").getLocalPath()), "/a:/b");
    EXPECT_EQ(utf8(LxUri::fromPath("x").getLocalPath()), std::filesystem::current_path().string() + "/x");
    EXPECT_TRUE(LxUri::fromPath("").isEmpty());
}

TEST(UriText, PathsOfOtherSystemsNeverExist) {
    TemporaryFolder folder;
    const std::filesystem::path old = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    for (const char* name : {"C:\\x.pdf", "C:x", "\\\\server\\x", "report:final.pdf"}) {
        // On Linux these are ordinary file names, so the files really exist. As URI text they name
        // a drive, a server or a scheme and must not be found.
        writeFile(name, "x");
        EXPECT_FALSE(LxUri(UnicodeString::fromUTF8(name)).isFileExists()) << name;
    }
    // The static versions take a path, not a URI. Drive and server paths are still refused, but
    // "report:" is no scheme here, so that file is found.
    EXPECT_FALSE(LxUri::isFileExists("C:x"));
    EXPECT_FALSE(LxUri::isFileExists(u"\\\\server\\x"));
    EXPECT_TRUE(LxUri::isFileExists("report:final.pdf"));
    EXPECT_TRUE(LxUri::isFileExists(u"report:final.pdf"));
    // If the name were cut at the zero byte, "." would remain, which exists.
    EXPECT_FALSE(LxUri(u"file:.%00").isFileExists());
    std::filesystem::current_path(old);
}

TEST(DataUri, TellsItsTypePageAndData) {
    // Page 0 means that none was given, and a null for the data means that there is no position
    // for it. In the second case the blanks and quotes around 3 are ignored, and the later
    // "page=0" doesn't replace it. The third case shows that parameters behind "base64" don't
    // count. Without "base64" no type is given, though the data after the comma is still found.
    // The prefix "data:" must be in lower case.
    struct {
        const char *text, *type;
        int page;
        const char* data;
    } const cases[] = {
        {"data:application/pdf;page=2;base64,JVBE", "application/pdf", 2, "JVBE"},
        {"data: a/b ; page = '3' ;page=0;x;base64,A;B", "a/b", 3, "A;B"},
        {"data:image/tiff;base64;page=2,AAAA", "image/tiff", 0, "AAAA"},
        {"data:image/png,AAAA", "", 0, "AAAA"},
        {"data:image/png;base64", "image/png", 0, nullptr},
        {"DATA:image/png;base64,AAAA", "", 0, nullptr},
        {"file.pdf", "", 0, nullptr},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.text);
        const TrelCommon::LxDataUri uri(UnicodeString::fromUTF8(expected.text));
        EXPECT_EQ(utf8(uri.getMediaType()), expected.type);
        EXPECT_EQ(uri.getPageNumber(), expected.page);
        // Ends the test on a mismatch, so that the text below is never cut at a negative position.
        ASSERT_EQ(uri.getDataPos() >= 0, expected.data != nullptr);
        if (expected.data) {
            EXPECT_EQ(utf8(uri.toString().tempSubString(uri.getDataPos())), expected.data);
        }
    }
}
