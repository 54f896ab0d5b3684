#pragma once

#include <functional>

// Singletons live until the process ends and are never destroyed, since worker threads and late
// destructors still use them. What must reach the disk or be stopped before is done in one step.
namespace base::system {

// Adds something to do at the end of the program. The latest is done first.
void AtShutdown(std::function<void()> task);

// Called once by `main`, as the last thing that it does.
void ShutDown();

}  // namespace base::system
