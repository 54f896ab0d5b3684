#include "UPD/download_file.h"

#include "NET/exception.h"
#include "NET/server_session.h"
#include "NET/url.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "base/files/replacement.h"

namespace upd {

namespace {

constexpr unsigned int cOfThisUserAlone = 0600;

struct Address_t {
    explicit Address_t(const std::wstring& url) {
        std::wstring folder;
        if (!net::CrackUrl(url, host, folder, file) || host.empty()) {
            throw net::InvalidFileUrl_t(__FILE__, __LINE__, url, L"Not an address");
        }
    }
    std::wstring host;
    std::wstring file;
};

void Receive(net::BinaryHttpFile_t& file, const std::wstring& url, const std::wstring& target,
             net::Progress_t* progress, const thr::CancelRequested_t& cancelled) {
    base::file::Replacement_t replacement(target, cOfThisUserAlone);
    file.ReadFile(replacement.Path(), progress, cancelled);
    unsigned int status = 0;
    if (!file.QueryInfoStatusCode(status)) {
        throw net::HttpException_t(__FILE__, __LINE__, url, {});
    }
    if (status != net::gcStatusOk) {
        throw net::HttpCommError_t(__FILE__, __LINE__, url, static_cast<int>(status));
    }
    if (file.WasInterrupted()) {
        throw net::HttpReadFailure_t(__FILE__, __LINE__, url);
    }
    replacement.Commit();
}

}  // namespace

std::wstring DownloadFileName(const std::wstring& url) {
    const std::wstring name = net::UriDecodeParam(Address_t(url).file);
    return base::file::IsSafeComponent(name) ? name : std::wstring();
}

void DownloadFile(const std::wstring& url, const std::wstring& target, net::Progress_t* progress,
                  const thr::CancelRequested_t& cancelled) {
    net::ServerSession_t session(Address_t(url).host, net::gcHttpsPort);
    net::BinaryHttpFile_t file(session.Connection(), net::SecureAddress(url),
                               net::gcUsualConnectionTimeout, net::gcUsualSendReceiveTimeout);
    file.AllowPlainMirrors();
    file.SendRequest(cancelled);
    try {
        Receive(file, url, target, progress, cancelled);
    } catch (const base::file::Exception_t&) {
        throw net::FileNotKept_t(__FILE__, __LINE__, url);
    }
}

}  // namespace upd
