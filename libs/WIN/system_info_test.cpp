/*
 * Checks that a GUID has the layout and the fixed digits of a random UUID, and that two calls
 * differ.
 */
#include "WIN/system_info.h"

#include <gmock/gmock.h>

namespace {

TEST(SystemInfo, GuidsAreRandomUuids) {
    const std::string guid = win::CreateGUID();
    EXPECT_THAT(guid, testing::MatchesRegex("[0-9A-F]{8}-[0-9A-F]{4}-4[0-9A-F]{3}-[89AB][0-9A-F]{3}"
                                            "-[0-9A-F]{12}"));
    EXPECT_NE(guid, win::CreateGUID());
}

}  // namespace
