#pragma once

#include <unicode/unistr.h>

#include <cstdint>
#include <memory>
#include <vector>

#include "common/export.h"

namespace TrelCommon {

class LxValue;
class OleCompFile;
class OleStream;

// Reads the properties of an older office document, such as a .doc file. Functions return 1 for success and
// -1 for failure. When a part of the properties is damaged, the init functions fail, but getProperty() and
// getHyperLinks() may still find other properties. The compound file has to outlive this object.
class TRELCOMMON_EXPORT OleSummaryInformation {
public:
    OleSummaryInformation();
    ~OleSummaryInformation();
    OleSummaryInformation(const OleSummaryInformation&) = delete;
    OleSummaryInformation& operator=(const OleSummaryInformation&) = delete;

    int initSummaryInformation(OleCompFile* file);          // for getProperty(): title, author and the like
    int initDocumentSummaryInformation(OleCompFile* file);  // for getHyperLinks()
    int getSummaryInformation();  // reads the properties again; both functions above call it

    // Reads the property with this number into `value`, as an integer or a text. Times and the thumbnail
    // can't be read.
    int getProperty(std::uint32_t id, LxValue& value) const;
    // Appends the addresses that the document links to. When a link leads to a certain place in a document,
    // the name of this place is appended, too.
    int getHyperLinks(std::vector<icu::UnicodeString>& links) const;

private:
    struct Content;

    int init(OleCompFile* file, const char* name);

    std::unique_ptr<OleStream> stream_;
    std::unique_ptr<Content> content_;
    bool isDocumentSummary_ = false;
};

// Reads title, subject, author and keywords together. A text that the file lacks is empty, and when the
// properties are damaged, all are.
class TRELCOMMON_EXPORT OlePropertySet {
public:
    void init(OleCompFile* file);

    const icu::UnicodeString& getTitle() const { return title_; }
    const icu::UnicodeString& getSubject() const { return subject_; }
    const icu::UnicodeString& getAuthor() const { return author_; }
    const icu::UnicodeString& getKeywords() const { return keywords_; }

private:
    icu::UnicodeString title_, subject_, author_, keywords_;
};

}  // namespace TrelCommon
