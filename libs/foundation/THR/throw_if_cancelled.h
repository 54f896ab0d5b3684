#pragma once

#include "GLO/exception.h"
#include "THR/cancel.h"

namespace thr {

// Ends an operation between two of its steps when the user wants that.
inline void ThrowIfCancelled(const CancelRequested_t& cancelled) {
    if (cancelled()) {
        throw glo::Terminate_t(__FILE__, __LINE__);
    }
}

}  // namespace thr
