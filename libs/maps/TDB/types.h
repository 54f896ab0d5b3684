#pragma once

#include <compare>
#include <cstdint>
#include <string>

// The small values that describe a product. Memory cards store the numbers of the enumerations.
namespace tdb {

// A product id has the id of its family in the upper half, and its number in the lower one.
constexpr std::uint32_t MakeProductId(std::uint16_t familyId, std::uint16_t number) {
    return std::uint32_t{familyId} << 16 | number;
}
constexpr std::uint16_t FamilyIdOf(std::uint32_t productId) {
    return static_cast<std::uint16_t>(productId >> 16);
}

inline constexpr std::uint32_t gcNoMapProductId = 0;

// The first product with a road network. Some rules about its files are its own.
inline constexpr std::uint32_t gcFirstRoutableProductId = MakeProductId(2, 1);

enum class InstallType_t : std::int32_t {
    Legacy = 0,
    Bundle = 1,
    Card = 2,
    CardWithoutBaseMap = 3,
    EncryptedCard = 4,
    EncryptedCardWithoutBaseMap = 5,
    TdbCard = 6,
    TdbCardWithoutBaseMap = 7,
};

bool IsKnown(InstallType_t type);
std::wstring InstallTypeToString(InstallType_t type);  // its name above, or "Unknown"
// Throws base::except::OutOfRange_t for an unknown type, as ProductIsFromCard() does.
bool ProductIncludesBasemap(InstallType_t type);
bool ProductIsFromCard(InstallType_t type);

// How the files of a family are opened.
enum class FileSystemType_t : std::int32_t { Folder = 0, Bundle = 1, CardImage = 2, Device = 3 };

enum class DataFormat_t : std::int32_t { Original = 0, Nt = 1 };

enum class MapSeries_t : std::int32_t { Flagged = 0, Default = 2, Card = 4 };

struct Version_t {
    std::uint16_t hundredths = 0;

    std::wstring String() const;  // "5.23"
    auto operator<=>(const Version_t&) const = default;
};

inline constexpr std::int32_t gcDefaultCodePage = 1252;

// The encoding (WIN/encoding.h) of a product's code page; 0 and unknown ones count as the default.
unsigned int EncodingOfCodePage(std::int32_t codePage);

}  // namespace tdb
