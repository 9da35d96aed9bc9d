#pragma once

#include <unicode/unistr.h>

#include <iosfwd>
#include <map>
#include <memory>
#include <vector>

#include "common/base/LxPtr.h"
#include "common/office/LxZipEntry.h"

namespace TrelCommon {

// Reads a ZIP archive and its members. When the archive is the package of an office document, this class also
// reads the content types of the parts and the relationships between them. A damaged archive causes no
// exceptions: anything that cannot be read is missing from the results. A stream has to be seekable. For any
// other stream, pass an LxMemStream that has the stream as its source. Narrow paths are UTF-8.
class TRELCOMMON_EXPORT LxZipFile {
public:
    enum OOXDOCUMENT_TYPE {
        OOX_UNKNOWN,
        OOX_WORDPROCESSING_DOCUMENT,
        OOX_WORDPROCESSING_DOCUMENT_MACRO,
        OOX_WORDPROCESSING_TEMPLATE,
        OOX_WORDPROCESSING_TEMPLATE_MACRO,
        OOX_SPREADSHEET,
        OOX_SPREADSHEET_MACRO,
        OOX_SPREADSHEET_TEMPLATE,
        OOX_SPREADSHEET_TEMPLATE_MACRO,
        OOX_SPREADSHEET_BINARY_MACRO,
        OOX_PRESENTATION,
        OOX_PRESENTATION_MACRO,
        OOX_SLIDESHOW,
        OOX_SLIDESHOW_MACRO,
        OOX_PRESENTATION_TEMPLATE,
        OOX_PRESENTATION_TEMPLATE_MACRO,
        OOX_THEME,
    };
    using UnicodeString = icu::UnicodeString;

    LxZipFile() = default;
    explicit LxZipFile(const UnicodeString& path) { open(path); }
    explicit LxZipFile(const char* path) { open(path); }
    LxZipFile(std::istream* stream, bool ownStream) { open(stream, ownStream); }
    virtual ~LxZipFile();
    LxZipFile(const LxZipFile&) = delete;
    LxZipFile& operator=(const LxZipFile&) = delete;

    void open(const UnicodeString& path);
    void open(const char* path);
    void open(std::istream* stream, bool ownStream);

    // getFileEntry() finds an entry by its position in the archive, or by its name. When several entries have
    // the name, the first of them is returned. Returns null when there is no such entry. The entries belong
    // to this object.
    unsigned getFileEntryCount() const { return static_cast<unsigned>(entries_.size()); }
    LxZipFileEntry* getFileEntry(unsigned index) const;
    LxZipFileEntry* getFileEntry(const UnicodeString& name) const;
    // Finds an entry by the name `reference`. When there is none, replaces escapes such as "%20" in this name
    // by their characters, and searches again.
    LxZipFileEntry* findFileEntry(const UnicodeString& reference) const;

    // Whether an archive begins at the position of the stream, or at the start of the file. The position of
    // the stream stays as it was; but when fewer than four bytes are left, the stream is at its end
    // afterwards.
    static bool isZipFile(std::istream* stream);
    static bool isZipFile(const UnicodeString& path);
    static bool isZipFile(const char* path);

    const UnicodeString& getContentType(LxZipFileEntry* entry);
    // The relationships of the part `entry` lead to targets: other parts, or addresses outside of the
    // package. When `entry` is null, the relationships are those of the package itself.
    // getRelationshipTargetFromId() and getRelationshipTargetFromType() return the target, or an empty text
    // when no relationship has this id or type. getRelationshipTargetMode() returns "External" when the
    // target is an address outside of the package. It returns "Internal" when the target is the name of
    // another part, which findFileEntry() finds.
    const UnicodeString& getRelationshipTargetFromId(const UnicodeString& id, LxZipFileEntry* entry) const;
    const UnicodeString& getRelationshipTargetFromType(const UnicodeString& type,
                                                       LxZipFileEntry* entry) const;
    const UnicodeString& getRelationshipTargetMode(const UnicodeString& target, LxZipFileEntry* entry) const;

    LxZipFileEntry* getOfficeDocument() const;  // the package's main part
    OOXDOCUMENT_TYPE detectOOXDocument();
    static OOXDOCUMENT_TYPE detectOOXDocument(const UnicodeString& path);
    static OOXDOCUMENT_TYPE detectOOXDocument(const char* path);
    static OOXDOCUMENT_TYPE detectOOXDocument(std::istream* stream);  // the position of the stream stays

private:
    void init();
    bool readDirectory();
    bool readDirectoryBefore(std::int64_t endPosition);
    void walkMembers();
    void setContentType();
    PackageRelationships& makeRelationships(LxZipFileEntry* entry) const;

    std::istream* stream_ = nullptr;
    std::unique_ptr<std::istream> owner_;
    std::vector<LxPtr<LxZipFileEntry>> entries_;
    std::map<UnicodeString, LxZipFileEntry*> entriesByName_;
    bool hasContentTypes_ = false;
    mutable PackageRelationships relationships_;  // read when somebody first asks for them
};

}  // namespace TrelCommon
