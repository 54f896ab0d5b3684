#pragma once

namespace app {

// Opens the window and runs it until the user closes it. Gives the exit status.
int RunWindow(int argc, char** argv);

}  // namespace app
