#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "support/map_writer/map_writer.h"

namespace map_writer {

struct Products_t {
    Files_t files;  // by their paths in the folder that holds the bundles
    std::vector<std::uint32_t> ids;
};

// Whole map products, from a recipe whose tiles and side files stand under the lines `family`,
// `product`, `base`, `leaf`, `directory` and `image`; README.md explains them.
Products_t MakeProducts(const std::string& recipe);

}  // namespace map_writer
