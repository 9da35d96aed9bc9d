// Reads the list of pages for a merge. A merge takes the pages in the order of the list. If the list repeats
// a page, the merge takes this page several times. The lists for watermarks have other rules:
// editing/watermark/pageSelection.cpp reads them.
#include <charconv>
#include <string_view>

#include "operations/documentFrame.h"
#include "operations/merging/mergeState.h"

namespace QMPlexaCP {

namespace {

constexpr std::string_view blanks = " \t";

std::string_view withoutBlanks(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text;
}

// Returns the number at the start of the text, or 0 when there is no number. Behind the number, only blanks
// and a part that begins with a hyphen are allowed. Throws QM_ERROR_PAGE_RANGE for any other text, and for
// a number that is too large.
int leadingNumber(std::string_view text) {
    text = withoutBlanks(text);
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    text = withoutBlanks(text.substr(static_cast<std::size_t>(end - text.data())));
    if (error == std::errc::result_out_of_range || (!text.empty() && text.front() != '-')) {
        throwError(QM_ERROR_PAGE_RANGE);
    }
    return number;
}

}  // namespace

std::vector<PLEXO_MERGE::SelectedPage> selectPages(std::size_t input, const std::string& pages,
                                                   int pageCount) {
    constexpr std::size_t mostPages = 1'000'000;  // a short text can repeat many pages many times

    if (pages.empty() || pages == "0") {
        return {{input, 0}};
    }
    std::vector<PLEXO_MERGE::SelectedPage> selection;
    for (std::string_view rest = pages;;) {
        const std::size_t comma = rest.find(',');
        const std::string_view item = rest.substr(0, comma);
        const std::size_t hyphen = item.rfind('-');
        const int first = leadingNumber(item);
        const int last = hyphen == std::string_view::npos ? first : leadingNumber(item.substr(hyphen + 1));
        if (first < 1 || last > pageCount) {
            throwError(QM_ERROR_PAGE_RANGE);
        }
        // "3-1" and "3-" give no page, and that is no error. Callers rely on it.
        for (int page = first; page <= last; ++page) {
            if (selection.size() == mostPages) {
                throwError(QM_ERROR_PAGE_RANGE);
            }
            selection.push_back({input, page});
        }
        if (comma == std::string_view::npos) {
            return selection;
        }
        rest.remove_prefix(comma + 1);
    }
}

}  // namespace QMPlexaCP
