#pragma once

#include <sys/resource.h>

#include <csignal>

// While it lives, a write that would make a file larger than so many bytes fails.
class FullDisk_t {
public:
    explicit FullDisk_t(rlim_t largestFile) {
        getrlimit(RLIMIT_FSIZE, &mUsual);
        std::signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{largestFile, mUsual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk_t() { setrlimit(RLIMIT_FSIZE, &mUsual); }
    FullDisk_t(const FullDisk_t&) = delete;
    FullDisk_t& operator=(const FullDisk_t&) = delete;

private:
    rlimit mUsual{};
};
