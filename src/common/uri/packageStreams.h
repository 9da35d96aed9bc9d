#pragma once

#include <unicode/unistr.h>

#include <iosfwd>
#include <memory>

#include "common/uri/LxUri.h"

namespace TrelCommon {

// How an address is opened, and what is told about it.
struct AddressUse {
    icu::UnicodeString* contentType = nullptr;  // see LxUri::getStream()
    icu::UnicodeString* errorText = nullptr;    // see LxUri::getStream()
    icu::UnicodeString* redirectedTo =
        nullptr;  // gets the address where a redirect has led; empty without one
    // Redirects may only lead to the folder of this address, or below it. When it is empty, they may lead
    // anywhere.
    icu::UnicodeString folder = {};
    bool* hasLeftFolder = nullptr;  // gets true when a redirect wasn't followed
};

// Does the work of LxUri::getStream().
std::unique_ptr<std::istream> openAddress(const LxUri& uri, const AddressUse& use);

std::unique_ptr<std::istream> openWebAddress(const icu::UnicodeString& url, const AddressUse& use);

// Opens a member of a ZIP archive by its address, such as "jar:file:/a.zip!/folder/b.xml". Another "!/" leads
// into an archive within the archive. Returns null when a part of the address can't be opened, or when there
// are more than 16 archives.
std::unique_ptr<std::istream> openPackageMember(const icu::UnicodeString& address, AddressUse use);

// Removes the outermost archive from the address of a member, and returns the address of this archive, which
// is a file or a web address. An address without "jar:" and "!/" is returned whole. The result is empty when
// there are more than 16 "jar:".
LxUri takeOutermostArchive(icu::UnicodeString& address);

}  // namespace TrelCommon
