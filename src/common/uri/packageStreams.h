#pragma once

#include <unicode/unistr.h>

#include <iosfwd>
#include <memory>

#include "common/uri/LxUri.h"

namespace TrelCommon {

// Opens a member of a ZIP archive by its address, such as "jar:file:/a.zip!/folder/b.xml". Another "!/" leads
// into an archive within the archive. Returns null when a part of the address can't be opened, or when there
// are more than 16 archives.
std::unique_ptr<std::istream> openPackageMember(const icu::UnicodeString& address,
                                                icu::UnicodeString* contentType,
                                                icu::UnicodeString* errorText);

// Removes the outermost archive from the address of a member, and returns the address of this archive, which
// is a file or a web address. An address without "jar:" and "!/" is returned whole. The result is empty when
// there are more than 16 "jar:".
LxUri takeOutermostArchive(icu::UnicodeString& address);

}  // namespace TrelCommon
