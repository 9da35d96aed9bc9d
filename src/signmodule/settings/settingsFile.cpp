#include "signmodule/settings/settingsFile.h"

#include <algorithm>
#include <concepts>
#include <filesystem>
#include <iterator>
#include <optional>
#include <set>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/paths.h"
#include "platform/xmlDocument.h"
#include "signmodule/records/textConversion.h"
#include "signmodule/settings/scrambledText.h"
#include "signmodule/settings/settingsNumbers.h"

// The attributes of a setting are listed once, in describe(): a Reader and a Writer go through that list.
// Reading takes the known attributes and reports the unknown ones. A missing attribute keeps its default.
// Saving leaves unknown attributes and elements in the file: a later version may have written them.

namespace PdfDigSigSub {

namespace {

using quillmark::XmlDocument;
using quillmark::XmlNode;

constexpr int currentVersion = 2;
constexpr const char* defaultDirectoryServers[] = {"ldap://directory1.example/",
                                                   "ldap://directory2.example/"};

// Thrown when a fault makes the whole file unusable, such as a password that isn't scrambled.
struct WrongValue {
    std::string reason;
};

// How to read a word or an empty text where a number should stand. IS_ZERO: the user is warned, and the
// number is the result of readNumber(), which is mostly 0. IS_REFUSED: the whole file is refused, because a
// wrong number could mean that nothing is signed, protected or checked.
enum class Word { IS_ZERO, IS_REFUSED };

class Writer {
public:
    explicit Writer(XmlNode node) : node_(node) {}

    void text(const char* name, const WynWString& value) { node_.setAttribute(name, viewOf(value)); }
    void decimal(const char* name, std::int32_t value, Word = Word::IS_ZERO) {
        node_.setAttribute(name, decimalText(value));
    }
    void hex(const char* name, std::uint32_t value, Word = Word::IS_ZERO) {
        node_.setAttribute(name, hexNumberText(value));
    }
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

// The attributes and elements of a file that aren't understood, each once.
using Ignored = std::set<std::string>;

class Reader {
public:
    Reader(XmlNode node, Ignored& ignored) : node_(node), ignored_(ignored) {}

    void text(const char* name, WynWString& value) {
        if (const auto found = find(name)) {
            value = found->c_str();
        }
    }
    template <typename Number>
    void decimal(const char* name, Number& value, Word word = Word::IS_ZERO) {
        if (const auto found = find(name)) {
            tellOfWord(name, *found, word);
            value = static_cast<Number>(readNumber(*found));
        }
    }
    template <typename Number>
    void hex(const char* name, Number& value, Word word = Word::IS_ZERO) {
        decimal(name, value, word);  // readNumber() knows both forms
    }
    void real(const char* name, float& value) {
        if (const auto found = find(name)) {
            tellOfWord(name, *found, Word::IS_ZERO);
            value = readFloat(*found);
        }
    }
    void secret(const char* name, WynWString& value) {
        if (const auto found = find(name)) {
            const auto password = unscramble(*found);
            if (!password) {
                throw WrongValue{std::string(name) +
                                 " isn't in the form in which WynSetting stores passwords"};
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

    // Reports the attributes that find() wasn't called for. Call this function after all known attributes
    // have been read.
    void tellOfOthers() {
        for (const quillmark::XmlAttribute& attribute : node_.attributes()) {
            if (attribute.namespaceUri.empty() && std::ranges::find(known_, attribute.name) == known_.end()) {
                ignore(attribute.name);
            }
        }
    }

    std::optional<std::u16string> find(const char* name) {
        known_.emplace_back(name);
        return node_.attribute(name);
    }

private:
    void ignore(const std::string& what) { ignored_.insert(what + " of " + node_.name()); }

    void tellOfWord(const char* name, const std::u16string& value, Word word) {
        if (lacksNumber(value)) {
            const std::string pair = std::string(name) + "=\"" + narrowOf(value.c_str()) + "\"";
            if (word == Word::IS_REFUSED) {
                throw WrongValue{pair + " has to be a number"};
            }
            ignore(pair);
        }
    }

    XmlNode node_;
    Ignored& ignored_;
    std::vector<std::string_view> known_ = {"name"};
};

template <typename Visitor, typename Info>
void describe(Visitor&& visitor, Info& info) requires std::same_as<std::remove_const_t<Info>, WynSignInfo> {
    visitor.decimal("sign-type", info.signType, Word::IS_REFUSED);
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
    visitor.decimal("ts-type", info.timestampType, Word::IS_REFUSED);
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
    visitor.decimal("encrypt-type", info.encryptionType, Word::IS_REFUSED);
    visitor.decimal("encrypt-len", info.encryptionLength);
    visitor.decimal("encrypt-rev", info.revision);
    visitor.hex("perm-flag", info.userAccessFlag, Word::IS_REFUSED);
    visitor.secret("user-passwd", info.getUserPasswd(), &WynOutputInfo::setUserPasswd, info);
    visitor.secret("owner-passwd", info.getOwnerPasswd(), &WynOutputInfo::setOwnerPasswd, info);
}

template <typename Visitor, typename Info>
void describe(Visitor&& visitor,
              Info& info) requires std::same_as<std::remove_const_t<Info>, WynEncryptionCert> {
    visitor.text("finger-print", info.certDefine.fingerPrint);
    visitor.text("cert-file", info.certDefine.filePath);
    visitor.decimal("perm-use", info.uapUse, Word::IS_REFUSED);
    visitor.hex("perm-flag", info.userAccessPermissions, Word::IS_REFUSED);
}

template <typename Visitor, typename Info>
void describe(Visitor&& visitor,
              Info& info) requires std::same_as<std::remove_const_t<Info>, ModuleSettings> {
    visitor.hex("sign-flag", info.signFlag, Word::IS_REFUSED);
    visitor.hex("vrfy-flag", info.vrfyFlag, Word::IS_REFUSED);
}

// --- reading

XmlNode firstBelow(XmlNode root, const char* name) {
    const auto found = root.descendants(name);
    return found.empty() ? XmlNode() : found.front();
}

bool isKnown(XmlNode above, XmlNode element) {
    const std::pair<std::string_view, std::string_view> known[] = {
        {"wyn-config", "sign-settings"},    {"sign-settings", "sign-setting"},
        {"wyn-config", "cert-settings"},    {"cert-settings", "cert-setting"},
        {"wyn-config", "output-settings"},  {"output-settings", "output-setting"},
        {"output-setting", "encrypt-cert"}, {"wyn-config", "vrfy-setting"},
        {"vrfy-setting", "dir-server"},
    };
    return std::ranges::find(known, std::pair<std::string_view, std::string_view>(
                                        above.name(), element.name())) != std::end(known);
}

std::vector<XmlNode> elementsOf(XmlNode above) {
    std::vector<XmlNode> elements = above.children();
    std::erase_if(elements, [](XmlNode node) { return node.kind() != XmlNode::Kind::element; });
    return elements;
}

void tellOfOtherElements(XmlNode above, Ignored& ignored) {
    for (const XmlNode node : elementsOf(above)) {
        if (isKnown(above, node)) {
            tellOfOtherElements(node, ignored);
        } else {
            ignored.insert(node.name() + " of " + above.name());
        }
    }
}

// Refuses a second group of the same name: only the first one would be read.
void refuseSecondGroups(XmlNode root) {
    for (const XmlNode node : elementsOf(root)) {
        if (isKnown(root, node) && root.descendants(node.name()).size() > 1) {
            throw WrongValue{"There is more than one " + node.name()};
        }
    }
}

template <typename Info>
void readAttributes(XmlNode node, Info& info, Ignored& ignored) {
    Reader reader(node, ignored);
    describe(reader, info);
    reader.tellOfOthers();
}

// Reads an element that has only one known attribute, and returns the value of this attribute.
std::optional<std::u16string> readAttribute(XmlNode node, const char* name, Ignored& ignored) {
    Reader reader(node, ignored);
    auto value = reader.find(name);
    reader.tellOfOthers();
    return value;
}

void finish(XmlNode, int version, WynSignInfo& info, Ignored&) {
    if (version == 0 || version == 1) {
        if (info.timestampType == 2) {
            info.timestampType = 10;
        } else if (info.timestampType == 3) {
            info.timestampType = 11;
        }
    }
}

void finish(XmlNode, int, WynCertInfo&, Ignored&) {}

void finish(XmlNode node, int, WynOutputInfo& info, Ignored& ignored) {
    // An XML comment among the recipients counts as a recipient without a certificate.
    auto recipients = node.children();
    std::erase_if(recipients, [node](XmlNode child) {
        return child.kind() == XmlNode::Kind::element && !isKnown(node, child);
    });
    info.allocCerts(static_cast<int>(recipients.size()));
    for (std::size_t index = 0; index < recipients.size(); ++index) {
        if (recipients[index].name() == "encrypt-cert") {
            readAttributes(recipients[index], info.certs[index], ignored);
            info.certs[index].uapUse = info.certs[index].uapUse != 0;
        }
    }
}

template <typename Value>
void readKind(XmlNode root, const std::string& kind, int version, NamedSettings<Value>& settings,
              Ignored& ignored) {
    const XmlNode group = firstBelow(root, (kind + "-settings").c_str());
    if (!group) {
        return;
    }
    settings.selectName = readAttribute(group, "selected", ignored).value_or(settings.selectName);
    for (const XmlNode node : group.children()) {
        const auto name = node.attribute("name");
        if (node.name() == kind + "-setting" && name && !name->empty()) {
            Value value;
            value.name = name->c_str();
            readAttributes(node, value, ignored);
            finish(node, version, value, ignored);
            settings.values[*name] = value;
        }
    }
}

void readVerification(XmlNode root, ModuleSettings& settings, Ignored& ignored) {
    const XmlNode group = firstBelow(root, "vrfy-setting");
    if (!group) {
        return;
    }
    readAttributes(group, settings, ignored);
    for (const XmlNode node : group.children()) {
        if (node.name() != "dir-server") {
            continue;
        }
        if (const auto server = readAttribute(node, "srv-name", ignored)) {
            settings.dirServers.push_back(narrowOf(server->c_str()));
        }
    }
}

void readAll(XmlNode root, ModuleSettings& settings, Ignored& ignored) {
    int version = 1;
    Reader reader(root, ignored);
    reader.decimal("version", version);
    reader.tellOfOthers();
    if (version >= currentVersion) {
        refuseSecondGroups(root);
    }
    tellOfOtherElements(root, ignored);
    readKind(root, "sign", version, settings.sign, ignored);
    readKind(root, "cert", version, settings.cert, ignored);
    readKind(root, "output", version, settings.output, ignored);
    const auto defaults = std::exchange(settings.dirServers, {});
    readVerification(root, settings, ignored);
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

// Passwords that the kind of security doesn't use aren't stored. Recipients are always stored, because
// entering them again would be work.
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

// Whether both elements stand for the same group or the same entry in a group. Entries without a name are
// compared by the address of the server, or by the certificate.
bool isCounterpart(XmlNode one, XmlNode other) {
    const bool hasName = one.attribute("name") || other.attribute("name");
    const auto isEqual = [&](const char* attribute) {
        return one.attribute(attribute).value_or(u"") == other.attribute(attribute).value_or(u"");
    };
    return one.name() == other.name() &&
           (hasName ? isEqual("name")
                    : isEqual("srv-name") && isEqual("finger-print") && isEqual("cert-file"));
}

// Adds to `written` the attributes and elements that only `present` has. But a known element that `written`
// lacks isn't added: the user has deleted this setting.
void keepUnknown(XmlNode present, XmlNode written) {
    for (const quillmark::XmlAttribute& attribute : present.attributes()) {
        if (attribute.namespaceUri.empty() && !written.attribute(attribute.name)) {
            written.setAttribute(attribute.name, attribute.value);
        }
    }
    const std::vector<XmlNode> elements = elementsOf(written);
    for (const XmlNode node : present.children()) {
        if (node.kind() != XmlNode::Kind::element) {
            if (elements.empty() && node.kind() == XmlNode::Kind::text) {
                written.appendText(node.text());
            }
        } else if (isKnown(present, node)) {
            const auto same = std::ranges::find_if(
                elements, [node](XmlNode element) { return isCounterpart(node, element); });
            if (same != elements.end()) {
                keepUnknown(node, *same);
            }
        } else if (node.namespaceUri().empty()) {
            keepUnknown(node, written.appendElement(node.name()));
        }
    }
}

}  // namespace

SettingsPaths findSettingsPaths() {
    const std::string folder = quillmark::userConfigFolder();
    if (folder.empty()) {
        // The current folder isn't used instead. Somebody else may have put a file there, and settings can
        // turn off every check.
        return {};
    }
    const std::string own = folder + "/QuillMark/WynModule/1.0/";
    if (quillmark::isFolder(std::filesystem::path(folder).parent_path())) {  // no home folder is created
        quillmark::createFolders(own + "cache", 0700);
    }
    return {own + "WynSettings.xml", own + "cache"};
}

SettingsFile readSettings(const std::string& path, ModuleSettings& settings, std::string& reason,
                          std::string& warning) {
    settings.dirServers.assign(std::begin(defaultDirectoryServers), std::end(defaultDirectoryServers));
    std::error_code error;
    if (std::filesystem::status(path, error).type() == std::filesystem::file_type::not_found) {
        return SettingsFile::missing;
    }
    quillmark::XmlError fault;
    const auto document = XmlDocument::fromFile(path, {.dropBlankTexts = true}, &fault);
    if (!document || document->root().name() != "wyn-config") {
        reason = document         ? "The file holds no settings"
                 : fault.line > 0 ? "The file is damaged in line " + std::to_string(fault.line)
                                  : "The file cannot be read";
        return SettingsFile::unusable;
    }
    ModuleSettings found = settings;
    Ignored ignored;
    try {
        readAll(document->root(), found, ignored);
    } catch (const WrongValue& value) {
        reason = value.reason;
        return SettingsFile::unusable;
    }
    for (const std::string& name : ignored) {
        warning += (warning.empty() ? "Not understood in " + path + ", and ignored: " : ", ") + name;
    }
    warning += warning.empty() ? "" : ".";
    settings = std::move(found);
    return SettingsFile::read;
}

bool writeSettings(const std::string& path, const ModuleSettings& settings, const std::string& present) {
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
    if (const auto replaced = XmlDocument::fromBytes(present, {.dropBlankTexts = true});
        replaced && replaced->root().name() == root.name()) {
        keepUnknown(replaced->root(), root);
    }
    // The file may hold passwords, so only its owner may read a new file. An existing file keeps its
    // permissions.
    std::error_code error;
    const bool isNew = !std::filesystem::exists(path, error);
    return document.save(path, isNew ? std::optional<mode_t>(0600) : std::nullopt);
}

}  // namespace PdfDigSigSub
