#pragma once

#include <string>
#include <utility>
#include <vector>

#include "GLO/optional.h"
#include "GLO/smart_ptr.h"
#include "XML/document.h"
#include "XML/reader.h"
#include "XML/string.h"
#include "XML/values.h"
#include "XML/writer.h"

// Documents as objects. Each schema has a binding: a class for each kind of element, which reads
// itself from a document and writes itself into a new one. XML/members.h tells how to write one.
//
// Objects keep no part of the document that they were read from. Several threads may read them at
// once; copies of an object share its wildcard elements.
namespace xml {

// An element that may be the root of a document, or appear where a schema allows elements of other
// namespaces (xs:any).
class Wildcard_t : public glo::ThreadSafeRefCounter_t {
public:
    explicit Wildcard_t(const xercesc::DOMNode* element);
    // With a schema location, the document's root says where the namespace's schema lies.
    Wildcard_t(const OptXercesString_t& nameSpace, const OptXercesString_t& schemaLocation,
               const OptXercesString_t& prefix)
        : mNamespace(nameSpace), mSchemaLocation(schemaLocation), mPrefix(prefix) {}

    virtual XercesString_t LocalName() const = 0;
    // Writes a document with this element as its root. Throws xml::Exception_t, and then the output
    // is incomplete.
    virtual void Write(OStream_t& output) const;
    // Writes the element as the last child of the parent.
    virtual void AttachNodeTree(DomElement_t& parent) const;
    virtual void AttachChildNodes(DomElement_t& element) const = 0;

    const OptXercesString_t& Namespace() const { return mNamespace; }
    const OptXercesString_t& Prefix() const { return mPrefix; }

private:
    OptXercesString_t mNamespace;
    OptXercesString_t mSchemaLocation;
    OptXercesString_t mPrefix;
};

// Stands for an element that has no binding. It is not written back.
class UnknownWildcard_t : public Wildcard_t {
public:
    using Wildcard_t::Wildcard_t;
    XercesString_t LocalName() const override { return {}; }
    void Write(OStream_t& /*output*/) const override {}
    void AttachNodeTree(DomElement_t& /*parent*/) const override {}
    void AttachChildNodes(DomElement_t& /*element*/) const override {}
};

class WildcardPtr_t : public glo::SmartPtr_t<Wildcard_t> {
public:
    using glo::SmartPtr_t<Wildcard_t>::SmartPtr_t;

    // Casts to a concrete class. Throws std::bad_cast when the element is of another.
    template <typename Type>
    const Type& Make() const {
        return dynamic_cast<const Type&>(**this);
    }
};

template <typename Type>
class WildcardFactory_t : public WildcardFactoryBase_t {
public:
    Wildcard_t* Make(const xercesc::DOMNode* element, IStream_t& input) const override {
        return new Type(element, input);
    }
};

// Elements of any namespace, in the order of the document. Those without a binding are not written
// back; KeptWildcards_t in XML/foreign.h keeps them.
class Wildcards_t {
public:
    Wildcards_t() = default;
    Wildcards_t(std::vector<WildcardPtr_t> elements) : mElements(std::move(elements)) {}
    Wildcards_t(const xercesc::DOMNode* parent, IStream_t& input);

    const std::vector<WildcardPtr_t>& Elements() const { return mElements; }
    void Elements(std::vector<WildcardPtr_t> elements) { mElements = std::move(elements); }
    void MakeWildcardNodes(DomElement_t& parent) const;

private:
    std::vector<WildcardPtr_t> mElements;
};

// The pieces of text between the children of an element. They are written before them.
class Text_t {
public:
    Text_t() = default;
    Text_t(std::vector<XercesString_t> texts) : mTexts(std::move(texts)) {}
    explicit Text_t(const xercesc::DOMNode* parent);

    const std::vector<XercesString_t>& Texts() const { return mTexts; }
    void MakeTextNodes(DomElement_t& parent) const;

private:
    std::vector<XercesString_t> mTexts;
};

// An element that belongs to one kind of document. It takes namespace and prefix of its parent.
class Element_t {
public:
    virtual ~Element_t() = default;
    // Writes the element as the last child of the parent.
    virtual void AttachNodeTree(DomElement_t& parent, const std::wstring& name) const;
    virtual void AttachChildNodes(DomElement_t& element) const = 0;
};

struct Document_t {
    WildcardPtr_t Root;                      // empty until it is read or set
    glo::Optional_t<unsigned int> Encoding;  // that of the document last read

    void Read(IStream_t& input);  // throws xml::Exception_t
    void Write(OStream_t& output) const;
};

}  // namespace xml
