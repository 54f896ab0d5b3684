/*
 * Checks which statuses each level of acceptance lets through, and what a failure writes into the
 * exception and the black box.
 */
#include "MPL/exception.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "GLO/blackbox.h"

namespace mpl {
namespace {

using unt::Status_t;

TEST(MdbAssert, PassesWhatTheCallerAccepts) {
    // Each string lists the codes from 0 to 5 that must throw, in order. "125" thus means that 3
    // and 4 pass along with 0.
    const std::pair<MdbReturnCodes_t, std::string> cases[] = {
        {MdbStrictCodes, "12345"}, {MdbNoResultCodes, "125"}, {MdbAnyButFailure, "1"}};
    for (const auto& [accepted, expected] : cases) {
        std::string thrown;
        for (int code = 0; code <= 5; ++code) {
            try {
                MdbAssert(static_cast<Status_t>(code), "here.cpp", 7, accepted);
            } catch (const MdbException_t& error) {
                thrown += error.SubId();
            }
        }
        EXPECT_EQ(expected, thrown);
    }
}

TEST(MdbAssert, NamesMapAndCode) {
    try {
        MdbAssert(false, "here.cpp", 7, 12345);
        FAIL();
    } catch (const Exception_t& error) {
        EXPECT_EQ(L"Map: 12345\nError code: 1\n", error.Reason());
    }
    EXPECT_THAT(glo::Blackbox().CurrentText(),
                testing::HasSubstr(" Map: 12345\n File: here.cpp Line: 7"));
    // This exception passes on an empty reason, so its text starts with the code and has no map
    // line.
    EXPECT_EQ(L"Error code: 2\nString: MAIN\n",
              SearchException_t("here.cpp", 7, Status_t::Full, L"MAIN").Reason());
}

}  // namespace
}  // namespace mpl
