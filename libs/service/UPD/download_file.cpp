#include "UPD/download_file.h"

#include "NET/exception.h"
#include "NET/server_session.h"
#include "NET/url.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace upd {

namespace {

constexpr unsigned int cStatusOk = 200;
constexpr int cHttpsPort = 443;
constexpr win::Duration_t cConnectionTimeout = 60000;
constexpr win::Duration_t cDataTimeout = 120000;
constexpr unsigned int cOfThisUserAlone = 0600;

struct Address_t {
    explicit Address_t(const std::wstring& url) {
        std::wstring folder;
        if (!net::CrackUrl(url, host, folder, file)) {
            throw net::InvalidFileUrl_t(__FILE__, __LINE__, url, L"Not an address");
        }
    }
    std::wstring host;
    std::wstring file;
};

// Grows beside its target, and goes unless it has taken its place.
class GrowingFile_t {
public:
    explicit GrowingFile_t(const std::wstring& target) : mTarget(target), mPath(target + L".part") {
        plat::fs::Remove(plat::ReadableUtf8(mPath));  // left by a program that ended meanwhile
        plat::fs::CreateFile(plat::ReadableUtf8(mPath), cOfThisUserAlone);  // nothing may follow
    }
    ~GrowingFile_t() { plat::fs::Remove(plat::ReadableUtf8(mPath)); }
    GrowingFile_t(const GrowingFile_t&) = delete;
    GrowingFile_t& operator=(const GrowingFile_t&) = delete;

    const std::wstring& Path() const { return mPath; }
    std::error_code PutInPlace() const {
        return plat::fs::Replace(plat::ReadableUtf8(mPath), plat::ReadableUtf8(mTarget));
    }

private:
    std::wstring mTarget;
    std::wstring mPath;
};

}  // namespace

std::wstring DownloadFileName(const std::wstring& url) {
    const std::wstring name = net::UriDecodeParam(Address_t(url).file);
    const bool isFileName =
        name != L"." && name != L".." && name.find_first_of(std::wstring(L"/\0", 2)) == name.npos;
    return isFileName ? name : std::wstring();
}

void DownloadFile(const std::wstring& url, const std::wstring& target, net::Progress_t* progress,
                  const thr::CancelRequested_t& cancelled) {
    net::ServerSession_t session(Address_t(url).host, cHttpsPort);
    net::BinaryHttpFile_t file(session.Connection(), net::PathOnServer(url), cConnectionTimeout,
                               cDataTimeout);
    file.SendRequest(cancelled);
    const GrowingFile_t growing(target);
    file.ReadFile(growing.Path(), progress, cancelled);
    unsigned int status = 0;
    if (!file.QueryInfoStatusCode(status)) {
        throw net::HttpException_t(__FILE__, __LINE__, url, {});
    }
    if (status != cStatusOk) {
        throw net::HttpCommError_t(__FILE__, __LINE__, url, static_cast<int>(status));
    }
    if (file.WasInterrupted() || growing.PutInPlace()) {
        throw net::HttpReadFailure_t(__FILE__, __LINE__, url);
    }
}

}  // namespace upd
