#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <type_traits>

#include "UNT/core/status.h"

namespace unt {

// The part of the memory whose ends are multiples of 16.
inline std::span<std::byte> AlignedPart(std::span<std::byte> memory) {
    constexpr std::size_t cAlignment = 16;
    void* begin = memory.data();
    std::size_t size = memory.size();
    if (std::align(cAlignment, 0, begin, size) == nullptr) {
        return {};
    }
    return {static_cast<std::byte*>(begin), size / cAlignment * cAlignment};
}

// Hands out a caller's memory from its beginning. Once that is used up all it gives is empty.
class Carver_t {
public:
    explicit Carver_t(std::span<std::byte> memory) : mRest(AlignedPart(memory)) {}

    std::span<std::byte> Bytes(std::uint64_t size) {
        if (size >= mRest.size()) {
            return mRest = {};
        }
        const std::span<std::byte> taken = mRest.first(size);
        mRest = AlignedPart(mRest.subspan(size));
        return taken;
    }

    template <typename Item>
    std::span<Item> Array(std::size_t count) {
        static_assert(std::is_trivially_destructible_v<Item>);
        const std::span<std::byte> bytes = Bytes(count * sizeof(Item));
        const std::span items(reinterpret_cast<Item*>(bytes.data()), bytes.size() / sizeof(Item));
        std::uninitialized_value_construct(items.begin(), items.end());
        return items;
    }

    template <typename Item>
    void Give(std::span<Item>& array, std::size_t count) {
        array = Array<Item>(count);
    }

    // Takes the room of an object that lies elsewhere.
    template <typename Object>
    Object* Count(Object& object) {
        Bytes(sizeof object);
        return &object;
    }

    std::span<std::byte> Rest() const { return mRest; }
    Status_t Status() const { return mRest.empty() ? Status_t::Full : Status_t::Ok; }

private:
    std::span<std::byte> mRest;
};

}  // namespace unt
