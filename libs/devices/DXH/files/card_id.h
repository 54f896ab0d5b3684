#pragma once

#include <string>

namespace dxh {

class DeviceXferIntf_t;

// The id of a volume, in a small file on it. Failures are ignored: a file that can't be read gives
// an empty id.
std::wstring ReadCardIdFile(const DeviceXferIntf_t& files, const std::wstring& path);
void SendCardIdFile(const DeviceXferIntf_t& files, const std::wstring& id,
                    const std::wstring& path);

}  // namespace dxh
