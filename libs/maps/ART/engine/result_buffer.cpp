/*
 * Keeps one block of memory for reuse and replaces it only when more is asked for than it holds.
 */
#include "ART/engine/result_buffer.h"

#include <new>

namespace art {

std::span<std::byte> ResultBuffer_t::Get(std::size_t size) {
    constexpr std::size_t cTooSmall = 1 << 20;
    if (mSize >= size) {
        return {mBytes.get(), size};
    }
    // The old block is freed before the search, so the two never take up memory together.
    mBytes.reset();
    mSize = 0;
    for (; size > cTooSmall; size /= 2) {
        mBytes = mAllocate(size);
        if (mBytes) {
            mSize = size;
            return {mBytes.get(), size};
        }
    }
    return {};
}

ResultBuffer_t::Bytes_t ResultBuffer_t::Allocate(std::size_t size) {
    return Bytes_t(new (std::nothrow) std::byte[size]);
}

}  // namespace art
