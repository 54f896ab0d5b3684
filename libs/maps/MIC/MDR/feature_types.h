#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <set>

#include "MIC/MDR/output.h"
#include "UNT/index/file/work_area.h"

// The lists of the types of features that an index has.
namespace mdr {

enum class TypeList_t : std::uint8_t {
    Other = 0,
    Points = 2,
    ExtendedPoints = 3,
    Areas = 4,
    ExtendedAreas = 5,
};

// What identifies a record of those lists: its first byte and, in the lists of points, its last.
struct flist_info_type {
    TypeList_t list = TypeList_t::Other;
    std::uint8_t first = 0;
    std::uint8_t last = 0;

    friend auto operator<=>(const flist_info_type&, const flist_info_type&) = default;
};
using FeatureTypes_t = std::set<flist_info_type>;

// The record that a feature needs: `group` and `subtype` are those of its group record, and
// `isExtended` is the top bit of its type. None for a group that no list has.
std::optional<flist_info_type> set_flist_entry(std::uint8_t group, std::uint8_t subtype,
                                               bool isExtended);

// Copies the records of those types.
unt::Table_t pack_feat_list_tbl(const unt::MDB_mdr_work_area_type& source, TypeList_t list,
                                const FeatureTypes_t& types, Output_t& out);

}  // namespace mdr
