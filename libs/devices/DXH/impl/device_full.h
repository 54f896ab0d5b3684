/*
 * Makes the error for a device without room, for the caller to throw.
 */
#pragma once

#include "DXH/exception.h"
#include "DXH/impl/text.h"

namespace dxh {

inline CommunicationsError_t DeviceFull(const std::wstring& deviceName) {
    return {__FILE__, __LINE__, Text("IDS_DXH_48", deviceName),
            CommunicationsError_t::gcDeviceFull};
}

}  // namespace dxh
