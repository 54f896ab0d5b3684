#pragma once

#include <cstdint>

#include "UNT/core/file.h"
#include "UNT/core/status.h"

struct scposn_type;

// What the engine calls but does not have yet. Each answers NotFound or false, as it would for a
// tile without such data. Whoever builds one moves it to its topic.
namespace unt {

struct MDB_aux_info_type;
struct mdb_ual_type_tag;
struct MDB_uline_optional_info_type;
struct MDB_uline_type;
struct MDB_upnt_type;
struct MDB_work_area_type;
struct Stream_t;

// Road networks.

// The line of the road reference that was read last.
Status_t mdb_fetch_link_geo_feature_frmt2(MDB_work_area_type& wa, MDB_uline_type& line,
                                          std::uint16_t mode, MDB_uline_optional_info_type* info);
// The shape of an extended area or line in a tile that codes them with a Huffman table.
Status_t mdb_fetch_aux_huff_geo_frmt2(MDB_work_area_type& wa, const scposn_type& first,
                                      const Stream_t& differences, std::uint16_t mode,
                                      mdb_ual_type_tag& shape);

// Points of interest.

// A record that holds a list of points. Its items are to take an index each; until they are read,
// the whole list takes one, so the points behind it have other references than they will have.
Status_t mdb_init_or_skip_lpl_traversal(MDB_work_area_type& wa, MDB_upnt_type& point,
                                        MDB_aux_info_type* aux, FilePos_t body);

}  // namespace unt
