/*
 * Writes a new index for the chosen maps by running the packing steps one after another over one
 * Trim_t. Each step appends its tables to the output and notes them in the shared index
 * description, from which the header is made at the end. The constructor first clears tables that
 * the header does not really describe.
 */
#include "MIC/MDR/trimmer.h"

#include "MIC/MDR/address/address.h"
#include "MIC/MDR/estimate.h"
#include "MIC/MDR/features/features.h"
#include "MIC/MDR/shared_tables.h"
#include "MIC/MDR/special/special.h"
#include "MIC/MDR/version2/version2.h"

namespace mdr {
namespace {

// In the order of the file.
void PackTables(Trim_t& trim) {
    pack_map_id_tbl(trim);
    pack_addr_pcode_tbl(trim);
    if (trim.IsVersion2()) {
        do_v2_packing(trim);
    } else {
        pack_addresses(trim);
        pack_features(trim);
    }
    pack_feat_list_tbls(trim);
    pack_phone_num_tbls(trim);
    pack_phone_acode_tbl(trim);
    pack_prefix_token_tbls(trim);
    pack_suffix_token_tbls(trim);
    // Earlier steps hand in their accelerators with Add(), as the packing of cities does, so this
    // must follow them.
    trim.index.accelerators = trim.accelerators.pack_accel_tbls(trim.out);
    pack_japan_addr_to_poi_tbl(trim);
    pack_japan_addr_tbls(trim);
}

// Headers of this one length hold something else where later ones tell of these tables.
void DropTablesOfOddHeader(Source_t& source) {
    constexpr std::uint16_t cOddLength = 700;
    std::uint16_t length = 0;
    Check(mdb_fread_number(source.mdr_file, 0, length));
    if (length == cOddLength) {
        // Clearing phones0 also stops the packing of its second part, which is not cleared here.
        source.phones0 = source.phones1 = source.japan_levels = {};
        source.phone_widths = 0;
    }
}

}  // namespace

Trimmer_t::Trimmer_t(unt::MDB_mdr_work_area_type& index) : mSource(index) {
    // Must come before the header is read below. The source is a member held by value, so what is
    // cleared there stays set in the caller's index.
    if (!mSource.IsOpen()) {
        throw Assert_t(__FILE__, __LINE__, L"the index is not open");
    }
    DropTablesOfOddHeader(mSource);
}

std::uint64_t Trimmer_t::EstimateSize(std::span<const mic::TileId_t> maps) {
    return EstimatedSize(mSource, KeptMaps_t(mSource, maps));
}

void Trimmer_t::TrimMdr(const std::wstring& path, std::span<const mic::TileId_t> maps,
                        const ProgressCallback_t& callback) {
    const KeptMaps_t kept(mSource, maps);
    Progress_t progress(callback, EstimatedSize(mSource, kept));
    Output_t out(path, progress);
    progress.UpdateCallback(0);
    Trim_t trim{mSource, kept, progress, out};
    trim.index.created = Now();
    trim.has_companion = mOptions == TrimmerOptions_t::CompanionFile;
    // Takes up the header's place, since each table notes the output's position as its offset. The
    // final header must be just as long, or it would run into the first table or leave a gap.
    out.Append(MakeHeader(mSource.mdr_file, trim.index));  // its tables are not known yet
    PackTables(trim);
    out.Overwrite(0, MakeHeader(mSource.mdr_file, trim.index));
    out.Close();
    progress.Finish();
}

}  // namespace mdr
