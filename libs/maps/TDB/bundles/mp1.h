#pragma once

#include "XML/members.h"

// "Info.xml", the description of a bundle in version 1.
namespace mp1 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/MapProduct/v1");
inline constexpr xml::Schema_t gcSchema{.library = L"tdb", .file = L"MapProductv1.xsd"};

struct DataFormat_t : xml::string_t {
    using xml::string_t::string_t;
};

// `Directory` is relative to the bundle, and the other paths are relative to it.
struct Product_t : xml::Element_t {
    xml::string_t Name;
    xml::positiveInteger_t ID;
    xml::string_t BaseMap;
    xml::string_t TDB;
    xml::string_t Directory;
    xml::Optional_t<xml::string_t> Notice;
    xml::Vector_t<xml::string_t> StartupLogo;
    xml::Vector_t<xml::string_t> AboutLogo;
    xml::Optional_t<xml::string_t> MapLogosPath;
    XML_MEMBERS(Product_t, Name, ID, BaseMap, TDB, Directory, Notice, StartupLogo, AboutLogo,
                MapLogosPath)
};

// Its paths are relative to the bundle.
struct Family_t : xml::Wildcard_t {
    xml::string_t Name;
    xml::Optional_t<xml::positiveInteger_t> InstallationID;
    xml::Optional_t<xml::positiveInteger_t> DataVersion;
    DataFormat_t DataFormat;
    xml::Optional_t<xml::positiveInteger_t> ID;
    xml::Optional_t<xml::string_t> IDX;
    xml::Optional_t<xml::string_t> MDR;
    xml::Optional_t<xml::string_t> TRF;
    xml::Optional_t<xml::string_t> TYP;
    xml::Vector_t<Product_t> SubProduct;
    XML_ROOT(Family_t, L"MapProduct", Name, InstallationID, DataVersion, DataFormat, ID, IDX, MDR,
             TRF, TYP, SubProduct)
};

inline xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<Family_t>(gXmlNamespace, schema);
}

}  // namespace mp1
