/*
 * Finds the logos and the names of brands. For a logo, the brand's record is looked up by id, its
 * images are parsed into descriptions, and one is chosen by the options; the image data itself is
 * read by a later call that takes the description. Names go through two tables: one searched by
 * text to get ids, the other searched by id to get a label, which is then read as text. The
 * sections, the sort table and the user's handle all come with `wa`, and nothing else is kept
 * between calls.
 */
#include "UNT/side/types/brands.h"

#include <algorithm>
#include <cstdlib>

#include "UNT/core/host.h"
#include "UNT/core/lookup/record_search.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"

namespace unt {
namespace {

using Name_t = std::array<char, 152>;

// Flags (u8), width and height. Bits 0-1 announce bitmaps as for a point; bits 2-3 count the vector
// blocks, each behind its length.
Status_t mdb_typ_cbrand_read_image_info(mdb_fbuf_type in, MDB_typ_image_info_type& info) {
    std::uint8_t flags = 0;
    UNT_TRY(mdb_fbuf_fetch(in, flags));
    UNT_TRY(mdb_fbuf_fetch(in, info.width));
    UNT_TRY(mdb_fbuf_fetch(in, info.height));
    // Width and height must be filled in by now, because the size of the bitmap data, and so the
    // place where the vector blocks begin, is worked out from them.
    UNT_TRY(mdb_typ_read_image_header(in, flags, info));
    info.is_svgz = Bits(flags, 2, 2) != 0;
    // Only the value 2 gives two blocks: flags of 0x08 read a day and a night block, 0x04 reads
    // the day's alone, and 0x00 reads none.
    const std::size_t blockCount = Bits(flags, 2, 2) == 2 ? 2 : info.is_svgz;
    for (SvgzBlock_t& block : std::span(info.svgz).first(blockCount)) {
        UNT_TRY(mdb_fbuf_get_var_fld_size(in, block.len));
        // Tested before the position moves on, so a length that runs past the file ends in Failure
        // and not in a block that can't be read.
        if (!in.file.Holds(in.fbuf_pos, block.len)) {
            return Status_t::Failure;
        }
        block.pos = in.fbuf_pos;
        in.fbuf_pos += block.len;
    }
    return Status_t::Ok;
}

// A bitmap is better only when it is nearer in width and in height.
const MDB_typ_image_info_type* Choose(std::span<const MDB_typ_image_info_type> images,
                                      const MDB_typ_cbrand_options_type& options) {
    // Stays null when no image qualifies, which the caller turns into Failure. Both distances must
    // shrink strictly, so the order of the images counts. For a wanted 16x16, a 20x20 image is 4
    // and 4 away; a 14x20 one after it is 2 and 4 away and is passed over, since 4 is not below 4;
    // a 15x15 one then wins with 1 and 1.
    const MDB_typ_image_info_type* best = nullptr;
    int bestAcross = 255, bestDown = 255;
    for (const MDB_typ_image_info_type& image : images) {
        if (image.is_svgz && options.want_svgz) {
            return &image;
        }
        const int across = std::abs(image.width - options.width);
        const int down = std::abs(image.height - options.height);
        if (!image.is_svgz && across < bestAcross && down < bestDown) {
            best = &image;
            bestAcross = across;
            bestDown = down;
        }
    }
    return best;
}

// A record of either brand table: two numbers, whose sizes are bits 0-2 and 3-5 of the table's
// flags, and with bit 6 one byte more.
Status_t ReadBrandRecord(const MDB_typ_wa_type& wa, const Table_t& table, FilePos_t pos,
                         std::uint32_t& first, std::uint32_t& second, std::uint8_t& more) {
    // The sizes come from the flags for the whole table, so all its records have one layout. Flags
    // of 0x53 mean a first number of 3 bytes, a second of 2, and the extra byte.
    mdb_fbuf_type in{wa.file, pos};
    UNT_TRY(mdb_fbuf_fetch(in, first, Bits(table.flags, 0, 3)));
    UNT_TRY(mdb_fbuf_fetch(in, second, Bits(table.flags, 3, 3)));
    return mdb_fbuf_fetch(in, more, Bits(table.flags, 6, 1));
}

Status_t get_brand_name_rec(const MDB_typ_wa_type& wa, FilePos_t pos, Name_t& name,
                            std::uint32_t& id) {
    std::uint32_t label = 0;
    std::uint8_t unused = 0;
    // This table stores the label before the id; the table by id has them the other way round, so
    // the arguments change places there.
    UNT_TRY(ReadBrandRecord(wa, wa.bname, pos, label, id, unused));
    return MDB_typ_get_lbl(wa, label, name);
}

// `kind`: bits 0-6 the language, bit 7 the default name.
Status_t get_brand_id_rec(const MDB_typ_wa_type& wa, std::uint32_t index, std::uint32_t& label,
                          std::uint8_t& kind) {
    std::uint32_t id = 0;
    return ReadBrandRecord(wa, wa.bid, wa.bid.RecordPos(index), id, label, kind);
}

Status_t FindNamed(const MDB_typ_wa_type& wa, std::string_view wanted,
                   std::vector<std::uint32_t>& ids) {
    Name_t name{};
    std::uint32_t id = 0;
    const auto compare_brand_name = [&](FilePos_t record, int& order) {
        // A record holds only a label, so the name has to be fetched from the labels for each
        // record that the search compares.
        UNT_TRY(get_brand_name_rec(wa, record, name, id));
        order = mdb_chr_strncmp_lvls(*wa.srt, TextIn(name), wanted, gcWholeTexts, 0);
        return Status_t::Ok;
    };
    RecordRange_t found;
    UNT_TRY(FindRecords(wa.bname, compare_brand_name, found));
    // Read again, because `name` and `id` hold whichever record was compared last, not the first
    // match. Only that first match yields an id.
    return get_brand_name_rec(wa, wa.bname.RecordPos(found.first), name, ids.emplace_back());
}

// Stops at one more than `most`.
Status_t FindContaining(const MDB_typ_wa_type& wa, std::string_view wanted, std::size_t most,
                        std::vector<std::uint32_t>& ids) {
    // Checks the whole table once before the walk, so a table that reaches past the file fails
    // before any id is collected.
    if (!wa.file.Holds(wa.bname.ofs, wa.bname.sz)) {
        return Status_t::Failure;
    }
    // The one id too many is how the caller learns that there were more. With room for 4 the walk
    // ends at 5 ids, or at the end of the table.
    for (std::uint32_t i = 0; i < wa.bname.cnt && ids.size() <= most; ++i) {
        Name_t name{};
        std::uint32_t id = 0;
        UNT_TRY(get_brand_name_rec(wa, wa.bname.RecordPos(i), name, id));
        mdb_substr_make_alphanum(*wa.srt, name, wa.typ_cp);
        if (mdb_chr_strstr(*wa.srt, TextIn(name), wanted)) {
            ids.push_back(id);
        }
    }
    return Status_t::Ok;
}

}  // namespace

Status_t MDB_typ_get_cbrand_image_info_ex(std::uint32_t brandId, const MDB_typ_wa_type& wa,
                                          MDB_typ_image_info_type& info,
                                          const MDB_typ_cbrand_options_type& options) {
    std::vector<MDB_typ_image_info_type> images;
    // All images are parsed before one is chosen, so a damaged one fails the call even when
    // another would suit. `info` is written only once a choice is made.
    UNT_TRY(mdb_typ_get_all_review_image_info(brandId, wa, images));
    const MDB_typ_image_info_type* chosen = Choose(images, options);
    if (!chosen) {
        return Status_t::Failure;
    }
    info = *chosen;
    info.tag = options.tag;
    return Status_t::Ok;
}

Status_t MDB_typ_get_cbrand_image_info(std::uint32_t brandId, const MDB_typ_wa_type& wa,
                                       MDB_typ_image_info_type& info, bool wantSvgz,
                                       std::uint8_t width, std::uint8_t height) {
    MDB_typ_cbrand_options_type options{.want_svgz = wantSvgz};
    // A zero keeps the default of the options: 0 by 24 asks for 16 by 24.
    options.width = width != 0 ? width : options.width;
    options.height = height != 0 ? height : options.height;
    return MDB_typ_get_cbrand_image_info_ex(brandId, wa, info, options);
}

// Each image has its length in front.
Status_t mdb_typ_get_all_review_image_info(std::uint32_t brandId, const MDB_typ_wa_type& wa,
                                           std::vector<MDB_typ_image_info_type>& infos) {
    // After a failure part way, the list still has the images read so far and the last may be
    // incomplete, so use it only on Ok.
    infos.clear();
    mdb_fbuf_type in;
    MDB_typ_cbrand_info_type brand;
    UNT_TRY(mdb_typ_find_feature(wa, wa.brand, brandId, in));
    UNT_TRY(mdb_typ_read_cbrand_info(in, brand));
    // The image reader gets `in` by value, so its reading doesn't move this position. It still
    // stands just behind the length, and adding the length leads to the next image however much of
    // this one was understood.
    for (std::uint32_t length = 0; infos.size() < brand.image_cnt; in.fbuf_pos += length) {
        UNT_TRY(mdb_fbuf_get_var_fld_size(in, length));
        // An image must begin inside the brands' data, or a wrong length would send the walk into
        // another section.
        if (in.fbuf_pos - wa.brand.data.ofs >= wa.brand.data.sz) {
            return Status_t::Failure;
        }
        infos.emplace_back().brand_id = brandId;
        UNT_TRY(mdb_typ_cbrand_read_image_info(in, infos.back()));
    }
    return Status_t::Ok;
}

Status_t MDB_typ_get_cbrand_svgz_image(const File_t& file, const MDB_typ_image_info_type& info,
                                       std::span<std::uint8_t> buffer, bool day) {
    // The condition serves as the index: 1 only when night is asked for and a night block was
    // found, otherwise 0.
    const SvgzBlock_t& block = info.svgz[!day && info.svgz[1].pos != gcNone];
    if (!info.is_svgz) {
        return Status_t::Failure;
    }
    // Only the first `block.len` bytes are handed to the read, so a larger buffer is fine and the
    // caller takes the true size from `info`.
    return buffer.size() < block.len ? Status_t::Full
                                     : mdb_fread(file, block.pos, buffer.first(block.len));
}

Status_t MDB_typ_find_brand_ids(const MDB_typ_wa_type& wa, std::string_view name, bool exact,
                                std::span<std::uint32_t> ids, std::size_t& count) {
    count = 0;
    if (wa.bname.cnt == 0) {
        return Status_t::NotFound;
    }
    // The names are compared with this table's collation, which means nothing for texts in another
    // code page.
    if (wa.srt == nullptr || wa.srt->code_page != wa.typ_cp) {
        return Status_t::Failure;
    }
    std::vector<std::uint32_t> found;
    UNT_TRY(exact ? FindNamed(wa, name, found) : FindContaining(wa, name, ids.size(), found));
    // Holds one id more than fits if there were too many, so the count is cut here and the
    // difference shows up as Full below. Even an empty `ids` tells Full from NotFound this way.
    count = std::min(found.size(), ids.size());
    std::copy_n(found.begin(), count, ids.begin());
    // The ids arrive in the order of the names. Sorting comes after the cut, so with Full these
    // are the first matches of the table, not the lowest ids. MDB_typ_is_brand_in_array needs this
    // ascending order for its binary search.
    std::ranges::sort(ids.first(count));
    return count < found.size() ? Status_t::Full : count > 0 ? Status_t::Ok : Status_t::NotFound;
}

bool MDB_typ_is_brand_in_array(std::uint32_t id, std::span<const std::uint32_t> ascendingIds) {
    return std::ranges::binary_search(ascendingIds, id);
}

void mdb_substr_make_alphanum(const MDB_srt_wa_tag_type&, std::span<char>, std::uint16_t) {}

Status_t MDB_typ_find_brand_label_id(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                     std::uint32_t& label, bool defaultOnly) {
    std::uint8_t language = 0;
    // Without a user handle there is no language to ask for, and the look-up ends as NotFound
    // before the table is searched.
    UNT_TRY(wa.user_hndl ? MDB_get_language(*wa.user_hndl, language) : Status_t::NotFound);
    return MDB_typ_find_brand_label_id_ex(wa, brandId, label, defaultOnly, language);
}

Status_t MDB_typ_find_brand_label_id_ex(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                        std::uint32_t& label, bool defaultOnly,
                                        std::uint8_t language) {
    // The id is the first number of each record and the key of the search, so a size of 0 leaves
    // nothing to search by.
    const unsigned idSize = Bits(wa.bid.flags, 0, 3);
    if ((defaultOnly && wa.bid_absent) || idSize == 0) {
        return Status_t::NotFound;
    }
    RecordRange_t found;
    UNT_TRY(FindRecordsByKey(wa.file, wa.bid, idSize, brandId, found));
    for (std::uint32_t i = 0; i < found.count; ++i) {
        std::uint32_t candidate = 0;
        std::uint8_t kind = 0;
        UNT_TRY(get_brand_id_rec(wa, found.first + i, candidate, kind));
        const bool isWanted = Bits(kind, 0, 7) == language;
        // The first record is a fallback, a default one replaces it, and the wanted language
        // replaces either and ends the loop. With kinds 0x01, 0x82 and 0x03, language 3 gets the
        // third label and language 9 the second.
        label = i == 0 || isWanted || Bit(kind, 7) ? candidate : label;
        if (isWanted) {
            break;
        }
    }
    return Status_t::Ok;
}

Status_t MDB_typ_find_brand_label(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                  std::span<char> text) {
    return MDB_typ_find_brand_label_ex(wa, brandId, text, false);
}

Status_t MDB_typ_find_brand_label_ex(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                     std::span<char> text, bool defaultOnly) {
    std::uint32_t label = 0;
    UNT_TRY(MDB_typ_find_brand_label_id(wa, brandId, label, defaultOnly));
    return MDB_typ_get_lbl(wa, label, text);
}

Status_t MDB_typ_find_brand_label_ex2(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                      std::span<char> text, bool defaultOnly,
                                      std::uint8_t language) {
    std::uint32_t label = 0;
    UNT_TRY(MDB_typ_find_brand_label_id_ex(wa, brandId, label, defaultOnly, language));
    return MDB_typ_get_lbl(wa, label, text);
}

Status_t MDB_typ_get_lbl(const MDB_typ_wa_type& wa, std::uint32_t label, std::span<char> text) {
    // Emptied before anything can fail, so the caller doesn't see an old text after an error.
    PutText(text, {});
    if (Bits(wa.lbl.flags, 0, 3) != 0 || text.empty()) {
        return Status_t::Failure;
    }
    mdb_fbuf_type in{wa.file};
    UNT_TRY(PlaceInSection(wa.lbl.ofs, wa.lbl.sz, label, 0, in.fbuf_pos));
    // Leaves room for the terminator and also stops at the end of the section, for a last label
    // that has no zero byte.
    const std::size_t most = std::min<std::size_t>(text.size() - 1, wa.lbl.sz - label);
    std::uint8_t byte = 1;
    // Each step writes a zero behind the new character, so the text is terminated even if the next
    // fetch fails. With 4 places, "Harbour" becomes "Har".
    for (std::size_t length = 0; length < most && byte != 0; text[++length] = '\0') {
        UNT_TRY(mdb_fbuf_fetch(in, byte));
        text[length] = static_cast<char>(byte);
    }
    return Status_t::Ok;
}

Status_t mdb_typ_read_cbrand_info(mdb_fbuf_type& record, MDB_typ_cbrand_info_type& brand) {
    UNT_TRY(mdb_fbuf_fetch(record, brand.image_cnt));
    // The upper two bits are not part of the count: 0x83 means 3 images. `brand_id` isn't touched,
    // as the record doesn't hold it; the walk fills it from the index.
    brand.image_cnt = Bits(brand.image_cnt, 0, 6);
    brand.images_pos = record.fbuf_pos;
    return brand.image_cnt > 0 ? Status_t::Ok : Status_t::NotFound;
}

}  // namespace unt
