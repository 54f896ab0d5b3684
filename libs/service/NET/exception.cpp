#include "NET/exception.h"

#include "plat/utf8.h"

namespace net {

InvalidRequest_t::InvalidRequest_t(const char* sourceFile, unsigned short line,
                                   const std::string& request)
    : Exception_t(sourceFile, line, plat::ReadableWide(request)), mRequest(request) {}

InvalidResponse_t::InvalidResponse_t(const char* sourceFile, unsigned short line,
                                     const std::string& request, const std::string& response,
                                     const std::string& parseError)
    : Exception_t(sourceFile, line, {}), mParseError(parseError) {
    if (!request.empty()) {
        AppendToWhat(L"Request=" + plat::ReadableWide(request) + L"\n");
    }
    if (!response.empty()) {
        AppendToWhat(L"Response=" + plat::ReadableWide(response) + L"\n");
    }
}

}  // namespace net
