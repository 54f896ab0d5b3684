#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "RTE/transit/tables/tables.h"

// The lines of public transport, the companies that run them, and the systems that these belong to.
// Their references are gcNone where there is none.
namespace unt {

struct TransitLabel_t {
    std::uint32_t label = gcNone;
    std::uint8_t lbl_tag = 0;
};
// The labels that are there come first.
using TransitLabels_t = std::array<TransitLabel_t, 4>;

struct MDB_multi_line_info_type {
    std::uint32_t line = gcNone;
    std::uint8_t line_type = 0;
    std::uint8_t line_flags = 0;
    std::array<std::uint8_t, 3> line_triplet{};
    TransitLabels_t labels{};
    TransitLabel_t extra_label{};
    std::uint32_t company = gcNone;
    std::uint32_t system = gcNone;
};

// Full for a line with more than four labels.
Status_t MDB_get_multi_line_info(std::uint32_t line, const _MDB_multi_nod_wa_type& wa,
                                 MDB_multi_line_info_type& info);

struct MDB_multi_company_info_type {
    std::uint8_t company_flags = 0;
    TransitLabels_t labels, more_labels;
};

struct MDB_multi_system_info_type {
    std::uint8_t system_flags = 0;
    TransitLabels_t labels;
    std::uint32_t company = gcNone;
};

// NotFound for gcNone, and in a file without such a table. Of more than four labels the first four
// are kept.
Status_t MDB_get_multi_company_info(std::uint32_t company, const _MDB_multi_nod_wa_type& wa,
                                    MDB_multi_company_info_type& info);
Status_t MDB_get_multi_system_info(std::uint32_t system, const _MDB_multi_nod_wa_type& wa,
                                   MDB_multi_system_info_type& info);

// Fills the rest of `text` with zeros. A label that just fits has none behind it, and one that does
// not fit is Full.
Status_t MDB_get_multi_lbl(std::uint32_t label, const _MDB_multi_nod_wa_type& wa,
                           std::span<char> text);

}  // namespace unt
