/*
 * Checks the byte layout of a stack, the reverse order of reading, and that a pop which asks for
 * too much fails without taking anything.
 */
#include "THR/stack.h"

#include <gmock/gmock.h>

#include "GLO/exception.h"

using testing::ElementsAre;
using testing::HasSubstr;

TEST(Stack, GivesValuesBackInReverseOrder) {
    thr::Stack_t stack;
    stack << 7u << std::string("AB");
    // Four bytes for the number, lowest first, then two characters and their length in eight
    // bytes.
    EXPECT_THAT(stack.Bytes(), ElementsAre(7, 0, 0, 0, 'A', 'B', 2, 0, 0, 0, 0, 0, 0, 0));
    // The wide literal is a pointer, but one that converts to std::wstring, so its text is pushed
    // and not its address.
    stack << std::wstring() << L"Ж" << true;

    bool truth = false;
    std::wstring wide;
    // Filled beforehand, to show that reading an empty text clears the old one.
    std::wstring empty = L"not yet";
    std::string narrow;
    unsigned int number = 0;
    stack >> truth >> wide >> empty >> narrow >> number;
    EXPECT_TRUE(truth);
    EXPECT_EQ(L"Ж", wide);
    EXPECT_EQ(L"", empty);
    EXPECT_EQ("AB", narrow);
    EXPECT_EQ(7u, number);
    EXPECT_TRUE(stack.empty());
}

TEST(Stack, RefusesToGiveMoreThanItHolds) {
    thr::Stack_t stack;
    stack.Push("\x01\xAB\x7F", 3);
    try {
        std::uint64_t number = 0;
        stack >> number;
        FAIL() << "got a number";
    } catch (const thr::BadStackException_t& error) {
        EXPECT_THAT(std::string(error.what()), HasSubstr("Requested Data Size: 8\nStack Size: 3\n"
                                                         "Stack Contents:\n0000: 01 ab 7f "));
    }
    EXPECT_EQ(3u, stack.size());

    // A length from a broken message does not size the text.
    stack << std::uint64_t(-1) / 4 + 2;
    // The length is 0x4000000000000001. Where wchar_t has 4 bytes, its size in bytes wraps round
    // to 4.
    std::wstring text;
    EXPECT_THROW(stack >> text, thr::BadStackException_t);
}

TEST(Stack, CarriesExceptions) {
    thr::Stack_t stack;
    stack << glo::Exception_t("route.cpp", 12, L"no way");
    glo::Exception_t error;
    stack >> error;
    EXPECT_EQ(L"no way", error.Reason());
    EXPECT_EQ("route.cpp", error.SourceFile());
    EXPECT_EQ(12, error.Line());
    EXPECT_TRUE(stack.empty());
}
