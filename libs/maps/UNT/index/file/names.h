#pragma once

#include <array>
#include <span>
#include <string>

#include "UNT/core/text/encoding.h"
#include "UNT/index/file/records.h"
#include "UNT/tile/label_options.h"

// The names of the index's records. An index need not hold them: then they are read from the tile
// of the record's map. `options` are lbl_option bits, and the text comes as that of a tile's label.
namespace unt {

// The longest name that searches keep and compare, in bytes.
inline constexpr std::size_t gcLongestIndexName = 150;

// A label of the index. NotFound for gcNone.
Status_t get_mdr_lbl(const MDB_mdr_work_area_type& index, std::uint32_t offset,
                     std::span<char> text, std::uint32_t options);

// A label of a map.
struct MDB_mdr_qmap_lbl_info_type {
    std::uint32_t map_rnum = 0;
    std::uint32_t lbl_ref = 0;
};
// A label of the index or, without one, of a map. Label 0 of a map is no text.
struct MdrLabel_t {
    std::uint32_t mdr_lbl = gcNone;
    MDB_mdr_qmap_lbl_info_type in_map = {};

    std::uint32_t Id() const { return mdr_lbl != gcNone ? mdr_lbl : in_map.lbl_ref; }
};
// A street whose abbreviated form, the body, also leaves out the first `pfx_len` bytes, and whose
// prefix takes them in.
struct TrimmedStreet_t {
    const MDB_mdr_ustreet_type& street;
};

Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MDB_mdr_qmap_lbl_info_type& label,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MdrLabel_t& label,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MDB_mdr_ufeat_type& feature,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MDB_mdr_ucity_type& city,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MDB_mdr_ustreet_type& street,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const TrimmedStreet_t& trimmed,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MDB_mdr_upcode_type& code,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MDB_mdr_upcode_fndr_type& finder,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MDB_mdr_ucountry_type& country,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MDB_mdr_ustate_type& state,
                         std::span<char> text, std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index,
                         const MDB_mdr_ucntry_alpha_spl_type& country, std::span<char> text,
                         std::uint32_t options);
Status_t MDB_mdr_get_lbl(MDB_mdr_work_area_type& index, const MDB_mdr_ustate_alpha_spl_type& state,
                         std::span<char> text, std::uint32_t options);

// The forms of a street's name. The body is what streets are sorted by.
namespace street_form {
inline constexpr std::uint32_t gcFull = lbl_option::gcShieldAsIcon;
inline constexpr std::uint32_t gcBody = gcFull | lbl_option::gcAbbreviated;
inline constexpr std::uint32_t gcPrefix = gcFull | lbl_option::gcMarkAfterIcon;
inline constexpr std::uint32_t gcSuffix = gcFull | lbl_option::gcOnlyAfterShortForm;
}  // namespace street_form

// A name as searches keep it: in the index's code page.
template <typename Record>
Status_t ReadName(MDB_mdr_work_area_type& index, const Record& record, std::string& name,
                  std::uint32_t options = 0) {
    std::array<char, gcLongestIndexName + 1> text;
    UNT_TRY(MDB_mdr_get_lbl(index, record, text, options | lbl_option::gcRaw));
    name = TextIn(text);
    return Status_t::Ok;
}

// The characters that part the words of names. NotFound when the index has none; Full when they
// and their closing zero don't fit.
Status_t MDB_mdr_get_delims(const MDB_mdr_work_area_type& index, std::span<char> delimiters);

}  // namespace unt
