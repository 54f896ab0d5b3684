#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "MIC/MDR/trim.h"
#include "UNT/index/places/places.h"

// The streets of the whole product, and those of each city, state and country: tables of one form.
namespace mdr {

// The lists of one table: each place has a slice of it, which ends where the next one begins.
class PlaceLists_t {
public:
    PlaceLists_t() = default;
    // `starts` are the first records of the lists, in any order; 0 for a place without streets.
    PlaceLists_t(KeptRecords_t records, std::vector<std::uint32_t> starts);

    const KeptRecords_t& Records() const { return mRecords; }
    // Rising, and each once.
    const std::vector<std::uint32_t>& Starts() const { return mStarts; }

    // Where the kept part of a list begins in the new table; 0 when nothing of it is left.
    std::uint32_t Find(std::uint32_t start) const;

private:
    KeptRecords_t mRecords;
    std::vector<std::uint32_t> mStarts;
};

// For the first new record of each list, its first entry in the accelerator.
using ListEntries_t = std::map<std::uint32_t, std::uint32_t>;

// Writes the table of a kind of place, of kind None that of all streets, which comes first.
ListEntries_t pack_addr_lloc_tbl(Trim_t& trim, unt::PlaceKind_t kind, const PlaceLists_t& lists);

}  // namespace mdr
