#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <utility>

#include "DSK/directory.h"

namespace dsk {

// Tells the map products that come with devices and cards, by the facts in preprogrammed.txt.
class PreprogrammedProducts_t {
public:
    static const PreprogrammedProducts_t& Known();  // those of the resource
    explicit PreprogrammedProducts_t(const std::string& list);

    // The names that devices give to the image of their own maps.
    static bool IsProductPath(const std::wstring& path);

    bool HasPartNumber(const std::wstring& partNumber) const;
    // A product is known by the family in the name of its search index, and its number of entries.
    bool HasRootDirectory(const Directory_t& root) const;

private:
    void AddLine(const std::string& line);

    std::set<std::wstring> mPartNumbers;
    std::set<std::pair<std::uint16_t, std::uint32_t>> mFamilies;  // id and entry count
};

}  // namespace dsk
