/*
 * Turns a record of the index into its name. The overloads of MDB_mdr_get_lbl() pick the source: a
 * label offset in the index goes to get_mdr_lbl(), which reads, unpacks and adapts the text, while
 * for most records without one WithMap() opens the record's map and the tile gives the name.
 * Countries and states have no such second source. Streets may also be cut into body and prefix,
 * which is done on raw text. Conversion to the system's format comes last, unless gcRaw is set.
 */
#include "UNT/index/file/names.h"

#include <algorithm>

#include "UNT/core/text/collation.h"
#include "UNT/index/places/postal_finder.h"
#include "UNT/tile/labels.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;

// The values of `index.labels.flags`. ReadLabel() refuses greater ones, so a further coding also
// needs its test changed.
enum Coding_t : std::uint32_t { Plain, Huffman };

// A view of the same memory, for calls that work on bytes; nothing is copied.
std::span<std::uint8_t> AsBytes(std::span<char> text) {
    return {reinterpret_cast<std::uint8_t*>(text.data()), text.size()};
}

Status_t DecodeLabel(const Index_t& index, FilePos_t pos, std::size_t left, std::span<char> text,
                     std::size_t& size) {
    // A code may be four times as long as its byte.
    std::array<std::uint8_t, 4 * (gcLongestIndexName + 1)> scratch;
    // At most 4 * 151 = 604 bytes are read, and fewer near the end of the labels, so the read
    // never leaves their section.
    const auto coded = std::span(scratch).first(std::min(left, scratch.size()));
    // Without a code table nothing is read, and the dereference below is not reached.
    UNT_TRY(index.huff_tbl ? mdb_fread(index.mdr_file, pos, coded) : Status_t::Failure);
    Unpacked_t unpacked;
    UNT_TRY(
        mdb_unpack_huffman(AsBytes(text), UnpackUntil_t::Zero, *index.huff_tbl, coded, unpacked));
    size = unpacked.size;
    return Status_t::Ok;
}

// The stored text, cut between two characters. The buffer is not empty.
Status_t ReadLabel(const Index_t& index, std::uint32_t offset, std::span<char> text) {
    // An offset at or past the end must fail here, as `sz - offset` below would wrap around to a
    // huge length.
    if (offset >= index.labels.sz || index.labels.flags > Huffman) {
        return Status_t::Failure;
    }
    const FilePos_t pos = FilePos_t{index.labels.ofs} + offset;
    const std::size_t left = index.labels.sz - offset;
    // A plain label's length isn't known beforehand, so as much is read as the buffer and the
    // section allow. With 10 bytes left and a buffer of 151, that is 10.
    std::size_t size = std::min(left, text.size());
    UNT_TRY(index.labels.flags == Huffman
                ? DecodeLabel(index, pos, left, text, size)
                : mdb_fread(index.mdr_file, pos, AsBytes(text.first(size))));
    const std::string_view stored = TextIn(text.first(size));
    // One byte is kept for the closing zero. If a buffer of 4 gets "ab" and a two-byte character,
    // the limit of 3 would split that character, so the zero goes to text[2].
    text[WholeCharacters(stored, text.size() - 1, index.code_page).size()] = '\0';
    return Status_t::Ok;
}

// In tiles these stand for words of a dictionary, which the index does not have.
bool IsShownAsBlank(char byte) {
    // Bytes from 0x80 up are left alone whether `char` is signed or not: they are either negative
    // or above 0x1A. 0x1B to 0x1F stay too.
    return byte == 0x7F || (byte >= 0x08 && byte <= 0x1A);
}

bool IsRaw(std::uint32_t options) {
    return (options & lbl_option::gcRaw) != 0;
}

void Convert(const Index_t& index, std::span<char> text, std::uint32_t options) {
    if (!IsRaw(options)) {
        mdb_cnvt_str_to_sys_frmt(text, index.code_page);
    }
}

// What stands before the body, with `more` bytes of the body itself.
Status_t KeepPrefix(std::span<char> buffer, std::size_t more) {
    std::string text(TextIn(buffer));
    // The first mark ends the prefix. gcShortStart vanishes, while gcShortStartBlank becomes a
    // space that belongs to the prefix. With "N", a mark, "Main" and `more` = 2, the results are
    // "NMa" and "N Ma". Without a mark only the first `more` bytes remain.
    std::size_t cut = text.find_first_of({lbl_mark::gcShortStart, lbl_mark::gcShortStartBlank});
    if (cut == text.npos) {
        cut = 0;
    } else if (text[cut] == lbl_mark::gcShortStart) {
        text.erase(cut, 1);
    } else {
        text[cut++] = ' ';
    }
    // Leaves room for the closing zero. The test uses the requested length, so it can fail
    // although the text itself is shorter; a `more` beyond the end of the text is otherwise cut by
    // substr().
    if (cut + more >= buffer.size()) {
        return Status_t::Failure;
    }
    PutText(buffer, std::string_view(text).substr(0, cut + more));
    return Status_t::Ok;
}

Status_t GetStreetName(Index_t& index, const MDB_mdr_ustreet_type& street, std::size_t trimmed,
                       std::span<char> text, std::uint32_t options) {
    const MdrLabel_t label{street.mdr_lbl, {street.map_rnum, street.lbl_ref}};
    // Bytes are dropped only from the abbreviated form, and only if there are any to drop. If the
    // options ask for body and prefix at once, the body wins.
    const bool isTrimmedBody = (options & lbl_option::gcAbbreviated) != 0 && trimmed != 0;
    if (!isTrimmedBody && (options & lbl_option::gcMarkAfterIcon) == 0) {
        return MDB_mdr_get_lbl(index, label, text, options);
    }
    if (street.pfx_len > text.size()) {
        return Status_t::Failure;
    }
    // Read raw whatever the caller asked for, because `trimmed` counts bytes of the index's code
    // page and the marks are single bytes. Convert() below then follows the caller's own options.
    UNT_TRY(MDB_mdr_get_lbl(index, label, text, options | lbl_option::gcRaw));
    if (isTrimmedBody) {
        const std::string_view body = TextIn(text);
        // With `trimmed` = 3, "de Lyon" becomes "Lyon". The min() makes a shorter body empty,
        // where substr() would throw for a start past the end.
        PutText(text, body.substr(std::min(trimmed, body.size())));
    } else {
        UNT_TRY(KeepPrefix(text, trimmed));
    }
    Convert(index, text, options);
    return Status_t::Ok;
}

// Without a label of its own it has the name that its first map gives it.
template <typename Alpha>
Status_t GetSpellingName(Index_t& index, const Spelling_t& spelling,
                         Status_t (*getAlpha)(const Index_t&, Alpha&, std::uint32_t),
                         std::span<char> text, std::uint32_t options) {
    Alpha alpha;
    // The alpha record is read only if the spelling lacks a label. Otherwise `mdr_lbl` decides and
    // the map part of the label is not looked at.
    UNT_TRY(spelling.mdr_lbl == gcNone ? getAlpha(index, alpha, spelling.alpha_rnum)
                                       : Status_t::Ok);
    return MDB_mdr_get_lbl(index, MdrLabel_t{spelling.mdr_lbl, {alpha.map_rnum, alpha.lbl_ref}},
                           text, options);
}

}  // namespace

Status_t get_mdr_lbl(const Index_t& index, std::uint32_t offset, std::span<char> text,
                     std::uint32_t options) {
    // Having no label is NotFound, which callers can tell from the Failure of an offset outside
    // the section.
    if (offset == gcNone) {
        return Status_t::NotFound;
    }
    // An empty buffer is refused first, since ReadLabel() always writes a closing zero.
    UNT_TRY(text.empty() ? Status_t::Failure : ReadLabel(index, offset, text));
    // Stops before the closing zero, so the replacements below touch the label's own bytes only.
    // They come before the options and the conversion, while the text is still in the index's code
    // page.
    const std::span<char> letters = text.first(TextIn(text).size());
    std::ranges::replace_if(letters, IsShownAsBlank, ' ');
    if ((options & lbl_option::gcBaseCharacters) != 0) {
        for (char& letter : letters) {
            letter = MDB_chr_get_base_char(index.srt_wa, letter);
        }
    }
    UNT_TRY(mdb_lbl_apply_options(index.usr_hndl, index.code_page, text, options));
    Convert(index, text, options);
    return Status_t::Ok;
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_qmap_lbl_info_type& label,
                         std::span<char> text, std::uint32_t options) {
    return WithMap(index, label.map_rnum, [&](MDB_work_area_type& tile) {
        // Bit 31 tells the two kinds of reference apart: with it the whole value goes to
        // mdb_get_lbl_offset(), without it TileLabel() first takes the label from the reference.
        return Bit(label.lbl_ref, 31)
                   ? mdb_get_lbl_offset(tile, label.lbl_ref, text, options)
                   : MDB_get_lbl_id_ex(tile, TileLabel(label.lbl_ref), text, options);
    });
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MdrLabel_t& label, std::span<char> text,
                         std::uint32_t options) {
    if (label.mdr_lbl != gcNone) {
        return get_mdr_lbl(index, label.mdr_lbl, text, options);
    }
    // No map is opened for label 0. The empty text is written in both the system's and the plain
    // form, without regard to gcRaw.
    if (label.in_map.lbl_ref == 0) {
        PutSystemText(text, L"");
        PutText(text, "");
        return Status_t::Ok;
    }
    return MDB_mdr_get_lbl(index, label.in_map, text, options);
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_ufeat_type& feature, std::span<char> text,
                         std::uint32_t options) {
    if (feature.mdr_lbl != gcNone) {
        return get_mdr_lbl(index, feature.mdr_lbl, text, options);
    }
    // Unlike labels in general, both kinds of a feature's reference end in mdb_get_lbl_offset();
    // only the value handed over differs.
    const std::uint32_t label =
        Bit(feature.lbl_ref, 31) ? feature.lbl_ref : TileLabel(feature.lbl_ref);
    return WithMap(index, feature.map_rnum, [&](MDB_work_area_type& tile) {
        return mdb_get_lbl_offset(tile, label, text, options);
    });
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_ucity_type& city, std::span<char> text,
                         std::uint32_t options) {
    return MDB_mdr_get_lbl(index, MdrLabel_t{city.mdr_lbl, {city.map_rnum, city.lbl_ref}}, text,
                           options);
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_ustreet_type& street, std::span<char> text,
                         std::uint32_t options) {
    // The 0 leaves `pfx_len` out of account, so the body keeps those bytes and the prefix doesn't
    // get them. For "de Lyon" with `pfx_len` 3 the body stays whole here, but is "Lyon" for a
    // TrimmedStreet_t.
    return GetStreetName(index, street, 0, text, options);
}

Status_t MDB_mdr_get_lbl(Index_t& index, const TrimmedStreet_t& trimmed, std::span<char> text,
                         std::uint32_t options) {
    return GetStreetName(index, trimmed.street, trimmed.street.pfx_len, text, options);
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_upcode_type& code, std::span<char> text,
                         std::uint32_t options) {
    if (code.mdr_lbl != gcNone) {
        return get_mdr_lbl(index, code.mdr_lbl, text, options);
    }
    // The postal code's index is turned into a label id and then into text within one WithMap()
    // call, as the id has meaning only in that tile.
    return WithMap(index, code.map_rnum, [&](MDB_work_area_type& tile) {
        std::uint32_t label = 0;
        UNT_TRY(mdb_pcode2lbl_id(tile, code.pcode_ndx, label));
        return MDB_get_lbl_id_ex(tile, label, text, options);
    });
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_upcode_fndr_type& finder,
                         std::span<char> text, std::uint32_t options) {
    if (finder.mdr_lbl != gcNone) {
        return get_mdr_lbl(index, finder.mdr_lbl, text, options);
    }
    return WithMap(index, finder.map_rnum, [&](MDB_work_area_type& tile) {
        // The call demands an entry to fill; only the text is used.
        FinderEntry_t entry;
        return MDB_get_pcode_fndr_info(tile, finder.fndr_id, finder.sub_val, entry, text, options);
    });
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_ucountry_type& country, std::span<char> text,
                         std::uint32_t options) {
    // An index without labels gives Failure even for gcNone, which otherwise would be NotFound.
    return index.labels.sz != 0 ? get_mdr_lbl(index, country.mdr_lbl, text, options)
                                : Status_t::Failure;
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_ustate_type& state, std::span<char> text,
                         std::uint32_t options) {
    return index.labels.sz != 0 ? get_mdr_lbl(index, state.mdr_lbl, text, options)
                                : Status_t::Failure;
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_ucntry_alpha_spl_type& country,
                         std::span<char> text, std::uint32_t options) {
    // The getter passed here also settles the template's `Alpha`, so it must belong to the same
    // kind of region as the spelling.
    return GetSpellingName(index, country, MDB_mdr_get_cntry_alpha, text, options);
}

Status_t MDB_mdr_get_lbl(Index_t& index, const MDB_mdr_ustate_alpha_spl_type& state,
                         std::span<char> text, std::uint32_t options) {
    return GetSpellingName(index, state, MDB_mdr_get_state_alpha, text, options);
}

Status_t MDB_mdr_get_delims(const Index_t& index, std::span<char> delimiters) {
    if (index.delims_ofs == 0) {
        return Status_t::NotFound;
    }
    FilePos_t pos = index.delims_ofs;
    // The length isn't stored, so bytes are read singly up to the zero, which is written too. A
    // buffer of 4 takes three characters and their zero; with four characters it is filled, has no
    // closing zero, and the result is Full.
    for (std::uint8_t& byte : AsBytes(delimiters)) {
        UNT_TRY(mdb_fread_number(index.mdr_file, pos++, byte));
        if (byte == 0) {
            return Status_t::Ok;
        }
    }
    return Status_t::Full;
}

}  // namespace unt
