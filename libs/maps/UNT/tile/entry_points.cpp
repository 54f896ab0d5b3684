// Entrances lie in a chain of groups, which may begin at any bit. A group has a byte of flags
// (the first has it in the point's details), then its entries of fixed size, and perhaps a stream
// with further fields of each, behind its length.
#include "UNT/tile/entry_points.h"

#include "UNT/core/bits/bit_reader.h"

namespace unt {
namespace {

// A group's flags. The low four bits count its entries.
constexpr std::uint8_t cHasReferences = 1u << 4;
constexpr std::uint8_t cHasFurtherFields = 1u << 5;
constexpr std::uint8_t cHasNextGroup = 1u << 6;

constexpr unsigned cWordBits = 24;
constexpr unsigned cReferenceBits = 22;

using Reader_t = mdb_fbitbuf_tag_type;
using State_t = MDB_entry_pnt_sws_type;

Status_t OpenAt(const MDB_work_area_type& wa, const State_t& state, std::uint64_t bitPos,
                Reader_t& reader) {
    const File_t& file = Bit(state.pinfo->location, 3) ? wa.rgn_file : wa.lbl_file;
    return mdb_fbitbuf_init(file, bitPos / 8, bitPos % 8, reader);
}

template <typename Number>
Status_t Fetch(Reader_t& reader, Number& number, unsigned width = 8 * sizeof(Number)) {
    std::uint32_t value = 0;
    UNT_TRY(mdb_fbitbuf_fetch(reader, value, width));
    number = static_cast<Number>(value);
    return Status_t::Ok;
}

// Reads a length in bytes, and tells the bit at which it ends.
Status_t FetchEnd(Reader_t& reader, std::uint64_t& end) {
    std::uint32_t length = 0;
    UNT_TRY(mdb_fbitbuf_get_var_sz(reader, length));
    end = mdb_fbitbuf_tell_bit_pos(reader) + std::uint64_t{length} * 8;
    return Status_t::Ok;
}

Status_t StartGroup(const MDB_work_area_type& wa, State_t& state, std::uint8_t flags,
                    std::uint64_t bitPos) {
    const unsigned entryBits = (flags & cHasReferences ? 3 : 2) * cWordBits;
    state.flags = flags;
    state.left = Bits(flags, 0, 4);
    state.pos = bitPos;
    state.next_grp = bitPos + state.left * entryBits;
    if ((flags & cHasFurtherFields) == 0) {
        return Status_t::Ok;
    }
    Reader_t reader;
    UNT_TRY(OpenAt(wa, state, state.next_grp, reader));
    UNT_TRY(FetchEnd(reader, state.next_grp));
    state.xpos = mdb_fbitbuf_tell_bit_pos(reader);
    return state.next_grp > state.xpos ? Status_t::Ok : Status_t::Failure;
}

// Passes over groups without entries.
Status_t FindEntry(const MDB_work_area_type& wa, State_t& state) {
    while (state.left == 0) {
        if ((state.flags & cHasNextGroup) == 0) {
            return Status_t::NotFound;
        }
        Reader_t reader;
        std::uint8_t flags = 0;
        UNT_TRY(OpenAt(wa, state, state.next_grp, reader));
        UNT_TRY(Fetch(reader, flags));
        UNT_TRY(StartGroup(wa, state, flags, mdb_fbitbuf_tell_bit_pos(reader)));
    }
    return Status_t::Ok;
}

//     24 bits  longitude
//     24 bits  latitude in the low 23, and a flag
//     24 bits  a reference and, in the top two, its kind; only where the group has references
Status_t ReadEntry(const MDB_work_area_type& wa, State_t& state) {
    constexpr std::uint8_t cKindWithoutReference = 3;
    Reader_t reader;
    std::uint32_t lon = 0, lat = 0, reference = 0;
    UNT_TRY(OpenAt(wa, state, state.pos, reader));
    UNT_TRY(Fetch(reader, lon, cWordBits));
    UNT_TRY(Fetch(reader, lat, cWordBits));
    UNT_TRY(Fetch(reader, reference, state.flags & cHasReferences ? cWordBits : 0));
    const std::uint8_t kind = Bits(reference, cReferenceBits, 2);
    static_cast<EntryPoint_t&>(state) = {
        .lat = SignExtended(lat, 23) << 8,
        .lon = static_cast<std::int32_t>(lon << 8),
        .entry_no = state.entry_no + 1,
        .ep_ref = kind == cKindWithoutReference ? 0 : Bits(reference, 0, cReferenceBits),
        .ep_ref_kind = kind,
        .lat_bit23_clear = !Bit(lat, 23)};
    state.pos = mdb_fbitbuf_tell_bit_pos(reader);
    --state.left;
    return Status_t::Ok;
}

// A length, a byte of flags, and the values that they announce.
Status_t ReadSubRecord(Reader_t& reader, EntryPoint_t& entry) {
    std::uint64_t end = 0;
    std::uint8_t present = 0;
    UNT_TRY(FetchEnd(reader, end));
    UNT_TRY(Fetch(reader, present));
    UNT_TRY(Fetch(reader, entry.ep_val8, Bit(present, 0) ? 8 : 0));
    UNT_TRY(Fetch(reader, entry.ep_val32, Bit(present, 1) ? 32 : 0));
    if (end == mdb_fbitbuf_tell_bit_pos(reader)) {  // which may be the end of the file
        return Status_t::Ok;
    }
    return mdb_fbitbuf_seek_bit_pos(reader, end);
}

Status_t Refine(Reader_t& reader, unsigned extraBits, EntryPoint_t& entry) {
    for (std::int32_t* coordinate : {&entry.lon, &entry.lat}) {
        std::int32_t low = 0;
        UNT_TRY(Fetch(reader, low, extraBits));
        *coordinate |= low << (8 - extraBits);
    }
    return Status_t::Ok;
}

//     6 bits  class                        } only of an entry
//     1 bit   further references follow    } with a reference
//     2 bits  a 16-bit value follows; a sub-record follows
//             those, and the extra resolution of longitude and latitude
Status_t ReadFurtherFields(const MDB_work_area_type& wa, State_t& state) {
    Reader_t reader;
    UNT_TRY(OpenAt(wa, state, state.xpos, reader));
    if (state.ep_ref != 0) {
        UNT_TRY(Fetch(reader, state.ep_cls, 6));
        UNT_TRY(Fetch(reader, state.is_continued, 1));
    }
    std::uint8_t present = 0;
    UNT_TRY(Fetch(reader, present, 2));
    UNT_TRY(Fetch(reader, state.ep_val16, Bit(present, 0) ? 16 : 0));
    if (Bit(present, 1)) {
        UNT_TRY(ReadSubRecord(reader, state));
    }
    UNT_TRY(Refine(reader, wa.ExtraResolutionBits(), state));
    state.xpos = mdb_fbitbuf_tell_bit_pos(reader);
    return Status_t::Ok;
}

//     bits 0-21 the reference, 22-23 its kind, 24-29 the class; bit 31: it is the last
Status_t ReadFurtherReference(const MDB_work_area_type& wa, State_t& state) {
    Reader_t reader;
    std::uint32_t word = 0;
    UNT_TRY(OpenAt(wa, state, state.xpos, reader));
    UNT_TRY(Fetch(reader, word));
    state.ep_ref = Bits(word, 0, cReferenceBits);
    state.ep_ref_kind2 = Bits(word, cReferenceBits, 2);
    state.ep_cls = Bits(word, 24, 6);
    state.is_continued = !Bit(word, 31);
    state.xpos = mdb_fbitbuf_tell_bit_pos(reader);
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_get_1st_entry_point(const MDB_work_area_type& wa, MDB_entry_pnt_sws_type& state) {
    if (!state.pinfo) {
        return Status_t::Failure;
    }
    const EntryPointsPlace_t place = *state.pinfo;
    state = {};
    state.pinfo = place;
    UNT_TRY(StartGroup(wa, state, place.flags,
                       std::uint64_t{place.offset} * 8 + Bits(place.location, 0, 3)));
    return MDB_get_nxt_entry_point(wa, state);
}

Status_t MDB_get_nxt_entry_point(const MDB_work_area_type& wa, MDB_entry_pnt_sws_type& state) {
    if (!state.pinfo) {
        return Status_t::Failure;
    }
    if (state.is_continued) {
        return ReadFurtherReference(wa, state);
    }
    UNT_TRY(FindEntry(wa, state));
    UNT_TRY(ReadEntry(wa, state));
    return state.flags & cHasFurtherFields ? ReadFurtherFields(wa, state) : Status_t::Ok;
}

}  // namespace unt
