// A record of the index, read from the highest bit of its first byte. Those of a region are sorted
// by their first byte, and the table's flags give the last three widths.
//
//     8 bits  type, less 0x100 when extended
//     1 bit   extended
//     5 bits  subtype
//             offset of the first point, its index, and the number of points
#include "UNT/tile/features/point_type_index.h"

#include <utility>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/feature_ref.h"
#include "UNT/tile/features/type_lists.h"
#include "UNT/tile/regions/region.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

constexpr std::uint32_t cFewestRecordsToBisect = 10;

// The fields are all 32 bits wide, even the flag, because ReadRecord fills them through references
// of one type.
struct Record_t {
    std::uint32_t typeByte = 0, isExtended = 0, subtype = 0, offset = 0, first = 0, count = 0;

    std::uint16_t Type() const { return typeByte + (isExtended ? gcFirstExtPointType : 0); }
};

std::uint32_t RecordsOfRegion(const MDB_work_area_type& wa) {
    return wa.cur_rgn_pieces.pti.sz;
}

// `index` counts the current region's records from 0.
Status_t ReadRecord(const MDB_work_area_type& wa, std::uint32_t index, Record_t& record) {
    // Records are numbered from 1, so 0 is refused just as a number past the table is. The sum is
    // widened first so that it cannot wrap back into range.
    const std::uint64_t number = std::uint64_t{wa.cur_rgn_pieces.pti.ofs} + index;
    if (number < 1 || number > wa.pti.cnt) {
        return Status_t::Failure;
    }
    // The order is that of the bits in the record, and the flags store each width less one. Flags
    // of 9, 3 and 3 make 10, 4 and 4 bits, so 2f 1c02 23 reads as type 0x2F, subtype 7, offset 2,
    // first point 2 and 3 points.
    const std::pair<std::uint32_t&, unsigned> fields[] = {
        {record.typeByte, 8},
        {record.isExtended, 1},
        {record.subtype, 5},
        {record.offset, Bits(wa.pti.flags, 0, 5) + 1},
        {record.first, Bits(wa.pti.flags, 5, 4) + 1},
        {record.count, Bits(wa.pti.flags, 9, 4) + 1}};
    mdb_fbitbuf_tag_type reader;
    UNT_TRY(mdb_fbitbuf_init(wa.rgn_file, wa.pti.RecordPos(number - 1), 0, reader));
    for (const auto& [value, width] : fields) {
        UNT_TRY(mdb_fbitbuf_fetch_rev(reader, value, width));
    }
    return Status_t::Ok;
}

Status_t CollectTypes(MDB_work_area_type& wa, TypeList_t& list, std::size_t capacity,
                      MDB_bbox_type& covered) {
    std::uint16_t region = 0;
    Status_t walk = MDB_get_1st_rgn(wa, region);
    for (; walk == Status_t::Ok; walk = MDB_get_nxt_rgn(wa, region)) {
        const Status_t status = mdb_pti_get_types_in_rgn(wa, list, capacity);
        // A region without records adds neither types nor its box.
        if (status == Status_t::NotFound) {
            continue;
        }
        UNT_TRY(status);
        covered =
            covered == MDB_invalid_bbox ? wa.cur_rgn_bbox : MDB_add_bbxs(covered, wa.cur_rgn_bbox);
    }
    // NotFound only means that the walk has reached its end, so the result is Ok even when no
    // region had types.
    return walk == Status_t::NotFound ? Status_t::Ok : walk;
}

Status_t NextByScanning(const MDB_work_area_type& wa, const mpl::Filter_t& filter,
                        MDB_pti_sws_type& state, Record_t& record) {
    while (state.rec < RecordsOfRegion(wa)) {
        // The position moves on before the test, so the next call resumes behind the record that
        // is handed out.
        UNT_TRY(ReadRecord(wa, state.rec++, record));
        if (filter.has(record.Type(), record.subtype)) {
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

// Finds the first record whose byte is not below the wanted one, or the number of records if there
// is none, and relies on the sorted order. For 0x2F among 04, 2f, 2f and seven of 30 it tries 5,
// 2, 1 and 0 and ends at 1.
Status_t FindRun(const MDB_work_area_type& wa, std::uint8_t typeByte, std::uint32_t& first) {
    first = 0;
    for (std::uint32_t end = RecordsOfRegion(wa); first < end;) {
        const std::uint32_t middle = first + (end - first) / 2;
        Record_t record;
        UNT_TRY(ReadRecord(wa, middle, record));
        if (record.typeByte < typeByte) {
            first = middle + 1;
        } else {
            end = middle;
        }
    }
    return Status_t::Ok;
}

Status_t NextOfElement(const MDB_work_area_type& wa, const mpl::FilterElement_t& element,
                       MDB_pti_sws_type& state, Record_t& record) {
    // The cast drops 0x100, so 0x2F and 0x12F share one run. That is why the whole type is
    // compared again below.
    const auto typeByte = static_cast<std::uint8_t>(element.type);
    // Bisects once for each element; later calls go on from where rec stands.
    if (!std::exchange(state.is_placed, true)) {
        UNT_TRY(FindRun(wa, typeByte, state.rec));
    }
    while (state.rec < RecordsOfRegion(wa)) {
        UNT_TRY(ReadRecord(wa, state.rec++, record));
        if (record.typeByte != typeByte) {
            break;
        }
        if (record.Type() == element.type && element.has(record.subtype)) {
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

Status_t NextByBisecting(const MDB_work_area_type& wa, const mpl::Filter_t& filter,
                         MDB_pti_sws_type& state, Record_t& record) {
    // An element is left only when its run has no more matches, and clearing is_placed makes the
    // next one bisect anew.
    for (; state.elem < filter.size(); ++state.elem, state.is_placed = false) {
        const Status_t status = NextOfElement(wa, filter.begin()[state.elem], state, record);
        if (status != Status_t::NotFound) {
            return status;
        }
    }
    return Status_t::NotFound;
}

}  // namespace

Status_t mdb_pti_get_types_in_rgn(MDB_work_area_type& wa, TypeList_t& list, std::size_t capacity) {
    UNT_TRY(LoadRegion(wa, wa.cur_rgn, true));
    for (std::uint32_t i = 0; i < RecordsOfRegion(wa); ++i) {
        Record_t record;
        UNT_TRY(ReadRecord(wa, i, record));
        InsertType(list, capacity, record.Type(), mpl::FilterElement_t::BitOf(record.subtype));
    }
    return RecordsOfRegion(wa) > 0 ? Status_t::Ok : Status_t::NotFound;
}

Status_t MDB_pti_get_types_in_bbox(MDB_work_area_type& wa, TypeList_t& list, std::size_t capacity,
                                   const MDB_bbox_type& box, MDB_bbox_type* covered) {
    MDB_bbox_type grown = covered && !list.types.empty() ? *covered : MDB_invalid_bbox;
    // The walk over regions takes its box from the work area, so the caller's box is lent to it.
    // The status is held back until the old box and mask are restored, which therefore happens
    // after a failure too.
    const MDB_bbox_type searchBox = std::exchange(wa.srch_bbox, box);
    const std::uint32_t classMask = wa.rgn_fltr_mask;
    const Status_t status = CollectTypes(wa, list, capacity, grown);
    wa.srch_bbox = searchBox;
    wa.rgn_fltr_mask = classMask;
    if (covered) {
        *covered = grown;
    }
    return status;
}

// The state holds positions in one region and one filter, so it must be reset before either
// changes.
Status_t mdb_pti_get_next_point_range(MDB_work_area_type& wa, const mpl::Filter_t& filter,
                                      MDB_pti_sws_type& state, PointRange_t& range) {
    UNT_TRY(LoadRegion(wa, wa.cur_rgn, true));
    if (filter.empty() && !filter.exclusive()) {
        return Status_t::NotFound;
    }
    Record_t record;
    // An exclusive filter names the types that are not wanted, which gives nothing to search for,
    // so it is scanned at any size.
    const bool scans = filter.exclusive() || RecordsOfRegion(wa) < cFewestRecordsToBisect;
    UNT_TRY(scans ? NextByScanning(wa, filter, state, record)
                  : NextByBisecting(wa, filter, state, record));
    const std::uint32_t section = record.isExtended ? gcRefExtended : 0;
    // In region 1, a first point of 2 and a count of 3 give 0x10002 to 0x10004, both ends
    // included.
    range = {.first_ref = FeatureRef(wa.cur_rgn, record.first, section),
             .last_ref = FeatureRef(wa.cur_rgn, record.first + record.count - 1, section),
             .offset = record.offset};
    return Status_t::Ok;
}

}  // namespace unt
