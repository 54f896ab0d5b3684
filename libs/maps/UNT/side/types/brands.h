#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "UNT/side/types/images.h"

// The brands of points of interest: their logos and their names. NotFound for a brand that the file
// does not have. Texts are in the file's code page.
namespace unt {

struct MDB_typ_cbrand_info_type {
    std::uint32_t brand_id = 0;
    std::uint8_t image_cnt = 0;
    std::uint32_t images_pos = gcNone;
};

struct SvgzBlock_t {
    std::uint32_t pos = gcNone, len = 0;
};

// A bitmap like a point's, or compressed vector graphics.
struct MDB_typ_image_info_type : MDB_typ_cpnt_info_type {
    std::uint32_t brand_id = 0;
    std::uint8_t tag = 0;  // that of the options
    bool is_svgz = false;
    std::array<SvgzBlock_t, 2> svgz;  // by day, and maybe by night
};

struct MDB_typ_cbrand_options_type {
    std::uint8_t tag = 1;
    bool want_svgz = false;
    std::uint8_t width = 16, height = 16;
};

inline void MDB_typ_init_cbrand_options(MDB_typ_cbrand_options_type& options) {
    options = {};
}

// The first vector image if one is wanted, or else the bitmap nearest in size. Failure when the
// brand has no image that will do.
Status_t MDB_typ_get_cbrand_image_info_ex(std::uint32_t brandId, const MDB_typ_wa_type& wa,
                                          MDB_typ_image_info_type& info,
                                          const MDB_typ_cbrand_options_type& options);
// A size of 0 is the usual one.
Status_t MDB_typ_get_cbrand_image_info(std::uint32_t brandId, const MDB_typ_wa_type& wa,
                                       MDB_typ_image_info_type& info, bool wantSvgz,
                                       std::uint8_t width, std::uint8_t height);
Status_t mdb_typ_get_all_review_image_info(std::uint32_t brandId, const MDB_typ_wa_type& wa,
                                           std::vector<MDB_typ_image_info_type>& infos);

inline Status_t MDB_typ_get_cbrand_image(const MDB_typ_wa_type& wa,
                                         const MDB_typ_image_info_type& info,
                                         MDB_typ_image_type& image, bool day) {
    return MDB_typ_get_cpnt_sym(wa, info, image, day);
}
// The block as it is stored; without one for the night, that of the day. Full when it doesn't fit.
Status_t MDB_typ_get_cbrand_svgz_image(const File_t& file, const MDB_typ_image_info_type& info,
                                       std::span<std::uint8_t> buffer, bool day = true);

// The brand of that name, or those whose names contain it, by ascending id. Failure unless a sort
// table of the file's code page is attached; Full when `ids` has no room for all.
Status_t MDB_typ_find_brand_ids(const MDB_typ_wa_type& wa, std::string_view name, bool exact,
                                std::span<std::uint32_t> ids, std::size_t& count);
bool MDB_typ_is_brand_in_array(std::uint32_t id, std::span<const std::uint32_t> ascendingIds);

// Leaves the text as it is, because the code-page iterator finds no characters in this product.
void mdb_substr_make_alphanum(const MDB_srt_wa_tag_type& srt, std::span<char> text,
                              std::uint16_t codePage);

// A brand's name in the language, or else its default one, or else the first. Without a language
// the user's is wanted. `defaultOnly` leaves out the table that the header has in second place.
Status_t MDB_typ_find_brand_label_id(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                     std::uint32_t& label, bool defaultOnly);
Status_t MDB_typ_find_brand_label_id_ex(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                        std::uint32_t& label, bool defaultOnly,
                                        std::uint8_t language);
Status_t MDB_typ_find_brand_label(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                  std::span<char> text);
Status_t MDB_typ_find_brand_label_ex(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                     std::span<char> text, bool defaultOnly);
Status_t MDB_typ_find_brand_label_ex2(const MDB_typ_wa_type& wa, std::uint32_t brandId,
                                      std::span<char> text, bool defaultOnly,
                                      std::uint8_t language);

// Cut to fit. NotFound beyond the labels; Failure when they are coded in a way we don't know.
Status_t MDB_typ_get_lbl(const MDB_typ_wa_type& wa, std::uint32_t label, std::span<char> text);

// For the walk over all brands. NotFound for one without images.
Status_t mdb_typ_read_cbrand_info(mdb_fbuf_type& record, MDB_typ_cbrand_info_type& brand);

}  // namespace unt
