/*
 * Turns old geocache data into the present form. Texts that were absent become empty, ratings go
 * from text to numbers, and the nested groups of logs and travel bugs become flat lists.
 */
#include "UDB/legacy/geocache_100to143.h"

#include "UDB/geocaches/rating.h"

namespace udb {

namespace {

using Old_t = GeocacheData100to143_t;

std::wstring TextOf(const Old_t::Text_t& text) {
    return text.value_or(L"");
}

// An absent text and one for which RatingOf has no result both end as gcUnknownRating, so callers
// have one case to handle.
float RatingOrUnknown(const Old_t::Text_t& text) {
    return (text ? RatingOf(*text) : std::nullopt).value_or(GeocacheData_t::gcUnknownRating);
}

GeocacheData_t::Log_t LogOf(const Old_t::Log_t& old) {
    std::vector<geo::Position_t> positions;
    for (const geo::PositionWithAlt_t& position : old.positions) {
        // The altitude is dropped here, since the new log holds plain positions.
        positions.push_back(position.Position());
    }
    return {TextOf(old.date), TextOf(old.type), old.finders, old.texts, positions, TextOf(old.id)};
}

}  // namespace

GeocacheData_t::GeocacheData_t(const GeocacheData100to143_t& old)
    : name(TextOf(old.name)),
      placedBy(TextOf(old.placedBy)),
      owners(old.owners),
      type(TextOf(old.type)),
      container(TextOf(old.container)),
      difficulty(RatingOrUnknown(old.difficulty)),
      terrain(RatingOrUnknown(old.terrain)),
      country(TextOf(old.country)),
      state(TextOf(old.state)),
      shortDescriptions(old.shortDescriptions),
      longDescriptions(old.longDescriptions),
      hints(TextOf(old.hints)),
      cacheId(old.cacheId),
      available(old.available),
      archived(old.archived) {
    // Keeps the order but loses the borders of the groups: groups of 2 and 3 logs give one list of
    // 5.
    for (const auto& group : old.logGroups) {
        for (const Old_t::Log_t& log : group) {
            mLogs.push_back(LogOf(log));
        }
    }
    for (const auto& group : old.travelBugGroups) {
        for (const Old_t::TravelBug_t& bug : group) {
            mTravelBugs.push_back({TextOf(bug.name), bug.id, bug.referenceCode});
        }
    }
}

}  // namespace udb
