#include "pdfbase/page/savedStates.h"

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/codecs/filterEngine.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/failure.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/syntax/characterClass.h"

namespace PDF_Base {

namespace {

// Returns the words of contents one by one, without strings, names and comments. The caller has to call
// skipPicture() where the data of a picture begins.
class Words {
public:
    explicit Words(std::string_view contents) : contents_(contents) {}

    // The next word; empty at the end.
    std::string_view next() {
        while (at_ < contents_.size()) {
            const int c = current();
            if (isRegular(c)) {
                return takeRegular();
            }
            ++at_;
            if (c == '(') {
                skipString();
            } else if (c == '%') {
                at_ = std::min(contents_.find_first_of("\r\n", at_), contents_.size());
            } else if (c == '/') {
                takeRegular();
            } else if (c == '<' && current() != '<') {
                at_ = std::min(contents_.find('>', at_), contents_.size());
            } else if (c == '<') {
                ++at_;
            }
        }
        return {};
    }

    // Passes over the data of a picture, from "ID" to "EI". The data itself may contain "EI", too. So the end
    // is the first "EI" that isn't part of a longer word and is followed by some text.
    void skipPicture() {
        while ((at_ = contents_.find("EI", at_)) != std::string_view::npos) {
            const int before = byteAt(at_ - 1);
            const bool isInWord =
                (before > ' ' && before < 0x7F && before != '>') || isRegular(byteAt(at_ + 2));
            at_ += 2;
            if (!isInWord && isTextNext()) {
                return;
            }
        }
        at_ = contents_.size();
    }

private:
    int byteAt(std::size_t position) const {
        return position < contents_.size() ? static_cast<unsigned char>(contents_[position]) : -1;
    }
    int current() const { return byteAt(at_); }

    bool isTextNext() const {
        constexpr std::size_t enough = 12;
        const std::string_view next = contents_.substr(std::min(at_, contents_.size()), enough);
        return std::all_of(next.begin(), next.end(),
                           [](char c) { return (c > ' ' && c < 0x7F) || isWhite(c); });
    }

    std::string_view takeRegular() {
        const std::size_t start = at_;
        while (isRegular(current())) {
            ++at_;
        }
        return contents_.substr(start, at_ - start);
    }

    void skipString() {
        for (int depth = 1; depth > 0 && at_ < contents_.size(); ++at_) {
            const int c = current();
            at_ += c == '\\' ? 1 : 0;
            depth += c == '(' ? 1 : c == ')' ? -1 : 0;
        }
    }

    std::string_view contents_;
    std::size_t at_ = 0;
};

}  // namespace

SavedStates savedStatesIn(std::string_view contents) {
    SavedStates states;
    Words words(contents);
    bool isPicture = false;
    for (std::string_view word = words.next(); !word.empty(); word = words.next()) {
        if (word == "q") {
            ++states.unrestored;
        } else if (word == "Q") {
            if (states.unrestored > 0) {
                --states.unrestored;
            } else {
                ++states.unsaved;
            }
        } else if (word == "BI") {
            isPicture = true;
        } else if (word == "ID" && isPicture) {
            words.skipPicture();
            isPicture = false;
        }
    }
    return states;
}

SavedStates savedStatesOf(const PDFObjectArray& streams, PDFDocument* document) {
    std::string contents;
    std::size_t stored = 0, spent = 0;
    for (const auto& element : streams.elements) {
        auto* const stream = followed<PDFStream>(element.get(), document);
        if (!stream) {
            continue;
        }
        std::vector<std::uint8_t> unpacked;
        const auto bytes = stream->bytes();
        stored += bytes.size();
        const std::size_t most = mostContents(stored);
        const std::size_t left = most - std::min(most, spent);
        std::size_t work = 0;
        int outcome = FILTER_SUCCESS;
        if (stream->isDecodedStream()) {
            unpacked.assign(bytes.begin(), bytes.end());
        } else {
            PDFFilter chain;
            chain.read(stream->getParam());
            const CountedDecoding decoding(chain, bytes, unpacked, left);
            outcome = decoding.result;
            work = decoding.work;
        }
        // A small file may name the same large stream thousands of times, so there is a limit for all streams
        // together.
        if (outcome == FILTER_NO_MEMORY || unpacked.size() >= left) {
            throw Failure(Failure::UNSUPPORTED, "The page's contents are too large");
        }
        spent += std::max({work, unpacked.size(), bytes.size()}) + 1;
        if (outcome != FILTER_SUCCESS) {
            continue;
        }
        contents.append(unpacked.begin(), unpacked.end());
        contents += '\n';
    }
    const SavedStates states = savedStatesIn(contents);
    constexpr int most = 10000;  // viewers keep each state in memory
    if (states.unsaved > most || states.unrestored > most) {
        throw Failure(Failure::UNSUPPORTED, "The page's contents leave too many graphics states unbalanced");
    }
    return states;
}

}  // namespace PDF_Base
