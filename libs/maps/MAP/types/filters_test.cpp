/*
 * Checks the filters against types in decimal, though the lists have them in hexadecimal: 72 is 48
 * there, and 65 is 41. The cases sit on the edges of ranges, such as 48/11 and 48/12, and in gaps
 * such as 2F/4.
 */
#include "MAP/types/filters.h"

#include <gtest/gtest.h>

namespace {

TEST(Filters, TellFeaturesApartByTypeAndSubtype) {
    const struct {
        const mpl::Filter_t& (*filter)();
        std::uint16_t type;
        std::uint8_t subtype;
        bool passes;
    } cases[] = {
        {map::RoadFilter, 72, 11, true},
        {map::RoadFilter, 72, 12, false},
        {map::RoadFilter, 5, 31, true},
        {map::RoadFilter, 20, 0, false},
        {map::ServiceFilter, 47, 3, false},
        {map::ServiceFilter, 47, 4, true},
        {map::ServiceFilter, 50, 0, true},
        {map::ExcludeAllPointsFilter, 0, 0, false},
        {map::ExcludeAllPointsFilter, 330, 31, false},
        {map::ExcludeAllPointsFilter, 331, 0, true},
        {map::IncludeTideStationsFilter, 29, 6, true},
        {map::IncludeTideStationsFilter, 29, 4, false},
        {map::IncludeCurrentStationsFilter, 29, 6, false},
        {map::IncludeCurrentStationsFilter, 29, 4, true},
        {map::MarineLineFilter, 41, 0, false},
        {map::AllLineFilter, 41, 0, true},
        {map::AllLineFilter, 65, 0, true},
        {map::AllLineFilter, 65, 1, false},
        {map::FishingLineFilter, 65, 1, true},
        {map::FishingLineFilter, 65, 2, false},
    };
    // The getters called below then return filters that are already built.
    map::InitializeFilterTypes();
    for (const auto& c : cases) {
        // The plus turns the subtype into an int, as a stream would print a std::uint8_t as a
        // character.
        EXPECT_EQ(c.passes, c.filter().has(c.type, c.subtype)) << c.type << "." << +c.subtype;
    }
}

}  // namespace
