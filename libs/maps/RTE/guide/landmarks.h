#pragma once

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/work_area.h"
#include "UNT/road/restrictions/restriction.h"
#include "UNT/road/rte_work_area.h"

// The landmarks by which a maneuver can be told: "left at the church". Each is a restriction of
// type gcGuidanceCue. The words that go before them are a table of the label file.
namespace unt {

// In the flags of a landmark or cue. Bits 0 to 3 are its priority, bits 4 and 5 its class.
inline constexpr std::uint16_t gcCueSuppressed = 1 << 6, gcCueIsLandmark = 1 << 12;

constexpr void mdb_set_landmark_type(std::uint8_t& code, std::uint32_t stored) {
    code = stored == 1 ? 10 : stored == 2 ? 2 : stored == 3 ? 1 : 0;
}

std::uint8_t LandmarkTypeOf(const MDB_rte_restriction_type& landmark);
std::uint16_t LandmarkFlagsOf(const MDB_rte_restriction_type& landmark);

struct MDB_rte_natural_guidance_preposition_type {
    std::uint16_t number = 0;
    std::uint8_t language = 0, value = 0;
    std::uint32_t label = 0;
};

// Prepositions count from 1. NotFound, with its last text, for one without that language.
Status_t mdb_rte_get_natural_guidance_preposition(const LblFields_t& lbl, std::uint16_t number,
                                                  std::uint8_t language,
                                                  MDB_rte_natural_guidance_preposition_type& found);

// A walk over a landmark's names. The caller sets the first four.
struct LandmarkNames_t {
    File_t file;
    FilePos_t pos = 0;
    unsigned label_bits = 0, language_bits = 0;
    std::uint32_t label = 0, language = 0, is_last = 0;
    mdb_fbitbuf_tag_type reader{};
};

Status_t mdb_rte_natural_guidance_pref_lbl_get_first(LandmarkNames_t& names,
                                                     std::uint32_t ownLabel);
Status_t mdb_rte_natural_guidance_pref_lbl_get_next(LandmarkNames_t& names);
// Replaces the landmark's own label, if it has one in that language.
Status_t mdb_rte_get_natural_guidance_preferred_lbl_id(LandmarkNames_t names, std::uint8_t language,
                                                       std::uint32_t& label);

// The id and the node of a cue.
struct MDB_rte_natural_guidance_input_info_type {
    std::uint32_t restriction = 0, node = gcNone;
};
struct MDB_rte_natural_guidance_info_type {
    std::uint32_t restriction = 0, label = 0, ng_ref = 0, ng_value = 0;
    std::uint16_t flags = 0, preposition = 0;
    std::uint8_t type = 0;
    scposn_type position{gcUnsetLat, 0};
};

Status_t MDB_rte_get_natural_guidance_info(const MDB_rte_nod_wa_type& map,
                                           const MDB_work_area_type& tile,
                                           const MDB_rte_natural_guidance_input_info_type& input,
                                           std::uint8_t language,
                                           MDB_rte_natural_guidance_preposition_type& preposition,
                                           MDB_rte_natural_guidance_info_type& info);

}  // namespace unt
