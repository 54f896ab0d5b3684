#pragma once

#include <cstdint>

#include "DXH/impl/text.h"
#include "WIN/files/file_names.h"

namespace dxh {

// Tells the user that a device has too little room for so many bytes.
inline std::wstring ExcessText(std::uint64_t needed, std::uint64_t available) {
    return Text("IDS_DXH_47", win::FileSizeString(needed, win::FileSizeSystem),
                win::FileSizeString(available, win::FileSizeSystem));
}

}  // namespace dxh
