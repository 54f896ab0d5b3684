#pragma once

#include <cstdint>
#include <iosfwd>
#include <vector>

#include "NET/http_file.h"

namespace thr {
template <typename PhaseType>
class PhasedProgress_t;
}

namespace net {

// The phases of a download, by the numbers that progress displays know.
enum class Phase_t : int { Initializing = 0, Connecting = 1, Downloading = 2, Finished = 3 };
using Progress_t = thr::PhasedProgress_t<Phase_t>;

using Bytes_t = std::vector<std::uint8_t>;

class BinaryHttpFileIntf_t : public virtual HttpFileIntf_t {
public:
    virtual void ReadFile(const std::wstring& localPath, Progress_t* progress,
                          const thr::CancelRequested_t& cancelled) = 0;
    virtual void SendRequest(const thr::CancelRequested_t& cancelled,
                             std::optional<std::uint64_t> resumeOffset = std::nullopt) = 0;
    virtual void SendRequest(HttpCommand_t verb, const std::wstring& url,
                             const thr::CancelRequested_t& cancelled) = 0;
    virtual void SendRequest(HttpCommand_t verb, const std::wstring& url, const Headers_t& headers,
                             Headers_t& responseHeaders,
                             const thr::CancelRequested_t& cancelled) = 0;
    virtual void SendDataRequest(const std::wstring& url, HttpCommand_t verb,
                                 const std::string& body, const std::wstring& contentType,
                                 const Headers_t& headers, Bytes_t& response,
                                 Headers_t& responseHeaders,
                                 const thr::CancelRequested_t& cancelled) = 0;
    virtual void SendDataRequest(const std::wstring& url, HttpCommand_t verb,
                                 const std::wstring& bodyPath, const std::wstring& contentType,
                                 const Headers_t& headers, Bytes_t& response,
                                 Headers_t& responseHeaders,
                                 const thr::CancelRequested_t& cancelled) = 0;
    virtual void SendDataRequest(const std::wstring& serverPath, Bytes_t& response,
                                 const thr::CancelRequested_t& cancelled) = 0;
};

// Downloads one file straight to the disk, however long it is.
//
//     net::BinaryHttpFile_t file(session.Connection(), L"files/a.rgn", 60000, 120000);
//     file.SendRequest(cancelled);               // until the first bytes are there
//     file.ReadFile(path, &progress, cancelled);
//     unsigned int status = 0;
//     if (!file.QueryInfoStatusCode(status) || status != 200) { ... nothing was written ... }
//
// Only the answers 200 and 206 (the rest of a file, from the resume offset on) have a file: the
// first replaces what lies at the path, the second is added to it. Any other status, and an empty
// body, leave the path unchanged.
//
// A lost connection leaves a part of the file and a good status: compare a digest. A time-out
// (ConnectionTimeout_t) and a request to cancel (glo::Terminate_t) leave a part too. A failure to
// write the file throws FileNotKept_t.
class BinaryHttpFile_t : public virtual HttpFile_t, public virtual BinaryHttpFileIntf_t {
public:
    // Time-outs as in HttpFile_t.
    BinaryHttpFile_t(HttpConnection_t& connection, const std::wstring& url,
                     win::Duration_t connectionTimeout, win::Duration_t sendReceiveTimeout);
    BinaryHttpFile_t(HttpConnection_t& connection, win::Duration_t connectionTimeout,
                     win::Duration_t sendReceiveTimeout);

    // Whether the answer has a file, after `SendRequest`.
    bool HasFile() const { return mIsReceiving; }

    // The progress may be missing; it counts bytes, and ends in the phase Finished.
    void ReadFile(const std::wstring& localPath, Progress_t* progress,
                  const thr::CancelRequested_t& cancelled) override;
    void SendRequest(const thr::CancelRequested_t& cancelled,
                     std::optional<std::uint64_t> resumeOffset = std::nullopt) override;
    void SendRequest(HttpCommand_t verb, const std::wstring& url,
                     const thr::CancelRequested_t& cancelled) override;
    void SendRequest(HttpCommand_t verb, const std::wstring& url, const Headers_t& headers,
                     Headers_t& responseHeaders, const thr::CancelRequested_t& cancelled) override;
    // The answer as bytes; none for a status without a file.
    void SendDataRequest(const std::wstring& url, HttpCommand_t verb, const std::string& body,
                         const std::wstring& contentType, const Headers_t& headers,
                         Bytes_t& response, Headers_t& responseHeaders,
                         const thr::CancelRequested_t& cancelled) override;
    void SendDataRequest(const std::wstring& url, HttpCommand_t verb, const std::wstring& bodyPath,
                         const std::wstring& contentType, const Headers_t& headers,
                         Bytes_t& response, Headers_t& responseHeaders,
                         const thr::CancelRequested_t& cancelled) override;
    void SendDataRequest(const std::wstring& serverPath, Bytes_t& response,
                         const thr::CancelRequested_t& cancelled) override;

protected:
    void ConnectionOpenCompleted() override;
    void ConnectionHasBytesAvailable() override;
    void ConnectionTimeoutOccurred() override;

private:
    void ReadBody(std::ostream& target, Progress_t* progress,
                  const thr::CancelRequested_t& cancelled);
    void ReadAnswer(Bytes_t& response, Headers_t& responseHeaders,
                    const thr::CancelRequested_t& cancelled);
    void EnterPhase(Phase_t phase, std::uint64_t total);
    void CheckTarget(const std::ostream& target) const;

    std::ostream* mTarget = nullptr;  // while the body is read
    Progress_t* mProgress = nullptr;
    bool mIsReceiving = false;  // the first bytes of a file are there
    std::vector<char> mBuffer;
};

}  // namespace net
