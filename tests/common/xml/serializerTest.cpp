/*
 * Checks the serializer by the exact text it writes, by the codes of its errors and by what
 * remains in a file when writing fails. Most tests hand a function to written(), which gives it a
 * fresh serializer and returns the output, or wrap a call in codeOf(). Order matters throughout:
 * an output has to be set before anything is written, and attributes go in before the content of
 * their element.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <sstream>

#include "common/values/LxNameTable.h"
#include "common/xml/LxXmlUtil.h"
#include "eventList.h"
#include "support/faults.h"
#include "support/temporaryFolder.h"

using icu::UnicodeString;
using testing::MatchesRegex;
using namespace TrelCommon;

namespace {

// Names live as long as somebody holds their table.
const LxNameTable* const names = LxNameTable::addRefSharedNameTable();
// These have to stay below the table: objects of one file are initialized in the order of their
// definitions, so the table is held before the first name is made. An empty name, none, stands for
// a missing namespace or prefix.
const LxName a(u"a"), b(u"b"), p(u"p"), u(u"urn:u"), v(u"urn:v"), none;

// endDocument() closes the elements that are still open, so the functions passed in may leave out
// end tags. The stream is declared before the serializer and so outlives it.
std::string written(const std::function<void(LxXmlSerializer&)>& write, const UnicodeString& encoding = {}) {
    std::ostringstream output;
    const LxPtr<LxXmlSerializer> serializer = LxXmlUtil::createXmlSerializer();
    serializer->setGenerator({});
    serializer->setOutput(output, encoding);
    write(*serializer);
    serializer->endDocument();
    return output.str();
}

// Gives 0 when nothing was thrown. Exceptions other than LxError pass through and fail the test.
int codeOf(const std::function<void()>& action) {
    try {
        action();
    } catch (const LxError& error) {
        return error.getErrorCode();
    }
    return 0;
}

}  // namespace

TEST(XmlSerializer, WritesThePiecesInOrder) {
    // An empty text still finishes the start tag, which makes <a></a> out of <a/>. Tab, newline
    // and U+0085 become references only in attribute values, where a reader would otherwise turn a
    // tab or newline into a blank, while a carriage return needs one in text too. The character 1
    // is dropped, and a lone surrogate and U+FFFF become U+FFFD. Endings inside a comment, an
    // instruction or a CDATA section are broken up: x]]>y is divided between two sections, so that
    // it reads back unchanged.
    const std::pair<std::function<void(LxXmlSerializer&)>, const char*> cases[] = {
        {[](auto& to) { to.startDocument(u"UTF-8", u""); }, "<?xml version=\"1.0\" encoding=\"UTF-8\"?>"},
        {[](auto& to) { to.startDocument(u"EUC-JP", u"yes"); }, "<?xml version=\"1.0\" standalone=\"yes\"?>"},
        {[](auto& to) { to.startTag(none, a).endTag(none, a); }, "<a/>"},
        {[](auto& to) { to.startTag(none, a).text(u"").endTag(none, a); }, "<a></a>"},
        {[](auto& to) { to.startTag(none, a).startTag(none, b).text(u"x"); }, "<a><b>x</b></a>"},
        {[](auto& to) {
             to.startTag(none, a).attribute(none, b, u"<\">'\t\n\r\u0085").text(u"<\">'&\t\n\r\x01");
         },
         "<a b=\"&lt;&quot;&gt;'&#9;&#10;&#13;&#133;\">&lt;\"&gt;'&amp;\t\n&#13;</a>"},
        {[](auto& to) {
             to.startTag(none, a).text(UnicodeString(u"\xD842\xDFB7") + UnicodeString(char16_t{0xD800}) +
                                       char16_t{0xFFFF});
         },
         "<a>\xF0\xA0\xAE\xB7\xEF\xBF\xBD\xEF\xBF\xBD</a>"},
        {[](auto& to) {
             to.startDocument(u"", u"");
             to.comment(u"a--b---");
             to.docdecl(u"a");
             to.processingInstruction(u"p ?>");
             to.startTag(none, a);
             to.cdsect(u"x]]>y");
             to.entityRef(u"amp");
             to.ignorableWhitespace(u" ");
         },
         "<?xml version=\"1.0\"?><!--a- -b- - - --><!DOCTYPE a><?p ? "
         ">?><a><![CDATA[x]]]]><![CDATA[>y]]>&amp; </a>"},
    };
    for (const auto& [write, expected] : cases) {
        EXPECT_EQ(written(write), expected);
    }
}

// The name given to startDocument() decides the encoding, as setOutput() got none. U+20BB7 is not
// in Shift_JIS and becomes &#134071;. References mean nothing inside a CDATA section, so the
// section is closed in front of &#233; and opened again behind it, which leaves an empty one at
// the end. Reading the result back gives the original characters.
TEST(XmlSerializer, ShiftJisHasReferencesForTheRest) {
    const auto write = [](LxXmlSerializer& to) {
        to.startDocument(u"Shift_JIS", u"");
        to.startTag(none, a).attribute(none, b, u"\u00E9").text(u"\u3042\xD842\xDFB7");
        to.cdsect(u"\u3042\u00E9");
    };
    EXPECT_EQ(written(write),
              "<?xml version=\"1.0\" encoding=\"Shift_JIS\"?><a b=\"&#233;\">\x82\xA0&#134071;"
              "<![CDATA[\x82\xA0]]>&#233;<![CDATA[]]></a>");
    EXPECT_EQ(listEvents(written(write)).events, "<a b='é'>あ𠮷あé</a>");
    // Names that the encoding can't express are refused, because nobody could read them back. Nothing that
    // was written before such a name is lost, even when the output is a file.
    const auto writeAround = [](LxXmlSerializer& to) {
        const LxName e(u"\u00E9");
        to.startTag(none, a).startTag(none, b).attribute(none, a, u"");
        // A refused call leaves no trace in the output, and the open start tag of b can still be
        // continued with text.
        EXPECT_EQ(codeOf([&] { to.attribute(none, e, u""); }), 2068);
        EXPECT_EQ(codeOf([&] { to.attribute(LxNameEnum::xmlnsNamespace, LxNameEnum::xmlns, e, u"u"); }),
                  2068);
        EXPECT_EQ(codeOf([&] { to.startTag(none, e); }), 2068);
        EXPECT_EQ(codeOf([&] { to.startTag(u, e, a); }), 2068);
        EXPECT_EQ(codeOf([&] { to.setPrefix(e, u); }), 2068);
        to.text(u"x").endTag(none, b);
    };
    EXPECT_EQ(written(writeAround, u"shift_jis"), "<a><b a=\"\">x</b></a>");
    const TemporaryFolder folder;
    const LxPtr<LxXmlSerializer> to = LxXmlUtil::createXmlSerializer();
    to->setOutput(UnicodeString::fromUTF8(folder.file("a.xml")), u"shift_jis");
    writeAround(*to);
    to->endDocument();
    EXPECT_EQ(readFile(folder.file("a.xml")), "<a><b a=\"\">x</b></a>");
}

// Each name stays in the namespace that was given for it, whatever prefix was asked for. When no namespace
// was given, the name gets the prefix that was asked for.
TEST(XmlSerializer, NamesKeepTheirNamespaces) {
    // The expectations are patterns for the whole output. N and digits stand for a generated
    // prefix, whose number is left open.
    const std::pair<std::function<void(LxXmlSerializer&)>, const char*> cases[] = {
        {[](auto& to) { to.startTag(u, a).endTag(u, a); }, "<(N[0-9]+):a xmlns:N[0-9]+=\"urn:u\"/>"},
        {[](auto& to) { to.startTag(u, none, a).startTag(none, b); },
         "<a xmlns=\"urn:u\"><b xmlns=\"\"/></a>"},
        {[](auto& to) {
             // The prefix has to be set before the start tag for that tag to use it.
             to.setPrefix(p, u);
             to.startTag(u, a).attribute(none, b, u"x");
         },
         "<p:a b=\"x\" xmlns:p=\"urn:u\"/>"},
        {[](auto& to) { to.startTag(u, p, a).startTag(v, p, b).startTag(u, a); },
         "<p:a xmlns:p=\"urn:u\"><p:b xmlns:p=\"urn:v\"><N[0-9]+:a xmlns:N[0-9]+=\"urn:u\"/></p:b></p:a>"},
        {[](auto& to) { to.startTag(u, none, a).attribute(u, b, u"x"); },
         "<a N[0-9]+:b=\"x\" xmlns=\"urn:u\" xmlns:N[0-9]+=\"urn:u\"/>"},
        {[](auto& to) { to.startTag(u, p, a).attribute(v, p, b, u"x"); },
         "<p:a N[0-9]+:b=\"x\" xmlns:p=\"urn:u\" xmlns:N[0-9]+=\"urn:v\"/>"},
        {[](auto& to) { to.startTag(none, a).attribute(u, p, a, u"x").attribute(v, p, b, u"y"); },
         "<a p:a=\"x\" N[0-9]+:b=\"y\" xmlns:p=\"urn:u\" xmlns:N[0-9]+=\"urn:v\"/>"},
        {[](auto& to) {
             // The tag itself needs p for urn:u, so the declaration that would bind p to urn:v is
             // dropped. The default namespace is not used by the tag and can be declared as asked.
             to.startTag(u, p, a)
                 .attribute(LxNameEnum::xmlnsNamespace, LxNameEnum::xmlns, p, u"urn:v")
                 .attribute(LxNameEnum::xmlnsNamespace, LxNameEnum::xmlns, u"urn:w");
         },
         "<p:a xmlns=\"urn:w\" xmlns:p=\"urn:u\"/>"},
        {[](auto& to) { to.startTag(none, a).attribute(LxNameEnum::xmlNamespace, LxName(u"lang"), u"ja"); },
         "<a xml:lang=\"ja\"/>"},
        {[](auto& to) { to.startTag(none, p, a); }, "<p:a/>"},
    };
    for (const auto& [write, expected] : cases) {
        EXPECT_THAT(written(write), MatchesRegex(expected));
    }
}

TEST(XmlSerializer, RefusesTheWrongOrder) {
    std::ostringstream output;
    const LxPtr<LxXmlSerializer> to = LxXmlUtil::createXmlSerializer();
    // Without an output the answer is 4101, and the last check shows that endDocument() brings the
    // serializer back to that state.
    EXPECT_EQ(codeOf([&] { to->startTag(none, a); }), 4101);
    EXPECT_EQ(codeOf([&] { to->startDocument(u"", u""); }), 2060);
    to->setOutput(output, u"");
    EXPECT_EQ(codeOf([&] { to->attribute(none, a, u""); }), 2061);
    EXPECT_EQ(codeOf([&] { to->endTag(none, a); }), 2062);
    EXPECT_EQ(codeOf([&] { to->docdecl(u"a"); }), 2064);
    to->startTag(none, a);
    // An end tag has to name the innermost open element. The refusal leaves a open, so it can
    // still take text and be closed by endDocument().
    EXPECT_EQ(codeOf([&] { to->endTag(none, b); }), 2063);
    EXPECT_EQ(codeOf([&] { to->startDocument(u"", u""); }), 2060);
    to->text(u"x");
    // The text has finished the start tag, so it is too late for attributes.
    EXPECT_EQ(codeOf([&] { to->attribute(none, a, u""); }), 2061);
    to->endDocument();
    EXPECT_EQ(output.str(), "<a>x</a>");
    EXPECT_EQ(codeOf([&] { to->text(u"x"); }), 4101);
}

TEST(XmlSerializer, AFileIsReplacedOnlyAsAWhole) {
    const LxPtr<LxXmlSerializer> to = LxXmlUtil::createXmlSerializer();
    to->setGenerator({});
    // Writing to this device fails for lack of space. Both calls are inside codeOf(), because
    // buffering decides which of them notices it.
    to->setOutput(u"/dev/full", u"");
    EXPECT_EQ(codeOf([&] {
                  to->startTag(none, a);
                  to->endDocument();
              }),
              4103);
    TemporaryFolder folder;
    EXPECT_EQ(codeOf([&] { to->setOutput(UnicodeString::fromUTF8(folder.file("no/such/folder")), u""); }),
              4099);

    const std::string path = folder.file("a.xml");
    failAtEveryPoint("save", [&](Faults& faults) {
        writeFile(path, "old");
        try {
            // The disk object ends with the try block, before the handler reads the file.
            const FaultyDisk disk(faults);
            to->setOutput(UnicodeString::fromUTF8(path), u"");
            to->startTag(none, a).text(UnicodeString(100000, u'x', 100000));
            to->endDocument();
        } catch (const LxError&) {
            // A failure at whatever point has to leave the old file whole. The exception is thrown
            // on so that failAtEveryPoint() learns that this run failed.
            EXPECT_EQ(readFile(path), "old");
            throw;
        }
        return readFile(path);
    });
    // Only a.xml may remain, so the failed runs have left no temporary files behind. Its size is
    // 100000 characters and 7 for the two tags.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
    EXPECT_EQ(readFile(path).size(), 100007U);

    // Setting another output ends the file without endDocument(). It replaces the old one only if
    // the root element was closed: a declaration alone or an open root leaves the old contents.
    const std::pair<std::function<void(LxXmlSerializer&)>, const char*> withoutEndDocument[] = {
        {[](auto& serializer) { serializer.startDocument(u"", u""); }, "old"},
        {[](auto& serializer) { serializer.startTag(none, a).startTag(none, b).endTag(none, b); }, "old"},
        {[](auto& serializer) { serializer.startTag(none, a).endTag(none, a); }, "<a/>"},
    };
    for (const auto& [write, expected] : withoutEndDocument) {
        writeFile(path, "old");
        std::ostringstream next;  // has to live longer than the serializer
        const LxPtr<LxXmlSerializer> unended = LxXmlUtil::createXmlSerializer();
        unended->setOutput(UnicodeString::fromUTF8(path), u"");
        write(*unended);
        unended->setOutput(next, u"");
        EXPECT_EQ(readFile(path), expected);
    }
}
