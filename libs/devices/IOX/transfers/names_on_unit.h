#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "GEO/position.h"
#include "UDB/routes/route.h"
#include "UDB/values/name.h"
#include "UDB/waypoints/waypoint.h"

namespace iox {

// The names that records get on a unit, whose layout may cut them.
//
// Names that would be the same there get numbers: "Lighthouse North" and "Lighthouse South" become
// "LIGHT1" and "LIGHT2". The numbers depend on the whole table, not on what of it is sent, so a
// waypoint has the same name in each transfer, and again the next time. They go by age, so one that
// is added later seldom takes a name to which routes on the unit lead. It may, though, as may one
// that is renamed: "Lighthouse 2" becomes "LIGHT2", and "Lighthouse South" then "LIGHT3".
//
// What came back from the unit lies in the table beside the record that it was made of. The two
// share their name on the unit, or each exchange would bring another copy.
class NamesOnUnit_t {
public:
    // Where a waypoint lies, or all points that are sent of a route.
    using Place_t = std::vector<geo::Position_t>;

    // The layout must outlive it.
    template <typename Table, typename Layout>
    NamesOnUnit_t(const Table& waypoints, const Layout& layout)
        : NamesOnUnit_t(waypoints, layout, [](const udb::Waypoint_t& waypoint) {
              return Place_t{waypoint.Position()};
          }) {}
    template <typename Table, typename Layout, typename PlaceOf>
    NamesOnUnit_t(const Table& table, const Layout& layout, PlaceOf placeOf)
        : mCut([&layout](const std::wstring& name, std::size_t freeBytes) {
              return layout.NameOnUnit(name, freeBytes);
          }) {
        std::vector<Record_t> records;
        for (const auto& [key, record] : table) {
            records.push_back({key.Name(), placeOf(record), CreationTime(record), {}});
        }
        NameAll(std::move(records));
    }

    // A key of the table, with the name to be sent.
    template <typename Key>
    Key KeyFor(Key key) const {
        const auto renamed = mRenamed.find(key.Name().UpperStr());
        if (renamed != mRenamed.end()) {
            key.Name(renamed->second);
        }
        return key;
    }

    // A name that nothing else has, for a place that is not in the table.
    udb::Name_t NewName(const std::wstring& text, const geo::Position_t& place);

private:
    struct Record_t {
        udb::Name_t name;
        Place_t place;
        udb::Waypoint_t::Time_t created;
        udb::Name_t cut;  // what the layout leaves of its name
    };

    static udb::Waypoint_t::Time_t CreationTime(const udb::Waypoint_t& waypoint) {
        return waypoint.CreationTime();
    }
    static udb::Waypoint_t::Time_t CreationTime(const udb::Route_t&) { return {}; }  // has none

    void NameAll(std::vector<Record_t> records);
    std::wstring WithItsNumber(const std::wstring& text) const;
    std::wstring Numbered(const std::wstring& text, const Place_t& place);
    bool Take(const std::wstring& name, const Place_t& place);

    std::function<std::wstring(const std::wstring& name, std::size_t freeBytes)> mCut;
    // The place of each record that keeps its name and shares it with none yet, by names in upper
    // case.
    std::map<std::wstring, Place_t> mTaken;
    std::map<std::wstring, udb::Name_t> mRenamed;  // the others are sent as they are
    // The next number to try behind a beginning, by that and the count of digits. Thousands of
    // names may have the same beginning.
    std::map<std::pair<std::wstring, std::size_t>, int> mNextNumbers;
};

}  // namespace iox
