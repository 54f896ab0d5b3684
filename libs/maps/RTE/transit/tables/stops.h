#pragma once

#include <cstdint>

#include "GEO/position.h"
#include "RTE/transit/tables/tables.h"

// Stops, and the accesses by which one gets from the street to them. Each stands on a point of its
// routing map.
//
// Both are numbered from 1: stops over the whole table, accesses within their map.
namespace unt {

struct MDB_work_area_type;

// A point's feature reference as transit files store it, without the three bits that are 0 for any
// point. The stops of a map are sorted by it.
constexpr std::uint32_t PointKeyOf(std::uint32_t featureRef) {
    return (featureRef & 0xFFF) | (featureRef >> 4 & 0x0FFFF000) | (featureRef << 16 & 0x80000000);
}
constexpr std::uint32_t FeatureRefOf(std::uint32_t pointKey) {
    return (pointKey & 0xFFF) | (pointKey << 4 & 0xFFFF0000) | (pointKey >> 16 & 0x8000);
}

struct _MDB_multi_stop_node_type {
    std::uint32_t number = 0;
    std::uint32_t map_id = 0;
    scposn_type position{};
    std::uint32_t point_key = 0;
    // Where the lists of its segments begin in their tables; gcNone without one.
    std::uint32_t fwd_segments = gcNone, rev_segments = gcNone;
};

// Failure for a number that no map has.
Status_t RTE_get_stop_info(const _MDB_multi_nod_wa_type& wa, std::uint32_t number,
                           _MDB_multi_stop_node_type& stop);
// An offset that lies in no map's part of the table gives the stop number 0.
Status_t RTE_get_stop_info_by_offset(const _MDB_multi_nod_wa_type& wa, std::uint32_t offset,
                                     _MDB_multi_stop_node_type& stop);
// The map's first stop with that key, or NotFound. Its segments are left as they are stored, and
// are of no use.
Status_t RTE_get_stop_info_by_poi(const _MDB_multi_nod_wa_type& wa, std::uint32_t pointKey,
                                  std::uint32_t mapId, _MDB_multi_stop_node_type& stop);

// In `access_attr`.
namespace access_attr {
inline constexpr unsigned gcAttribute1 = 0;
inline constexpr unsigned gcAttribute2 = 1;
inline constexpr unsigned gcFirstSubKind = 5;  // of the features
inline constexpr unsigned gcFeature1 = 6;
inline constexpr unsigned gcFeature2 = 7;
inline constexpr unsigned gcFeature3 = 8;
}  // namespace access_attr

struct _RTE_multi_access_node_type {
    std::uint32_t number = 0;
    std::uint32_t map_id = 0;
    std::uint16_t access_attr = 0;
    scposn_type position{};
    std::uint32_t access_value = 0;  // metres to the stop
    std::uint32_t stop = 0;          // its offset
    std::uint32_t point_key = 0;
};

// Failure for an access that leads to no stop; it is read all the same, with the stop 0. NotFound
// for a map that the file does not cover.
Status_t RTE_get_access_info(const _MDB_multi_nod_wa_type& wa, std::uint32_t number,
                             std::uint32_t mapId, _RTE_multi_access_node_type& access);
// `stop` is left as it is stored: the stop's number, or 0.
Status_t rte_get_access_info_by_offset(const _MDB_multi_nod_wa_type& wa, std::uint32_t offset,
                                       _RTE_multi_access_node_type& access);

// A stop or an access as a caller of the engine sees it.
struct MDB_multi_node_info_type {
    std::uint32_t number = 0;
    scposn_type position{};
    std::uint16_t attribute = 0;       // of an access
    std::uint32_t label_ref = gcNone;  // its name in the map, in the user's language if it has one
    std::uint32_t feature_ref = 0;     // the point that it stands on
};

// `map` is the open tile that the point belongs to. NotFound when no stop stands there.
Status_t MDB_get_multi_stop_for_poi(MDB_work_area_type& map, std::uint32_t featureRef,
                                    const _MDB_multi_nod_wa_type& wa,
                                    MDB_multi_node_info_type& node);
Status_t MDB_get_multi_node_info(MDB_work_area_type& map, std::uint32_t number, std::uint32_t mapId,
                                 const _MDB_multi_nod_wa_type& wa, MDB_multi_node_info_type& node,
                                 bool isAccess);

}  // namespace unt
