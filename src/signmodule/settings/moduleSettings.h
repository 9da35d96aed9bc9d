#pragma once

// The settings in memory. For the library's own sources.

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "signmodule/records/names.h"
#include "signmodule/records/settingValues.h"
#include "signmodule/records/topics.h"

namespace PdfDigSigSub {

// The settings of one kind by their names, which are never empty. `selectName` is the name of the setting to
// use when the caller names none. There may be no setting with this name.
template <typename Value>
class NamedSettings {
public:
    std::map<std::u16string, Value> values;
    std::u16string selectName;

    WynErrCode getNames(WynNamesSet& names) const {
        names.allocate(static_cast<int>(values.size()));
        int index = 0;
        for (const auto& [name, value] : values) {
            names[index++] = name.c_str();
        }
        return WYN_SUCCESS;
    }
    WynErrCode select(const char16_t* name) {
        if (!name || !values.contains(name)) {
            return WYN_ERROR_NO_SUCH_SETTING;
        }
        selectName = name;
        return WYN_SUCCESS;
    }
    WynErrCode get(const WynWString& name, Value& value) const {
        const auto found = name.empty() ? values.end() : values.find(name.c_str());
        if (found == values.end()) {
            return WYN_ERROR_NO_SUCH_SETTING;
        }
        value = found->second;
        return WYN_SUCCESS;
    }
    WynErrCode set(const WynWString& name, const Value& value) {
        if (name.empty()) {
            return WYN_ERROR_NO_SUCH_SETTING;
        }
        values[name.c_str()] = value;
        return WYN_SUCCESS;
    }
    WynErrCode remove(const WynWString& name) {
        if (values.size() < 2) {
            return WYN_ERROR_LAST_SETTING;
        }
        return !name.empty() && values.erase(name.c_str()) > 0 ? WYN_SUCCESS : WYN_ERROR_NO_SUCH_SETTING;
    }
    void needOne(const char16_t* defaultName) {
        if (values.empty()) {
            values[defaultName].name = defaultName;
            selectName = defaultName;
        }
    }
};

struct ModuleSettings {
    // Why an existing file couldn't be read. As long as there is a value, these settings aren't the user's,
    // and no document may be written: it could lack the protection that the file asks for. With the topic
    // CLOSED_SETTINGS, nobody knows whether there is a file, and only signing and protecting are refused.
    std::optional<std::string> obstacle;
    Topic obstacleTopic = Topic::OTHER;
    NamedSettings<WynSignInfo> sign;
    NamedSettings<WynCertInfo> cert;
    NamedSettings<WynOutputInfo> output;
    std::uint32_t signFlag = WYN_VERIFY_CRL | WYN_VERIFY_CACHE | WYN_VERIFY_TRUST;
    std::uint32_t vrfyFlag = WYN_VERIFY_CRL | WYN_VERIFY_CACHE | WYN_VERIFY_TRUST | WYN_VERIFY_DATE;
    std::vector<std::string> dirServers;  // LDAP addresses, in the encoding that narrowEncoding() names

    // An error for each setting that lacks a certificate or password, in the order of the settings file. The
    // signer's certificate counts as missing when the setting has no fingerprint, even when it names a
    // PKCS#12 file.
    std::vector<WynErrCode> findIncomplete() const;
    // Returns the errors that findIncomplete() finds, each error once, but without those that are probably
    // intended. Many people name their own certificate only when they sign. So the signer's certificate may
    // be missing in all settings except the selected one. It may also be missing when there is only one
    // setting of this kind. Here, a PKCS#12 file counts as a certificate, too.
    std::vector<WynErrCode> findForgotten() const;
};

}  // namespace PdfDigSigSub
