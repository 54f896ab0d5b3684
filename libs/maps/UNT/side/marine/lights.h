#pragma once

#include <cstdint>

#include "UNT/tile/extended/class_fields.h"

// The sectors of a light, and the flashes of a light or buoy, from its class field. Both iterations
// end with NotFound, and begin with it for a field of another kind.
namespace unt {

struct MDB_light_sctr_type {
    std::uint16_t start = 0, end = 0;  // in tenths of a degree
    std::uint8_t colour = 0, extra = 0;
};

// Where a sector begins. It ends where the next one begins, the last one at the first.
struct SectorEntry_t {
    std::uint16_t bearing = 0;
    std::uint8_t colour = 0, extra = 0;
    bool last = false;
};

struct MDB_light_sctr_sws_type {
    FilePos_t pos = 0;               // of the entry after `pending`
    std::uint32_t sctr_col_pos = 0;  // a table that overrides the entries' colours; 0 for none
    SectorEntry_t pending;
    std::uint16_t first_bearing = 0, bearing_before = 0;
    bool done = true;
    std::uint32_t delivered = 0;
};

// A light without sectors has one, all round.
Status_t MDB_get_1st_light_sctr(const MDB_work_area_type& wa, const MDB_aux_info_type& light,
                                MDB_light_sctr_sws_type& state, MDB_light_sctr_type& sector);
Status_t MDB_get_nxt_light_sctr(const MDB_work_area_type& wa, MDB_light_sctr_sws_type& state,
                                MDB_light_sctr_type& sector);
Status_t read_raw_sector(const MDB_work_area_type& wa, FilePos_t& pos, SectorEntry_t& entry);

struct MDB_light_flash_type {
    std::uint16_t on = 0, off = 0;
};

// The durations of all lit phases are stored first, then those of the dark ones.
struct PhaseStream_t {
    FilePos_t pos = 0;
    std::uint16_t duration = 0;
    std::uint8_t repeats = 0;
};

struct MDB_light_flash_sws_type {
    PhaseStream_t on, off;
    std::uint16_t left = 0;
};

Status_t MDB_get_1st_light_flash(const MDB_work_area_type& wa, const MDB_aux_info_type& lightOrBuoy,
                                 MDB_light_flash_sws_type& state, MDB_light_flash_type& flash);
Status_t MDB_get_nxt_light_flash(const MDB_work_area_type& wa, MDB_light_flash_sws_type& state,
                                 MDB_light_flash_type& flash);
Status_t get_phase_field(const MDB_work_area_type& wa, PhaseStream_t& stream,
                         std::uint16_t& duration);
// Repeats count as phases.
Status_t SkipPhases(const MDB_work_area_type& wa, FilePos_t& pos, unsigned count);

}  // namespace unt
