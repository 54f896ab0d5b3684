/*
 * Sorts isolated dangers into heights and depths by their class field, and converts boxes and
 * positions between the engine's form and the geographic one.
 */
#include "MPL/map/features.h"

#include <algorithm>

namespace mpl {
namespace {

constexpr std::uint16_t cIsolatedDanger = 0x104;

enum DangerValue_t : std::uint8_t { Depth = 1, Height = 2 };

bool Tells(const Point_t& point, DangerValue_t value) {
    const auto* danger = std::get_if<unt::ClassDanger_t>(&point.aux.values);
    return danger != nullptr && danger->id_b == unt::gcDangerHasValue && danger->id_d == value;
}

}  // namespace

bool IsIsoDangerHeight(const Point_t& point) {
    constexpr std::uint8_t cAboveWater[] = {0, 1, 2, 3, 8, 12};
    // Either sign is enough: a class field that tells a height, or one of the listed subtypes even
    // without a value.
    return point.type == cIsolatedDanger &&
           (Tells(point, Height) || std::ranges::count(cAboveWater, point.subtype) != 0);
}

bool IsIsoDangerDepth(const Point_t& point) {
    return point.type == cIsolatedDanger && Tells(point, Depth);
}

geo::Box_t ToBox(const unt::MDB_bbox_type& box) {
    // One unset latitude is enough to make the whole box empty.
    if (box.north == unt::gcUnsetLat || box.south == unt::gcUnsetLat) {
        return {};
    }
    return {ToPosition(box.NE()), ToPosition(box.SW())};
}

unt::MDB_bbox_type ToEngineBox(const geo::Box_t& box) {
    return box.empty() ? unt::MDB_invalid_bbox : unt::MDB_bbox_type::cvt(box);
}

geo::Position_t ToPosition(const scposn_type& position) {
    // Only the latitude is cut; the longitude passes through unchanged.
    return {std::clamp(position.lat, unt::gcSouthPole, unt::gcNorthPole), position.lon};
}

}  // namespace mpl
