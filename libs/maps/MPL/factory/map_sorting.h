#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>

#include "UNT/core/text/srt_work_area.h"

namespace tdb {
class Family_t;
}

namespace mpl {

class Map_t;
class MapDirectory_t;

// In which order a product keeps its texts, and where the file that tells it lies.
struct MapSortInfo_t {
    explicit MapSortInfo_t(const MapDirectory_t& directory);
    MapSortInfo_t(const Map_t& map, const std::string& sortName);

    std::uint16_t sortId;
    std::uint16_t sortVersion;
    bool isFromMapDirectory = false;  // then the file lies with the search index, not the base map
    std::string sortName;             // without extension; empty when the product has no such file
    unsigned int encoding;            // of its texts
};

// Finds out the sort order of each product once, and anew when the family that it came from has
// gone or was replaced. May be used from any thread.
class MapSorting_t {
public:
    // The family's search index tells the order, or else the base map. Throws MapException_t for a
    // product that has neither, and what opening the base map throws.
    MapSortInfo_t Find(std::uint32_t productId);
    static MapSortInfo_t Load(std::uint32_t productId);

private:
    struct Entry_t {
        const tdb::Family_t* family;
        MapSortInfo_t info;
    };

    std::mutex mMutex;
    std::map<std::uint32_t, Entry_t> mByProduct;
};

MapSorting_t& MapSorting();

// The table of a product that has a sort file. The file is read into bytes that never change, which
// all copies of the result share. Throws MapException_t.
unt::MDB_srt_wa_tag_type OpenSortWorkArea(std::uint32_t productId, const MapSortInfo_t& info);

}  // namespace mpl
