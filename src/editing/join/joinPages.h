#pragma once

// For the project's own sources; not installed.

#include <iosfwd>
#include <memory>
#include <set>
#include <span>

#include "editing/join/plexaMerge.h"
#include "pdfbase/document/openedDocument.h"
#include "pdfbase/document/outputRequest.h"

namespace PLEXO_MERGE {

// The bookmarks that the new document gets. The numbers are those of PDFDocument::setWriteOutlineType().
enum class JoinedBookmarks { ALL = 0, TO_JOINED_PAGES = 1, NONE = 2 };

// Writes one new document with the selected pages of the inputs. The comment on CPlexaMerge tells what else
// is copied. An input that didn't open is null. The caller has checked that every selected page exists.
// Failures are exceptions. When an input can't be read, the exception is a Failure of the kind READING.
// Returns the inputs whose forms calculate, but don't do so in the new document; see stoppedForms().
PDFJOIN_EXPORT std::set<const PDF_Base::PDFDocument*> joinPages(
    std::span<const std::shared_ptr<PDF_Base::OpenedDocument>> inputs,
    std::span<const SelectedPage> selection, JoinedBookmarks bookmarks,
    const PDF_Base::OutputRequest& request, std::ostream& output);

}  // namespace PLEXO_MERGE
