/*
 * Passes work to the main thread's run loop and describes call stacks in readable form. The two
 * posting functions differ only in whether the loop gets a task or a timer. A stack trace takes
 * raw addresses, turns each into a line with the dynamic linker's knowledge, and demangles the
 * function names on the way.
 */
#include "base/thread.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <vector>

#include "plat/run_loop.h"
#include "plat/utf8.h"

namespace base::thread {

namespace {

std::string FrameLine(int number, void* address) {
    char position[64];
    std::snprintf(position, sizeof position, "%-4d", number);
    std::string line = position;
    Dl_info found{};
    const bool isKnown = dladdr(address, &found) != 0 && found.dli_fname != nullptr;
    line += isKnown ? found.dli_fname : "???";
    std::snprintf(position, sizeof position, " %p ", address);
    line += position;
    const bool hasName = isKnown && found.dli_sname != nullptr;
    line += hasName ? ReadableSymbol(found.dli_sname) : "???";
    // Without a function name the offset counts from where the file is loaded: 0x5010 in a file at
    // 0x4000 gives 4112, in decimal.
    const auto* start = static_cast<const char*>(hasName ? found.dli_saddr : found.dli_fbase);
    const auto offset = static_cast<long>(static_cast<const char*>(address) - start);
    return line + " + " + std::to_string(offset) + "\n";
}

}  // namespace

void RunOnMainThread(std::function<void()> function) {
    // Calling an empty std::function throws, and that would happen later in the loop, far from the
    // caller, so it is dropped here.
    if (function) {
        plat::RunLoop::Main().Post(std::move(function));
    }
}

void RunOnMainAfterDelay(std::function<void()> function, unsigned int seconds) {
    if (function) {
        plat::RunLoop::Main().StartTimer(std::chrono::seconds(seconds), false, std::move(function));
    }
}

bool IsOnMainThread() {
    return plat::RunLoop::IsMainThread();
}

std::wstring StackTrace() {
    // Room for 1024 frames; a deeper stack is cut there.
    std::vector<void*> frames(1024);
    const int count = backtrace(frames.data(), static_cast<int>(frames.size()));
    std::string lines;
    for (int i = 0; i < count; ++i) {
        lines += FrameLine(i, frames[i]);
    }
    return plat::ReadableWide(lines);
}

std::string ReadableSymbol(const char* symbol) {
    int status = 0;
    // The demangler allocates its result with malloc, hence std::free. It returns null for a name
    // it can't read, and then the symbol itself is the answer: "_ZN1a1bEv" becomes "a::b()",
    // "main" stays.
    const std::unique_ptr<char, void (*)(void*)> name(
        abi::__cxa_demangle(symbol, nullptr, nullptr, &status), std::free);
    return name ? name.get() : symbol;
}

}  // namespace base::thread
