#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/core/work_area.h"

// The other names of an extended feature, each with its language. They count from 0, the feature's
// own name. `pos` is its `alias_pos`; with gcNone there is only the own name.
namespace unt {

inline constexpr std::uint8_t gcAliasTypeStoredApart = 0xFF;

struct mdb_lcl_alias_type {
    std::uint8_t lang = 0xFF;
    std::uint8_t name_kind = 0xFF;
    std::uint32_t label = gcNone;
    std::uint8_t alias_type = gcAliasTypeStoredApart;  // or 0; see mdb_get_lcl_ha_types()
};

// How far the names have been delivered.
struct mdb_lcl_alias_info_type {
    std::uint8_t own_lang = 0;
    std::uint32_t own_label = gcNone;
    FilePos_t next_pos = gcNone;
    FilePos_t end_pos = 0;
};

Status_t mdb_get_lcl_alias_info(const MDB_work_area_type& wa, std::uint32_t pos,
                                std::uint32_t ownLabel, mdb_lcl_alias_info_type& info);

// The next names, as many as fit. NotFound when none was left.
Status_t mdb_get_lcl_aliases(const MDB_work_area_type& wa, mdb_lcl_alias_info_type& info,
                             std::span<mdb_lcl_alias_type> aliases, std::size_t& count);

Status_t MDB_get_alias_id(const MDB_work_area_type& wa, std::uint32_t pos, std::uint32_t ownLabel,
                          std::uint32_t& label, std::uint8_t index);

// The first proper name in the user's language, or else the own name.
Status_t mdb_get_alias_lang_idx(const MDB_work_area_type& wa, std::uint32_t pos,
                                std::uint32_t ownLabel, std::uint32_t& label, std::uint8_t& index);

// The name with that label, or else the first that reads like it; 0 when there is neither.
std::uint8_t mdb_get_alias_idx(MDB_work_area_type& wa, std::uint32_t pos, std::uint32_t ownLabel,
                               std::uint32_t wantedLabel);

// The bytes of a point's field at `alias_type_pos`.
struct mdb_lcl_ha_type_info_type {
    FilePos_t pos = gcNone;
    FilePos_t end = 0;
};
Status_t mdb_get_lcl_type_info(const MDB_work_area_type& wa, std::uint32_t pos,
                               mdb_lcl_ha_type_info_type& types);

// Gives an alias whose type is stored apart that of the field, or else the tile's default.
Status_t mdb_get_lcl_ha_types(const MDB_work_area_type& wa, mdb_lcl_alias_type& alias,
                              const mdb_lcl_ha_type_info_type& types);

}  // namespace unt
