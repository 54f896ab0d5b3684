/*
 * Reads the update server's host and port from two machine-wide registry values; unset, they count
 * as an empty host and the HTTPS port.
 */
#include "NET/registry.h"

#include "NET/http_message.h"

namespace net {

Registry_t::Registry_t()
    : mWebServer(win::BrelkoLocalMachineKey(), L"UpdateWebServer"),
      mServerPort(win::BrelkoLocalMachineKey(), L"UpdateServerPort") {}

std::wstring Registry_t::WebServer() const {
    return mWebServer.HasValue() ? mWebServer.Get() : std::wstring();
}

int Registry_t::ServerPort() const {
    return mServerPort.HasValue() ? mServerPort.Get() : gcHttpsPort;
}

const Registry_t& Registry() {
    // Not destroyed at exit, so other statics may still use it in their destructors.
    static const auto& registry = *new Registry_t;
    return registry;
}

}  // namespace net
