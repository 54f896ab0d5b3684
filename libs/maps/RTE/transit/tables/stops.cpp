// A stop is its position, the reference to its segments and the key of its point; in files with
// reverse segments the reference to those follows. An access is its attributes, its stop, its
// length, the key of its point and its position.
#include "RTE/transit/tables/stops.h"

#include <algorithm>

#include "RTE/transit/tables/record.h"
#include "UNT/core/lookup/record_search.h"
#include "UNT/core/subfile.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/extended/aliases.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/names/feature_names.h"

namespace unt {
namespace {

using Access_t = _RTE_multi_access_node_type;
using Map_t = _MDB_multi_map_table_type;
using Stop_t = _MDB_multi_stop_node_type;
using Tables_t = _MDB_multi_nod_wa_type;

// A bit number, not a mask: a layout of 0x14 has this bit set, 0x04 has not.
constexpr unsigned cHasReverseSegments = 4;         // in the layout of stops
// Keeps bits 0 to 8, of which gcFeature3 is the highest. Stored bits above them do not reach the
// callers of MDB_get_multi_node_info.
constexpr std::uint16_t cPublicAttributes = 0x1FF;  // of an access

// The layout gives the widths, so the fields must be taken in exactly this order. With 0x14 a
// reference has one byte and the key two: 3 + 3 + 1 + 2 + 1 makes 10 bytes. A longer record may
// hold spare bytes behind them, which are not read. Number and map are not in the record; the
// callers add them.
Status_t read_mmr_stop_record(const Tables_t& wa, std::uint64_t offset, Stop_t& stop) {
    const std::uint16_t layout = wa.stop_layout;
    const unsigned referenceWidth = WidthAt(layout, 0);
    RecordReader_t record = TransitRecord(wa, wa.stop_tbl, offset);
    Stop_t read;
    read.position = TakePosition(record);
    read.fwd_segments = record.Take(referenceWidth);
    read.point_key = record.Take(WidthAt(layout, 2));
    // Without the bit no bytes are taken, and the reference ends up as gcNone once PlaceOfSegments
    // has seen it.
    read.rev_segments = record.TakeIf(Bit(layout, cHasReverseSegments), referenceWidth);
    return record.Deliver(read, stop);
}

// Its stop is left as it is stored.
Status_t read_mmr_access_record(const Tables_t& wa, std::uint64_t offset, Access_t& access) {
    // Three widths come from the layout: the stop's at bit 0, the length's at bit 2, the point's
    // at bit 4. The attributes have two bytes in any layout.
    const std::uint16_t layout = wa.access_layout;
    RecordReader_t record = TransitRecord(wa, wa.access_tbl, offset);
    Access_t read;
    read.access_attr = record.Take(2);
    read.stop = record.Take(WidthAt(layout, 0));
    read.access_value = record.Take(WidthAt(layout, 2));
    read.point_key = record.Take(WidthAt(layout, 4));
    read.position = TakePosition(record);
    return record.Deliver(read, access);
}

// References count from 1. One that leads too far must not come out as a place that exists.
std::uint32_t PlaceOfSegments(std::uint32_t reference, std::uint16_t unit) {
    // Reference 3 with a unit of 10 gives 20. The product is made in 64 bits, so that a large
    // reference cannot wrap round to a small place. For reference 0 it is meaningless and dropped
    // below.
    const std::uint64_t place = (std::uint64_t{reference} - 1) * unit;
    return reference == 0 ? gcNone : std::min<std::uint64_t>(place, gcNone - 1);
}

Status_t FindMap(const Tables_t& wa, std::uint32_t id, Map_t& map) {
    return FindTransitMap(
        wa, [&](const Map_t& each) { return each.map_id == id; }, map);
}

// Leaves `map` empty when none holds the record.
Status_t FindOwner(const Tables_t& wa, const auto& holds, Map_t& map) {
    const Status_t status = FindTransitMap(wa, holds, map);
    // A record outside all maps is no error here, so callers must ask the map again whether it
    // holds the record. Other failures are passed on.
    if (status == Status_t::NotFound) {
        map = {};
        return Status_t::Ok;
    }
    return status;
}

// The reverse of OffsetInTable: with records of 12 bytes, offset 12 is stop 2. An offset inside a
// record gives that record's number. Call it only after a record was read there, since that rules
// out a record size of 0.
std::uint32_t StopNumberAt(const Tables_t& wa, std::uint32_t offset) {
    return offset / wa.stop_tbl.rec_sz + 1;
}

// In the user's language, if it has such a name.
Status_t FindName(MDB_work_area_type& map, std::uint32_t featureRef, std::uint32_t& label) {
    MDB_upnt_type point;
    point.feature_ref = featureRef;
    UNT_TRY(MDB_get_pnt(map, point));
    UNT_TRY(MDB_get_lbl_id_ex(map, point, {}, 0));
    // The call wants a place for the index, but only the label is passed on.
    std::uint8_t index = 0;
    return mdb_get_alias_lang_idx(map, point.local_fields.alias_pos, point.label_ref, label, index);
}

// The point may be missing in the map. The rest is known all the same.
Status_t Describe(MDB_work_area_type& map, const auto& place, std::uint16_t attribute,
                  MDB_multi_node_info_type& node) {
    // Filled in before the name is looked up, so a failure of FindName leaves all but the label
    // usable.
    node = {place.number, place.position, attribute, gcNone, FeatureRefOf(place.point_key)};
    return FindName(map, node.feature_ref, node.label_ref);
}

}  // namespace

Status_t RTE_get_stop_info(const Tables_t& wa, std::uint32_t number, Stop_t& stop) {
    std::uint32_t offset = 0;
    UNT_TRY(OffsetInTable(wa.stop_tbl, number, offset));
    UNT_TRY(RTE_get_stop_info_by_offset(wa, offset, stop));
    // A stop in no map comes back with the number 0, which never equals a number that passed
    // OffsetInTable.
    return stop.number == number ? Status_t::Ok : Status_t::Failure;
}

Status_t RTE_get_stop_info_by_offset(const Tables_t& wa, std::uint32_t offset, Stop_t& stop) {
    UNT_TRY(read_mmr_stop_record(wa, offset, stop));
    Map_t map;
    UNT_TRY(FindOwner(
        wa, [&](const Map_t& each) { return each.HoldsStop(offset); }, map));
    // Reading the record has replaced the whole stop, so map and number can only be set
    // afterwards.
    stop.map_id = map.map_id;
    stop.number = map.HoldsStop(offset) ? StopNumberAt(wa, offset) : 0;
    // Until here both fields hold references as stored. They become offsets in two tables, each
    // with a unit of its own.
    stop.fwd_segments = PlaceOfSegments(stop.fwd_segments, wa.fwd_seg_unit);
    stop.rev_segments = PlaceOfSegments(stop.rev_segments, wa.rev_seg_unit);
    return Status_t::Ok;
}

Status_t RTE_get_stop_info_by_poi(const Tables_t& wa, std::uint32_t pointKey, std::uint32_t mapId,
                                  Stop_t& stop) {
    Map_t map;
    UNT_TRY(FindMap(wa, mapId, map));
    // Only this map's part of the stops is searched, as the keys are sorted within a map and not
    // over the table. The part starts at the map's offset, so positions found in it are still
    // offsets in the whole table.
    const Table_t stops = TableOf(map.stop_start, wa.stop_tbl.rec_sz, map.stop_span);
    const auto compare = [&](FilePos_t offset, int& order) {
        UNT_TRY(read_mmr_stop_record(wa, offset, stop));
        // Positive when the record's key is greater than the wanted one, 0 when they are equal. A
        // plain difference of the unsigned keys would wrap.
        order = (stop.point_key > pointKey) - (stop.point_key < pointKey);
        return Status_t::Ok;
    };
    RecordRange_t found;
    UNT_TRY(FindRecords(stops, compare, found));
    const FilePos_t offset = stops.RecordPos(found.first);
    // The comparison uses `stop` as its scratch space, so it holds whichever record was looked at
    // last. The one found has to be read again.
    UNT_TRY(read_mmr_stop_record(wa, offset, stop));
    stop.map_id = mapId;
    stop.number = StopNumberAt(wa, offset);
    return Status_t::Ok;
}

Status_t RTE_get_access_info(const Tables_t& wa, std::uint32_t number, std::uint32_t mapId,
                             Access_t& access) {
    Map_t map;
    std::uint32_t offset = 0;
    UNT_TRY(FindMap(wa, mapId, map));
    // The number is checked against a table that starts at 0 and is as long as the map's part, so
    // it cannot run on into the next map. The map's start is added afterwards: access 2 of a map
    // that starts at 12 lies at 12 + 12 = 24.
    UNT_TRY(OffsetInTable(TableOf(0, wa.access_tbl.rec_sz, map.access_span), number, offset));
    UNT_TRY(read_mmr_access_record(wa, FilePos_t{map.access_start} + offset, access));
    access.number = number;
    access.map_id = mapId;
    // Turns the stop's number into its offset in place. This comes last, so that an access without
    // a stop is otherwise complete when Failure is returned.
    return OffsetInTable(wa.stop_tbl, access.stop, access.stop);
}

Status_t rte_get_access_info_by_offset(const Tables_t& wa, std::uint32_t offset, Access_t& access) {
    UNT_TRY(read_mmr_access_record(wa, offset, access));
    Map_t map;
    UNT_TRY(FindOwner(
        wa, [&](const Map_t& each) { return each.HoldsAccess(offset); }, map));
    access.map_id = map.map_id;
    // Numbers start anew in each map: offset 24 in a map from 12 on is (24 - 12) / 12 + 1 = 2. The
    // question comes first because without an owner there is no start to count from.
    access.number =
        map.HoldsAccess(offset) ? (offset - map.access_start) / wa.access_tbl.rec_sz + 1 : 0;
    return Status_t::Ok;
}

Status_t MDB_get_multi_stop_for_poi(MDB_work_area_type& map, std::uint32_t featureRef,
                                    const Tables_t& wa, MDB_multi_node_info_type& node) {
    Stop_t stop;
    UNT_TRY(RTE_get_stop_info_by_poi(wa, PointKeyOf(featureRef), map.map_id, stop));
    return Describe(map, stop, 0, node);
}

// The map's number matters only for an access, since stops are numbered over all maps. An access
// that leads to no stop fails before `node` is touched.
Status_t MDB_get_multi_node_info(MDB_work_area_type& map, std::uint32_t number, std::uint32_t mapId,
                                 const Tables_t& wa, MDB_multi_node_info_type& node,
                                 bool isAccess) {
    if (!isAccess) {
        Stop_t stop;
        UNT_TRY(RTE_get_stop_info(wa, number, stop));
        return Describe(map, stop, 0, node);
    }
    Access_t access;
    UNT_TRY(RTE_get_access_info(wa, number, mapId, access));
    return Describe(map, access, access.access_attr & cPublicAttributes, node);
}

}  // namespace unt
