#pragma once

#include <string>

namespace dxh {

class Device_t;

// Which device a memory card is in: the path of one is that of the other. Both take a null pointer.
std::wstring ParentDevicePath(const Device_t* card);  // empty for all but cards in a device
bool HasExactDevicePath(const Device_t* device, const std::wstring& path);

}  // namespace dxh
