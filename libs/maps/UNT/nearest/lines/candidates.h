#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "UNT/nearest/lines/options.h"
#include "UNT/road/links/nearest_line.h"

// How the search for the nearest lines ranks what it finds.
namespace unt::Mdb::NearestLines {

using Options_t = mdb_get_nrst_lines_options_type;

struct SortableLine {
    // Keeps the line's points only if the options ask which lines lie before which.
    SortableLine(const MDB_nrst_linfo_type& info, std::span<const scposn_type> linePoints,
                 const Options_t& options);

    // Whether it ranks before the other. With a street name and an address line or parking, this
    // is no strict order: never hand it to a sort.
    bool LessThan(const Options_t& options, const SortableLine& other) const;

    // The distance beyond which no line can rank before this one; gcNone when any may.
    std::uint32_t GetBoundingBoxDistance(const Options_t& options) const;

    MDB_nrst_linfo_type linfo;
    std::vector<scposn_type> points;

    // What depends on the other candidates.
    bool blocks_address_line = false;  // it lies between the position and the named street
    bool parking_entrance_is_blocked = false;
    std::uint32_t parking_entrance_promotion = 0;
};

// How much nearer the entrance of a car park counts, when the nearest road is so far away.
std::uint32_t GetParkingEntranceDynamicPromotionDist(std::uint32_t distance);

// The candidates, best first.
class LineSet {
public:
    explicit LineSet(const Options_t& options) : mOptions(options) {}

    // Drops one that ties with a line that is there, and the last one of a full set.
    void Insert(SortableLine line);
    std::size_t Size() const { return mLines.size(); }
    const SortableLine& GetNthBestLine(std::size_t n) const { return mLines[n]; }

    // Once all are inserted: ranks them anew by which lie before which.
    void Finalize(const scposn_type& position);
    void GetBestLines(std::span<MDB_nrst_linfo_type> best) const;

private:
    void MarkLinesBeforeAddress(const scposn_type& position);
    void MarkParkingEntrances(const scposn_type& position);

    const Options_t& mOptions;
    std::vector<SortableLine> mLines;
};

}  // namespace unt::Mdb::NearestLines
