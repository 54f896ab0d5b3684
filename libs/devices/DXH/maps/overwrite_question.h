#pragma once

#include <string>

namespace tui {
class MessageBoxIntf_t;
}

namespace dxh {

class DeviceXferIntf_t;

// Whether a map image may take the place of what is at that path. Only for maps that came with the
// device the user is asked, twice.
bool IsOkToOverwriteMapSet(const DeviceXferIntf_t& files, tui::MessageBoxIntf_t& box,
                           const std::wstring& path);

}  // namespace dxh
