// The nearest lines and addresses.

#include "MAP/nearest/impl/results.h"
#include "MAP/types/filters.h"
#include "MAP/types/kinds.h"
#include "UNT/tile/label_options.h"

namespace map {
namespace {

using impl::Text;
namespace lbl_option = unt::lbl_option;

// A second table, for the general contour names that ContourName uses when a line has neither a
// value nor a label.
constexpr base::string::TextTable_t ProductText("mpl");

// Limits the records fetched from one map, before unnamed and repeated lines are dropped, so fewer
// names may come out.
constexpr std::uint16_t cMostLines = 25;

constexpr std::uint32_t cRoadLabel = lbl_option::gcUserLanguage | lbl_option::gcDirectionSuffix |
                                     lbl_option::gcTitleCase | lbl_option::gcGenericRampName |
                                     lbl_option::gcLocalName | lbl_option::gcGenericName |
                                     lbl_option::gcShieldAsIcon;

// The side on which the place lies, unless only the other one has a house number.
std::size_t AddressedSide(const unt::MDB_nrst_adrs_type& addresses, std::uint8_t side) {
    const std::size_t own = side == 0 ? 0 : 1;
    const std::size_t other = 1 - own;
    // A house number of 0 means that there is none. For side 1 with no number there and 12 on side
    // 0, the result is 0. If both sides lack one, the own side is returned and FindAddress gives
    // up.
    const bool isOther = addresses.side[own].number == 0 && addresses.side[other].number != 0;
    return isOther ? other : own;
}

// Fills in the address of the found line, if it has one there.
bool FindAddress(const mpl::Map_t& map, Nearest_t::NearestLine_t& found) {
    unt::MDB_nrst_adrs_type addresses;
    if (!map.GetNrstAddressInfo(found.line, found.lineInfo, addresses)) {
        return false;
    }
    const std::size_t side = AddressedSide(addresses, found.lineInfo.side);
    const unt::MDB_nrst_adr_tag_type& address = addresses.side[side];
    // A number without a street label doesn't make an address.
    if (address.number == 0 || address.lbl_id == unt::gcNone) {
        return false;
    }
    // The address, names and key are filled in only after the last test, so that after a failure
    // NameLine starts without a half-made address.
    found.address = address;
    found.street = map.GetLabel(address.lbl_id, cRoadLabel);
    found.name = map.MakeAddress(address.number, address.nmbr_fmt, found.street);
    // Describes the place by the side chosen above, which may not be the one on which the searched
    // place lies.
    found.info.key =
        impl::MakeKey(unt::qmap_kind::gcPlaceOnLine,
                      unt::QmapLinePlace_t{.map_id = map.Id(),
                                           .posn = scposn_type::cvt(found.position),
                                           .x1 = found.lineInfo.net_ofs,
                                           .x2 = address.lbl_slot,
                                           .x4 = address.nmbr_fmt != 0,
                                           .x5 = side != 0,
                                           .x6 = addresses.node_ndx,
                                           .x7 = static_cast<std::uint32_t>(addresses.node_dist)});
    return true;
}

// A known height or depth comes before the label, and the label before the general name. Lines of
// other kinds keep their label even if it is empty, and NearestLineList then leaves them out.
std::wstring ContourName(const Nearest_t::NearestLine_t& found, int kind) {
    switch (kind) {
        case MapLines_t::MinorContour:
        case MapLines_t::IntermediateContour:
        case MapLines_t::MajorContour:
            if (found.height.IsKnown()) {
                return Text("IDS_MAP_34", impl::HeightText(found.height.GetValue(), 0));
            }
            return found.name.empty() ? ProductText("IDS_MPL_208") : found.name;
        case MapLines_t::MinorDepthContour:
        case MapLines_t::IntermediateDepthContour:
        case MapLines_t::MajorDepthContour:
        case MapLines_t::ChartDepthContour:
            if (found.depth.IsKnown()) {
                return Text("IDS_MAP_33", impl::DepthText(found.depth.GetValue()));
            }
            return found.name.empty() ? ProductText("IDS_MPL_211") : found.name;
        default:
            return found.name;
    }
}

void NameLine(const mpl::Map_t& map, Nearest_t::NearestLine_t& found) {
    found.info.key = impl::MakeKey(unt::qmap_kind::gcAddress,
                                   unt::QmapFeature_t{.map_id = map.Id(),
                                                      .posn = scposn_type::cvt(found.position),
                                                      .feature_ref = found.info.index});
    // The order is fixed: the label is needed to work out height and depth, and ContourName reads
    // all three before its result replaces the label.
    found.name = map.GetLabelAndId(found.line, cRoadLabel).first;
    found.height = map.GetLineHeight(found.line, found.name);
    found.depth = map.GetLineDepth(found.line, found.name);
    found.name = ContourName(found, MapLines().Lookup(found.info.type, found.info.subtype));
}

// At a coarse level a road lies beside its true place, which its link knows.
void FindTruePlace(const mpl::Map_t& map, const geo::Position_t& centre,
                   Nearest_t::NearestLine_t& found) {
    unt::MDB_nrst_linfo_type onLink;
    onLink.net_ofs = found.lineInfo.net_ofs;
    unt::MDB_uline_type line;
    // Without a link XrefLine isn't called at all. If there is no link or the lookup fails, the
    // place found at the map's own level stands.
    const bool isKnown = onLink.net_ofs != unt::gcNone && map.XrefLine(centre, line, onLink);
    const unt::MDB_nrst_linfo_type& place = isKnown ? onLink : found.lineInfo;
    // Distance and position come from the same record, so that they always belong together.
    found.distance = place.dist;
    found.position = mpl::ToPosition(place.nrst_pnt);
}

Nearest_t::NearestLine_t Describe(const mpl::Map_t& map, const geo::Position_t& centre,
                                  const unt::MDB_nrst_linfo_type& record, bool withAddress) {
    Nearest_t::NearestLine_t found;
    found.line = map.Line(record.feature_ref);
    found.lineInfo = record;
    found.info = {.index = found.line.shape.feature_ref,
                  .map = map,
                  .type = found.line.shape.type,
                  .subtype = found.line.shape.subtype};
    // Has to come before the naming, since the keys made by FindAddress and NameLine both contain
    // the position.
    FindTruePlace(map, centre, found);
    // NameLine runs if no address is wanted and also if none is found, so the line gets a key
    // either way.
    if (!withAddress || !FindAddress(map, found)) {
        NameLine(map, found);
    }
    return found;
}

}  // namespace

std::vector<Nearest_t::NearestLine_t> Nearest_t::NearestLineList(bool withAddresses,
                                                                 const mpl::Filter_t& types) const {
    std::vector<NearestLine_t> found;
    for (const MapInfo_t& searched : mMaps) {
        if (!searched.lines || !searched.map.IsOpen()) {
            continue;
        }
        // GetNrstLines is given neither the circle nor the types. They are set through this
        // object, which therefore has to be ready before the call and stay in scope.
        impl::MapSearch_t search(searched.map, mCircle, mResolution);
        search.LineTypes(types);
        mpl::Map_t::LineResults_t records(cMostLines);
        searched.map.GetNrstLines(mCircle.centre, records);
        for (const unt::MDB_nrst_linfo_type& record : records) {
            // The buffer has room for cMostLines records; the first without a feature ends the
            // filled part.
            if (record.feature_ref == unt::gcNone) {
                break;
            }
            // Skips just this record, so nothing here depends on the records being sorted by
            // distance.
            if (record.dist > mCircle.radius.Semicircles()) {
                continue;
            }
            NearestLine_t line = Describe(searched.map, mCircle.centre, record, withAddresses);
            // The name decides what counts as the same line. If Main St is 500 away in one map and
            // 300 in the next, one entry with 300 remains, in its old place, so the list is not
            // sorted by distance. With addresses the name includes the house number, and different
            // numbers in one street stay separate.
            const auto known = std::ranges::find(found, line.name, &NearestLine_t::name);
            if (known != found.end() && line.distance < known->distance) {
                *known = std::move(line);  // the road goes on in another map
            } else if (known == found.end() && !line.name.empty()) {
                // Unnamed lines never enter the list, so an empty name can't match an earlier
                // entry.
                found.push_back(std::move(line));
            }
        }
    }
    return found;
}

Nearest_t::NearestLine_t Nearest_t::NearestLine(bool withAddress) const {
    // The list is in order of discovery, so the nearest has to be picked out. If nothing was
    // found, the result is a default line with an empty name.
    return impl::NearestOf(NearestLineList(withAddress, AllLineFilter()));
}

}  // namespace map
