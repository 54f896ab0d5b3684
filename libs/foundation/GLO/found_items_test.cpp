/*
 * Looks for a letter in a text through the two callbacks that a lazy search needs, and checks the
 * places found, an empty result and copied iterators.
 */
#include "GLO/found_items.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Finds the places of a letter in a text.
class Text_t {
public:
    using Found_t = glo::FoundItems_t<Text_t, std::size_t, char, char>;

    explicit Text_t(const std::string& text) : mText(text) {}
    Found_t Find(char letter) const { return {*this, letter, &Text_t::First, &Text_t::Next}; }

private:
    glo::AutoPtr<std::size_t> First(char& wanted, const char& letter) const {
        // Next is not given the letter, so the state must carry it.
        wanted = letter;
        const std::size_t place = mText.find(letter);
        return glo::AutoPtr<std::size_t>(place == mText.npos ? nullptr : new std::size_t(place));
    }
    void Next(glo::AutoPtr<std::size_t>& place, char& wanted) const {
        *place = mText.find(wanted, *place + 1);
        // An empty pointer makes the iterator equal to the default one that `end()` returns, which
        // stops the loop.
        if (*place == mText.npos) {
            place.Reset();
        }
    }
    std::string mText;
};

TEST(FoundItems, AreFoundOneByOne) {
    const Text_t text("banana");
    std::string places;
    for (const std::size_t place : text.Find('a')) {
        places += std::to_string(place);
    }
    EXPECT_EQ("135", places);
    EXPECT_TRUE(text.Find('x').empty());

    const auto found = text.Find('a');
    auto one = found.begin();
    // The copy holds place 3 and a state of its own, so the next step moves only `one`, to 5.
    auto other = ++one;  // goes on by itself
    ++one;
    EXPECT_EQ(5u, *one);
    EXPECT_EQ(3u, *other);
    EXPECT_EQ(found.end(), ++one);
}

}  // namespace
