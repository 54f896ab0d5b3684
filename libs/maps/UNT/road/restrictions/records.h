#pragma once

#include "UNT/road/nod_work_area.h"
#include "UNT/road/restrictions/reader.h"

// The two stored forms of a restriction. That on links is read by MDB_rte_get_restr().
namespace unt {

// Reads a restriction of a block or a map, and leaves the reader at the next record.
Status_t MDB_get_high_level_restr(const MDB_nod_wa_type& nod, mdb_fbuf_type& in, bool hasFlagByte,
                                  MDB_rte_restriction_type& restriction);

}  // namespace unt
