/*
 * Picks the image of a path that fits best and reads its data. mdb_jcv_get_first_img_lvl_info goes
 * through the path's image records, scores each with the wanted comparison and notes where the
 * winner's data and levels lie. mdb_jcv_get_img_lvl then reads both from those positions, so it
 * must get the same open file. Images and the external resources they refer to share one table,
 * which FindResource looks up, and one mask, which ReadMasked takes off.
 */
#include "RTE/guide/views/images.h"

#include <bit>
#include <optional>
#include <utility>

#include "UNT/core/bits/byte_reader.h"

namespace unt {

namespace {

constexpr unsigned gcImageFlagBits = 8;

// The fields of `lvl_layout`.
struct LevelLayout_t {
    // Must stay the first member: the others are initialised from it, in the order of declaration.
    // The two sizes are in bytes, the rest in bits. Low bits of 0x43 give a record size of 3 and
    // an entry size of 2.
    std::uint32_t word;
    unsigned record_size = Bits(word, 0, 5), entry_size = Bits(word, 5, 5);
    unsigned skipped_bits = Bits(word, 10, 5), count_bits = Bits(word, 15, 4);
    unsigned first_bits = Bits(word, 19, 4), second_bits = Bits(word, 23, 4);
    unsigned version = Bits(word, 27, 5);
};

struct Candidate_t {
    MDB_jcv_img_cfg_tag_struct config;
    std::uint32_t resource = 0, level = 0;
};

Status_t FindResource(const MDB_jcv_wa_type& wa, std::uint32_t index, FilePos_t& pos,
                      std::uint32_t& size) {
    // Resources begin at multiples of a power of two, counted from the table's start: with a shift
    // of 2, number 5 is 20 bytes in. The index is widened first so that the shift loses no bits.
    pos = wa.res_tbl_ofs + (FilePos_t{index} << wa.res_shift);
    UNT_TRY(mdb_get_var_fld_size(wa.file, pos, size));
    return wa.file.Holds(pos, size) ? Status_t::Ok : Status_t::Failure;
}

// The mask is one byte, applied by exclusive or to each byte in place; a mask of 0 changes
// nothing.
Status_t ReadMasked(const MDB_jcv_wa_type& wa, FilePos_t pos, std::span<std::uint8_t> data) {
    UNT_TRY(mdb_fread(wa.file, pos, data));
    for (std::uint8_t& byte : data) {
        byte ^= wa.res_mask;
    }
    return Status_t::Ok;
}

// Of the image with that number.
Status_t ReadExtras(const MDB_jcv_wa_type& wa, const MDB_jcv_path_type& path, std::uint64_t number,
                    MDB_jcv_img_cfg_tag_struct& config) {
    // Wide enough for the highest index, and at least one bit: five sizes take 3 bits, a single
    // size takes 1.
    const unsigned indexBits =
        path.has_sizes && wa.dimensions.cnt > 0 ? std::bit_width((wa.dimensions.cnt - 1) | 1) : 0;
    // The extras lie in a row of their own, in the order of the images. With 3 index bits and 5
    // extra bits, those of image 3 begin 24 bits after the first. `path.extras` must be present,
    // which the caller checks.
    const std::uint64_t bit = path.extras->first_bit + number * (indexBits + path.extra_bits);
    mdb_fbitbuf_tag_type in;
    std::uint32_t index = 0, tag = 0;
    if (indexBits + path.tag_bits == 0) {
        return Status_t::Ok;
    }
    UNT_TRY(bit + indexBits + path.tag_bits > path.extras->end_bit
                ? Status_t::Failure
                : mdb_fbitbuf_init(wa.file, bit / 8, bit % 8, in));
    UNT_TRY(mdb_fbitbuf_fetch(in, index, indexBits));
    UNT_TRY(mdb_fbitbuf_fetch(in, tag, path.tag_bits));
    // Without a tag of its own, the image keeps the path's group that the caller has put there.
    config.tag = path.tag_bits > 0 ? tag : config.tag;
    return indexBits > 0 ? ReadImageSize(wa, index, config) : Status_t::Ok;
}

// `field` is the image's: its low bits are one more than the offset of its level record, or 0.
Status_t FindLevels(const MDB_jcv_wa_type& wa, std::uint32_t field, unsigned fieldBits,
                    MDB_jcv_img_info_type& image) {
    const unsigned indexBits = Bits(wa.jcv_flags, 2, 5);
    // No levels is not an error: the image keeps `levels_pos` at gcNone, by which
    // mdb_jcv_get_img_lvl can tell.
    if (indexBits > fieldBits || Bits(field, 0, indexBits) == 0) {
        return Status_t::Ok;
    }
    // The offset is in bytes from the start of the levels area; a field of 13 means 12.
    const std::uint32_t offset = Bits(field, 0, indexBits) - 1;
    const LevelLayout_t layout{wa.lvl_layout};
    // The count has to lie within the level record, after the bits that are skipped.
    if (offset >= wa.levels.sz || layout.count_bits == 0 ||
        layout.skipped_bits + layout.count_bits > 8 * layout.record_size) {
        return Status_t::Failure;
    }
    mdb_fbitbuf_tag_type in;
    const FilePos_t record = FilePos_t{wa.levels.ofs} + offset;
    UNT_TRY(
        mdb_fbitbuf_init(wa.file, record + layout.skipped_bits / 8, layout.skipped_bits % 8, in));
    UNT_TRY(mdb_fbitbuf_fetch(in, image.level_count, layout.count_bits));
    // Stored as one less, so 0 stands for one level.
    ++image.level_count;
    // The entries follow directly after the record.
    image.levels_pos = record + layout.record_size;
    return Status_t::Ok;
}

}  // namespace

// An image is its resource, flags (bit 0: not `day_night`; 1-6: language; 7: the last), its level.
Status_t mdb_jcv_get_first_img_lvl_info(const MDB_jcv_wa_type& wa, HostIntf_t& host,
                                        const MDB_jcv_path_type& path,
                                        MDB_jcv_img_cfg_tag_struct wanted,
                                        MDB_jcv_img_info_type& image) {
    // `wanted` is a copy, so the user's language and the default comparison set here do not reach
    // the caller.
    UNT_TRY(wanted.language == 0 ? MDB_get_language(host, wanted.language) : Status_t::Ok);
    wanted.compare.call = wanted.compare ? wanted.compare.call : compare_day_night_lang;
    // The extras are read only where they can matter. The default comparison ignores sizes, so
    // with it and without tags the chosen image's width and height stay 0.
    const bool needsExtras =
        path.extras && (path.tag_bits > 0 ||
                        (wa.dimensions.cnt > 0 && wanted.compare.call != compare_day_night_lang));
    // The width follows from the number of resources in the file: 200 of them take 8 bits.
    const unsigned resourceBits = std::bit_width(wa.res_count | 1);
    std::optional<Candidate_t> best;
    std::uint32_t bestScore = 0, flags = 0;
    std::uint64_t bit = path.images.first_bit;
    // Ends after the image flagged as the last, or when what is left is too short for another.
    // `number` counts each image, chosen or not, to stay in step with the extras.
    for (std::uint64_t number = 0; !Bit(flags, 7) && bit + gcImageFlagBits < path.images.end_bit;
         ++number) {
        mdb_fbitbuf_tag_type in;
        Candidate_t candidate;
        UNT_TRY(mdb_fbitbuf_init(wa.file, bit / 8, bit % 8, in));
        UNT_TRY(mdb_fbitbuf_fetch(in, candidate.resource, resourceBits));
        UNT_TRY(mdb_fbitbuf_fetch(in, flags, gcImageFlagBits));
        UNT_TRY(mdb_fbitbuf_fetch(in, candidate.level, path.level_bits));
        // The records have no fixed place; the next one begins where this one was read to. Going
        // past the end means that the path's data are damaged.
        if ((bit = mdb_fbitbuf_tell_bit_pos(in)) > path.images.end_bit) {
            return Status_t::Failure;
        }
        // Flags of 0x85 mean `day_night` 0, language 2 and the last image.
        candidate.config = {!Bit(flags, 0), static_cast<std::uint8_t>(Bits(flags, 1, 6)),
                            path.group};
        UNT_TRY(needsExtras ? ReadExtras(wa, path, number, candidate.config) : Status_t::Ok);
        // Strictly less, so the first of equal images wins.
        if (const std::uint32_t score = wanted.compare(wanted, candidate.config);
            !best || score < bestScore) {
            best = candidate;
            bestScore = score;
        }
    }

    if (!best) {
        return Status_t::NotFound;
    }
    // Resets the other fields too, which matters when the caller uses the same object again:
    // FindLevels leaves them alone for an image without levels.
    image = {best->config};
    UNT_TRY(FindResource(wa, best->resource, image.data_pos, image.data_size));
    return FindLevels(wa, best->level, path.level_bits, image);
}

Status_t mdb_jcv_get_img_lvl(const MDB_jcv_wa_type& wa, const MDB_jcv_img_info_type& image,
                             std::span<std::uint8_t> data, std::span<ImageLevel_t> levels) {
    // Only the first `data_size` bytes are written; a larger buffer keeps its rest.
    UNT_TRY(data.size() < image.data_size
                ? Status_t::Full
                : ReadMasked(wa, image.data_pos, data.first(image.data_size)));
    if (image.levels_pos == gcNone) {
        return Status_t::Ok;
    }
    const LevelLayout_t layout{wa.lvl_layout};
    // The sum must be less than the entry's bits, not equal to them, because the flag takes one
    // more. Each field has at most 15 bits, so an entry fits in 32 and a value in 16.
    if (layout.version != 1 || layout.first_bits == 0 || layout.second_bits == 0 ||
        layout.first_bits + layout.second_bits >= 8 * layout.entry_size) {
        return Status_t::Failure;
    }
    // Checked only after the data are read, so a caller who does not want the levels can take
    // NotFound as success for the data.
    if (levels.empty() || image.level_count == 0) {
        return Status_t::NotFound;
    }
    if (levels.size() < image.level_count) {
        return Status_t::Full;
    }
    for (std::uint32_t i = 0; i < image.level_count; ++i) {
        mdb_fbitbuf_tag_type in;
        std::uint32_t entry = 0;
        UNT_TRY(mdb_fbitbuf_init(wa.file, image.levels_pos + i * layout.entry_size, 0, in));
        UNT_TRY(mdb_fbitbuf_fetch(in, entry, layout.first_bits + layout.second_bits + 1));
        // With 4 and 3 bits, an entry of 0xA3 gives 3, 2 and a set flag.
        levels[i] = {static_cast<std::uint16_t>(Bits(entry, 0, layout.first_bits)),
                     static_cast<std::uint16_t>(Bits(entry, layout.first_bits, layout.second_bits)),
                     Bit(entry, layout.first_bits + layout.second_bits)};
    }

    return Status_t::Ok;
}

Status_t MDB_jcv_get_svg_external_resource_data(const MDB_jcv_wa_type& wa, std::uint32_t index,
                                                std::vector<std::uint8_t>& data) {
    data.clear();
    FilePos_t pos = 0;
    std::uint32_t size = 0;
    UNT_TRY(index >= wa.res_count ? Status_t::Failure : FindResource(wa, index, pos, size));
    // Read into a vector of its own, so that `data` gets the bytes only once all are there and
    // unmasked.
    std::vector<std::uint8_t> read(size);
    UNT_TRY(ReadMasked(wa, pos, read));
    data = std::move(read);
    return Status_t::Ok;
}

}  // namespace unt
