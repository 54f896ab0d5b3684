/*
 * Builds the note that tells the user which wanted data a transfer left behind. For sending, the
 * kinds that are both wanted and in the database are reduced by those that the unit takes. For
 * receiving, a kind counts when the unit lists transfers for it that we can't use. `NamesOf` joins
 * the kinds into one list, and an empty list gives no sentence.
 */
#include "DXH/transfer/left_out.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "DXH/impl/text.h"
#include "DXH/transfer/xfer_types.h"
#include "IOX/channel.h"
#include "IOX/protocols.h"

namespace dxh {

namespace {

// "waypoints, routes"
std::wstring NamesOf(const XferTypes_t& types, bool withCategories) {
    // The rows set the order of the names in the text. Categories are no type of `XferTypes_t`, so
    // they come in by a flag of their own.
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

// Listed, but only in layouts that we don't know, or begun by other commands than ours.
bool IsStrange(const ioa::Protocols_t& protocols, const std::vector<ioa::Protocol_t>& transfers) {
    // A kind that the unit doesn't list at all isn't strange, so the user hears nothing of it. One
    // known transfer is enough to clear a kind, but only if the unit supports our commands.
    const auto isListed = [&](const auto& transfer) { return protocols.Contains(transfer); };
    const auto isKnown = [&](const auto& transfer) { return protocols.SupportsTransfer(transfer); };
    return std::ranges::any_of(transfers, isListed) &&
           !(protocols.SupportsCommands() && std::ranges::any_of(transfers, isKnown));
}

}  // namespace

std::wstring LeftOutOfSending(const udb::Database_t& database, const XferTypes_t& wanted,
                              const iox::Channel_t& channel) {
    const ioa::Protocols_t& protocols = channel.Protocols();
    // Without command support this stays empty except for maps, which are set after the branch
    // because they don't depend on commands.
    XferTypes_t taken(false);
    if (protocols.SupportsCommands()) {
        taken = {false, protocols.SupportsWaypointTransfer(), channel.KeepsAlarms(),
                 protocols.SupportsRouteTransfer(), protocols.SupportsTrackSend()};
    }
    taken.Maps(protocols.SupportsMapInstallation());
    // Wanted kinds that the database has nothing of are not reported. If waypoints and routes are
    // wanted, only routes are there and the unit takes only waypoints, the text names routes.
    const XferTypes_t there = XferTypes_t::Intersection(wanted, XferTypes_t(database));
    const std::wstring names = NamesOf(XferTypes_t::Difference(there, taken), false);
    return names.empty() ? names : Text("IDS_DXH_NOT_SENT", names);
}

std::wstring LeftOutOfReceiving(const XferTypes_t& wanted, const iox::Channel_t& channel) {
    const ioa::Protocols_t& protocols = channel.Protocols();
    // The first flag is for maps, which are therefore never named as not received.
    const XferTypes_t strange(false, IsStrange(protocols, {iox::gcA100}),
                              IsStrange(protocols, {iox::gcA400}),
                              IsStrange(protocols, {iox::gcA200, iox::gcA201}),
                              IsStrange(protocols, {iox::gcA300, iox::gcA301, iox::gcA302}));
    // Categories are named only when waypoints were wanted too.
    const std::wstring names = NamesOf(XferTypes_t::Intersection(wanted, strange),
                                       wanted.Waypoints() && IsStrange(protocols, {iox::gcA101}));
    std::wstring text = names.empty() ? names : Text("IDS_DXH_NOT_RECEIVED", names);
    // Locked waypoints are reported whatever was wanted, on a line of their own if there is a text
    // before them.
    if (const std::size_t count = channel.LockedWaypoints().size(); count > 0) {
        text += (text.empty() ? L"" : L"\n") + Text("IDS_DXH_LOCKED", count);
    }
    return text;
}

std::wstring CategoriesLeftOut(const iox::Channel_t& channel) {
    return IsStrange(channel.Protocols(), {iox::gcA101})
               ? Text("IDS_DXH_NOT_RECEIVED", NamesOf(XferTypes_t(false), true))
               : std::wstring();
}

}  // namespace dxh
