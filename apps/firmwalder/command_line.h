#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "firmwalder/arguments.h"
#include "firmwalder/device.h"
#include "firmwalder/installation.h"

namespace app {

// The program without a window: finds a device, installs a file on it, and tells on the console
// what became of it. Failures are printed, not returned.
class CommandLineProcessing {
public:
    // The program's own path comes first.
    void handleArguments(const std::vector<std::wstring>& words);
    // Whether a window is to be opened all the same.
    bool checkIfUINeeded() const;
    std::optional<std::uint32_t> argUnitId() const { return mArguments.unitId; }

private:
    void processAutorun();
    void processFileUpload();
    void selectDeviceToUpdate();
    std::wstring findUpdateFileForDevice() const;
    // `command` and `hint` are parts of what is printed when it fails.
    void install(const std::wstring& file, const std::wstring& command, const std::wstring& hint);

    Arguments_t mArguments;
    std::shared_ptr<BrelkoDevice> mDevice;
    std::optional<Installation_t> mInstallation;  // until the user has been told its outcome
    bool mIsInstalled = false;
};

}  // namespace app
