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
#include "pdfbase/page/contentWords.h"

namespace PDF_Base {

SavedStates savedStatesIn(std::string_view contents) {
    SavedStates states;
    ContentWords words(contents);
    bool isPicture = false;
    for (auto kind = words.next(); kind != ContentWords::END; kind = words.next()) {
        if (kind != ContentWords::REGULAR) {
            continue;
        }
        const std::string_view word = words.text();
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
        // A small file may name a large stream very often.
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
    constexpr int most = 10000;  // viewers keep each in memory
    if (states.unsaved > most || states.unrestored > most) {
        throw Failure(Failure::UNSUPPORTED, "The page's contents leave too many graphics states unbalanced");
    }
    return states;
}

}  // namespace PDF_Base
