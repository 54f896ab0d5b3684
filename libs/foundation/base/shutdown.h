#pragma once

#include <functional>

// Singletons live until the process ends and are never destroyed, since worker threads and late
// destructors still use them. Whatever must be saved or stopped before the process ends registers a
// task here.
namespace base::system {

// Adds something to do at the end of the program. Tasks run in reverse order of registration.
void AtShutdown(std::function<void()> task);

// Called once by `main`, as the last thing that it does.
void ShutDown();

}  // namespace base::system
