/*
 * Runs the packing steps over one Regions_t, built once the index is known to list exactly one
 * kind of region, and gives them the helper that appends name filters.
 */
#include "MIC/MDR/version2/version2.h"

#include "MIC/MDR/address/address.h"
#include "MIC/MDR/version2/name_filter.h"
#include "MIC/MDR/version2/steps.h"

namespace mdr {

unt::Table_t AppendFilter(Trim_t& trim, const bloom_filter_t& filter) {
    const unt::Table_t table = filter.to_file(trim.out);
    // An offset of 0 means that no filter has been appended yet; the first one brings the
    // delimiters and a closing zero byte.
    if (trim.index.hdr_text_ofs == 0) {
        trim.index.hdr_text_ofs = trim.out.Position();
        trim.out.Append(bloom_filter_t::m_delim_str);
        trim.out.Append({"\0", 1});
    }
    return table;
}

void do_v2_packing(Trim_t& trim) {
    Check(trim.HasStates() != trim.HasCountries(),
          L"the index lists its streets neither by state nor by country, or by both");
    Regions_t regions(trim);
    pack_v2_region_streets(trim, regions);
    pack_v2_finders(trim, regions);
    pack_v2_city_and_city_lloc_tbls(trim, regions);
    pack_v2_alpha_and_spell_tbls(trim, regions);
    pack_v2_feature_tbls(trim);
    pack_word_delim_str(trim);
    pack_addr_frmt_tbl(trim);
}

}  // namespace mdr
