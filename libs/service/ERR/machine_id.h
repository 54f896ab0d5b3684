#pragma once

#include <string>

namespace err {

// An anonymous id of this computer for usage statistics: a digest of its serial number or of its
// network address, or else a number that is new each time. Only computers in the maker's own
// network are identified by name. May ask the network.
std::wstring MachineUid();

}  // namespace err
