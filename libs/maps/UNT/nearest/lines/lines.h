#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "UNT/core/work_area.h"
#include "UNT/nearest/lines/options.h"
#include "UNT/road/links/nearest_line.h"
#include "UNT/tile/features/records.h"

// The best lines of the current level that have a segment in the search box and pass the line
// filter, best first; slots that are left over have no `feature_ref` and no `dist`. `line` ends up
// as the best one. `mode` is a shape_mode that asks for all points. NotFound when there is none.
//
// The box should lie around the position. Without options the best line is the nearest.
namespace unt {

struct MDB_nrst_adrs_type;

Status_t mdb_get_nrst_lines_ex3(MDB_work_area_type& wa, const scposn_type& position,
                                MDB_uline_type& line, std::uint16_t mode,
                                std::span<MDB_nrst_linfo_type> results,
                                const mdb_get_nrst_lines_options_type& options);

// `address` gets the house numbers at the nearest point of the best line, if it has any.
Status_t MDB_get_nrst_lines(MDB_work_area_type& wa, const scposn_type& position,
                            MDB_uline_type& line, std::uint16_t mode,
                            std::span<MDB_nrst_linfo_type> results,
                            MDB_nrst_adrs_type* address = nullptr);
Status_t MDB_get_nrst_lines_filtered(MDB_work_area_type& wa, const scposn_type& position,
                                     MDB_uline_type& line, std::uint16_t mode,
                                     std::span<MDB_nrst_linfo_type> results,
                                     MDB_nrst_adrs_type* address, LineFilter_t filter, void* data);

// Takes some of the options of mdb_get_nrst_lines_ex3() as arguments.
Status_t mdb_get_nrst_lines(MDB_work_area_type& wa, const scposn_type& position,
                            MDB_uline_type& line, std::uint16_t mode,
                            std::span<MDB_nrst_linfo_type> results,
                            const mdb_dsrd_id_info_type* wanted);
Status_t mdb_get_nrst_lines_ex(MDB_work_area_type& wa, const scposn_type& position,
                               MDB_uline_type& line, std::uint16_t mode,
                               std::span<MDB_nrst_linfo_type> results,
                               const mdb_dsrd_id_info_type* wanted,
                               const _MDB_rte_link_activity_type* activity,
                               std::wstring_view streetName);
Status_t mdb_get_nrst_lines_ex2(MDB_work_area_type& wa, const scposn_type& position,
                                MDB_uline_type& line, std::uint16_t mode,
                                std::span<MDB_nrst_linfo_type> results,
                                const mdb_dsrd_id_info_type* wanted,
                                const _MDB_rte_link_activity_type* activity,
                                std::wstring_view streetName, std::uint8_t destType);

// The nearest of the lines that a stretch of the network is made of. They have no reference by
// which to read one again, so `line` is only room to work in.
Status_t MDB_get_nrst_net_line(MDB_work_area_type& wa, const scposn_type& position,
                               MDB_uline_type& line, std::uint16_t mode,
                               MDB_nrst_linfo_type& result, const MDB_lnk_dscrptr_type& links);

}  // namespace unt
