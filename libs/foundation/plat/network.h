#pragma once

#include <string>

namespace plat {

// Whether a network that is up leads out of this machine. Sends nothing.
bool HasNetwork();

// This computer's name with its domain, as the network knows it. May ask the network; "" when it
// does not know.
std::string HostName();

// The address of the interface that leads out of this machine, "52:54:00:12:34:56" in capitals; ""
// for none.
std::string HardwareAddress();

}  // namespace plat
