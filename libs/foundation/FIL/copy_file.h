#pragma once

#include <cstdint>

#include "FIL/file.h"
#include "THR/cancel.h"
#include "THR/progress.h"

namespace fil {

// Copies the rest of one file to another, block by block, with the progress growing by each block's
// bytes. A request to cancel ends it without an error: the target then holds what came before, and
// the result is false.
bool CopyFile(FileIntf_t& from, FileIntf_t& to, thr::Progress_t& progress,
              const thr::CancelRequested_t& cancelRequested, std::uint32_t blockSize);

}  // namespace fil
