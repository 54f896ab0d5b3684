#include "UDB/database/route_profiles.h"

#include <optional>
#include <utility>
#include <vector>

#include "TUI/alert.h"
#include "TUI/message_box.h"
#include "UDB/database/database.h"
#include "UDB/routes/profiles.h"
#include "base/resource.h"

namespace udb {

namespace {

using CalcType_t = RoutePreferencesIntf_t::CalcType_t;

constexpr base::string::TextTable_t ProfileText("pro");

struct CalcTypeTexts_t {
    std::wstring inName;
    std::wstring inSentence;
};

CalcTypeTexts_t TextsOf(CalcType_t type) {
    switch (type) {
        case CalcType_t::FasterTime:
            return {ProfileText("IDS_PRO_FASTEST"), ProfileText("IDS_PRO_FASTEST_TIME")};
        case CalcType_t::ShorterDistance:
            return {ProfileText("IDS_PRO_SHORTEST"), ProfileText("IDS_PRO_SHORTEST_DIST")};
        case CalcType_t::CurvyRoads:
            return {ProfileText("IDS_PRO_CURVY"), ProfileText("IDS_PRO_CURVY_ROADS")};
    }
    return {ProfileText("IDS_PRO_OTHER"), L"other calc mode"};
}

// Changes the routes that are chosen, and counts them. They are all chosen first, because an update
// may rename a route.
template <typename Predicate, typename Change>
std::size_t UpdateRoutes(Database_t& database, Predicate isChosen, Change change) {
    std::vector<RouteId_t> keys;
    for (const auto& [key, route] : database.Routes()) {
        if (isChosen(route)) {
            keys.push_back(key);
        }
    }
    for (RouteId_t& key : keys) {
        Route_t route = database.rte_find(key)->second;
        change(route);
        database.rte_update(key, route);
    }
    return keys.size();
}

// Whether the route's own preferences decide between straight lines and roads. Beside a profile
// they don't count, and aren't stored. They lead back to roads only with a wish that is still open:
// the user may have chosen a straight line since.
bool NeedsProfileOfOwnPreferences(const Route_t& route) {
    if (!route.Preferences().IsKnown() || !Profiles().ProfileExists(route.ProfileId())) {
        return false;
    }
    return !route.Preferences().GetValue().UseAutoroute() ||
           (route.DesiredCalcType().IsKnown() &&
            !Profiles().Preferences(route.ProfileId()).UseAutoroute());
}

// On a new installation none is current. Routes without a profile are calculated for driving then,
// and the first profile that becomes current must not change that.
int DefaultProfile() {
    const int current = Profiles().CurrentProfileId();
    return current == gcNoProfile ? gcDrivingProfile : current;
}

void TakeProfileOfOwnPreferences(Route_t& route) {
    const int old = route.ProfileId();
    route.ProfileId(gcNoProfile);
    EnsureValidProfile(route, old);
}

bool DiffersFromItsProfile(const Route_t& route) {
    return route.DesiredCalcType().IsKnown() && Profiles().ProfileExists(route.ProfileId()) &&
           Profiles().Preferences(route.ProfileId()).CalcType() !=
               route.DesiredCalcType().GetValue();
}

// What would be left of a route's wishes by the steps of UpdateRoutesToDesiredCalculationMode(),
// but without making a profile: one that is there, and how that is still to calculate while no
// variant of it does.
std::pair<int, std::optional<CalcType_t>> MannerOf(const Route_t& route) {
    Route_t settled;
    settled.ProfileId(route.ProfileId());
    settled.Preferences(route.Preferences());
    settled.DesiredCalcType(route.DesiredCalcType());
    if (settled.ProfileId() == gcNoProfile) {
        EnsureValidProfile(settled, DefaultProfile());
    }
    if (NeedsProfileOfOwnPreferences(settled)) {
        TakeProfileOfOwnPreferences(settled);
    }
    if (!DiffersFromItsProfile(settled)) {
        return {settled.ProfileId(), std::nullopt};
    }
    const CalcType_t type = settled.DesiredCalcType().GetValue();
    const std::optional<int> variant = Profiles().FindVariant(settled.ProfileId(), type);
    return variant ? std::pair(*variant, std::optional<CalcType_t>())
                   : std::pair(settled.ProfileId(), std::optional(type));
}

struct NewProfile_t {
    int id;
    int modelId;
    CalcType_t type;
};

int ProfileThatCalculates(int modelId, CalcType_t type, std::vector<NewProfile_t>& created) {
    if (const auto id = Profiles().FindVariant(modelId, type)) {
        return *id;
    }
    const std::wstring name = Profiles().ProfileName(modelId) + L" - " + TextsOf(type).inName;
    created.push_back({Profiles().CreateVariant(modelId, type, name), modelId, type});
    return created.back().id;
}

void OfferAsCurrent(const NewProfile_t& profile, std::size_t routeCount) {
    const std::wstring question =
        ProfileText(routeCount == 1 ? "IDS_PRO_ACTIV_PROF_CREATED_INFO"
                                    : "IDS_PRO_ACTIV_PROF_CREATED_MULTIPLE_RTS_INFO",
                    Profiles().ProfileName(profile.modelId), TextsOf(profile.type).inSentence) +
        L"\n\n" + ProfileText("IDS_PRO_DEFAULT_TO_NEW_PROF", Profiles().ProfileName(profile.id));
    if (gui::Ask(question, tui::gcYesNo | tui::gcQuestion) == tui::Yes) {
        Profiles().CurrentProfileId(profile.id);
    }
}

}  // namespace

bool AreCalculatedAlike(const Route_t& a, const Route_t& b) {
    return MannerOf(a) == MannerOf(b);
}

bool UpdateLegacyRoutes(Database_t& database, int defaultProfileId) {
    const auto hasNone = [](const Route_t& route) { return route.ProfileId() == gcNoProfile; };
    const auto giveOne = [&](Route_t& route) { EnsureValidProfile(route, defaultProfileId); };
    return UpdateRoutes(database, hasNone, giveOne) > 0;
}

// MannerOf() takes these steps for a single route.
void UpdateRoutesToDesiredCalculationMode(Database_t& database) {
    UpdateLegacyRoutes(database, DefaultProfile());
    UpdateRoutes(database, NeedsProfileOfOwnPreferences, TakeProfileOfOwnPreferences);
    std::vector<NewProfile_t> created;
    const std::size_t updated = UpdateRoutes(database, DiffersFromItsProfile, [&](Route_t& route) {
        route.ProfileId(
            ProfileThatCalculates(route.ProfileId(), route.DesiredCalcType().GetValue(), created));
        route.DesiredCalcType({});
    });
    database.transaction_complete();

    if (created.size() == 1) {
        OfferAsCurrent(created.front(), updated);
    } else if (created.size() > 1) {
        gui::Ask(ProfileText("IDS_PRO_MULTIPLE_ACTIV_PROFS_CREATED_INFO", created.size()),
                 tui::gcOk | tui::gcInformation);
    }
}

}  // namespace udb
