#include "firmwalder/update.h"

#include "GLO/text.h"
#include "NET/binary_http_file.h"
#include "NET/exception.h"
#include "NET/server_session.h"
#include "NET/url.h"
#include "UPD/downloads.h"
#include "UPD/exception.h"
#include "WIN/md5.h"
#include "firmwalder/exception_logger.h"
#include "firmwalder/text.h"

namespace app {

namespace {

constexpr unsigned int cStatusOk = 200;
constexpr int cHttpsPort = 443;
constexpr win::Duration_t cConnectionTimeout = 60000;
constexpr win::Duration_t cDataTimeout = 120000;

// An address, split where the server's part ends.
struct Address_t {
    explicit Address_t(const std::wstring& url) {
        std::wstring folder;
        std::wstring file;
        if (!net::CrackUrl(url, host, folder, file)) {
            throw net::InvalidFileUrl_t(__FILE__, __LINE__, url, L"Not an address");
        }
        const std::size_t hostStart = url.find(L"//") + 2;
        const std::size_t slash = url.find(L'/', hostStart);
        path = slash == url.npos ? std::wstring() : url.substr(slash + 1);
        fileName = net::UriDecodeParam(file);
    }
    std::wstring host;
    std::wstring path;      // as the server wrote it: decoded, it could be another one
    std::wstring fileName;  // decoded
};

// The server's answer names the file, and we decide where it goes.
bool IsFileName(const std::wstring& name) {
    return !name.empty() && name != L"." && name != L".." &&
           name.find_first_of(std::wstring(L"/\0", 2)) == name.npos;
}

void CheckDigest(const std::wstring& path, const upd::UnitRegionUpdate_t& region) {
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

const upd::UnitRegionUpdate_t& BrelkoUpdate::Region() const {
    if (mOffer.regionUpdates.empty()) {
        throw net::HttpException_t(__FILE__, __LINE__, {}, L"The update has no file");
    }
    return mOffer.regionUpdates.front();
}

std::wstring BrelkoUpdate::name() const {
    return mOffer.regionUpdates.empty() ? std::wstring() : Region().description;
}

std::wstring BrelkoUpdate::estimatedDownloadTime() const {
    return upd::GetEstimatedDownloadTimeString(mOffer.totalSize, false);
}

std::wstring BrelkoUpdate::formattedReleaseInfo() const {
    std::wstring info = Text("No change history was found for this update.");
    if (!mOffer.regionUpdates.empty()) {
        const upd::UnitRegionUpdate_t& region = Region();
        info = region.changeDescription.value_or(info);
        if (region.notes) {
            info = *region.notes + L"<hr />" + info;
        }
    }
    return info;
}

void BrelkoUpdate::Download(const std::wstring& target, net::Progress_t& progress,
                            thr::CancelRequested_t& cancelRequested) {
    const upd::UnitRegionUpdate_t& region = Region();
    const Address_t address(region.location);
    net::ServerSession_t session(address.host, cHttpsPort);
    net::BinaryHttpFile_t file(session.Connection(), address.path, cConnectionTimeout,
                               cDataTimeout);
    mFilePath.clear();
    file.SendRequest(cancelRequested);
    file.ReadFile(target, &progress, cancelRequested);
    unsigned int status = 0;
    if (!file.QueryInfoStatusCode(status)) {
        throw net::HttpException_t(__FILE__, __LINE__, region.location, {});
    }
    if (status != cStatusOk) {
        throw net::HttpCommError_t(__FILE__, __LINE__, region.location, static_cast<int>(status));
    }
    CheckDigest(target, region);
    mFilePath = target;
}

bool BrelkoUpdate::downloadUpdate(net::Progress_t& progress,
                                  thr::CancelRequested_t& cancelRequested) {
    mResult = InstallResult_t::Failed;
    try {
        const std::wstring name = Address_t(Region().location).fileName;
        if (!IsFileName(name)) {
            mResult = InstallResult_t::FileAccessError;
            return false;
        }
        Download(upd::LocalFirmwareFolder() + name, progress, cancelRequested);
        return true;
    } catch (const upd::UpdateFailure_t&) {  // no folder to download into
        mResult = InstallResult_t::FileAccessError;
    } catch (const net::HttpReadFailure_t&) {  // not the file that was promised
    } catch (const net::HttpException_t&) {
        mResult = InstallResult_t::TransferAborted;
    } catch (const base::except::Exception_t&) {  // among them a request to cancel
    }
    return false;
}

bool BrelkoSystemUpdate::downloadUpdate(net::Progress_t& progress,
                                        thr::CancelRequested_t& cancelRequested) {
    return Logged("BrelkoSystemUpdate::downloadUpdate", [&] {
        upd::RemoveOldFirmwareUpdate();
        Download(upd::LocalFirmwareUpdatePath(), progress, cancelRequested);
        return true;
    });
}

std::uint16_t BrelkoSystemUpdate::versionNumber() const {
    const upd::UnitRegion_t& region = Region().region;
    return static_cast<std::uint16_t>(region.VersionMajor() * 100 + region.VersionMinor());
}

}  // namespace app
