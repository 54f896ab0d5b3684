#pragma once

#include <cwchar>
#include <map>
#include <optional>
#include <string>

// What goes to a server and what comes back.
namespace net {

using Headers_t = std::map<std::wstring, std::wstring>;

// Names of header fields are the same in any case.
struct NoCaseLess_t {
    bool operator()(const std::wstring& a, const std::wstring& b) const {
        return wcscasecmp(a.c_str(), b.c_str()) < 0;
    }
};

// What the statuses of answers mean that we tell apart.
inline constexpr unsigned int gcStatusOk = 200;
inline constexpr unsigned int gcStatusRestOfFile = 206;  // from the place on that was asked for
inline constexpr unsigned int gcStatusMovedForGood = 301;
inline constexpr unsigned int gcStatusFoundElsewhere = 302;
inline constexpr unsigned int gcStatusRepeatElsewhere = 307;  // the very same request
inline constexpr unsigned int gcStatusProxyWantsLogin = 407;

inline constexpr int gcHttpPort = 80;
inline constexpr int gcHttpsPort = 443;

struct Credentials_t {
    std::wstring user;
    std::wstring password;
};

struct HttpRequest_t {
    std::string verb;
    std::string url;
    std::map<std::wstring, std::wstring, NoCaseLess_t> headers;
    std::optional<std::string> body;
    std::optional<std::wstring> bodyFile;  // in place of the body: read while it is sent
    std::optional<Credentials_t> credentials;
};

struct HttpResponse_t {
    unsigned int status = 0;  // 0 until the header is complete
    Headers_t headers;        // names in upper case; fields of one name are joined by ", "
};

}  // namespace net
