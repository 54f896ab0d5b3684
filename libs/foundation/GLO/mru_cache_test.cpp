/*
 * Lets pages write their names into a string as they are deleted, and reads from it when and in
 * which order the caches let go of them.
 */
#include "GLO/mru_cache.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Tells when it goes.
class Page_t {
public:
    Page_t(char name, std::string& gone) : mName(name), mGone(gone) {}
    ~Page_t() { mGone += mName; }

private:
    char mName;
    // The string must outlive the page, whose destructor writes to it.
    std::string& mGone;
};

TEST(MRUCache, DropsWhatWasNotUsedForLongest) {
    std::string gone;
    {
        glo::MRUCache_t<char, Page_t> cache(2);
        const auto insert = [&](char name) {
            cache.Insert(name, glo::AutoPtr<Page_t>(new Page_t(name, gone)));
        };
        insert('a');
        insert('b');
        // This lookup counts as a use, so "c" evicts "b" and not "a".
        EXPECT_TRUE(cache.Find('a'));
        insert('c');
        EXPECT_EQ("b", gone);
        EXPECT_FALSE(cache.Find('b'));
        EXPECT_TRUE(cache.Find('a'));
    }
    // The destructor starts with the least recently used page, which is "c" after the lookup of
    // "a".
    EXPECT_EQ("bca", gone);
}

TEST(PointerMRUCache, ParksWhatLeftLast) {
    std::string gone;
    glo::PointerMRUCache_t<char, Page_t> cache(1);
    for (const char name : {'a', 'b', 'c'}) {
        cache.Insert(name, new Page_t(name, gone));
    }
    // "b" pushed "a" out into parking; "c" then pushed out "b", which took the place of "a" there.
    EXPECT_EQ("a", gone);
    // The returned pointer is a temporary, so "b" is deleted when this statement ends.
    EXPECT_TRUE(cache.TakeParked());
    EXPECT_EQ("ab", gone);
    EXPECT_FALSE(cache.TakeParked());
    cache.Insert('d', new Page_t('d', gone));
    cache.clear();
    // `clear` deletes the cached "d" before the parked "c".
    EXPECT_EQ("abdc", gone);
}

TEST(MRUCache, HoldsAtLeastOneValue) {
    glo::MRUCache_t<char, int> cache(0);
    cache.Insert('a', std::make_unique<int>(1));
    cache.Insert('b', std::make_unique<int>(2));
    EXPECT_FALSE(cache.Find('a'));
    EXPECT_TRUE(cache.Find('b'));
}

}  // namespace
