#pragma once

#include <string>

namespace plat {

// Has the user's file manager open the folder of a "file://" address, with that item selected.
// False when there is none that can.
bool ShowInFileManager(const std::string& fileUrl);

}  // namespace plat
