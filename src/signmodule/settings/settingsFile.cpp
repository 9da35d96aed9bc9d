#include "signmodule/settings/settingsFile.h"

#include <algorithm>
#include <concepts>
#include <filesystem>
#include <iterator>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/paths.h"
#include "platform/xmlDocument.h"
#include "signmodule/records/textConversion.h"
#include "signmodule/settings/scrambledText.h"
#include "signmodule/settings/settingsNumbers.h"

// The attributes of a setting are listed once, in describe(): a Reader and a Writer go through that list.
// Reading takes what it knows and keeps the defaults of what is missing.

namespace PdfDigSigSub {

namespace {

using quillmark::XmlDocument;
using quillmark::XmlNode;

constexpr int currentVersion = 2;
constexpr const char* defaultDirectoryServers[] = {"ldap://directory1.example/",
                                                   "ldap://directory2.example/"};

// A word or nothing in place of a number would count as 0, which signs, protects and checks nothing; a
// readable password as another one. A misspelt name would leave out what it stands for.
struct WrongValue {
    std::string reason;
};

class Writer {
public:
    explicit Writer(XmlNode node) : node_(node) {}

    void text(const char* name, const WynWString& value) { node_.setAttribute(name, viewOf(value)); }
    void decimal(const char* name, std::int32_t value) { node_.setAttribute(name, decimalText(value)); }
    void hex(const char* name, std::uint32_t value) { node_.setAttribute(name, hexNumberText(value)); }
    void real(const char* name, float value) { node_.setAttribute(name, floatText(value)); }
    void secret(const char* name, const WynWString& value) {
        node_.setAttribute(name, scramble(viewOf(value)));
    }
    void secret(const char* name, const WynWString& value, void (WynOutputInfo::*)(const WynWString&),
                const WynOutputInfo&) {
        secret(name, value);
    }

private:
    XmlNode node_;
};

class Reader {
public:
    explicit Reader(XmlNode node) : node_(node) {}

    void text(const char* name, WynWString& value) {
        if (const auto found = find(name)) {
            value = found->c_str();
        }
    }
    template <typename Number>
    void decimal(const char* name, Number& value) {
        if (const auto found = find(name)) {
            refuseWord(name, *found);
            value = static_cast<Number>(readNumber(*found));
        }
    }
    template <typename Number>
    void hex(const char* name, Number& value) {
        decimal(name, value);  // either form is read
    }
    void real(const char* name, float& value) {
        if (const auto found = find(name)) {
            refuseWord(name, *found);
            value = readFloat(*found);
        }
    }
    void secret(const char* name, WynWString& value) {
        if (const auto found = find(name)) {
            const auto password = unscramble(*found);
            if (!password) {
                throw WrongValue{std::string(name) +
                                 " isn't in the form in which WynSetting stores passwords."};
            }
            value = password->c_str();
        }
    }
    void secret(const char* name, const WynWString&, void (WynOutputInfo::*set)(const WynWString&),
                WynOutputInfo& info) {
        WynWString value;
        secret(name, value);
        (info.*set)(value);
    }

    // Attributes that nobody has asked for, and that aren't a setting's name.
    void refuseOthers() const {
        for (const quillmark::XmlAttribute& attribute : node_.attributes()) {
            if (attribute.namespaceUri.empty() && std::ranges::find(known_, attribute.name) == known_.end()) {
                throw WrongValue{node_.name() + " has no attribute " + attribute.name + "."};
            }
        }
    }

private:
    static void refuseWord(const char* name, const std::u16string& value) {
        if (lacksNumber(value)) {
            throw WrongValue{std::string(name) + "=\"" + narrowOf(value.c_str()) + "\" has to be a number."};
        }
    }

    std::optional<std::u16string> find(const char* name) {
        known_.emplace_back(name);
        return node_.attribute(name);
    }

    XmlNode node_;
    std::vector<std::string_view> known_ = {"name"};
};

template <typename Visitor, typename Info>
void describe(Visitor&& visitor, Info& info) requires std::same_as<std::remove_const_t<Info>, WynSignInfo> {
    visitor.decimal("sign-type", info.signType);
    visitor.decimal("mdp-type", info.mdpPermissionType);
    visitor.text("sig-name", info.sigField.name);
    visitor.decimal("sig-page", info.sigField.page);
    visitor.real("sig-ax", info.sigField.ax);
    visitor.real("sig-ay", info.sigField.ay);
    visitor.real("sig-bx", info.sigField.bx);
    visitor.real("sig-by", info.sigField.by);
    visitor.decimal("ap-type", info.appearanceType);
    visitor.hex("add-flag", info.addCert);
    visitor.text("reason", info.reason);
    visitor.text("location", info.location);
    visitor.text("contact", info.contactInfo);
    visitor.decimal("ts-type", info.timestampType);
    visitor.text("ts-url", info.timestampUrl);
    visitor.text("ts-userid", info.timestampUserId);
    visitor.secret("ts-passwd", info.timestampPasswd);
}

template <typename Visitor, typename Info>
void describe(Visitor&& visitor, Info& info) requires std::same_as<std::remove_const_t<Info>, WynCertInfo> {
    visitor.text("finger-print", info.certDefine.fingerPrint);
    visitor.text("p12-file", info.certDefine.filePath);
    visitor.decimal("graphic-type", info.graphicType);
    visitor.text("file-path", info.filePath);
    visitor.hex("text-flag", info.textFlag);
}

template <typename Visitor, typename Info>
void describe(Visitor&& visitor, Info& info) requires std::same_as<std::remove_const_t<Info>, WynOutputInfo> {
    visitor.hex("output-flag", info.linearizeFlags);
    visitor.decimal("encrypt-type", info.encryptionType);
    visitor.decimal("encrypt-len", info.encryptionLength);
    visitor.decimal("encrypt-rev", info.revision);
    visitor.hex("perm-flag", info.userAccessFlag);
    visitor.secret("user-passwd", info.getUserPasswd(), &WynOutputInfo::setUserPasswd, info);
    visitor.secret("owner-passwd", info.getOwnerPasswd(), &WynOutputInfo::setOwnerPasswd, info);
}

template <typename Visitor, typename Info>
void describe(Visitor&& visitor,
              Info& info) requires std::same_as<std::remove_const_t<Info>, WynEncryptionCert> {
    visitor.text("finger-print", info.certDefine.fingerPrint);
    visitor.text("cert-file", info.certDefine.filePath);
    visitor.decimal("perm-use", info.uapUse);
    visitor.hex("perm-flag", info.userAccessPermissions);
}

template <typename Visitor, typename Info>
void describe(Visitor&& visitor,
              Info& info) requires std::same_as<std::remove_const_t<Info>, ModuleSettings> {
    visitor.hex("sign-flag", info.signFlag);
    visitor.hex("vrfy-flag", info.vrfyFlag);
}

// --- reading

XmlNode firstBelow(XmlNode root, const char* name) {
    const auto found = root.descendants(name);
    return found.empty() ? XmlNode() : found.front();
}

// Older versions may have had other attributes.
template <typename Info>
void readAttributes(XmlNode node, int version, Info& info) {
    Reader reader(node);
    describe(reader, info);
    if (version >= currentVersion) {
        reader.refuseOthers();
    }
}

void refuseOtherElements(XmlNode above) {
    const std::pair<std::string, std::string> known[] = {
        {"wyn-config", "sign-settings"},    {"sign-settings", "sign-setting"},
        {"wyn-config", "cert-settings"},    {"cert-settings", "cert-setting"},
        {"wyn-config", "output-settings"},  {"output-settings", "output-setting"},
        {"output-setting", "encrypt-cert"}, {"wyn-config", "vrfy-setting"},
        {"vrfy-setting", "dir-server"},
    };
    for (const XmlNode node : above.children()) {
        if (node.kind() != XmlNode::Kind::element) {
            continue;
        }
        if (std::ranges::find(known, std::pair(above.name(), node.name())) == std::end(known)) {
            throw WrongValue{above.name() + " has no element " + node.name() + "."};
        }
        if (above.name() == "wyn-config" && above.descendants(node.name()).size() > 1) {
            throw WrongValue{"There is more than one " + node.name() + "."};
        }
        refuseOtherElements(node);
    }
}

void finish(XmlNode, int version, WynSignInfo& info) {
    if (version == 0 || version == 1) {
        info.timestampType = info.timestampType == 2 ? 10 : info.timestampType == 3 ? 11 : info.timestampType;
    }
}

void finish(XmlNode, int, WynCertInfo&) {}

void finish(XmlNode node, int version, WynOutputInfo& info) {
    // Whatever else stands among the recipients counts as an empty one.
    const auto recipients = node.children();
    info.allocCerts(static_cast<int>(recipients.size()));
    for (std::size_t index = 0; index < recipients.size(); ++index) {
        if (recipients[index].name() == "encrypt-cert") {
            readAttributes(recipients[index], version, info.certs[index]);
            info.certs[index].uapUse = info.certs[index].uapUse != 0;
        }
    }
}

template <typename Value>
void readKind(XmlNode root, const std::string& kind, int version, NamedSettings<Value>& settings) {
    const XmlNode group = firstBelow(root, (kind + "-settings").c_str());
    if (!group) {
        return;
    }
    settings.selectName = group.attribute("selected").value_or(settings.selectName);
    for (const XmlNode node : group.children()) {
        const auto name = node.attribute("name");
        if (node.name() == kind + "-setting" && name && !name->empty()) {
            Value value;
            value.name = name->c_str();
            readAttributes(node, version, value);
            finish(node, version, value);
            settings.values[*name] = value;
        }
    }
}

void readVerification(XmlNode root, int version, ModuleSettings& settings) {
    const XmlNode group = firstBelow(root, "vrfy-setting");
    if (!group) {
        return;
    }
    readAttributes(group, version, settings);
    for (const XmlNode node : group.children()) {
        const auto server = node.attribute("srv-name");
        if (node.name() == "dir-server" && server) {
            settings.dirServers.push_back(narrowOf(server->c_str()));
        }
    }
}

void readAll(XmlNode root, ModuleSettings& settings) {
    int version = 1;
    Reader(root).decimal("version", version);
    if (version >= currentVersion) {
        refuseOtherElements(root);
    }
    readKind(root, "sign", version, settings.sign);
    readKind(root, "cert", version, settings.cert);
    readKind(root, "output", version, settings.output);
    const auto defaults = std::exchange(settings.dirServers, {});
    readVerification(root, version, settings);
    if (settings.dirServers.empty() && (version == 0 || version == 1)) {
        settings.dirServers = defaults;
    }
}

// --- writing

const WynSignInfo& storedForm(const WynSignInfo& info) {
    return info;
}

const WynCertInfo& storedForm(const WynCertInfo& info) {
    return info;
}

// Passwords that the kind of security doesn't use aren't kept. Recipients are: to enter them again is work.
WynOutputInfo storedForm(WynOutputInfo info) {
    if (info.encryptionType != 1) {
        info.userAccessFlag = WYN_PERMIT_NOTHING;
        info.setUserPasswd({});
        info.setOwnerPasswd({});
    }
    return info;
}

void writeRecipients(XmlNode, const auto&) {}

void writeRecipients(XmlNode node, const WynOutputInfo& info) {
    for (int index = 0; index < info.certsNum; ++index) {
        WynEncryptionCert recipient = info.certs[index];
        recipient.uapUse = recipient.uapUse != 0;
        describe(Writer(node.appendElement("encrypt-cert")), recipient);
    }
}

template <typename Value>
void writeKind(XmlNode root, const std::string& kind, const NamedSettings<Value>& settings) {
    XmlNode group = root.appendElement(kind + "-settings");
    group.setAttribute("selected", settings.selectName);
    for (const auto& [name, value] : settings.values) {
        XmlNode node = group.appendElement(kind + "-setting");
        node.setAttribute("name", name);
        const auto& stored = storedForm(value);
        describe(Writer(node), stored);
        writeRecipients(node, stored);
    }
}

}  // namespace

SettingsPaths findSettingsPaths() {
    const std::string folder = quillmark::userConfigFolder();
    if (folder.empty()) {
        return {};  // the current folder may be anybody's, and settings can turn off every check
    }
    const std::string own = folder + "/QuillMark/WynModule/1.0/";
    if (quillmark::isFolder(std::filesystem::path(folder).parent_path())) {  // reading makes nobody's home
        quillmark::createFolders(own + "cache", 0700);
    }
    return {own + "WynSettings.xml", own + "cache"};
}

SettingsFile readSettings(const std::string& path, ModuleSettings& settings, std::string& reason) {
    settings.dirServers.assign(std::begin(defaultDirectoryServers), std::end(defaultDirectoryServers));
    std::error_code error;
    if (std::filesystem::status(path, error).type() == std::filesystem::file_type::not_found) {
        return SettingsFile::missing;
    }
    quillmark::XmlError fault;
    const auto document = XmlDocument::fromFile(path, {.dropBlankTexts = true}, &fault);
    if (!document || document->root().name() != "wyn-config") {
        reason = document         ? "The file holds no settings."
                 : fault.line > 0 ? "The file is damaged in line " + std::to_string(fault.line) + "."
                                  : "The file cannot be read.";
        return SettingsFile::unusable;
    }
    ModuleSettings found = settings;
    try {
        readAll(document->root(), found);
    } catch (const WrongValue& value) {
        reason = value.reason;
        return SettingsFile::unusable;
    }
    settings = std::move(found);
    return SettingsFile::read;
}

bool writeSettings(const std::string& path, const ModuleSettings& settings) {
    const XmlDocument document("wyn-config");
    XmlNode root = document.root();
    Writer(root).decimal("version", currentVersion);
    writeKind(root, "sign", settings.sign);
    writeKind(root, "cert", settings.cert);
    writeKind(root, "output", settings.output);
    XmlNode verification = root.appendElement("vrfy-setting");
    describe(Writer(verification), settings);
    for (const std::string& server : settings.dirServers) {
        Writer(verification.appendElement("dir-server")).text("srv-name", wideOf(server));
    }
    // It may hold passwords. One that its owner has opened to others stays so.
    std::error_code error;
    const bool isNew = !std::filesystem::exists(path, error);
    return document.save(path, isNew ? std::optional<mode_t>(0600) : std::nullopt);
}

}  // namespace PdfDigSigSub
