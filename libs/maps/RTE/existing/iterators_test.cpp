/*
 * Tests walking a route over two small maps in both directions, finding a segment on it, and
 * failing on a link that never reaches the next node. The fixture owns the maps and the route, and
 * passes itself as the user pointer so that Lookup() can pick the map by its id. Walk() writes the
 * segments as text for the tests to compare.
 */
#include "RTE/existing/testing.h"
#include "UNT/road/graph/testing.h"

namespace unt {
namespace {

using enum Status_t;

// A route from A to the edge of its map at C, and in the next map from D to E, against its link.
class ExistingRoute : public ::testing::Test {
protected:
    static Status_t Lookup(std::uint32_t id, MDB_rte_nod_wa_type& map, void* user) {
        map = static_cast<ExistingRoute*>(user)->TownOf(id).map;
        return Ok;
    }
    testing::Town_t& TownOf(std::uint32_t id) { return id == 1 ? west : east; }

    // A segment is the names of its two nodes, with "|" between them where the map changes. "("
    // marks the start of a leg and ")" its end. The iterator is left on its last segment.
    std::string Walk(Mdb::RouteExpansionIterator& at, bool forward, Status_t end = NotFound) {
        std::string way;
        Status_t status = Ok;
        while ((status = forward ? at.StepForward() : at.StepBackward()) == Ok) {
            const auto& s = *at.GetExpandedSegment();
            way += (at.IsStartOfLeg() ? "(" : "") + TownOf(s.from_map_id).NodeName(s.from_node) +
                   (s.link_id == gcNoId24 ? "|" : "") + TownOf(s.to_map_id).NodeName(s.to_node) +
                   (at.IsEndOfLeg() ? ") " : " ");
        }
        EXPECT_EQ(end, status);
        return way;
    }

    testing::Town_t west{"id=1", R"(
        node A 0,0
        node B 100,0
        node C 200,0 edge
        node R 0,100
        node S 0,200
        road 6 A B C name=west
        road 6 A R S 100,200 A name=ring
    )"};
    testing::Town_t east{"id=2 format=2", R"(
        node D 200,0 edge
        node E 300,0
        road 6 E D name=east
    )"};
    // The last node has no link to leave by. It only gives the second leg its end.
    testing::KeptRoute_t route{{{1, west.Node("A"), west.Link("west"), 0, true},
                                {2, east.Node("D"), east.Link("east"), 1, false},
                                {2, east.Node("E"), gcNoId24, 2, false}}};
};

TEST_F(ExistingRoute, IsExpandedEitherWay) {
    auto at = *Mdb::RouteExpansionIterator::Create(route.At(0), Lookup, this);
    EXPECT_EQ("(AB BC C|D) (DE) ", Walk(at, true));
    EXPECT_EQ(1U, at.GetRouteLegIndex());
    // The walk before stopped on DE, so the way back begins with the segment in front of it.
    EXPECT_EQ("C|D) BC (AB ", Walk(at, false));
    at = *Mdb::RouteExpansionIterator::Create(route.At(2), Lookup, this);
    // A new iterator has no segment yet, so here DE is included.
    EXPECT_EQ("(DE) C|D) BC (AB ", Walk(at, false));
    EXPECT_FALSE(Mdb::RouteExpansionIterator::Create(route.At(0), nullptr, this));
}

TEST_F(ExistingRoute, IsSearched) {
    EXPECT_EQ(0U, Mdb::FindFirstRouteNode(route.At(2))->GetNodeInfo()->leg_index);
    const std::uint32_t b = west.Node("B"), c = west.Node("C"), link = west.Link("west");
    const auto found = Mdb::FindSegmentOnRoute(route.At(0), Lookup, this, {b, c, link, 0, 1, 1});
    ASSERT_TRUE(found);
    // The search asked for length 0, and the result has the graph's own.
    EXPECT_EQ(239U, found->GetExpandedSegment()->length_m);
    // Neither is found: the first runs against the travel, and the second starts looking after the
    // leg that has the segment.
    EXPECT_FALSE(Mdb::FindSegmentOnRoute(route.At(0), Lookup, this, {c, b, link, 0, 1, 1}));
    EXPECT_FALSE(Mdb::FindSegmentOnRoute(route.At(1), Lookup, this, {b, c, link, 0, 1, 1}));
}

TEST_F(ExistingRoute, EndsWhereItDoesNotFitTheGraph) {
    route.nodes[0].link_id = west.Link("ring");
    auto at = *Mdb::RouteExpansionIterator::Create(route.At(0), Lookup, this);
    // The step after SA would leave from A again, where the walk began.
    EXPECT_EQ("(AR RS SA ", Walk(at, true, Failure));
    at = *Mdb::RouteExpansionIterator::Create(route.At(1), Lookup, this);
    // Going back needs the last node of the link before it can give any segment, and the ring has
    // none.
    EXPECT_EQ("", Walk(at, false, Failure));
}

}  // namespace
}  // namespace unt
