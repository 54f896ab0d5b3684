#pragma once

#include <boost/preprocessor/seq/enum.hpp>
#include <boost/preprocessor/seq/transform.hpp>
#include <boost/preprocessor/variadic/to_seq.hpp>
#include <boost/preprocessor/wstringize.hpp>
#include <string>
#include <type_traits>

#include "XML/binding.h"
#include "XML/foreign.h"
#include "plat/maker.h"

// A binding is a table of members. Each is called as its element or attribute is, and its type
// tells how often it occurs:
//
//     Version_t Version;                              exactly once
//     xml::Optional_t<xml::string_t> Notes;           at most once
//     xml::Vector_t<Update_t> Update;                 any number
//     xml::Attribute_t<xml::unsignedShort_t> Id;      an attribute; also within xml::Optional_t
//     xml::Wildcards_t Elements;                      the element's children, whatever they are
//     xml::KeptWildcards_t Elements;                  the same; writes unknown ones back too
//     xml::Text_t Text;                               its text, where that stands between children
//
// XML_MEMBERS names them in the schema's order; XML_ROOT does for an element that may be a
// document's root or an extension. They make two constructors, one from the members' values and one
// from an element of a document, and the function that writes it back. The README has a whole
// example.
//
// A member that must be there and is not makes reading throw xml::Exception_t.

// In a class that derives from xml::Element_t.
#define XML_MEMBERS(Class, ...)                                                      \
    Class(XML_EACH(XML_PARAMETER, __VA_ARGS__)) : XML_EACH(XML_COPY, __VA_ARGS__) {} \
    Class(const xercesc::DOMNode* node_, xml::IStream_t& input_)                     \
        : XML_EACH(XML_READ, __VA_ARGS__) {}                                         \
    XML_WRITES_MEMBERS(__VA_ARGS__)

// In a class that derives from xml::Wildcard_t, where `gXmlNamespace` is the schema's namespace.
// After the members, the constructor takes a schema location and a prefix.
#define XML_ROOT(Class, localName, ...)                                                     \
    static constexpr const wchar_t* gcLocalName = localName;                                \
    Class(XML_EACH(XML_PARAMETER, __VA_ARGS__),                                             \
          const xml::OptXercesString_t& schemaLocation_ = {},                               \
          const xml::OptXercesString_t& prefix_ = {})                                       \
        : xml::Wildcard_t(xml::OptXercesString_t(gXmlNamespace), schemaLocation_, prefix_), \
          XML_EACH(XML_COPY, __VA_ARGS__) {}                                                \
    Class(const xercesc::DOMNode* node_, xml::IStream_t& input_)                            \
        : xml::Wildcard_t(node_), XML_EACH(XML_READ, __VA_ARGS__) {}                        \
    xml::XercesString_t LocalName() const override {                                        \
        return xml::WideToXerces(gcLocalName);                                              \
    }                                                                                       \
    XML_WRITES_MEMBERS(__VA_ARGS__)

#define XML_WRITES_MEMBERS(...)                                         \
    void AttachChildNodes(xml::DomElement_t& element_) const override { \
        XML_EACH(XML_WRITE, __VA_ARGS__);                               \
    }
#define XML_EACH(step, ...) \
    BOOST_PP_SEQ_ENUM(BOOST_PP_SEQ_TRANSFORM(step, , BOOST_PP_VARIADIC_TO_SEQ(__VA_ARGS__)))
#define XML_PARAMETER(_1, _2, member) const decltype(member)& member
#define XML_COPY(_1, _2, member) member(member)
#define XML_READ(_1, _2, member)                                          \
    member(xml::ReadMember(std::type_identity<decltype(member)>(), node_, \
                           BOOST_PP_WSTRINGIZE(member), input_))
#define XML_WRITE(_1, _2, member) xml::WriteMember(member, element_, BOOST_PP_WSTRINGIZE(member))

namespace xml {

// An address on the maker's schema host: the name of a namespace, or the place of a schema.
class MakerUri_t {
public:
    consteval explicit MakerUri_t(const char* path) {
        std::size_t length = 0;
        for (const char* part : {"http://", plat::maker::gcSchemaHost, path}) {
            for (; *part != '\0'; ++part) {
                mText[length++] = *part;
            }
        }
    }
    operator XercesString_t() const { return mText; }

private:
    XMLCh mText[200]{};
};

// What the function `Namespaces` of a binding gives: the factories of its roots.
template <typename... Roots>
Namespaces_t NamespaceWith(const XercesString_t& nameSpace, const Schema_t& schema) {
    return {{nameSpace,
             {schema, {{WideToXerces(Roots::gcLocalName), new WildcardFactory_t<Roots>()}...}}}};
}

template <typename Type>
class Attribute_t : public Type {
public:
    using Type::Type;
    Attribute_t(const Type& value) : Type(value) {}
    void AttachNodeTree(DomElement_t& element, const std::wstring& name) const override {
        this->MakeAttributeNode(element, name);
    }
};

// The rest is used by XML_MEMBERS: it finds, reads and writes a member according to its type.

template <typename Type>
const xercesc::DOMNode* FindMember(std::type_identity<Type>, const xercesc::DOMNode* element,
                                   const wchar_t* name) {
    return FindElementByName(element, name);
}
template <typename Type>
const xercesc::DOMNode* FindMember(std::type_identity<Attribute_t<Type>>,
                                   const xercesc::DOMNode* element, const wchar_t* name) {
    return FindAttributeByName(element, name);
}

// Throws xml::Exception_t when the member is missing.
const xercesc::DOMNode* Required(const xercesc::DOMNode* member, const xercesc::DOMNode* element,
                                 const wchar_t* name);

template <typename Type>
Type ReadMember(std::type_identity<Type> type, const xercesc::DOMNode* element, const wchar_t* name,
                IStream_t& input) {
    return Type(Required(FindMember(type, element, name), element, name), input);
}
template <typename Type>
Optional_t<Type> ReadMember(std::type_identity<Optional_t<Type>>, const xercesc::DOMNode* element,
                            const wchar_t* name, IStream_t& input) {
    return {FindMember(std::type_identity<Type>(), element, name), input};
}
template <typename Type>
Vector_t<Type> ReadMember(std::type_identity<Vector_t<Type>>, const xercesc::DOMNode* element,
                          const wchar_t* name, IStream_t& input) {
    return {FindElementsByName(element, name), input};
}
inline Wildcards_t ReadMember(std::type_identity<Wildcards_t>, const xercesc::DOMNode* element,
                              const wchar_t* /*name*/, IStream_t& input) {
    return {element, input};
}
inline KeptWildcards_t ReadMember(std::type_identity<KeptWildcards_t>,
                                  const xercesc::DOMNode* element, const wchar_t* /*name*/,
                                  IStream_t& input) {
    return {element, input};
}
inline Text_t ReadMember(std::type_identity<Text_t>, const xercesc::DOMNode* element,
                         const wchar_t* /*name*/, IStream_t& /*input*/) {
    return Text_t(element);
}

template <typename Type>
void WriteMember(const Type& member, DomElement_t& element, const wchar_t* name) {
    member.AttachNodeTree(element, name);
}
template <typename Type>
void WriteMember(const Optional_t<Type>& member, DomElement_t& element, const wchar_t* name) {
    if (member.IsKnown()) {
        member.GetValue().AttachNodeTree(element, name);
    }
}
template <typename Type>
void WriteMember(const Vector_t<Type>& member, DomElement_t& element, const wchar_t* name) {
    for (const Type& item : member) {
        item.AttachNodeTree(element, name);
    }
}
inline void WriteMember(const Wildcards_t& member, DomElement_t& element, const wchar_t* /*name*/) {
    member.MakeWildcardNodes(element);
}
inline void WriteMember(const KeptWildcards_t& member, DomElement_t& element,
                        const wchar_t* /*name*/) {
    member.MakeWildcardNodes(element);
}
inline void WriteMember(const Text_t& member, DomElement_t& element, const wchar_t* /*name*/) {
    member.MakeTextNodes(element);
}

}  // namespace xml
