#include "platform/ldapValue.h"

#include <fcntl.h>
#include <ldap.h>
#include <poll.h>
#include <strings.h>

#include <algorithm>
#include <stdexcept>

#include "platform/lateFunction.h"
#include "platform/owner.h"
#include "platform/tcpConnection.h"
#include "platform/withoutPipeSignal.h"

// The socket is made non-blocking, and the waiting is done here: libldap checks time limits only between
// whole messages, so a server that stops in the middle of a message could block the program for ever.

namespace quillmark {

namespace {

QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ber_free);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ber_sockbuf_ctrl);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_connect);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_first_attribute);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_free_urldesc);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_get_option);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_get_values_len);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_initialize);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_memfree);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_msgfree);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_msgtype);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_result);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_search_ext);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_set_option);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_unbind_ext_s);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_url_parse);
QUILLMARK_LATE_FUNCTION(QUILLMARK_LDAP, ldap_value_free_len);

using Clock = std::chrono::steady_clock;
using std::chrono::milliseconds;

void disconnect(LDAP* connection) {
    ldap_unbind_ext_s(connection, nullptr, nullptr);
}

void releaseMessage(LDAPMessage* message) {
    ldap_msgfree(message);
}

using Connection = Owner<LDAP, disconnect>;
using Message = Owner<LDAPMessage, releaseMessage>;
using Url = Owner<LDAPURLDesc, ldap_free_urldesc>;

timeval timevalOf(milliseconds time) {
    return {time.count() / 1000, time.count() % 1000 * 1000};
}

// Returns null when no connection can be made. `socket` gets the descriptor of the connection.
Connection connectTo(const LDAPURLDesc& url, const HttpLimits& limits, int& socket) {
    std::string server;
    milliseconds connect = limits.connect;
    if (url.lud_host && *url.lud_host) {
        const std::string host = url.lud_host;
        const auto addresses = resolveHost(host, static_cast<std::uint16_t>(url.lud_port), limits.connect);
        if (addresses.empty()) {
            return nullptr;
        }
        connect /= static_cast<long>(addresses.size());  // libldap uses this time for each address
        server = "ldap://" + (host.find(':') == host.npos ? host : "[" + host + "]") + ":" +
                 std::to_string(url.lud_port);
    }
    LDAP* made = nullptr;
    if (ldap_initialize(&made, server.empty() ? nullptr : server.c_str()) != LDAP_SUCCESS) {
        return nullptr;
    }
    Connection connection(made);
    const int version = LDAP_VERSION3;
    const timeval wait = timevalOf(connect);
    ldap_set_option(made, LDAP_OPT_PROTOCOL_VERSION, &version);
    ldap_set_option(made, LDAP_OPT_REFERRALS, LDAP_OPT_OFF);
    ldap_set_option(made, LDAP_OPT_NETWORK_TIMEOUT, limits.connect.count() > 0 ? &wait : nullptr);
    Sockbuf* buffer = nullptr;
    ber_len_t largest = static_cast<ber_len_t>(limits.bodyBytes);
    if (ldap_connect(made) != LDAP_SUCCESS ||
        ldap_get_option(made, LDAP_OPT_DESC, &socket) != LDAP_OPT_SUCCESS || socket < 0 ||
        ldap_get_option(made, LDAP_OPT_SOCKBUF, &buffer) != LDAP_OPT_SUCCESS ||
        ber_sockbuf_ctrl(buffer, LBER_SB_OPT_SET_MAX_INCOMING, &largest) != 1 ||
        fcntl(socket, F_SETFL, fcntl(socket, F_GETFL) | O_NONBLOCK) != 0) {
        return nullptr;
    }
    return connection;
}

// Returns the next message of the answer, or null when the connection fails or a time limit is reached.
Message receive(LDAP* connection, int search, int socket, milliseconds idle, Clock::time_point end) {
    while (Clock::now() < end) {  // the limit also holds when messages never stop coming
        timeval now{};
        LDAPMessage* message = nullptr;
        const int type = ldap_result(connection, search, LDAP_MSG_ONE, &now, &message);
        if (type != 0) {
            return Message(type > 0 ? message : nullptr);
        }
        const auto left = std::min(idle, std::chrono::ceil<milliseconds>(end - Clock::now()));
        pollfd polled{socket, POLLIN, 0};
        if (left.count() <= 0 || poll(&polled, 1, static_cast<int>(left.count())) <= 0) {
            break;
        }
    }
    return nullptr;
}

std::string firstValue(LDAP* connection, LDAPMessage* entry) {
    BerElement* position = nullptr;
    const Owner<char, ldap_memfree> attribute(ldap_first_attribute(connection, entry, &position));
    const Owner<BerElement, [](BerElement* element) { ber_free(element, 0); }> positionOwner(position);
    const Owner<berval*, ldap_value_free_len> values(
        attribute ? ldap_get_values_len(connection, entry, attribute.get()) : nullptr);
    const berval* first = values ? *values.get() : nullptr;
    return first ? std::string(first->bv_val, first->bv_len) : std::string();
}

}  // namespace

std::string fetchLdapValue(const std::string& url, const HttpLimits& limits) try {
    const Clock::time_point end =
        limits.whole.count() > 0 ? Clock::now() + limits.whole : Clock::now() + std::chrono::hours(24);
    const milliseconds idle = limits.idle.count() > 0 ? limits.idle : std::chrono::hours(24);
    // libldap wants the slashes in front of the host even when there is no host.
    constexpr std::string_view scheme = "ldap:";
    const std::string path = url.substr(std::min(url.size(), scheme.size()));
    const std::string address = "ldap:" + std::string(path.starts_with("//") ? "" : "//") + path;
    LDAPURLDesc* parsed = nullptr;
    if (strncasecmp(url.c_str(), scheme.data(), scheme.size()) != 0 ||
        ldap_url_parse(address.c_str(), &parsed) != LDAP_URL_SUCCESS) {
        return {};
    }
    const Url parts(parsed);
    if (!parts->lud_attrs || !parts->lud_attrs[0]) {
        return {};
    }
    std::string attribute = parts->lud_attrs[0];
    attribute += attribute.ends_with(";binary") ? "" : ";binary";
    char* attributes[] = {attribute.data(), nullptr};

    const WithoutPipeSignal guard;
    int socket = -1, search = 0;
    const Connection connection = connectTo(*parts, limits, socket);
    const int scope = parts->lud_scope == LDAP_SCOPE_DEFAULT ? LDAP_SCOPE_BASE : parts->lud_scope;
    if (!connection || ldap_search_ext(connection.get(), parts->lud_dn, scope, parts->lud_filter, attributes,
                                       0, nullptr, nullptr, nullptr, 0, &search) != LDAP_SUCCESS) {
        return {};
    }
    while (const Message message = receive(connection.get(), search, socket, idle, end)) {
        const int type = ldap_msgtype(message.get());
        if (type == LDAP_RES_SEARCH_ENTRY) {
            return firstValue(connection.get(), message.get());
        }
        if (type != LDAP_RES_SEARCH_REFERENCE) {
            break;
        }
    }
    return {};
} catch (const std::runtime_error&) {  // libldap is missing
    return {};
}

}  // namespace quillmark
