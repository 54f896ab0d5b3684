#pragma once

#include "UNT/core/status.h"

// For callers who can do without what they asked for.
namespace unt {

constexpr Status_t OkIfNotFound(Status_t status) {
    return status == Status_t::NotFound ? Status_t::Ok : status;
}
// Makes Ok of NotFound, and of Full, which says that there was room for some of it only.
constexpr Status_t OkIfSomeOrNone(Status_t status) {
    return status == Status_t::Full ? Status_t::Ok : OkIfNotFound(status);
}

}  // namespace unt
