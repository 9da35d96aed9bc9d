/*
 * Runs LxMSXmlParser through the same listing as the first parser and compares the two where they
 * should agree. A malformed document is already refused in setInput(), not in a later next(). The
 * other tests cover questions about the current element, external entities, and the state that
 * remains after a refusal.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <sstream>

#include "common/xml/LxMSXmlParser.h"
#include "common/xml/LxXmlUtil.h"
#include "eventList.h"
#include "platform/xmlDocument.h"
#include "support/temporaryFolder.h"

using icu::UnicodeString;
using testing::MatchesRegex;
using namespace TrelCommon;

TEST(SecondParser, GivesTheEventsOfTheFirst) {
    struct {
        const char *document, *tokens;
    } const cases[] = {
        {"<a x='1' xmlns:p='u'><!--c-->t1<![CDATA[t2]]>t3<b/></a><?p q?>",
         "<a xmlns:p='u' x='1'><!--c-->t1[t2]t3<b></b></a><?q?>"},
        {"<!--c--><a>\r\nx&#13;<?p q?>y</a>", "<a>\nx\n<?q?>y</a>"},
        {"<a b='&lt;&#10;'/>", "<a b='<\n'></a>"},
        {"<a><b><c/></b> <b></b></a>", "<a><b><c></c></b> <b></b></a>"},
        {"<a xmlns='name'><p:b xmlns:p='no uri'/></a>", "<a xmlns='name'><p:b xmlns:p='no uri'></p:b></a>"},
    };
    const LxPtr<LxXmlParser> parser(new LxMSXmlParser);
    for (const auto& [document, tokens] : cases) {
        SCOPED_TRACE(document);
        std::istringstream stream(document);
        // The stream now throws when a read fails, for instance at its end, and setInput() has to
        // cope with that.
        stream.exceptions(std::ios::failbit | std::ios::badbit);
        parser->setInput(stream, {}, {});
        EXPECT_EQ(listEvents(*parser, Reading::tokens).events, tokens);
        // The first listing has used up the document, so it has to start again for the joined
        // reading.
        parser->rewind();
        const EventList events = listEvents(*parser);
        EXPECT_EQ(events.errors, "");
        // This parser gives a newline for &#13; and lists namespace declarations ahead of other
        // attributes, as the tokens above show. Such documents are not compared with the first
        // parser.
        if (!std::strstr(document, "&#13;") && !std::strstr(document, "xmlns")) {
            EXPECT_EQ(events.events, listEvents(document).events);
        }
    }
    EXPECT_EQ(parser->next(), LxXmlParser::END_DOCUMENT);
}

TEST(SecondParser, AnswersAboutTheCurrentElement) {
    std::istringstream stream("<r xmlns='urn:d' b='1'>x</r>");
    const LxPtr<LxXmlParser> parser(new LxMSXmlParser);
    // Without input the parser stands at the end of a document. After setInput() it stands in
    // front of the first element, where questions about a tag throw.
    EXPECT_EQ(parser->getEventType(), LxXmlParser::END_DOCUMENT);
    parser->setInput(stream, {}, {});
    EXPECT_THROW(parser->isEmptyElementTag(), LxError);
    parser->next();
    const LxName d(u"urn:d"), b(u"b");
    EXPECT_EQ(parser->getNamespace(), d);
    EXPECT_EQ(parser->getNamespaceCount(1), 1);
    EXPECT_EQ(parser->getAttributeNamespace(0), LxNameEnum::xmlnsNamespace);
    EXPECT_EQ(parser->getAttributeValue(d, b), u"1");
    EXPECT_TRUE(parser->getAttributeValue(LxName(), b).isBogus());
    EXPECT_THROW(parser->getAttributeName(2), LxError);
    parser->next();
    EXPECT_FALSE(parser->isWhitespace());
    // On a text the count is -1, which differs from an element without attributes.
    EXPECT_EQ(parser->getAttributeCount(), -1);
}

// The DTD, the parameter entity and e all name the other file, and nothing of it may appear.
// References to e give nothing, while the internal entity i is expanded, although it is declared
// behind %p;.
TEST(SecondParser, OpensNoOtherFile) {
    TemporaryFolder folder;
    const std::string secret = folder.file("secret"), path = folder.file("a.xml");
    writeFile(secret, "secret");
    writeFile(path, "<!DOCTYPE a SYSTEM '" + secret + "' [<!ENTITY % p SYSTEM '" + secret +
                        "'>%p;<!ENTITY e SYSTEM '" + secret +
                        "'><!ENTITY i '<b>in</b>'>]><a c='&e;'>[&e;&i;]</a>");
    const LxPtr<LxXmlParser> parser(new LxMSXmlParser);
    parser->setInput(UnicodeString::fromUTF8(path), {}, {});
    EXPECT_EQ(listEvents(*parser).events, "<a c=''>[<b>in</b>]</a>");
}

TEST(SecondParser, TellsWhyADocumentIsRefused) {
    const LxPtr<LxXmlParser> parser(new LxMSXmlParser);
    std::istringstream stream("<a>\n<b></a>");
    try {
        parser->setInput(stream, {}, {});
        ADD_FAILURE();
    } catch (const LxError& error) {
        EXPECT_EQ(error.getErrorCode(), 6200);
        EXPECT_THAT(EventList::utf8(error.getMessage()),
                    MatchesRegex("MSXML parse error.\nReason :.*b.*\nEND_DOCUMENT\\."));
    }
    EXPECT_EQ(parser->getLineNumber(), 2);
    EXPECT_EQ(parser->next(), LxXmlParser::END_DOCUMENT);
    EXPECT_THROW(parser->setInput(u"/no/such/file", {}, {}), LxError);
}
