#pragma once

#include <string>

namespace dxh {

// Where a copy of a device's file lies on this computer while the device may lose its own. The
// system clears the folder for temporary files, so it lies elsewhere, and what is still needed at
// the end stays.
class RecoveredFile_t {
public:
    // Makes an empty file whose name is like the given one. That it can't is only seen when
    // something is written to it.
    explicit RecoveredFile_t(const std::wstring& name);
    ~RecoveredFile_t();
    RecoveredFile_t(const RecoveredFile_t&) = delete;
    RecoveredFile_t& operator=(const RecoveredFile_t&) = delete;

    const std::wstring& Path() const { return mPath; }

    bool isNeeded = false;

private:
    std::wstring mPath;
};

}  // namespace dxh
