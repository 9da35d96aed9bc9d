// Which other files an XML document may open.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <sstream>

#include "common/xml/LxXmlUtil.h"
#include "eventList.h"
#include "support/localHttpServer.h"
#include "support/temporaryFolder.h"

using icu::UnicodeString;
using testing::StartsWith;
using namespace std::string_literals;
using namespace TrelCommon;

namespace {

// By default, the parser opens only files in or below the folder of the document. EVERYTHING lifts
// this limit, but documents from the web still get no local files.
enum class Opened { WHAT_IS_BELOW, EVERYTHING };

EventList read(const std::string& location, std::initializer_list<LxXmlParser::Feature> features = {},
               Opened opened = Opened::WHAT_IS_BELOW) {
    const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
    // An explicit false isn't the same as leaving the feature alone: it is how a caller asks for
    // files outside the folder too.
    if (opened == Opened::EVERYTHING) {
        parser->setFeature(LxXmlParser::IGNORE_EXTERNAL_DTD, false);
    }
    for (const auto feature : features) {
        parser->setFeature(feature, true);
    }
    try {
        parser->setInput(UnicodeString::fromUTF8(location), {}, {});
    } catch (const LxError& error) {
        // The document itself couldn't be opened. The list then has the bare message without a
        // code, and no events.
        return {{}, EventList::utf8(error.getMessage()), {}};
    }
    return listEvents(*parser);
}

}  // namespace

TEST(ForeignFiles, AreReadOnlyForDocumentsOfThisMachine) {
    TemporaryFolder folder;
    writeFile(folder.file("secret.txt"), "secret");
    const std::string path = folder.file("secret.txt");
    // Names the same file as a plain path, as a file address and through a parameter entity. The
    // brackets in the content show an empty result clearly.
    const std::string document = "<!DOCTYPE a [<!ENTITY e SYSTEM '" + path + "'><!ENTITY f SYSTEM 'file://" +
                                 path + "'><!ENTITY % p SYSTEM '" + path + "'>%p;]><a>[&e;&f;]</a>";
    writeFile(folder.file("a.xml"), document);
    EXPECT_EQ(read(folder.file("a.xml")).events, "<a>[secretsecret]</a>");
    EXPECT_EQ(read(folder.file("a.xml"), {LxXmlParser::IGNORE_EXTERNAL_DTD}).events, "<a>[]</a>");

    const std::map<std::string, std::string> pages = {
        {"/a.xml", document},
        {path, ""},  // the server has an empty file with the same path
        {"/b.xml", "<!DOCTYPE a SYSTEM 'b.dtd'><a>&e;</a>"},
        {"/d.xml", "<!DOCTYPE a [<!ENTITY e SYSTEM 'file://" + path + "'>]><a>&e;</a>"},
        {"/b.dtd", "<!ENTITY e SYSTEM 'file://" + path + "'>"},
    };
    LocalHttpServer server([&](const LocalHttpServer::Request& request) {
        const auto page = pages.find(request.target);
        return page == pages.end() ? LocalHttpServer::Reply{.status = 404}
                                   : LocalHttpServer::Reply{.body = page->second};
    });
    // The plain path now belongs to the server, which answers with its empty page, and the file
    // address gives nothing. The text of the local file must not appear for either.
    EXPECT_EQ(read(server.address("/a.xml")).events, "<a>[]</a>");
    EXPECT_EQ(read(server.address("/b.xml")).events, "<a></a>");
    // With "jar:" in front of its address, the document still comes from the web.
    for (const std::string kind : {"", "jar:", "jar: jar:"}) {
        // EVERYTHING lifts only the limit to the folder. A file address named by a web document
        // stays empty even so.
        EXPECT_EQ(read(kind + server.address("/d.xml"), {}, Opened::EVERYTHING).events, "<a></a>") << kind;
    }
    // A DTD from the web declares the entity for a local document.
    writeFile(folder.file("c.xml"), "<!DOCTYPE a SYSTEM '" + server.address("/b.dtd") + "'><a>&e;</a>");
    // What counts is where the entity was declared, not where the document lies, so the local
    // c.xml gets nothing either.
    EXPECT_EQ(read(folder.file("c.xml"), {}, Opened::EVERYTHING).events, "<a></a>");
}

TEST(ForeignFiles, AreOpenedBelowTheDocumentOnlyUnlessTheCallerWantsAll) {
    // Counts the requests, so that a run limited to the folder can be shown to ask the server for
    // nothing at all.
    int requests = 0;
    LocalHttpServer server([&](const LocalHttpServer::Request&) {
        ++requests;
        return LocalHttpServer::Reply{.body = "<!ENTITY e 'web'>"};
    });
    TemporaryFolder folder;
    // "ownother" begins with the letters of "own", so comparing paths as mere prefixes would take
    // it for a part of the document's folder.
    for (const char* const name : {"own", "own/sub", "ownother"}) {
        ASSERT_EQ(::mkdir(folder.file(name).c_str(), 0777), 0);
    }
    writeFile(folder.file("own/sub/text"), "own");
    writeFile(folder.file("ownother/text"), "secret");
    writeFile(folder.file("ownother/a.dtd"), "<!ENTITY e 'secret'>");
    // Declares e first as the file beside it and then loads a DTD that declares e again. In XML
    // the first declaration holds, so both runs give "own".
    writeFile(folder.file("own/sub/up.dtd"),
              "<!ENTITY e SYSTEM 'text'><!ENTITY % p SYSTEM '../../ownother/a.dtd'>%p;");
    // Both links lie below the folder but lead out of it, so the real path must decide. The second
    // has a name that isn't valid UTF-8 and is reached as %FF.
    ASSERT_EQ(::symlink("../ownother/text", folder.file("own/link").c_str()), 0);
    ASSERT_EQ(::symlink("../ownother", folder.file("own/\xFF").c_str()), 0);

    const std::string document = folder.file("own/a.xml");
    const struct {
        // The content expected in each mode. A value beginning with 4099 or <! stands for a
        // failure instead. An entity outside the folder is an error, while a DTD outside it is
        // skipped quietly, which leaves e empty unless the document declares it.
        std::string doctype, below, all;
    } cases[] = {
        {"[<!ENTITY e SYSTEM 'sub/text'>]", "own", "own"},
        {"[<!ENTITY e SYSTEM '../own/sub/text'>]", "own", "own"},
        {"[<!ENTITY e SYSTEM '../ownother/text'>]", "4099 ", "secret"},
        {"[<!ENTITY e SYSTEM 'sub/../../ownother/text'>]", "4099 ", "secret"},
        {"[<!ENTITY e SYSTEM 'file://" + folder.file("ownother/text") + "'>]", "4099 ", "secret"},
        {"[<!ENTITY e SYSTEM 'link'>]", "4099 ", "secret"},
        {"[<!ENTITY e SYSTEM 'file:%FF/text'>]", "4099 ", "secret"},
        {"[<!ENTITY e SYSTEM '" + server.address("/text") + "'>]", "4099 ", "<!ENTITY"},
        {"SYSTEM 'sub/up.dtd'", "own", "own"},
        {"SYSTEM '../ownother/a.dtd' [<!ENTITY e 'own'>]", "own", "own"},
        {"SYSTEM '../ownother/a.dtd'", "", "secret"},
        {"SYSTEM '" + server.address("/a.dtd") + "' [<!ENTITY f 'f'>]", "", "web"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.doctype);
        // The second run must not use what the first run has read.
        for (const Opened opened : {Opened::EVERYTHING, Opened::WHAT_IS_BELOW}) {
            writeFile(document, "<!DOCTYPE a " + test.doctype + "><a>&e;</a>");
            const int before = requests;
            // When the DTD is skipped, e is undefined. The feature makes it an empty text, so that
            // the skipping itself can be seen.
            const EventList found = read(document, {LxXmlParser::IGNORE_UNDEFINED_ENTITIES}, opened);
            const std::string& wanted = opened == Opened::EVERYTHING ? test.all : test.below;
            // The server's answer is a declaration, which can't stand in the content of an
            // element, so that row fails even when everything may be opened.
            if (wanted.starts_with("4099") || wanted.starts_with("<!")) {
                EXPECT_NE(found.errors, "");
                EXPECT_EQ(found.events.find("secret"), std::string::npos);
            } else {
                EXPECT_EQ(found.events, "<a>" + wanted + "</a>");
            }
            // Applies to the limited run only; with EVERYTHING the first half is already true.
            EXPECT_TRUE(opened == Opened::EVERYTHING || requests == before);
        }
    }

    // The names of these two folders look the same when they are shown.
    ASSERT_EQ(::mkdir(folder.file("\xFF").c_str(), 0777), 0);
    // ICU shows the invalid byte FF as U+FFFD. A path turned into text and back would therefore
    // lead through this link to ownother/text, while the folder of the document has no file named
    // text.
    ASSERT_EQ(::symlink("ownother", folder.file("\uFFFD").c_str()), 0);
    writeFile(folder.file("\xFF/a.xml"), "<!DOCTYPE a [<!ENTITY e SYSTEM 'text'>]><a>&e;</a>");
    EXPECT_THAT(read("file://" + folder.file("%FF/a.xml")).errors, StartsWith("4099 "));

    // A text that doesn't come from a file has no folder. It can open files only when the caller gives it a
    // base, and only files below the folder of this base.
    const std::pair<std::string, bool> bases[] = {
        {"", false},
        {folder.file("own/"), true},
        {folder.file("own/a.xml"), true},
        {"file://" + folder.file("own/a.xml"), true},
        {folder.file("ownother/"), false},
    };
    // The entity has an absolute path, so the base isn't needed to find the file and decides only
    // whether it may be opened. A base that names a file stands for its folder: own/a.xml allows
    // the same as own/.
    for (const auto& [base, isOpened] : bases) {
        std::istringstream text("<!DOCTYPE a [<!ENTITY e SYSTEM '" + folder.file("own/sub/text") +
                                "'>]><a>&e;</a>");
        const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
        parser->setInput(text, {}, UnicodeString::fromUTF8(base));
        const EventList found = listEvents(*parser);
        EXPECT_EQ(found.events == "<a>own</a>", isOpened) << base;
        EXPECT_EQ(found.errors.starts_with("4099 "), !isOpened) << base;
    }
}

TEST(ForeignFiles, OfTheWebStayInTheFolderOfTheDocument) {
    const auto secret = [](const LocalHttpServer::Request&) {
        return LocalHttpServer::Reply{.body = "secret"};
    };
    // A second server with an address of its own. It must get no request until the end of the
    // test, when everything may be opened.
    LocalHttpServer intern(secret);
    std::string document;
    // Builds its tables anew for each request, because the document changes from case to case and
    // the answer must hold the current one.
    LocalHttpServer server([&](const LocalHttpServer::Request& request) {
        const std::map<std::string, std::string> redirects = {
            {"/d/near", "/d/sub/own"},
            {"/d/far", "/secret"},
            {"/d/intern", intern.address("/d/secret")},
            {"/moved/doc.xml", "/d/doc.xml"},
        };
        // In a.dtd, the text of f becomes part of the address of e. If the second server's answer
        // were used, its word would show up in the request; since f stays empty, the request is
        // for "sub/own?".
        const std::map<std::string, std::string> pages = {
            {"/d/doc.xml", document},
            {"/", document},
            {"/d/sub/own", "own"},
            {"/own", "own"},
            {"/d/a.dtd",
             "<!ENTITY % f SYSTEM 'intern'><!ENTITY % all \"<!ENTITY e SYSTEM 'sub/own?%f;'>\">%all;"},
        };
        // Cuts off the query, so "/d/sub/own?" finds the page of "/d/sub/own". Unknown targets get
        // "secret" with a normal status, which makes a step outside the folder visible.
        const std::string target = request.target.substr(0, request.target.find('?'));
        const auto redirect = redirects.find(target);
        const auto page = pages.find(target);
        return redirect != redirects.end()
                   ? LocalHttpServer::Reply{.status = 302, .headers = {{"Location", redirect->second}}}
               : page != pages.end() ? LocalHttpServer::Reply{.body = page->second}
                                     : LocalHttpServer::Reply{.body = "secret"};
    });
    // The address of a permitted page, but with a user and password in front of the host, which is
    // enough to refuse it.
    std::string withUser = server.address("/d/sub/own");
    withUser.insert(withUser.find("//") + 2, "admin:1234@");
    const auto entity = [](const std::string& address) { return "[<!ENTITY e SYSTEM '" + address + "'>]"; };
    const struct {
        std::string from, doctype;
        // Rows without a third value must be refused. Redirects count by where they lead: "near"
        // stays below /d/ and is opened, "far" is not. For a document that was itself moved, the
        // folder is that of its final address, so /moved/secret lies outside. A slash in the query
        // of the document's address doesn't change its folder.
        bool isOpened = false;
    } cases[] = {
        {"/d/doc.xml", entity("sub/own"), true},
        {"/d/doc.xml", entity("near"), true},
        {"/d/doc.xml", entity("sub/../sub/own"), true},
        {"/d/doc.xml?from=/other/", entity("sub/own"), true},
        {"/moved/doc.xml", entity("sub/own"), true},
        {"", entity("own"), true},
        {"/d/doc.xml", entity("far")},
        {"/d/doc.xml", entity("intern")},
        {"/d/doc.xml", entity("/secret")},
        {"/d/doc.xml", entity("sub/../../secret")},
        {"/d/doc.xml", entity("%2e%2e/secret")},
        {"/d/doc.xml", entity("sub/..%252f..%5Csecret")},
        {"/d/doc.xml", entity("..;/secret")},
        {"/d/doc.xml", entity("jar:" + server.address("/secret"))},
        {"/d/doc.xml", entity(intern.address("/d/secret"))},
        {"/d/doc.xml", entity(withUser)},
        {"/moved/doc.xml", entity(server.address("/moved/secret"))},
        {"", entity(intern.address("/secret"))},
        {"/d/doc.xml", "SYSTEM 'far' " + entity("sub/own"), true},
        {"/d/doc.xml", "SYSTEM 'a.dtd'", true},  // gets "own?"
    };
    for (const auto& [from, doctype, isOpened] : cases) {
        SCOPED_TRACE(from + " " + doctype);
        // Refused cases run again with "jar:" in front of the document's address, which must not
        // widen what is opened.
        for (const std::string& kind : isOpened ? std::vector{""s} : std::vector{""s, "jar:"s}) {
            document = "<!DOCTYPE a " + doctype + "><a>&e;</a>";
            const std::size_t before = server.requests().size();
            const EventList found = read(kind + server.address(from));
            EXPECT_EQ(found.events == "<a>own</a>", isOpened) << found.events << found.errors;
            EXPECT_EQ(found.events.find("secret"), std::string::npos);
            const std::vector<LocalHttpServer::Request> requests = server.requests();
            // Looks only at the requests of this run, including their queries, so a target that
            // was fetched but left out of the events is noticed too.
            for (std::size_t i = before; i < requests.size(); ++i) {
                EXPECT_EQ(requests[i].target.find("secret"), std::string::npos) << requests[i].target;
            }
        }
    }
    EXPECT_TRUE(intern.requests().empty());
    // The same redirect works once everything may be opened, so it was the limit that kept the
    // second server without requests.
    document = "<!DOCTYPE a " + entity("intern") + "><a>&e;</a>";
    EXPECT_EQ(read(server.address("/d/doc.xml"), {}, Opened::EVERYTHING).events, "<a>secret</a>");
}

TEST(ForeignFiles, AreFoundBesideTheFileThatNamesThem) {
    TemporaryFolder folder;
    ASSERT_EQ(::mkdir(folder.file("sub").c_str(), 0777), 0);
    // The address inner.ent is written in sub/a.dtd and is resolved against that file, so it means
    // sub/inner.ent and not a file beside a.xml.
    writeFile(folder.file("a.xml"), "<!DOCTYPE a SYSTEM 'sub/a.dtd'><a b='&own;'>&inner;</a>");
    // The declared t is replaced inside the value of own, while the undeclared u stays as "%u;".
    // The ignored section contains another section and a lone apostrophe, neither of which may end
    // it early. An error anywhere here would cut the expected events short.
    writeFile(
        folder.file("sub/a.dtd"),
        "<?xml encoding='UTF-8'?><!ENTITY inner SYSTEM 'inner.ent'><!ENTITY % t 'text'><!ENTITY own '%t; "
        "%u;'>"
        "<![ IGNORE [<![INCLUDE[<!ENTITY own 'x'>]]> ' <!ENTITY own 'y'>]]><![ %kind; [<!ENTITY z 'z'>]]>");
    // The entity has an encoding of its own: the byte E9 becomes C3 A9 in UTF-8, and its XML
    // declaration isn't part of the content.
    writeFile(folder.file("sub/inner.ent"), "<?xml version='1.0' encoding='ISO-8859-1'?>ab \xE9<c/>");
    EXPECT_EQ(read(folder.file("a.xml")).events, "<a b='text %u;'>ab \xC3\xA9<c></c></a>");
    // The process keeps the DTD, so a later change of the file has no effect.
    writeFile(folder.file("sub/a.dtd"), "");
    // With the now empty DTD, own and inner would be undefined, so the lack of errors shows that
    // the kept one was used.
    EXPECT_EQ(read(folder.file("a.xml")).errors, "");

    writeFile(folder.file("loop.xml"), "<!DOCTYPE a [<!ENTITY e SYSTEM 'loop.ent'>]><a>&e;</a>");
    // The entity contains itself, which has to end with an error instead of endless reading.
    writeFile(folder.file("loop.ent"), "x&e;");
    EXPECT_THAT(read(folder.file("loop.xml")).errors, StartsWith("6201 "));

    writeFile(folder.file("missing.xml"), "<!DOCTYPE a SYSTEM 'missing.dtd'><a/>");
    EXPECT_THAT(read(folder.file("missing.xml")).errors, StartsWith("4099 Cannot open file: "));
    EXPECT_EQ(read(folder.file("missing.xml"), {LxXmlParser::IGNORE_EXTERNAL_DTD_ERRORS}).events, "<a></a>");
    // The file exists, so the error is about the place of the reference: XML allows no external
    // entity in an attribute value.
    writeFile(folder.file("attribute.xml"), "<!DOCTYPE a [<!ENTITY e SYSTEM 'loop.ent'>]><a b='&e;'/>");
    EXPECT_THAT(read(folder.file("attribute.xml")).errors, StartsWith("6174 "));
}

TEST(ForeignFiles, AreNamedByUriReferences) {
    TemporaryFolder folder;
    // The folder name has a blank and a literal "%20", so a path given by the caller must reach
    // the disk without being decoded.
    ASSERT_EQ(::mkdir(folder.file("a b%20").c_str(), 0777), 0);
    for (const char* const name : {"a b.txt", "100%.txt", "a%20b.txt", "名.txt", "a#b.txt"}) {
        // Each file contains its own name, so the content tells which one was opened.
        writeFile(folder.file(std::string("a b%20/") + name), name);
    }
    // Addresses are decoded exactly once: "a%2520b.txt" means the file "a%20b.txt", not "a b.txt".
    // A percent sign without two hexadecimal digits stands for itself, as does a blank that isn't
    // encoded.
    const std::pair<const char*, const char*> cases[] = {
        {"a%20b.txt", "a b.txt"}, {"a b.txt", "a b.txt"},      {"a%2520b.txt", "a%20b.txt"},
        {"100%.txt", "100%.txt"}, {"%E5%90%8D.txt", "名.txt"}, {"名.txt", "名.txt"},
        {"a%23b.txt", "a#b.txt"}, {"./a%20b.txt", "a b.txt"},  {"../a%20b%2520/a%20b.txt", "a b.txt"},
    };
    // The empty base leaves only "document.xml", which is looked up in the current folder, so a
    // relative location must give the same results as a full path.
    for (const std::string& base : {folder.file("a b%20/"), std::string()}) {
        const std::filesystem::path old = std::filesystem::current_path();
        std::filesystem::current_path(folder.file("a b%20"));
        for (const auto& [address, text] : cases) {
            const std::string document =
                std::string("<!DOCTYPE a [<!ENTITY e SYSTEM '") + address + "'>]><a>&e;</a>";
            writeFile(folder.file("a b%20/document.xml"), document);
            EXPECT_EQ(read(base + "document.xml").events, std::string("<a>") + text + "</a>") << address;
        }
        // The current folder belongs to the whole process, so it is set back before the temporary
        // folder is removed.
        std::filesystem::current_path(old);
    }
}

TEST(ForeignFiles, OfTheWebThatCannotBeFetchedAreErrors) {
    TemporaryFolder folder;
    LocalHttpServer server([](const LocalHttpServer::Request& request) -> LocalHttpServer::Reply {
        const std::string& target = request.target;
        // The request must still have the blank as %20, since the comparison is with the target as
        // sent.
        return target == "/a%20b.txt"  ? LocalHttpServer::Reply{.body = "text"}
               : target == "/cut.txt"  ? LocalHttpServer::Reply{.body = "<b/>text", .closeAfter = 5}
               : target == "/page.xml" ? LocalHttpServer::Reply{.body =
                                                                    "<!DOCTYPE a [<!ENTITY e SYSTEM "
                                                                    "'a%20b.txt'>]><a>&e;</a>"}
                                       : LocalHttpServer::Reply{.status = 404};
    });
    const auto documentWith = [&](const std::string& target) {
        const std::string address = server.address(target);
        writeFile(folder.file("a.xml"), "<!DOCTYPE a [<!ENTITY e SYSTEM '" + address + "'>]><a>&e;</a>");
        // The document is local and its entity is on the web, outside the folder, so the default
        // would refuse it before any request.
        return read(folder.file("a.xml"), {}, Opened::EVERYTHING);
    };
    EXPECT_EQ(documentWith("/a%20b.txt").events, "<a>text</a>");
    EXPECT_EQ(read(server.address("/page.xml")).events, "<a>text</a>");
    // The 24 characters end with the first letter of the address, which shows that the message
    // names the web address and not a local path.
    EXPECT_EQ(documentWith("/missing.txt").errors.substr(0, 24), "4099 Cannot open file: h");
    const EventList cut = documentWith("/cut.txt");  // the connection ends after "<b/>t"
    // The element b was complete and stays in the events, but the "t" after it is dropped and a is
    // never closed. A broken transfer thus isn't taken for the end of the entity, and its code
    // differs from that of a file that can't be opened.
    EXPECT_EQ(cut.events, "<a><b></b>");
    EXPECT_THAT(cut.errors, StartsWith("4102 "));
}
