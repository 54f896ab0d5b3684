// The search state of a map, and its iterations.

#include <array>

#include "GEO/places_within.h"
#include "MPL/impl/steps.h"
#include "MPL/map/map.h"
#include "UNT/core/text/encoding.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/features/type_lists.h"
#include "UNT/tile/regions/walk.h"

namespace mpl {
namespace {

using impl::FirstItem;
using impl::KeepIfFound;
using unt::Status_t;
using unt::shape_mode::gcAllPoints;

// Starts from a box with both corners at the centre and widens it by the radius. The search state
// holds a box and no circle, so features in the corners, beyond the radius, may be found too.
geo::Box_t Around(const geo::Circle_t& circle) {
    return geo::PlacesWithin(circle.radius, {circle.centre, circle.centre});
}

// A list that was read but is empty counts as no data, so the answer depends on the filter as well
// as on the map.
bool ListsAnyType(const Map_t& map, unt::FeatureKind_t kind, const Filter_t& filter) {
    unt::TypeList_t list;
    return MdbFound(ReadTypeList(map.WorkArea(), kind, filter, {}, list), map.Id()) &&
           !list.types.empty();
}

// Joins the pieces of the entity that `step` begins.
Status_t ReadEntity(decltype(unt::MDB_get_1st_txt_entity)& step, unt::MDB_work_area_type& wa,
                    TextEntityWorkspace_t& state, TextEntity_t& entity) {
    constexpr std::size_t cPieceSize = 256;
    constexpr unsigned cTypeBits = 10;  // the others tell how the text is stored
    // The buffer lives only as long as this call, so `state` is pointed at it anew before each
    // step and its `data` must not be read afterwards.
    std::array<char, cPieceSize> piece{};
    state.data = piece;
    // The status of this step goes back to the caller, since it may just mean that there are no
    // more entities. Once `more` is set another piece has to follow, so the status in the loop
    // goes to MdbCheck instead.
    UNT_TRY(step(wa, state));
    entity.text = unt::TextIn(piece);
    while (state.more) {
        MdbCheck(MDB_get_nxt_txt_entity(wa, state), wa.map_id);
        entity.text += unt::TextIn(piece);
    }
    // Keeps the low ten bits: 0x1405 becomes type 5.
    entity.Type(unt::Bits(state.ent_type, 0, cTypeBits));
    return Status_t::Ok;
}

// The range is half open. With a first service of 5 and a count of 2 the end is 7, so 5 and 6 are
// read and 7 gives NotFound without a call to the engine.
Status_t ReadService(const unt::MDB_work_area_type& wa, const ServiceSearch_t& state,
                     unt::MDB_ex_srvc_type& service) {
    service.srvc_ndx = static_cast<std::int32_t>(state.current);
    return state.current < state.end ? MDB_get_exit_srvc(wa, service) : Status_t::NotFound;
}

}  // namespace

// Looked up from the level in use, so it need not equal the value last given to the setter.
std::uint8_t Map_t::Resolution() const {
    return WorkArea().lvl_rsltn[WorkArea().cur_lvl];
}

// Const, because the state lies in the engine's work area and not in the map object. On a map that
// isn't open this does nothing, and so do the setters of the box, the exclusion, the types and the
// callback.
void Map_t::Resolution(std::uint8_t resolution) const {
    if (IsOpen()) {
        MDB_set_rsltn(WorkArea(), resolution, 0);
    }
}

void Map_t::BoundingBox(const geo::Box_t& box) const {
    if (IsOpen()) {
        WorkArea().srch_bbox = ToEngineBox(box);
        // A new box ends the exclusion, so an exclusion has to be set after the box or circle it
        // belongs to.
        WorkArea().skip_bbox = unt::MDB_invalid_bbox;
    }
}

void Map_t::SearchCircle(const geo::Circle_t& circle) const {
    BoundingBox(Around(circle));
}

// An empty box stands for no exclusion. The setter keeps to this by storing a default box when the
// value is unknown.
glo::Optional_t<geo::Box_t> Map_t::ExclusionaryBoundingBox() const {
    const geo::Box_t box = ToBox(WorkArea().skip_bbox);
    return box.empty() ? std::nullopt : std::optional(box);
}

void Map_t::ExclusionaryBoundingBox(const glo::Optional_t<geo::Box_t>& box) const {
    if (IsOpen()) {
        WorkArea().skip_bbox = ToEngineBox(box.IsKnown() ? box.GetValue() : geo::Box_t());
    }
}

void Map_t::ExclusionarySearchCircle(const glo::Optional_t<geo::Circle_t>& circle) const {
    ExclusionaryBoundingBox(circle.IsKnown() ? Around(circle.GetValue()) : geo::Box_t());
}

void Map_t::ValidAreaTypes(const Filter_t& types) const {
    if (IsOpen()) {
        WorkArea().area_fltr = types;
    }
}

void Map_t::ValidLineTypes(const Filter_t& types) const {
    if (IsOpen()) {
        WorkArea().line_fltr = types;
    }
}

void Map_t::ValidPointTypes(const Filter_t& types) const {
    if (IsOpen()) {
        WorkArea().pnt_fltr = types;
    }
}

// Replaces the whole area filter; the types admitted before are not kept.
void Map_t::ValidAreaType(std::uint16_t onlyType) const {
    ValidAreaTypes(Filter_t(Filter_t::Inclusive, FilterElement_t::Whole(onlyType)));
}

// `data` goes to the engine as a bare pointer, so what it points at has to outlive the searches
// that report to the callback.
void Map_t::SetSearchProgressCallback(unt::SearchProgress_t callback, void* data) const {
    if (IsOpen()) {
        MDB_set_srch_prg_cb(WorkArea(), callback, data);
    }
}

// Asks about the types that the present filter admits. After ValidAreaType with a type that the
// map lacks, this is false even if the map has other areas.
bool Map_t::HaveAreaData() const {
    return ListsAnyType(*this, unt::FeatureKind_t::Area, AreaTypes());
}

bool Map_t::HaveLineData() const {
    return ListsAnyType(*this, unt::FeatureKind_t::Line, LineTypes());
}

bool Map_t::HavePointData() const {
    return ListsAnyType(*this, unt::FeatureKind_t::Point, PointTypes());
}

// Changes the shared search state and leaves it changed when the walk is over; SearchCriteria_t
// can put it back. Setting the box also ends any exclusion. The filter is a reference into the
// work area, so those of the other two kinds stay as they were.
void Map_t::Apply(const Criteria_t& criteria, Filter_t& filterOfKind) const {
    Resolution(criteria.resolution);
    BoundingBox(criteria.box);
    filterOfKind = criteria.filter;
}

// The int is a search state that areas, lines and points don't use, as the engine keeps their
// place in the work area. A second such walk begun on the same map would therefore change the box
// under the first.
auto Map_t::FindAreas(const Criteria_t& criteria) const -> Found_t<Area_t, int, Criteria_t> {
    return {*this, criteria, &Map_t::GetFirstArea, &Map_t::GetNextArea};
}

glo::AutoPtr<Area_t> Map_t::GetFirstArea(int&, const Criteria_t& criteria) const {
    Apply(criteria, WorkArea().area_fltr);
    return FirstItem<Area_t>(Id(), [&](Area_t& area) {
        return MDB_get_1st_area(WorkArea(), area, gcAllPoints, &area.aux);
    });
}

void Map_t::GetNextArea(Item_t<Area_t>& area, int&) const {
    // The engine writes the next record over the one the caller has just seen, so whoever wants to
    // keep a record has to copy it. The other walks below do the same.
    KeepIfFound(area, MDB_get_nxt_area(WorkArea(), *area, gcAllPoints, &area->aux), Id());
}

auto Map_t::FindLines(const Criteria_t& criteria) const -> Found_t<Line_t, int, Criteria_t> {
    return {*this, criteria, &Map_t::GetFirstLine, &Map_t::GetNextLine};
}

glo::AutoPtr<Line_t> Map_t::GetFirstLine(int&, const Criteria_t& criteria) const {
    Apply(criteria, WorkArea().line_fltr);
    return FirstItem<Line_t>(Id(), [&](Line_t& line) {
        return MDB_get_1st_line(WorkArea(), line, gcAllPoints, &line.aux);
    });
}

void Map_t::GetNextLine(Item_t<Line_t>& line, int&) const {
    KeepIfFound(line, MDB_get_nxt_line(WorkArea(), *line, gcAllPoints, &line->aux), Id());
}

auto Map_t::FindPoints(const Criteria_t& criteria) const -> Found_t<Point_t, int, Criteria_t> {
    return {*this, criteria, &Map_t::GetFirstPoint, &Map_t::GetNextPoint};
}

glo::AutoPtr<Point_t> Map_t::GetFirstPoint(int&, const Criteria_t& criteria) const {
    Apply(criteria, WorkArea().pnt_fltr);
    // A point has no run of shape points, so no shape mode is passed.
    return FirstItem<Point_t>(
        Id(), [&](Point_t& point) { return MDB_get_1st_pnt(WorkArea(), point, &point.aux); });
}

void Map_t::GetNextPoint(Item_t<Point_t>& point, int&) const {
    KeepIfFound(point, MDB_get_nxt_pnt(WorkArea(), *point, &point->aux), Id());
}

// Unlike the walks over features, this one keeps its place in a state of its own, which the first
// step fills and the next steps carry on. It leaves the map's box and filters alone.
auto Map_t::FindLightFlashes(const unt::MDB_aux_info_type& light) const
    -> Found_t<unt::MDB_light_flash_type, unt::MDB_light_flash_sws_type, unt::MDB_aux_info_type> {
    return {*this, light, &Map_t::GetFirstLightFlash, &Map_t::GetNextLightFlash};
}

glo::AutoPtr<unt::MDB_light_flash_type> Map_t::GetFirstLightFlash(
    unt::MDB_light_flash_sws_type& state, const unt::MDB_aux_info_type& light) const {
    return FirstItem<unt::MDB_light_flash_type>(Id(), [&](unt::MDB_light_flash_type& flash) {
        return MDB_get_1st_light_flash(WorkArea(), light, state, flash);
    });
}

void Map_t::GetNextLightFlash(Item_t<unt::MDB_light_flash_type>& flash,
                              unt::MDB_light_flash_sws_type& state) const {
    KeepIfFound(flash, MDB_get_nxt_light_flash(WorkArea(), state, *flash), Id());
}

auto Map_t::FindLightSectors(const unt::MDB_aux_info_type& light) const
    -> Found_t<unt::MDB_light_sctr_type, unt::MDB_light_sctr_sws_type, unt::MDB_aux_info_type> {
    return {*this, light, &Map_t::GetFirstLightSector, &Map_t::GetNextLightSector};
}

glo::AutoPtr<unt::MDB_light_sctr_type> Map_t::GetFirstLightSector(
    unt::MDB_light_sctr_sws_type& state, const unt::MDB_aux_info_type& light) const {
    return FirstItem<unt::MDB_light_sctr_type>(Id(), [&](unt::MDB_light_sctr_type& sector) {
        return MDB_get_1st_light_sctr(WorkArea(), light, state, sector);
    });
}

void Map_t::GetNextLightSector(Item_t<unt::MDB_light_sctr_type>& sector,
                               unt::MDB_light_sctr_sws_type& state) const {
    KeepIfFound(sector, MDB_get_nxt_light_sctr(WorkArea(), state, *sector), Id());
}

auto Map_t::FindTextEntities(std::uint32_t id) const
    -> Found_t<TextEntity_t, TextEntityWorkspace_t, std::uint32_t> {
    return {*this, id, &Map_t::GetFirstTextEntity, &Map_t::GetNextTextEntity};
}

glo::AutoPtr<TextEntity_t> Map_t::GetFirstTextEntity(TextEntityWorkspace_t& state,
                                                     const std::uint32_t& id) const {
    // The state has to name the text before the first step, since the engine gets the id in no
    // other way.
    state.ref = id;
    return FirstItem<TextEntity_t>(Id(), [&](TextEntity_t& entity) {
        return ReadEntity(unt::MDB_get_1st_txt_entity, WorkArea(), state, entity);
    });
}

void Map_t::GetNextTextEntity(Item_t<TextEntity_t>& entity, TextEntityWorkspace_t& state) const {
    // ReadEntity assigns the first piece and appends the rest, so nothing of the former entity's
    // text is left in the reused item.
    KeepIfFound(entity, ReadEntity(unt::MDB_get_nxt_txt_entity, WorkArea(), state, *entity), Id());
}

auto Map_t::FindServices(std::uint32_t firstService) const
    -> Found_t<unt::MDB_ex_srvc_type, ServiceSearch_t, std::uint32_t> {
    return {*this, firstService, &Map_t::GetFirstService, &Map_t::GetNextService};
}

glo::AutoPtr<unt::MDB_ex_srvc_type> Map_t::GetFirstService(
    ServiceSearch_t& state, const std::uint32_t& firstService) const {
    std::uint16_t count = 0;
    MdbCheck(MDB_get_n_exit_srvcs(WorkArea(), firstService, count));
    // With a count of 0 the two ends are equal, and the first read already answers NotFound.
    state = {firstService, firstService + count};
    return FirstItem<unt::MDB_ex_srvc_type>(Id(), [&](unt::MDB_ex_srvc_type& service) {
        // Whatever goes wrong with the first service is turned into NotFound, so the walk is then
        // empty. GetNextService passes the status on as it is.
        const bool isRead = ReadService(WorkArea(), state, service) == Status_t::Ok;
        return isRead ? Status_t::Ok : Status_t::NotFound;
    });
}

void Map_t::GetNextService(Item_t<unt::MDB_ex_srvc_type>& service, ServiceSearch_t& state) const {
    // Advanced before the read, so between steps `current` is the index of the service last handed
    // out.
    ++state.current;
    KeepIfFound(service, ReadService(WorkArea(), state, *service), Id());
}

}  // namespace mpl
