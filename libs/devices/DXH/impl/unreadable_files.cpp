/*
 * Lets a transfer go on past single files that fail, and names them to the user later. PassOver
 * runs the receipt of one file and notes its path on a communications error, unless the device is
 * gone or no longer has the file. Tell shows what was noted in one box.
 */
#include "DXH/impl/unreadable_files.h"

#include "DXH/exception.h"
#include "DXH/files/device_xfer.h"
#include "DXH/impl/text.h"
#include "TUI/message_box.h"

namespace dxh {

namespace {

constexpr std::size_t cMostNamed = 10;

// Records may name files that the device no longer has. Nobody misses those.
bool IsMissing(const DeviceXferIntf_t& files, const std::wstring& path) {
    try {
        return !files.FileExists(path);
    } catch (const CommunicationsError_t&) {
        // Whether it exists is unknown, so it is reported rather than passed over in silence.
        return false;
    }
}

}  // namespace

void TellOfFiles(tui::MessageBoxIntf_t& box, const char* textKey,
                 const std::vector<std::wstring>& paths) {
    std::wstring text;
    for (std::size_t i = 0; i < paths.size() && i < cMostNamed; ++i) {
        text += (i > 0 ? L"\n" : L"") + Text(textKey, paths[i]);
    }
    // Twelve paths give ten lines and then "…".
    if (paths.size() > cMostNamed) {
        text += L"\n…";
    }
    if (!text.empty()) {
        box.Ask(text, tui::gcWarning);
    }
}

void UnreadableFiles_t::PassOver(const std::wstring& path, const std::function<void()>& receive) {
    try {
        receive();
    } catch (const CommunicationsError_t&) {
        // This comes first because IsMissing swallows the same error, and a lost device would pass
        // for a bad file.
        mFiles.RequireDevice();
        if (!IsMissing(mFiles, path)) {
            mPaths.push_back(mFiles.RelativePath(path));
        }
    }
}

void UnreadableFiles_t::Tell(tui::MessageBoxIntf_t& box) const {
    TellOfFiles(box, "IDS_DXH_FILE_ERROR", mPaths);
}

}  // namespace dxh
