#pragma once

#include <cstdint>

namespace xml {

// Keeps the parser library running, with a memory manager of our own.
//
// Whatever in this library touches the parser holds one for as long as it lives, so most callers
// never need to. Code that calls the parser library directly, or that was generated upon it, holds
// one around its work, and takes it first: what starts the parser library before us decides on its
// memory.
//
// The parser library goes on running after the last hold, which saves its start for the next
// document; only after a large one it is stopped, and its memory given back.
class Lib_t {
public:
    Lib_t();  // throws xml::Exception_t when the parser library cannot be started
    Lib_t(const Lib_t&) : Lib_t() {}
    Lib_t& operator=(const Lib_t&) { return *this; }
    ~Lib_t();

private:
    static std::uint64_t mInstanceCount;
};

}  // namespace xml
