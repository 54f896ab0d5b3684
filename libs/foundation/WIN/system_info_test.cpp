/*
 * Checks the identifier, version and search helpers against a fixed pattern and tables of expected
 * results.
 */
#include "WIN/system_info.h"

#include <gmock/gmock.h>

namespace {

TEST(SystemInfo, GuidsAreRandomUuids) {
    const std::string guid = win::CreateGUID();
    // The fixed 4 marks a random UUID, and the variant bits make the fourth group begin with 8, 9,
    // A or B.
    EXPECT_THAT(guid, testing::MatchesRegex("[0-9A-F]{8}-[0-9A-F]{4}-4[0-9A-F]{3}-[89AB][0-9A-F]{3}"
                                            "-[0-9A-F]{12}"));
    EXPECT_NE(guid, win::CreateGUID());
}

TEST(SystemInfo, VersionsFromText) {
    // 70000 gives 4464 because 65536 goes with the lost upper bits; the empty part in 1..3b.x
    // counts as 0, and parts after the fourth are dropped.
    const struct {
        const wchar_t* text;
        base::system::Version_t version;
    } cases[] = {
        {L"2.6.13", {2, 6, 13, 0}}, {L"70000", {4464, 0, 0, 0}},    {L"", {0, 0, 0, 0}},
        {L"1..3b.x", {1, 0, 3, 0}}, {L"1.2.3.4.5.6", {1, 2, 3, 4}},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.version, win::StringToVersion(c.text)) << testing::PrintToString(c.text);
    }
}

TEST(SystemInfo, ContainsWithoutCaseAndAccents) {
    using win::CaseAndDiacriticInsensitiveStringContains;
    EXPECT_TRUE(CaseAndDiacriticInsensitiveStringContains(L"Caf\u00E9 Z\u00DCRICH", L"e zuri"));
    EXPECT_TRUE(CaseAndDiacriticInsensitiveStringContains(L"cafe", L"F\u00C9"));
    EXPECT_FALSE(CaseAndDiacriticInsensitiveStringContains(L"cafe", L"cafes"));
    EXPECT_FALSE(CaseAndDiacriticInsensitiveStringContains(L"cafe", L""));
}

}  // namespace
