#pragma once

#include <unordered_map>
#include <vector>

#include "common/base/LxRCObject.h"
#include "common/base/typeIdentity.h"
#include "common/values/LxName.h"

namespace TrelCommon {

// Knows which namespace each prefix stands for, while a document is read or written. Each open element has a
// scope, which holds the declarations on the element. When the prefix of the element's own name doesn't stand
// for the element's namespace yet, the scope binds this prefix, too. The outermost scope holds the prefixes
// that are always bound. The empty prefix stands for the default namespace. The table with the texts of all
// names isn't deleted as long as this object exists.
class NamespaceManager : public LxRCObject {
public:
    TRELCOMMON_TYPE(NamespaceManager, LxRCObject, 0x6066CC3A)

    struct Declaration {
        LxName prefix;
        LxName uri;
    };
    struct Element {
        LxName prefix;
        LxName name;
        LxName namespaceUri;
    };

    NamespaceManager();
    ~NamespaceManager() override;

    void pushContext();
    bool popContext();  // false when no element is open
    void popAll();
    int getDepth() const { return static_cast<int>(scopes_.size()) - 1; }

    void setElement(LxName namespaceUri, LxName prefix, LxName name);
    const Element& element() const { return scopes_.back().element; }

    // Does nothing when the prefix already has this meaning.
    void declarePrefix(LxName prefix, LxName uri);

    LxName getNamespace(LxName prefix) const;  // none when the prefix isn't bound
    LxName getPrefix(LxName uri) const;        // a prefix that isn't empty; none when there is no such prefix
    LxName getDefaultNamespace() const;        // from declarations only, not from the names of elements

    int countDeclarations(int depth) const;
    // Returns the declarations of the innermost scope. The default namespace comes first. The others are
    // sorted by the numbers that LxName stores for their prefixes, not by the alphabet.
    const std::vector<Declaration>& declarations() const;
    Declaration declaration(int position) const;  // empty when the position is outside of the list

private:
    struct Binding {
        LxName prefix;
        LxName uri;
        int hidden;  // index of the binding of the same prefix that this one hides, or -1
        bool isDeclared;
    };
    struct Scope {
        Element element;
        std::size_t firstBinding = 0;
    };

    int currentBinding(LxName prefix) const;
    int& currentBinding(LxName prefix);
    void dropLastBinding();
    void bind(LxName prefix, LxName uri, bool isDeclared);

    std::vector<Scope> scopes_;
    std::vector<Binding> bindings_;            // the bindings of all scopes, the innermost last
    std::unordered_map<LxName, int> current_;  // for each prefix: the index of its binding, or -1
    int currentDefault_ = -1;                  // the same for the empty prefix, which is asked for most often
    mutable std::vector<Declaration> sorted_;  // the result of declarations()
    mutable bool isSorted_ = false;
};

}  // namespace TrelCommon
