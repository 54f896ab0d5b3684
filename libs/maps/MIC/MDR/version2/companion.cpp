/*
 * Writes a second index file beside the main one, with a header, map table, feature records and
 * lists of its own. It packs through a second Trim_t made from the caller's source and maps, so
 * the tables are noted in another index than the caller's.
 */
#include "MIC/MDR/features/features.h"
#include "MIC/MDR/shared_tables.h"
#include "MIC/MDR/version2/steps.h"
#include "base/string.h"

namespace mdr {
namespace {

std::wstring CompanionOf(const std::wstring& path) {
    constexpr std::wstring_view cExtension = L".mdr", cCompanionExtension = L".fbn";
    // Case is ignored in the check alone: "Maps.MDR" becomes "Maps.fbn".
    Check(base::string::ToLower(path).ends_with(cExtension), L"the new index is not called .mdr");
    return path.substr(0, path.size() - cExtension.size()) + std::wstring(cCompanionExtension);
}

}  // namespace

// Its tables are those of an index, in a header of its own.
void pack_fbn_file(const Trim_t& trim) {
    Output_t out(CompanionOf(trim.out.Path()), trim.progress);
    Trim_t companion{trim.source, trim.maps, trim.progress, out};
    companion.index.created = trim.index.created;
    // Holds the header's place until the tables are known; the same header, filled in, is written
    // over it before closing.
    out.Append(MakeCompanionHeader(companion.index));
    pack_map_id_tbl(companion);
    pack_feature_records(companion);
    pack_feat_list_tbls(companion);
    for (unt::Table_t* const list :
         {&companion.index.other_types, &companion.index.area_types, &companion.index.pnt_types,
          &companion.index.ext_pnt_types, &companion.index.ext_area_types}) {
        list->flags = 0;
    }
    companion.index.accelerators = companion.accelerators.pack_accel_tbls(out);
    out.Overwrite(0, MakeCompanionHeader(companion.index));
    out.Close();
}

}  // namespace mdr
