#include "UNT/core/lookup/map_id.h"

#include <algorithm>

#include "UNT/core/bytes.h"
#include "UNT/core/work_area.h"

namespace unt {

namespace {

using namespace qmap_kind;
using Id_t = MDB_qmap_id_type;

// Values of 24 bits lie in a byte and a field of 16 bits, which are not neighbours.
void Split24(std::uint32_t value, std::uint8_t& high, std::uint16_t& low) {
    high = static_cast<std::uint8_t>(value >> 16);
    low = static_cast<std::uint16_t>(value);
}

std::uint32_t Joined24(std::uint8_t high, std::uint16_t low) {
    return high << 16 | low;
}

// Coordinates and distances keep their upper 24 bits.
std::int32_t JoinedUpper24(std::uint8_t high, std::uint16_t low) {
    return static_cast<std::int32_t>(Joined24(high, low) << 8);
}

std::uint32_t Flag(bool isSet, unsigned bit) {
    return std::uint32_t{isSet} << bit;
}

bool IsPoint(std::uint8_t kind) {
    constexpr std::uint8_t cKinds[] = {5, 8, 12, 14, 18, 20, 32};
    return std::ranges::count(cKinds, kind) != 0;
}

bool IsIntersection(std::uint8_t kind) {
    return kind == gcIntersection || kind == gcOtherIntersection;
}

bool HasPosition(std::uint8_t kind) {
    return kind == gcArea || kind == gcAddress || IsIntersection(kind);
}

bool IsRouteNode(std::uint8_t kind) {
    return kind == gcRouteNode || kind == gcRouteTurn;
}

// Each Pack() gets an id with nothing but its kind, and answers whether that kind is one of its
// own.

bool Pack(std::monostate, Id_t&) {
    return false;
}

bool Pack(const QmapLinePlace_t& in, Id_t& id) {
    id.qid_w0 = in.map_id;
    id.qid_w4 = in.x1 | Flag(in.x8, 30) | Flag(Bit(in.x3, 2), 31);
    id.qid_b9 = Bits(in.x2, 0, 5) | Bits(in.x3, 0, 2) << 5 | Flag(in.x5, 7);
    id.set_qid_h10(in.x6);
    id.set_qid_w12(Bits(in.x7, 0, 28) | Flag(in.x4, 28));
    return id.qid_kind == gcPlaceOnLine;
}

QmapLinePlace_t UnpackLinePlace(const Id_t& id) {
    QmapLinePlace_t out;
    out.map_id = id.qid_w0;
    out.x1 = Bits(id.qid_w4, 0, 25);
    out.x2 = Bits(id.qid_b9, 0, 5);
    out.x3 = Bits(id.qid_b9, 5, 2) | Flag(Bit(id.qid_w4, 31), 2);
    out.x4 = Bit(id.qid_w12(), 28);
    out.x5 = Bit(id.qid_b9, 7);
    out.x6 = id.qid_h10();
    out.x7 = Bits(id.qid_w12(), 0, 28);
    out.x8 = Bit(id.qid_w4, 30);
    return out;
}

bool Pack(const QmapFeature_t& in, Id_t& id) {
    id.qid_w0 = in.map_id;
    id.qid_w4 = in.feature_ref;
    if (!HasPosition(id.qid_kind)) {
        return IsPoint(id.qid_kind);
    }
    Split24(in.posn.lat >> 8, id.qid_b9, id.qid_h12);
    Split24(in.posn.lon >> 8, id.qid_b10, id.qid_h14);
    if (IsIntersection(id.qid_kind)) {
        const bool lacksLinks = in.wa && in.wa->lnk_sz == 0 && in.wa->lnk2_sz == 0;
        id.qid_kind = gcIntersection;
        id.qid_b11 = Bits(in.lvl_lo, 0, 4) | (lacksLinks ? in.wa->cur_lvl << 4 : 0);
    }
    return true;
}

QmapFeature_t UnpackFeature(const Id_t& id) {
    QmapFeature_t out;
    out.map_id = id.qid_w0;
    out.feature_ref = id.qid_w4;
    if (HasPosition(id.qid_kind)) {
        out.posn = {JoinedUpper24(id.qid_b9, id.qid_h12), JoinedUpper24(id.qid_b10, id.qid_h14)};
    }
    if (IsIntersection(id.qid_kind)) {
        out.lvl_lo = Bits(id.qid_b11, 0, 4);
        out.lvl_hi = Bits(id.qid_b11, 4, 4) << 4;
    }
    return out;
}

bool Pack(const QmapKind23_t& in, Id_t& id) {
    id.qid_w0 = in.map_id;
    id.qid_w4 = Bits(in.x1, 0, 23) | Flag(in.x7, 30) | Flag(in.x6, 31);
    id.qid_b9 = in.x2;
    id.qid_b10 = in.x3;
    id.qid_b11 = in.x4;
    id.set_qid_w12(in.x5);
    return id.qid_kind == in.cKind;
}

// The flags lie above the link in `qid_w4`. Bit 31 changes the meaning of bits 27, 29 and 30.
std::uint32_t PackedFlags(const QmapRouteNode_t& in) {
    const std::uint32_t common = Flag(in.nf2, 23) | Flag(in.nf3, 24) | Flag(in.nf4, 25) |
                                 Flag(in.nf5, 26) | std::uint32_t{in.nf_bits} << 28;
    if (in.nf8) {
        return common | Flag(in.nf11, 29) | Flag(in.nf10, 30) | Flag(true, 31);
    }
    return common | Flag(in.nf6 || in.nf9, 27) | Flag(in.nf7, 30) | Flag(in.nf9, 31);
}

bool Pack(const QmapRouteNode_t& in, Id_t& id) {
    const auto rounded = [](std::int32_t distance) { return (distance + 128) >> 8; };
    const bool hasNode = id.qid_kind == gcRouteNode && in.node_id != in.cNoNode;
    id.qid_w0 = in.map_id | (in.nf9 ? 0 : std::uint32_t{in.map_id_hi} << 28);
    id.qid_w4 = in.link_id | Flag(hasNode && in.nf1, 22) | PackedFlags(in);
    id.qid_b9 = in.maneuver;
    Split24(hasNode ? in.node_id : rounded(in.along_dist), id.qid_b10, id.qid_h12);
    Split24(rounded(in.sublink_len), id.qid_b11, id.qid_h14);
    return IsRouteNode(id.qid_kind);
}

QmapRouteNode_t UnpackRouteNode(const Id_t& id) {
    constexpr std::int32_t cUnknownDistance = 0xFFFFFF;
    const auto flag = [&id](unsigned bit) { return Bit(id.qid_w4, bit); };
    const bool hasNode = id.qid_kind == gcRouteNode;

    QmapRouteNode_t out;
    out.map_id = Bits(id.qid_w0, 0, 28);
    out.map_id_hi = Bits(id.qid_w0, 28, 4);
    out.link_id = Bits(id.qid_w4, 0, 22);
    out.maneuver = id.qid_b9;
    out.node_id = hasNode ? Joined24(id.qid_b10, id.qid_h12) : out.cNoNode;
    out.along_dist = hasNode ? cUnknownDistance : JoinedUpper24(id.qid_b10, id.qid_h12);
    out.sublink_len = JoinedUpper24(id.qid_b11, id.qid_h14);
    out.nf1 = hasNode && flag(22);
    out.nf2 = flag(23);
    out.nf3 = flag(24);
    out.nf4 = flag(25);
    out.nf5 = flag(26);
    out.nf_bits = Bits(id.qid_w4, 28, 2);
    out.nf8 = flag(31);
    out.nf6 = !out.nf8 && flag(27);
    out.nf7 = !out.nf8 && flag(30);
    out.nf9 = out.nf8 && flag(27);
    out.nf10 = out.nf8 && flag(30);
    out.nf11 = out.nf8 && flag(29);
    return out;
}

bool Pack(const QmapKind43_t& in, Id_t& id) {
    id.qid_w0 = in.map_id;
    id.qid_w4 = Bits(in.x1, 0, 22) | Bits(in.x3, 0, 5) << 22 | Bits(in.x4, 0, 3) << 27 |
                Flag(Bit(in.x5, 0), 30) | Flag(Bit(in.x1, 31), 31);
    Split24(in.x2, id.qid_b9, id.qid_h12);
    Split24(in.x6, id.qid_b10, id.qid_h14);
    return id.qid_kind == in.cKind;
}

QmapKind43_t UnpackKind43(const Id_t& id) {
    QmapKind43_t out;
    out.map_id = id.qid_w0;
    out.x1 = Bits(id.qid_w4, 0, 21);
    out.x2 = Joined24(id.qid_b9, id.qid_h12);
    out.x3 = Bits(id.qid_w4, 22, 5);
    out.x4 = Bits(id.qid_w4, 27, 3);
    out.x5 = Bits(id.qid_w4, 30, 1);
    out.x6 = Joined24(id.qid_b10, id.qid_h14);
    return out;
}

bool Pack(const QmapKind44_t& in, Id_t& id) {
    id.qid_w0 = in.map_id;
    id.qid_w4 = Bits(in.x1, 16, 16) << 16 | Bits(in.x2, 16, 16);
    id.qid_b9 = in.x4;
    id.qid_b10 = Bits(in.x1, 8, 8);
    id.qid_b11 = Bits(in.x2, 8, 8);
    id.set_qid_w12(in.x3);
    return id.qid_kind == in.cKind;
}

QmapKind44_t UnpackKind44(const Id_t& id) {
    return {.map_id = id.qid_w0,
            .x1 = Bits(id.qid_w4, 16, 16) << 16 | id.qid_b10 << 8,
            .x2 = Bits(id.qid_w4, 0, 16) << 16 | id.qid_b11 << 8,
            .x3 = id.qid_w12(),
            .x4 = id.qid_b9};
}

bool HasX4(const QmapKind45_t& fields) {
    return fields.x2 == 2 || fields.x2 == 4;
}

bool Pack(const QmapKind45_t& in, Id_t& id) {
    id.qid_w0 = in.map_id;
    id.qid_w4 = in.x1;
    id.qid_b9 = in.x2 | (HasX4(in) ? in.x4 << 4 : 0);
    id.set_qid_w12(in.x3);
    return id.qid_kind == in.cKind;
}

QmapKind45_t UnpackKind45(const Id_t& id) {
    QmapKind45_t out;
    out.map_id = id.qid_w0;
    out.x1 = id.qid_w4;
    out.x2 = Bits(id.qid_b9, 0, 4);
    out.x3 = id.qid_w12();
    out.x4 = HasX4(out) ? Bits(id.qid_b9, 4, 4) : 0;
    return out;
}

MDB_bld_qmap_id_input_type Unpack(const Id_t& id) {
    if (HasPosition(id.qid_kind) || IsPoint(id.qid_kind)) {
        return UnpackFeature(id);
    }
    switch (id.qid_kind) {
        case gcPlaceOnLine:
            return UnpackLinePlace(id);
        case gcRouteNode:
        case gcRouteTurn:
            return UnpackRouteNode(id);
        case QmapKind43_t::cKind:
            return UnpackKind43(id);
        case QmapKind44_t::cKind:
            return UnpackKind44(id);
        case QmapKind45_t::cKind:
            return UnpackKind45(id);
        default:
            return {};
    }
}

}  // namespace

Status_t MDB_bld_qmap_id(std::uint8_t kind, Id_t& id, const MDB_bld_qmap_id_input_type& input) {
    id = {.qid_kind = kind};
    if (std::visit([&id](const auto& fields) { return Pack(fields, id); }, input)) {
        return Status_t::Ok;
    }
    id = {.qid_w4 = gcNone};
    return Status_t::Failure;
}

Status_t MDB_extract_qmap_id(MDB_bld_qmap_id_input_type& input, const Id_t& id) {
    input = Unpack(id);
    return std::holds_alternative<std::monostate>(input) ? Status_t::Failure : Status_t::Ok;
}

}  // namespace unt
