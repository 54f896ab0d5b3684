#pragma once

#include <array>
#include <string>

#include "UNT/core/text/encoding.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/labels.h"

// What the searches inside a tile share.
namespace unt {

// A label as searches keep it: in the tile's code page.
inline Status_t ReadTileName(MDB_work_area_type& wa, std::uint32_t label, std::string& name,
                             std::uint32_t options = 0) {
    std::array<char, gcLabelBufferSize - 1> text;
    UNT_TRY(MDB_get_lbl_id_ex(wa, label, text, options | lbl_option::gcRaw));
    name = TextIn(text);
    return Status_t::Ok;
}

// Cancelled when the tile's callback says so.
inline Status_t ReportTileProgress(const MDB_work_area_type& wa) {
    return !wa.prg_cb || wa.prg_cb(0, 0, wa.prg_data) ? Status_t::Ok : Status_t::Cancelled;
}

}  // namespace unt
