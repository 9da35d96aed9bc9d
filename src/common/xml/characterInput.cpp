/*
 * Feeds the parser UTF-16 units from a stack of sources, reading the innermost one directly
 * through position_ and limit_. Opening a source saves these two pointers in the source below, and
 * pop() restores them. When they meet, peek() calls fill(), which decodes the next block of a file
 * or goes back to the source below. Line counting is put off until a position is wanted or a block
 * is about to be overwritten. Totals of entity text and bytes read outlive the sources, so that
 * canOpen() can limit expansion over the whole document.
 */
#include "common/xml/characterInput.h"

#include <algorithm>
#include <utility>

#include "common/uri/uriText.h"
#include "common/xml/scanning.h"

namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr std::size_t blockUnits = 8192;
constexpr std::size_t mostOpenEntities = 40;
constexpr std::int64_t harmlessEntityText = 8 << 20;
constexpr std::int64_t mostTextPerByte = 100;

}  // namespace

void CharacterInput::clear() {
    *this = CharacterInput();
}

void CharacterInput::openDocument(std::unique_ptr<ByteInput> bytes, Place place) {
    clear();
    place_ = std::move(place);
    Source& source = open(Kind::file, {});
    source.bytes = std::move(bytes);
    source.block = std::make_unique<char16_t[]>(blockUnits);
}

void CharacterInput::close() {
    // The position must be taken while the sources still exist. The loop leaves the document on
    // the stack because pop() needs a source below to return to.
    closedAt_ = position();
    while (sources_.size() > 1) {
        pop();
    }
    sources_.clear();
    position_ = limit_ = nullptr;
}

CharacterInput::Source& CharacterInput::open(Kind kind, Entity entity) {
    if (!sources_.empty()) {
        sources_.back().position = position_;
        sources_.back().limit = limit_;
    }
    Source& source = sources_.emplace_back();
    source.kind = kind;
    source.entity = entity;
    // For a file both pointers stay null, so that the first peek() decodes a block.
    position_ = limit_ = nullptr;
    return source;
}

void CharacterInput::pop() {
    Source& source = sources_.back();
    if (source.kind == Kind::file) {
        // Only the first closing of a location adds to the bytes that raise the limit in
        // canOpen(); later ones count as entity text. place_ still names the file being closed
        // here.
        if (knownFiles_.emplace(uriText::view(place_.location)).second) {
            closedBytes_ += source.bytes->bytesRead();
        } else {
            entityUnits_ += source.bytes->bytesRead();
        }
        place_ = std::move(source.outer);
    }
    sources_.pop_back();
    position_ = sources_.back().position;
    limit_ = sources_.back().limit;
}

char16_t CharacterInput::fill() {
    while (!sources_.empty()) {
        Source& source = sources_.back();
        if (source.kind == Kind::file) {
            // decode() overwrites the block, so its line ends have to be counted first.
            countUpTo(source, position_);
            const std::size_t count = source.bytes->decode(source.block.get(), blockUnits);
            position_ = source.counted = source.block.get();
            limit_ = position_ + count;
        }
        if (position_ == limit_) {
            if (source.kind == Kind::literal || sources_.size() == 1) {
                break;
            }
            pop();
        }
        if (position_ != limit_) {
            return *position_;
        }
    }
    return endMark;
}

UnicodeString CharacterInput::takeWrongCharacter() {
    const char16_t first = peek();
    if (isAtEnd()) {
        return {};
    }
    if (first == u'<' || first == u'&') {
        return first;
    }
    skip();
    UnicodeString text(first);
    if (U16_IS_LEAD(first) && U16_IS_TRAIL(peek())) {
        text += peek();
        skip();
    }
    return text;
}

ByteInput* CharacterInput::bytes() {
    const auto file = std::find_if(sources_.rbegin(), sources_.rend(),
                                   [](const Source& source) { return source.kind == Kind::file; });
    return file == sources_.rend() ? nullptr : file->bytes.get();
}

void CharacterInput::startLines() {
    const bool isMarkup = peek() == u'<';
    Source& source = sources_.back();
    // Counting a "<" that comes next raises -1 to 0; until then position() reports 0.
    source.lines = {1, isMarkup ? -1 : 0};
}

bool CharacterInput::isInsideFile() const {
    return std::any_of(sources_.begin(), sources_.end(), [](const Source& source) {
        return source.kind == Kind::file && !source.entity.name.isEmpty();
    });
}

std::int64_t CharacterInput::bytesRead() const {
    std::int64_t bytes = closedBytes_;
    for (const Source& source : sources_) {
        bytes += source.bytes ? source.bytes->bytesRead() : 0;
    }
    return bytes;
}

bool CharacterInput::canOpen(Entity entity, std::int32_t length) const {
    std::size_t openEntities = 0;
    for (const Source& source : sources_) {
        openEntities += source.entity.name.isEmpty() ? 0 : 1;
        if (source.entity == entity) {
            return false;
        }
    }
    // With 200,000 bytes read, 20,000,000 units are allowed. With 50,000 the ratio gives only
    // 5,000,000, so the fixed limit of 8,388,608 applies.
    const std::int64_t units = entityUnits_ + length;
    return openEntities < mostOpenEntities &&
           (units <= harmlessEntityText || units <= mostTextPerByte * bytesRead());
}

void CharacterInput::openText(Entity entity, const UnicodeString& text) {
    Source& source = open(Kind::text, entity);
    source.text = text;
    // Points into the source's own string, which lives until pop(). `counted` stays null, since
    // position() passes over texts.
    position_ = source.text.getBuffer();
    limit_ = position_ + source.text.length();
    entityUnits_ += text.length();
}

void CharacterInput::openFile(Entity entity, std::unique_ptr<ByteInput> bytes, Place place) {
    Source& source = open(Kind::file, entity);
    source.bytes = std::move(bytes);
    source.block = std::make_unique<char16_t[]>(blockUnits);
    source.outer = std::exchange(place_, std::move(place));
}

void CharacterInput::openLiteral(const UnicodeString& text, Position start) {
    Source& source = open(Kind::literal, {});
    source.text = text;
    source.lines = start;
    position_ = source.counted = source.text.getBuffer();
    limit_ = position_ + source.text.length();
}

// A literal must be open, because nothing else ends the loop.
void CharacterInput::closeLiteral() {
    while (sources_.back().kind != Kind::literal) {
        pop();
    }
    pop();
}

void CharacterInput::countUpTo(const Source& source, const char16_t* position) {
    Position& lines = source.lines;
    const int newLines =
        countUnit({source.counted, static_cast<std::size_t>(position - source.counted)}, u'\n');
    const char16_t* lineStart = source.counted;
    if (newLines > 0) {
        lines = {lines.line + newLines, 0};
        for (lineStart = position; lineStart[-1] != u'\n';) {
            --lineStart;
        }
    }
    lines.column += static_cast<int>(
        std::count_if(lineStart, position, [](char16_t unit) { return (unit & 0xFC00) != 0xDC00; }));
    source.counted = position;
}

// Inside an entity's text this gives the place in the nearest file or literal below, where reading
// will continue.
CharacterInput::Position CharacterInput::position() const {
    const char16_t* position = position_;
    for (auto source = sources_.rbegin(); source != sources_.rend(); ++source) {
        if (source != sources_.rbegin()) {
            position = source->position;
        }
        if (source->kind != Kind::text) {
            countUpTo(*source, position);
            Position lines = source->lines;
            lines.column = lines.line < 0 ? -1 : std::max(lines.column, 0);
            return lines;
        }
    }
    return closedAt_;
}

}  // namespace TrelCommon
