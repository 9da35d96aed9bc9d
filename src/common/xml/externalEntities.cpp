#include <algorithm>
#include <filesystem>
#include <memory>
#include <utility>

#include "common/base/LxMutex.h"
#include "common/base/LxPtr.h"
#include "common/base/throwError.h"
#include "common/uri/LxUri.h"
#include "common/uri/uriText.h"
#include "common/values/LxNameTable.h"
#include "common/xml/XmlParserImpl.h"
#include "common/xml/webAddress.h"

// Reads the files that a document names: its DTD and external entities. The feature IGNORE_EXTERNAL_DTD
// decides which files are opened, see LxXmlParser.h. A document with an http or https address never gets a
// file of this machine. The declarations of a DTD are kept until the process ends, and are used again for
// other documents that may open the same files.
namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr int pushStreamSource = 11;

struct KnownSubsets {
    LxLock lock;
    std::unordered_map<std::u16string, std::shared_ptr<const XmlEntities>> entities;

    std::shared_ptr<const XmlEntities> find(const UnicodeString& uri) {
        const LxMutex guard(lock);
        const auto found = entities.find(std::u16string(uriText::view(uri)));
        return found == entities.end() ? nullptr : found->second;
    }
};

KnownSubsets& knownSubsets() {
    static KnownSubsets& subsets = *new KnownSubsets;
    return subsets;
}

// The absolute path of the file that getStream() opens, without links and "..". Empty when it cannot be found
// out.
std::filesystem::path realPath(const LxUri& uri) {
    const std::optional<std::string> path = uriText::openablePath(uri);
    if (!path) {
        return {};
    }
    std::error_code error;
    const auto absolute = std::filesystem::absolute(*path, error);
    const auto real = std::filesystem::weakly_canonical(absolute, error);
    return error ? std::filesystem::path() : (real / "").parent_path();
}

bool isInArchive(const LxUri& uri) {
    return uri.getScheme().caseCompare(u"jar", 0) == 0 && uri.toString().indexOf(u"!/") >= 0;
}

// The address of the outermost archive for the address of a member, and otherwise the address itself.
LxUri sourceOf(const LxUri& uri) {
    UnicodeString member = uri;
    return uri.getScheme().caseCompare(u"jar", 0) == 0 ? takeOutermostArchive(member) : uri;
}

std::string utf8(const UnicodeString& text) {
    std::string bytes;
    return text.toUTF8String(bytes);
}

// Whether `uri` lies in the folder of `base` or below this folder. `base` is the address of a document, or of
// the folder itself with a "/" at the end.
bool isBelow(const LxUri& base, const LxUri& uri) {
    if (isFromWeb(base) && !isInArchive(base)) {
        return isFromWeb(uri) && quillmark::isBesideOrBelow(utf8(sourceOf(base)), utf8(sourceOf(uri)));
    }
    if (!base.isFile() || !uri.isFile()) {
        // Members of one archive, or addresses that only the application's resolver knows.
        const UnicodeString folder = base.getBaseString();
        return uri.toString().startsWith(folder) && uri.toString().indexOf(u"/..", folder.length() - 1) < 0;
    }
    const std::filesystem::path above = realPath(LxUri(uriText::folder(base)));
    const std::filesystem::path path = realPath(uri);
    return !above.empty() &&
           std::mismatch(above.begin(), above.end(), path.begin(), path.end()).first == above.end();
}

}  // namespace

// Returns the full address for `address`, which may be relative to `base`. LxUri treats a plain text as
// a path, in which "%20" doesn't stand for a blank. So a path on this machine is unescaped first, and any
// other address is given to LxUri as url(...). Returns an empty text when a document from the web names
// anything but an http or https address.
UnicodeString XmlParserImpl::resolve(const UnicodeString& base, const UnicodeString& address) const {
    const LxUri place(base);
    const bool isPath = place.isFile() && uriText::schemeColon(address) < 0;
    const LxUri uri(place, isPath ? LxUri::unescape(address) : u"url(" + address + u")");
    const bool needsWeb = isFromWeb_ || isFromWeb(base);
    return needsWeb && !isFromWeb(uri) ? UnicodeString() : uri.toString();
}

bool XmlParserImpl::mayOpen(const UnicodeString& uri) const {
    return mayOpenEverything_ || (ownFolder_ && isBelow(LxUri(*ownFolder_), LxUri(uri)));
}

// The folder out of which the redirects of a server may not lead; empty when they may lead anywhere.
UnicodeString XmlParserImpl::redirectFolder() const {
    return mayOpenEverything_ || !ownFolder_ ? UnicodeString() : sourceOf(LxUri(*ownFolder_)).toString();
}

// Opens the file of an external entity. Returns false when the file is left out without an error. Throws for
// any other file that can't or may not be opened.
bool XmlParserImpl::openFile(CharacterInput::Entity name, const XmlEntity& entity) {
    if (features_[IGNORE_EXTERNAL_DTD]) {
        return false;
    }
    const UnicodeString address = resolve(entity.base, entity.text);
    if (address.isEmpty()) {
        return false;
    }
    const bool isAllowed = mayOpen(address);
    if (!isAllowed && name.isParameter) {
        return false;  // a part of the DTD is left out without an error
    }
    LxUri uri(address);
    const UnicodeString path = uri.getLocalPath();
    bool isForbidden = false;
    std::unique_ptr<std::istream> stream = isAllowed ? openHere(uri, redirectFolder(), isForbidden) : nullptr;
    if (isForbidden && name.isParameter) {
        return false;
    }
    if (!stream) {
        throwIOError(4099, pushStreamSource, uri.toString());
    }
    input_.openFile(name, std::make_unique<ByteInput>(std::move(stream)),
                    {path.isEmpty() ? uri.toString() : path, uri.getBaseString()});
    const UnicodeString documentEncoding = encodingName_;
    const EventType event = std::exchange(event_, START_DOCUMENT);
    startReading();
    constexpr std::u16string_view declaration = u"<?xml";
    const std::u16string_view ahead = input_.ahead();
    if (ahead.starts_with(declaration) && ahead.size() > declaration.size() &&
        ahead[declaration.size()] <= u' ') {
        input_.advance(declaration.size());
        readXmlDeclaration(true);
    }
    event_ = event;
    encodingName_ = documentEncoding;
    return true;
}

void XmlParserImpl::loadExternalSubset(const UnicodeString& systemId) {
    const UnicodeString uri = resolve(getBaseUri(), systemId);
    if (uri.isEmpty()) {
        return;
    }
    if (uri.startsWith(u"http://www.w3.org/Math/DTD/mathml2/")) {
        addMathMLEntityMap();
        return;
    }
    if (!mayOpen(uri)) {
        return;
    }
    // A DTD may take declarations from other files. The key therefore also tells which files the DTD may
    // open.
    const UnicodeString key = mayOpenEverything_ ? uri : *ownFolder_ + u"\n" + uri;
    std::shared_ptr<const XmlEntities> subset = knownSubsets().find(key);
    if (!subset) {
        try {
            const LxPtr<XmlParserImpl> parser(new XmlParserImpl);
            parser->isSubset_ = true;
            parser->mayOpenEverything_ = mayOpenEverything_;
            parser->ownFolder_ = ownFolder_;
            parser->setInput(uri, {}, {});
            parser->readExternalSubset();
            subset = std::make_shared<const XmlEntities>(std::move(parser->entities_));
        } catch (const LxError&) {
            if (features_[IGNORE_EXTERNAL_DTD_ERRORS]) {
                return;
            }
            throw;
        }
        const LxMutex guard(knownSubsets().lock);
        if (knownSubsets().entities.emplace(uriText::view(key), subset).second) {
            LxNameTable::addRefSharedNameTable();
        }
    }
    for (const auto& [name, entity] : subset->general) {
        if (!findEntity(name)) {
            entities_.general.emplace(name, entity);
        }
    }
    entities_.parameter.insert(subset->parameter.begin(), subset->parameter.end());
}

void XmlParserImpl::readExternalSubset() {
    startReading();
    if (input_.ahead().starts_with(u"<?xml")) {
        input_.advance(5);
        readXmlDeclaration(true);
    }
    event_ = DOCDECL;
    for (;;) {
        text_.clear();
        const Next next = lookAhead();
        next_ = Next::unknown;
        if (next == Next::text) {
            const char16_t unit = input_.peek();
            input_.skip();
            if (unit == u'%') {
                const LxName name = readName();
                const auto found = entities_.parameter.find(name);
                if (input_.skip(u';') && found != entities_.parameter.end()) {
                    openEntity({name, true}, found->second);
                }
            }
        } else if (next == Next::declaration) {
            text_ = u"<!";
            scanDeclaration(true);
        } else if (next == Next::instruction) {
            copyUpTo(u"?>");
        } else {
            return;
        }
    }
}

}  // namespace TrelCommon
