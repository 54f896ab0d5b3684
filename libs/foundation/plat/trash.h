#pragma once

#include <string>
#include <system_error>

namespace plat {

// Puts a file or a folder into the user's trash, from where it can be brought back.
std::error_code MoveToTrash(const std::string& path);

}  // namespace plat
