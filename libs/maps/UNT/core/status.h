#pragma once

#include <cstdint>
#include <source_location>

namespace unt {

// What the engine's functions answer. They throw nothing.
enum class [[nodiscard]] Status_t : std::uint32_t{
    Ok = 0,
    Failure = 1,    // damaged or missing data, a file that cannot be read, a bad argument
    Full = 2,       // an output is full, or what was read could not be decoded
    NotFound = 3,   // no such thing, filtered out, or the end of an iteration
    Cancelled = 4,  // by the progress callback
};

// Leaves the calling function with the status of `call`, unless that is Ok.
#define UNT_TRY(call)                                                                     \
    do {                                                                                  \
        if (const ::unt::Status_t untStatus = (call); untStatus != ::unt::Status_t::Ok) { \
            return untStatus;                                                             \
        }                                                                                 \
    } while (false)

// For a caller's mistake, never for what a file or stored user data holds. Stops the process in
// our own builds; release and beta builds go on, so the code behind it must still be safe.
void MDB_utl_assert_impl(bool condition,
                         std::source_location where = std::source_location::current());

}  // namespace unt
