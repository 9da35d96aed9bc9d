#pragma once

// For the library's own sources.

#include <functional>
#include <string>
#include <vector>

#include "editing/join/plexaMerge.h"
#include "operations/settings/outputSettings.h"

namespace QMPlexaCP {

// The documents and pages that a toolkit has collected for merging.
struct MergeState {
    static constexpr std::size_t mostSelections = 500;

    struct Input {
        std::shared_ptr<InputDocument> source;
        SharedDocument document;  // reads from `source`
        // Whether viewers show the fields with the looks that they have. When another input asks viewers to
        // draw all fields anew, they would draw these fields, too, and could show other amounts.
        bool keepsLooks;
        std::string drawingWarning;  // tells which values look otherwise than before; usually empty
        bool hasStopped = false;     // whether its form calculates, but not in the merged document
    };
    std::vector<Input> inputs;
    // The pages to merge: one element for each call of append() or appendMore().
    std::vector<std::vector<PLEXO_MERGE::SelectedPage>> selections;

    using OpenInput = std::function<std::shared_ptr<InputDocument>()>;
    void append(const OpenInput& open, const std::string& password, const std::string& pages);
    void appendMore(int input, const std::string& pages);  // adds pages of an earlier input (the first is 1)
    void merge(std::ostream& result, const QmFileInfo& settings);
    std::string warning() const;  // tells which inputs have lost something; usually empty
};

// Reads a list of pages: "1-3,5" gives the pages 1, 2, 3 and 5 of the input. An empty text and "0" give all
// pages. A range such as "3-1" or "3-" gives no pages. Throws a QmToolException with QM_ERROR_PAGE_RANGE for
// a text that can't be read, for pages that the document doesn't have, and for more than a million pages.
std::vector<PLEXO_MERGE::SelectedPage> selectPages(std::size_t input, const std::string& pages,
                                                   int pageCount);

}  // namespace QMPlexaCP
