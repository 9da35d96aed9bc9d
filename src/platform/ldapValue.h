#pragma once

#include <string>

#include "platform/export.h"
#include "platform/httpClient.h"

namespace quillmark {

// The first value of the attribute that an ldap URL (in UTF-8) names, asked for in its binary form. Without a
// host, as in "ldap:///CN=...", the system's LDAP configuration names the server. The request is anonymous
// and follows no referrals. Empty when there is no such value, or when it can't be fetched within the
// limits. For the project's own sources.
QUILLMARK_PLATFORM_EXPORT std::string fetchLdapValue(const std::string& url, const HttpLimits& limits);

}  // namespace quillmark
