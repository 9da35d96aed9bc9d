#pragma once

#include <unicode/unistr.h>

#include <cstdint>
#include <deque>
#include <memory>
#include <string_view>
#include <unordered_set>

#include "common/values/LxName.h"
#include "common/xml/byteInput.h"

namespace TrelCommon {

// What the XML parser reads its characters from: the document, and on top of it a stack of what is read in
// between: texts and files of entities, and quoted literals that are gone through a second time. A source
// that is used up goes, and reading continues below it; only a literal stays until its reader removes it.
class CharacterInput {
public:
    using UnicodeString = icu::UnicodeString;

    // What peek() gives at the end, and for bytes that are no character.
    static constexpr char16_t endMark = ByteInput::invalid;

    // Where a source comes from: relative addresses in it count from `base`.
    struct Place {
        UnicodeString location;
        UnicodeString base;
    };

    void clear();
    void openDocument(std::unique_ptr<ByteInput> bytes, Place place);
    bool isOpen() const { return !sources_.empty(); }
    // Lets the streams go. Place and position can still be asked for.
    void close();

    char16_t peek() { return position_ != limit_ ? *position_ : fill(); }
    // Moves on behind the unit that peek() gave; nothing at the end.
    void skip() { position_ += position_ != limit_ ? 1 : 0; }
    bool skip(char16_t wanted) {
        const bool isThere = peek() == wanted && position_ != limit_;
        position_ += isThere ? 1 : 0;
        return isThere;
    }
    // The next character as a text, for messages; reads over it unless it is "<", "&" or the end.
    UnicodeString takeWrongCharacter();
    bool isAtEnd() { return peek() == endMark && position_ == limit_; }

    // The units that can be read without asking for more.
    std::u16string_view ahead() {
        peek();
        return {position_, static_cast<std::size_t>(limit_ - position_)};
    }
    void advance(std::size_t count) { position_ += count; }

    // The encoding of the innermost file.
    ByteInput* bytes();
    void startLines();  // line 1, column 0; the "<" that a document begins with doesn't count

    struct Entity {
        LxName name;
        bool isParameter = false;
        bool operator==(const Entity&) const = default;
    };
    // False when an entity may not be read (any more): it is being read already, too many are open, or their
    // texts have become far longer than what they were made from.
    bool canOpen(Entity entity, std::int32_t length) const;
    void openText(Entity entity, const UnicodeString& text);
    void openFile(Entity entity, std::unique_ptr<ByteInput> bytes, Place place);
    bool isInsideFile() const;  // of an entity

    // A literal is read again from its start, with its position in lines and columns.
    struct Position {
        int line = -1;
        int column = -1;
    };
    void openLiteral(const UnicodeString& text, Position start);
    void closeLiteral();  // with all that is above it

    Position position() const;
    const Place& place() const { return place_; }

private:
    enum class Kind { file, text, literal };
    struct Source {
        Kind kind;
        Entity entity;
        std::unique_ptr<ByteInput> bytes;
        std::unique_ptr<char16_t[]> block;
        UnicodeString text;
        Place outer;                         // of the file below
        const char16_t* position = nullptr;  // while it isn't the innermost source
        const char16_t* limit = nullptr;
        // Moved on when somebody asks for a position: the units before `counted` are in `lines`.
        mutable const char16_t* counted = nullptr;
        mutable Position lines;
    };

    char16_t fill();
    Source& open(Kind kind, Entity entity);
    void pop();
    static void countUpTo(const Source& source, const char16_t* position);
    std::int64_t bytesRead() const;

    const char16_t* position_ = nullptr;  // in the innermost source
    const char16_t* limit_ = nullptr;
    std::deque<Source> sources_;  // never moves them: texts can lie inside them
    Place place_;
    Position closedAt_;
    std::int64_t entityUnits_ = 0;  // text that came from entities
    std::int64_t closedBytes_ = 0;  // read from files that are closed, each of them counted once
    std::unordered_set<std::u16string> knownFiles_;
};

}  // namespace TrelCommon
