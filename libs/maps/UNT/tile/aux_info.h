#pragma once

#include <cstdint>

namespace unt {

// The class fields of an extended feature. None are read yet.
struct MDB_aux_info_type {
    std::uint8_t cls_kind = 0;
};

}  // namespace unt
