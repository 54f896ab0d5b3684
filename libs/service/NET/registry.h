#pragma once

#include <string>

#include "WIN/registry.h"

namespace net {

// Which server answers questions about updates: settings of the local machine, read once.
// WIN/registry.h tells where an administrator writes them.
class Registry_t {
public:
    Registry_t();

    std::wstring WebServer() const;  // a host name; empty until somebody sets it
    int ServerPort() const;

private:
    win::ConstRegValue_t<std::wstring> mWebServer;
    win::ConstRegValue_t<unsigned short> mServerPort;
};

const Registry_t& Registry();

}  // namespace net
