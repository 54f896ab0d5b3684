/*
 * Decides whether a point goes by a name that contains a searched pattern. compare_substrings
 * steps through the point's own name and its aliases, brings each into comparable form and tests
 * it, keeping the first hit until one in the user's language turns up. The tests go from strict to
 * lenient: plain bytes, or the sort table where bytes won't do, and then, if asked for, the
 * pattern's characters in their order. A point without a hit isn't an error: the status is Ok and
 * the match stays empty.
 */
#include "UNT/nearest/point_names.h"

#include <algorithm>
#include <string>

#include "UNT/core/capabilities.h"
#include "UNT/core/host.h"
#include "UNT/core/text/characters.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"
#include "UNT/side/types/brands.h"
#include "UNT/tile/names/feature_names.h"

namespace unt {
namespace {

// Capitals, digits and signs, which sort as their bytes do.
bool IsPlainSixBit(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return c >= ' ' && c <= '`'; });
}

void mdb_make_substring_uppercase(const MDB_work_area_type& wa, std::span<char> text) {
    // Only without a sort table must the text itself be in capitals like the pattern; with one,
    // the comparison is left to the table.
    if (!wa.srt_wa.IsOpen()) {
        UNI_str_toupper_cp(text, wa.code_page);
    }
}

// An unnamed point goes by the name of its type.
Status_t ReadName(MDB_work_area_type& wa, MDB_upnt_type& point, std::uint32_t label,
                  const MDB_nrst_pnt_input_type& input, std::span<char> text) {
    UNT_TRY(MDB_get_lbl_id_ex(wa, label, text, lbl_option::gcRaw));
    if (TextIn(text).empty()) {
        point.label_ref = label;
        UNT_TRY(MDB_get_lbl_id_ex(wa, point, text, lbl_option::gcRaw | lbl_option::gcGenericName));
    }
    mdb_make_substring_uppercase(wa, text);
    if (input.alnum_only) {
        mdb_substr_make_alphanum(wa.srt_wa, text, wa.code_page);
    }
    return Status_t::Ok;
}

bool HasPattern(const MDB_work_area_type& wa, std::string_view text,
                const MDB_nrst_pnt_input_type& input) {
    const std::string_view pattern = input.pattern;
    const bool isFound = IsPlainSixBit(pattern) && IsPlainSixBit(text)
                             ? text.find(pattern) != text.npos
                             : mdb_chr_strstr(wa.srt_wa, text, pattern) ||
                                   (input.mode && *input.mode != 0 && MDB_match_chinese());
    return isFound ||
           (input.partial && pattern.size() >= 2 && mdb_chr_partial_match(wa, text, pattern));
}

// One that the sort table can't read counts as a byte.
std::size_t BytesOfCharacters(const MDB_work_area_type& wa, std::string_view text,
                              std::size_t count) {
    // The clamp needs an upper bound of at least 1, so the text must not be empty. Counting at
    // least one byte also keeps the partial match moving forward.
    return std::clamp<std::size_t>(mdb_chr_strbytes(wa.srt_wa, text, count), 1, text.size());
}

}  // namespace

Status_t compare_substrings(MDB_work_area_type& wa, MDB_upnt_type point,
                            const MDB_nrst_pnt_input_type& input,
                            std::optional<NameMatch_t>& match) {
    match.reset();
    std::uint8_t language = 0;
    mdb_lcl_alias_info_type names;
    UNT_TRY(wa.user_hndl ? MDB_get_language(*wa.user_hndl, language) : Status_t::Ok);
    UNT_TRY(MDB_get_lbl_id_ex(wa, point, {}, lbl_option::gcRaw));
    const std::uint32_t ownLabel = point.label_ref != gcNone ? point.label_ref : 0;
    UNT_TRY(mdb_get_lcl_alias_info(wa, point.local_fields.alias_pos, ownLabel, names));

    std::string text(input.text_buf_sz, '\0');
    // With 2 as the user's language, hits in languages 0, 1 and 2 go like this: the first is kept,
    // the second isn't even compared, and the third replaces the first and ends the loop.
    for (NameMatch_t next; !match || match->name.lang != language; ++next.index) {
        std::size_t count = 0;
        const Status_t status = mdb_get_lcl_aliases(wa, names, {&next.name, 1}, count);
        if (status != Status_t::Ok) {
            return status == Status_t::NotFound ? Status_t::Ok : status;
        }
        UNT_TRY(ReadName(wa, point, next.name.label, input, text));
        if ((!match || next.name.lang == language) && HasPattern(wa, TextIn(text), input)) {
            match = next;
        }
    }
    return Status_t::Ok;
}

// Each character is sought behind the one before. For MST in MAIN STREET, M leaves AIN STREET, S
// leaves TREET, and T is found; TSM fails, as no S follows the T.
bool mdb_chr_partial_match(const MDB_work_area_type& wa, std::string_view text,
                           std::string_view pattern) {
    while (!pattern.empty()) {
        const std::string_view character = pattern.substr(0, BytesOfCharacters(wa, pattern, 1));
        const auto found = mdb_chr_strstr(wa.srt_wa, text, character);
        if (!found || found->offset >= text.size()) {
            return false;
        }
        text.remove_prefix(found->offset);
        text.remove_prefix(BytesOfCharacters(wa, text, found->characters));
        pattern.remove_prefix(character.size());
    }
    return true;
}

}  // namespace unt
