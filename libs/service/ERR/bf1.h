/*
 * Describes an XML element that carries files as base64, with optional names and descriptions, so
 * that a document of another schema can hold them.
 */
#pragma once

#include "XML/members.h"

// Files inside of other documents.
namespace bf1 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/BinaryFile/v1");

struct Extensions_t : xml::Element_t {
    xml::Wildcards_t Elements;
    XML_MEMBERS(Extensions_t, Elements)
};

struct File_t : xml::Element_t {
    xml::base64Binary_t Binary;
    xml::Optional_t<xml::string_t> FileName;  // without its folder
    xml::Optional_t<xml::string_t> Description;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(File_t, Binary, FileName, Description, Extensions)
};

// A wildcard, so it can stand among the free elements of an error report and be found there by
// `dynamic_cast`.
struct BinaryFile_t : xml::Wildcard_t {
    xml::Vector_t<File_t> File;
    xml::Optional_t<Extensions_t> Extensions;
    XML_ROOT(BinaryFile_t, L"BinaryFile", File, Extensions)
};

}  // namespace bf1
