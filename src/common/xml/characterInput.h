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

// The characters that the XML parser reads. They come from a stack of sources. At the bottom is the document;
// above it are sources that are read in between: texts and files of entities, and quoted literals that are
// read a second time. When such a source is used up, it is removed, and reading continues in the source
// below. Only a literal stays until its reader removes it.
class CharacterInput {
public:
    using UnicodeString = icu::UnicodeString;

    // The result of peek() at the end, and for bytes that are no character.
    static constexpr char16_t endMark = ByteInput::invalid;

    // The place of a source. Relative addresses in the source are resolved against `base`.
    struct Place {
        UnicodeString location;
        UnicodeString base;
    };

    void clear();
    void openDocument(std::unique_ptr<ByteInput> bytes, Place place);
    bool isOpen() const { return !sources_.empty(); }
    // Releases the streams. Place and position can still be asked for.
    void close();

    char16_t peek() { return position_ != limit_ ? *position_ : fill(); }
    // Moves behind the unit that peek() gave; does nothing at the end.
    void skip() { position_ += position_ != limit_ ? 1 : 0; }
    bool skip(char16_t wanted) {
        const bool isThere = peek() == wanted && position_ != limit_;
        position_ += isThere ? 1 : 0;
        return isThere;
    }
    // Returns the next character as a text for messages; the text is empty at the end. Moves behind the
    // character unless it is "<" or "&".
    UnicodeString takeWrongCharacter();
    bool isAtEnd() { return peek() == endMark && position_ == limit_; }

    // Returns the next units, as far as they are in memory. Returns none only at the end.
    std::u16string_view ahead() {
        peek();
        return {position_, static_cast<std::size_t>(limit_ - position_)};
    }
    void advance(std::size_t count) { position_ += count; }

    // Returns the bytes of the innermost file, or null when no file is open.
    ByteInput* bytes();
    // Makes the present position line 1 and column 0. A "<" that comes next adds no column.
    void startLines();

    struct Entity {
        LxName name;
        bool isParameter = false;
        bool operator==(const Entity&) const = default;
    };
    // Returns false when the entity may not be read: it is being read already, too many entities are open, or
    // the texts of all entities would become very long, and also far longer than the bytes that were read.
    bool canOpen(Entity entity, std::int32_t length) const;
    void openText(Entity entity, const UnicodeString& text);
    void openFile(Entity entity, std::unique_ptr<ByteInput> bytes, Place place);
    bool isInsideFile() const;  // whether the file of an entity is being read

    // A position in lines and columns. Both are -1 when the position is unknown.
    struct Position {
        int line = -1;
        int column = -1;
    };
    void openLiteral(const UnicodeString& text, Position start);
    void closeLiteral();  // removes the literal and all sources above it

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
        Place outer;                         // the place of the file below
        const char16_t* position = nullptr;  // set while this isn't the innermost source
        const char16_t* limit = nullptr;
        // `lines` is the position of the unit at `counted`. Both are updated when somebody asks for a
        // position, and when the next block is read.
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
    std::deque<Source> sources_;  // a growing deque moves no elements: position_ may point into one of them
    Place place_;
    Position closedAt_;
    std::int64_t entityUnits_ = 0;  // the length of the texts of entities and of files that were read again
    std::int64_t closedBytes_ = 0;  // the bytes of closed files; each file is counted once
    std::unordered_set<std::u16string> knownFiles_;
};

}  // namespace TrelCommon
