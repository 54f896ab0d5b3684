#pragma once

#include <string>

namespace err {

// Tells this computer from others in usage statistics, without telling which one it is: a digest of
// its serial number or of its network address, or else a number that is new each time. Only those
// of the maker's own network are named. May ask the network.
std::wstring MachineUid();

}  // namespace err
