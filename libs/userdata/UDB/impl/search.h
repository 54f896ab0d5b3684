#pragma once

#include <algorithm>
#include <set>
#include <string>
#include <type_traits>

#include "GEO/box.h"
#include "GEO/polyline.h"
#include "GLO/optional.h"
#include "GLO/text.h"

// What the searches of the database share.
namespace udb {

inline geo::Box_t BoxOrWorld(const glo::Optional_t<geo::Box_t>& area) {
    return area.IsKnown()
               ? area.GetValue()
               : geo::Box_t({geo::gcMaxLat, geo::gcMaxLon}, {geo::gcMinLat, geo::gcMinLon});
}

// The keys of the records that are filed near the box and pass test(key, record).
template <typename Table, typename Test>
auto KeysNear(const Table& table, const geo::Box_t& box, Test test) {
    std::set<std::remove_const_t<typename Table::value_type::first_type>> keys;
    for (const auto& entry : table.find(box)) {
        if (test(entry->first, entry->second)) {
            keys.insert(entry->first);
        }
    }
    return keys;
}

// Whether the box around two positions overlaps another.
inline bool StepMeets(const geo::Position_t& from, const geo::Position_t& to,
                      const geo::Box_t& box) {
    geo::Box_t around(from, to);
    around.Minimize();
    return around.Overlaps(box);
}

// Whether test(from, to) holds for two successive positions.
template <typename Test>
bool AnyStep(const geo::Polyline_t& line, Test test) {
    return std::adjacent_find(line.begin(), line.end(), test) != line.end();
}

// Tells whether a text holds the wanted one, in whatever case. Every text holds an empty one.
class TextPattern_t {
public:
    explicit TextPattern_t(const std::wstring& wanted) : mUpper(glo::toupperstr(wanted)) {}

    bool operator()(const std::wstring& text) const {
        return mUpper.empty() || glo::toupperstr(text).find(mUpper) != std::wstring::npos;
    }

private:
    std::wstring mUpper;
};

// Whether the text of one of the keys matches. Those that the table lacks don't count.
template <typename Ids, typename Table>
bool AnyStoredIdMatches(const Ids& ids, const Table& table, const TextPattern_t& matches) {
    return std::ranges::any_of(
        ids, [&](const auto& id) { return table.contains(id) && matches(id.WideText()); });
}

}  // namespace udb
