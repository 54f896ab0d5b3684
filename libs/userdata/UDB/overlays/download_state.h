#pragma once

#include <cstdint>

#include "DOC/fwd.h"

namespace udb {

// How far the pictures of an overlay have come from their server.
enum class DownloadState_t : std::int32_t {
    Pending = 0,
    Started = 1,
    Cancelled = 2,
    Failed = 3,
    Complete = 4
};

// Stored in 32 bits. Numbers without a name are carried along.
doc::Output_t& operator<<(doc::Output_t& out, DownloadState_t state);
doc::Input_t& operator>>(doc::Input_t& in, DownloadState_t& state);

}  // namespace udb
