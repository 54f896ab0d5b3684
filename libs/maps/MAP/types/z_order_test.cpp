/*
 * Checks how many layers there are and which of them have a type. LayersWith asks every layer in
 * turn, so a type that is in two layers or in none shows up as such. Types are in hexadecimal and
 * subtypes in decimal, as in the lists.
 */
#include "MAP/types/z_order.h"

#include <gmock/gmock.h>

namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// The layers that have the type, from 1.
std::vector<std::size_t> LayersWith(const map::ZOrder_t& layers, std::uint16_t type,
                                    std::uint8_t subtype) {
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < layers.size(); ++i) {
        if (layers[i].has(type, subtype)) {
            // Counting from 1 makes the number of the top layer equal to the size, 16 for the
            // areas on land.
            found.push_back(i + 1);
        }
    }
    return found;
}

TEST(ZOrder, EachTypeHasItsLayers) {
    const map::ZOrder_t& areas = map::DefaultAreaZOrderFilters();
    EXPECT_EQ(16, areas.size());
    EXPECT_THAT(LayersWith(areas, 0x81, 4), ElementsAre(1));
    EXPECT_THAT(LayersWith(areas, 0x81, 2), ElementsAre(3));
    EXPECT_THAT(LayersWith(areas, 0x81, 5), ElementsAre(16));
    EXPECT_THAT(LayersWith(areas, 0x81, 6), IsEmpty());
    EXPECT_THAT(LayersWith(areas, 0x8C, 3), ElementsAre(6));
    EXPECT_THAT(LayersWith(areas, 0x8C, 7), IsEmpty());

    const map::ZOrder_t& lines = map::DefaultLineZOrderFilters();
    EXPECT_EQ(6, lines.size());
    EXPECT_THAT(LayersWith(lines, 0x48, 0), ElementsAre(6));
    EXPECT_THAT(LayersWith(lines, 0x48, 2), ElementsAre(4));
    // 48/14 falls between the ranges 3-13 and 15-17, as type 17 below falls between 04-16 and
    // 18-1B.
    EXPECT_THAT(LayersWith(lines, 0x48, 14), IsEmpty());
    EXPECT_THAT(LayersWith(lines, 0x17, 0), IsEmpty());

    EXPECT_EQ(29, map::MarineAreaZOrderFilters().size());
    // Layer 17 is WoodsAreaFilter and layer 28 the transparent areas. Fishing charts have only the
    // latter, as layer 10.
    EXPECT_THAT(LayersWith(map::MarineAreaZOrderFilters(), 0x8C, 3), ElementsAre(17, 28));
    EXPECT_THAT(LayersWith(map::MarineAreaZOrderFilters(), 0x83, 8), ElementsAre(11));
    EXPECT_EQ(11, map::FishingAreaZOrderFilters().size());
    EXPECT_THAT(LayersWith(map::FishingAreaZOrderFilters(), 0x8C, 3), ElementsAre(10));
    EXPECT_THAT(LayersWith(map::MarineLineZOrderFilters(), 0x29, 0), IsEmpty());
    EXPECT_THAT(LayersWith(map::FishingLineZOrderFilters(), 0x41, 1), ElementsAre(1));
}

}  // namespace
