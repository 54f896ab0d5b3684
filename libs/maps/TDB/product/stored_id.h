#pragma once

#include <cstdint>

#include "TDB/types.h"

namespace tdb {

// The id of the product that a file names as `storedId`: the files of one lack its number.
constexpr std::uint32_t CorrectedProductId(std::uint32_t storedId) {
    return storedId == MakeProductId(44, 0) ? MakeProductId(44, 1) : storedId;
}

}  // namespace tdb
