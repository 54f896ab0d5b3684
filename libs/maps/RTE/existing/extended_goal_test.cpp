#include "RTE/assembly/compaction.h"
#include "RTE/assembly/testing.h"
#include "RTE/existing/testing.h"

namespace unt {
namespace {

// The old route takes the long way from A over B and C to D. From S it is nearest at B, but the
// straight road to D is the better way there.
constexpr char gcRecipe[] = R"(
    tile 1 id=1
    level 0
    node A 0,500
    node B 100,500
    node M 300,500
    node C 500,500
    node D 500,0
    node E 600,0
    node S 100,150
    road 6 A B M C name=top toll
    road 6 C D name=down
    road 6 D E name=last
    road 6 S B
    road 6 S D
)";

TEST(ExtendedGoal, IsJoinedWhereThatIsCheapest) {
    map_writer::Ids_t ids;
    map_writer::MakeFiles(gcRecipe, &ids);
    const auto leg = [&](const char* node, const char* link, std::uint32_t index) {
        return MDB_rte_node_iter_info_tag_type{1, ids["1"].nodes.at(node), ids["1"].links.at(link),
                                               index, true};
    };
    testing::KeptRoute_t old{{leg("A", "top", 0), leg("C", "down", 1), leg("D", "last", 2)}};
    testing::Country_t country(gcRecipe);
    country.cfg.toll_level = avoidance::gcAvoidStrongly;
    RouteAttempt_t attempt = country.Attempt(country.At("S"), country.Between("D", "E", 100));
    EXPECT_EQ("SD", country.Way(attempt));

    MDB_route_join_info_type join;
    Mdb::RouteNodeIterator last = old.At(2);
    attempt.goal_route = &last;
    attempt.join_info = &join;
    EXPECT_TRUE(country.Way(attempt).starts_with("SB")) << country.Way(attempt);
    EXPECT_EQ(avoidance::gcAvoidStrongly, country.cfg.toll_level);

    last = old.At(1);  // not next to the destination
    EXPECT_EQ("", country.Way(attempt));
    EXPECT_EQ(Status_t::Failure, country.status);
}

}  // namespace
}  // namespace unt
