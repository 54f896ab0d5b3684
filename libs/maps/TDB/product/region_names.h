#pragma once

#include <compare>
#include <cstdint>
#include <map>
#include <optional>
#include <string>

namespace bin {
class istream;
}

// The names of the areas that a product's maps cover. `Read` replaces them by those of the next
// record, and throws BadProductInstallation_t when that is of another type. Of two names for one
// number the first stays.
namespace tdb {

// The record 'R': pairs of a region number of one byte and a name.
class RegionNames_t {
public:
    void Read(bin::istream& in);
    std::optional<std::wstring> Name(std::uint8_t region) const;

private:
    std::map<std::uint8_t, std::wstring> mNames;
};

struct SubRegionKey_t {
    std::uint8_t region = 0;
    std::uint8_t subRegion = 0;

    auto operator<=>(const SubRegionKey_t&) const = default;
};

// The record 'S': pairs of a key of two bytes and a name.
class SubRegionNames_t {
public:
    void Read(bin::istream& in);
    std::optional<std::wstring> Name(std::uint8_t region, std::uint8_t subRegion) const;

private:
    std::map<SubRegionKey_t, std::wstring> mNames;
};

}  // namespace tdb
