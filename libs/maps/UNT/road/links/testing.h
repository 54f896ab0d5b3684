#pragma once

#include <string>
#include <vector>

#include "UNT/road/graph/testing.h"
#include "UNT/road/links/link_lines.h"
#include "UNT/tile/testing.h"

// For tests only.
namespace unt::testing {

// "east,north" in the units of recipes, with a star for a segment mark.
inline std::string Described(const std::vector<scposn_type>& points) {
    std::string text;
    for (const scposn_type& point : points) {
        text += (text.empty() ? "" : " ") + Described(point) + (IsSegmentPoint(point) ? "*" : "");
    }
    return text;
}

constexpr scposn_type At(int east, int north) {
    return {north * 256, east * 256};
}

// A link with three stretches and a mark. Format 1 cuts it into lines as format 2 does.
inline constexpr char gcWindingRoad[] = R"(
    node A 0,0
    node B 400,300
    node C 800,300 new-block
    node D 800,-200
    road 6 A 100,0 400,0 B 600,300 C D name=main label=MAIN marks=1 lines=3,5 one-way
    road 5 B 400,600 name=side
)";

}  // namespace unt::testing
