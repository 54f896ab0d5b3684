/*
 * Copies from the source's current position until a read returns nothing.
 */
#include "FIL/copy_file.h"

#include <vector>

namespace fil {

bool CopyFile(FileIntf_t& from, FileIntf_t& to, thr::Progress_t& progress,
              const thr::CancelRequested_t& cancelRequested, std::uint32_t blockSize) {
    std::vector<char> block(blockSize);
    while (const std::uint64_t count = from.Read(block.data(), block.size())) {
        // The block just read is dropped here: the source has moved past it, but neither target
        // nor progress has.
        if (cancelRequested()) {
            return false;
        }
        to.Write(block.data(), count);
        progress.Increment(static_cast<std::uint32_t>(count));
    }
    return true;
}

}  // namespace fil
