#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "GLO/auto_ptr.h"
#include "GLO/optional.h"
#include "GLO/smart_ptr.h"
#include "XML/document.h"
#include "XML/library.h"
#include "XML/part.h"
#include "XML/string.h"

namespace thr {
class CancelRequested_t;
}

// Reading XML. Most callers use xml::Document_t (XML/binding.h) on one of the inputs below.
//
// Schemas come from the program's own resources and from nowhere else: whatever address a document
// names for its schema, document type or entities, nothing is fetched.
namespace xml {

class IStream_t;
class Wildcard_t;
class WildcardPtr_t;

// The schema file of a namespace, among the program's resources.
struct Schema_t {
    const wchar_t* library;  // short name of the owning library, such as L"upd"
    const wchar_t* file;     // L"UPDUNIT3/UnitSoftwareUpdatev3.xsd"
};

// Makes the binding of one kind of element.
class WildcardFactoryBase_t : public glo::RefCounter_t {
public:
    virtual Wildcard_t* Make(const xercesc::DOMNode* element, IStream_t& input) const = 0;
};

// What the system knows about a namespace: its schema, and the elements that have a binding, by
// their local names.
struct Classes_t {
    Schema_t schema;
    std::map<XercesString_t, glo::SmartPtr_t<const WildcardFactoryBase_t>> factories;
};

// The namespaces of a document by name; the empty one is for elements without a namespace. Each
// binding has a function that gives its own (`updunit3::Namespaces`).
using Namespaces_t = std::map<XercesString_t, Classes_t>;

// For readers that need the schemas loaded in a given order, such as an imported one before those
// that import it. One entry a namespace.
using SchemaList_t = std::vector<std::pair<XercesString_t, Schema_t>>;

// An XML text with the namespaces that it may use. With any, the document must be valid by their
// schemas.
class IStream_t : public glo::NonCopyable_t {
public:
    explicit IStream_t(Namespaces_t namespaces) : mNamespaces(std::move(namespaces)) {}
    virtual ~IStream_t() = default;
    virtual xercesc::DOMLSInput& InputSource() = 0;

    // An entry that is there already stays.
    void AddNamespaces(const Namespaces_t& namespaces);

    // Reads the document; gives the binding of its root element, and its encoding as
    // xml::DomDocument_t::Encoding does. Throws xml::ParseException_t.
    WildcardPtr_t Wildcard(glo::Optional_t<unsigned int>& encoding);
    // The binding of one element, an xml::UnknownWildcard_t when there is none for it.
    WildcardPtr_t Wildcard(const xercesc::DOMNode* element);

private:
    Lib_t mHold;
    Namespaces_t mNamespaces;
};

// The file is opened when it is read; one that is missing is a parse error.
class IFileStream_t : public IStream_t {
public:
    explicit IFileStream_t(const std::wstring& path, Namespaces_t namespaces = {});
    ~IFileStream_t() override;
    xercesc::DOMLSInput& InputSource() override;

private:
    glo::AutoPtr<xercesc::DOMLSInput> mInput;
};

class IStringStream_t : public IStream_t {
public:
    // The text's encoding is that of its XML declaration, UTF-8 without one.
    explicit IStringStream_t(std::string text, Namespaces_t namespaces = {});
    ~IStringStream_t() override;
    xercesc::DOMLSInput& InputSource() override;

private:
    std::string mText;
    glo::AutoPtr<xercesc::DOMLSInput> mInput;
};

// A file of the program's resources. Throws fil::FileNotFound_t.
class IResourceStream_t : public IStringStream_t {
public:
    explicit IResourceStream_t(const Schema_t& schema);
};

class ReaderImpl_t;

// Reads a document into a tree and keeps it. Throws xml::ParseException_t for a damaged one, and
// for one that its schemas do not allow; a reader that has failed fails from then on.
class Reader_t : public glo::NonCopyable_t {
public:
    Reader_t(xercesc::DOMLSInput& input, const Namespaces_t& namespaces);
    Reader_t(xercesc::DOMLSInput& input, const SchemaList_t& schemas);
    // Hands over the parts of the document on the way, though it may prove damaged or invalid
    // later, and keeps the rest. There must be schemas: with them a document may declare no
    // entities, which could multiply its parts without end. A cancel throws glo::Terminate_t.
    Reader_t(xercesc::DOMLSInput& input, const SchemaList_t& schemas, const Part_t& root,
             const thr::CancelRequested_t& cancelled);
    ~Reader_t();

    // Reads another document, which replaces the current one.
    void Read(xercesc::DOMLSInput& input, const Namespaces_t& namespaces);

    DomElement_t Node() const;  // the root element
    DomDocument_t* Document();  // whoever wants to keep the document calls its `Release`
    glo::Optional_t<unsigned int> Encoding() const;
    // Lets go of the document without freeing it: whoever has its pointer owns it from now on.
    void Reset();

private:
    glo::AutoPtr<ReaderImpl_t> mImplementation;
};

// The namespace of a file's root element, none also when the file is no XML. Reads no further than
// to that element, and never throws.
OptXercesString_t RootNamespace(const std::wstring& path);
// Whether a file is XML as far as its root element.
bool IsXmlFile(const std::wstring& path);
bool IsXmlFile(const std::wstring& path, OptXercesString_t& rootNamespace);

}  // namespace xml
