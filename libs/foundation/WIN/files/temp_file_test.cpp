/*
 * Checks the name, content and lifetime of temporary files, with two alive at once under the same
 * prefix and suffix.
 */
#include "WIN/files/temp_file.h"

#include <gmock/gmock.h>

#include <memory>

#include "support/test_folder.h"

namespace {

TEST(TempFile, HasANameOfItsOwnWhileItLives) {
    const auto content = [](const std::wstring& path) {
        // The preset text tells a missing file from an empty one.
        std::string text = "(missing)";
        plat::fs::ReadFile(plat::ReadableUtf8(path), text);
        return text;
    };
    auto first = std::make_unique<win::SmartTempFile_t>(L"map", L".img", 0);
    const std::wstring path = first->Path();
    EXPECT_THAT(path, testing::StartsWith(win::SmartTempFile_t::RootPath() + L"map"));
    EXPECT_THAT(path, testing::EndsWith(L".img"));
    EXPECT_EQ("", content(path));
    {
        const win::SmartTempFile_t second(L"map", L".img", 0);
        // The GUID of 36 characters follows the suffix, so the whole first path begins the second.
        EXPECT_THAT(second.Path(), testing::StartsWith(path));
        EXPECT_EQ(path.size() + 36, second.Path().size());
    }
    first.reset();
    EXPECT_EQ("(missing)", content(path));
    // The name is free again after the removal, and the process number is the same.
    EXPECT_EQ(path, win::SmartTempFile_t(L"map", L".img", 0).Path());
}

}  // namespace
