#include "firmwalder/command_line.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <limits>
#include <optional>

#include "DXH/finders.h"
#include "DXH/invalid_xml_device.h"
#include "DXH/mass_storage.h"
#include "DXH/usb_gps.h"
#include "GLO/text.h"
#include "TUI/message_box.h"
#include "WIN/debug_server.h"
#include "WIN/file_search.h"
#include "WIN/folders.h"
#include "base/path.h"
#include "firmwalder/exception_logger.h"
#include "firmwalder/help_text.h"
#include "firmwalder/mass_storage_device.h"
#include "firmwalder/usb_device.h"
#include "plat/process.h"
#include "plat/utf8.h"

namespace app {

namespace {

// One narrow stream for everything: the console's own encoding may lack some of our characters.
void Print(const std::string& text) {
    std::fputs(text.c_str(), stdout);
    std::fflush(stdout);  // the progress bar writes there too
}

void printMessage(const std::wstring& text) {
    win::DebugServer().PrintStr((L" " + text).c_str());
    Print(plat::ReadableUtf8(text));
}

plat::BackgroundProgram ProgressBar() {
    const std::wstring script = win::AppResourcePathNonLocalized(L"FakeProgrssBar.sh");
    return plat::BackgroundProgram({"/bin/sh", plat::ReadableUtf8(script)});
}

using Device_t = glo::SmartPtr_t<dxh::Device_t>;

// The first one of that kind, with that unit id if one is asked for.
template <typename Kind>
Device_t FindDevice(const dxh::Devices_t& devices, const std::optional<std::uint32_t>& unitId) {
    const auto found = std::ranges::find_if(devices, [&](const Device_t& device) {
        return dynamic_cast<const Kind*>(device.Get()) != nullptr &&
               (!unitId || device->ReceiveUnitId() == *unitId);
    });
    return found == devices.end() ? Device_t() : *found;
}

dxh::Devices_t Search(const dxh::Finders_t& finders) {
    tui::ConsoleMessageBox_t box;
    dxh::Devices_t devices;
    dxh::AppendAvailableDevices(devices, finders, box, true, false);
    return devices;
}

// "041201000420.rgn" is version 4.20 for part number 006-B0412-00. -1 for any other file.
int VersionInName(const std::wstring& path, const std::wstring& partNumber) {
    const base::file::PathComponents_t file(path);
    const auto isExtension = [&](const wchar_t* extension) {
        return glo::WNoCaseEqualTo_t()(file.extension, extension);
    };
    if (partNumber.size() < 9 || file.base.size() != 12 ||
        !file.base.starts_with(partNumber.substr(5, 4) + L"01000") ||
        !(isExtension(L".bin") || isExtension(L".img") || isExtension(L".rgn"))) {
        return -1;
    }
    return static_cast<int>(std::wcstol(file.base.c_str() + 9, nullptr, 10));
}

std::optional<short> RegionNumber(const std::wstring& text) {
    const std::string digits = plat::ReadableUtf8(text);
    short number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    const bool isWhole = error == std::errc() && end == digits.data() + digits.size();
    return isWhole && number >= 0 ? std::optional(number) : std::nullopt;
}

}  // namespace

void CommandLineProcessing::handleArguments(const std::vector<std::wstring>& words) {
    mArguments = ParseArguments(words, printMessage);
    if (!mArguments.isValid) {
        printMessage(L"Invalid Arguments \n");
    }
    if (!mArguments.isValid || mArguments.isHelp) {
        Print(gcHelpText);
        return;
    }
    if (mArguments.isDebug) {
        win::DebugServer_t& log = win::DebugServer();
        log.Enable(true);
        std::wstring command;
        for (const std::wstring& word : words) {
            command += word + L" ";
        }
        LogProgram();
        log.PrintLine(" Command: ", plat::ReadableUtf8(command));
    }
    if (mArguments.isAutorun) {
        processAutorun();
    }
    if (mArguments.isUpload) {
        processFileUpload();
    }
    if (mIsInstalled && dynamic_cast<BrelkoMassStorageDevice*>(mDevice.get()) != nullptr) {
        Print("Please eject, disconnect and restart the device to apply the update.\n\n");
    }
}

bool CommandLineProcessing::checkIfUINeeded() const {
    return mArguments.isValid && !mArguments.isHelp && !mArguments.isAutorun &&
           !mArguments.isUpload;
}

void CommandLineProcessing::selectDeviceToUpdate() {
    dxh::Finders_t finders;
    finders.push_back(dxh::UsbFinder_t());
    finders.push_back(dxh::BrelkoMassStorageFinder_t());
    const dxh::Devices_t devices = Search(finders);
    dxh::Finders_t damagedFinder;
    damagedFinder.push_back(dxh::InvalidMassStorageFinder_t());
    const dxh::Devices_t damaged = Search(damagedFinder);

    // A volume with a damaged description has no unit id, so it is taken whatever id is asked for.
    const Device_t firstDamaged = damaged.empty() ? Device_t() : damaged.front();
    Device_t device;
    if (mArguments.onlyUsb) {
        device = FindDevice<dxh::UsbGps_t>(devices, mArguments.unitId);
    } else if (mArguments.onlyMassStorage) {
        device = FindDevice<dxh::BrelkoMassStorage_t>(devices, mArguments.unitId);
        device = device ? device : firstDamaged;
    } else {
        device = FindDevice<dxh::Device_t>(devices, mArguments.unitId);
        device = device || mArguments.unitId ? device : firstDamaged;
    }
    if (!device) {
        printMessage(L"\nNo matching device found.\n");
        return;
    }
    mDevice = BrelkoDevice::initWithDevice(device);
    printMessage(L"Device to update: " + mDevice->deviceName() + L"\n");
    if (dynamic_cast<BrelkoInvalidMassStorageDevice*>(mDevice.get()) == nullptr) {
        printMessage(L"Unit ID of the device: " + std::to_wstring(mDevice->unitId()) + L"\n");
    }
}

std::wstring CommandLineProcessing::findUpdateFileForDevice() const {
    std::wstring answer = mArguments.updateFile;
    std::wstring verdict;
    if (answer.empty()) {
        auto files = win::RecursiveFindFile(win::ApplicationFolder() + L"/", {}, 1, {});
        std::ranges::sort(files);
        int highest = -1;
        for (const std::wstring& file : files) {
            const int version = VersionInName(file, mDevice->systemPartNumber());
            if (version > highest) {
                highest = version;
                answer = version >= mDevice->currentVersionNumber() ? file : std::wstring();
            }
        }
        if (highest < 0) {
            verdict = L"\nUpdate file not found.\n";
        } else if (highest == mDevice->currentVersionNumber()) {
            verdict = L"\n" + mDevice->deviceName() +
                      L" has latest firmware version installed. Re-installing the firmware "
                      L"update.\n";
        } else if (highest < mDevice->currentVersionNumber()) {
            verdict = L"\n" + mDevice->deviceName() +
                      L" has newer version installed than the local available update.\n";
        }
    }
    printMessage(mDevice->deviceName() + L" update file: " + answer + L"\n");
    printMessage(verdict);
    return answer;
}

void CommandLineProcessing::processAutorun() {
    selectDeviceToUpdate();
    const std::wstring file = mDevice == nullptr ? std::wstring() : findUpdateFileForDevice();
    if (file.empty()) {
        printMessage(L"/autorun failed.\n\n");
        return;
    }
    Install(file, L"/autorun",
            L"Please make sure you are sending correct update file to the device.");
}

void CommandLineProcessing::processFileUpload() {
    if (mDevice == nullptr) {
        mArguments.onlyUsb = true;
        selectDeviceToUpdate();
    }
    auto* device = dynamic_cast<BrelkoUsbDevice*>(mDevice.get());
    if (device == nullptr) {
        printMessage(L"\nNo Brelko-mode device selected. /upload_file failed.\n");
        return;
    }
    const std::wstring hint =
        L"Please make sure you are sending correct update file to the specified region.";
    // A typing error must not put a map in the place of other software.
    const std::optional<short> region = RegionNumber(mArguments.uploadRegion);
    if (!region) {
        printMessage(L"/upload_file failed. " + hint + L"\n\n");
        return;
    }
    device->uploadRegion(*region);
    Install(mArguments.uploadFile, L"/upload_file", hint);
}

void CommandLineProcessing::Install(const std::wstring& file, const std::wstring& command,
                                    const std::wstring& hint) {
    try {
        const plat::BackgroundProgram bar = ProgressBar();
        BrelkoProgressController progress;
        mDevice->installSystemSoftwareWithUpdateFile(file, progress);
    } catch (const std::exception&) {
        std::wstring reason = hint;
        if (mDevice->recentTransferError() == kBREErrorTransferErrorDeviceFull) {
            reason = L"Your Brelko Device is full and cannot support any additional updates.";
        } else if (mDevice->recentTransferError() == kBREErrorTransferErrorCorruptFile) {
            reason = L"The update file is corrupted.";
        }
        printMessage(command + L" failed. " + reason + L"\n\n");
        mDevice->setRecentTransferError(kBREErrorNoTransferError);
        return;
    }
    Print("[100%] Complete.\n\n");
    win::DebugServer().PrintLine("Command Successful.");
    mIsInstalled = true;
}

}  // namespace app
