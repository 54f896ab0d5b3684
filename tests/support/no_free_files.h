#pragma once

#include <sys/resource.h>

// Whether a program can go on without free descriptors. The sanitizers can't: where they check the
// type of an object, they open a pipe, and take the object for damaged without one.
#ifdef __SANITIZE_ADDRESS__
inline constexpr bool gcCanLackFiles = false;
#else
inline constexpr bool gcCanLackFiles = true;
#endif

// While it lives, the process can open no file with a descriptor of this number or above: by
// default none at all.
class NoFreeFiles_t {
public:
    explicit NoFreeFiles_t(rlim_t firstRefused = 0) {
        getrlimit(RLIMIT_NOFILE, &mUsual);
        const rlimit limit{firstRefused, mUsual.rlim_max};
        setrlimit(RLIMIT_NOFILE, &limit);
    }
    ~NoFreeFiles_t() { setrlimit(RLIMIT_NOFILE, &mUsual); }
    NoFreeFiles_t(const NoFreeFiles_t&) = delete;
    NoFreeFiles_t& operator=(const NoFreeFiles_t&) = delete;

private:
    rlimit mUsual{};
};
