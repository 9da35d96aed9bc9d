#include "platform/xmlDocument.h"

#include <gtest/gtest.h>

#include "support/iconvText.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using quillmark::XmlDocument;
using quillmark::XmlError;
using quillmark::XmlNode;
using Kind = XmlNode::Kind;

TEST(XmlDocument, WhatIsWrittenLoadsAgain) {
    const std::u16string hard = u"<\"'&>\r\n\t \u5951\u7D04\U00020BB7";
    const std::u16string forbidden = {u'a', 1, 0, u'b', 0xD800, u'c', 0xDC00, 0xFFFE};
    const std::u16string replaced = u"a\uFFFD\uFFFDb\uFFFDc\uFFFD\uFFFD";
    XmlDocument document("wyn-config");
    XmlNode setting = document.root().appendElement("sign-setting");
    setting.setAttribute("name", u"old");
    setting.setAttribute("reason", forbidden);
    setting.setAttribute("name", hard);
    document.root().appendComment(u"a--b---");
    XmlNode other = document.root().appendElement("sign-setting");
    other.appendText(hard);
    other.appendText(forbidden);
    document.root().appendElement("gone").remove();

    TemporaryFolder folder;
    ASSERT_TRUE(document.save(folder.file("settings.xml"), 0600));
    EXPECT_FALSE(document.save(folder.file("missing/settings.xml")));
    const ToolResult judge = runTool({"xmllint", "--noout", folder.file("settings.xml")});
    EXPECT_EQ(judge.exitCode, 0) << judge.errors;
    const std::string bytes = readFile(folder.file("settings.xml"));
    EXPECT_TRUE(
        bytes.starts_with("<?xml version=\"1.0\" encoding=\"utf-8\"?><wyn-config><sign-setting name="));
    EXPECT_TRUE(bytes.ends_with("</sign-setting></wyn-config>"));

    EXPECT_NE(bytes.find("\xE5\xA5\x91"), std::string::npos);

    for (const std::optional<XmlDocument>& loaded :
         {XmlDocument::fromFile(folder.file("settings.xml")), XmlDocument::fromText(document.toText()),
          XmlDocument::fromBytes(document.toBytes(XmlDocument::Declaration::without))}) {
        ASSERT_TRUE(loaded);
        const std::vector<XmlNode> children = loaded->root().children();
        ASSERT_EQ(children.size(), 3u);  // a comment counts
        EXPECT_EQ(children[0].attribute("name"), hard);
        EXPECT_EQ(children[0].attribute("reason"), replaced);
        EXPECT_EQ(children[0].attribute("missing"), std::nullopt);
        EXPECT_EQ(children[1].kind(), Kind::comment);
        EXPECT_EQ(children[2].text(), hard + replaced);
    }
    EXPECT_THROW(document.root().setAttribute("a b", u""), std::invalid_argument);
}

TEST(XmlDocument, ReadsTheWholeTree) {
    const std::u16string text =
        u"\uFEFF<?xml version='1.0' encoding='Shift_JIS'?><!--first--><r xmlns:p='urn:p'>\n"
        u"  <p:a p:x='1' x='' y='\u3042'>one<![CDATA[<two>]]><b> </b><?go on?></p:a>\n"
        u"  <c><b>deep<b/></b></c>\n</r>";
    XmlError error;
    const auto document = XmlDocument::fromText(text, {.dropBlankTexts = true}, &error);
    ASSERT_TRUE(document) << error.reason;
    EXPECT_EQ(document->firstNode().text(), u"first");
    EXPECT_EQ(document->firstNode().nextSibling(), document->root());
    const XmlNode root = document->root();
    EXPECT_EQ(root.attributes().front().name, "xmlns:p");
    ASSERT_EQ(root.children().size(), 2u);
    EXPECT_EQ(root.descendants("b").size(), 3u);
    EXPECT_EQ(root.descendants("b")[1].text(), u"deep");
    EXPECT_EQ(root.descendants("r").size(), 0u);
    EXPECT_EQ(root.descendants("a").size(), 0u);

    const XmlNode a = root.descendants("p:a").at(0);
    EXPECT_EQ(a.namespaceUri(), "urn:p");
    EXPECT_EQ(a.parent(), root);
    EXPECT_FALSE(root.parent());
    EXPECT_EQ(a.text(), u"one<two>");
    std::string attributes;
    for (const quillmark::XmlAttribute& attribute : a.attributes()) {
        attributes += attribute.name + "{" + attribute.namespaceUri + "} ";
    }
    EXPECT_EQ(attributes, "p:x{urn:p} x{} y{} ");
    EXPECT_EQ(a.attribute("x"), u"");
    EXPECT_EQ(a.attribute("p:x"), u"1");
    EXPECT_EQ(a.attribute("y"), u"\u3042");
    std::vector<Kind> kinds;
    for (const XmlNode child : a.children()) {
        kinds.push_back(child.kind());
    }
    EXPECT_EQ(kinds, (std::vector{Kind::text, Kind::cdata, Kind::element, Kind::processingInstruction}));
    EXPECT_EQ(a.children().back().text(), u"on");

    EXPECT_EQ(XmlDocument::fromText(text)->root().children().size(), 5u);
    EXPECT_EQ(
        XmlDocument::fromBytes("<?xml version='1.0' encoding='Shift_JIS'?><a>\x82\xA0</a>")->root().text(),
        u"\u3042");
}

TEST(XmlDocument, RefusalsTellThePlace) {
    std::string nested;
    for (int i = 0; i < 100000; ++i) {
        nested += "<a>";
    }
    std::string crowded = "<a";
    for (int i = 0; i < 2000; ++i) {
        crowded += " a" + std::to_string(i) + "=''";
    }
    crowded += "/>";
    const struct {
        std::string text;
        int line;
        std::string reason;
    } cases[] = {
        {"<a>\n<b>\n</a></b>", 3, "b"},
        {"<a>\n<b x='1'", 2, ""},
        {"\n<!DOCTYPE a [<!ENTITY e 'x'>]><a>&e;</a>", 2, "DOCTYPE"},
        {"<!DOCTYPE a SYSTEM 'http://127.0.0.1:1/a.dtd'><a/>", 1, "DOCTYPE"},
        {nested, 1, "depth"},
        {crowded, 1, "attributes"},
        {iconvText("UTF-8", "UTF-16", crowded), 1, "attributes"},
        {"<a>\x01</a>", 1, ""},
        {"<a>&#1;</a>", 1, ""},
        {"<a/><b/>", 1, ""},
        {"<a>\n<p:b/></a>", 2, "p"},
        {std::string("\xFF\xFE<\0a\0>\0\xFC\xFF\0\0", 12), 1, ""},
        {"", 1, "empty"},
    };
    for (const auto& [text, line, reason] : cases) {
        SCOPED_TRACE(text.substr(0, 60));
        XmlError error;
        testing::internal::CaptureStderr();
        EXPECT_FALSE(XmlDocument::fromBytes(text, {}, &error));
        EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
        EXPECT_EQ(error.line, line);
        EXPECT_GT(error.column, 0);
        EXPECT_NE(error.reason.find(reason), std::string::npos) << error.reason;
    }
    XmlError error;
    EXPECT_FALSE(XmlDocument::fromText(std::u16string(u"<a>\n") + char16_t(0xD800) + u"</a>", {}, &error));
    EXPECT_EQ(error.line, 2);
    for (const char* path : {"/", "/no/such/file"}) {
        EXPECT_FALSE(XmlDocument::fromFile(path, {}, &error));
        EXPECT_EQ(error.reason, "the file cannot be read");
    }
}

TEST(XmlDocument, AllowedDoctypeReadsNoOtherFile) {
    TemporaryFolder folder;
    writeFile(folder.file("secret"), "secret");
    writeFile(folder.file("a.dtd"), "<!ATTLIST a x CDATA 'from the DTD'>");
    const std::string text = "<!DOCTYPE a SYSTEM 'file://" + folder.file("a.dtd") +
                             "' [<!ENTITY s SYSTEM 'file://" + folder.file("secret") +
                             "'><!ENTITY i 'inner'>]><a y='&i;'>&s;&i;</a>";
    const auto document = XmlDocument::fromBytes(text, {.allowDoctype = true});
    ASSERT_TRUE(document);
    EXPECT_EQ(document->root().text(), u"inner");
    EXPECT_EQ(document->root().attribute("y"), u"inner");
    EXPECT_EQ(document->root().attribute("x"), std::nullopt);

    std::string laughs = "<!DOCTYPE a [<!ENTITY e0 'ha ha ha ha ha'>";
    for (int i = 1; i < 12; ++i) {
        const std::string last = "&e" + std::to_string(i - 1) + ";";
        laughs += "<!ENTITY e" + std::to_string(i) + " '";
        for (int n = 0; n < 10; ++n) {
            laughs += last;
        }
        laughs += "'>";
    }
    for (const char* body : {"<a>&e11;</a>", "<a x='&e11;'/>"}) {
        EXPECT_FALSE(XmlDocument::fromBytes(laughs + "]>" + body, {.allowDoctype = true}));
    }
}

// Loading an element takes time that grows with the square of the number of its attributes and namespaces. So
// a document is refused when one element has too many of them. It is also refused when a DOCTYPE gives its
// elements more than a million attributes altogether, or so many namespaces that a small text could fill the
// memory.
TEST(XmlDocument, AllowedDoctypeComesWithoutCrowdsOfNames) {
    const auto names = [](int count, const std::string& start) {
        std::string text;
        for (int i = 0; i < count; ++i) {
            text += " " + start + std::to_string(i) + "='u'";
        }
        return text;
    };
    const std::string wide = "<a" + names(4000, "a") + "/>", crowded = "<a b='>'" + names(6000, "a") + "/>";
    const auto declared = [](int count, const std::string& start) {
        std::string text = "<!DOCTYPE a [<!ATTLIST b";
        for (int i = 0; i < count; ++i) {
            text += " " + start + std::to_string(i) + " CDATA 'http://example.com/names'";
        }
        return text + ">]><a>";
    };
    std::string nested = "<!ENTITY % e0 ''>";
    for (const std::string inner : {"0", "1", "2", "3"}) {
        nested += "<!ENTITY % e" + std::to_string(std::stoi(inner) + 1) + " '";
        for (int i = 0; i < 10; ++i) {
            nested += "&#37;e" + inner + ";";
        }
        nested += "'>";
    }
    std::string elements;
    for (int i = 0; i < 1100; ++i) {
        elements += "<b/>";
    }
    const struct {
        std::string text;
        bool isLoaded;
    } cases[] = {
        {"<a>" + wide + wide + "<!--" + crowded.substr(2) + "--></a>", true},
        {crowded, false},
        {"<!DOCTYPE a [<!ENTITY e \"&#60;" + crowded.substr(1) + "\">]><a>&e;</a>", false},
        {"<a" + names(3000, "xmlns:a") + "><a" + names(1000, "xmlns:b") + "/></a>", true},
        {"<a" + names(3000, "xmlns:a") + "><a" + names(3000, "xmlns:b") + "/></a>", false},
        {"<!DOCTYPE a [" + nested + "%e4;]><a/>", false},
        {declared(1100, "a") + elements + "</a>", false},
        {declared(1100, "a") + elements.substr(1000) + "</a>", true},
        {declared(4000, "a") + "<b/></a>", true},
        {declared(6000, "a") + "<b/></a>", false},
        {declared(20, "xmlns:a") + "<b/></a>", true},
        {declared(1000, "xmlns:a") + "<b/></a>", false},
    };
    for (const auto& [text, isLoaded] : cases) {
        const auto document = XmlDocument::fromBytes(text, {.allowDoctype = true, .expandEntities = true});
        EXPECT_EQ(document.has_value(), isLoaded) << text.substr(0, 60);
    }
}
