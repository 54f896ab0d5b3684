/*
 * Checks that a cache gives each thread an object of its own, that a worker's object outlives its
 * thread until it is deleted by address, and that deleting it twice reports false.
 */
#include "THR/thread_local_cache.h"

#include <gtest/gtest.h>

#include <string>
#include <thread>

namespace {

TEST(ThreadLocalCache, HasAnObjectForEachThread) {
    thr::ThreadLocalCache_t<std::string> cache;
    cache.GetInstance() = "main";
    const std::string* others = nullptr;
    std::thread([&] { others = &(cache.GetInstance() += "worker"); }).join();
    EXPECT_EQ("main", cache.GetInstance());
    EXPECT_EQ("worker", *others);
    EXPECT_TRUE(cache.DeleteInstance(others));
    EXPECT_FALSE(cache.DeleteInstance(others));
    cache.Clear();
    EXPECT_EQ("", cache.GetInstance());
}

}  // namespace
