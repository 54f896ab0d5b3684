/*
 * Translates between the index of a choice, its detail level and its name, all from one table
 * ordered from least to most detail.
 */
#include "MAP/settings/detail_levels.h"

#include <algorithm>
#include <iterator>

#include "base/resource.h"

namespace map {
namespace {

constexpr base::string::TextTable_t Text("map");

constexpr struct {
    int level;
    const char* name;
} cLevels[] = {
    {LeastDetail, "IDS_MAP_292"},        {LessDetail, "IDS_MAP_293"},
    {SomewhatLessDetail, "IDS_MAP_294"}, {NormalDetail, "IDS_MAP_295"},
    {SomewhatMoreDetail, "IDS_MAP_296"}, {MoreDetail, "IDS_MAP_297"},
    {MostDetail, "IDS_MAP_298"},
};
// Seven rows make cNormal 3, the row of NormalDetail; the count must stay odd.
constexpr int cCount = std::size(cLevels);
constexpr int cNormal = cCount / 2;

}  // namespace

const std::map<int, std::wstring>& MapDetailTable() {
    // Never deleted, so the reference stays valid until the process ends.
    static const auto& table = *[] {
        auto* names = new std::map<int, std::wstring>;
        for (const auto& [level, name] : cLevels) {
            names->emplace(level, Text(name));
        }
        return names;
    }();
    return table;
}

int MapDetailByIndex(int index) {
    // Index -3 reads row 0 and gives -4; index 4 gives 0.
    return -cNormal <= index && index <= cNormal ? cLevels[index + cNormal].level : NormalDetail;
}

int IndexForMapDetail(int level) {
    const auto* const found =
        std::ranges::find(cLevels, level, [](auto& row) { return row.level; });
    // Level 4 is in row 5, hence index 2.
    return found != std::end(cLevels) ? static_cast<int>(found - cLevels) - cNormal : 0;
}

}  // namespace map
