#pragma once

#include <functional>
#include <string>
#include <vector>

namespace tui {
class MessageBoxIntf_t;
}

namespace dxh {

class DeviceXferIntf_t;

// Tells the user something about each of the files, the first ones at least. Nothing for none.
void TellOfFiles(tui::MessageBoxIntf_t& box, const char* textKey,
                 const std::vector<std::wstring>& paths);

// The files of a device that can't be read while others can. They are passed over, and the user is
// told of them at the end. When the device itself is gone, that ends the transfer.
class UnreadableFiles_t {
public:
    explicit UnreadableFiles_t(const DeviceXferIntf_t& files) : mFiles(files) {}

    // Receives one file. A CommunicationsError_t counts as that file's fault if the device still
    // answers.
    void PassOver(const std::wstring& path, const std::function<void()>& receive);
    void Tell(tui::MessageBoxIntf_t& box) const;

private:
    const DeviceXferIntf_t& mFiles;
    std::vector<std::wstring> mPaths;
};

}  // namespace dxh
