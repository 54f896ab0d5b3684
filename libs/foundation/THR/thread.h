#pragma once

#include <chrono>

#include "THR/stack.h"

namespace thr {

using ThreadFunction_t = void(Stack_t& arguments);

// Runs the function on a new thread, which is detached. An uncaught exception ends the thread and
// is written to the console.
void StartThread(ThreadFunction_t* function, Stack_t arguments);

// Handles one thing that is due on the run loop of the current thread: a call to one of its
// objects, a timer, a task. False when none came. The three functions differ in how long they wait
// for it.
bool ProcessMessageWithNoWait();
bool ProcessMessageWithInfiniteWait();
bool ProcessMessageUntil(std::chrono::steady_clock::time_point time);

}  // namespace thr
