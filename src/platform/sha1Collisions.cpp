// How a collision is found: all known attacks change a block by one of a few patterns. In the middle of the
// 80 steps, the digest's inner state is then the same for the original and for the changed block. So the
// search changes each block by each pattern, and calculates from the middle in both directions. If both
// blocks lead to the same digest, somebody has made them for that. Nearly always, a few steps from the middle
// already show that a pattern doesn't fit. These few steps are calculated for several blocks at once.
//
// The patterns are those of S. Manuel, "Classification and generation of disturbance vectors for collision
// attacks against SHA-1"; the method is that of M. Stevens, "Counter-cryptanalysis".

#define OPENSSL_SUPPRESS_DEPRECATED  // only deprecated functions show the state between two blocks

#include "platform/sha1Collisions.h"

#include <arpa/inet.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <system_error>

// The warning is about vectors that are passed by value between functions made for different processors. That
// never happens here, because all functions that take or return vectors by value are inlined.
#pragma GCC diagnostic ignored "-Wpsabi"

namespace quillmark {

namespace {

using Number = std::uint32_t;

constexpr int steps = 80;
constexpr int stateSize = 5;

// The templates below work for one block, where `Word` is a number, and for several at once, where `Word` is
// a vector with one number of each block.
template <typename Word>
using Message = std::array<Word, steps>;
// The last word of the inner state before each step. stateBefore() calculates the other words of that state
// from the next four elements.
template <typename Word>
using Row = std::array<Word, steps + stateSize>;

template <typename Word>
[[gnu::always_inline]] constexpr Word turned(const Word& word, int bits) {
    return word << bits | word >> (32 - bits);
}

constexpr Number constantOf(int step) {
    return step < 20 ? 0x5A827999 : step < 40 ? 0x6ED9EBA1 : step < 60 ? 0x8F1BBCDC : 0xCA62C1D6;
}

template <typename Word>
struct State {
    Word a, b, c, d, e;

    [[gnu::always_inline]] Word mixed(int step) const {
        return step < 20 ? d ^ (b & (c ^ d)) : step >= 40 && step < 60 ? (b & c) | (d & (b | c)) : b ^ c ^ d;
    }

    [[gnu::always_inline]] void goOn(const Word& message, int step) {
        const Word newest = e + mixed(step) + message + turned(a, 5) + constantOf(step);
        e = d, d = c, c = turned(b, 30), b = a, a = newest;
    }

    [[gnu::always_inline]] void goBack(const Word& message, int step) {
        goBackTo(a - turned(b, 5) - constantOf(step) - message, step);
    }

    // `sum` is the last word of the state before the step, plus the result of mixed() for that state.
    [[gnu::always_inline]] void goBackTo(const Word& sum, int step) {
        a = b, b = turned(c, 2), c = d, d = e;
        e = sum - mixed(step);
    }
};

template <typename Word>
[[gnu::always_inline]] inline State<Word> stateBefore(int step, const Row<Word>& row) {
    const Word* const word = &row[static_cast<std::size_t>(step)];
    return {turned(word[4], 2), turned(word[3], 2), word[2], word[1], word[0]};
}

struct Pattern {
    int sameState;  // the step before which both states are equal
    Message<Number> change;
    Row<Number> disturbed;  // how the states differ near that step
};

// Works out a pattern from the disturbances of the steps `first` to `first` + 15, which determine all others.
constexpr Pattern patternOf(int first, int sameState, const std::array<Number, 16>& disturbances) {
    Row<Number> all{};
    const auto at = [&](int step) -> Number& { return all[static_cast<std::size_t>(stateSize + step)]; };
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

constexpr auto patterns = [] {
    std::array<Pattern, 36> all{};
    Pattern* next = all.data();
    for (const int bit : {0, 2}) {
        const Number disturbed = Number(1) << bit;
        for (int first = bit == 0 ? 43 : 45; first <= (bit == 0 ? 52 : 51); ++first) {
            std::array<Number, 16> one{};
            one[15] = disturbed;
            *next++ = patternOf(first, first + 5, one);
        }
        for (int first = 45; first <= (bit == 0 ? 56 : 51); ++first) {
            std::array<Number, 16> three{};
            three[1] = three[3] = turned(disturbed, 31);
            three[15] = disturbed;
            *next++ = patternOf(first, first + 9, three);
        }
    }
    return all;
}();

// Whether the block has a partner by this pattern. The partner is the block changed by the pattern, if both
// have the same digest.
bool hasPartner(const Row<Number>& row, const Message<Number>& message, const Pattern& pattern) {
    // Within this many steps of the middle, the states of partners differ only where the pattern disturbs
    // them. The states of other blocks soon differ everywhere.
    constexpr int closeSteps = 16;
    const auto changed = [&](int step) {
        const auto at = static_cast<std::size_t>(step);
        return message[at] ^ pattern.change[at];
    };
    State<Number> start = stateBefore(pattern.sameState, row);
    State<Number> end = start;
    for (int step = pattern.sameState - 1; step >= 0; --step) {
        const auto at = static_cast<std::size_t>(step);
        start.goBack(changed(step), step);
        if (step >= pattern.sameState - closeSteps && pattern.disturbed[at] == 0 && start.e != row[at]) {
            return false;
        }
    }
    for (int step = pattern.sameState; step < steps; ++step) {
        end.goOn(changed(step), step);
    }
    const auto result = [](const State<Number>& one, const State<Number>& other) {
        return std::array{one.a + other.a, one.b + other.b, one.c + other.c, one.d + other.d,
                          one.e + other.e};
    };
    return result(start, end) == result(stateBefore(0, row), stateBefore(steps, row));
}

// Several blocks, one in each lane of a vector. The last lanes may be unused.
template <typename Lanes>
struct Blocks {
    static constexpr std::size_t most = sizeof(Lanes) / sizeof(Number);

    Message<Lanes> message;
    Row<Lanes> row;
    // For each step, the sum of the last word of the state, the result of mixed() and the word of the
    // message. In the steps right in front of the middle, partners have the same sum.
    Message<Lanes> sums;

    // `digest` is the state before the first block, and afterwards the state behind the last.
    [[gnu::always_inline]] Blocks(SHA_CTX& digest, std::string_view blocks) {
        State<Lanes> state{};
        std::fill_n(message.begin(), 16, Lanes{});
        for (std::size_t lane = 0; lane < blocks.size() / SHA_CBLOCK; ++lane) {
            const auto* const bytes =
                reinterpret_cast<const unsigned char*>(blocks.data() + lane * SHA_CBLOCK);
            for (std::size_t index = 0; index < 16; ++index) {
                Number word;
                std::memcpy(&word, bytes + sizeof word * index, sizeof word);
                message[index][lane] = ntohl(word);
            }
            state.a[lane] = digest.h0;
            state.b[lane] = digest.h1;
            state.c[lane] = digest.h2;
            state.d[lane] = digest.h3;
            state.e[lane] = digest.h4;
            SHA1_Transform(&digest, bytes);
        }
        for (std::size_t at = 16; at < steps; ++at) {
            message[at] = turned(message[at - 3] ^ message[at - 8] ^ message[at - 14] ^ message[at - 16], 1);
        }
        for (int step = 0; step < steps; ++step) {
            const auto at = static_cast<std::size_t>(step);
            row[at] = state.e;
            sums[at] = state.e + state.mixed(step) + message[at];
            state.goOn(message[at], step);
        }
        const Lanes last[] = {state.e, state.d, state.c, turned(state.b, 30), turned(state.a, 30)};
        std::ranges::copy(last, row.end() - stateSize);
    }

    // Returns the lanes whose blocks may have a partner by this pattern. Only the first steps back from the
    // middle are checked.
    [[gnu::always_inline]] Lanes candidates(const Pattern& pattern) const {
        constexpr int firstSteps = 6;  // one block in a thousand is left, and hasPartner() decides about it
        State<Lanes> other = stateBefore(pattern.sameState, row);
        Lanes isPossible = ~Lanes{};
#pragma GCC unroll 6
        for (int back = 1; back <= firstSteps; ++back) {
            const int step = pattern.sameState - back;
            const auto at = static_cast<std::size_t>(step);
            const Lanes changed = message[at] ^ pattern.change[at];
            if (back < stateSize) {
                other.goBackTo(sums[at] - changed, step);
            } else {
                other.goBack(changed, step);
            }
            if (pattern.disturbed[at] == 0) {
                isPossible &= reinterpret_cast<Lanes>(other.e == row[at]);
            }
        }
        return isPossible;
    }

    // The part of a message or row that belongs to one block.
    template <std::size_t size>
    static std::array<Number, size> laneOf(const std::array<Lanes, size>& words, std::size_t lane) {
        std::array<Number, size> own;
        std::ranges::transform(words, own.begin(), [lane](const Lanes& word) { return word[lane]; });
        return own;
    }
};

template <typename Lanes>
[[gnu::always_inline]] inline bool holdPartnerBy(SHA_CTX& digest, std::string_view data) {
    constexpr std::size_t atOnce = Blocks<Lanes>::most * SHA_CBLOCK;
    for (; !data.empty(); data.remove_prefix(std::min(atOnce, data.size()))) {
        const Blocks<Lanes> blocks(digest, data.substr(0, atOnce));
        // The bit that stands for a pattern. Patterns with the same middle share a bit.
        const auto bitOf = [](const Pattern& pattern) { return Number(1) << pattern.sameState % 32; };
        Lanes found{};
        for (const Pattern& pattern : patterns) {
            found |= blocks.candidates(pattern) & bitOf(pattern);
        }
        for (std::size_t lane = 0; lane < blocks.most; ++lane) {
            if (found[lane] == 0) {
                continue;
            }
            const auto row = blocks.laneOf(blocks.row, lane);
            const auto message = blocks.laneOf(blocks.message, lane);
            for (const Pattern& pattern : patterns) {
                if ((found[lane] & bitOf(pattern)) != 0 && hasPartner(row, message, pattern)) {
                    return true;
                }
            }
        }
    }
    return false;
}

using Lanes4 = Number __attribute__((vector_size(16)));

bool search4(SHA_CTX& digest, std::string_view data) {
    return holdPartnerBy<Lanes4>(digest, data);
}

#ifdef __x86_64__
using Lanes8 = Number __attribute__((vector_size(32)));
using Lanes16 = Number __attribute__((vector_size(64)));

[[gnu::target("avx2")]] bool search8(SHA_CTX& digest, std::string_view data) {
    return holdPartnerBy<Lanes8>(digest, data);
}

[[gnu::target("avx512f")]] bool search16(SHA_CTX& digest, std::string_view data) {
    return holdPartnerBy<Lanes16>(digest, data);
}
#endif

// Searches with the widest vectors that the processor has.
bool holdPartner(SHA_CTX& digest, std::string_view data) {
#ifdef __x86_64__
    static const auto widest = __builtin_cpu_supports("avx512f") ? search16
                               : __builtin_cpu_supports("avx2")  ? search8
                                                                 : search4;
    return widest(digest, data);
#else
    return search4(digest, data);
#endif
}

}  // namespace

Sha1Collisions::Sha1Collisions() {
    SHA1_Init(&digest_);
}

Sha1Collisions::~Sha1Collisions() {
    finishThread();
}

void Sha1Collisions::search(std::string_view blocks) {
    isFound_ = isFound_ || holdPartner(digest_, blocks);
}

void Sha1Collisions::searchPieces() {
    std::unique_lock lock(mutex_);
    while (true) {
        changed_.wait(lock, [this] { return searched_ != filled_ || isComplete_; });
        if (searched_ == filled_) {
            return;
        }
        lock.unlock();
        search(pieces_[searched_ % pieces_.size()]);
        lock.lock();
        ++searched_;
        changed_.notify_one();
    }
}

void Sha1Collisions::finishThread() {
    if (thread_.joinable()) {
        {
            const std::lock_guard lock(mutex_);
            isComplete_ = true;
        }
        changed_.notify_one();
        thread_.join();
        isComplete_ = false;
    }
}

// Gives a full piece to the thread, which searches it while the caller gets more data. When no thread can be
// started, searches the piece at once.
void Sha1Collisions::finishPiece() {
    if (!thread_.joinable()) {
        try {
            thread_ = std::thread(&Sha1Collisions::searchPieces, this);
        } catch (const std::system_error&) {  // there are too many threads
            search(pieces_[filled_ % pieces_.size()]);
            pieces_[filled_ % pieces_.size()].clear();
            return;
        }
    }
    std::unique_lock lock(mutex_);
    ++filled_;
    changed_.notify_one();
    changed_.wait(lock, [this] { return filled_ - searched_ < pieces_.size(); });
    pieces_[filled_ % pieces_.size()].clear();
}

void Sha1Collisions::add(std::string_view data) {
    constexpr std::size_t most = 1024 * 1024;
    while (!data.empty()) {
        std::string& piece = pieces_[filled_ % pieces_.size()];
        const std::string_view added = data.substr(0, most - piece.size());
        piece += added;
        data.remove_prefix(added.size());
        if (piece.size() == most) {
            finishPiece();
        }
    }
}

bool Sha1Collisions::found() {
    finishThread();
    std::string& rest = pieces_[filled_ % pieces_.size()];
    const std::size_t whole = rest.size() / SHA_CBLOCK * SHA_CBLOCK;
    search(std::string_view(rest).substr(0, whole));
    rest.erase(0, whole);
    return isFound_;
}

}  // namespace quillmark
