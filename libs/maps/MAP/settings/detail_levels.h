#pragma once

#include <map>
#include <string>

// How much detail the user wants on the map. A level shifts the resolution of the maps by as many
// steps; the choice runs from index -3 to 3, and 0 is normal.
namespace map {

enum MapDetailLevels_t : int {
    LeastDetail = -4,
    LessDetail = -2,
    SomewhatLessDetail = -1,
    NormalDetail = 0,
    SomewhatMoreDetail = 2,
    MoreDetail = 4,
    MostDetail = 7,
};

// The names of the levels, in the language that the program had at the first call.
const std::map<int, std::wstring>& MapDetailTable();

// Takes any index, and gives 0 for one that is no choice.
int MapDetailByIndex(int index);
// Takes any level, and gives 0 for one that is no choice.
int IndexForMapDetail(int level);

}  // namespace map
