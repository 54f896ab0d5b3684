/*
 * Answers what the clocks show at a place and time, from a map of zones or else from the system's
 * own zone. A question about a place goes to ZoneAt(), whose result is handed to StandardOffset()
 * and SavingInForce(), where an empty one selects the system. The map object first tries the areas
 * it found last and then searches the map. Both it and the fallback strategy are kept per thread.
 * Map times count unsigned seconds from a later epoch than the host's, so they are converted on
 * the way in and out.
 */
#include "MPL/zones/time_zone.h"

#include <list>
#include <utility>

#include "GLO/gps_time.h"
#include "MPL/exception.h"
#include "MPL/map/map.h"
#include "MPL/sources/data_factory.h"
#include "MPL/zones/zone_record.h"
#include "UNT/nearest/areas.h"
#include "WIN/files/folders.h"
#include "WIN/system_info.h"

namespace mpl {
namespace {

constexpr int cSecondsPerMinute = 60;

std::time_t Epoch() {
    return glo::GpsEpoch().Seconds();
}

// 0 stands for no daylight saving, so it stays 0 and doesn't turn into the epoch. A map time of
// 86400 becomes 631152000, the start of 1990.
std::time_t HostTimeOf(std::uint32_t mapTime) {
    return mapTime == 0 ? 0 : Epoch() + mapTime;
}

// One thread's time-zone map.
class ZoneMap_t {
public:
    ZoneMap_t() {
        try {
            mMap =
                MapsDataFactory().OpenTimeZoneMap(win::AppResourcePathNonLocalized(L"qmaptz.img"));
        } catch (const base::except::Exception_t&) {  // it stays closed for good
        }
    }

    std::optional<ZoneInfo_t> Find(const geo::Position_t& position, std::time_t time) {
        if (!mMap.IsOpen()) {
            return std::nullopt;
        }
        // A time before the map's epoch is asked as the epoch itself, so the difference can't be
        // negative. The upper end is what 32 bits hold, in February 2126.
        const std::time_t sinceEpoch = std::max(time, Epoch()) - Epoch();
        if (!std::in_range<std::uint32_t>(sinceEpoch)) {
            win::Log(L"WARNING: Attempted to get time zone info for time outside of range.");
            return std::nullopt;
        }
        const auto mapTime = static_cast<std::uint32_t>(sinceEpoch);
        const std::optional<ZoneInfo_t> recent = FindInRecent(position, mapTime);
        return recent ? recent : FindInMap(position, mapTime);
    }

private:
    static constexpr std::size_t cRecentAreas = 4;
    static constexpr std::uint16_t cZoneType = 0x8D;

    // Does not apply when the position lies outside.
    unt::Status_t Read(const Area_t& zone, const geo::Position_t& position, std::uint32_t time,
                       ZoneInfo_t& info) const {
        // Cleared first, because a position outside returns Ok without touching `info`, and the
        // callers then tell by `applies` that this area is not the one.
        info = {};
        return MDB_pnt_in_polygon(zone.points, zone.bbox, scposn_type::cvt(position))
                   ? get_timezone_info(mMap.WorkArea(), zone.local_fields.timezone_pos, time, info)
                   : unt::Status_t::Ok;
    }

    std::optional<ZoneInfo_t> FindInRecent(const geo::Position_t& position, std::uint32_t time) {
        for (auto zone = mRecent.begin(); zone != mRecent.end(); ++zone) {
            if (ZoneInfo_t info;
                Read(*zone, position, time, info) == unt::Status_t::Ok && info.applies) {
                mRecent.splice(mRecent.begin(), mRecent, zone);
                return info;
            }
        }
        return std::nullopt;
    }

    std::optional<ZoneInfo_t> FindInMap(const geo::Position_t& position, std::uint32_t time) {
        constexpr std::uint8_t cMostDetail = 255;
        const Filter_t zones(Filter_t::Inclusive, FilterElement_t::Whole(cZoneType));
        try {
            for (const Area_t& zone : mMap.FindAreas({cMostDetail, {position, position}, zones})) {
                ZoneInfo_t info;
                MdbCheck(Read(zone, position, time, info));
                if (info.applies) {
                    mRecent.push_front(zone);
                    // Drops the area unused for longest once there are more than four. The min()
                    // keeps a shorter list from being filled up with empty areas.
                    mRecent.resize(std::min(mRecent.size(), cRecentAreas));
                    return info;
                }
            }
        } catch (const MdbException_t&) {  // damage counts as no zone
        }
        return std::nullopt;
    }

    Map_t mMap;
    std::list<Area_t> mRecent;  // the last one found first
};

TimeZone_t::MapErrorFallbackStrategy_t& StrategyOfThread() {
    thread_local auto strategy = TimeZone_t::UseSystemZone;
    return strategy;
}

// None: the system's zone is to be asked.
std::optional<ZoneInfo_t> ZoneAt(const geo::Position_t& position, std::time_t time) {
    // Built at the thread's first question; a failed opening isn't tried again. With
    // ThrowMapException, a place or time for which an open map has no zone throws as well.
    thread_local ZoneMap_t map;
    const std::optional<ZoneInfo_t> zone = map.Find(position, time);
    if (!zone && StrategyOfThread() == TimeZone_t::ThrowMapException) {
        throw MapException_t(__FILE__, __LINE__, std::wstring());
    }
    return zone;
}

// That of the present, also for other times.
int SystemStandardOffset() {
    const std::time_t now = std::time(nullptr);
    std::tm utc{};
    gmtime_r(&now, &utc);  // says that no saving is in force
    // mktime() reads the UTC fields as local standard time and so is off by just the offset. In
    // Berlin it yields `now` - 3600, which leaves 3600, in summer too.
    return static_cast<int>(now - std::mktime(&utc));
}

int StandardOffset(const std::optional<ZoneInfo_t>& zone) {
    return zone ? zone->offsetMinutes * cSecondsPerMinute : SystemStandardOffset();
}

int SavingInForce(const std::optional<ZoneInfo_t>& zone, std::time_t time) {
    if (zone) {
        // The start counts and the end doesn't. A zone without saving has 0 for both, which no
        // time can satisfy.
        const bool isSummer = HostTimeOf(zone->start) <= time && time < HostTimeOf(zone->end);
        return isSummer ? zone->savingMinutes * cSecondsPerMinute : 0;
    }
    // Asked before localtime_r(), since the mktime() in it reads TZ again, which localtime_r()
    // need not do.
    const int standard = SystemStandardOffset();
    std::tm local{};
    if (localtime_r(&time, &local) == nullptr) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"time beyond the calendar");
    }
    return static_cast<int>(local.tm_gmtoff) - standard;
}

}  // namespace

TimeZone_t::MapErrorFallbackStrategy_t TimeZone_t::MapErrorFallbackStrategy() const {
    return StrategyOfThread();
}

void TimeZone_t::MapErrorFallbackStrategy(MapErrorFallbackStrategy_t strategy) {
    StrategyOfThread() = strategy;
}

void TimeZone_t::GetUtcAndDstInfo(const geo::Position_t& position, std::time_t time, int& offset,
                                  int& saving, std::time_t& start, std::time_t& end) const {
    const std::optional<ZoneInfo_t> zone = ZoneAt(position, time);
    offset = StandardOffset(zone);
    saving = zone ? zone->savingMinutes * cSecondsPerMinute : SavingInForce(zone, time);
    if (zone) {
        start = HostTimeOf(zone->start);
        end = HostTimeOf(zone->end);
    }
}

int TimeZone_t::OffsetFromUtcInSeconds(const geo::Position_t& position, std::time_t time) const {
    // `saving` must start at 0, because the overload leaves it alone when none is in force.
    int offset = 0, saving = 0;
    OffsetFromUtcInSeconds(position, time, offset, saving);
    return offset + saving;
}

void TimeZone_t::OffsetFromUtcInSeconds(const geo::Position_t& position, std::time_t time,
                                        int& offset, int& saving) const {
    const std::optional<ZoneInfo_t> zone = ZoneAt(position, time);
    offset = StandardOffset(zone);
    if (const int inForce = SavingInForce(zone, time); inForce != 0) {
        saving = inForce;
    }
}

// Takes the fields for UTC, then takes off the standard offset and the saving found at that
// moment. For 2:00 on 1 July 2024 in Berlin the steps are 1719799200, 1719795600 and 1719792000.
// In the night when summer ends, 2:30 becomes 1:30 UTC, after the saving has ended, so nothing
// more is taken off.
std::time_t TimeZone_t::LocalToUtcTime(const geo::Position_t& position,
                                       const std::tm& local) const {
    std::tm fields = local;
    const std::time_t asIfUtc = timegm(&fields);
    const std::optional<ZoneInfo_t> zone = ZoneAt(position, asIfUtc);
    const std::time_t withoutSaving = asIfUtc - StandardOffset(zone);
    return withoutSaving - SavingInForce(zone, withoutSaving);
}

int TimeZone_t::TimeZoneChangeBetweenPointsInSeconds(const geo::Position_t& from,
                                                     const geo::Position_t& to,
                                                     std::time_t departure,
                                                     std::time_t arrival) const {
    return OffsetFromUtcInSeconds(to, arrival) - OffsetFromUtcInSeconds(from, departure);
}

TimeZone_t& TimeZone() {
    static constinit TimeZone_t zones;
    return zones;
}

}  // namespace mpl
