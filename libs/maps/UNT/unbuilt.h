#pragma once

#include <cstdint>

#include "UNT/core/file.h"
#include "UNT/core/status.h"

// What the engine calls but does not have yet. Each answers NotFound or false, as it would for a
// tile without such data. Whoever builds one moves it to its topic.
namespace unt {

struct MDB_aux_info_type;
struct MDB_upnt_type;
struct MDB_work_area_type;

// Points of interest.

// A record that holds a list of points. Its items are to take an index each; until they are read,
// the whole list takes one, so the points behind it have other references than they will have.
Status_t mdb_init_or_skip_lpl_traversal(MDB_work_area_type& wa, MDB_upnt_type& point,
                                        MDB_aux_info_type* aux, FilePos_t body);

}  // namespace unt
