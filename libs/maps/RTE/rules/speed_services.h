#pragma once

#include "UNT/core/status.h"

// Speeds from other sources than the map, which this product does not have. The search takes a
// Failure of an opener for "no such data", and goes on without.
namespace unt {

// Historical traffic, from files and from a database.
constexpr void MDB_htfv3_init_wa() {}
constexpr Status_t MDB_htfv3_open_wa() {
    return Status_t::Failure;
}
constexpr void MDB_htfv3_close_wa() {}
constexpr Status_t rte_htfv3_apply_htf_speeds_to_adjs() {
    return Status_t::Failure;
}

constexpr void MDB_sqlitehtf_init_wa() {}
constexpr Status_t MDB_sqlitehtf_open_wa() {
    return Status_t::Failure;
}
constexpr Status_t MDB_sqlitehtf_close_wa() {
    return Status_t::Failure;
}
constexpr Status_t rte_SQLITEHTF_apply_htf_speeds_to_adjs() {
    return Status_t::Failure;
}

// Corrections of speed limits, by stable segment id or by link.
constexpr Status_t MDB_init_speed_correction_wa() {
    return Status_t::Failure;
}
constexpr Status_t MDB_close_speed_correction_wa() {
    return Status_t::Failure;
}
constexpr Status_t MDB_count_speed_limit_corrections() {
    return Status_t::Failure;
}
constexpr Status_t MDB_read_ssid_speed_limit_corrections() {
    return Status_t::Failure;
}
constexpr Status_t MDB_read_lnk_speed_limit_corrections() {
    return Status_t::Failure;
}
constexpr Status_t rte_update_speed_correction_cache() {
    return Status_t::Failure;
}
constexpr Status_t rte_apply_speed_corrections() {
    return Status_t::Failure;
}
constexpr Status_t rte_apply_ssid_speed_correction() {
    return Status_t::Ok;
}
constexpr Status_t rte_apply_lnk_speed_correction() {
    return Status_t::Ok;
}

// Any two compare as equal.
constexpr int mdb_compare_ssid_speed_corrections() {
    return 0;
}
constexpr int mdb_compare_lnk_speed_corrections() {
    return 0;
}

}  // namespace unt
