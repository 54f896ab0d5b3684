/*
 * Drives the buffer with an allocator whose limit the test sets.
 */
#include "ART/engine/result_buffer.h"

#include <gtest/gtest.h>

TEST(ResultBuffer, TakesWhatMemoryThereIs) {
    // Static, since a lambda that captures can't become a function pointer.
    static std::size_t limit, asked;
    const auto allocate = [](std::size_t size) {
        ++asked;
        return art::ResultBuffer_t::Bytes_t(size <= limit ? new std::byte[size] : nullptr);
    };
    constexpr std::size_t cMiB = 1 << 20;
    art::ResultBuffer_t buffer(allocate);
    limit = 40 * cMiB;
    EXPECT_EQ(32 * cMiB, buffer.Get(64 * cMiB).size());
    EXPECT_EQ(2, asked);
    EXPECT_EQ(2 * cMiB, buffer.Get(2 * cMiB).size());
    EXPECT_EQ(2, asked) << "it has enough already";
    // Sizes from 64 down to 2 MiB are refused, and 1 MiB is not tried.
    limit = cMiB;
    EXPECT_TRUE(buffer.Get(64 * cMiB).empty());
}
