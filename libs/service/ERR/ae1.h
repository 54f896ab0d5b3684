/*
 * Describes an error report as a tree of XML elements: ErrorReport_t holds the errors, and an
 * Error_t joins what went wrong, in which application and on which computer. Every struct hands
 * its fields to XML_MEMBERS or XML_ROOT in the order of their declaration, so a new field has to
 * be added in both places. What is in an Optional_t may be missing, and what is in a Vector_t may
 * repeat.
 */
#pragma once

#include "UPD/document_types.h"
#include "XML/members.h"

// Reports of errors, as the maker gets them.
namespace ae1 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/ApplicationErrors/v1");

using Token_t = xml::string_t;
using upd::BuildType_t;
using upd::KiloBytes_t;
using upd::PartNumber_t;
using ProgramAddress_t = xml::unsignedInt_t;

struct SourceCodeLocation_t : xml::Element_t {
    Token_t SourceFileName;
    // An XML unsignedShort ends at 65535, so no later line can be given.
    xml::unsignedShort_t SourceFileLine;
    XML_MEMBERS(SourceCodeLocation_t, SourceFileName, SourceFileLine)
};

struct StackTrace_t : xml::Element_t {
    xml::Vector_t<ProgramAddress_t> ReturnAddress;
    XML_MEMBERS(StackTrace_t, ReturnAddress)
};

// What else there is to say: texts, and documents such as a bf1::BinaryFile_t.
struct Extra_t : xml::Element_t {
    xml::Text_t Text;
    xml::Wildcards_t Elements;
    XML_MEMBERS(Extra_t, Text, Elements)
};

// Only the place in the source is required, so an error without an address or a stack still makes
// a complete element.
struct Exception_t : xml::Element_t {
    xml::Optional_t<Token_t> SubId;
    SourceCodeLocation_t SourceCodeLocation;
    xml::Optional_t<ProgramAddress_t> ProgramAddress;
    xml::Optional_t<StackTrace_t> StackTrace;
    xml::Optional_t<Extra_t> Extra;
    XML_MEMBERS(Exception_t, SubId, SourceCodeLocation, ProgramAddress, StackTrace, Extra)
};

// The parts are separate numbers, so 1.10 can be told to be later than 1.9, which comparing text
// would get wrong.
struct Version_t : xml::Element_t {
    xml::unsignedShort_t VersionMajor;
    xml::unsignedShort_t VersionMinor;
    xml::unsignedShort_t BuildMajor;
    xml::unsignedShort_t BuildMinor;
    XML_MEMBERS(Version_t, VersionMajor, VersionMinor, BuildMajor, BuildMinor)
};

struct Build_t : xml::Element_t {
    Version_t Version;
    BuildType_t Type;
    Token_t Time;     // when it was built
    Token_t Builder;  // by whom
    XML_MEMBERS(Build_t, Version, Type, Time, Builder)
};

struct Application_t : xml::Element_t {
    Token_t Name;
    Build_t Build;
    xml::unsignedShort_t LanguageID;
    PartNumber_t PartNumber;
    XML_MEMBERS(Application_t, Name, Build, LanguageID, PartNumber)
};

struct Computer_t : xml::Element_t {
    Token_t OperatingSystem;
    Token_t Processor;
    KiloBytes_t RamSize;
    XML_MEMBERS(Computer_t, OperatingSystem, Processor, RamSize)
};

struct Error_t : xml::Element_t {
    Exception_t Exception;
    Application_t Application;
    Computer_t Computer;
    xml::dateTime_t Time;
    xml::Optional_t<Token_t> UserEmail;
    xml::Optional_t<Token_t> UserDescription;
    XML_MEMBERS(Error_t, Exception, Application, Computer, Time, UserEmail, UserDescription)
};

// The root of the document, and the only type here given an element name as text. It is a
// Wildcard_t, unlike the others, which are Element_t.
struct ErrorReport_t : xml::Wildcard_t {
    xml::Vector_t<Error_t> Error;
    XML_ROOT(ErrorReport_t, L"ErrorReport", Error)
};

}  // namespace ae1
