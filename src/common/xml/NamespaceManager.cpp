#include "common/xml/NamespaceManager.h"

#include <algorithm>
#include <utility>

#include "common/values/LxNameTable.h"

namespace TrelCommon {

NamespaceManager::NamespaceManager() : scopes_(1) {
    LxNameTable::addRefSharedNameTable();
    bind(LxNameEnum::xml, LxNameEnum::xmlNamespace, true);
    bind(LxNameEnum::xmlns, LxNameEnum::xmlnsNamespace, true);
}

NamespaceManager::~NamespaceManager() {
    LxNameTable::releaseSharedNameTable();
}

int NamespaceManager::currentBinding(LxName prefix) const {
    if (prefix.isEmpty()) {
        return currentDefault_;
    }
    const auto found = current_.find(prefix);
    return found == current_.end() ? -1 : found->second;
}

int& NamespaceManager::currentBinding(LxName prefix) {
    return prefix.isEmpty() ? currentDefault_ : current_.try_emplace(prefix, -1).first->second;
}

void NamespaceManager::dropLastBinding() {
    currentBinding(bindings_.back().prefix) = bindings_.back().hidden;
    bindings_.pop_back();
}

void NamespaceManager::pushContext() {
    scopes_.push_back({{}, bindings_.size()});
    isSorted_ = false;
}

bool NamespaceManager::popContext() {
    if (scopes_.size() == 1) {
        return false;
    }
    while (bindings_.size() > scopes_.back().firstBinding) {
        dropLastBinding();
    }
    scopes_.pop_back();
    isSorted_ = false;
    return true;
}

void NamespaceManager::popAll() {
    while (popContext()) {
    }
    // A DOCTYPE may have declared more bindings for the whole document: they are removed, too.
    constexpr std::size_t alwaysBound = 2;
    while (bindings_.size() > alwaysBound) {
        dropLastBinding();
    }
    isSorted_ = false;
}

void NamespaceManager::bind(LxName prefix, LxName uri, bool isDeclared) {
    int& current = currentBinding(prefix);
    bindings_.push_back({prefix, uri, current, isDeclared});
    current = static_cast<int>(bindings_.size()) - 1;
    isSorted_ = false;
}

void NamespaceManager::setElement(LxName namespaceUri, LxName prefix, LxName name) {
    scopes_.back().element = {prefix, name, namespaceUri};
    if (!namespaceUri.isEmpty() && getNamespace(prefix) != namespaceUri) {
        bind(prefix, namespaceUri, false);
    }
}

void NamespaceManager::declarePrefix(LxName prefix, LxName uri) {
    if (getNamespace(prefix) == uri) {
        return;
    }
    const int current = currentBinding(prefix);
    if (current >= static_cast<int>(scopes_.back().firstBinding)) {
        bindings_[static_cast<std::size_t>(current)].uri = uri;
        isSorted_ = false;
    } else {
        bind(prefix, uri, true);
    }
}

LxName NamespaceManager::getNamespace(LxName prefix) const {
    const int current = std::as_const(*this).currentBinding(prefix);
    return current < 0 ? LxName() : bindings_[static_cast<std::size_t>(current)].uri;
}

LxName NamespaceManager::getPrefix(LxName uri) const {
    for (std::size_t i = bindings_.size(); i-- > 0;) {
        const Binding& binding = bindings_[i];
        // The binding counts only if no inner element has given the prefix another meaning.
        if (binding.uri == uri && !binding.prefix.isEmpty() && getNamespace(binding.prefix) == uri) {
            return binding.prefix;
        }
    }
    return {};
}

LxName NamespaceManager::getDefaultNamespace() const {
    for (int i = currentDefault_; i >= 0;) {
        const Binding& binding = bindings_[static_cast<std::size_t>(i)];
        if (binding.isDeclared) {
            return binding.uri;
        }
        i = binding.hidden;
    }
    return {};
}

int NamespaceManager::countDeclarations(int depth) const {
    if (depth < 0 || depth > getDepth()) {
        return 0;
    }
    const auto scope = static_cast<std::size_t>(depth);
    const auto start = bindings_.begin() + static_cast<std::ptrdiff_t>(scopes_[scope].firstBinding);
    const auto end = depth == getDepth()
                         ? bindings_.end()
                         : bindings_.begin() + static_cast<std::ptrdiff_t>(scopes_[scope + 1].firstBinding);
    return static_cast<int>(std::count_if(start, end, [](const Binding& one) { return one.isDeclared; }));
}

const std::vector<NamespaceManager::Declaration>& NamespaceManager::declarations() const {
    if (!isSorted_) {
        sorted_.clear();
        for (std::size_t i = scopes_.back().firstBinding; i < bindings_.size(); ++i) {
            if (bindings_[i].isDeclared) {
                sorted_.push_back({bindings_[i].prefix, bindings_[i].uri});
            }
        }
        std::sort(sorted_.begin(), sorted_.end(), [](const Declaration& left, const Declaration& right) {
            return left.prefix < right.prefix;
        });
        isSorted_ = true;
    }
    return sorted_;
}

NamespaceManager::Declaration NamespaceManager::declaration(int position) const {
    const auto place = static_cast<std::size_t>(position);
    return position >= 0 && place < declarations().size() ? declarations()[place] : Declaration{};
}

}  // namespace TrelCommon
