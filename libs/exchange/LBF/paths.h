#pragma once

#include <string>

namespace lbf {

// The folder of the workspace that holds the user's data of the running version. Ends in "/". It is
// named after the version: a program whose version goes up moves the old folder there before it
// uses the new one, or its users miss their adventures.
std::wstring CurrentVersionPath();

}  // namespace lbf
