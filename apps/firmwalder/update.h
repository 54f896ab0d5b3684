#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>

#include "UPD/unit_update.h"
#include "firmwalder/progress_controller.h"
#include "plat/held.h"

namespace app {

// What became of an update.
enum class InstallResult_t : int {
    Success = 0,
    Failed = 1,
    FileAccessError = 2,
    TransferAborted = 3,
    TransferError = 4,
};
std::wstring InstallResultString(int result);  // empty for any other number

// Devices tell a version as one number: 305 is version 3.05.
inline constexpr std::uint16_t gcMinorVersions = 100;
constexpr std::uint16_t Major(std::uint16_t version) {
    return version / gcMinorVersions;
}
constexpr std::uint16_t Minor(std::uint16_t version) {
    return version % gcMinorVersions;
}
std::wstring VersionText(std::uint16_t version);  // "3.05"

// A piece of software that the server offers for a device.
class BrelkoUpdate {
public:
    // The region is the one in which the device's inventory has that part.
    explicit BrelkoUpdate(const upd::UnitFirmwareUpdate_t& offer, std::uint8_t ownRegion = 0)
        : mOffer(offer), mOwnRegion(ownRegion) {}
    virtual ~BrelkoUpdate() = default;

    const upd::UnitFirmwareUpdate_t& update() const { return mOffer; }
    const std::wstring& partNumber() const { return mOffer.partNumber; }
    std::wstring version() const;  // "3.05"
    std::uint16_t versionNumber() const;
    std::uint8_t ownRegion() const { return mOwnRegion; }
    // Whether the update is for the region of the device's own part. The server may name another
    // one, which holds other software.
    bool isForOwnRegion() const { return offeredRegion().region.Id() == mOwnRegion; }
    const std::wstring& licenseLink() const { return mOffer.licenseLocation; }
    std::wstring name() const;
    std::wstring size() const { return mOffer.ProductUpdatesSizeString(); }
    std::wstring estimatedDownloadTime() const;
    std::wstring formattedReleaseInfo() const;  // HTML

    bool isSelected() const { return mIsSelected; }  // by the user
    void setSelected(bool selected) { mIsSelected = selected; }

    bool isSuccessfullyUpdated() const { return mResult == InstallResult_t::Success; }
    InstallResult_t result() const { return mResult.value_or(InstallResult_t::Failed); }
    std::wstring resultText() const;  // also tells what was never tried
    void setSuccessfullyUpdated(InstallResult_t result) { mResult = result; }
    void forgetResult() { mResult.reset(); }

    // Where the file was downloaded to; empty until it was. Another run of the program may have put
    // its own there since.
    const std::wstring& filePath() const { return mFilePath; }
    // Where to read the downloaded file, whatever lies at its path by now: it is held until it is
    // removed, or downloaded again. Throws when its content has changed.
    std::wstring checkedFile() const;
    // Leaves what another run has put there.
    void removeFile();

    // Downloads the file and compares it with the server's digest. False on failure, which the
    // result then tells; a request to cancel is one.
    virtual bool downloadUpdate(net::Progress_t& progress, thr::CancelRequested_t& cancelRequested);

protected:
    // Throws whatever goes wrong.
    void download(const std::wstring& target, net::Progress_t& progress,
                  thr::CancelRequested_t& cancelRequested);
    // The first region is the one that is installed. Throws glo::Exception_t without any.
    const upd::UnitRegionUpdate_t& offeredRegion() const;

private:
    upd::UnitFirmwareUpdate_t mOffer;
    std::uint8_t mOwnRegion;
    std::wstring mFilePath;
    std::optional<plat::fs::Held> mFile;
    std::optional<InstallResult_t> mResult;  // none before it is tried
    bool mIsSelected = true;
};

// The system software. Its download throws on failure.
class BrelkoSystemUpdate : public BrelkoUpdate {
public:
    using BrelkoUpdate::BrelkoUpdate;
    bool downloadUpdate(net::Progress_t& progress,
                        thr::CancelRequested_t& cancelRequested) override;
};

// Waits until no file is being downloaded, and what was half written of a cancelled one is removed.
// Gives up after that time.
void AwaitEndOfDownload(std::chrono::milliseconds patience);

// A piece of software on a device, and what is offered in its place.
struct BrelkoResource {
    explicit BrelkoResource(std::wstring name) : displayName(std::move(name)) {}
    std::wstring currentVersionString() const { return VersionText(currentVersion); }

    std::wstring displayName;
    std::wstring partNumber;
    std::uint16_t currentVersion = 0;
    std::uint16_t availableVersion = 0;
    std::wstring installInformation;
    std::wstring updateUrl;
    std::uint64_t fileSize = 0;
    bool needsUpdating = false;
};

}  // namespace app
