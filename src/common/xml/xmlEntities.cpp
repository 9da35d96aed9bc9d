/*
 * Parses the list of MathML entities into a table at the first lookup and answers from that table
 * afterwards. The table isn't changed once it is built, so the pointers and references handed out
 * stay valid.
 */
#include "common/xml/xmlEntities.h"

#include <charconv>
#include <string_view>

#include "common/base/sharedTexts.h"
#include "common/uri/uriText.h"
#include "common/xml/LxXmlParser.h"
#include "common/xml/mathmlEntities.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

using MathMLTable = std::unordered_map<std::u16string, XmlEntity>;

MathMLTable readTable() {
    MathMLTable table;
    // The list has the form "name=hex hex,name=hex,".
    for (std::string_view rest = mathmlEntities; !rest.empty();) {
        const std::string_view name = rest.substr(0, rest.find('='));
        rest.remove_prefix(name.size());
        XmlEntity entity;
        do {
            // Removes the "=" in the first round and a blank in later ones. "a=3c 20d2," gives two
            // characters, then the "," ends the loop. Even the last entry needs its comma, as
            // front() must not meet an empty text.
            rest.remove_prefix(1);
            std::uint32_t character = 0;
            const auto end = std::from_chars(rest.data(), rest.data() + rest.size(), character, 16).ptr;
            entity.text.append(static_cast<UChar32>(character));
            rest.remove_prefix(static_cast<std::size_t>(end - rest.data()));
        } while (rest.front() == ' ');
        rest.remove_prefix(1);
        table.emplace(std::u16string(name.begin(), name.end()), std::move(entity));
    }
    return table;
}

}  // namespace

const XmlEntity* findMathMLEntity(const UnicodeString& name) {
    // Created with new and never deleted, so that it still exists while other static objects are
    // destroyed.
    static const MathMLTable& table = *new MathMLTable(readTable());
    const auto found = table.find(std::u16string(uriText::view(name)));
    return found == table.end() ? nullptr : &found->second;
}

const UnicodeString& LxXmlParser::getMathMLEntity(LxName name) {
    const XmlEntity* entity = findMathMLEntity(name.toString());
    return entity ? entity->text : LxEmptyString::EMPTY_VALUE;
}

}  // namespace TrelCommon
