#pragma once

namespace plat {

// Whether a network that is up leads out of this machine. Sends nothing.
bool HasNetwork();

}  // namespace plat
