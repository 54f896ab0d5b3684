#pragma once

#include <string>
#include <vector>

namespace plat {

struct Mount {
    std::string folder;  // that it is mounted on
    std::string source;  // the device, "/dev/sda1"
    std::string fileSystem;
};

// What is mounted, a later one over an earlier one in the same place. The environment variable
// PLAT_MOUNTINFO names a file that is read instead of the system's.
std::vector<Mount> Mounts();

}  // namespace plat
