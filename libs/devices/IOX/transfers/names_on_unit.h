#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "GEO/position.h"
#include "UDB/routes/route_id.h"
#include "UDB/values/name.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_id.h"

namespace udb {
class Route_t;
}

namespace iox {

// The names that records get on a unit, whose layout may cut them.
//
// Names that would be the same there get numbers: "Lighthouse North" and "Lighthouse South" become
// "LIGHT1" and "LIGHT2". The numbers depend on the whole table, not on what of it is sent, so a
// waypoint has the same name in each transfer, and again the next time. They go by age: a waypoint
// that is added later takes no name to which routes on the unit may lead.
//
// What came back from the unit lies in the table beside the waypoint that it was made of. The two
// share their name on the unit, or each exchange would bring another copy.
class NamesOnUnit_t {
public:
    // The layout must outlive it.
    template <typename Table, typename Layout>
    NamesOnUnit_t(const Table& table, const Layout& layout)
        : mCut([&layout](const std::wstring& name, std::size_t freeBytes) {
              return layout.NameOnUnit(name, freeBytes);
          }) {
        std::vector<Record_t> records;
        for (const auto& [key, record] : table) {
            records.push_back(RecordOf(key, record));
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
    using Place_t = std::optional<geo::Position_t>;  // routes have none

    struct Record_t {
        udb::Name_t name;
        Place_t place;
        udb::Waypoint_t::Time_t created;
        udb::Name_t cut;  // what the layout leaves of its name
    };

    static Record_t RecordOf(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
        return {key.Name(), waypoint.Position(), waypoint.CreationTime(), {}};
    }
    static Record_t RecordOf(const udb::RouteId_t& key, const udb::Route_t&) {
        return {key.Name(), {}, {}, {}};
    }

    void NameAll(std::vector<Record_t> records);
    std::wstring WithItsNumber(const std::wstring& text) const;
    std::wstring Numbered(const std::wstring& text, const Place_t& place);
    bool Take(const std::wstring& name, const Place_t& place);

    std::function<std::wstring(const std::wstring& name, std::size_t freeBytes)> mCut;
    // The place of each waypoint that keeps its name and shares it with none yet, by names in upper
    // case.
    std::map<std::wstring, Place_t> mTaken;
    std::map<std::wstring, udb::Name_t> mRenamed;  // the others are sent as they are
    // The next number to try behind a beginning, by that and the count of digits. Thousands of
    // names may have the same beginning.
    std::map<std::pair<std::wstring, std::size_t>, int> mNextNumbers;
};

}  // namespace iox
