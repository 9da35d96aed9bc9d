#pragma once

#include <string>

#include "platform/export.h"
#include "platform/httpClient.h"

namespace quillmark {

// Asks an LDAP server for the attribute that an ldap URL (in UTF-8) names, and returns its first value in
// binary form. When the URL has no host, as in "ldap:///CN=...", the system's LDAP configuration names the
// server. The request is anonymous and follows no referrals. The result is empty when there is no such value,
// or when it can't be fetched within the limits. For the project's own sources.
QUILLMARK_PLATFORM_EXPORT std::string fetchLdapValue(const std::string& url, const HttpLimits& limits);

}  // namespace quillmark
