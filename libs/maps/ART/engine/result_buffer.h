#pragma once

#include <cstddef>
#include <memory>
#include <span>

namespace art {

// The memory that the engine calculates a route in, and leaves it in until the next. It keeps its
// size, and costs only what a search touches.
class ResultBuffer_t {
public:
    using Bytes_t = std::unique_ptr<std::byte[]>;
    using Allocate_t = Bytes_t(std::size_t size);  // null when there is no memory

    explicit ResultBuffer_t(Allocate_t* allocate = Allocate) : mAllocate(allocate) {}

    // `size` bytes. When they can't be had, half of them, and so on; none when it comes down to a
    // MiB.
    std::span<std::byte> Get(std::size_t size);

private:
    static Bytes_t Allocate(std::size_t size);

    Allocate_t* mAllocate;
    Bytes_t mBytes;
    std::size_t mSize = 0;
};

}  // namespace art
