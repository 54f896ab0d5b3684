/*
 * Opens junction-view files and finds the one to use for a map. MDB_jcv_open_wa reads the header
 * into the work area, and the other functions rely on the tables it sets there. find_jcv_map_wa
 * looks the map up through find_map_rec, first in the open file and then in those that the
 * caller's hook opens one by one. When a picture size is wanted, ScoreFile rates each file that
 * has the map, and the best one is opened again in a second walk. The work area remembers the size
 * that file was chosen for, so the next search for the same size can begin with it.
 */
#include "RTE/guide/views/file.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <utility>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/lookup/record_search.h"
#include "UNT/core/subfile.h"

namespace unt {

namespace {

// The last field that MDB_jcv_open_wa takes from the header ends at byte 104, within this length.
constexpr std::size_t gcHeaderLength = 108;

// Two bits, so that a wrong language (2) weighs more than a wrong `day_night` (1).
std::uint32_t Mismatches(const MDB_jcv_img_cfg_tag_struct& a, const MDB_jcv_img_cfg_tag_struct& b) {
    return (a.day_night != b.day_night) | (a.language != b.language) << 1;
}

// Scales the candidate until its `fitted` side matches and measures how far the other side is off.
// The distance counts four times, so the two mismatch bits only decide between equal distances.
// Wanted 800 x 480 against 400 x 200, fitted by width: 200 becomes 400, which is 80 off, so the
// score is 320, or 322 in the wrong language. The cap keeps the product and those bits within 32
// bits. With a side unknown, no stretching is possible and only the mismatches count.
std::uint32_t StretchScore(const MDB_jcv_img_cfg_tag_struct& a, const MDB_jcv_img_cfg_tag_struct& b,
                           std::uint32_t MDB_jcv_img_cfg_tag_struct::*fitted,
                           std::uint32_t MDB_jcv_img_cfg_tag_struct::*other) {
    if (a.width == 0 || a.height == 0 || b.width == 0 || b.height == 0) {
        return compare_day_night_lang(a, b, nullptr);
    }
    const std::uint32_t stretched = b.*other * a.*fitted / b.*fitted;
    return Mismatches(a, b) +
           4 * std::min(std::max(stretched, a.*other) - std::min(stretched, a.*other), gcNone / 4);
}

// A map:
//
//     4 bytes: its id
//     3 bytes: its first link
//     a code: the bits of a link's id, less the first one's and less 9
//     2 bytes: the bits of a link record
//     where its links begin, in bits, and its paths; each in as many bytes as the area needs
Status_t ReadMapRecord(const MDB_jcv_wa_type& wa, std::uint32_t index, MDB_jcv_map_wa_type& map) {
    constexpr std::uint32_t cLeastDeltaBits = 9;
    mdb_fbuf_type in{wa.file, wa.maps.RecordPos(index)};
    std::uint32_t code = 0, links = 0, paths = 0;
    UNT_TRY(mdb_fbuf_fetch(in, map.map_id));
    UNT_TRY(mdb_fbuf_fetch(in, map.first_link, 3));
    UNT_TRY(mdb_fbuf_fetch(in, code, wa.link_code_size));
    UNT_TRY(mdb_fbuf_fetch(in, map.link_record_bits, 2));
    // The offset is in bits and so can need more bytes than one into the paths: an area of 0x3000
    // bytes has 0x18000 bits, which takes three bytes, where a byte offset takes two. The limit is
    // there because `links` has 32 bits.
    UNT_TRY(mdb_fbuf_fetch(
        in, links, BytesFor(std::min<std::uint64_t>(std::uint64_t{wa.links.sz} * 8, gcNone))));
    UNT_TRY(mdb_fbuf_fetch(in, paths, BytesFor(wa.paths.sz)));
    // Gives 9 to 24 bits; a code whose low four bits are 3 means 12.
    map.delta_bits = Bits(code, 0, 4) + cLeastDeltaBits;
    map.links_bit_pos = std::uint64_t{wa.links.ofs} * 8 + links;
    map.path_base = FilePos_t{wa.paths.ofs} + paths;
    return Status_t::Ok;
}

// A map's links and paths end where those of the next begin.
Status_t find_map_rec(const MDB_jcv_wa_type& wa, std::uint32_t mapId, MDB_jcv_map_wa_type& map) {
    RecordRange_t found;
    UNT_TRY(FindRecordsByKey(wa.file, wa.maps, sizeof mapId, mapId, found));
    UNT_TRY(ReadMapRecord(wa, found.first, map));
    // For the last map there is no next record, and the ends of the two areas stand in for it.
    MDB_jcv_map_wa_type next{.links_bit_pos = (std::uint64_t{wa.links.ofs} + wa.links.sz) * 8,
                             .path_base = FilePos_t{wa.paths.ofs} + wa.paths.sz};
    UNT_TRY(found.first + 1 < wa.maps.cnt ? ReadMapRecord(wa, found.first + 1, next)
                                          : Status_t::Ok);
    // The differences below are unsigned and would wrap round if the next map began before this
    // one. A record of no bits would leave the links without a count.
    if (map.link_record_bits == 0 || next.links_bit_pos < map.links_bit_pos ||
        next.links_bit_pos > wa.file.Size() * 8 || next.path_base < map.path_base) {
        return Status_t::Failure;
    }
    map.link_count = RecordCount(next.links_bit_pos - map.links_bit_pos, map.link_record_bits);
    // A path offset is as wide as the map's own share of the paths requires: 300 bytes need 9
    // bits. The `| 1` keeps at least one bit when the share is empty.
    map.path_offset_bits = std::bit_width((next.path_base - map.path_base) | 1);
    return Status_t::Ok;
}

// A file without sizes is worse than any other.
Status_t ScoreFile(const MDB_jcv_wa_type& wa, const MDB_jcv_img_cfg_tag_struct& wanted,
                   std::uint64_t& score) {
    // One more than a 32-bit score can be, hence the 64 bits.
    score = std::uint64_t{gcNone} + 1;
    for (std::uint32_t i = 0; i < wa.dimensions.cnt; ++i) {
        MDB_jcv_img_cfg_tag_struct candidate;
        // Fills in only the width and height. The candidate's language and `day_night` stay 0, so
        // with the comparisons of this file only the size tells the records apart.
        UNT_TRY(ReadImageSize(wa, i, candidate));
        score = std::min<std::uint64_t>(
            score, wanted.compare ? wanted.compare(wanted, candidate)
                                  : compare_day_night_lang(wanted, candidate, nullptr));
    }

    return Status_t::Ok;
}

}  // namespace

std::uint32_t compare_day_night_lang(const MDB_jcv_img_cfg_tag_struct& wanted,
                                     const MDB_jcv_img_cfg_tag_struct& candidate, void*) {
    // The shift leaves the two low bits free for the mismatches. The high bits are the same for
    // each candidate, which puts it behind those whose size could be compared and was closer.
    return Mismatches(wanted, candidate) | gcNone << 2;
}

std::uint32_t MDB_jcv_img_cfg_compare_xaxis_stretch(const MDB_jcv_img_cfg_tag_struct& wanted,
                                                    const MDB_jcv_img_cfg_tag_struct& candidate,
                                                    void*) {
    return StretchScore(wanted, candidate, &MDB_jcv_img_cfg_tag_struct::width,
                        &MDB_jcv_img_cfg_tag_struct::height);
}

std::uint32_t MDB_jcv_img_cfg_compare_yaxis_stretch(const MDB_jcv_img_cfg_tag_struct& wanted,
                                                    const MDB_jcv_img_cfg_tag_struct& candidate,
                                                    void*) {
    return StretchScore(wanted, candidate, &MDB_jcv_img_cfg_tag_struct::height,
                        &MDB_jcv_img_cfg_tag_struct::width);
}

// The fields are filled before the check, so after a failure the work area holds values that must
// not be used.
Status_t MDB_jcv_open_wa(MDB_jcv_wa_type& wa) {
    Header_t header;
    UNT_TRY(header.Read(wa.file, 0, gcHeaderLength));
    header.Fill(21, wa.part_number);
    wa.maps = TableOf(header.U32(33), header.U16(37), header.U32(39));
    wa.link_code_size = Bits(header.U8(43), 0, 2) + 1;
    wa.res_tbl_ofs = header.U32(47);
    wa.res_shift = Bits(header.U8(51), 0, 2);
    wa.res_count = header.U32(55);
    wa.res_mask = header.U8(59);
    wa.links = {header.U32(60), header.U32(64)};
    wa.paths = {header.U32(68), header.U32(72)};
    wa.jcv_flags = header.U32(76);
    wa.hdr_byte80 = header.U8(80);
    wa.hdr_byte81 = header.U8(81);
    wa.levels = {header.U32(82), header.U32(86)};
    wa.lvl_layout = header.U32(90);
    wa.dimensions = TableOf(header.U32(94), header.U16(98), header.U32(100));
    // A newly opened file has not been chosen for any size yet. find_jcv_map_wa sets these after
    // its last opening.
    wa.chosen_width = wa.chosen_height = 0;
    // The end of the resources is worked out in 64 bits; below the limit, the position of a
    // resource cannot overflow either.
    const bool isSound =
        header.HasSignature("JCV") && header.Version() == 1 && wa.maps.rec_sz != 0 &&
        (std::uint64_t{wa.res_count} << wa.res_shift) + wa.res_tbl_ofs < gcFilePosLimit;
    return isSound ? Status_t::Ok : Status_t::Failure;
}

Status_t MDB_jcv_close_wa(MDB_jcv_wa_type& wa) {
    wa.file = {};
    return Status_t::Ok;
}

Status_t ReadImageSize(const MDB_jcv_wa_type& wa, std::uint32_t index,
                       MDB_jcv_img_cfg_tag_struct& image) {
    // Records may be shorter or longer than the two sizes. What a short one lacks stays 0, which
    // means any size; the rest of a long one is not read.
    std::array<std::uint8_t, 8> record{};
    UNT_TRY(index >= wa.dimensions.cnt ? Status_t::Failure
                                       : mdb_fread(wa.file, wa.dimensions.RecordPos(index),
                                                   std::span(record).first(std::min<std::size_t>(
                                                       wa.dimensions.rec_sz, record.size()))));
    image.width = U32At(record, 0);
    image.height = U32At(record, 4);
    return Status_t::Ok;
}

Status_t find_jcv_map_wa(std::uint32_t mapId, MDB_jcv_wa_type& wa, MDB_jcv_map_wa_type& map,
                         const JunctionViewFiles_t& files,
                         const MDB_jcv_img_cfg_tag_struct* wanted) {
    const bool hasSize = wanted != nullptr && wanted->width != 0 && wanted->height != 0;
    std::optional<decltype(wa.part_number)> lacking;
    // The open file will do when no size is asked for, or when it was the best for this very size.
    // For another size the files must be compared again.
    if (wa.file &&
        (!hasSize || (wanted->width == wa.chosen_width && wanted->height == wa.chosen_height))) {
        if (const Status_t status = find_map_rec(wa, mapId, map); status != Status_t::NotFound) {
            return status;
        }
        // Saves looking in this file a second time when the walk below comes to it.
        lacking = wa.part_number;
    }

    std::optional<std::pair<std::uint64_t, unsigned>> best;  // its score and its number
    Status_t status = files ? files(true, wa) : Status_t::NotFound;
    for (unsigned number = 0; status == Status_t::Ok; status = files(false, wa), ++number) {
        const Status_t found =
            wa.part_number == lacking ? Status_t::NotFound : find_map_rec(wa, mapId, map);
        if (found == Status_t::NotFound) {
            // `files(false, wa)` still runs after this and opens the next file.
            continue;
        }
        if (found != Status_t::Ok || !hasSize) {
            return found;
        }
        std::uint64_t score = 0;
        UNT_TRY(ScoreFile(wa, *wanted, score));
        // Strictly less, so of equally good files the first one stays.
        if (!best || score < best->first) {
            best = {score, number};
        }
    }

    // NotFound is how the walk ends normally; any other status is an error of the hook, even if a
    // good file was seen before.
    if (status != Status_t::NotFound || !best) {
        return status;
    }
    // The hook can only start over or go on, so the way to file 2 is one call with true and two
    // with false. It must give the files in the same order as in the first walk.
    for (unsigned number = 0; number <= best->second; ++number) {
        UNT_TRY(files(number == 0, wa));
    }
    wa.chosen_width = wanted->width;
    wa.chosen_height = wanted->height;
    // `map` may still describe a file that was looked at later, so it is read again from the
    // chosen one.
    return find_map_rec(wa, mapId, map);
}

}  // namespace unt
