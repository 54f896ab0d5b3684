/*
 * Turns a landmark restriction into the data by which a maneuver can name it.
 * MDB_rte_get_natural_guidance_info finds the restriction through its node's block, takes the
 * landmark's own label, and replaces it if the list of names has one in the wanted language. The
 * preposition comes last, from a bit-packed table in the label file. The walk over names keeps its
 * place in LandmarkNames_t, so the first entry must be read before the next is asked for.
 */
#include "RTE/guide/landmarks.h"

#include "UNT/road/graph/nodes.h"
#include "UNT/road/restrictions/reader.h"

namespace unt {

namespace {

// Every entry ends with its language and a bit that marks the last one, so both steps of the walk
// finish here.
Status_t ReadLanguage(LandmarkNames_t& names) {
    UNT_TRY(mdb_fbitbuf_fetch(names.reader, names.language, names.language_bits));
    return mdb_fbitbuf_fetch(names.reader, names.is_last, 1);
}

}  // namespace

std::uint8_t LandmarkTypeOf(const MDB_rte_restriction_type& landmark) {
    std::uint8_t code = 0;
    mdb_set_landmark_type(code, landmark.LandmarkKind());
    return code;
}

std::uint16_t LandmarkFlagsOf(const MDB_rte_restriction_type& landmark) {
    return landmark.LandmarkRank() | (Bit(landmark.restr_subtype, 4) ? gcCueSuppressed : 0) |
           gcCueIsLandmark;
}

// The table's flags hold the widths less one:
//
//     a record   bits 4-8: the offset of its texts; 9-11: their count
//     a text     bits 12-16: its label; 22-24: its language; 25-26: a value
Status_t mdb_rte_get_natural_guidance_preposition(
    const LblFields_t& lbl, std::uint16_t number, std::uint8_t language,
    MDB_rte_natural_guidance_preposition_type& found) {
    found = {.number = number};
    const Table_t& table = lbl.lbl_tbl596;
    // Records are packed by bits: with a rec_sz of 12, number 2 starts at bit 12, which is bit 4
    // of byte 1. Number 0 wraps here, hence its own test below.
    const std::uint64_t bit = (number - std::uint64_t{1}) * table.rec_sz;
    if (number == 0 || bit / 8 >= table.sz) {
        return Status_t::Failure;
    }
    mdb_fbitbuf_tag_type in;
    const auto fetch = [&](std::uint32_t& value, unsigned at, unsigned bits) {
        return mdb_fbitbuf_fetch(in, value, Bits(table.flags, at, bits) + 1);
    };
    std::uint32_t offset = 0, count = 0;
    UNT_TRY(mdb_fbitbuf_init(lbl.lbl_file, table.ofs + bit / 8, bit % 8, in));
    UNT_TRY(fetch(offset, 4, 5));
    UNT_TRY(fetch(count, 9, 3));
    // The reader moves from the record to its texts, whose offset counts bytes from
    // lbl_tbl596_w14.
    UNT_TRY(count == 0
                ? Status_t::Failure
                : mdb_fbitbuf_init(lbl.lbl_file, FilePos_t{lbl.lbl_tbl596_w14} + offset, 0, in));
    // Each text overwrites the one before, which is why a missing language leaves the last text in
    // `found`.
    for (std::uint32_t itsLanguage = 0, value = 0; count > 0; --count) {
        UNT_TRY(fetch(found.label, 12, 5));
        UNT_TRY(fetch(itsLanguage, 22, 3));
        UNT_TRY(fetch(value, 25, 2));
        found.language = itsLanguage;
        found.value = value;
        if (itsLanguage == language) {
            return Status_t::Ok;
        }
    }

    return Status_t::NotFound;
}

Status_t mdb_rte_natural_guidance_pref_lbl_get_first(LandmarkNames_t& names,
                                                     std::uint32_t ownLabel) {
    // The first entry stores no label, just the language of the label that the caller brings.
    names.label = ownLabel;
    UNT_TRY(mdb_fbitbuf_init(names.file, names.pos, 0, names.reader));
    return ReadLanguage(names);
}

Status_t mdb_rte_natural_guidance_pref_lbl_get_next(LandmarkNames_t& names) {
    // The flag that came with the present entry ends the walk before more bits are fetched.
    UNT_TRY(names.is_last != 0 ? Status_t::NotFound
                               : mdb_fbitbuf_fetch(names.reader, names.label, names.label_bits));
    return ReadLanguage(names);
}

Status_t mdb_rte_get_natural_guidance_preferred_lbl_id(LandmarkNames_t names, std::uint8_t language,
                                                       std::uint32_t& label) {
    Status_t status = mdb_rte_natural_guidance_pref_lbl_get_first(names, label);
    while (status == Status_t::Ok && names.language != language) {
        status = mdb_rte_natural_guidance_pref_lbl_get_next(names);
    }
    label = status == Status_t::Ok ? names.label : label;
    // Running out of names is no error: the label stays as it came. A failed read leaves it too,
    // but is reported.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t MDB_rte_get_natural_guidance_info(const MDB_rte_nod_wa_type& map,
                                           const MDB_work_area_type& tile,
                                           const MDB_rte_natural_guidance_input_info_type& input,
                                           std::uint8_t language,
                                           MDB_rte_natural_guidance_preposition_type& preposition,
                                           MDB_rte_natural_guidance_info_type& info) {
    info = {};
    MDB_rte_node_block_type block;
    MDB_rte_node_info_type node{.node_id = input.node};
    MDB_rte_restriction_type landmark;
    UNT_TRY(MDB_get_node_info(map, block, node));
    UNT_TRY(MDB_rte_get_restr(map, block, landmark, input.restriction, nullptr,
                              MDB_rte_restr_type_mask_guidance_only));
    info = {input.restriction,           landmark.LandmarkLabel(),  landmark.restr_val4,
            landmark.LandmarkDistance(), LandmarkFlagsOf(landmark), landmark.PrepositionNumber(),
            LandmarkTypeOf(landmark),    landmark.restr_posn};
    if (landmark.LandmarkNamesPos() != gcNone) {
        // Bits 4 to 8 hold the width of a label and bits 19 to 21 that of a language, both less
        // one: a stored 7 means 8 bits.
        const std::uint32_t widths = map.nod_wa.restr_fmt_bits;
        UNT_TRY(mdb_rte_get_natural_guidance_preferred_lbl_id(
            {map.nod_wa.nod_file, landmark.LandmarkNamesPos(), Bits(widths, 4, 5) + 1,
             Bits(widths, 19, 3) + 1},
            language, info.label));
    }

    // `info` is filled by now, so NotFound from here concerns the preposition alone. A landmark
    // with preposition number 0 ends in Failure.
    return mdb_rte_get_natural_guidance_preposition(tile, info.preposition, language, preposition);
}

}  // namespace unt
