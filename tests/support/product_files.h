#pragma once

#include <cstdint>
#include <string>

#include "WIN/files/folders.h"
#include "plat/fs.h"
#include "plat/maker.h"
#include "plat/utf8.h"

// The files of map products, put together byte by byte. Shares no code with their readers.
namespace product_files {

inline std::string FromHex(const std::string& digits) {
    std::string bytes;
    for (std::size_t i = 0; i < digits.size(); i += 2) {
        bytes += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
    }
    return bytes;
}

inline std::string U16(std::uint32_t number) {
    return {static_cast<char>(number), static_cast<char>(number >> 8)};
}

inline std::string U32(std::uint32_t number) {
    return U16(number) + U16(number >> 16);
}

inline std::string Text(const std::string& text) {
    return text + '\0';
}

inline std::string Record(char type, const std::string& content) {
    return type + U16(content.size()) + content;
}

// The edges of a box, given in whole degrees.
inline std::string Box(int north, int east, int south, int west) {
    std::string bytes;
    for (const std::int64_t degrees : {north, east, south, west}) {
        bytes += U32(degrees * 0x80000000 / 180);
    }
    return bytes;
}

// `rest` follows the series name.
inline std::string Product(std::uint32_t id, const std::string& name, std::uint16_t version = 100,
                           const std::string& rest = {}) {
    return Record('P', U32(id) + U16(407) + Text(name) + U16(version) + Text("Series") + rest);
}

// A `rest` that has nothing but the code page and the reminder group.
inline std::string RestWith(std::uint32_t codePage, std::uint16_t reminderGroup = 0) {
    return std::string(30, '\0') + U32(codePage) + std::string(24, '\0') + U16(reminderGroup);
}

// The record of a leaf with one file of 500 bytes.
inline std::string Leaf(std::uint32_t id, std::uint32_t parent,
                        const std::string& box = Box(2, 2, 1, 1)) {
    return Record('L', U32(id) + U32(parent) + box + Text("Leaf " + std::to_string(id)) + U16(1) +
                           U16(1) + U32(500) + '\1');
}

// The records of "Köln v5", product 1 of family 7.
inline const std::string gcCologne = FromHex("5015000100070097014bf66c6e207635000b02546f706f00");
inline const std::string gcWest =
    FromHex("421d000100000000000000000000240000000600000023000000045765737400");
inline const std::string gcRing = FromHex(
    "4c2a0023010000010000000000002400000005000000230000000452696e670002000200e8030000ea00000001");
inline const std::string gcCopyright = FromHex("440d0004030000a9204272656c6b6f00");
inline const std::string gcWholeFile = gcCologne + gcWest + gcRing + gcCopyright;

inline std::string Description(int version, const std::string& content) {
    return "<MapProduct xmlns='http://" + std::string(plat::maker::gcSchemaHost) +
           "/xmlschemas/MapProduct/v" + std::to_string(version) + "'>" + content + "</MapProduct>";
}

// An "Info.xml" whose product 1 has the file "Maps/Product.tdb".
inline std::string DescriptionOfOne(const std::string& familyId, const std::string& files = {},
                                    const std::string& moreOfProduct = {}) {
    return Description(1, "<Name>Family</Name><DataFormat>NT</DataFormat><ID>" + familyId +
                              "</ID>" + files +
                              "<SubProduct><Name>One</Name><ID>1</ID><BaseMap>Base</BaseMap>"
                              "<TDB>Product.tdb</TDB><Directory>Maps</Directory>" +
                              moreOfProduct + "</SubProduct>");
}

// Makes the family one that the user has installed, with that file for its product 1.
inline void Install(const std::string& familyId, const std::string& productFile) {
    const std::string bundle =
        plat::ReadableUtf8(*win::UsersAppSupportPath(L"Maps")) + "/" + familyId + ".qmap/";
    plat::fs::CreateFolders(bundle + "Maps");
    plat::fs::WriteFile(bundle + "Info.xml", DescriptionOfOne(familyId));
    plat::fs::WriteFile(bundle + "Maps/Product.tdb", productFile);
}

}  // namespace product_files
