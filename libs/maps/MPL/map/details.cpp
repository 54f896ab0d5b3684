// What a point of interest has beside its name.

#include "MPL/exception.h"
#include "MPL/impl/reason.h"
#include "MPL/map/map.h"
#include "UNT/core/text/encoding.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/label_options.h"

namespace mpl {
namespace {

using unt::Status_t;
namespace lbl_option = unt::lbl_option;

// Returns only what was read with status Ok and throws for every other status, so callers need no
// check. The added options go to the engine but are left out of the error text, which shows the
// caller's own.
unt::MDB_upinfo_tag_type ReadDetails(const Map_t& map, const Point_t& point, std::uint32_t options,
                                     std::uint32_t addedOptions = 0) {
    unt::MDB_upinfo_tag_type details;
    const Status_t status =
        MDB_get_pinfo_with_opts(map.WorkArea(), details, point, options | addedOptions);
    if (status != Status_t::Ok) {
        throw MdbException_t(
            __FILE__, __LINE__, status,
            impl::Reason(
                "Map: ", map.Id(), "\nError getting extended point info.\nId: ", point.feature_ref,
                " LblId: ", point.label_ref, " ExtId: ", point.poi_ref, " Opts: ", options, "\n"));
    }
    return details;
}

// "12 MAIN ST APT 3" becomes "MAIN ST 12 APT 3". The text must still be in the map's code page,
// since the lengths count its bytes.
void PutNumberAfterStreet(unt::MDB_upinfo_tag_type& details) {
    // A copy is needed because PutText writes to the same field that the pieces are taken from.
    const std::string line(unt::TextIn(details.street_txt));
    // The 1 is the space after the number. For "12 MAIN ST APT 3" the lengths are 2 and 7, so the
    // street runs from 3 up to 10, and the rest, " APT 3", brings its own space along.
    const std::size_t streetStart = details.num_len + 1;
    const std::size_t streetEnd = streetStart + details.street_len;
    // Lengths that reach beyond the text leave it unchanged; substr would throw for a start behind
    // the end. A street that ends the line is fine, as the rest is then empty.
    if (streetEnd <= line.size()) {
        unt::PutText(details.street_txt, line.substr(streetStart, details.street_len) + ' ' +
                                             line.substr(0, details.num_len) +
                                             line.substr(streetEnd));
    }
}

}  // namespace

unt::MDB_upinfo_tag_type Map_t::ExtendedPoint(const Point_t& point,
                                              std::uint32_t labelOptions) const {
    unt::MDB_upinfo_tag_type details = ReadDetails(*this, point, labelOptions);
    if (details.num_len == 0 || details.street_len == 0 || !AddrNumberIsAfterStreet()) {
        return details;
    }
    // Converted text may differ in length from the stored bytes that num_len and street_len count.
    // So the street is read once more in raw form, reordered, and converted only then. Text that
    // was asked for as raw or phonetic is reordered as it is.
    const bool isConverted = (labelOptions & (lbl_option::gcRaw | lbl_option::gcPhonetic)) == 0;
    if (isConverted) {
        details.street_txt = ReadDetails(*this, point, labelOptions, lbl_option::gcRaw).street_txt;
    }
    PutNumberAfterStreet(details);
    if (isConverted) {
        unt::mdb_cnvt_str_to_sys_frmt(details.street_txt, WorkArea().code_page);
    }
    return details;
}

std::vector<EntryPoint_t> Map_t::GetEntryPoints(const Point_t& point) const {
    if (point.poi_ref == unt::gcNone) {
        return {};
    }
    const unt::MDB_upinfo_tag_type details =
        ReadDetails(*this, point, lbl_option::gcTitleCase | lbl_option::gcShieldAsIcon);
    unt::MDB_entry_pnt_sws_type entry;
    entry.pinfo = details.Entrances();
    if (!entry.pinfo) {
        return {};
    }

    std::vector<EntryPoint_t> entries;
    // Every status but Ok ends the loop, so an error midway gives the entrances found until then
    // and no exception.
    for (Status_t status = MDB_get_1st_entry_point(WorkArea(), entry); status == Status_t::Ok;
         status = MDB_get_nxt_entry_point(WorkArea(), entry)) {
        entries.push_back({ToPosition({entry.lat, entry.lon}), entry.ep_ref, entry.lat_bit23_clear,
                           entry.ep_ref_kind});
    }
    return entries;
}

std::uint32_t Map_t::BrandId(const unt::MDB_upnt_type& point) const {
    std::uint32_t brand = unt::gcNone;
    return MDB_get_brand_id(WorkArea(), point, brand) == Status_t::Ok ? brand : unt::gcNone;
}

std::vector<std::uint32_t> Map_t::GetExtendedInfoPhotoIndices(
    const unt::MDB_upinfo_tag_type& details) const {
    std::vector<std::uint32_t> indices;
    for (unsigned i = 0; i < details.PhotoCount(); ++i) {
        std::uint32_t number = 0;
        // The list holds numbers of four bytes, so number 3 lies 12 bytes behind the start. The
        // index is widened first, so that the product is computed as a file position.
        const unt::FilePos_t place = details.photo_list_pos + unt::FilePos_t{i} * sizeof number;
        if (mdb_fread_number(WorkArea().lbl_file, place, number) != Status_t::Ok) {
            // An unreadable number is left out and the rest are still tried. The result can
            // therefore be shorter than PhotoCount(), and its places need not match those in the
            // file's list.
            continue;
        }
        Point_t point;
        MDB_init_pnt(point, number | unt::gcRefExtended);
        const bool isRead = MDB_get_pnt(WorkArea(), point, &point.aux) == Status_t::Ok;
        // The class field may hold another kind of value, for which get_if gives null.
        if (const auto* photo = std::get_if<unt::ClassPointPhoto_t>(&point.aux.values);
            isRead && photo != nullptr) {
            indices.push_back(photo->photo_ndx);
        }
    }
    return indices;
}

bool Map_t::GetPhotoData(std::uint32_t index, std::vector<std::uint8_t>& bytes) const {
    const unt::File_t& file = WorkArea().lbl_file;
    unt::MDB_photo_info_type photo;
    // The size comes from the file, so it is checked against the file before memory is set aside
    // for it.
    const bool isThere = MDB_get_photo_info(WorkArea(), index, photo) == Status_t::Ok &&
                         file.Holds(photo.photo_pos, photo.photo_sz);
    // A photo that is not there leaves bytes empty, which makes the result false whatever the read
    // below returns.
    bytes.resize(isThere ? photo.photo_sz : 0);
    if (mdb_fread(file, photo.photo_pos, bytes) != Status_t::Ok) {
        bytes.clear();
    }
    return !bytes.empty();
}

}  // namespace mpl
