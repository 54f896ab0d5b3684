#pragma once

#include "WIN/unique_device_id.h"
#include "base/except.h"

namespace dxh {

// A device as a program remembers it.
struct DeviceDb_t {
    static constexpr int gcPlainVolume = 1;

    int kind = 0;
    glo::Optional_t<std::wstring> path;  // of a plain volume
    std::uint32_t unitId = 0;            // of any other device
};

inline win::UniqueDeviceId_t UniqueIdForDeviceDb(const DeviceDb_t& record) {
    if (record.kind != DeviceDb_t::gcPlainVolume) {
        return {record.unitId, {}, {}};
    }
    if (!record.path.IsKnown()) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    return {{}, record.path, {}};
}

}  // namespace dxh
