/*
 * Walks through the sectors of a light and the phases of a flashing light or buoy. Each walk has a
 * state structure: the call for the first item resets and fills it, and the call for the next one
 * moves it on until NotFound. Sectors are read one entry ahead, because each ends where its
 * successor begins. Flashes use two streams over the same data, one for the lit phases and one for
 * the dark ones.
 */
#include "UNT/side/marine/lights.h"

#include "UNT/side/marine/reading.h"

namespace unt {
namespace {

// Four bits a sector, the low ones first.
Status_t OverrideColour(const MDB_work_area_type& wa, const MDB_light_sctr_sws_type& state,
                        MDB_light_sctr_type& sector) {
    // `delivered` counts the sectors handed out before this one. For the fourth it is 3, which
    // selects bits 4-7 of the table's second byte.
    if (state.sctr_col_pos != 0) {
        std::uint8_t two = 0;
        UNT_TRY(mdb_fread_number(wa.rgn_file, FilePos_t{state.sctr_col_pos} + state.delivered / 2,
                                 two));
        sector.colour = Bits(two, state.delivered % 2 * 4, 4);
    }
    return Status_t::Ok;
}

// Lights and buoys share the Flashes_t base. Null for a field of another kind.
const Flashes_t* FlashesOf(const MDB_aux_info_type& aux) {
    if (const auto* light = std::get_if<ClassLight_t>(&aux.values)) {
        return light;
    }
    return std::get_if<ClassBuoy_t>(&aux.values);
}

}  // namespace

Status_t MDB_get_1st_light_sctr(const MDB_work_area_type& wa, const MDB_aux_info_type& aux,
                                MDB_light_sctr_sws_type& state, MDB_light_sctr_type& sector) {
    // The fresh state has `done` set, so after any early return here a call for the next sector
    // gives NotFound.
    state = {};
    const auto* light = std::get_if<ClassLight_t>(&aux.values);
    if (!light) {
        return Status_t::NotFound;
    }
    state.sctr_col_pos = light->sctr_col_pos;
    if (light->sctr_pos == 0) {
        // This one sector also takes its colour from the override table, if there is one.
        sector = {0, gcFullCircleBearing, light->lt_colour, light->lt_e};
        return OverrideColour(wa, state, sector);
    }
    state.pos = light->sctr_pos;
    UNT_TRY(read_raw_sector(wa, state.pos, state.pending));
    // Kept for the end of the last sector, which closes the circle.
    state.first_bearing = state.pending.bearing;
    state.done = false;
    return MDB_get_nxt_light_sctr(wa, state, sector);
}

Status_t MDB_get_nxt_light_sctr(const MDB_work_area_type& wa, MDB_light_sctr_sws_type& state,
                                MDB_light_sctr_type& sector) {
    if (state.done) {
        return Status_t::NotFound;
    }
    // Copied, since reading ahead overwrites `pending`.
    const SectorEntry_t entry = state.pending;
    sector = {entry.bearing, state.first_bearing, entry.colour, entry.extra};
    UNT_TRY(OverrideColour(wa, state, sector));
    // Counted after the override, which needs the index of the current sector.
    ++state.delivered;
    state.done = entry.last;
    if (!entry.last) {
        UNT_TRY(read_raw_sector(wa, state.pos, state.pending));
        sector.end = state.pending.bearing;
        // An entry that would be empty gives the sector before it a second colour.
        sector.start = sector.start == sector.end ? state.bearing_before : sector.start;
        state.bearing_before = entry.bearing;
    }
    return Status_t::Ok;
}

// A u16: bits 0-11 the bearing, 12-14 the colour, 15 the last. A lit one has a byte more.
Status_t read_raw_sector(const MDB_work_area_type& wa, FilePos_t& pos, SectorEntry_t& entry) {
    mdb_fbuf_type in{wa.rgn_file, pos};
    std::uint16_t word = 0;
    // For example, 0x9064 is the last entry, with bearing 100 and colour 1, so a byte of `extra`
    // follows.
    UNT_TRY(mdb_fbuf_fetch(in, word));
    entry = {};
    entry.bearing = Bits(word, 0, gcBearingBits);
    entry.colour = Bits(word, 12, 3);
    entry.last = Bit(word, 15);
    UNT_TRY(FetchIf(entry.colour != 0, in, entry.extra));
    // Moves on only after a complete entry; a failed read leaves `pos` as it was.
    pos = in.fbuf_pos;
    return Status_t::Ok;
}

Status_t MDB_get_1st_light_flash(const MDB_work_area_type& wa, const MDB_aux_info_type& lightOrBuoy,
                                 MDB_light_flash_sws_type& state, MDB_light_flash_type& flash) {
    state = {};
    const Flashes_t* flashes = FlashesOf(lightOrBuoy);
    if (!flashes || flashes->flash_pos == 0) {
        return Status_t::NotFound;
    }
    // Both streams start at the lit phases. The dark one then skips as many phases as there are
    // flashes.
    state.on.pos = state.off.pos = flashes->flash_pos;
    UNT_TRY(SkipPhases(wa, state.off.pos, flashes->flash_cnt));
    // Set only once the skipping has worked, so after a failure there are no flashes to go on
    // with.
    state.left = flashes->flash_cnt;
    return MDB_get_nxt_light_flash(wa, state, flash);
}

Status_t MDB_get_nxt_light_flash(const MDB_work_area_type& wa, MDB_light_flash_sws_type& state,
                                 MDB_light_flash_type& flash) {
    if (state.left == 0) {
        return Status_t::NotFound;
    }
    --state.left;
    // The streams advance in step, which pairs each lit phase with the dark one of the same
    // number.
    UNT_TRY(get_phase_field(wa, state.on, flash.on));
    return get_phase_field(wa, state.off, flash.off);
}

// Bits 0-5 the duration, 6-7 how many more phases have it. The longest takes a byte to add.
Status_t get_phase_field(const MDB_work_area_type& wa, PhaseStream_t& stream,
                         std::uint16_t& duration) {
    constexpr std::uint32_t cGoesOn = 63;
    // A byte of 0x85 is a duration of 5 with two repeats: one read serves three calls. A field of
    // 63 followed by 10 lasts 73.
    if (stream.repeats > 0) {
        --stream.repeats;
    } else {
        mdb_fbuf_type in{wa.rgn_file, stream.pos};
        std::uint8_t field = 0, more = 0;
        UNT_TRY(mdb_fbuf_fetch(in, field));
        UNT_TRY(FetchIf(Bits(field, 0, 6) == cGoesOn, in, more));
        stream.pos = in.fbuf_pos;
        stream.duration = Bits(field, 0, 6) + Bits(more, 0, 7);
        stream.repeats = Bits(field, 6, 2);
    }
    duration = stream.duration;
    return Status_t::Ok;
}

Status_t SkipPhases(const MDB_work_area_type& wa, FilePos_t& pos, unsigned count) {
    PhaseStream_t stream{.pos = pos};
    for (std::uint16_t duration = 0; count > 0; --count) {
        UNT_TRY(get_phase_field(wa, stream, duration));
    }
    // Repeats left over from the last field are dropped, so the phases that follow begin with a
    // field of their own.
    pos = stream.pos;
    return Status_t::Ok;
}

}  // namespace unt
