// Reads a document with the features that the first byte chooses. With some of these choices, a document that
// was read without an error is also written. Reading the written document must give the same events.

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <sstream>

#include "common/xml/LxXmlUtil.h"

using icu::UnicodeString;
using namespace TrelCommon;

namespace {

int errorCount = 0;

// Returns the tags, the attributes and the texts of the document. When `to` isn't null, also writes them with
// this serializer.
std::string read(const std::string& document, std::uint8_t choice, LxXmlSerializer* to) {
    std::istringstream stream(document);
    const LxPtr<LxXmlParser> parser = LxXmlUtil::createXmlParser();
    for (int feature = 0; feature < 6; ++feature) {
        parser->setFeature(static_cast<LxXmlParser::Feature>(feature), (choice >> feature & 1) != 0);
    }
    parser->setFeature(LxXmlParser::IGNORE_EXTERNAL_DTD, true);
    if (choice & 0x40) {
        parser->setCallbackError([](const LxError&, void*) { ++errorCount; }, nullptr);
    }
    parser->setInput(stream, {}, {});
    std::string events;
    const auto note = [&events](const UnicodeString& text) { text.toUTF8String(events) += '\n'; };
    for (;;) {
        const LxXmlParser::EventType event = choice & 0x80 ? parser->nextToken() : parser->next();
        if (event == LxXmlParser::END_DOCUMENT) {
            return events;
        }
        if (event == LxXmlParser::START_TAG) {
            events += '<';
            note(parser->getNamespace().toString());
            note(parser->getName().toString());
            if (to) {
                to->startTag(parser->getNamespace(), parser->getPrefix(), parser->getName());
            }
            for (int i = 0; i < parser->getAttributeCount(); ++i) {
                const LxName space = parser->getAttributeNamespace(i);
                if (to) {
                    to->attribute(space, parser->getAttributePrefix(i), parser->getAttributeName(i),
                                  parser->getAttributeValue(i));
                }
                if (space != LxNameEnum::xmlnsNamespace) {
                    note(space.toString());
                    note(parser->getAttributeName(i).toString());
                    note(parser->getAttributeValue(i));
                }
            }
        } else if (event == LxXmlParser::END_TAG) {
            events += ">\n";
            if (to) {
                to->endTag(parser->getNamespace(), parser->getName());
            }
        } else if (event == LxXmlParser::TEXT) {
            note(parser->getText());
            if (to) {
                to->text(parser->getText());
            }
        }
    }
}

// Whether the text has characters that XML can't write, or that are read back as others.
bool comesBackChanged(const std::string& events) {
    for (const char byte : events) {
        if (static_cast<unsigned char>(byte) < 0x20 && byte != '\n' && byte != '\t') {
            return true;
        }
    }
    return events.find("\xEF\xBF\xBE") != events.npos;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size == 0) {
        return 0;
    }
    const std::string document(reinterpret_cast<const char*>(data) + 1, size - 1);
    try {
        // Three choices let the parser read what can't be written again in the same way: reading with
        // nextToken(), going on after errors, and allowing undeclared prefixes.
        const bool isWritten = (data[0] & 0xC4) == 0;
        std::ostringstream output;
        const LxPtr<LxXmlSerializer> to = LxXmlUtil::createXmlSerializer();
        to->setOutput(output, {});
        to->startDocument(u"utf-8", {});
        const std::string events = read(document, data[0], isWritten ? to.get() : nullptr);
        if (isWritten && !events.empty() && !comesBackChanged(events)) {
            to->endDocument();
            if (read(output.str(), data[0], nullptr) != events) {
                std::fprintf(stderr, "%s\n", output.str().c_str());
                std::abort();
            }
        }
    } catch (const LxError&) {
    }
    return 0;
}
