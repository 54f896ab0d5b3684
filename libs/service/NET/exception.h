#pragma once

#include <string>

#include "GLO/exception.h"

// What can go wrong with a server. The program shows its server sheet for every net::Exception_t.
namespace net {

class Exception_t : public glo::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : glo::Exception_t(sourceFile, line, reason) {}
};

// An exchange about one address failed.
class HttpException_t : public Exception_t {
public:
    HttpException_t(const char* sourceFile, unsigned short line, const std::wstring& url,
                    const std::wstring& reason)
        : Exception_t(sourceFile, line, reason), mUrl(url) {}
    const std::wstring& Url() const { return mUrl; }

private:
    std::wstring mUrl;
};

// The answer was not what was asked for. The code is the answer's status, 0 when there is none.
class HttpCommError_t : public HttpException_t {
public:
    HttpCommError_t(const char* sourceFile, unsigned short line, const std::wstring& url,
                    int errorCode = 0)
        : HttpException_t(sourceFile, line, url, {}), mErrorCode(errorCode) {}
    int ErrorCode() const { return mErrorCode; }

private:
    int mErrorCode;
};

// The certificate is not that of the server, or not valid at what this computer takes for the time.
class CertificateRefused_t : public HttpException_t {
public:
    CertificateRefused_t(const char* sourceFile, unsigned short line, const std::wstring& url)
        : HttpException_t(sourceFile, line, url, {}) {}
};

// A file did not arrive whole.
class HttpReadFailure_t : public HttpException_t {
public:
    HttpReadFailure_t(const char* sourceFile, unsigned short line, const std::wstring& url)
        : HttpException_t(sourceFile, line, url, {}) {}
};

// The server is not to blame: this computer could not keep the file, as when its disk is full.
class FileNotKept_t : public HttpReadFailure_t {
public:
    using HttpReadFailure_t::HttpReadFailure_t;
};

class InvalidFileUrl_t : public HttpException_t {
public:
    using HttpException_t::HttpException_t;
};

// The server was silent for too long.
class ConnectionTimeout_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The server refused a request document. Reason() returns that document.
class InvalidRequest_t : public Exception_t {
public:
    InvalidRequest_t(const char* sourceFile, unsigned short line, const std::string& request);
    const std::string& Request() const { return mRequest; }

private:
    std::string mRequest;
};

// The answer is no document of the kind that was asked for. Request and answer stand in `what()`
// when they are given.
class InvalidResponse_t : public Exception_t {
public:
    InvalidResponse_t(const char* sourceFile, unsigned short line, const std::string& request,
                      const std::string& response, const std::string& parseError = {});

    // What the parser said about it; empty for an answer that could be read, and when the server
    // did not answer the question at all.
    const std::string& ParseError() const { return mParseError; }

private:
    std::string mParseError;
};

}  // namespace net
