#pragma once

#include <string>

namespace dxh {

class Device_t;

// A memory card is in the device for which HasExactDevicePath(device, ParentDevicePath(card)) is
// true. Both accept a null pointer.
std::wstring ParentDevicePath(const Device_t* card);  // empty for all but cards in a device
bool HasExactDevicePath(const Device_t* device, const std::wstring& path);

}  // namespace dxh
