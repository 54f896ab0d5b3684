#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "UNT/core/text/srt_work_area.h"

// Opens the tables of a sort file and reads their records.
namespace unt {

struct MDB_work_area_type;

// Opens the file and the table that the tile names. A failure leaves the tile without sort file.
Status_t mdb_open_srt_file(MDB_work_area_type& wa, const std::string& name);

// Selects the first table of `srt.srt_file` that has the id and at least the version; NotFound
// when there is none. An image of the file is let go of.
Status_t MDB_open_srt_work_area(MDB_srt_wa_tag_type& srt, std::uint16_t id,
                                std::uint16_t leastVersion);

// Maps name the tables of the first directory. The second has those that lead bytes pick.
enum class SortDirectory_t { First, Second };

// Selects a table by its number, from 0.
Status_t mdb_open_srt_wa_by_ndx(MDB_srt_wa_tag_type& srt, std::uint32_t index,
                                SortDirectory_t directory);

struct mdb_srt_info_type {
    std::uint16_t id = 0;
    std::uint16_t version = 0;

    friend bool operator==(const mdb_srt_info_type&, const mdb_srt_info_type&) = default;
};

// The tables of both directories, `capacity` at the most.
Status_t mdb_get_srt_file_info(const File_t& file, std::size_t capacity,
                               std::vector<mdb_srt_info_type>& tables);

Status_t fread_srt_wa(const MDB_srt_wa_tag_type& srt, FilePos_t pos, std::span<std::uint8_t> bytes);

// A character's record: a byte of flags, perhaps the place of its contractions, and its weights.
struct mdb_srt_ndx_tbl_entry_type {
    std::uint8_t entry_flags = 0;
    FilePos_t cnt_pos = 0;  // of the first contraction that may begin with the character
    FilePos_t weights_pos = 0;

    bool MayBeginContraction() const { return Bit(entry_flags, 2); }
    bool MayContinueContraction() const { return Bit(entry_flags, 3); }
    // A character of more than one element expands, and its weight at level 0 is the number of its
    // expansion.
    unsigned ElementCount() const { return Bits(entry_flags, 4, 3) + 1; }
    // Whether the character's weight at level 0 is the number of a table in the second directory.
    bool PicksSubTable() const { return Bit(entry_flags, 7); }
};

// Failure for a byte or code point that the table lacks, and so for 0.
Status_t mdb_chr_get_ndx_info(const MDB_srt_wa_tag_type& srt, mdb_srt_ndx_tbl_entry_type& entry,
                              std::uint8_t byte);
// Ideographs have no record: `isImplicit` says that their weights follow from their code points.
Status_t mdb_chr_get_ext_ndx_info(const MDB_srt_wa_tag_type& srt, mdb_srt_ndx_tbl_entry_type& entry,
                                  std::uint32_t codePoint, bool& isImplicit);

// A weight of 0 means that the level ignores the element.
Status_t mdb_chr_get_lvl_weight(const MDB_srt_wa_tag_type& srt, FilePos_t weightsPos,
                                unsigned level, std::uint16_t& weight);

// The first weight of an ideograph at level 0; 0 for any other code point.
std::uint16_t ImplicitWeight(std::uint32_t codePoint);

}  // namespace unt
