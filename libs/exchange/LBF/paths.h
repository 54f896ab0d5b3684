#pragma once

#include <string>

namespace lbf {

// The folder of the workspace that holds the user's data of the running version. Ends in "/".
std::wstring CurrentVersionPath();

}  // namespace lbf
