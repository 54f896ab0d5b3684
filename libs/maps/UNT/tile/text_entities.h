#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

#include "UNT/core/file.h"

// Texts that are too long for labels. They lie in the text table of LBL, in the map's code page.
namespace unt {

struct MDB_work_area_type;

// Reads a block of text entities, each in as many pieces as the caller's buffer makes necessary.
struct MDB_txt_unpck_ws_type {
    // Set by the caller. Without a buffer each call passes over a whole entity.
    std::uint32_t ref = 0;
    std::span<char> data;

    std::uint32_t n_entities = 0;
    std::uint32_t done = 0;      // entities that were begun
    std::uint16_t ent_type = 0;  // the entity's whole header
    bool more = false;           // the next call goes on with the same entity

    // Where the reader stands.
    FilePos_t pos = 0;          // of the entity's stored text; behind it when `more` is false
    std::uint32_t ent_len = 0;  // of the stored text
    std::uint32_t unpacked_size = 0;
    std::uint8_t table = 0;
    std::size_t delivered = 0;
    std::string unpacked;
};

// Puts the next piece into the buffer, with a zero behind it. NotFound after the last entity; Full
// when the buffer has no room for even one character.
Status_t MDB_get_1st_txt_entity(MDB_work_area_type& wa, MDB_txt_unpck_ws_type& ws);
Status_t MDB_get_nxt_txt_entity(MDB_work_area_type& wa, MDB_txt_unpck_ws_type& ws);

// An entry of a text list, which holds up to seven texts by key.
struct TextListEntry_t {
    std::uint32_t text_ref = 0;
    std::uint16_t compressed_size = 0;  // 0: the text is stored as it is
    std::uint16_t extra = 0;
};

// Looks the key up in the list at `pos` of LBL. A list that lacks it gives its first entry.
Status_t MDB_get_txtlist_sz(const MDB_work_area_type& wa, FilePos_t pos, std::uint8_t key,
                            TextListEntry_t& entry);
Status_t MDB_get_txtlist_text(MDB_work_area_type& wa, const TextListEntry_t& entry,
                              std::span<char> text);

}  // namespace unt
