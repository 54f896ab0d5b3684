#pragma once

#include <memory>
#include <string>

#include "GLO/smart_ptr.h"

namespace net {

// What all requests to one server share: its address, the lines that stay open between them, and
// what was learned about the proxy on the way. Belongs to one thread at a time.
class HttpConnection_t : public glo::NonCopyable_t {
public:
    HttpConnection_t(const std::wstring& host, int port);

    const std::wstring& Host() const { return mHost; }
    int GetServerPort() const { return mPort; }

    // The proxy on the way wants more than the plain login that its address holds: from now on,
    // each exchange begins with finding out how it wants to be asked.
    bool NegotiatesWithProxy() const { return mNegotiatesWithProxy; }
    void NegotiateWithProxy() { mNegotiatesWithProxy = true; }

    // The open lines, kept by the transport library.
    const std::shared_ptr<void>& Lines() const { return mLines; }

private:
    std::wstring mHost;
    int mPort;
    bool mNegotiatesWithProxy = false;
    std::shared_ptr<void> mLines;
};

}  // namespace net
