#include "NET/binary_http_file.h"

#include <algorithm>
#include <fstream>
#include <limits>
#include <sstream>

#include "NET/exception.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "WIN/debug_server.h"
#include "base/files/path.h"

namespace net {

namespace {

constexpr std::size_t cPiece = 32768;

}  // namespace

BinaryHttpFile_t::BinaryHttpFile_t(HttpConnection_t& connection, const std::wstring& url,
                                   win::Duration_t connectionTimeout,
                                   win::Duration_t sendReceiveTimeout)
    : BinaryHttpFile_t(connection, connectionTimeout, sendReceiveTimeout) {
    OpenURL(url);
}

BinaryHttpFile_t::BinaryHttpFile_t(HttpConnection_t& connection, win::Duration_t connectionTimeout,
                                   win::Duration_t sendReceiveTimeout)
    : HttpFile_t(connection, connectionTimeout, sendReceiveTimeout), mBuffer(cPiece) {}

void BinaryHttpFile_t::SendRequest(const thr::CancelRequested_t& cancelled,
                                   std::optional<std::uint64_t> resumeOffset) {
    mIsReceiving = false;
    AddUserAgent();
    if (resumeOffset) {
        AddHeader({L"Range", L"bytes=" + std::to_wstring(*resumeOffset) + L"-"});
    }
    SendAttempts(cancelled);
}

void BinaryHttpFile_t::SendRequest(HttpCommand_t verb, const std::wstring& url,
                                   const thr::CancelRequested_t& cancelled) {
    Headers_t ignored;
    SendRequest(verb, url, {}, ignored, cancelled);
}

void BinaryHttpFile_t::SendRequest(HttpCommand_t verb, const std::wstring& url,
                                   const Headers_t& headers, Headers_t& responseHeaders,
                                   const thr::CancelRequested_t& cancelled) {
    SetVerb(verb);
    OpenURL(url);
    AddHeaders(headers);
    AddCredentials();
    SendRequest(cancelled);
    responseHeaders = ResponseHeaders();
}

void BinaryHttpFile_t::SendDataRequest(const std::wstring& url, HttpCommand_t verb,
                                       const std::string& body, const std::wstring& contentType,
                                       const Headers_t& headers, Bytes_t& response,
                                       Headers_t& responseHeaders,
                                       const thr::CancelRequested_t& cancelled) {
    SetVerb(verb);
    OpenURL(url);
    SetBodyData(contentType, body, headers);
    ReadAnswer(response, responseHeaders, cancelled);
}

void BinaryHttpFile_t::SendDataRequest(const std::wstring& url, HttpCommand_t verb,
                                       const std::wstring& bodyPath,
                                       const std::wstring& contentType, const Headers_t& headers,
                                       Bytes_t& response, Headers_t& responseHeaders,
                                       const thr::CancelRequested_t& cancelled) {
    SetVerb(verb);
    OpenURL(url);
    SetBodyData(contentType, bodyPath, headers);
    ReadAnswer(response, responseHeaders, cancelled);
}

void BinaryHttpFile_t::SendDataRequest(const std::wstring& serverPath, Bytes_t& response,
                                       const thr::CancelRequested_t& cancelled) {
    base::Assert(serverPath.find(L"http") == serverPath.npos);
    Headers_t ignored;
    SetVerb(HttpCommand_t::Get);
    OpenURL(serverPath);
    ReadAnswer(response, ignored, cancelled);
}

void BinaryHttpFile_t::ReadAnswer(Bytes_t& response, Headers_t& responseHeaders,
                                  const thr::CancelRequested_t& cancelled) {
    SendRequest(cancelled);
    responseHeaders = ResponseHeaders();
    std::ostringstream body;
    ReadBody(body, nullptr, cancelled);
    const std::string bytes = std::move(body).str();
    response.assign(bytes.begin(), bytes.end());
}

void BinaryHttpFile_t::ReadFile(const std::wstring& localPath, Progress_t* progress,
                                const thr::CancelRequested_t& cancelled) {
    std::ofstream file;
    if (mIsReceiving) {
        const auto place = Status() == gcStatusRestOfFile ? std::ios::app : std::ios::trunc;
        file.open(base::file::SystemPath(localPath), std::ios::binary | place);
    }
    ReadBody(file, progress, cancelled);
    if (mIsReceiving) {
        file.close();
        CheckTarget(file);
    }
}

void BinaryHttpFile_t::ReadBody(std::ostream& target, Progress_t* progress,
                                const thr::CancelRequested_t& cancelled) {
    mTarget = &target;
    mProgress = progress;
    EnterPhase(Phase_t::Downloading, ContentLength().value_or(0));
    try {
        if (mIsReceiving) {
            ReadToEnd(cancelled, "net::BinaryHttpFile_t::ReadFile timeout after: ");
        }
    } catch (...) {
        EnterPhase(Phase_t::Finished, 0);
        throw;
    }
    EnterPhase(Phase_t::Finished, 0);
}

void BinaryHttpFile_t::EnterPhase(Phase_t phase, std::uint64_t total) {
    if (mProgress != nullptr) {
        constexpr std::uint64_t cMost = std::numeric_limits<std::uint32_t>::max();
        mProgress->Phase(phase, static_cast<std::uint32_t>(std::min(total, cMost)));
    }
}

void BinaryHttpFile_t::CheckTarget(const std::ostream& target) const {
    if (!target) {
        throw FileNotKept_t(__FILE__, __LINE__, Url());
    }
}

// A file begins with its first bytes. Nobody wants the page that comes with any other answer.
void BinaryHttpFile_t::ConnectionOpenCompleted() {
    if (Status() != gcStatusOk && Status() != gcStatusRestOfFile) {
        StopWaiting();
    }
}

void BinaryHttpFile_t::ConnectionHasBytesAvailable() {
    if (!mIsReceiving) {  // these bytes wait for whoever reads the body
        mIsReceiving = true;
        StopWaiting();
        return;
    }
    const std::size_t size = ReadBytes(mBuffer.data(), mBuffer.size());
    mTarget->write(mBuffer.data(), static_cast<std::streamsize>(size));
    CheckTarget(*mTarget);
    if (mProgress != nullptr) {
        mProgress->Increment(static_cast<std::uint32_t>(size));
    }
}

void BinaryHttpFile_t::ConnectionTimeoutOccurred() {
    win::DebugServer().PrintStr("BinaryHttpFile_t Connection Timeout.\n");
    HttpFile_t::ConnectionTimeoutOccurred();
}

}  // namespace net
