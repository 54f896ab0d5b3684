/*
 * Finds the fee for a toll among the toll databases of a host. Each database is an edition with a
 * creation time, a period of validity and a box. The search goes through them all and keeps the
 * newest one that covers the time and place of the trip, reading the fee as soon as an edition
 * takes the lead. Fee and currency therefore come from the same edition.
 */
#include "UNT/side/sql/toll_fees.h"

#include <array>
#include <charconv>
#include <optional>
#include <string_view>

#include "UNT/road/config/config.h"
#include "UNT/side/sql/db_lookup.h"
#include "UNT/side/sql/query.h"
#include "UNT/side/sql/sql_files.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

constexpr std::uint32_t cSchemaVersion = 1;
constexpr std::int32_t cNoFee = -1;

// Year, month, day and minute of the day. A minute that has begun counts as the next.
using Moment_t = std::array<std::int64_t, 4>;

// 12:00:00 gives minute 720 and 12:00:30 gives 721. 23:59:30 gives 1440 and stays on its day,
// which still sorts before the next day because the day is compared first.
Moment_t MomentOf(int year, int month, int day, int hours, int minutes, int seconds) {
    return {year, month, day, std::int64_t{hours} * 60 + minutes + (seconds != 0)};
}

// "2020-5-1 12:00:00". What is missing is 0.
Moment_t MomentOf(const char* stored) {
    std::string_view text = stored ? stored : "";
    std::array<int, 6> n{};
    for (int& number : n) {
        // Skips separators, or to the end if nothing else is left. At a character that is no digit
        // from_chars doesn't move, so this number and all later ones stay 0. A minus counts as a
        // separator, so no number is negative.
        text.remove_prefix(std::min(text.find_first_not_of("- :"), text.size()));
        const char* end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
        text.remove_prefix(end - text.data());
    }
    return MomentOf(n[0], n[1], n[2], n[3], n[4], n[5]);
}

struct Edition_t {
    Moment_t created{}, validFrom{}, validUntil{};
    MDB_bbox_type box;
    std::int16_t currency = 0;
};

// An absent row or version is a Failure, while a version other than cSchemaVersion is NotFound. A
// creation time of NULL becomes all zeros and so older than any real one.
Status_t ReadCreation(SQL_dbhndl_struct* db, Edition_t& edition) {
    Query_t query(db, "SELECT schema_version,create_timestamp FROM brelko_metadata");
    if (!query.Next() || query.IsNull(0)) {
        return Status_t::Failure;
    }
    edition.created = MomentOf(query.Text(1));
    return query.U32(0) == cSchemaVersion ? Status_t::Ok : Status_t::NotFound;
}

Status_t ReadCoverage(SQL_dbhndl_struct* db, Edition_t& edition) {
    // Follows the order of the columns in the SELECT below; the two must change together.
    enum { Currency, South, West, North, East, ValidStart, ValidEnd, ColumnCount };
    UNT_TRY(Query_t(db, "PRAGMA read_uncommitted = TRUE; ").Run());
    Query_t query(
        db,
        "SELECT Currency, MinLat, MinLon, MaxLat, MaxLon, ValidStart, ValidEnd FROM DTFMetaData ");
    const bool hasRow = query.Next();
    // Checked before the missing row, so that a query that broke off isn't taken for an empty
    // table.
    UNT_TRY(query.Status());
    for (int column = 0; column < ColumnCount; ++column) {
        if (!hasRow || query.IsNull(column)) {
            return Status_t::NotFound;
        }
    }
    edition.currency = static_cast<std::int16_t>(query.U32(Currency));
    edition.box = {query.S32(North), query.S32(East), query.S32(South), query.S32(West)};
    edition.validFrom = MomentOf(query.Text(ValidStart));
    edition.validUntil = MomentOf(query.Text(ValidEnd));
    return Status_t::Ok;
}

bool Covers(const Edition_t& edition, const date_type& date, const time_type& time,
            const scposn_type& position) {
    const Moment_t travel =
        MomentOf(date.year, date.month, date.day, time.hours, time.minutes, time.seconds);
    // Arrays compare from the year down to the minute, and both ends of the period belong to it.
    return edition.validFrom <= travel && travel <= edition.validUntil &&
           MDB_pnt_in_bbx(edition.box, position);
}

Status_t ReadFee(SQL_dbhndl_struct* db, const MDB_rte_cfg_type& request, std::int32_t tollId,
                 std::int32_t& fee) {
    Query_t query(db,
                  "SELECT FeeData  FROM FeeData WHERE TollId = ? AND ( DayMask & ?  ) AND (  ? "
                  "BETWEEN Start_Time AND (End_Time-1) )AND ( Vehicle_type = ? )");
    // Day 6 gives 64, which a DayMask of 96 (bits 5 and 6) lets through. The seconds are dropped
    // here, unlike in MomentOf: 8:30:45 is minute 510, which a row from 480 to 510 no longer
    // holds, but one from 510 to 600 does.
    const int day = 1 << mdb_get_day_of_week(*request.depart_date);
    const int minute = request.depart_time->hours * 60 + request.depart_time->minutes;
    if (!query.Bind(tollId, day, minute, request.vehicle_type).Next()) {
        UNT_TRY(query.Status());
        return Status_t::NotFound;
    }
    fee = query.S32(0);
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_dtf_get_fee(HostIntf_t& host, const MDB_rte_cfg_type& request, std::int32_t tollId,
                         const scposn_type& position, std::int32_t& fee, std::int16_t& currency) {
    // Covers and ReadFee follow both pointers without a check.
    if (!request.depart_date || !request.depart_time) {
        return Status_t::Failure;
    }
    std::optional<Edition_t> used;
    std::int32_t found = cNoFee;
    for (std::uint32_t index = 0;
         SQL_get_next_db_by_class(host, mdb::db_class::gcTollFees, index);) {
        SQL_dbhndl_struct* db = nullptr;
        Edition_t edition;
        UNT_TRY(MDB_open_db_idx(host, index, db) ? ReadCreation(db, edition) : Status_t::Failure);
        UNT_TRY(ReadCoverage(db, edition));
        // With equal creation times the edition met first stays. Of two that cover the trip,
        // created 2020-1-1 and 2020-3-1, the second is used in whichever order they come.
        if (Covers(edition, *request.depart_date, *request.depart_time, position) &&
            (!used || edition.created > used->created)) {
            // If the call ends early after this, the caller finds -1 and 0. If no edition covers
            // the trip, both outputs keep what they held.
            fee = cNoFee;
            currency = 0;
            UNT_TRY(ReadFee(db, request, tollId, found));
            used = edition;
        }
    }
    if (!used) {
        return Status_t::NotFound;
    }
    fee = found;
    currency = used->currency;
    return Status_t::Ok;
}

}  // namespace unt
