#pragma once

namespace win {

// A number for the calling thread. Numbers are never reused within a process.
unsigned int GetThreadId();

bool IsMainThread();

}  // namespace win
