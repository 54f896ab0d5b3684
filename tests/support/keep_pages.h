#pragma once

#include <benchmark/benchmark.h>
#include <malloc.h>

// For Setup() of a benchmark: freed memory stays with the process. Otherwise the system's cost for
// fresh pages would decide, and that differs more from run to run than the contestants do.
inline void KeepPages(const benchmark::State&) {
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, -1);
}
