#pragma once

#include <memory>
#include <string>

#include "GLO/smart_ptr.h"

namespace net {

// What all requests to one server share: its address, the connections that are kept alive between
// them, and what was learned about the proxy on the way. Belongs to one thread at a time.
class HttpConnection_t : public glo::NonCopyable_t {
public:
    HttpConnection_t(const std::wstring& host, int port);

    const std::wstring& Host() const { return mHost; }
    int GetServerPort() const { return mPort; }

    // The proxy on the way refused the plain login from its address: from now on, each exchange
    // first negotiates the authentication method.
    bool NegotiatesWithProxy() const { return mNegotiatesWithProxy; }
    void NegotiateWithProxy() { mNegotiatesWithProxy = true; }

    // libcurl's cache of open connections.
    const std::shared_ptr<void>& Lines() const { return mLines; }

private:
    std::wstring mHost;
    int mPort;
    bool mNegotiatesWithProxy = false;
    std::shared_ptr<void> mLines;
};

}  // namespace net
