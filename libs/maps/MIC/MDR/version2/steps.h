#pragma once

#include "MIC/MDR/version2/regions.h"

// The steps of do_v2_packing(), in their order. Each appends its tables and describes them in
// `trim.index`; what later ones need of it stands in the entries of the regions.
namespace mdr {

void pack_v2_region_streets(Trim_t& trim, Regions_t& regions);
void pack_v2_finders(Trim_t& trim, Regions_t& regions);
void pack_v2_city_and_city_lloc_tbls(Trim_t& trim, Regions_t& regions);
void pack_v2_alpha_and_spell_tbls(Trim_t& trim, Regions_t& regions);
void pack_v2_feature_tbls(Trim_t& trim);

// The file of the features of all groups, beside that of the trim.
void pack_fbn_file(const Trim_t& trim);

// The only address format of an index is not stored.
inline unsigned AddressFormatBits(const Source_t& source) {
    const std::uint32_t count = source.addr_formats.cnt;
    return count < 2 ? 0 : 8 * unt::mdb_mdr_get_rnum_fld_sz(count);
}

inline std::uint32_t NameByte(const unt::NameForm_t& form) {
    return form.name_code | std::uint32_t{form.name_flag} << 6 | std::uint32_t{form.is_base} << 7;
}

// A filter of names, and once the characters that part their words.
class bloom_filter_t;
unt::Table_t AppendFilter(Trim_t& trim, const bloom_filter_t& filter);

}  // namespace mdr
