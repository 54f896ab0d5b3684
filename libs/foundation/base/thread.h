#pragma once

#include <functional>
#include <string>

namespace base::thread {

// Hands work to the main thread and returns at once, also when called there. Tasks run in the order
// in which they came due. An empty function does nothing.
void RunOnMainThread(std::function<void()> function);
void RunOnMainAfterDelay(std::function<void()> function, unsigned int seconds);

bool IsOnMainThread();

// The caller's call stack, a line a frame: number, file, address, function, offset.
std::wstring StackTrace();

// Demangles the name of a function or class. Other names are returned unchanged.
std::string ReadableSymbol(const char* symbol);

}  // namespace base::thread
