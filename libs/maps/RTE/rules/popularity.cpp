/*
 * Works out what a link costs more because few use it for the chosen activity at the date of
 * departure. The level of use comes from bit-packed records in the map file, is turned into a
 * percentage of the map's top level, and picks a factor from a falling curve. A record is walked
 * entry by entry, since the length of an entry depends on how many seasons its set has. Season
 * lookups go through nod.season_cache, which is why even plain reads take a work area that is not
 * const.
 */
#include "RTE/rules/popularity.h"

#include <algorithm>
#include <utility>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/work_area.h"
#include "UNT/road/graph/link_attributes.h"
#include "UNT/road/links/link_header.h"

namespace unt {
namespace Mdb::PopularityMetric {
namespace {

constexpr std::uint16_t gcActivityCount = 7;
constexpr std::size_t gcSeasonRecordSize = 6;

// Calls `visit` with each season of the set, in order.
Status_t ForEachSeason(const MDB_nod_wa_type& nod, std::uint16_t set, const auto& visit) {
    // Besides refusing records that are too short, this keeps the division below from dividing by
    // zero.
    if (nod.season_rec_sz < gcSeasonRecordSize) {
        return Status_t::Failure;
    }
    // The division drops an incomplete record at the end: 13 bytes with records of 6 give two
    // seasons.
    for (std::uint32_t i = 0; i < nod.season_len / nod.season_rec_sz; ++i) {
        Season_t season;
        UNT_TRY(SeasonFetcher::ReadSeasonRecord(nod, i, season));
        if (season.set == set) {
            visit(season);
        }
    }
    return Status_t::Ok;
}

// Unlike GetSeasonFromDate() it tells a date without a season from a damaged table.
Status_t FindSeason(MDB_nod_wa_type& nod, const date_type& date, std::uint16_t set,
                    std::optional<std::uint32_t>& index) {
    auto& last = nod.season_cache.last_lookup;
    // Only the latest successful lookup is kept, which serves a search that asks for the same date
    // again and again.
    if (last && last->date == date && last->set == set) {
        index = last->season;
        return Status_t::Ok;
    }
    std::uint32_t passed = 0;
    UNT_TRY(ForEachSeason(nod, set, [&](const Season_t& season) {
        // The first matching season wins. `index` has to be empty on entry, or no season would be
        // taken, and `passed` counts only the seasons of this set.
        if (!index && season.Contains(date)) {
            index = passed;
        }
        ++passed;
    }));
    // A date without a season is not remembered, so asking for it again reads the table again.
    if (index) {
        last = {date, set, *index};
    }
    return Status_t::Ok;
}

// A field of the records, whose place counts in bits from their start.
Status_t ReadField(const MDB_nod_wa_type& nod, std::uint64_t at, unsigned width,
                   std::uint32_t& value) {
    // A field may end exactly at the end of the records: with 4 bytes, a field of 4 bits fits at
    // bit 28 but not at 29. The product is formed in 64 bits so that a large length does not wrap.
    if (at + width > std::uint64_t{nod.popularity.records_len} * 8) {
        return Status_t::Failure;
    }
    value = 0;
    // A layout can leave a field out by giving it no bits. It then reads as 0 without touching the
    // file.
    if (width == 0) {
        return Status_t::Ok;
    }
    mdb_fbitbuf_tag_type reader;
    // The place is split into a whole byte and a bit within it, so that bit 12 is bit 4 of byte 1.
    UNT_TRY(mdb_fbitbuf_init(nod.nod_file, nod.popularity_ofs + at / 8, at % 8, reader));
    return mdb_fbitbuf_fetch(reader, value, width);
}

// A bit that marks the record's last entry, the condensed activity, the set, and its levels.
struct Entry_t {
    bool is_last = false;
    std::uint16_t activity = 0;
    std::uint16_t set = 0;
    std::uint64_t levels_at = 0;
};

Status_t ReadEntry(const MDB_nod_wa_type& nod, std::uint64_t at, Entry_t& entry) {
    const PopularityLayout_t& layout = nod.popularity;
    const unsigned setAt = 1 + layout.activity_bits;
    std::uint32_t last = 0, condensed = 0, set = 0;
    UNT_TRY(ReadField(nod, at, 1, last));
    UNT_TRY(ReadField(nod, at + 1, layout.activity_bits, condensed));
    UNT_TRY(ReadField(nod, at + setAt, layout.set_bits, set));
    // The levels follow the fixed part, or the three fields if those reach further, so they cannot
    // overlap the set. With 3 bits of activity, 4 of set and 8 fixed ones, the set starts at bit 4
    // and the levels at bit 8 of the entry.
    entry = {last != 0, GetActivityTypeFromCondensedType(nod, condensed),
             static_cast<std::uint16_t>(set),
             at + std::max<unsigned>(layout.fixed_bits, setAt + layout.set_bits)};
    return Status_t::Ok;
}

// Given the number of seasons instead of an index, this is the first bit behind the entry, where
// the next one starts.
std::uint64_t PlaceOfLevel(const MDB_nod_wa_type& nod, const Entry_t& entry, std::uint64_t season) {
    return entry.levels_at + season * nod.popularity.level_bits;
}

Status_t ReadLevel(MDB_nod_wa_type& nod, const Entry_t& entry, const date_type& date,
                   std::uint32_t& level) {
    std::optional<std::uint32_t> season;
    UNT_TRY(FindSeason(nod, date, entry.set, season));
    // The level is left alone here, and stays at the 0 that GetPopularityLevelFromRecordNumber()
    // has put there.
    if (!season) {
        return Status_t::Ok;
    }
    return ReadField(nod, PlaceOfLevel(nod, entry, *season), nod.popularity.level_bits, level);
}

}  // namespace

std::uint16_t GetActivityTypeFromCondensedType(const MDB_nod_wa_type& nod,
                                               std::uint32_t condensed) {
    for (std::uint16_t activity = 0; activity < gcActivityCount; ++activity) {
        // The number counts down only at activities that the map has. With a mask of 0x12 these
        // are 1 and 4, so 0 gives 1, 1 gives 4, and 2 runs out of the loop.
        if (IsActivitySupportedInMap(nod, activity) && condensed-- == 0) {
            return activity;
        }
    }
    return gcNoPopularityActivity;
}

bool IsActivitySupportedInMap(const MDB_nod_wa_type& nod, std::uint16_t activity) {
    return activity < gcActivityCount && Bit(nod.popularity.activity_mask, activity);
}

Status_t GetPopularityLevelFromRecordNumber(MDB_nod_wa_type& nod, std::uint32_t record,
                                            std::uint16_t activity, const date_type& date,
                                            std::uint32_t& level) {
    level = 0;
    if (record == 0) {
        return Status_t::Ok;
    }
    // Records are addressed by byte and fields by bit, so record 3 starts at bit 16. The loop ends
    // at the wanted activity, at the last entry, or with a Failure behind the records, because
    // each entry moves the place on by at least one bit.
    for (std::uint64_t at = (record - std::uint64_t{1}) * 8;;) {
        Entry_t entry;
        UNT_TRY(ReadEntry(nod, at, entry));
        if (entry.activity == activity) {
            return ReadLevel(nod, entry, date, level);
        }
        if (entry.is_last) {
            return Status_t::Ok;
        }
        std::uint32_t seasons = 0;
        UNT_TRY(SeasonFetcher::GetSeasonCountFromSet(nod, entry.set, seasons));
        // Entries are not aligned to bytes. After 8 leading bits, two seasons with levels of 4
        // bits put the next entry 16 bits further on.
        at = PlaceOfLevel(nod, entry, seasons);
    }
}

bool Season_t::Contains(const date_type& date) const {
    const std::pair start(start_month, start_day);
    const std::pair end(end_month, end_day);
    const std::pair day(date.month, date.day);
    // A season whose start comes after its end runs over the new year. From December 1 to February
    // 28, January 15 is in because it is not after the end, while March 1 fails both tests. The
    // year of the date plays no part.
    return start <= end ? start <= day && day <= end : start <= day || day <= end;
}

Status_t GetPopularityLevelFromLinkId(MDB_work_area_type& wa, std::uint16_t activity,
                                      const date_type& date, std::uint32_t linkId,
                                      std::uint32_t& level) {
    level = 0;
    MDB_ulnk_hdr_type link;
    MDB_lnk_rte_info_ex_wa_t attributes;
    UNT_TRY(ReadLink(wa, linkId, link));
    UNT_TRY(MDB_get_lnk_rte_info_ex(wa, link, attributes));
    return GetPopularityLevelFromRecordNumber(wa.nod_wa, attributes.popularity_no, activity, date,
                                              level);
}

//     0  u16  set     2  start month     3  start day     4  end month     5  end day
Status_t SeasonFetcher::ReadSeasonRecord(const MDB_nod_wa_type& nod, std::uint32_t index,
                                         Season_t& season) {
    // The size is tested first, as the second test divides by it.
    if (nod.season_rec_sz < gcSeasonRecordSize || index >= nod.season_len / nod.season_rec_sz) {
        return Status_t::Failure;
    }
    std::array<std::uint8_t, gcSeasonRecordSize> bytes;
    UNT_TRY(mdb_fread(nod.nod_file, nod.season_ofs + FilePos_t{index} * nod.season_rec_sz, bytes));
    // A record may be longer than six bytes. What follows them is skipped, since the place of each
    // record is worked out from the map's own record size.
    season = {U16At(bytes, 0), bytes[2], bytes[3], bytes[4], bytes[5]};
    return Status_t::Ok;
}

Status_t SeasonFetcher::GetSeasonCountFromSet(MDB_nod_wa_type& nod, std::uint16_t set,
                                              std::uint32_t& count) {
    auto& counts = nod.season_cache.counts;
    for (const auto& known : counts) {
        if (known && known->set == set) {
            count = known->seasons;
            return Status_t::Ok;
        }
    }
    count = 0;
    // If the table cannot be read, this returns before the cache is changed, so no partial count
    // is kept.
    UNT_TRY(ForEachSeason(nod, set, [&](const Season_t&) { ++count; }));
    // The newest count goes to the front and the oldest drops out. A hit above does not move its
    // entry.
    std::shift_right(counts.begin(), counts.end(), 1);
    counts.front() = {set, count};
    return Status_t::Ok;
}

Status_t SeasonFetcher::GetSeasonFromDate(MDB_nod_wa_type& nod, const date_type& date,
                                          std::uint16_t set, std::uint32_t& index) {
    std::optional<std::uint32_t> season;
    UNT_TRY(FindSeason(nod, date, set, season));
    // A Failure still sets the index, to 0, so the status alone tells a missing season from the
    // first one.
    index = season.value_or(0);
    return season ? Status_t::Ok : Status_t::Failure;
}

}  // namespace Mdb::PopularityMetric

namespace {

// A configured weight of 4 leaves the factor as it is, and one of 8 doubles it.
constexpr std::uint64_t gcWeightScale = 4;
constexpr std::uint64_t gcFactorScale = 256;

std::uint64_t CostFactorAt(std::uint64_t percent) {
    const auto& anchors = PopularityPercentageAnchors;
    const auto& factors = PopularityCostFactors;
    // Levels at or above the top end here, so `k + 1` below stays within both arrays.
    if (percent >= anchors.back()) {
        return factors.back();
    }
    // The first anchor above the percentage ends the stretch, and `k` is the one before it. For 50
    // that is 70, so `k` is 1 and the result 409 - 205 * 25 / 45 = 296. The first anchor is 0 and
    // never lies above, so `k` cannot fall below 0, and the falling factors keep the subtraction
    // from wrapping.
    const std::size_t k = std::ranges::upper_bound(anchors, percent) - &anchors[1];
    return factors[k] -
           (factors[k] - factors[k + 1]) * (percent - anchors[k]) / (anchors[k + 1] - anchors[k]);
}

}  // namespace

Status_t rte_get_popularity_metric_cost(MDB_nod_wa_type* nod, std::uint32_t baseCost,
                                        const MDB_rte_cfg_type& cfg, std::uint32_t record,
                                        std::uint32_t& cost) {
    using namespace Mdb::PopularityMetric;
    cost = 0;
    if (nod == nullptr) {
        return Status_t::Failure;
    }
    // A top level of 0 means no extra cost, and must be caught here because the percentage below
    // is divided by it.
    if (!cfg.popularity_on || cfg.depart_date == nullptr || nod->popularity.max_level == 0 ||
        !IsActivitySupportedInMap(*nod, cfg.popularity_activity)) {
        return Status_t::Ok;
    }
    std::uint32_t level = 0;
    // A link without a level for the date or the activity comes back with 0 and is thus given the
    // highest factor, like one that nobody uses.
    UNT_TRY(GetPopularityLevelFromRecordNumber(*nod, record, cfg.popularity_activity,
                                               *cfg.depart_date, level));
    const std::uint64_t factor =
        CostFactorAt(level * std::uint64_t{100} / nod->popularity.max_level);
    // Multiplying in 64 bits before each division keeps the fractions: factor 296, weight 4 and a
    // base cost of 256 give 296.
    cost = LimitedCost(factor * cfg.popularity_weight / gcWeightScale * baseCost / gcFactorScale);
    return Status_t::Ok;
}

}  // namespace unt
