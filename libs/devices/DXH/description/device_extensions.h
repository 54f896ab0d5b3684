#pragma once

#include "XML/members.h"

// What description files of devices may hold beside their own elements. The values are those of the
// device and are handed on as they are; phone number, IMEI and IMSI are private and never logged.

// Custom maps: what the device takes.
namespace mstorcm1 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/BrelkoDeviceExtensions/CustomMaps/v1");

using FileType_t = xml::string_t;

struct Extensions_t : xml::Element_t {
    xml::Wildcards_t Elements;
    XML_MEMBERS(Extensions_t, Elements)
};

struct CustomMapsExtension_t : xml::Wildcard_t {
    xml::Optional_t<xml::unsignedInt_t> MaxImageFileSize;
    xml::Optional_t<xml::unsignedInt_t> MaxImages;
    xml::Optional_t<xml::unsignedInt_t> MaxImageResolution;
    xml::Vector_t<FileType_t> AllowedFileType;
    xml::Optional_t<Extensions_t> Extensions;
    XML_ROOT(CustomMapsExtension_t, L"CustomMapsExtension", MaxImageFileSize, MaxImages,
             MaxImageResolution, AllowedFileType, Extensions)
};

inline xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<CustomMapsExtension_t>(gXmlNamespace, schema);
}

}  // namespace mstorcm1

// How much user data and how many maps the device takes.
namespace mstordl1 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/BrelkoDeviceExtensions/Limits/v1");

using mstorcm1::Extensions_t;

struct LimitExtension_t : xml::Wildcard_t {
    xml::Optional_t<xml::unsignedLong_t> MaxRoutes;
    xml::Optional_t<xml::unsignedLong_t> MaxRoutePts;
    xml::Optional_t<xml::unsignedLong_t> MaxShapingPtsBetweenVias;
    xml::Optional_t<xml::unsignedLong_t> MaxRouteName;
    xml::Optional_t<xml::unsignedLong_t> MaxSysRtePts;
    xml::Optional_t<xml::unsignedLong_t> MaxWaypoints;
    xml::Optional_t<xml::unsignedLong_t> MaxWptName;
    xml::Optional_t<xml::boolean_t> WptNameUnique;
    xml::Optional_t<xml::unsignedLong_t> MaxTracks;
    xml::Optional_t<xml::unsignedLong_t> MaxTrackPts;
    xml::Optional_t<xml::unsignedLong_t> MaxTrackName;
    xml::Optional_t<xml::unsignedLong_t> MaxMapTilesPerFile;
    xml::Optional_t<xml::unsignedLong_t> MaxImgFileMbSize;
    xml::Optional_t<xml::unsignedLong_t> MaxJnxFiles;
    xml::Optional_t<xml::unsignedLong_t> MaxJnxTiles;
    xml::Optional_t<Extensions_t> Extensions;
    XML_ROOT(LimitExtension_t, L"LimitExtension", MaxRoutes, MaxRoutePts, MaxShapingPtsBetweenVias,
             MaxRouteName, MaxSysRtePts, MaxWaypoints, MaxWptName, WptNameUnique, MaxTracks,
             MaxTrackPts, MaxTrackName, MaxMapTilesPerFile, MaxImgFileMbSize, MaxJnxFiles,
             MaxJnxTiles, Extensions)
};

inline xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<LimitExtension_t>(gXmlNamespace, schema);
}

}  // namespace mstordl1

// The device itself, as older devices tell it. Kept when the file is written.
namespace mstordx1 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/BrelkoDeviceExtensions/v1");

struct DeviceExtension_t : xml::Wildcard_t {
    xml::Optional_t<xml::unsignedInt_t> Ifix;
    XML_ROOT(DeviceExtension_t, L"DeviceExtension", Ifix)
};

inline xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<DeviceExtension_t>(gXmlNamespace, schema);
}

}  // namespace mstordx1

// The device itself.
namespace mstordx2 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/BrelkoDeviceExtensions/v2");

using mstorcm1::Extensions_t;
using NonZeroToken_t = xml::string_t;
using PhoneNumber_t = xml::string_t;
using IMEI_t = xml::string_t;
using IMSI_t = xml::string_t;

struct Location_t : xml::Element_t {
    xml::Optional_t<xml::string_t> Path;
    xml::Optional_t<xml::string_t> BaseName;
    xml::string_t FileExtension;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(Location_t, Path, BaseName, FileExtension, Extensions)
};

struct ActiveItem_t : xml::Element_t {
    NonZeroToken_t Name;
    xml::Vector_t<Location_t> Location;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(ActiveItem_t, Name, Location, Extensions)
};

struct DeviceExtension_t : xml::Wildcard_t {
    xml::Optional_t<xml::unsignedInt_t> Ifix;
    xml::Optional_t<PhoneNumber_t> PhoneNumber;
    xml::Optional_t<IMEI_t> IMEI;
    xml::Optional_t<IMSI_t> IMSI;
    xml::Vector_t<ActiveItem_t> ActiveItem;
    XML_ROOT(DeviceExtension_t, L"DeviceExtension", Ifix, PhoneNumber, IMEI, IMSI, ActiveItem)
};

inline xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<DeviceExtension_t>(gXmlNamespace, schema);
}

}  // namespace mstordx2

// A place outside the device for the files of a kind of data.
namespace dtlx1 {

inline constexpr xml::MakerUri_t gXmlNamespace(
    "/xmlschemas/BrelkoDeviceExtensions/DataTypeLocation/v1");

using mstorcm1::Extensions_t;

struct DataTypeLocationExtension_t : xml::Wildcard_t {
    xml::string_t ExternalPath;  // with percent-escapes
    xml::Optional_t<Extensions_t> Extensions;
    XML_ROOT(DataTypeLocationExtension_t, L"DataTypeLocationExtension", ExternalPath, Extensions)
};

inline xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<DataTypeLocationExtension_t>(gXmlNamespace, schema);
}

}  // namespace dtlx1
