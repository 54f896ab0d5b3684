#include "firmwalder/command_line.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <limits>
#include <optional>

#include "DXH/kinds/invalid_xml_device.h"
#include "DXH/kinds/mass_storage.h"
#include "DXH/kinds/usb_gps.h"
#include "GLO/text.h"
#include "TUI/message_box.h"
#include "WIN/debug_server.h"
#include "WIN/files/file_search.h"
#include "WIN/files/folders.h"
#include "base/files/path.h"
#include "firmwalder/exception_logger.h"
#include "firmwalder/failure.h"
#include "firmwalder/help_text.h"
#include "firmwalder/mass_storage_device.h"
#include "firmwalder/text.h"
#include "firmwalder/usage_notes.h"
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

void StartLog(const std::vector<std::wstring>& words) {
    win::DebugServer().Enable(true);
    LogProgram();
    std::wstring command;
    for (const std::wstring& word : words) {
        command += word + L" ";
    }
    win::DebugServer().PrintLine(" Command: ", plat::ReadableUtf8(command));
}

plat::BackgroundProgram ProgressBar() {
    const std::wstring script = win::AppResourcePathNonLocalized(L"FakeProgrssBar.sh");
    return plat::BackgroundProgram({"/bin/sh", plat::ReadableUtf8(script)});
}

using Device_t = glo::SmartPtr_t<dxh::Device_t>;

template <typename Kind>
bool Is(const Device_t& device) {
    return dynamic_cast<const Kind*>(device.Get()) != nullptr;
}

// The first one of that kind, with that unit id if one is asked for.
template <typename Kind>
Device_t FindDevice(const dxh::Devices_t& devices, const std::optional<std::uint32_t>& unitId) {
    const auto found = std::ranges::find_if(devices, [&](const Device_t& device) {
        return Is<Kind>(device) && (!unitId || device->ReceiveUnitId() == *unitId);
    });
    return found == devices.end() ? Device_t() : *found;
}

// The device that the arguments ask for; empty when it is not there. A volume with a damaged
// description comes last: nobody knows its unit id.
Device_t FindWantedDevice(const Arguments_t& arguments) {
    tui::ConsoleMessageBox_t box;
    dxh::Devices_t devices = BrelkoDevice::findDevices(box);
    const Device_t damaged = FindDevice<dxh::InvalidMassStorage_t>(devices, {});
    std::erase_if(devices, Is<dxh::InvalidMassStorage_t>);
    if (arguments.onlyUsb) {
        return FindDevice<dxh::UsbGps_t>(devices, arguments.unitId);
    }
    if (arguments.onlyMassStorage) {
        const auto volume = FindDevice<dxh::BrelkoMassStorage_t>(devices, arguments.unitId);
        return volume ? volume : damaged;  // whatever unit id is asked for
    }
    const auto device = FindDevice<dxh::Device_t>(devices, arguments.unitId);
    return device || arguments.unitId ? device : damaged;
}

// "041201000420.rgn" is version 4.20 for part number 006-B0412-00. -1 for any other file, and for
// products whose number is too long for such names.
int VersionInName(const std::wstring& path, const std::wstring& partNumber) {
    const base::file::PathComponents_t file(path);
    const auto isExtension = [&](const wchar_t* extension) {
        return glo::WNoCaseEqualTo_t()(file.extension, extension);
    };
    if (partNumber.size() < 10 || partNumber[9] != L'-' || file.base.size() != 12 ||
        !file.base.starts_with(partNumber.substr(5, 4) + L"01000") ||
        !(isExtension(L".bin") || isExtension(L".img") || isExtension(L".rgn"))) {
        return -1;
    }
    return static_cast<int>(std::wcstol(file.base.c_str() + 9, nullptr, 10));
}

struct LocalUpdate_t {
    std::wstring file;
    int version = -1;  // as long as there is no file
};

// The newest update for that part number among the files beside the program.
LocalUpdate_t NewestLocalUpdate(const std::wstring& partNumber) {
    auto files = win::RecursiveFindFile(win::ApplicationFolder() + L"/", {}, 1, {});
    std::ranges::sort(files);
    LocalUpdate_t newest;
    for (const std::wstring& file : files) {
        const int version = VersionInName(file, partNumber);
        if (version > newest.version) {
            newest = {file, version};
        }
    }
    return newest;
}

std::optional<short> RegionNumber(const std::wstring& text) {
    const std::string digits = plat::ReadableUtf8(text);
    short number = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    const bool isWhole = error == std::errc() && end == digits.data() + digits.size();
    return isWhole && number >= 0 ? std::optional(number) : std::nullopt;
}

std::wstring ReasonFor(const BrelkoDevice& device, const std::wstring& otherwise) {
    if (device.recentTransferError() == kBREErrorTransferErrorDeviceFull) {
        return L"Your Brelko Device is full and cannot support any additional updates.";
    }
    const Failure_t failure = RecentFailure(device);
    if (failure.reason.empty() && device.mayBeRestarting() && !device.isDeviceAvailable()) {
        return Text("The device did not answer.") + L" " + Text("It may still be installing");
    }
    if (failure.reason.empty()) {
        return device.hasUnfinishedUpdate() ? Text("Keep it connected and try again") : otherwise;
    }
    return failure.reason + (failure.advice.empty() ? L"" : L" ") + failure.advice;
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
        StartLog(words);
    }
    if (mArguments.collectAnalytics == false) {
        usage::Forbid();
    }
    if (mArguments.isAutorun) {
        processAutorun();
    }
    if (mArguments.isUpload) {
        mInstallation.reset();  // a signal that was kept ends the program before the next one
        processFileUpload();
    }
    if (mIsInstalled && dynamic_cast<BrelkoMassStorageDevice*>(mDevice.get()) != nullptr) {
        Print("Please eject, disconnect and restart the device to apply the update.\n\n");
    }
    mInstallation.reset();
}

bool CommandLineProcessing::checkIfUINeeded() const {
    return mArguments.isValid && !mArguments.isHelp && !mArguments.isAutorun &&
           !mArguments.isUpload;
}

void CommandLineProcessing::selectDeviceToUpdate() {
    const Device_t device = FindWantedDevice(mArguments);
    if (!device) {
        printMessage(L"\nNo matching device found.\n");
        if (const std::wstring advice = AdviceOnClosedUnit({}); !advice.empty()) {
            printMessage(advice + L"\n");
        }
        return;
    }
    mDevice = BrelkoDevice::initWithDevice(device);
    printMessage(L"Device to update: " + mDevice->deviceName() + L"\n");
    if (dynamic_cast<BrelkoInvalidMassStorageDevice*>(mDevice.get()) == nullptr) {
        printMessage(L"Unit ID of the device: " + std::to_wstring(mDevice->unitId()) + L"\n");
    }
    mDevice->lookForOtherRuns();
    if (mDevice->hasUnfinishedUpdate()) {
        printMessage(Text("The last update did not finish.") + L"\n");
    }
}

std::wstring CommandLineProcessing::findUpdateFileForDevice() const {
    const std::wstring name = mDevice->deviceName();
    if (!mArguments.updateFile.empty()) {
        printMessage(name + L" update file: " + mArguments.updateFile + L"\n");
        return mArguments.updateFile;
    }
    const int installed = mDevice->currentVersionNumber();
    const LocalUpdate_t newest = NewestLocalUpdate(mDevice->systemPartNumber());
    const bool isOutdated = newest.version < installed && !mDevice->hasUnfinishedUpdate();
    const std::wstring file = isOutdated ? std::wstring() : newest.file;
    printMessage(name + L" update file: " + file + L"\n");
    if (newest.version < 0) {
        printMessage(L"\nUpdate file not found.\n");
    } else if (newest.version == installed) {
        printMessage(L"\n" + name +
                     L" has latest firmware version installed. Re-installing the firmware "
                     L"update.\n");
    } else if (isOutdated) {
        printMessage(L"\n" + name +
                     L" has newer version installed than the local available update.\n");
    }
    return file;
}

void CommandLineProcessing::processAutorun() {
    selectDeviceToUpdate();
    const std::wstring file = mDevice == nullptr ? std::wstring() : findUpdateFileForDevice();
    if (file.empty()) {
        printMessage(L"/autorun failed.\n\n");
        return;
    }
    install(file, L"/autorun",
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
    install(mArguments.uploadFile, L"/upload_file", hint);
}

void CommandLineProcessing::install(const std::wstring& file, const std::wstring& command,
                                    const std::wstring& hint) {
    mInstallation.emplace();
    try {
        const plat::BackgroundProgram bar = ProgressBar();
        BrelkoProgressController progress;
        mDevice->installSystemSoftwareWithUpdateFile(file, progress);
    } catch (const glo::Terminate_t&) {
        printMessage(command + L" failed. " + Text("The device did not answer.") + L"\n\n");
        return;
    } catch (const std::exception&) {
        printMessage(command + L" failed. " + ReasonFor(*mDevice, hint) + L"\n\n");
        mDevice->setRecentTransferError(kBREErrorNoTransferError);
        return;
    }
    if (mDevice->mayBeRestarting() && !mDevice->waitForAvailability()) {
        printMessage(Text("All of the software was sent.") + L" " +
                     Text("It may still be installing") + L"\n\n");
        return;
    }
    Print("[100%] Complete.\n\n");
    win::DebugServer().PrintLine("Command Successful.");
    mIsInstalled = true;
}

}  // namespace app
