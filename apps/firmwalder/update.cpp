/*
 * Fetches the file of an offered update, checks it against the server's digest and keeps hold of
 * it until it is removed or fetched again. downloadUpdate chooses the target and turns exceptions
 * into a result, while download does the work and throws. The held file and its path are set
 * together once the digest has matched, and checkedFile and removeFile rest on that pair.
 * Downloads take turns on one mutex, which AwaitEndOfDownload uses too.
 */
#include "firmwalder/update.h"

#include <mutex>
#include <utility>

#include "GLO/text.h"
#include "NET/exception.h"
#include "UPD/download_file.h"
#include "UPD/downloads.h"
#include "UPD/exception.h"
#include "WIN/files/md5.h"
#include "base/except.h"
#include "base/files/path.h"
#include "base/metadata.h"
#include "firmwalder/exception_logger.h"
#include "firmwalder/text.h"
#include "plat/utf8.h"

namespace app {

namespace {

// Held during each download.
std::timed_mutex& DownloadMutex() {
    // Never destroyed, so a thread that is still downloading while the program ends can go on
    // using it.
    static auto& mutex = *new std::timed_mutex;
    return mutex;
}

void CheckDigest(const std::wstring& path, const upd::UnitRegionUpdate_t& region) {
    // A region without a digest fails just like a wrong digest. Case is ignored, since the hex
    // digits may come in capitals.
    if (!region.md5Sum || !glo::WNoCaseEqualTo_t()(win::CreateMD5Sum(path), *region.md5Sum)) {
        throw net::HttpReadFailure_t(__FILE__, __LINE__, region.location);
    }
}

}  // namespace

std::wstring InstallResultString(int result) {
    constexpr const char* cTexts[] = {"Success", "Failed", "File access error", "Transfer aborted",
                                      "Transfer error"};
    return result >= 0 && result < static_cast<int>(std::size(cTexts)) ? Text(cTexts[result])
                                                                       : std::wstring();
}

std::wstring VersionText(std::uint16_t version) {
    return base::system::DeviceStringFromVersion({Major(version), Minor(version)});
}

const upd::UnitRegionUpdate_t& BrelkoUpdate::offeredRegion() const {
    if (mOffer.regionUpdates.empty()) {
        throw net::HttpException_t(__FILE__, __LINE__, {}, L"The update has no file");
    }
    return mOffer.regionUpdates.front();
}

std::wstring BrelkoUpdate::version() const {
    return mOffer.regionUpdates.empty() ? mOffer.version : offeredRegion().region.VersionString();
}

std::uint16_t BrelkoUpdate::versionNumber() const {
    const upd::UnitRegion_t& region = offeredRegion().region;
    // The reverse of Major and Minor: 2 and 5 give 205. The minor version must stay below 100, or
    // it would run into the major one.
    return static_cast<std::uint16_t>(region.VersionMajor() * gcMinorVersions +
                                      region.VersionMinor());
}

std::wstring BrelkoUpdate::name() const {
    return mOffer.regionUpdates.empty() ? std::wstring() : offeredRegion().description;
}

std::wstring BrelkoUpdate::estimatedDownloadTime() const {
    return upd::GetEstimatedDownloadTimeString(mOffer.totalSize, false);
}

std::wstring BrelkoUpdate::formattedReleaseInfo() const {
    std::wstring info = Text("No change history was found for this update.");
    if (!mOffer.regionUpdates.empty()) {
        const upd::UnitRegionUpdate_t& region = offeredRegion();
        // The default sentence stays when there is no description, even if notes are put in front
        // of it.
        info = region.changeDescription.value_or(info);
        if (region.notes) {
            info = *region.notes + L"<hr />" + info;
        }
    }
    return info;
}

std::wstring BrelkoUpdate::resultText() const {
    return mResult ? InstallResultString(static_cast<int>(*mResult)) : Text("Not installed");
}

void BrelkoUpdate::download(const std::wstring& target, net::Progress_t& progress,
                            thr::CancelRequested_t& cancelRequested) {
    const upd::UnitRegionUpdate_t& region = offeredRegion();
    // Cleared first, so that after a failure filePath() is empty and does not name the previous
    // file.
    mFilePath.clear();
    mFile.reset();
    {
        const std::scoped_lock lock(DownloadMutex());
        upd::DownloadFile(region.location, target, &progress, cancelRequested);
    }
    // The digest is taken through the held file, so what is checked is what is kept, even if
    // another download replaces the target now that the lock is free.
    plat::fs::Held file(base::file::SystemPath(target));
    CheckDigest(plat::ReadableWide(file.Path()), region);
    mFile.emplace(std::move(file));
    mFilePath = target;
}

std::wstring BrelkoUpdate::checkedFile() const {
    base::Assert(mFile.has_value());
    const std::wstring path = plat::ReadableWide(mFile->Path());
    CheckDigest(path, offeredRegion());
    return path;
}

void BrelkoUpdate::removeFile() {
    // The path alone is not enough to go by: the file is deleted only while the path still leads
    // to the one held here.
    if (mFile && mFile->IsAt(base::file::SystemPath(mFilePath))) {
        upd::RemoveOldFirmwareUpdateFile(mFilePath);
    }
    mFilePath.clear();
    mFile.reset();
}

bool BrelkoUpdate::downloadUpdate(net::Progress_t& progress,
                                  thr::CancelRequested_t& cancelRequested) {
    // Stands for each failure whose handler below sets nothing, such as a wrong digest. It also
    // stays after a successful download, until the installation reports its own result.
    mResult = InstallResult_t::Failed;
    try {
        const std::wstring name = upd::DownloadFileName(offeredRegion().location);
        if (name.empty()) {
            mResult = InstallResult_t::FileAccessError;
            return false;
        }
        download(upd::LocalFirmwareFolder() + name, progress, cancelRequested);
        return true;
    } catch (const upd::UpdateFailure_t&) {  // no folder to download into
        mResult = InstallResult_t::FileAccessError;
    } catch (const net::FileNotKept_t&) {
        mResult = InstallResult_t::FileAccessError;
    } catch (const net::HttpReadFailure_t&) {  // not the file that was promised
    } catch (const net::HttpException_t&) {
        mResult = InstallResult_t::TransferAborted;
    } catch (const glo::Terminate_t&) {  // cancelled: nothing has reached the device
        // resultText() then says "Not installed", though result() still gives Failed.
        forgetResult();
    } catch (const base::except::Exception_t&) {
    }
    return false;
}

bool BrelkoSystemUpdate::downloadUpdate(net::Progress_t& progress,
                                        thr::CancelRequested_t& cancelRequested) {
    // Catches nothing and leaves the result alone, unlike the base method. The target is a fixed
    // path, so no name is taken from the server.
    return Logged("BrelkoSystemUpdate::downloadUpdate", [&] {
        upd::RemoveOldFirmwareUpdate();
        download(upd::LocalFirmwareUpdatePath(), progress, cancelRequested);
        return true;
    });
}

void AwaitEndOfDownload(std::chrono::milliseconds patience) {
    // The lock is given back at once, so a later download is not held off. The caller is not told
    // whether the time ran out.
    const std::unique_lock ended(DownloadMutex(), patience);
}

}  // namespace app
