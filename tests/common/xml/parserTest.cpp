/*
 * Feeds small documents to the parser and compares the events, errors and end position that
 * listEvents() collects with written expectations. Where the state between two events matters, a
 * test calls next() itself and asks the parser about the current element. Several tests read one
 * parser twice with rewind() in between, which has to give the document again from its start. The
 * later tests cover encodings, oversized documents, failing streams and the LxXmlUtil helpers that
 * look at a root element or divide a qualified name.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <sstream>

#include "common/xml/LxXmlUtil.h"
#include "eventList.h"
#include "support/faults.h"
#include "support/iconvText.h"
#include "support/temporaryFolder.h"
#include "support/texts.h"

using icu::UnicodeString;
using testing::HasSubstr;
using testing::StartsWith;
using namespace TrelCommon;

namespace {

std::string errorsOf(const std::string& document) {
    return listEvents(document).errors;
}

}  // namespace

// The default reading joins neighbouring texts and drops comments and processing instructions,
// while Reading::tokens gives the pieces one by one. In the first row x, y, the reference, z and
// the CDATA section become the single text xy&zw.
TEST(XmlParser, JoinsTextsOrGivesEachPiece) {
    // In tokens, brackets enclose a CDATA section and parentheses the white space outside the
    // root. The rows also fix some rules of XML. A literal newline in an attribute value becomes a
    // blank, while &#10; stays a newline. Of two declarations of one entity the first counts, so e
    // is x and not y. Character references in an entity value are resolved at its declaration, so
    // &#38;lt; is stored as &lt; and becomes < only where e is used, and a quote that comes from
    // an entity does not end the attribute value.
    struct {
        const char *document, *events, *tokens;
    } const cases[] = {
        {"<a>x<!--c-->y&amp;z<![CDATA[w]]></a>", "<a>xy&zw</a>", "<a>x<!--c-->y&amp;z[w]</a>"},
        {"<a>&#x41;&#66;<b/></a>", "<a>AB<b></b></a>", "<a>&#x41;&#x42;<b></b></a>"},
        {"<a b='a&#10;b\nc&lt;&quot;'/>", "<a b='a\nb c<\"'></a>", "<a b='a\nb c<\"'></a>"},
        {"\n<!-- c -->\n<a/>\n", "<a></a>", "(\n)<!-- c -->(\n)<a></a>(\n)"},
        {"<?p?><?q  r?><a/>", "<a></a>", "<?p?><?q  r?><a></a>"},
        {"<a>]]&gt;</a>", "<a>]]></a>", "<a>]]&gt;</a>"},
        {"<!DOCTYPE a [<!ENTITY e 'x'><!ENTITY e 'y'><!ENTITY f '<b>&e;</b>'>]><a>&f;&e;</a>",
         "<a><b>x</b>x</a>", "<!  [<!ENTIT e 'x'><!ENTIT e 'y'><!ENTIT f '<b>&e;</b>'>]><a>&f;&e;</a>"},
        {"<!DOCTYPE a [<!ENTITY e \"'&#34;&#38;lt;\">]><a b='&e;'/>", "<a b=''\"<'></a>", nullptr},
        {"<!DOCTYPE a [<!--> ' --><?p ' > ?><!ATTLIST a b CDATA '>'><!ENTITY e 'x'>]><a>&e;</a>", "<a>x</a>",
         nullptr},
        {"<!DOCTYPE a [<!ENTITY % d '<!ENTITY e \"x\">'>%d;]><a>&e;</a>", "<a>x</a>", nullptr},
        {"<\xE5\x90\x8D \xF0\xA0\xAE\xB7='\xF0\xA0\xAE\xB7'/>",
         "<\xE5\x90\x8D \xF0\xA0\xAE\xB7='\xF0\xA0\xAE\xB7'></\xE5\x90\x8D>", nullptr},
        {"<svg><a xlink:href='b'/></svg>", "<svg><a xlink:href='b'></a></svg>", nullptr},
        {"<math xmlns='http://www.w3.org/1998/Math/MathML'>&afr;&alpha;&tdot;</math>",
         "<math xmlns='http://www.w3.org/1998/Math/MathML'>\xF0\x9D\x94\x9E\xCE\xB1\xE2\x83\x9B</math>",
         nullptr},
        {"<!DOCTYPE math SYSTEM 'http://www.w3.org/Math/DTD/mathml2/mathml2.dtd'><math>&it;&lt;</math>",
         "<math>\xE2\x81\xA2<</math>", nullptr},
        {"<!-- nothing -->", "", "<!-- nothing -->"},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.document);
        const EventList events = listEvents(expected.document);
        EXPECT_EQ(events.events, expected.events);
        EXPECT_EQ(events.errors, "");
        // A null tokens means that the row checks only the joined reading.
        if (expected.tokens) {
            EXPECT_EQ(listEvents(expected.document, Reading::tokens).events, expected.tokens);
        }
    }
}

// The two namespace declarations of r count as attributes 0 and 1, so b has index 2 and p:b index
// 3.
TEST(XmlParser, AnswersAboutTheCurrentElement) {
    std::istringstream stream("<r xmlns='urn:d' xmlns:p='urn:p' b='1' p:b='2'><p:c xmlns=''/></r>");
    const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
    EXPECT_EQ(EventList::utf8(parser->getPositionDescription()), "START_DOCUMENT.");
    parser->setInput(stream, {}, {});
    ASSERT_EQ(parser->next(), LxXmlParser::START_TAG);
    const LxName d(u"urn:d"), p(u"urn:p"), b(u"b");
    EXPECT_EQ(parser->getNamespace(), d);
    // The argument is a depth: two namespaces are declared down to the first element. Index 2 lies
    // behind the last of them and gives an empty prefix instead of an error.
    EXPECT_EQ(parser->getNamespaceCount(1), 2);
    EXPECT_EQ(parser->getNamespaceUri(0), d);
    EXPECT_EQ(parser->getNamespacePrefix(1).toString(), u"p");
    EXPECT_TRUE(parser->getNamespacePrefix(2).isEmpty());
    EXPECT_TRUE(parser->getAttributeNamespace(2).isEmpty());
    EXPECT_EQ(parser->getAttributeNamespace(3), p);
    // Asked by index, the unprefixed b has no namespace. Asked by name, it is found under urn:d,
    // the namespace of its element, and not under the empty name, where the answer is a bogus
    // string rather than an exception.
    EXPECT_EQ(parser->getAttributeValue(d, b), u"1");
    EXPECT_EQ(parser->getAttributeValue(p, b), u"2");
    EXPECT_TRUE(parser->getAttributeValue(LxName(), b).isBogus());
    // The last attribute has index 3, and one step further is an error.
    EXPECT_THROW(parser->getAttributeValue(4), LxError);
    EXPECT_THROW(parser->isWhitespace(), LxError);
    ASSERT_EQ(parser->next(), LxXmlParser::START_TAG);
    // An empty element tag still gives a START_TAG and an END_TAG, and at the END_TAG the
    // namespace of the element is still known.
    EXPECT_TRUE(parser->isEmptyElementTag());
    EXPECT_EQ(parser->getDepth(), 2);
    // xmlns='' takes the default namespace away inside p:c. It is back at the end tag of r, before
    // the document is over.
    EXPECT_TRUE(parser->getNamespace(LxName()).isEmpty());
    ASSERT_EQ(parser->next(), LxXmlParser::END_TAG);
    EXPECT_EQ(parser->getNamespace(), p);
    ASSERT_EQ(parser->next(), LxXmlParser::END_TAG);
    EXPECT_EQ(parser->getNamespace(LxName()), d);
    EXPECT_EQ(parser->next(), LxXmlParser::END_DOCUMENT);
    EXPECT_EQ(parser->next(), LxXmlParser::END_DOCUMENT);

    // An entity may be defined between rewind() and the next reading without disturbing the
    // events.
    parser->rewind();
    parser->defineEntityReplacementText(LxName(u"own"), u"x");
    EXPECT_THAT(listEvents(*parser).events, StartsWith("<r xmlns='urn:d'"));
}

TEST(XmlParser, ReadsEveryEncodingAlike) {
    // The parser reads this text in several blocks. In some encodings, a character lies across the end of a
    // block.
    const std::string start = "<a b='漢'>\r\n", lines = "漢字 abc\r<b/>中\n", end = "</a>\r\n<!--漢-->";
    // Builds the same text for every encoding name. The encoding part takes 12 characters and the
    // name, and the blanks fill this up to 30, so start lies at the same position in every
    // variant: for UTF-8 that is 12 + 5 + 13. A name may have at most 18 characters, because the
    // unsigned count of blanks would wrap below zero.
    const auto document = [&](const std::string& encoding, const std::string& letters) {
        std::string text = "<?xml version=\"1.0\"" +
                           (encoding.empty() ? "" : " encoding=\"" + encoding + "\"") + "?>" +
                           std::string(30 - encoding.size() - (encoding.empty() ? 0 : 12), ' ') + start +
                           repeated(lines, 7000) + end;
        if (!letters.empty()) {
            for (const char* kanji : {"漢", "字", "中"}) {
                // Each of the three characters takes three bytes in UTF-8. The search goes on at
                // the replaced place, which ends only because letters contains none of them.
                for (std::size_t at = 0; (at = text.find(kanji, at)) != text.npos;) {
                    text.replace(at, 3, letters);
                }
            }
        }
        return text;
    };
    // The text is converted to iconvName, while declared is merely what the XML declaration says.
    // The two may disagree: UTF-8 bytes that declare utf-16 are still read as UTF-8, and a byte
    // order mark beats the declaration, so UTF-16LE with a mark is reported as UTF-16 even if it
    // declares UTF-8. Without a mark and a declaration, the parser has to recognize UTF-16 and
    // UTF-32 from the bytes.
    struct {
        const char *iconvName, *declared, *mark, *reported;
    } const cases[] = {
        {"UTF-8", "", "", "UTF-8"},
        {"UTF-8", "utf-16", "", "UTF-8"},
        {"UTF-8", "UTF8", "", "UTF8"},
        {"UTF-8", "UTF-8", "\xEF\xBB\xBF", "UTF-8"},
        {"UTF-16LE", "", "", "UTF-16LE"},
        {"UTF-16LE", "UTF-8", "\xFF\xFE", "UTF-16"},
        {"UTF-16BE", "", "", "UTF-16BE"},
        {"UTF-16BE", "UTF-16", "\xFE\xFF", "UTF-16"},
        {"UTF-32LE", "", "", "UTF-32LE"},
        {"UTF-32LE", "", "\xFF\xFE\0\0", "UTF-32"},
        {"UTF-32BE", "", "", "UTF-32BE"},
        {"UTF-32BE", "", "\0\0\xFE\xFF", "UTF-32"},
        {"CP932", "Shift_JIS", "", "Shift_JIS"},
        {"CP932", "x-sjis", "", "x-sjis"},
        {"EUC-JP", "euc-jp", "", "euc-jp"},
        {"ISO-2022-JP", "ISO-2022-JP", "", "ISO-2022-JP"},
        {"GBK", "GBK", "", "GBK"},
        {"BIG5", "Big5", "", "Big5"},
        {"EUC-KR", "KS_C_5601-1987", "", "KS_C_5601-1987"},
        {"ISO-8859-1", "iso-8859-1", "", "iso-8859-1"},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(std::string(one.iconvName) + " " + one.reported);
        // ISO-8859-1 has no kanji, so both the document and its reference use é there.
        const std::string letters = one.declared == std::string("iso-8859-1") ? "é" : "";
        const EventList expected = listEvents(document("", letters));
        ASSERT_EQ(expected.errors, "");
        // The UTF-32 marks contain zero bytes, at which strlen() stops: it would give 2 for the
        // little-endian mark and 0 for the other. Their length is therefore set to 4.
        const std::size_t markSize = std::string(one.reported) == "UTF-32" ? 4 : std::strlen(one.mark);
        std::istringstream stream(std::string(one.mark, markSize) +
                                  iconvText("UTF-8", one.iconvName, document(one.declared, letters)));
        const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
        parser->setInput(stream, {}, {});
        // The second round shows that rewind() also brings back the detection of the encoding, not
        // just the text.
        for (int round = 0; round < 2; ++round) {
            const EventList list = listEvents(*parser);
            // EXPECT_TRUE keeps a failure from printing both listings, which hold 7000
            // repetitions.
            EXPECT_TRUE(list.events == expected.events);
            EXPECT_EQ(list.errors, "");
            EXPECT_EQ(list.end, expected.end);
            EXPECT_EQ(EventList::utf8(parser->getInputEncoding()), one.reported);
            parser->rewind();
        }
    }
}

TEST(XmlParser, GuessesOnlyWhereNothingIsCertain) {
    EXPECT_EQ(listEvents("\n<a>\xC3\xA9\xC2\x85\xE2\x80\xA8</a>").events, "<a>\xC3\xA9\n\n</a>");
    EXPECT_EQ(listEvents("\n<a>\xC3\xA9\xC2\x85\xE2\x80\xA8</a>").end, "4:4");
    const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
    std::istringstream latin("<a>\xE9</a>");
    // The encoding passed to setInput() is needed here, since the byte E9 in front of < is not
    // valid UTF-8 and the document declares nothing.
    parser->setInput(latin, u"ISO-8859-1", {});
    EXPECT_EQ(listEvents(*parser).events, "<a>\xC3\xA9</a>");

    const std::string unknown = "<?xml version='1.0' encoding='foo'?><a>\xC3\xA9</a>";
    std::istringstream stream(unknown);
    // With this feature the unknown name foo is passed over and the bytes are read as UTF-8.
    parser->setFeature(LxXmlParser::IGNORE_UNSUPPORTED_ENCODING, true);
    parser->setInput(stream, {}, {});
    EXPECT_EQ(listEvents(*parser).events, "<a>\xC3\xA9</a>");
    // The first feature is still set, but now the same document is refused with 6197.
    parser->setFeature(LxXmlParser::BUILTIN_ENCODINGS_ONLY, true);
    parser->rewind();
    EXPECT_THAT(listEvents(*parser).errors, StartsWith("6197 "));
    // An empty stream and a missing file are refused by setInput() itself, before an event is
    // asked for.
    std::istringstream empty;
    EXPECT_THROW(parser->setInput(empty, {}, {}), LxError);
    EXPECT_THROW(parser->setInput(u"/no/such/file.xml", {}, {}), LxError);
}

// These documents are small for what they demand. The parser has to stop with an error of its own,
// or finish, without using up stack, memory or time.
TEST(XmlParser, HostileDocumentsEndSoon) {
    EXPECT_THAT(errorsOf(repeated("<a>", 1000000)), StartsWith("6202 Elements are nested too deeply.\n"));
    std::string doubling = "<!DOCTYPE a [<!ENTITY e0 'xxxxxxxxxx'>";
    for (int i = 1; i < 40; ++i) {
        // Each entity holds the one before it twice, so e with number i expands to 10 * 2^i
        // characters. That is 10240 for e10, which is accepted, and about 2.7 million million for
        // e38, which has to be refused in text and in attribute values alike. Declaring such
        // entities is no error, only using them.
        const std::string last = "&e" + std::to_string(i - 1) + ";";
        doubling += "<!ENTITY e" + std::to_string(i) + " '" + last + last + "'>";
    }
    EXPECT_THAT(errorsOf(doubling + "]><a>&e38;</a>"), StartsWith("6201 "));
    EXPECT_THAT(errorsOf(doubling + "]><a b='&e38;'/>"), StartsWith("6201 "));
    EXPECT_EQ(errorsOf(doubling + "]><a>&e10;</a>"), "");

    std::string attributes;
    for (int i = 0; i < 100000; ++i) {
        // This makes 200000 attributes. Comparing them pair by pair for duplicates would take
        // about twenty thousand million steps, so the search has to be quicker than that, and it
        // still has to find the one repeated name in the last check.
        attributes += " xmlns:p" + std::to_string(i) + "='u' a" + std::to_string(i) + "=''";
    }
    EXPECT_EQ(errorsOf("<a" + attributes + "/>"), "");
    EXPECT_THAT(errorsOf("<a" + attributes + " a77=''/>"), StartsWith("6152 Duplicate attribute: a77\n"));
}

TEST(XmlParser, BrokenStreamsNeverLookComplete) {
    for (const char* encoding : {"UTF-8", "Shift_JIS"}) {
        // The text is plain ASCII, so the same bytes suit both encodings. The blanks behind the
        // root let a read also fail when the last element is already closed, a point where the
        // document could pass for finished.
        const std::string document = "<?xml version='1.0' encoding='" + std::string(encoding) + "'?><a>" +
                                     repeated("<b>text</b>", 2000) + "</a>" + std::string(20000, ' ');
        failAtEveryPoint("parse", [&](Faults& faults) {
            FaultyInput input(faults, document);
            const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
            parser->setInput(input, {}, {});
            const EventList list = listEvents(*parser);
            // A run either throws or returns its events. If the parser took a failed read for the
            // end of the input, a shortened listing would come back here as a result.
            if (!list.errors.empty()) {
                EXPECT_THAT(list.errors, StartsWith("4102 "));
                // The read error stays: a second listing reports 4102 again and not an ordinary
                // end.
                EXPECT_THAT(listEvents(*parser).errors, StartsWith("4102 "));
                throw std::runtime_error(list.errors);
            }
            return list.events;
        });
    }
}

// The faulty reference gives its own error once. After that, reading on gives 6145 however often
// it is tried, so a caller that ignores the first error can't reach the rest of the document.
TEST(XmlParser, AfterAnErrorTheDocumentIsOver) {
    std::istringstream stream("<a><b>&;</b></a>");
    const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
    parser->setInput(stream, {}, {});
    EXPECT_THAT(listEvents(*parser).errors, StartsWith("6171 "));
    EXPECT_THAT(listEvents(*parser).errors, StartsWith("6145 "));
    EXPECT_THAT(listEvents(*parser).errors, StartsWith("6145 "));
}

// The missing DTD, the undefined entity and the wrong end tag would matter only behind the start
// tag of the root, and getRootName() doesn't read that far. It returns the namespace and puts the
// local name into its first argument.
TEST(XmlUtil, LooksAtTheRootOnly) {
    LxName name;
    std::istringstream document(
        "<!DOCTYPE r SYSTEM 'missing.dtd' [<!ENTITY e SYSTEM 'missing'>]><r "
        "xmlns='urn:root-of-this-test'>&x;</x>");
    const LxName uri = LxXmlUtil::getRootName(name, document);
    // A thousand further names follow before the first two are compared, so those must not depend
    // on storage that later calls use again.
    for (int i = 0; i < 1000; ++i) {
        LxName other;
        std::istringstream next("<other" + std::to_string(i) + "/>");
        LxXmlUtil::getRootName(other, next);
    }
    EXPECT_EQ(uri.toString(), u"urn:root-of-this-test");
    EXPECT_EQ(name.toString(), u"r");
    std::istringstream comment("<!-- -->");
    // Without a root element, or with an empty path, the answer is a null parser and not an
    // exception.
    EXPECT_FALSE(LxXmlUtil::getRootParser(comment));
    EXPECT_FALSE(LxXmlUtil::getRootParser(u""));
}

// A root that is not in the XSLT namespace still belongs to a stylesheet if it has a version
// attribute in that namespace, as XSLT allows for a literal result element. A version without
// prefix, as in the third row, doesn't count.
TEST(XmlUtil, TellsStylesheetsFromFormattingObjects) {
    TemporaryFolder folder;
    const std::string start =
        "<f:root xmlns:f='http://www.w3.org/1999/XSL/Format' "
        "xmlns:x='http://www.w3.org/1999/XSL/Transform'";
    const std::pair<std::string, LxNameEnum> cases[] = {
        {start + "/>", LxNameEnum::formattingObjectsNamespace},
        {start + " x:version='1.0'/>", LxNameEnum::xsltNamespace},
        {start + " version='1.0'/>", LxNameEnum::formattingObjectsNamespace},
    };
    for (const auto& [document, expected] : cases) {
        writeFile(folder.file("a.xml"), document);
        LxName name;
        EXPECT_EQ(LxXmlUtil::getXSLStylesheetNamespace(name, UnicodeString::fromUTF8(folder.file("a.xml"))),
                  expected);
        EXPECT_EQ(name.toString(), u"root");
    }
}

// The first colon divides: p:q:r gives p and q:r. A leading colon gives an empty prefix and is
// dropped.
TEST(XmlUtil, DividesQualifiedNames) {
    struct {
        const char16_t *name, *prefix, *local;
    } const cases[] = {{u"a", u"", u"a"}, {u":a", u"", u"a"}, {u"p:a", u"p", u"a"}, {u"p:q:r", u"p", u"q:r"}};
    for (const auto& one : cases) {
        EXPECT_EQ(LxXmlUtil::getPrefixFromQName(LxName(one.name)), LxName(one.prefix));
        EXPECT_EQ(LxXmlUtil::getLocalPartFromQName(LxName(one.name)), LxName(one.local));
    }
    // Other namespaces are written in braces with a colon behind them, while the two reserved ones
    // give their usual prefixes.
    EXPECT_EQ(LxXmlUtil::makeNSQNameStr(u"urn:a", u"x"), u"{urn:a}:x");
    EXPECT_EQ(LxXmlUtil::makeNSQNameStr(LxName(LxNameEnum::xmlnsNamespace).toString(), u"xmlns"), u"xmlns");
    EXPECT_EQ(LxXmlUtil::makeNSQNameStr(LxName(LxNameEnum::xmlNamespace).toString(), u"lang"), u"xml:lang");
}
