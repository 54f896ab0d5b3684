/*
 * Reads one record of numbered names into a map and looks names up in it. Both classes rest on the
 * templates ReadNames and Find, and differ in the type of their key and the letter of their
 * record. A name that is missing comes back as an empty optional.
 */
#include "TDB/product/region_names.h"

#include "BIN/record.h"
#include "TDB/exception.h"

namespace tdb {

namespace {

bin::istream& operator>>(bin::istream& in, SubRegionKey_t& key) {
    return in >> key.region >> key.subRegion;
}

template <typename Key>
void ReadNames(bin::istream& in, char type, const std::wstring& wrongType,
               std::map<Key, std::wstring>& names) {
    bin::oldrecord_t record('\0');
    // When no record can be read, the names stay as they were.
    if ((in >> record).fail()) {
        return;
    }
    if (record.type != type) {
        throw BadProductInstallation_t(__FILE__, __LINE__, {}, wrongType);
    }
    // Cleared after the type check, so a wrong record leaves the old names in place.
    names.clear();
    Key key{};
    // Ends at the first pair that cannot be read whole.
    for (std::wstring name; !(record >> key >> name).fail();) {
        names.emplace(key, name);
    }
}

template <typename Key>
std::optional<std::wstring> Find(const std::map<Key, std::wstring>& names, const Key& key) {
    const auto found = names.find(key);
    return found == names.end() ? std::nullopt : std::optional(found->second);
}

}  // namespace

void RegionNames_t::Read(bin::istream& in) {
    ReadNames(in, 'R', L"Invalid region name record type", mNames);
}

std::optional<std::wstring> RegionNames_t::Name(std::uint8_t region) const {
    return Find(mNames, region);
}

void SubRegionNames_t::Read(bin::istream& in) {
    ReadNames(in, 'S', L"Invalid subregion name record type", mNames);
}

std::optional<std::wstring> SubRegionNames_t::Name(std::uint8_t region,
                                                   std::uint8_t subRegion) const {
    return Find(mNames, SubRegionKey_t{region, subRegion});
}

}  // namespace tdb
