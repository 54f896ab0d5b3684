#pragma once

#include <chrono>

#include "THR/stack.h"

namespace thr {

using ThreadFunction_t = void(Stack_t& arguments);

// Runs the function on a new thread, which is detached. An uncaught exception ends the thread and
// is written to the console.
void StartThread(ThreadFunction_t* function, Stack_t arguments);

// Each of these handles one thing that is due on the run loop of the current thread: a call to one
// of its objects, a timer, a task. They differ in how long they wait for it. False when none came.
bool ProcessMessageWithNoWait();
bool ProcessMessageWithInfiniteWait();
bool ProcessMessageUntil(std::chrono::steady_clock::time_point time);

}  // namespace thr
