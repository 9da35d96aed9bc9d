/*
 * Turns a choice of pages into page numbers. A written list first becomes one flag for each page,
 * so its order and repeated numbers don't matter. A single loop then tests the pages in turn, and
 * leaves out the first or last page if asked, whatever the kind of choice.
 */
#include "editing/watermark/pageSelection.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <string>

#include "editing/watermark/waterMark.h"

namespace PDFWaterMark {

namespace {

// Reads "4" or "2-5", without blanks. False for anything else.
bool readRange(std::string_view text, int& first, int& last) {
    const char* const end = text.data() + text.size();
    const auto start = std::from_chars(text.data(), end, first);
    last = first;
    // Empty text already fails in from_chars(), so front() is not reached for it. A number too
    // large for int fails there, too.
    if (start.ec != std::errc() || text.front() == '-') {
        return false;
    }
    if (start.ptr == end) {
        return true;
    }
    // In "2-5", start.ptr is at the hyphen and `second` at the 5. The test of finish.ptr refuses a
    // rest, as in "2-5-7".
    const char* const second = start.ptr + 1;
    const auto finish = std::from_chars(second, end, last);
    return *start.ptr == '-' && second != end && *second != '-' && finish.ec == std::errc() &&
           finish.ptr == end && first >= 1 && last >= first;
}

std::vector<bool> listedPages(std::string text, std::size_t pageCount) {
    std::erase_if(text, [](char c) { return c == ' ' || c == '\t'; });
    std::vector<bool> chosen(pageCount);
    // With <=, an empty list or a comma at the end gives an empty part, which makes the whole list
    // unreadable: in "1,", the second part begins at 2, the size of the text.
    for (std::size_t at = 0; at <= text.size();) {
        const std::size_t end = std::min(text.find(',', at), text.size());
        int first = 0, last = 0;
        if (!readRange(std::string_view(text).substr(at, end - at), first, last)) {
            return std::vector<bool>(pageCount);
        }
        // A 0 stands for all pages. It gets here only on its own, because readRange() refuses
        // ranges that begin below 1.
        const bool isAll = first == 0;
        // The numbers become indexes with an exclusive end, cut to the page count. In a document
        // of 3 pages, "2-5" fills 1 up to 3, and "7-9" fills nothing.
        const auto from = isAll ? 0 : std::min(static_cast<std::size_t>(first) - 1, pageCount);
        const auto to = isAll ? pageCount : std::min(static_cast<std::size_t>(last), pageCount);
        std::fill(chosen.begin() + static_cast<std::ptrdiff_t>(from),
                  chosen.begin() + static_cast<std::ptrdiff_t>(to), true);
        at = end + 1;
    }
    return chosen;
}

}  // namespace

std::vector<int> selectedPages(const DestPageInfoTD& wanted, int pageCount) {
    // The array may be full, with no null character at its end.
    const std::string list(wanted.pages, strnlen(wanted.pages, sizeof wanted.pages));
    const std::vector<bool> listed = wanted.type == LISTED_PAGES
                                         ? listedPages(list, static_cast<std::size_t>(pageCount))
                                         : std::vector<bool>();
    const auto isChosen = [&](int page) {
        switch (wanted.type) {
            case FIRST_PAGE:
                return page == 1;
            case LAST_PAGE:
                return page == pageCount;
            case ODD_PAGES:
                return page % 2 == 1;
            case EVEN_PAGES:
                return page % 2 == 0;
            case LISTED_PAGES:
                return bool(listed[static_cast<std::size_t>(page) - 1]);
            default:
                return true;
        }
    };
    std::vector<int> pages;
    for (int page = 1; page <= pageCount; ++page) {
        // The only page of a document is both first and last, so either flag excludes it.
        if (isChosen(page) && !(page == 1 && wanted.notOnFirst != 0) &&
            !(page == pageCount && wanted.notOnLast != 0)) {
            pages.push_back(page);
        }
    }
    return pages;
}

}  // namespace PDFWaterMark
