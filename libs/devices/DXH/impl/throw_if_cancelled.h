#pragma once

#include "GLO/exception.h"
#include "THR/cancel.h"

namespace dxh {

// Copies end without an error when the user cancels them, so this follows each.
inline void ThrowIfCancelled(const thr::CancelRequested_t& cancelRequested) {
    if (cancelRequested()) {
        throw glo::Terminate_t(__FILE__, __LINE__);
    }
}

}  // namespace dxh
