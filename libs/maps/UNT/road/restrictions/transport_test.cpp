/*
 * Checks which kind of value each type and subtype gives, and how one raw value reads through the
 * different getters.
 */
#include "UNT/road/restrictions/transport.h"

#include <gtest/gtest.h>

namespace unt {
namespace {

TEST(TransportLimit, TellsWhatItsValueIs) {
    using enum TransportValue_t;
    // Subtype 16 changes the answer for type 5 but not for type 0, and a warning is a percentage
    // with subtype 18 but not with 19.
    const struct {
        std::uint8_t type, subtype;
        TransportValue_t value;
    } cases[] = {{0, 16, Length},       {2, 0, Weight}, {5, 8, Weight},
                 {5, 16, PackedHazard}, {9, 0, Speed},  {10, 18, Percent},
                 {10, 19, None},        {13, 0, Axles}, {14, 0, None}};
    for (const auto& c : cases) {
        EXPECT_EQ(c.value, MDB_get_transport_value_type({.type = c.type, .subtype = c.subtype}));
    }
    // Bit 15 of the value and bit 14 of the weight are set to show that they are masked away:
    // 0x404B leaves 75 tenths.
    const MDB_rte_transport_type limit{.value = 0x80FA, .flag = 1, .value2 = 0x404B};
    std::uint8_t metric = 0;
    EXPECT_EQ(2.5F, MDB_get_transport_value_as_length(limit, &metric));
    EXPECT_EQ(1, metric);
    EXPECT_EQ(25.0F, MDB_get_transport_value_as_weight(limit));
    EXPECT_EQ(7.5F, MDB_get_transport_weight_per_num_axles_weight(limit));
    EXPECT_EQ(122, MDB_get_transport_value_as_speed(limit));
    EXPECT_EQ(-6, MDB_get_transport_value_as_percent(limit));
}

}  // namespace
}  // namespace unt
