#pragma once

#include <string>

#include "UNT/index/file/regions.h"

// The countries and states of a product, in the order of their names. They are few, so nothing is
// typed. Of the flags, spell_flag::gcUserLanguage and gcWithStreets count.
namespace unt {

struct RegionWalk_t {
    std::uint32_t flags = 0;
    bool all_names = false;  // whatever their language

    bool reads_names = true;  // which in an index without labels opens maps
    std::string name;
    std::uint32_t canon_idx = 0;  // the spelling of its base name
};

struct MDB_mdr_cntry_spell_sws_type : RegionWalk_t {
    std::uint32_t cntry_idx = 0;
};

Status_t MDB_mdr_get_first_cntry(MDB_mdr_work_area_type& index, MDB_mdr_cntry_spell_sws_type& walk);
Status_t MDB_mdr_get_next_cntry(MDB_mdr_work_area_type& index, MDB_mdr_cntry_spell_sws_type& walk);
Status_t MDB_mdr_get_prev_cntry(MDB_mdr_work_area_type& index, MDB_mdr_cntry_spell_sws_type& walk);

struct MDB_mdr_state_spell_sws_type : RegionWalk_t {
    // A spelling, to walk only its states where the index lists them.
    std::uint32_t cntry_id = gcNone;

    std::uint32_t state_idx = 0;
    std::string cntry_name;
    RecordRun_t list_range;
    std::uint32_t list_pos = 0;
};

Status_t MDB_mdr_get_first_state(MDB_mdr_work_area_type& index, MDB_mdr_state_spell_sws_type& walk);
Status_t MDB_mdr_get_next_state(MDB_mdr_work_area_type& index, MDB_mdr_state_spell_sws_type& walk);
Status_t MDB_mdr_get_prev_state(MDB_mdr_work_area_type& index, MDB_mdr_state_spell_sws_type& walk);

}  // namespace unt
