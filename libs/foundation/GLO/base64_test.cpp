#include "GLO/base64.h"

#include <gtest/gtest.h>

namespace {

using namespace glo;

Base64Data_t Bytes(const std::string& text) {
    return Base64Data_t(text.begin(), text.end());
}

TEST(Base64, BreaksLinesBetweenGroups) {
    const std::string line(76, 'A');
    const struct {
        std::size_t size;
        std::string text;
    } cases[] = {
        {0, ""},
        {56, line.substr(1) + "="},
        {57, line + "\n"},
        {58, line + "\nAA=="},
    };
    for (const auto& c : cases) {
        std::string text;
        Base64EncodeRaw(Base64Data_t(c.size), text, true);
        EXPECT_EQ(c.text, text);
        std::erase(text, '\n');
        Base64Data_t data;
        EXPECT_TRUE(Base64DecodeRaw(text, data));
        EXPECT_EQ(c.size, data.size());
    }
}

TEST(Base64, FramesAFile) {
    std::string text = "old";
    Base64Encode(Bytes("abc"), text, "");
    EXPECT_EQ("begin-base64 644 data.xml.gz\nYWJj\n====", text);
    for (const char* framed :
         {text.c_str(), "begin-base64 644 x\r\nYW\r\nJj\r\n====\r\n", "YWJj"}) {
        Base64Data_t data;
        EXPECT_TRUE(Base64Decode(framed, data));
        EXPECT_EQ(Bytes("abc"), data);
    }
}

TEST(Base64, StopsAtWhatItDoesNotKnow) {
    const struct {
        const char* text;
        const char* data;
        bool isValid;
    } cases[] = {
        {"", "", true},       {"YWI=", "ab", true},        {"YWI", "ab", true},     {"Y", "", true},
        {"YW!j", "a", false}, {"YWJj YQ==", "abc", false}, {"YQ==YWJj", "a", true},
    };
    for (const auto& c : cases) {
        Base64Data_t data;
        EXPECT_EQ(c.isValid, Base64DecodeRaw(c.text, data)) << c.text;
        EXPECT_EQ(Bytes(c.data), data) << c.text;
    }
}

}  // namespace
