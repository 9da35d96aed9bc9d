#pragma once

#include <array>
#include <iosfwd>
#include <string>

#include "operations/export.h"

namespace QMPlexaCP {

// Makes strings and file streams for callers that can't make or free C++ objects themselves, but need them to
// call QmToolkit. Each object must be freed with the delete function for its kind. Narrow texts are in the
// encoding that narrowEncoding() names, but paths are in UTF-8.
class QMPLEXACP_EXPORT QmToolNetWrapper {
public:
    QmToolNetWrapper();
    ~QmToolNetWrapper();

    const char* getTempfile() const;  // always empty

    std::string* newCstring(const char* text);
    std::string* newCstring(const char16_t* text);
    void deleteCstring(std::string* text);
    std::u16string* newWstring(const char* text);
    std::u16string* newWstring(const char16_t* text);
    void deleteWstring(std::u16string* text);

    // newIstream() never returns null: when the file can't be opened, the stream is in a failed state.
    std::istream* newIstream(const char* path);
    std::istream* newIstream(const char16_t* path);
    std::istream* newIstream(std::string path);
    std::istream* newIstream(std::u16string path);
    void deleteIstream(std::istream* stream);
    // The file at the path changes when the stream is deleted, but only if the stream is in a good state
    // then.
    std::ostream* newOstream(const char* path);
    std::ostream* newOstream(const char16_t* path);
    std::ostream* newOstream(std::string path);
    std::ostream* newOstream(std::u16string path);
    void deleteOstream(std::ostream* stream);

private:
    std::array<char, 512> temporaryFile_{};
};

}  // namespace QMPlexaCP
