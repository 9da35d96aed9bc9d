#pragma once

// For the library's own sources.

#include <functional>
#include <string>
#include <vector>

#include "editing/join/plexaMerge.h"
#include "operations/settings/outputSettings.h"

namespace QMPlexaCP {

// What a toolkit has collected for merging.
struct MergeState {
    static constexpr std::size_t mostSelections = 500;

    struct Input {
        std::shared_ptr<InputDocument> source;
        SharedDocument document;  // reads from it
    };
    std::vector<Input> inputs;
    std::vector<std::vector<PLEXO_MERGE::SelectedPage>> selections;  // as they were appended

    using OpenInput = std::function<std::shared_ptr<InputDocument>()>;
    void append(const OpenInput& open, const std::string& password, const std::string& pages);
    void appendMore(int input, const std::string& pages);  // of an input that is there, from 1
    void merge(std::ostream& result, const QmFileInfo& settings) const;
    std::string warning() const;  // what inputs lack, mostly nothing
};

// The pages 1, 2, 3 and 5 of an input for "1-3,5". Throws 132 for a text of another form, and for pages that
// the document doesn't have. A range that runs backwards is empty.
std::vector<PLEXO_MERGE::SelectedPage> selectPages(std::size_t input, const std::string& pages,
                                                   int pageCount);

}  // namespace QMPlexaCP
