# What every target of the suite is compiled and linked with.

option(SUITE_SANITIZE "Build with the address and undefined-behaviour sanitizers" OFF)
option(SUITE_SANITIZE_THREADS "Build with the thread sanitizer, which goes with no other" OFF)
option(SUITE_WERROR "Treat warnings as errors (CI does)" OFF)

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_ENABLE_EXPORTS ON)  # stack traces in logs and crash reports show function names
set(CMAKE_CXX_FLAGS_DEBUG "-O0 -g1")
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")  # no NDEBUG: a failed check stops the program everywhere
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY "${PROJECT_BINARY_DIR}/bin")

# Coordinates must come out the same on every machine: no fused multiply-add, never fast-math.
add_compile_options(-Wall -Wextra -ffp-contract=off)
# GCC 12 drops a pair of conversions from double to float and back when it vectorizes them.
string(APPEND CMAKE_CXX_FLAGS_RELEASE " -fno-tree-slp-vectorize")
# File names reach logs and reports: they begin at the root of the source tree.
add_compile_options(-fmacro-prefix-map=${PROJECT_SOURCE_DIR}/=)
if(SUITE_WERROR)
    add_compile_options(-Werror)
endif()
if(SUITE_SANITIZE)
    add_compile_options(-O1 -fsanitize=address,undefined -fno-sanitize-recover=all -fno-omit-frame-pointer)
    add_compile_options(-Wno-maybe-uninitialized)  # the checks put in here confuse that warning
    # The runtime inside the program: tests with emulated devices load a library of their own first.
    # At a fixed address, since the sanitizers' tables take long to relocate at each start.
    add_link_options(-fsanitize=address,undefined -static-libasan -no-pie)
endif()
if(SUITE_SANITIZE_THREADS)
    add_compile_options(-O1 -fsanitize=thread -fno-omit-frame-pointer)
    add_link_options(-fsanitize=thread -static-libtsan)
endif()

find_program(SUITE_CCACHE ccache)
if(SUITE_CCACHE AND NOT PROJECT_SOURCE_DIR MATCHES "\\$")  # ccache takes that for a variable
    # The cache sees paths relative to the build folder, so that several checkouts share it.
    set(CMAKE_CXX_COMPILER_LAUNCHER
        env "CCACHE_BASEDIR=${PROJECT_SOURCE_DIR}" CCACHE_NOHASHDIR=1 "${SUITE_CCACHE}")
    file(RELATIVE_PATH root "${CMAKE_BINARY_DIR}" "${PROJECT_SOURCE_DIR}")
    add_compile_options(-fmacro-prefix-map=${root}=)
endif()
find_program(SUITE_MOLD mold)
if(SUITE_MOLD)
    add_link_options(-fuse-ld=mold)
endif()

find_package(Threads REQUIRED)
find_package(GTest REQUIRED)
