#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/tile/label_options.h"

// The texts of a tile. A label reference is 0 for no text; with bit 31 it is a place in RGN, and
// otherwise it leads into the label data of LBL.
//
// A text comes in the system format (read it with SystemTextIn()), or with lbl_option::gcRaw in the
// map's code page (TextIn()). It always ends with a zero, and is cut to fit.
namespace unt {

// Holds the longest label that maps have, in their code page, and two zeros.
inline constexpr std::size_t gcLabelBufferSize = 152;

enum class LabelFile_t : std::uint8_t { Lbl = 1, Rgn = 2 };

// Data that a marker in a label announces. They lie behind its text.
struct MDB_lbl_extra_data_type {
    std::uint8_t kind = 0;  // the marker's byte, which may hold the length too
    std::uint8_t len = 0;
    LabelFile_t file = LabelFile_t::Lbl;
    FilePos_t pos = 0;

    std::uint8_t DataKind() const { return Bits(kind, 0, 6); }
};

// The extra data of a label's first two markers.
struct MDB_lbl_extra_data_list_type {
    std::array<MDB_lbl_extra_data_type, 2> entries;
    std::uint8_t count = 0;
};

// Decodes a label and applies the options that choose its part and form. `after` gets the place
// behind the label and its extra data, and behind its transcription if that was asked for.
//
// NotFound for a reference beyond the label data. Full for too many markers, and when a Huffman
// coded text had to be cut; a raw text then holds what fitted. Other failures leave no text.
Status_t mdb_get_lbl_offset(MDB_work_area_type& wa, std::uint32_t reference, std::span<char> text,
                            std::uint32_t options, FilePos_t* after = nullptr,
                            MDB_lbl_extra_data_list_type* extraData = nullptr);

// Decodes a label as mdb_get_lbl_offset() does, but always raw.
Status_t get_label_offset(MDB_work_area_type& wa, std::uint32_t reference, std::span<char> text,
                          std::uint32_t options, FilePos_t* after = nullptr,
                          MDB_lbl_extra_data_list_type* extraData = nullptr);

// The place behind a label and its transcription.
Status_t FindEndOfLabel(MDB_work_area_type& wa, std::uint32_t reference, FilePos_t& end);

// The text of a label as it is shown: also with the options for case and base characters, and cut
// only after all options are applied. A failure leaves no text.
Status_t MDB_get_lbl_id_ex(MDB_work_area_type& wa, std::uint32_t reference, std::span<char> text,
                           std::uint32_t options,
                           MDB_lbl_extra_data_list_type* extraData = nullptr);

// Whether the tile's labels have their letter case as it should be shown.
bool MDB_get_preserve_lowercase(const MDB_work_area_type& wa);
inline bool MDB_get_dont_use_auto_caser(const MDB_work_area_type& wa) {
    return MDB_get_preserve_lowercase(wa);
}

// Puts the text into title case, unless the tile's labels have their case as it should be shown.
Status_t mdb_case_fltr_ex(std::uint16_t codePage, std::span<char> text,
                          const MDB_work_area_type& wa);

// References that lead to a label. NotFound, and gcNone, for one beyond its table.

Status_t mdb_net2lnk_id(const MDB_work_area_type& wa, std::uint32_t netLine, std::uint32_t& link);
Status_t mdb_business_info2lbl_id(const MDB_work_area_type& wa, std::uint32_t poi,
                                  std::uint32_t& label);
// Postal codes count from 1; 0 has label 0.
Status_t mdb_pcode2lbl_id(const MDB_work_area_type& wa, std::uint32_t index, std::uint32_t& label);

// A list of labels, each with two small values.
struct mdb_label_group_type {
    std::uint32_t count = 0;  // of entries that are still to come

    // The entry that was read last.
    std::uint32_t label = 0;
    std::uint8_t first_value = 0;
    std::uint8_t second_value = 0;

    std::uint32_t widths = 0;
    mdb_fbitbuf_tag_type reader;
};

// `offset` counts bytes in the table of groups; one beyond it is a Failure.
Status_t mdb_label_group_init(const MDB_work_area_type& wa, mdb_label_group_type& group,
                              std::uint32_t offset);
// NotFound after the last.
Status_t mdb_label_group_get_next(mdb_label_group_type& group);

}  // namespace unt
