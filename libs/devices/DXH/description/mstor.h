#pragma once

#include "XML/members.h"

// The description file of a device, "Brelko/BrelkoDevice.xml", in its two versions. Both have the
// same elements, each in a namespace of its own: MSTOR1::Device_t and MSTOR2::Device_t.
template <int version>
struct Mstor_t {
    static constexpr int gVersion = version;
    static constexpr xml::MakerUri_t gXmlNamespace{version == 1 ? "/xmlschemas/BrelkoDevice/v1"
                                                                : "/xmlschemas/BrelkoDevice/v2"};

    using PartNumber_t = xml::string_t;
    using NonZeroToken_t = xml::string_t;
    using TransferDirection_t = xml::string_t;  // in any letter case

    // Elements of other schemas. Those that have no binding are dropped when the file is written.
    struct Extensions_t : xml::Element_t {
        xml::Wildcards_t Elements;
        XML_MEMBERS(Extensions_t, Elements)
    };

    struct Model_t : xml::Element_t {
        PartNumber_t PartNumber;
        xml::unsignedShort_t SoftwareVersion;
        NonZeroToken_t Description;
        xml::Optional_t<Extensions_t> Extensions;
        XML_MEMBERS(Model_t, PartNumber, SoftwareVersion, Description, Extensions)
    };

    struct Specification_t : xml::Element_t {
        xml::Optional_t<NonZeroToken_t> Identifier;
        xml::Optional_t<xml::string_t> Documentation;
        XML_MEMBERS(Specification_t, Identifier, Documentation)
    };

    struct Location_t : xml::Element_t {
        xml::Optional_t<xml::string_t> Path;
        xml::Optional_t<xml::string_t> BaseName;
        xml::string_t FileExtension;
        xml::Optional_t<Extensions_t> Extensions;
        XML_MEMBERS(Location_t, Path, BaseName, FileExtension, Extensions)
    };

    struct File_t : xml::Element_t {
        Specification_t Specification;
        Location_t Location;
        TransferDirection_t TransferDirection;
        XML_MEMBERS(File_t, Specification, Location, TransferDirection)
    };

    struct DataType_t : xml::Element_t {
        NonZeroToken_t Name;
        xml::Vector_t<File_t> File;
        xml::Optional_t<Extensions_t> Extensions;
        XML_MEMBERS(DataType_t, Name, File, Extensions)
    };

    struct Version_t : xml::Element_t {
        xml::unsignedShort_t Major;
        xml::unsignedShort_t Minor;
        XML_MEMBERS(Version_t, Major, Minor)
    };

    struct UpdateFile_t : xml::Element_t {
        PartNumber_t PartNumber;
        Version_t Version;
        xml::Optional_t<xml::string_t> Description;
        xml::Optional_t<xml::string_t> Path;
        xml::Optional_t<xml::string_t> FileName;
        XML_MEMBERS(UpdateFile_t, PartNumber, Version, Description, Path, FileName)
    };

    struct MassStorageMode_t : xml::Element_t {
        xml::Vector_t<DataType_t> DataType;
        xml::Vector_t<UpdateFile_t> UpdateFile;
        xml::Optional_t<Extensions_t> Extensions;
        XML_MEMBERS(MassStorageMode_t, DataType, UpdateFile, Extensions)
    };

    struct Protocol_t : xml::Element_t {
        xml::Attribute_t<xml::unsignedShort_t> Id;
        XML_MEMBERS(Protocol_t, Id)
    };

    struct AppProtocol_t : xml::Element_t {
        xml::Vector_t<xml::unsignedShort_t> DataType;
        xml::Attribute_t<xml::unsignedShort_t> Id;
        XML_MEMBERS(AppProtocol_t, DataType, Id)
    };

    struct Protocols_t : xml::Element_t {
        xml::Optional_t<Protocol_t> Link;
        xml::Vector_t<AppProtocol_t> Application;
        xml::Optional_t<Protocol_t> Transport;
        XML_MEMBERS(Protocols_t, Link, Application, Transport)
    };

    struct MemoryRegion_t : xml::Element_t {
        xml::unsignedByte_t Id;
        xml::Optional_t<Version_t> Version;
        xml::Optional_t<xml::string_t> Description;
        xml::Optional_t<PartNumber_t> PartNumber;
        xml::Optional_t<xml::boolean_t> IsErased;
        xml::Optional_t<xml::boolean_t> IsRemoved;
        xml::Optional_t<xml::boolean_t> IsUserUpdateable;
        xml::Optional_t<Extensions_t> Extensions;
        XML_MEMBERS(MemoryRegion_t, Id, Version, Description, PartNumber, IsErased, IsRemoved,
                    IsUserUpdateable, Extensions)
    };

    struct BrelkoMode_t : xml::Element_t {
        Protocols_t Protocols;
        xml::Vector_t<MemoryRegion_t> MemoryRegion;
        xml::Optional_t<Extensions_t> Extensions;
        XML_MEMBERS(BrelkoMode_t, Protocols, MemoryRegion, Extensions)
    };

    struct Device_t : xml::Wildcard_t {
        Model_t Model;
        xml::unsignedInt_t Id;
        xml::Optional_t<xml::string_t> DisplayName;
        xml::Optional_t<MassStorageMode_t> MassStorageMode;
        xml::Optional_t<BrelkoMode_t> BrelkoMode;
        xml::Optional_t<Extensions_t> Extensions;
        XML_ROOT(Device_t, L"Device", Model, Id, DisplayName, MassStorageMode, BrelkoMode,
                 Extensions)
    };

    static xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
        return xml::NamespaceWith<Device_t>(gXmlNamespace, schema);
    }
};

using MSTOR1 = Mstor_t<1>;
using MSTOR2 = Mstor_t<2>;
