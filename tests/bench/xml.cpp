// Compares our XML parser with libxml2. There are three documents of 100 MB: records, running text, and one
// long line of attributes with references such as "&amp;". Each document is read event by event, loaded as a
// tree, and saved. At the end, the program measures how long our parser's table of names needs to find names
// that it already has.

#include <libxml/parser.h>
#include <libxml/xmlreader.h>
#include <libxml/xmlsave.h>
#include <sys/mman.h>

#include <cstdio>
#include <cstring>
#include <ctime>
#include <istream>
#include <streambuf>
#include <string>

#include "common/dom/LxDocument.h"
#include "common/values/LxNameTable.h"
#include "common/values/LxUtil.h"
#include "common/xml/LxXmlUtil.h"
#include "measure.h"

using icu::UnicodeString;
using namespace TrelCommon;

namespace {

enum class Kind { records, text, line };

std::string makeDocument(Kind kind) {
    constexpr std::size_t size = 100'000'000;
    std::string document = "<all>\n";
    document.reserve(size + 1000);
    for (int i = 0; document.size() < size; ++i) {
        const std::string number = std::to_string(i);
        if (kind == Kind::line) {
            document += "<firm name=\"Smith &amp; Sons " + number + "\"/>";
        } else if (kind == Kind::text) {
            document += "<p>";
            for (int line = 0; line < 10; ++line) {
                document +=
                    "The quick brown fox jumps over the lazy dog, and it does so " + number + " times.\n";
            }
            document += "</p>\n";
        } else {
            document += "<record id=\"" + number + "\" kind=\"a\"><name>Customer " + number +
                        "</name><amount currency=\"EUR\">" + number + ".50</amount></record>\n";
        }
    }
    return document + "</all>\n";
}

// Reads the document without copying it.
class Input : public std::streambuf {
public:
    explicit Input(const std::string& document) {
        char* const start = const_cast<char*>(document.data());
        setg(start, start, start + document.size());
    }
};

// Counts the elements and characters that our parser gives. main() compares the sum with that of libxml2.
std::size_t readOurs(const std::string& document) {
    Input input(document);
    std::istream stream(&input);
    const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
    parser->setInput(stream, {}, {});
    std::size_t sum = 0;
    for (;;) {
        switch (parser->next()) {
            case LxXmlParser::START_TAG:
                sum += parser->getName().isEmpty() ? 0 : 1;
                for (int i = 0; i < parser->getAttributeCount(); ++i) {
                    sum += static_cast<std::size_t>(parser->getAttributeValue(i).length());
                }
                break;
            case LxXmlParser::TEXT:
                sum += static_cast<std::size_t>(parser->getText().length());
                break;
            case LxXmlParser::END_DOCUMENT:
                return sum;
            default:
                break;
        }
    }
}

std::size_t readTheirs(const std::string& document) {
    xmlTextReader* const reader = xmlReaderForMemory(document.data(), static_cast<int>(document.size()),
                                                     nullptr, nullptr, XML_PARSE_HUGE);
    std::size_t sum = 0;
    while (xmlTextReaderRead(reader) == 1) {
        const int type = xmlTextReaderNodeType(reader);
        if (type == XML_READER_TYPE_ELEMENT) {
            sum += xmlTextReaderConstLocalName(reader) ? 1 : 0;
            while (xmlTextReaderMoveToNextAttribute(reader) == 1) {
                sum += std::strlen(reinterpret_cast<const char*>(xmlTextReaderConstValue(reader)));
            }
        } else if (type == XML_READER_TYPE_TEXT || type == XML_READER_TYPE_SIGNIFICANT_WHITESPACE) {
            sum += std::strlen(reinterpret_cast<const char*>(xmlTextReaderConstValue(reader)));
        }
    }
    xmlFreeTextReader(reader);
    return sum;
}

// The processor time of saving alone, in milliseconds. A child process writes it, and its parent reads it. On
// a busy machine, comparing a run that saves with a run that doesn't would say nothing.
double* const savingTime = static_cast<double*>(
    mmap(nullptr, sizeof(double), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));

template <typename Work>
void timeSaving(Work work) {
    const std::clock_t start = std::clock();
    work();
    *savingTime = static_cast<double>(std::clock() - start) * 1e3 / CLOCKS_PER_SEC;
}

void loadOurs(const std::string& document, bool isSaved) {
    Input input(document);
    std::istream stream(&input);
    LxDocument tree;
    tree.load(stream);
    if (isSaved) {
        timeSaving([&] { tree.save(u"/dev/shm/bench_xml.xml", nullptr, u"utf-8"); });
    }
    _exit(0);  // the time to free the tree isn't measured
}

void loadTheirs(const std::string& document, bool isSaved) {
    xmlDoc* const tree =
        xmlReadMemory(document.data(), static_cast<int>(document.size()), nullptr, nullptr, XML_PARSE_HUGE);
    if (isSaved) {
        timeSaving([&] { xmlSaveFormatFileEnc("/dev/shm/bench_xml.xml", tree, "UTF-8", 0); });
    }
    _exit(0);
}

void print(const char* what, Cost ours, Cost theirs) {
    std::printf("  %-6s %5.0f ms, %4ld MB; libxml2: %5.0f ms, %4ld MB\n", what, ours.milliseconds,
                ours.megabytes, theirs.milliseconds, theirs.megabytes);
}

// Subtracts `nothing`, the cost of a process that does no work, from both costs, and prints them.
void compare(const char* what, std::pair<Cost, Cost> costs, Cost nothing) {
    for (Cost* const cost : {&costs.first, &costs.second}) {
        *cost = {cost->milliseconds - nothing.milliseconds, cost->megabytes - nothing.megabytes};
    }
    print(what, costs.first, costs.second);
}

void internNames() {
    LxNameTable::addRefSharedNameTable();
    std::vector<UnicodeString> texts;
    for (int i = 0; i < 1000; ++i) {
        texts.push_back(u"name" + LxUtil::toString(i));
    }
    std::size_t sum = 0;
    const double time = milliseconds([&] {
        for (int i = 0; i < 1'000'000; ++i) {
            sum += LxName(texts[static_cast<std::size_t>(i % 1000)]).isBuiltin() ? 1 : 0;
        }
    });
    std::printf("1,000,000 known names: %.0f ms%s\n", time, sum ? "?" : "");
}

}  // namespace

int main() {
    for (const auto& [kind, name] : {std::pair(Kind::records, "records"),
                                     {Kind::text, "running text"},
                                     {Kind::line, "references in one line"}}) {
        const std::string document = makeDocument(kind);
        std::size_t sums[2] = {readOurs(document), readTheirs(document)};
        std::printf("%s, %s characters\n", name, sums[0] == sums[1] ? "the same" : "DIFFERENT");
        const Cost nothing = costOf([&] { _exit(document.find('\1') == document.npos ? 0 : 1); });
        compare("read", costsInTurn([&] { readOurs(document); }, [&] { readTheirs(document); }), nothing);
        const auto loaded =
            costsInTurn([&] { loadOurs(document, false); }, [&] { loadTheirs(document, false); });
        compare("load", loaded, nothing);
        std::pair<Cost, Cost> saved;
        for (int round = 0; round < 5; ++round) {
            const auto save = [&](auto load, Cost& best, Cost before) {
                const long megabytes = costOf([&] { load(document, true); }, 1).megabytes - before.megabytes;
                if (round == 0 || *savingTime < best.milliseconds) {
                    best = {*savingTime, megabytes};
                }
            };
            save(loadOurs, saved.first, loaded.first);
            save(loadTheirs, saved.second, loaded.second);
        }
        print("save", saved.first, saved.second);
    }
    std::remove("/dev/shm/bench_xml.xml");
    internNames();
}
