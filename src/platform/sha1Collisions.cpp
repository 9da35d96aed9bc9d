// Every known way to a collision changes a block by one of a few patterns, after which the digest's inner
// state is the same again in the middle of its 80 steps. So each block is changed by each pattern, and
// calculated from there in both directions. If both blocks lead to the same digest, somebody has made them
// for that.
//
// Patterns and their names are those of S. Manuel, "Classification and generation of disturbance vectors for
// collision attacks against SHA-1"; the method is that of M. Stevens, "Counter-cryptanalysis".

#define OPENSSL_SUPPRESS_DEPRECATED  // the state between two blocks

#include "platform/sha1Collisions.h"

#include <arpa/inet.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <future>
#include <vector>

namespace quillmark {

namespace {

constexpr int steps = 80;
constexpr int stateSize = 5;

// One word of each of some blocks.
using Lanes = std::uint32_t __attribute__((vector_size(16)));

// The inner state before a step is five words of a row, beginning with the oldest.
template <typename Word>
using Row = std::array<Word, steps + stateSize>;
template <typename Word>
using Message = std::array<Word, steps>;

template <typename Word>
[[gnu::always_inline]] inline Word turned(Word word, int bits) {
    return word << bits | word >> (32 - bits);
}

// What a step adds to the oldest word of its state.
template <typename Word>
[[gnu::always_inline]] inline Word addition(const Row<Word>& row, const Message<Word>& message, int step) {
    const auto at = static_cast<std::size_t>(step);
    const Word b = row[at + 3], c = turned(row[at + 2], 30), d = turned(row[at + 1], 30);
    const Word sum = turned(row[at + 4], 5) + message[at];
    return step < 20   ? sum + (d ^ (b & (c ^ d))) + 0x5A827999
           : step < 40 ? sum + (b ^ c ^ d) + 0x6ED9EBA1
           : step < 60 ? sum + ((b & c) | (d & (b | c))) + 0x8F1BBCDC
                       : sum + (b ^ c ^ d) + 0xCA62C1D6;
}

template <typename Word>
[[gnu::always_inline]] inline void goOn(Row<Word>& row, const Message<Word>& message, int step) {
    const auto at = static_cast<std::size_t>(step);
    row[at + stateSize] = addition(row, message, step) + turned(row[at], 30);
}

template <typename Word>
[[gnu::always_inline]] inline void goBack(Row<Word>& row, const Message<Word>& message, int step) {
    const auto at = static_cast<std::size_t>(step);
    row[at] = turned(row[at + stateSize] - addition(row, message, step), 2);
}

// What the block adds to a word of the digest, together with that word.
template <typename Word>
Word result(const Row<Word>& row, std::size_t index) {
    const int bits = index < 3 ? 30 : 0;
    return bits ? turned(row[index], bits) + turned(row[steps + index], bits)
                : row[index] + row[steps + index];
}

struct Pattern {
    int sameState;  // the step before which both states are equal
    Message<std::uint32_t> change;
    Row<std::uint32_t> disturbed;  // how the states differ near that step
};

// `disturbances` are those of the steps from `first` to `first` + 15. They determine all others.
Pattern patternOf(int first, int sameState, const std::array<std::uint32_t, 16>& disturbances) {
    Row<std::uint32_t> all{};
    const auto at = [&](int step) -> std::uint32_t& {
        return all[static_cast<std::size_t>(stateSize + step)];
    };
    std::ranges::copy(disturbances, &at(first));
    for (int step = first + 16; step < steps; ++step) {
        at(step) = turned(at(step - 3) ^ at(step - 8) ^ at(step - 14) ^ at(step - 16), 1);
    }
    for (int step = first - 1; step >= -stateSize; --step) {
        at(step) = turned(at(step + 16), 31) ^ at(step + 13) ^ at(step + 8) ^ at(step + 2);
    }
    Pattern pattern{sameState, {}, all};
    // Each disturbance is undone in the five steps behind it.
    for (int step = 0; step < steps; ++step) {
        pattern.change[static_cast<std::size_t>(step)] =
            at(step) ^ turned(at(step - 1), 5) ^ at(step - 2) ^
            turned(at(step - 3) ^ at(step - 4) ^ at(step - 5), 30);
    }
    return pattern;
}

std::vector<Pattern> makePatterns() {
    std::vector<Pattern> patterns;
    for (const int bit : {0, 2}) {
        const std::uint32_t disturbed = std::uint32_t(1) << bit;
        for (int first = bit == 0 ? 43 : 45; first <= (bit == 0 ? 52 : 51); ++first) {
            std::array<std::uint32_t, 16> one{};
            one[15] = disturbed;
            patterns.push_back(patternOf(first, first + 5, one));
        }
        for (int first = 45; first <= (bit == 0 ? 56 : 51); ++first) {
            std::array<std::uint32_t, 16> three{};
            three[1] = three[3] = turned(disturbed, 31);
            three[15] = disturbed;
            patterns.push_back(patternOf(first, first + 9, three));
        }
    }
    return patterns;
}

Lanes isSame(Lanes one, Lanes other) {
    return reinterpret_cast<Lanes>(one == other);
}

bool isAnySet(Lanes lanes) {
    return (lanes[0] | lanes[1] | lanes[2] | lanes[3]) != 0;
}

// True when one of the blocks has a partner by this pattern.
bool hasPartner(const Row<Lanes>& row, const Message<Lanes>& message, const Pattern& pattern) {
    // So close to the middle partners differ only where the pattern disturbs the state, others soon
    // everywhere.
    constexpr int closeSteps = 16;
    Message<Lanes> changed;
    Row<Lanes> other;
    for (int index = 0; index < stateSize; ++index) {
        const auto at = static_cast<std::size_t>(pattern.sameState + index);
        other[at] = row[at];
    }
    Lanes isPossible = ~Lanes{};
    for (int step = pattern.sameState - 1; step >= 0; --step) {
        const auto at = static_cast<std::size_t>(step);
        changed[at] = message[at] ^ pattern.change[at];
        goBack(other, changed, step);
        if (step >= pattern.sameState - closeSteps && pattern.disturbed[at] == 0) {
            isPossible &= isSame(other[at], row[at]);
            if (!isAnySet(isPossible)) {
                return false;
            }
        }
    }
    for (int step = pattern.sameState; step < steps; ++step) {
        const auto at = static_cast<std::size_t>(step);
        changed[at] = message[at] ^ pattern.change[at];
        goOn(other, changed, step);
    }
    for (std::size_t index = 0; index < stateSize; ++index) {
        isPossible &= isSame(result(other, index), result(row, index));
    }
    return isAnySet(isPossible);
}

// `digest` is the state before the first of these up to four blocks, and then behind the last.
bool hasPartner(SHA_CTX& digest, std::string_view blocks) {
    static const std::vector<Pattern> patterns = makePatterns();
    Row<Lanes> row{};
    Message<Lanes> message{};
    for (std::size_t lane = 0; lane < blocks.size() / SHA_CBLOCK; ++lane) {
        const auto* const bytes = reinterpret_cast<const unsigned char*>(blocks.data() + lane * SHA_CBLOCK);
        for (std::size_t index = 0; index < 16; ++index) {
            std::uint32_t word;
            std::memcpy(&word, bytes + 4 * index, sizeof word);
            message[index][lane] = ntohl(word);
        }
        const std::uint32_t words[] = {digest.h4, digest.h3, digest.h2, digest.h1, digest.h0};
        for (std::size_t index = 0; index < stateSize; ++index) {
            row[index][lane] = index < 3 ? turned(words[index], 2) : words[index];
        }
        SHA1_Transform(&digest, bytes);
    }
    for (std::size_t index = 16; index < steps; ++index) {
        message[index] =
            turned(message[index - 3] ^ message[index - 8] ^ message[index - 14] ^ message[index - 16], 1);
    }
    for (int step = 0; step < steps; ++step) {
        goOn(row, message, step);
    }
    return std::ranges::any_of(patterns,
                               [&](const Pattern& pattern) { return hasPartner(row, message, pattern); });
}

bool holdPartner(SHA_CTX digest, std::string_view blocks) {
    constexpr std::size_t atOnce = SHA_CBLOCK * sizeof(Lanes) / sizeof(std::uint32_t);
    for (std::size_t start = 0; start < blocks.size(); start += atOnce) {
        if (hasPartner(digest, blocks.substr(start, atOnce))) {
            return true;
        }
    }
    return false;
}

}  // namespace

Sha1Collisions::Sha1Collisions() {
    SHA1_Init(&digest_);
}

// The search takes several times as long as the digest, so large data are searched by all processors.
void Sha1Collisions::examine(std::string_view blocks) {
    constexpr std::size_t partSize = 128 * 1024;
    const auto policy =
        blocks.size() <= partSize ? std::launch::deferred : std::launch::async | std::launch::deferred;
    std::vector<std::future<bool>> parts;
    for (; !blocks.empty(); blocks.remove_prefix(std::min(partSize, blocks.size()))) {
        const std::string_view part = blocks.substr(0, partSize);
        parts.push_back(std::async(policy, holdPartner, digest_, part));
        SHA1_Update(&digest_, part.data(), part.size());
    }
    for (std::future<bool>& part : parts) {
        isFound_ = part.get() || isFound_;
    }
}

void Sha1Collisions::add(std::string_view data) {
    constexpr std::size_t most = 1024 * 1024;
    while (!data.empty() && !isFound_) {
        const std::string_view piece = data.substr(0, most - waiting_.size());
        waiting_ += piece;
        data.remove_prefix(piece.size());
        if (waiting_.size() == most) {
            examine(waiting_);
            waiting_.clear();
        }
    }
}

bool Sha1Collisions::found() {
    const std::size_t whole = waiting_.size() / SHA_CBLOCK * SHA_CBLOCK;
    examine(std::string_view(waiting_).substr(0, whole));
    waiting_.erase(0, whole);
    return isFound_;
}

}  // namespace quillmark
