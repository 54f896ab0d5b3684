#pragma once

// What the engine could do in other products, and what it does in this one.
namespace unt {

constexpr bool MDB_premium_pnt_addr_supported() {
    return true;
}

constexpr bool MDB_premium_3d_mdl_supported() {
    return false;
}

constexpr bool MDB_premium_destination_map_supported() {
    return false;
}

// Whether two texts match by the readings of their Chinese characters.
constexpr bool MDB_match_chinese() {
    return false;
}

// Phonetic transcriptions in place of labels.
constexpr bool MDB_phonetics_royalty_supported() {
    return false;
}

// A database of corrections could mark points of interest as closed. There is none.
constexpr bool MDB_sql_poi_is_enabled() {
    return false;
}
constexpr bool MDB_sql_is_poi_closed() {
    return false;
}

}  // namespace unt
