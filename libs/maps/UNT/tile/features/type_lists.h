#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <optional>

#include "UNT/core/feature_ref.h"
#include "UNT/core/work_area.h"

// A tile lists the types that it holds, with the highest level at which each occurs. That tells
// whether a search can find anything before a single region is read.
namespace unt {

// How much a TypeList_t may take in.
struct ListLimits_t {
    std::size_t types = std::numeric_limits<std::size_t>::max();
    std::size_t fltrs = 0;  // 0: the region classes are not wanted
};

// The standard and extended types of the current level that pass the filter. Full when a limit is
// reached before the end, NotFound when the tile has no standard list of the kind.
Status_t ReadTypeList(const MDB_work_area_type& wa, FeatureKind_t kind, const mpl::Filter_t& filter,
                      ListLimits_t limits, TypeList_t& list);

// The types of the current level that pass the work area's own filter for the kind, as
// ReadTypeList() gives them.
inline Status_t MDB_get_area_flist(const MDB_work_area_type& wa, TypeList_t& list,
                                   ListLimits_t limits = {}) {
    return ReadTypeList(wa, FeatureKind_t::Area, wa.area_fltr, limits, list);
}
inline Status_t MDB_get_line_flist(const MDB_work_area_type& wa, TypeList_t& list,
                                   ListLimits_t limits = {}) {
    return ReadTypeList(wa, FeatureKind_t::Line, wa.line_fltr, limits, list);
}
inline Status_t MDB_get_pnt_flist(const MDB_work_area_type& wa, TypeList_t& list,
                                  ListLimits_t limits = {}) {
    return ReadTypeList(wa, FeatureKind_t::Point, wa.pnt_fltr, limits, list);
}

// The two lists of a kind. One that does not exist has offset 0.
struct StoredTypeLists_t {
    File_t file;
    Table_t standard;
    Table_t extended;
};

// A product's search index keeps lists of types for all its tiles, without their aliases and
// classes.
Status_t MDB_mdr_get_pnt_flist(const StoredTypeLists_t& index, const mpl::Filter_t& filter,
                               std::uint8_t level, TypeList_t& list, ListLimits_t limits = {});
Status_t MDB_mdr_get_area_flist(const StoredTypeLists_t& index, const mpl::Filter_t& filter,
                                std::uint8_t level, TypeList_t& list, ListLimits_t limits = {});

// Adds subtypes of a type in its place. False when the type is new and the list full.
bool InsertType(TypeList_t& list, std::size_t capacity, std::uint16_t type, std::uint32_t subtypes);

// Where the list has the type, if it has it with one of the subtypes.
std::optional<std::size_t> mdb_type_in_map(const TypeList_t& list, std::uint16_t type,
                                           std::uint32_t subtypes);

// Whether a feature that passes the filter may occur at the current level. In doubt it may.
bool mdb_filter_in_flist(const MDB_work_area_type& wa, FeatureKind_t kind,
                         const mpl::Filter_t& filter, MDB_flist_cache_type& cache);

// The classes of the regions that hold all that the filter passes; 0 when that can't be told.
std::uint32_t mdb_bld_rgn_fltr_mask(const MDB_work_area_type& wa, const MDB_flist_cache_type& cache,
                                    const mpl::Filter_t& filter);

}  // namespace unt
