/*
 * Gathers what a point has beside its name, and finds the bytes of photos. The point's type
 * decides the path: types below gcFirstExtPointType are read from their record in LBL, while
 * extended ones of the business types go to the reader for list items or the one for class fields.
 * A landmark is added once the details have been read. The brand comes from a shorter way for
 * business list items, and from the full details otherwise. Photos are looked up by index alone,
 * without a point.
 */
#include "UNT/tile/details/point_details.h"

#include <algorithm>

#include "UNT/core/bits/byte_reader.h"
#include "UNT/tile/details/embedded_details.h"
#include "UNT/tile/details/list_items.h"
#include "UNT/tile/details/standard_details.h"
#include "UNT/tile/extended/point_fields.h"
#include "UNT/tile/label_options.h"

namespace unt {
namespace {

constexpr std::uint32_t cRawWithIcons = lbl_option::gcRaw | lbl_option::gcShieldAsIcon;

struct TypeRange_t {
    std::uint16_t first, last;

    // Both ends belong to the range, so a single type is written twice.
    bool Has(std::uint16_t type) const { return first <= type && type <= last; }
};

// An extended type outside these ranges is reported as having no details, even if it has a
// reference.
constexpr TypeRange_t cBusinessTypes[] = {{0x10B, 0x111}, {0x114, 0x114}, {0x135, 0x137},
                                          {0x139, 0x13A}, {0x13E, 0x143}, {0x145, 0x145}};

// The ranges don't overlap, so their order doesn't matter. Type 0x18 is Navigational, and 0x28
// falls between two rows and becomes Other.
constexpr struct {
    TypeRange_t types;
    PoiClass_t poiClass;
} cClasses[] = {{{0x12, 0x12}, PoiClass_t::Type12},
                {{0x16, 0x1B}, PoiClass_t::Navigational},
                {{0x1D, 0x1D}, PoiClass_t::Type1D},
                {{0x20, 0x27}, PoiClass_t::Exit},
                {{0x29, 0x32}, PoiClass_t::Business}};

PoiClass_t ClassOf(std::uint16_t type) {
    const auto row = std::ranges::find_if(cClasses, [=](auto r) { return r.types.Has(type); });
    return row != std::end(cClasses) ? row->poiClass : PoiClass_t::Other;
}

bool IsBusiness(const MDB_upnt_type& point) {
    return std::ranges::any_of(cBusinessTypes, [&](auto types) { return types.Has(point.type); });
}

Status_t ReadDetails(MDB_work_area_type& wa, MDB_upinfo_tag_type& info, const MDB_upnt_type& point,
                     std::uint32_t options) {
    // Replaces all of `info`, so that nothing stays from an earlier point. ReadStandardDetails()
    // needs both members: the reference finds the record, and the class decides how its street is
    // read.
    info = {.pinfo_ref = point.poi_ref, .poi_class = ClassOf(point.type)};
    if (point.type < gcFirstExtPointType) {
        return ReadStandardDetails(wa, info, options);
    }
    if (point.poi_ref == gcNone || !IsBusiness(point)) {
        return Status_t::NotFound;
    }
    const Status_t status =
        IsListItem(point)
            ? mdb_get_lpl_epnt_info(wa, point, info, options)
            : mdb_get_embedded_business_info(wa, point.poi_ref, point.label_ref, info, options);
    // Set again, after a failure too, so that it is the point's own reference whatever the reader
    // did to `info`.
    info.pinfo_ref = point.poi_ref;
    return status;
}

// Its places count from the start of the photos' data.
struct PhotoRecord_t {
    std::uint32_t start = 0, second = 0, link = gcNone;
};

bool HasSecondParts(const Table_t& photos) {
    return Bit(photos.flags, 0);
}

Status_t ReadPhotoRecord(const LblFields_t& lbl, std::uint32_t index, PhotoRecord_t& record) {
    mdb_fbuf_type in{lbl.lbl_file, lbl.photo.RecordPos(index)};
    // The start is in every record, while the second place and the link are there only if the
    // table's flags declare them. They must be read in this order.
    UNT_TRY(mdb_fbuf_fetch(in, record.start));
    UNT_TRY(FetchIf(HasSecondParts(lbl.photo), in, record.second));
    return FetchIf(Bit(lbl.photo.flags, 1), in, record.link);
}

}  // namespace

Status_t MDB_get_pinfo_with_opts(MDB_work_area_type& wa, MDB_upinfo_tag_type& info,
                                 const MDB_upnt_type& point, std::uint32_t options) {
    // NotFound ends the call here as well, so a point without details gets no landmark.
    UNT_TRY(ReadDetails(wa, info, point, options));
    if (point.local_fields.landmark_pos != gcNone) {
        MDB_lcl_landmark_info_type landmark;
        UNT_TRY(MDB_get_lcl_landmark_info(wa, point.local_fields.landmark_pos, landmark));
        info.landmark_id = landmark.landmark_id;
    }
    return Status_t::Ok;
}

Status_t MDB_get_pinfo(MDB_work_area_type& wa, MDB_upinfo_tag_type& info,
                       const MDB_upnt_type& point) {
    return MDB_get_pinfo_with_opts(wa, info, point, cRawWithIcons);
}

Status_t MDB_get_brand_id(MDB_work_area_type& wa, const MDB_upnt_type& point,
                          std::uint32_t& brand) {
    brand = gcNone;
    if (point.poi_ref == gcNone) {
        return Status_t::Ok;
    }
    if (IsBusiness(point) && IsListItem(point)) {
        return mdb_get_lpl_brand_id(wa, point, brand);
    }
    MDB_upinfo_tag_type info;
    // For an extended point of another type this passes on NotFound, with `brand` still gcNone.
    UNT_TRY(MDB_get_pinfo(wa, info, point));
    brand = info.brand_id;
    return Status_t::Ok;
}

// A photo ends where the next begins.
Status_t MDB_get_photo_info(const MDB_work_area_type& wa, std::uint32_t index,
                            MDB_photo_info_type& photo) {
    photo = {};
    if (index >= wa.photo.cnt) {
        return Status_t::Failure;
    }
    const std::uint32_t dataPos = wa.photo_w14, dataEnd = wa.photo_w18;
    // The last photo has no successor and ends with the data. `dataEnd` is used like the starts,
    // as a distance from `dataPos`.
    PhotoRecord_t own, next{.start = dataEnd};
    UNT_TRY(ReadPhotoRecord(wa, index, own));
    if (index + 1 < wa.photo.cnt) {
        UNT_TRY(ReadPhotoRecord(wa, index + 1, next));
    }
    // With a start of 100, a second place of 700 and the next photo at 900, the parts have 600 and
    // 200 bytes. Without second parts the first runs up to the next photo and `part2_sz` is 0.
    const std::uint32_t firstEnd = HasSecondParts(wa.photo) ? own.second : next.start;
    // The first two comparisons keep the sizes below from wrapping, as they are unsigned
    // differences.
    if (firstEnd < own.start || next.start < firstEnd || !wa.lbl_file.Holds(dataPos, next.start) ||
        (own.link != gcNone && own.link > wa.photo.cnt)) {
        return Status_t::Failure;
    }
    photo = {.photo_pos = dataPos + own.start,
             .photo_sz = firstEnd - own.start,
             .part2_pos = dataPos + own.second,
             .part2_sz = next.start - firstEnd,
             .photo_link = own.link};
    return Status_t::Ok;
}

}  // namespace unt
