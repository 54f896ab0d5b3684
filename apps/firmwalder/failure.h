#pragma once

#include <string>

#include "DXH/device.h"

namespace app {

class BrelkoDevice;

// Why the last transfer to a device failed, and what the user can do about it. Both are empty when
// the program doesn't know.
struct Failure_t {
    std::wstring reason;  // a sentence or a title
    std::wstring advice;
};
Failure_t RecentFailure(const BrelkoDevice& device);

// What helps when a unit is connected that is not among the devices found, because it can't be
// opened. Empty when there is none such.
std::wstring AdviceOnClosedUnit(const dxh::Devices_t& found);

}  // namespace app
