#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "GLO/smart_ptr.h"
#include "NET/http_message.h"
#include "WIN/timer.h"

namespace thr {
class CancelRequested_t;
}

namespace net {

class HttpConnection_t;
namespace impl {
class HttpStream_t;
}

// In milliseconds: until an answer begins, and between two pieces of its body.
inline constexpr win::Duration_t gcUsualConnectionTimeout = 60000;
inline constexpr win::Duration_t gcUsualSendReceiveTimeout = 120000;

enum class HttpCommand_t : int { Head, Get, Post, Put, Delete, Trace, Options, Connect };

// What every kind of exchange with a server has.
class HttpFileIntf_t : public glo::ThreadSafeRefCounter_t {
public:
    // False as long as no answer has arrived.
    virtual bool QueryInfoStatusCode(unsigned int& status) const = 0;
    // Bytes of the body, when the server told them.
    virtual std::optional<std::uint64_t> ContentLength() const { return std::nullopt; }
    virtual bool IsOpen() const = 0;
    virtual void Close() = 0;
    virtual std::wstring Url() const = 0;
    virtual void AddAuthentication(const std::wstring& user, const std::wstring& password) = 0;
    virtual void AddHeader(const std::pair<std::wstring, std::wstring>& header) = 0;
    virtual void AddHeaders(const Headers_t& headers) = 0;
};

// One request and its answer, which is held in memory.
//
//     net::HttpFile_t file(connection, 60000, 120000);
//     file.SetVerb(net::HttpCommand_t::Post);
//     file.OpenURL(L"support/Question.jsp");
//     file.SetBodyData(L"text/plain", "question", {});
//     file.SendRequest(cancelled);
//     unsigned int status = 0;
//     if (file.QueryInfoStatusCode(status)) { ... file.Response() ... }
//
// `SendRequest` blocks until the answer is complete, so never call it on the main thread. It
// follows redirections and answers a proxy that asks for a password, seven requests in all; after
// that the last answer is the result. An error status is an answer like any other, and a lost
// connection leaves what arrived, perhaps nothing. A time-out throws ConnectionTimeout_t, a refused
// certificate CertificateRefused_t, a request to cancel glo::Terminate_t.
//
// Servers behind a proxy send on from HTTPS to HTTP by mistake. That address is asked over HTTPS,
// so that nobody on the way can write the answer.
//
// An object is good for one exchange. Asking for what only an open request has ends the process.
class HttpFile_t : public virtual HttpFileIntf_t, public glo::NonCopyable_t {
public:
    // The connection must outlive this object. A time-out of 0 is the usual one.
    HttpFile_t(HttpConnection_t& connection, win::Duration_t connectionTimeout,
               win::Duration_t sendReceiveTimeout);
    ~HttpFile_t() override;

    bool QueryInfoStatusCode(unsigned int& status) const override;
    std::optional<std::uint64_t> ContentLength() const override;
    virtual Headers_t ResponseHeaders() const { return mResponse.headers; }  // names in upper case
    // Authenticates with a proxy that asked for it, for this and all later requests.
    virtual void Authenticate();
    // Lets redirections lead from HTTPS to HTTP: for a file that is checked by itself, since a
    // mirror may speak nothing else.
    void AllowPlainMirrors() { mAllowsPlainMirrors = true; }
    bool IsOpen() const override { return mRequest.has_value(); }
    // Begins the request: a full address, or a path on the connection's server. Throws Exception_t
    // for a path when nobody has set which server that is.
    virtual void OpenURL(const std::wstring& url);
    // Only downloads can begin elsewhere than at the start.
    virtual void SendRequest(const thr::CancelRequested_t& cancelled,
                             std::optional<std::uint64_t> resumeOffset = std::nullopt);
    void Close() override;
    std::wstring Url() const override;
    void AddAuthentication(const std::wstring& user, const std::wstring& password) override;
    void AddHeader(const std::pair<std::wstring, std::wstring>& header) override;
    void AddHeaders(const Headers_t& headers) override;
    // Call it before `OpenURL`. False, with no verb set, for an invalid verb.
    virtual bool SetVerb(HttpCommand_t verb);
    virtual void SetBodyData(const std::wstring& contentType, const std::string& body,
                             const Headers_t& headers);
    // The body is a file. Sends user and password too, when they were given before.
    virtual void SetBodyData(const std::wstring& contentType, const std::wstring& path,
                             const Headers_t& headers);
    // The caller has built the parts.
    virtual void SetMultipartFormDataRequest(const std::string& body,
                                             const std::string& contentType,
                                             const std::string& transferEncoding,
                                             const Headers_t& headers);
    virtual std::string Response() const { return mBody; }
    bool WasInterrupted() const { return mWasInterrupted; }  // the connection was lost
    // A redirection led on without the body, so the answer says nothing about what was posted.
    bool WasBodyDropped() const { return mWasBodyDropped; }

protected:
    // Events of the exchange, in the order in which they occur. Downloads override them.
    virtual void ConnectionOpenCompleted();  // the answer's header is complete
    virtual void ConnectionHasBytesAvailable();
    virtual void ConnectionCanAcceptBytes() {}  // a piece of the request was sent
    virtual void ConnectionErrorOccurred();
    virtual void ConnectionEndOccurred();
    virtual void CreateAndOpenReadStream();
    virtual void WaitForServer(const thr::CancelRequested_t& cancelled);
    virtual void Redirect();
    virtual void ConnectionTimeoutOccurred();  // throws

    // Repeats the request for redirections and proxy logins until the answer is final.
    void SendAttempts(const thr::CancelRequested_t& cancelled);
    // Handles what happens until the answer is complete. The text is logged on a time-out.
    void ReadToEnd(const thr::CancelRequested_t& cancelled, const char* timeoutText);
    std::size_t ReadBytes(void* buffer, std::size_t size);
    unsigned int Status() const { return mResponse.status; }
    void StopWaiting() { mIsWaiting = false; }
    void CloseStream();
    void AddUserAgent();
    void AddCredentials();  // those that `AddAuthentication` was given

private:
    using Clock_t = std::chrono::steady_clock;

    HttpRequest_t& OpenRequest();
    const HttpRequest_t& OpenRequest() const;
    std::wstring ServerUrl(const std::wstring& path) const;
    bool HandleEvent(const thr::CancelRequested_t& cancelled);

    HttpConnection_t& mConnection;
    std::optional<HttpRequest_t> mRequest;
    std::unique_ptr<impl::HttpStream_t> mStream;
    HttpResponse_t mResponse;
    std::string mBody;
    std::string mVerb = "GET";
    std::optional<Credentials_t> mCredentials;
    bool mIsReading = false;  // until the answer is complete
    bool mIsWaiting = false;  // until it begins
    bool mWasInterrupted = false;
    bool mWasBodyDropped = false;
    bool mAllowsPlainMirrors = false;
    Clock_t::time_point mLastData;
    std::chrono::milliseconds mConnectionTimeout;
    std::chrono::milliseconds mSendReceiveTimeout;
};

}  // namespace net
