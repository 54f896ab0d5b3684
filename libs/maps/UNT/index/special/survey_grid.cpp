/*
 * Reads the packed records of the survey grid and finds the children of a record. States,
 * townships, ranges and sections store the number of their first child, and FindChildren turns
 * such starts into a run of records. The getters for single records therefore have two uses:
 * callers read the members of a run with them, and the functions for runs pass them on as
 * callbacks. Several widths depend on the index itself, so a record can be decoded only with the
 * tables it came with.
 */
#include "UNT/index/special/survey_grid.h"

#include "UNT/index/record_reader.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;

// The width follows from the count of the table referred to. Naming another table here would
// misplace the fields that come after.
std::uint32_t TakeReference(RecordReader_t& in, const Table_t& table) {
    return in.TakeBits(RecordNumberBits(table.cnt));
}

// The flags hold the width less one in four bits, so an area has 1 to 16 bits.
std::uint32_t TakeArea(RecordReader_t& in, const Index_t& index) {
    return in.TakeBits(Bits(index.pls_objs.flags, 0, 4) + 1);
}

// A record tells where its children begin but not where they end, so FindSlice also gets the count
// of children as a limit. `get` and `firstChild` must belong to the parents' table.
template <typename Record>
Status_t FindChildren(const Index_t& index, const Table_t& parents, const Table_t& children,
                      Status_t (*get)(const Index_t&, std::uint32_t, Record&),
                      std::uint32_t Record::*firstChild, std::uint32_t parent, RecordRun_t& run) {
    const auto startOf = [&](std::uint32_t number, std::uint32_t& start) {
        Record record;
        UNT_TRY(get(index, number, record));
        start = record.*firstChild;
        // Children count from 1, so a start of 0 names no record and fails the lookup.
        return start != 0 ? Status_t::Ok : Status_t::Failure;
    };
    return FindSlice(parents, parent, startOf, children.cnt, run);
}

}  // namespace

Status_t MDB_mdr_get_pls_state(const Index_t& index, std::uint32_t number,
                               MDB_mdr_pls_ustate_type& state) {
    RecordReader_t in = RecordReader_t::Packed(index.mdr_file, index.pls_states, number);
    MDB_mdr_pls_ustate_type read;
    // The label is there only if the flag says so; otherwise it takes no bits and the code comes
    // first.
    read.mdr_lbl = in.TakeIf(Bit(index.pls_states.flags, 0), index.lbl_ofs_sz, gcNone);
    read.pls_code = in.TakeBits(7);
    read.map_rnum = TakeReference(in, index.maps);
    read.area_id = TakeArea(in, index);
    read.first_twnshp = TakeReference(in, index.pls_townships);
    return in.Deliver(read, state);
}

Status_t MDB_mdr_get_pls_township(const Index_t& index, std::uint32_t number,
                                  MDB_mdr_pls_utownship_type& township) {
    RecordReader_t in = RecordReader_t::Packed(index.mdr_file, index.pls_townships, number);
    MDB_mdr_pls_utownship_type read;
    read.dir = in.TakeBits(1);
    read.kind = in.TakeBits(2);
    // Nine bits, so at most 511. With direction and kind, twelve bits come before the reference.
    read.number = in.TakeBits(9);
    read.first_range = TakeReference(in, index.pls_ranges);
    return in.Deliver(read, township);
}

Status_t MDB_mdr_get_pls_range(const Index_t& index, std::uint32_t number,
                               MDB_mdr_pls_urange_type& range) {
    RecordReader_t in = RecordReader_t::Packed(index.mdr_file, index.pls_ranges, number);
    MDB_mdr_pls_urange_type read;
    read.dir = in.TakeBits(1);
    read.kind = in.TakeBits(2);
    // This bit stands between kind and number, so the number begins one bit later than a
    // township's.
    read.half = in.TakeBits(1);
    read.number = in.TakeBits(9);
    read.first_section = TakeReference(in, index.pls_sections);
    return in.Deliver(read, range);
}

Status_t MDB_mdr_get_pls_section(const Index_t& index, std::uint32_t number,
                                 MDB_mdr_pls_usection_type& section) {
    RecordReader_t in = RecordReader_t::Packed(index.mdr_file, index.pls_sections, number);
    MDB_mdr_pls_usection_type read;
    // One bit wider than the numbers of townships and ranges.
    read.number = in.TakeBits(10);
    read.first_obj = TakeReference(in, index.pls_objs);
    return in.Deliver(read, section);
}

Status_t MDB_mdr_get_pls_obj(const Index_t& index, std::uint32_t number,
                             MDB_mdr_pls_uobj_type& object) {
    RecordReader_t in = RecordReader_t::Packed(index.mdr_file, index.pls_objs, number);
    MDB_mdr_pls_uobj_type read;
    read.map_rnum = TakeReference(in, index.maps);
    // The edges are stored in this order, in three bytes each. The shift by 8 brings their sign to
    // the top of the word: 0xFFFFFF becomes 0xFFFFFF00, which is -256.
    for (std::int32_t* const edge :
         {&read.bbox.south, &read.bbox.west, &read.bbox.north, &read.bbox.east}) {
        *edge = in.Take(3) << 8;
    }
    read.area_id = TakeArea(in, index);
    return in.Deliver(read, object);
}

Status_t MDB_mdr_get_pls_state_range(const Index_t& index, std::uint32_t state,
                                     RecordRun_t& townships) {
    // Table, getter and member describe the parent, here the state; the second table is that of
    // the children. The three functions below keep the same pattern, one level further down each
    // time.
    return FindChildren(index, index.pls_states, index.pls_townships, MDB_mdr_get_pls_state,
                        &MDB_mdr_pls_ustate_type::first_twnshp, state, townships);
}

Status_t MDB_mdr_get_pls_township_range(const Index_t& index, std::uint32_t township,
                                        RecordRun_t& ranges) {
    return FindChildren(index, index.pls_townships, index.pls_ranges, MDB_mdr_get_pls_township,
                        &MDB_mdr_pls_utownship_type::first_range, township, ranges);
}

Status_t MDB_mdr_get_pls_range_range(const Index_t& index, std::uint32_t range,
                                     RecordRun_t& sections) {
    return FindChildren(index, index.pls_ranges, index.pls_sections, MDB_mdr_get_pls_range,
                        &MDB_mdr_pls_urange_type::first_section, range, sections);
}

Status_t MDB_mdr_get_pls_section_range(const Index_t& index, std::uint32_t section,
                                       RecordRun_t& objects) {
    // The last step of the walk: objects have no children.
    return FindChildren(index, index.pls_sections, index.pls_objs, MDB_mdr_get_pls_section,
                        &MDB_mdr_pls_usection_type::first_obj, section, objects);
}

}  // namespace unt
