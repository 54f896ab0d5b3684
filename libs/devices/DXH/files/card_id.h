#pragma once

#include <optional>
#include <string>

namespace dxh {

class DeviceXferIntf_t;

// The id of a volume, in a small file on it. Failures are ignored. A file that can't be read, or is
// too long for an id, gives none; an empty one gives "".
std::optional<std::wstring> ReadCardIdFile(const DeviceXferIntf_t& files, const std::wstring& path);
void SendCardIdFile(const DeviceXferIntf_t& files, const std::wstring& id,
                    const std::wstring& path);

// What the file with a volume's id, or its copy on this computer, tells; "" when it can't be read.
std::wstring CardIdIn(const std::wstring& localPath);

}  // namespace dxh
