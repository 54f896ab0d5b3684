#pragma once

#include <variant>
#include <vector>

#include "XML/binding.h"

namespace xml {

// A copy of an element that has no binding, with its attributes, text and children. It is written
// back as it was read, except for comments, processing instructions and indentation.
class ForeignElement_t : public Wildcard_t {
public:
    explicit ForeignElement_t(const xercesc::DOMNode* element);

    XercesString_t LocalName() const override { return mLocalName; }
    void AttachNodeTree(DomElement_t& parent) const override;
    void AttachChildNodes(DomElement_t& element) const override;

private:
    struct StoredAttribute_t {
        OptXercesString_t nameSpace;
        XercesString_t qualifiedName;
        XercesString_t value;
    };
    using Child_t = std::variant<XercesString_t, WildcardPtr_t>;  // a text or an element

    void CopyAttributes(const xercesc::DOMNode* element);
    void DeclarePrefixIn(const XercesString_t& value, const xercesc::DOMNode* element);

    XercesString_t mLocalName;
    std::vector<StoredAttribute_t> mAttributes;
    std::vector<Child_t> mChildren;
};

// Like Wildcards_t, but elements without a binding are kept as ForeignElement_t and written back.
// For files that we rewrite and to which other programs may have added something.
class KeptWildcards_t : public Wildcards_t {
public:
    KeptWildcards_t() = default;
    KeptWildcards_t(std::vector<WildcardPtr_t> elements) : Wildcards_t(std::move(elements)) {}
    KeptWildcards_t(const xercesc::DOMNode* parent, IStream_t& input);
};

}  // namespace xml
