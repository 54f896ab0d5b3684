#pragma once

#include <cstdint>
#include <optional>

namespace app {

// Opens the window and runs it until the user closes it. Gives the exit status.
// The device with that unit id is selected when it is found.
int RunWindow(int argc, char** argv, std::optional<std::uint32_t> unitId);

}  // namespace app
