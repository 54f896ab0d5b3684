/*
 * Turns the numbered survey records of a map directory into results that can be named, and finds
 * the map areas that belong to a section. Each search hands its current number to the directory
 * and returns the record together with that number, by which the level below is searched. The four
 * records found on the way down are folded into one description. The area search completes that
 * description with a state id, opens the map holding the section and compares the map's areas with
 * it field by field.
 */
#include "MPL/search/survey.h"

#include <tuple>
#include <variant>

#include "MPL/factory/mdr_maps.h"
#include "MPL/search/map_directory.h"
#include "UNT/tile/label_options.h"
#include "base/except.h"
#include "base/resource.h"

namespace mpl {
namespace {

constexpr base::string::TextTable_t Text("mpl");
constexpr base::string::TextTable_t GeoText("geo");

// Kind 0 yields an empty string, so the caller's text simply has nothing in that place. Kinds 1 to
// 3 each have their own text, and a larger kind must not get here.
std::wstring FractionText(std::uint8_t kind) {
    switch (kind) {
        case 0:
            return {};
        case 1:
            return Text("IDS_MPL_488");
        case 2:
            return Text("IDS_MPL_489");
        case 3:
            return Text("IDS_MPL_490");
    }
    base::Unreachable();
}

// Tries the sources in order: the state's own label, then the label its container has inside a
// map, then the container's label in the directory. A lbl_ref of 0 means that there is no label in
// the map.
std::wstring NameOf(const unt::MDB_mdr_pls_ustate_type& state, const MapDirectory_t& directory,
                    std::uint32_t options) {
    if (state.mdr_lbl != unt::gcNone) {
        return directory.GetLabel(state.mdr_lbl, options);
    }
    const unt::MdrLabel_t label = directory.GetContainerLabels(state.map_rnum, state.area_id).state;
    return label.in_map.lbl_ref != 0
               ? directory.GetMapLabel(label.in_map.map_rnum, label.in_map.lbl_ref, options)
               : directory.GetLabel(label.mdr_lbl, options);
}

// Serves the records that have a number. For a state the overload above wins, because a
// non-template is preferred when both match equally well.
std::wstring NameOf(const auto& numbered, const MapDirectory_t& /*directory*/,
                    std::uint32_t /*options*/) {
    return std::to_wstring(numbered.number);
}

std::wstring DisplayNameOf(const unt::MDB_mdr_pls_ustate_type& state,
                           const MapDirectory_t& directory) {
    return Text("IDS_MPL_485", NameOf(state, directory, unt::lbl_option::gcTitleCase),
                state.pls_code);
}

std::wstring DisplayNameOf(const unt::MDB_mdr_pls_utownship_type& township, const MapDirectory_t&) {
    base::Assert(township.dir <= 1);
    // Townships and ranges share one text with four places. A township has no half, so it fills
    // the last place with an empty string.
    return Text("IDS_MPL_486", township.number, FractionText(township.kind),
                township.dir == 0 ? GeoText("IDS_GEO_210") : GeoText("IDS_GEO_212"), L"");
}

std::wstring DisplayNameOf(const unt::MDB_mdr_pls_urange_type& range, const MapDirectory_t&) {
    base::Assert(range.dir <= 1);
    return Text("IDS_MPL_486", range.number, FractionText(range.kind),
                range.dir == 0 ? GeoText("IDS_GEO_211") : GeoText("IDS_GEO_213"),
                range.half != 0 ? Text("IDS_MPL_491") : L"");
}

std::wstring DisplayNameOf(const unt::MDB_mdr_pls_usection_type& section, const MapDirectory_t&) {
    return Text("IDS_MPL_487", section.number);
}

bool IsDescribedBy(const Area_t& area, const unt::MDB_pls_info_input_type& wanted) {
    const auto* stored = std::get_if<unt::ClassRegion_t>(&area.aux.values);
    // Both the kind and the variant's alternative must fit before any field is read. The ties
    // compare by position, so the order of the two lists must be kept in step when either changes.
    return area.aux.cls_kind == unt::ClassKind_t::Region && stored != nullptr &&
           std::tie(stored->a, stored->b, stored->d1, stored->e1, stored->c1, stored->d2,
                    stored->e2, stored->c2, stored->f, stored->g) ==
               std::tie(wanted.state_id, wanted.state_code, wanted.twnshp_dir, wanted.twnshp_kind,
                        wanted.twnshp_number, wanted.range_dir, wanted.range_kind,
                        wanted.range_number, wanted.range_half, wanted.section_number);
}

// Leaves the thread's factory on the product that it was on.
Map_t OpenInPassing(std::uint16_t familyId, std::uint32_t mapId) {
    // The current factory is taken before the map is opened, since opening may change it. The
    // returned map is built before the guard is destroyed, so the restoring comes last.
    MapFactory_t factory = MapFactory();
    const SmartMapFactory_t restored(factory);
    return OpenMdrMap(familyId, mapId);
}

}  // namespace

template <typename Record>
std::wstring FoundPls_t<Record>::Name(const MapDirectory_t& directory,
                                      std::uint32_t options) const {
    return NameOf(record, directory, options);
}

template <typename Record>
std::wstring FoundPls_t<Record>::DisplayName(const MapDirectory_t& directory) const {
    return DisplayNameOf(record, directory);
}

// The member bodies are defined only here, so a further record type needs its own line, or its
// users will not link.
template struct FoundPls_t<unt::MDB_mdr_pls_ustate_type>;
template struct FoundPls_t<unt::MDB_mdr_pls_utownship_type>;
template struct FoundPls_t<unt::MDB_mdr_pls_urange_type>;
template struct FoundPls_t<unt::MDB_mdr_pls_usection_type>;

// An area keeps only the low byte of its section's number.
unt::MDB_pls_info_input_type DescriptionOf(const FoundPlsState_t& state,
                                           const FoundPlsTownship_t& township,
                                           const FoundPlsRange_t& range,
                                           const FoundPlsSection_t& section) {
    // The state id is left at its default, as the area search sets it later. The casts narrow
    // silently: a section number of 300 would become 44.
    return {.state_code = static_cast<std::uint8_t>(state.record.pls_code),
            .twnshp_dir = township.record.dir,
            .twnshp_kind = township.record.kind,
            .twnshp_number = township.record.number,
            .range_dir = range.record.dir,
            .range_kind = range.record.kind,
            .range_number = static_cast<std::uint16_t>(range.record.number),
            .range_half = range.record.half,
            .section_number = static_cast<std::uint8_t>(section.record.number)};
}

FoundPlsState_t PlsStateSearch_t::ProduceResult(const MapDirectory_t& directory) const {
    return {current, directory.GetPlsStateInfo(current)};
}

FoundPlsTownship_t PlsTownshipSearch_t::ProduceResult(const MapDirectory_t& directory) const {
    return {current, directory.GetPlsTownshipInfo(current)};
}

FoundPlsRange_t PlsRangeSearch_t::ProduceResult(const MapDirectory_t& directory) const {
    return {current, directory.GetPlsRangeInfo(current)};
}

FoundPlsSection_t PlsSectionSearch_t::ProduceResult(const MapDirectory_t& directory) const {
    return {current, directory.GetPlsSectionInfo(current)};
}

std::optional<FoundPlsArea_t> PlsAreaSearch_t::ProduceResult(
    const MapDirectory_t& directory) const {
    const FilterElement_t cSections(0x93, 9);
    const unt::MDB_mdr_pls_uobj_type object = directory.GetPlsObjectInfo(current);
    unt::MDB_pls_info_input_type wanted = description;
    // The id is set on a copy, as this method is const and the stored description stays as it was
    // given.
    wanted.state_id = static_cast<std::uint16_t>(object.area_id);

    const std::uint32_t mapId = directory.ConvertMapRNumToId(object.map_rnum);
    const ProductMap_t place = FindMapInFamily(directory.FamilyId(), mapId);
    const Map_t map = OpenInPassing(directory.FamilyId(), mapId);
    Criteria_t criteria = map.AreaCriteria();
    criteria.filter = Filter_t(Filter_t::Inclusive, cSections);
    // The filter and the box only narrow the candidates. The full comparison below decides, and
    // the first area that passes it is returned.
    criteria.box = ToBox(object.bbox);
    for (const Area_t& area : map.FindAreas(criteria)) {
        if (IsDescribedBy(area, wanted)) {
            return FoundPlsArea_t{place.productId, place.regionId, area};
        }
    }
    return std::nullopt;
}

}  // namespace mpl
