#include <sstream>
#include <utility>

#include "common/base/sharedTexts.h"
#include "common/base/throwError.h"
#include "common/dom/LxDocument.h"
#include "common/uri/uriText.h"

// How documents are loaded: each call of loadNextNode() adds one node to the innermost open node. A node is
// open while its children are being loaded. When the program takes an open node out of the tree, the loader
// still goes on to load the children of this node. So the loader keeps its own list of open nodes and doesn't
// follow the links of the tree.
namespace TrelCommon {

using icu::UnicodeString;

namespace {

constexpr int loadNextNodeSource = 0;

// Sets the flag until the end of the scope.
class Flag {
public:
    explicit Flag(bool& flag) : flag_(flag) { flag_ = true; }
    ~Flag() { flag_ = false; }
    Flag(const Flag&) = delete;
    Flag& operator=(const Flag&) = delete;

private:
    bool& flag_;
};

}  // namespace

void LxDocument::load(const UnicodeString& location, LxNode* node) {
    if (!node || node == this) {
        documentUri_ = location;
    }
    getParser()->setInput(location, LxEmptyString::EMPTY_VALUE, baseUri_);
    doLoad(node, pullMode_);
}

void LxDocument::load(std::istream& stream, LxNode* node) {
    if (!node || node == this) {
        documentUri_.remove();
    }
    abort();  // otherwise the earlier loading would go on with this stream when setInput() throws
    getParser()->setInput(stream, LxEmptyString::EMPTY_VALUE, baseUri_);
    doLoad(node, pullMode_);
}

void LxDocument::load() {
    getParser();
    doLoad(nullptr, pullMode_);
}

void LxDocument::loadXml(const UnicodeString& xml, LxNode* node) {
    if (!node || node == this) {
        documentUri_.remove();
    }
    // The byte-order mark tells the parser the order of the bytes. Without the mark, the parser could find
    // out the order only when the text begins with "<".
    const UnicodeString marked = char16_t{0xFEFF} + xml;
    std::istringstream stream(std::string(reinterpret_cast<const char*>(marked.getBuffer()),
                                          std::size_t{2} * static_cast<std::size_t>(marked.length())));
    getParser()->setInput(stream, u"UTF-16", baseUri_);
    try {
        doLoad(node, false);
    } catch (...) {
        getParser()->closeStream();
        throw;
    }
    getParser()->closeStream();
}

void LxDocument::doLoad(LxNode* node, bool pull) {
    const LxMutex guard(loaderLock_);
    LxNode* const target = node ? node : this;
    openNodes_.assign(1, LxPtr<LxNode>(target == this ? nullptr : target));
    lastLoaded_ = nullptr;
    lastLoadingNode_ = target;
    skipDepth_ = 0;
    isAdding_ = isAborted_ = false;
    target->removeAllChildNodes();
    target->setFlag(loadingFlag, true);
    isPulling_.store(pull, std::memory_order_release);
    try {
        while (!pull && loadNode()) {
        }
    } catch (...) {
        endLoading();  // the stream may not exist any longer when somebody looks at the tree
        throw;
    }
}

void LxDocument::abort() {
    const LxMutex guard(loaderLock_);
    isAborted_ = isAdding_;
    if (!isAdding_) {
        endLoading();
    }
}

void LxDocument::endLoading() {
    openNodes_.clear();
    lastLoaded_ = nullptr;
    lastLoadingNode_ = nullptr;
    isPulling_.store(false, std::memory_order_release);
}

// Closes the innermost open node: all its children are loaded.
void LxDocument::finishNode() {
    LxNode& node = openNodes_.back() ? *openNodes_.back() : *this;
    node.setFlag(loadingFlag, false);
    node.setFlag(loadedFlag, true);
    openNodes_.pop_back();
}

// Makes an element from the start tag that the parser has just read, and adds it to `parent`. Returns the
// element that will get the children. Returns null when the children are left out.
LxNode* LxDocument::loadElement(LxNode& parent) {
    const LxPtr<LxElement> element =
        createElementNS(parser_->getNamespace(), parser_->getPrefix(), parser_->getName());
    if (!element) {
        return nullptr;
    }
    element->setFlag(loadingFlag, true);
    const int count = parser_->getAttributeCount();
    for (int i = 0; i < count; ++i) {
        element->setAttributeEx(parser_->getAttributeNamespace(i), parser_->getAttributePrefix(i),
                                parser_->getAttributeName(i), parser_->getAttributeValue(i));
    }
    LxNode* const joined = parent.appendChildEx(element.get());
    return joined && joined->isA(LxElement::getStaticTypeID()) ? joined : nullptr;
}

LxNode* LxDocument::loadNextNode() {
    const LxMutex guard(loaderLock_);
    return loadNode();
}

LxNode* LxDocument::loadNode() {
    while (!openNodes_.empty()) {
        const LxXmlParser::EventType event = parser_->next();
        if (skipDepth_ != 0 && event != LxXmlParser::END_DOCUMENT) {
            if (event == LxXmlParser::END_TAG && parser_->getDepth() == skipDepth_) {
                skipDepth_ = 0;
            }
            continue;
        }
        LxNode& parent = openNodes_.back() ? *openNodes_.back() : *this;
        LxNode* loaded = nullptr;
        const Flag adding(isAdding_);
        switch (event) {
            case LxXmlParser::START_TAG:
                loaded = loadElement(parent);
                if (loaded) {
                    openNodes_.emplace_back(loaded);
                } else {
                    skipDepth_ = parser_->getDepth();
                }
                break;
            case LxXmlParser::TEXT:
                loaded = parent.appendChildText(parser_->getText());
                break;
            case LxXmlParser::END_TAG:
                finishNode();
                break;
            case LxXmlParser::END_DOCUMENT:
                finishNode();
                openNodes_.clear();
                break;
            default:
                throwLibError(2066, loadNextNodeSource, LxEmptyString::EMPTY_VALUE,
                              LxEmptyString::EMPTY_VALUE);
        }
        if (std::exchange(isAborted_, false)) {
            break;
        }
        if (loaded) {
            if (isPulling_.load(std::memory_order_relaxed)) {
                lastLoaded_ = loaded;  // held, because the program may remove the node from the tree
            }
            return lastLoadingNode_ = loaded;
        }
    }
    endLoading();
    return nullptr;
}

}  // namespace TrelCommon
