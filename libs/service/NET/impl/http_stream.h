#pragma once

#include <chrono>
#include <cstddef>
#include <cstdio>
#include <memory>
#include <string>
#include <string_view>

#include "NET/http_connection.h"
#include "NET/http_message.h"

struct curl_slist;

namespace net::impl {

// One request on its way and the answer that comes back, over libcurl. Nothing moves but in `Wait`,
// on the thread that calls it. Destroying the object ends the transfer.
//
// libcurl takes the proxy, with the login for it, from the environment (http_proxy, https_proxy,
// no_proxy). We add the certificates that SSL_CERT_FILE names, and
// NET_CONNECT_TO=host:443:address:port, which leads connections elsewhere; the certificate must be
// that of the host all the same.
class HttpStream_t {
public:
    enum class Event_t {
        None,
        OpenCompleted,  // the answer's header is complete
        HasBytesAvailable,
        CanAcceptBytes,  // a piece of the body was sent
        ErrorOccurred,
        EndOccurred
    };

    HttpStream_t(const HttpRequest_t& request, const HttpConnection_t& connection);
    ~HttpStream_t();
    HttpStream_t(const HttpStream_t&) = delete;
    HttpStream_t& operator=(const HttpStream_t&) = delete;

    // What happened next, waiting at most that long for it. Bytes that have arrived are reported
    // until they are read.
    Event_t Wait(std::chrono::milliseconds limit);

    const HttpResponse_t& Response() const { return mResponse; }
    std::size_t Read(void* buffer, std::size_t size);
    int ErrorCode() const { return mError; }  // libcurl's
    bool IsCertificateRefused() const;

private:
    void SetText(int option, const std::wstring& text);
    void SetLine();
    void SetRequest(const HttpRequest_t& request);
    void SetHeaders(const HttpRequest_t& request);
    void SetBody(const std::string& body);
    void SetBodyFile(const std::wstring& path);

    Event_t NextEvent();
    void Transfer();
    void Finish(int error);
    void TakeHeaderLine(std::string_view line);
    void TakeAnswer();  // the header that came last is that of the answer

    static std::size_t OnHeader(const char* data, std::size_t, std::size_t size, void* stream);
    static std::size_t OnBody(const char* data, std::size_t, std::size_t size, void* stream);

    std::shared_ptr<void> mLines;  // libcurl handles, the longest-lived first
    std::shared_ptr<void> mTransfer;
    std::shared_ptr<void> mLoop;
    std::shared_ptr<curl_slist> mHeaders;
    std::shared_ptr<curl_slist> mDetour;
    std::shared_ptr<std::FILE> mBodyFile;
    bool mNegotiatesWithProxy;

    HttpResponse_t mIncoming;  // the latest header
    bool mIsIncomingComplete = false;
    HttpResponse_t mResponse;
    std::string mArrived;
    std::size_t mRead = 0;  // of what arrived
    long mSent = 0;
    int mError = 0;
    bool mIsFinished = false;
    bool mIsOpenReported = false;
};

}  // namespace net::impl
