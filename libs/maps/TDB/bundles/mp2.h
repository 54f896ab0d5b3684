#pragma once

#include "XML/members.h"

// "Info_v2.xml", the description of a bundle in version 2. It lists files under ids, so that new
// kinds of files need no new schema.
namespace mp2 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/MapProduct/v2");
inline constexpr xml::Schema_t gcSchema{.library = L"tdb", .file = L"MapProductv2.xsd"};

struct DataFormat_t : xml::string_t {
    using xml::string_t::string_t;
};

// Its text is the path.
struct File_t : xml::string_t {
    using Attribute_t = xml::Attribute_t<xml::string_t>;

    Attribute_t id;
    xml::Optional_t<Attribute_t> unit_id;

    File_t(const std::wstring& path, const std::wstring& id,
           const xml::Optional_t<Attribute_t>& unitId = {})
        : xml::string_t(path), id(id), unit_id(unitId) {}
    File_t(const xercesc::DOMNode* node, xml::IStream_t& input)
        : xml::string_t(node, input),
          id(xml::ReadMember(std::type_identity<Attribute_t>(), node, L"id", input)),
          unit_id(xml::FindAttributeByName(node, L"unit_id"), input) {}
    XML_WRITES_MEMBERS(id, unit_id)
};

struct Files_t : xml::Element_t {
    xml::Vector_t<File_t> File;
    XML_MEMBERS(Files_t, File)
};

struct Extensions_t : xml::Element_t {
    xml::KeptWildcards_t Elements;
    XML_MEMBERS(Extensions_t, Elements)
};

// `Directory` is relative to the bundle, and the other paths are relative to it.
struct Product_t : xml::Element_t {
    xml::string_t Name;
    xml::positiveInteger_t ID;
    xml::string_t BaseMap;
    xml::string_t Directory;
    Files_t Files;
    xml::Optional_t<xml::string_t> MapLogosPath;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(Product_t, Name, ID, BaseMap, Directory, Files, MapLogosPath, Extensions)
};

// Its paths are relative to the bundle.
struct Family_t : xml::Wildcard_t {
    xml::string_t Name;
    xml::Optional_t<xml::positiveInteger_t> InstallationID;
    xml::Optional_t<xml::positiveInteger_t> DataVersion;
    DataFormat_t DataFormat;
    xml::Optional_t<xml::positiveInteger_t> ID;
    xml::Optional_t<Files_t> Files;
    xml::Vector_t<Product_t> SubProduct;
    xml::Optional_t<Extensions_t> Extensions;
    XML_ROOT(Family_t, L"MapProduct", Name, InstallationID, DataVersion, DataFormat, ID, Files,
             SubProduct, Extensions)
};

inline xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<Family_t>(gXmlNamespace, schema);
}

}  // namespace mp2
