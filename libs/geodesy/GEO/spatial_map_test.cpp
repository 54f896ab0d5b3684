/*
 * Checks that the map and its spatial index stay in agreement through inserting, erasing,
 * rekeying, copying and moving. Most tests put in boxes, search an area and compare the keys
 * found. One test compares thousands of random steps with a scan of all records, and others pin
 * down how records are grouped in nodes.
 */
#include "GEO/spatial_map.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

#include "GEO/testing.h"

namespace {

using geo::Box_t;
using geo::testing::At;
using geo::testing::Of;

// The values are boxes themselves. Turning an empty one into a BoundingBox_t throws, which the
// tests of empty boxes rely on.
struct BoxOf_t {
    geo::BoundingBox_t operator()(const Box_t& box) const { return geo::BoundingBox_t(box); }
};
using Map_t = geo::SpatialMap_t<int, Box_t, BoxOf_t>;

// A multiset, so that a record found twice shows up twice.
std::multiset<int> Keys(const Map_t::Found_t& found) {
    std::multiset<int> keys;
    for (const auto& entry : found) {
        keys.insert(entry->first);
    }
    return keys;
}

// Record n is a single point at 10 degrees north and n * degreesApart east. With 0 all of them lie
// on one spot.
Map_t Points(int count, double degreesApart) {
    Map_t map{BoxOf_t()};
    for (int key = 0; key < count; ++key) {
        const auto place = At(10, key * degreesApart);
        map.insert({key, Box_t(place, place)});
    }
    return map;
}

TEST(SpatialMap, FindsRecordsAcrossTheDateLine) {
    Map_t map{BoxOf_t()};
    // The order is north, east, south, west. West of 170 and east of -170 make a box across the
    // meridian, filed as one part up to it and one part from it.
    map.insert({1, Of(1, -170, 0, 170)});
    map.insert({2, Of(1, 10, 0, 0)});
    map.insert({3, Of(1, 180, 0, 180)});
    using Keys_t = std::multiset<int>;
    EXPECT_EQ((Keys_t{1}), Keys(map.find(Of(1, -172, 0, -175))));
    EXPECT_EQ((Keys_t{1}), Keys(map.find(Of(1, 175, 0, 172))));
    // This window crosses the meridian as well and meets both parts of record 1, so that comes
    // twice.
    EXPECT_EQ((Keys_t{1, 1, 3}), Keys(map.find(Of(1, -175, 0, 175))));
    EXPECT_EQ((Keys_t{1, 3}), Keys(map.find(Of(1, -175, 0, 180))));
    EXPECT_EQ(
        (Keys_t{1, 1, 2, 3}),
        Keys(map.find(Box_t({geo::gcMaxLat, geo::gcMaxLon}, {geo::gcMinLat, geo::gcMinLon}))));
    EXPECT_THROW(map.find(Box_t()), base::except::OutOfRange_t);
    EXPECT_THROW(map.insert({4, Box_t()}), base::except::OutOfRange_t);
    // The failed insert had put its entry into the map before the index threw, and had to take it
    // out again.
    EXPECT_EQ(3u, map.size());
}

// The search compares with a plain look at every record. A quarter of the boxes cross 180°.
TEST(SpatialMap, NeverDiffersFromAPlainScan) {
    // The fixed seed gives the same steps on every run, so a failing step can be reached again.
    std::mt19937 random(106);
    const auto within = [&](double least, double most) {
        return std::uniform_real_distribution(least, most)(random);
    };
    const auto anyBox = [&] {
        const double south = within(-90, 89);
        const double height = within(0, 90 - south);
        const double width = within(0, 1) < 0.2 ? within(0, 350) : within(0, 5);
        // A box 4 degrees wide may start at 178 and end at 182, beyond the meridian.
        const double west = within(0, 4) < 1 ? 180 - within(0, width) : within(-180, 180 - width);
        return Of(south + height, west + width, south, west);
    };

    Map_t map{BoxOf_t()};
    for (int step = 0; step < 30000; ++step) {
        // With 1501 keys, half the steps inserting and four in ten erasing, the map settles where
        // 0.5 * (1 - f) = 0.4 * f, at about five ninths full, so both meet present and absent keys
        // often.
        const int key = std::uniform_int_distribution(0, 1500)(random);
        const double choice = within(0, 1);
        if (choice < 0.5) {
            const bool isNew = map.find(key) == map.end();
            EXPECT_EQ(isNew, map.insert({key, anyBox()}).second);
        } else if (choice < 0.9) {
            const bool isThere = map.find(key) != map.end();
            EXPECT_EQ(isThere ? 1u : 0u, map.erase(key));
        } else {
            const Box_t window = anyBox();
            const auto keys = Keys(map.find(window));
            std::set<int> expected;
            for (const auto& [key, box] : map) {
                if (box.Overlaps(window)) {
                    expected.insert(key);
                }
            }
            // Compared as sets, since records across the meridian may rightly come twice. The
            // assertion ends the test at the first difference, as later steps would only repeat
            // it.
            ASSERT_EQ(expected, std::set<int>(keys.begin(), keys.end())) << "step " << step;
        }
    }
}

TEST(SpatialMap, ForgetsRecordsWhoseBoxHasChanged) {
    Map_t map = Points(100, 0.1);
    map.insert({100, Of(11, -170, 10, 170)});
    // Written past assign(), so the index still has the old box, here in two parts. Erasing looks
    // under the new box, finds nothing and must then remove the record by its pointer until no
    // part is left.
    map.find(100)->second = Of(-50, 10, -60, 0);
    map.find(42)->second = Of(-50, 10, -60, 0);
    map.erase(100);
    map.erase(42);
    const auto keys = Keys(map.find(Of(90, 179.9999, -90, -180)));
    EXPECT_EQ(99u, keys.size());
    EXPECT_FALSE(keys.contains(42) || keys.contains(100));
}

TEST(SpatialMap, ThinsAndGroupsRecords) {
    EXPECT_EQ(5u, Points(5, 1).FilterByMinDistance(0).size());
    EXPECT_TRUE(Points(5, 0).GroupByMinDistance(0).empty());

    // On one parallel no branch has a height, so each of the root's gives one record.
    EXPECT_LE(2u, Points(20, 1).FilterByMinDistance(0).size());
    // Nodes hold four to eight records, so twenty records fill at most 20 / 4 = 5 of them.
    EXPECT_GE(5u, Points(20, 1).FilterByMinDistance(0).size());

    std::multiset<int> grouped;
    const Map_t stack = Points(20, 0);
    for (const auto& group : stack.GroupByMinDistance(0)) {
        EXPECT_TRUE(group.size() >= 4 && group.size() <= 8);
        grouped.merge(Keys(group));
    }
    EXPECT_EQ(20u, grouped.size());
}

// How records share nodes decides how maps stack them, so a change of it is a change that users
// see. Worked out by hand for nine places on a line.
TEST(SpatialMap, SharesNodesInOneWay) {
    Map_t map = Points(9, 1);
    // Ten degrees is more than the eight that all nine places span, so no node is too wide to be a
    // group.
    const auto groups = map.GroupByMinDistance(geo::SemicirclesFromDegrees(10));
    ASSERT_EQ(2u, groups.size());
    EXPECT_EQ((std::multiset<int>{0, 1, 2, 3, 4}), Keys(groups[0]));
    EXPECT_EQ((std::multiset<int>{5, 6, 7, 8}), Keys(groups[1]));

    // The first node is left with too few, which go to the other.
    map.erase(1);
    map.erase(2);
    std::vector<int> found;
    for (const auto& entry : map.find(Of(11, 10, 9, -1))) {
        found.push_back(entry->first);
    }
    // A vector, because the order is what is tested. The first node goes from 0 1 2 3 4 to 0 4 2 3
    // and then 0 4 3, as the last record fills each gap, and these three are added behind the four
    // of the other node.
    EXPECT_EQ((std::vector<int>{5, 6, 7, 8, 0, 4, 3}), found);
}

TEST(SpatialMap, FindsRecordsUnderTheirNewKeys) {
    Map_t map = Points(50, 1);
    // Keys 0, 7, 14 up to 49 become 100, 93, 86 down to 51. None of these is in use, as rekey()
    // demands.
    for (int key = 0; key < 50; key += 7) {
        EXPECT_EQ(100 - key, map.rekey(map.find(key), 100 - key)->first);
    }
    EXPECT_EQ((std::multiset<int>{6, 93, 8}), Keys(map.find(Of(11, 8.5, 9, 5.5))));
    // The index holds pointers to entries, so this also shows that the entry did not move when its
    // key changed.
    map.erase(93);
    EXPECT_EQ((std::multiset<int>{6, 8}), Keys(map.find(Of(11, 8.5, 9, 5.5))));
}

TEST(SpatialMap, IsCopiedWithItsIndex) {
    const Box_t everywhere = Of(90, 179.9999, -90, -180);
    Map_t map = Points(50, 1);
    Map_t copy = map;
    map.erase(7);
    EXPECT_EQ(50u, copy.find(everywhere).size());
    copy = map;
    EXPECT_EQ(Keys(map.find(everywhere)), Keys(copy.find(everywhere)));
    const auto first = copy.begin();
    copy = *&copy;
    // Assigning a map to itself must leave its entries alone; a rebuilt map would begin at another
    // one.
    EXPECT_EQ(first, copy.begin());

    const Map_t moved = std::move(copy);
    EXPECT_EQ(49u, moved.find(everywhere).size());
    // The index must point at the entries of the new map, not at equal ones elsewhere, so
    // addresses are compared.
    EXPECT_EQ(&*moved.begin(), moved.find(Of(11, 0.5, 9, -0.5)).front());
    EXPECT_TRUE(copy.empty() && copy.find(everywhere).empty());
}

}  // namespace
