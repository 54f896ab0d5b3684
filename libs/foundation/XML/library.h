#pragma once

#include <cstdint>

namespace xml {

// Keeps Xerces-C initialised, with a memory manager of our own.
//
// Whatever in this library touches the parser holds one for as long as it lives, so most callers
// never need to. Code that calls the parser library directly, or that was generated upon it, holds
// one around its work, and creates it first: the first code that initialises Xerces-C chooses the
// memory manager.
//
// Xerces-C stays initialised after the last Lib_t is gone, which saves time for the next document.
// Only after a large document is it shut down, to free its memory.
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
