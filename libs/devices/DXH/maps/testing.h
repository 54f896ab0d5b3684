#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "BIN/record.h"
#include "TDB/product_dir.h"
#include "support/plain_image.h"

// Map images as a device may hold them. They are written in the plainest way.
namespace dxh::testing {

// Products that are made after this know the files of their maps.
struct MapInstallation_t {
    MapInstallation_t() { tdb::ProductDir_t::AllowMapInstallation(true); }
};

// A map in an image's list of its maps.
inline std::string Listed(std::uint32_t productId, std::uint32_t mapId,
                          const std::string& productName = "Trails") {
    bin::stringstream content;
    content << productId << mapId << productName.c_str() << ("Map " + std::to_string(mapId)).c_str()
            << "";
    bin::stringstream record;
    record << 'L' << static_cast<std::uint16_t>(content.str().size());
    return record.str() + content.str();
}

inline std::string ImageWithList(const std::string& list) {
    return plain_image::Write({{{{"A.TRE", "map"}, {"KORVENDA.KVX", list}}}});
}

inline std::string ImageOf(std::uint32_t productId, const std::set<std::uint32_t>& maps,
                           const std::string& productName = "Trails") {
    std::string list;
    for (const std::uint32_t map : maps) {
        list += Listed(productId, map, productName);
    }
    return ImageWithList(list);
}

// The image as it comes with a device.
inline std::string Preprogrammed(std::string image) {
    constexpr std::size_t cFlags = 14;
    image[cFlags] = static_cast<char>(image[cFlags] & ~1);
    return image;
}

}  // namespace dxh::testing
