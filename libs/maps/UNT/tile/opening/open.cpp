/*
 * Opens a tile subfile by subfile, in a fixed order, into the one work area that the steps share.
 * TRE, RGN and LBL must open and parse, and so must the sort file if one is named; without usable
 * roads or routing graph the tile still opens. MDB_open resets the work area before the steps and
 * again after a failure, so no half-read tile stays behind.
 */
#include "UNT/tile/opening/open.h"

#include <string>
#include <utility>

#include "UNT/core/subfile.h"
#include "UNT/core/text/sort_table.h"
#include "UNT/side/elevation/dem.h"
#include "UNT/side/unmarked_families.h"
#include "UNT/tile/opening/headers.h"

namespace unt {
namespace {

constexpr std::size_t cLongestName = 10;

Status_t OpenSubfile(const MDB_work_area_type& wa, const char* extension, File_t& file,
                     std::uint32_t& base) {
    return mdb_open_db_file(*wa.user_hndl, wa.map_name, extension, file, base);
}

Status_t OpenRoads(MDB_work_area_type& wa) {
    UNT_TRY(OpenSubfile(wa, ".NET", wa.net_file, wa.net_base));
    // A second handle on the same subfile.
    UNT_TRY(OpenSubfile(wa, ".NET", wa.net_file2, wa.net_base));
    return ReadNetFields(wa, wa);
}

// A tile can do without.
void OpenRoutingGraph(MDB_work_area_type& wa) {
    constexpr std::uint32_t cPropertyOfGraph = 1u << 5;  // a copy of the graph's driving side
    constexpr std::uint32_t cMarked = 0b001;
    constexpr std::uint32_t cMarksOfUnmarkedMaps = 0b110;

    MDB_nod_wa_type& nod = wa.nod_wa;
    if (MDB_open_nod_file(nod, wa.map_name, *wa.user_hndl) != Status_t::Ok) {
        return;
    }
    // The bit is cleared first, so the graph's value replaces the one in the TRE properties;
    // ReadTreFields must therefore have run before.
    wa.map_props = (wa.map_props & ~cPropertyOfGraph) |
                   (nod.HasFlag(graph_flag::gcDrivesOnLeft) ? cPropertyOfGraph : 0);
    if ((nod.lnk_ext_flags & cMarked) == 0 && mdb_is_unmarked_abe_map(wa.map_family)) {
        nod.lnk_ext_flags |= cMarksOfUnmarkedMaps;
    }
}

// Elevation data of an unknown kind are done without; damaged ones fail the tile.
Status_t OpenElevation(MDB_work_area_type& wa) {
    if (OpenSubfile(wa, ".DEM", wa.dem_wa.dem_file, wa.dem_wa.dem_base) != Status_t::Ok) {
        return Status_t::Ok;
    }
    const Status_t status = mdb_dem_read_header(wa, false);
    if (status == Status_t::NotFound) {
        MDB_init_dem_work_area(wa.dem_wa);
        return Status_t::Ok;
    }
    return status;
}

Status_t OpenSubfiles(MDB_work_area_type& wa) {
    UNT_TRY(OpenSubfile(wa, ".TRE", wa.tre_file, wa.tre_base));
    UNT_TRY(ReadTreFields(wa));
    UNT_TRY(OpenSubfile(wa, ".RGN", wa.rgn_file, wa.rgn_base));
    UNT_TRY(ReadRgnFields(wa));
    UNT_TRY(OpenSubfile(wa, ".LBL", wa.lbl_file, wa.lbl_base));
    UNT_TRY(ReadLblFields(wa));
    if (OpenRoads(wa) != Status_t::Ok) {
        // Assigning the whole NET part also drops the fields that were read before the failure.
        static_cast<NetFields_t&>(wa) = {};
    }
    OpenRoutingGraph(wa);
    if (!wa.srt_name.empty()) {
        UNT_TRY(mdb_open_srt_file(wa, wa.srt_name + ".SRT"));
    }
    return OpenElevation(wa);
}

}  // namespace

Status_t MDB_open(MDB_work_area_type& wa, std::string_view name, std::string_view sortName,
                  HostIntf_t& host) {
    // The names may be those that the work area holds now.
    std::string mapName(name.substr(0, cLongestName));
    std::string srtName(sortName.substr(0, cLongestName));
    MDB_init_work_area(wa);
    wa.map_name = std::move(mapName);
    wa.srt_name = std::move(srtName);
    // OpenSubfile follows this pointer, so it is set after the reset and before the first subfile.
    wa.user_hndl = &host;
    if (const Status_t status = OpenSubfiles(wa); status != Status_t::Ok) {
        MDB_init_work_area(wa);
        return status;
    }
    // min_lvl is settled once the level records in TRE have been read.
    wa.cur_lvl = wa.min_lvl;
    return Status_t::Ok;
}

Status_t MDB_close(MDB_work_area_type& wa) {
    // The TRE handle alone decides the result, and it is closed before the reset.
    const Status_t status = mdb_fclose(wa.tre_file);
    MDB_init_work_area(wa);
    return status;
}

}  // namespace unt
