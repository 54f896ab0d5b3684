#pragma once

#include <cstdio>
#include <string>

// Prints what a benchmark with a `main` of its own has measured, so that `benchmarks.py` finds it
// by its name.
inline void PrintTime(const std::string& name, double milliseconds) {
    std::printf("%s: %.4g ms\n", name.c_str(), milliseconds);
    std::fflush(stdout);
}
