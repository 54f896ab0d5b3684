/*
 * Maps the XML documents of the device update check to structs. A question names a part number, a
 * transfer type and the regions with their versions; an answer names the part number again and
 * holds an Update_t for each offer, with its texts, version and file. Pattern types restrict what
 * may stand in a field, and Optional_t marks what may be absent.
 */
#pragma once

#include "UPD/document_types.h"

// Questions about newer software for devices, and the update server's answers.
namespace updunit3 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/UnitSoftwareUpdate/v3");
inline constexpr xml::MakerUri_t gSchemaLocation("/xmlschemas/UnitSoftwareUpdatev3.xsd");

using upd::BuildType_t;
using upd::KiloBytes_t;
using upd::PartNumber_t;
using RegionId_t = xml::byte_t;  // regions from 128 on are negative here

struct TransferType_t : xml::Pattern_t<L"Serial|USB|Card"> {
    using Pattern_t::Pattern_t;
};

// The pattern takes line breaks too, which a dot in an XML Schema pattern would not. At least one
// character is required.
struct NonEmptyString_t : xml::Pattern_t<L"[\\s\\S]+"> {
    using Pattern_t::Pattern_t;
};

struct Version_t : xml::Element_t {
    xml::unsignedShort_t VersionMajor;
    xml::unsignedShort_t VersionMinor;
    BuildType_t BuildType;
    XML_MEMBERS(Version_t, VersionMajor, VersionMinor, BuildType)
};

struct Region_t : xml::Element_t {
    // A signed byte runs from -128 to 127, so region 200 is sent as 200 - 256 = -56.
    RegionId_t RegionId;
    Version_t Version;
    XML_MEMBERS(Region_t, RegionId, Version)
};

struct Request_t : xml::Element_t {
    PartNumber_t PartNumber;
    TransferType_t TransferType;
    xml::Vector_t<Region_t> Region;
    XML_MEMBERS(Request_t, PartNumber, TransferType, Region)
};

struct Requests_t : xml::Wildcard_t {
    xml::Vector_t<Request_t> Request;
    XML_ROOT(Requests_t, L"Requests", Request)
};

struct DownloadFile_t : xml::Element_t {
    xml::string_t Location;
    KiloBytes_t Size;
    xml::Optional_t<xml::string_t> MD5Sum;
    XML_MEMBERS(DownloadFile_t, Location, Size, MD5Sum)
};

struct Update_t : xml::Element_t {
    NonEmptyString_t Description;
    RegionId_t RequestedRegionId;
    xml::Optional_t<xml::string_t> AdditionalInfo;
    Version_t Version;
    // Has to be left out when there is no text, since the type takes no empty one.
    xml::Optional_t<NonEmptyString_t> ChangeDescription;  // with percent-escapes, as the notes
    xml::Optional_t<NonEmptyString_t> Notes;
    DownloadFile_t UpdateFile;
    XML_MEMBERS(Update_t, Description, RequestedRegionId, AdditionalInfo, Version,
                ChangeDescription, Notes, UpdateFile)
};

struct Response_t : xml::Element_t {
    PartNumber_t RequestedPartNumber;
    xml::string_t LicenseLocation;
    xml::Optional_t<xml::string_t> AdditionalInfo;
    xml::Vector_t<Update_t> Update;
    XML_MEMBERS(Response_t, RequestedPartNumber, LicenseLocation, AdditionalInfo, Update)
};

struct Responses_t : xml::Wildcard_t {
    xml::Vector_t<Response_t> Response;
    XML_ROOT(Responses_t, L"Responses", Response)
};

inline xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<Requests_t, Responses_t>(gXmlNamespace, schema);
}

}  // namespace updunit3
