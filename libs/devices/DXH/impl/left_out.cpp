/*
 * Works out which kinds of data a transfer with a unit leaves out, and words this for the user.
 * Both functions reduce the question to a set of types, which NamesOf turns into a list; an empty
 * list gives no sentence. In sending, a kind is left out when the channel can't take it. In
 * receiving, it is left out when the unit offers it only in unknown layouts.
 */
#include "DXH/impl/left_out.h"

#include <utility>

#include "DXH/impl/text.h"
#include "DXH/transfer/xfer_types.h"
#include "IOX/channel.h"
#include "IOX/protocols.h"

namespace dxh {

namespace {

// "waypoints, routes"
std::wstring NamesOf(const XferTypes_t& types, bool withCategories) {
    // The order here is the order in the text. Categories have a flag of their own because
    // XferTypes_t isn't asked about them.
    const std::pair<bool, const char*> kinds[] = {
        {types.Maps(), "IDS_DXH_KIND_MAPS"},
        {types.Waypoints(), "IDS_DXH_KIND_WAYPOINTS"},
        {types.ProxWaypoints(), "IDS_DXH_KIND_ALARMS"},
        {withCategories, "IDS_DXH_KIND_CATEGORIES"},
        {types.Routes(), "IDS_DXH_KIND_ROUTES"},
        {types.Tracks(), "IDS_DXH_KIND_TRACKS"},
    };
    std::wstring names;
    for (const auto& [isAmong, textKey] : kinds) {
        if (isAmong) {
            names += (names.empty() ? L"" : L", ") + Text(textKey);
        }
    }
    return names;
}

}  // namespace

std::wstring LeftOutOfSending(const udb::Database_t& database, const XferTypes_t& wanted,
                              const iox::Channel_t& channel) {
    const ioa::Protocols_t& protocols = channel.Protocols();
    const XferTypes_t taken(protocols.SupportsMapInstallation(),
                            protocols.SupportsWaypointTransfer(), channel.KeepsAlarms(),
                            protocols.SupportsRouteTransfer(), protocols.SupportsTrackSend());
    // Only kinds that are both wanted and in the database count. If waypoints and tracks are
    // wanted, the database has only tracks and the unit takes only waypoints, the text names
    // tracks alone.
    const XferTypes_t there = XferTypes_t::Intersection(wanted, XferTypes_t(database));
    const std::wstring names = NamesOf(XferTypes_t::Difference(there, taken), false);
    return names.empty() ? names : Text("IDS_DXH_NOT_SENT", names);
}

std::wstring LeftOutOfReceiving(const XferTypes_t& wanted, const iox::Channel_t& channel) {
    // Listed, but only in layouts that we don't know.
    const auto isStrange = [&](auto... transfers) {
        const ioa::Protocols_t& protocols = channel.Protocols();
        // One supported protocol of the group is enough: a unit that lists A200 and A201 isn't
        // strange if either can be used.
        return (protocols.Contains(transfers) || ...) &&
               !(protocols.SupportsTransfer(transfers) || ...);
    };
    // Maps are false, so they are not named as left out of receiving.
    const XferTypes_t strange(false, isStrange(iox::gcA100), isStrange(iox::gcA400),
                              isStrange(iox::gcA200, iox::gcA201),
                              isStrange(iox::gcA300, iox::gcA301, iox::gcA302));
    const std::wstring names = NamesOf(XferTypes_t::Intersection(wanted, strange),
                                       wanted.Waypoints() && isStrange(iox::gcA101));
    std::wstring text = names.empty() ? names : Text("IDS_DXH_NOT_RECEIVED", names);
    if (const std::size_t count = channel.LockedWaypoints().size(); count > 0) {
        // Locked waypoints are told whatever kinds were wanted, on a second line if there is a
        // first.
        text += (text.empty() ? L"" : L"\n") + Text("IDS_DXH_LOCKED", count);
    }
    return text;
}

}  // namespace dxh
