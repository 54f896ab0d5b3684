/*
 * Maps the XML documents of the program update check to structs. A Requests_t carries a Request_t
 * for each program asked about; the Responses_t that comes back holds elements that name the part
 * number they answer and list the updates on offer. Each struct repeats its members, in order of
 * declaration, in its XML_MEMBERS or XML_ROOT line.
 */
#pragma once

#include "UPD/document_types.h"

// Questions about newer versions of programs, and the update server's answers.
namespace updpc2 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/PcSoftwareUpdate/v2");
inline constexpr xml::MakerUri_t gSchemaLocation("/xmlschemas/PcSoftwareUpdatev2.xsd");

using upd::BuildType_t;
using upd::KiloBytes_t;
using upd::PartNumber_t;

struct Version_t : xml::Element_t {
    xml::unsignedShort_t VersionMajor;
    xml::unsignedShort_t VersionMinor;
    xml::unsignedShort_t BuildMajor;
    xml::unsignedShort_t BuildMinor;
    BuildType_t BuildType;
    XML_MEMBERS(Version_t, VersionMajor, VersionMinor, BuildMajor, BuildMinor, BuildType)
};

struct Request_t : xml::Element_t {
    PartNumber_t PartNumber;
    Version_t Version;  // the one that runs
    xml::unsignedShort_t LanguageID;
    XML_MEMBERS(Request_t, PartNumber, Version, LanguageID)
};

struct Requests_t : xml::Wildcard_t {
    xml::Vector_t<Request_t> Request;
    XML_ROOT(Requests_t, L"Requests", Request)
};

struct DownloadFile_t : xml::Element_t {
    xml::string_t Location;
    KiloBytes_t Size;
    XML_MEMBERS(DownloadFile_t, Location, Size)
};

struct Update_t : xml::Element_t {
    xml::Optional_t<xml::string_t> AdditionalInfo;
    Version_t Version;
    xml::string_t ChangeDescriptionFile;  // the release notes themselves, as HTML
    DownloadFile_t UpdateFile;
    XML_MEMBERS(Update_t, AdditionalInfo, Version, ChangeDescriptionFile, UpdateFile)
};

struct Response_t : xml::Element_t {
    PartNumber_t RequestedPartNumber;
    xml::Optional_t<xml::string_t> AdditionalInfo;
    // May be empty, which means that nothing is offered.
    xml::Vector_t<Update_t> Update;
    XML_MEMBERS(Response_t, RequestedPartNumber, AdditionalInfo, Update)
};

struct Responses_t : xml::Wildcard_t {
    xml::Vector_t<Response_t> Response;
    XML_ROOT(Responses_t, L"Responses", Response)
};

// Puts both root elements, and so questions as well as answers, into the one namespace; the caller
// chooses the schema that goes with it.
inline xml::Namespaces_t Namespaces(const xml::Schema_t& schema) {
    return xml::NamespaceWith<Requests_t, Responses_t>(gXmlNamespace, schema);
}

}  // namespace updpc2
