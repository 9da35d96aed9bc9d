#include "pdfbase/codecs/runLength.h"

#include <algorithm>

#include "pdfbase/codecs/filterTypes.h"

namespace PDF_Base {

namespace {

constexpr std::uint8_t endOfData = 128;
constexpr std::size_t longestRun = 128;

}  // namespace

int FtCRunLengthDecode(ByteView input, FilterOutput& output) {
    while (!input.empty() && input[0] != endOfData) {
        const std::size_t length = input[0];
        input = input.subspan(1);
        if (length < endOfData) {
            const std::size_t count = std::min(length + 1, input.size());
            output.append(input.first(count));
            input = input.subspan(count);
        } else if (!input.empty()) {
            output.append(257 - length, input[0]);
            input = input.subspan(1);
        }
    }
    return FILTER_SUCCESS;
}

int FtCRunLengthEncode(ByteView input, FilterOutput& output) {
    std::size_t literals = 0;  // bytes in front of `position` that are not written yet
    std::size_t position = 0;
    const auto writeLiterals = [&] {
        if (literals > 0) {
            output.append(static_cast<std::uint8_t>(literals - 1));
            output.append(input.subspan(position - literals, literals));
        }
        literals = 0;
    };
    while (position < input.size()) {
        const ByteView candidates = input.subspan(position, std::min(longestRun, input.size() - position));
        const auto end = std::find_if(candidates.begin(), candidates.end(),
                                      [&](std::uint8_t byte) { return byte != candidates[0]; });
        const auto run = static_cast<std::size_t>(end - candidates.begin());
        if (run > 1) {
            writeLiterals();
            output.append(static_cast<std::uint8_t>(257 - run));
            output.append(candidates[0]);
            position += run;
        } else {
            ++position;
            if (++literals == longestRun) {
                writeLiterals();
            }
        }
    }
    writeLiterals();
    output.append(endOfData);
    return FILTER_SUCCESS;
}

}  // namespace PDF_Base
