#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "UNT/core/box.h"
#include "UNT/core/bytes.h"
#include "UNT/core/status.h"

// A restriction is any rule that the routing graph holds beside its links: a turn ban, a limit, a
// toll, a lane's connections.
namespace unt {

// Values of `restr_type`.
namespace restr_type {
inline constexpr std::uint8_t gcTollBooth = 0;
inline constexpr std::uint8_t gcNotice = 1;  // for guidance, and with subtype bit 0 a delay
inline constexpr std::uint8_t gcWait = 2;    // the subtype chooses how long
inline constexpr std::uint8_t gcDirectionOfTravel = 3;
inline constexpr std::uint8_t gcReservedUse = 4;  // a carpool lane, or a congestion charge
inline constexpr std::uint8_t gcBannedMove = 5;
inline constexpr std::uint8_t gcAccess = 6;
inline constexpr std::uint8_t gcForcedManeuver = 7;
inline constexpr std::uint8_t gcSpeedLimit = 8;
inline constexpr std::uint8_t gcVehiclesOnlyNotice = 9;
inline constexpr std::uint8_t gcToll = 10;
inline constexpr std::uint8_t gcLaneConnections = 12;
inline constexpr std::uint8_t gcLaneStretch = 13;
inline constexpr std::uint8_t gcNoManeuver = 16;
inline constexpr std::uint8_t gcTransportLimit = 17;
inline constexpr std::uint8_t gcManeuverSpan = 18;
inline constexpr std::uint8_t gcAdminSpeed = 19;  // a limit by law, rather than by a sign
inline constexpr std::uint8_t gcAvoidable = 20;
inline constexpr std::uint8_t gcTrafficControl = 21;
inline constexpr std::uint8_t gcGuidanceValue = 25;
inline constexpr std::uint8_t gcGuidanceLanes = 26;
inline constexpr std::uint8_t gcGuidanceCue = 27;
inline constexpr std::uint8_t gcEnvironmentalZone = 28;
inline constexpr std::uint8_t gcLaneMarkings = 29;
inline constexpr std::uint8_t gcLinkMark = 30;  // a curvy road
inline constexpr std::uint8_t gcPropane = 32;
inline constexpr std::uint8_t gcNearbyPoint = 33;
inline constexpr std::uint8_t gcCount = 36;  // a map may hold higher ones, which nobody reads
}  // namespace restr_type

// Of a restriction that lies on links, on all roads of a node block, or on all of the map.
enum class RestrictionLevel_t : std::uint8_t { Link = 0, Block = 1, Map = 2 };

// A place in it counts from the start of the NOD file, and tells where data lie that are read when
// they are needed. Members whose names say little are read through the functions below.
struct MDB_rte_restriction_type {
    static constexpr std::size_t cMaxNodes = 32;

    std::uint8_t restr_type = 0;
    bool restr_bit1 = false;  // its two nodes also match the other way round
    std::uint8_t restr_node_cnt = 0;
    bool restr_last_flag = false;  // belongs to a group of links that are priced together
    std::uint16_t restr_subtype = 0;
    RestrictionLevel_t restr_level = RestrictionLevel_t::Link;
    std::uint16_t restr_flags = 0;  // a bit for each access class that is exempt

    std::uint32_t restr_ofs = 0;  // of one on links, in its block's area

    // 0 stands for none.
    std::uint32_t restr_dtm_pos = 0;    // when it is in force
    std::uint32_t restr_lane_pos = 0;   // lane connections
    std::uint32_t restr_xport_pos = 0;  // a transport limit
    std::uint32_t restr_mod_pos = 0;    // transport modifiers

    // In the order of travel. Link i joins node i and the next.
    std::array<std::uint32_t, cMaxNodes> restr_nodes{};
    std::array<std::uint32_t, cMaxNodes - 1> restr_links{};

    std::uint8_t restr_byte1 = 0;       // the speed of gcAdminSpeed and gcSpeedLimit
    std::uint8_t restr_byte2 = 0;       // the kind of gcTrafficControl
    std::uint8_t restr_lane_byte = 0;   // of gcGuidanceLanes: their width and count
    std::uint16_t restr_val3 = 0;       // of gcGuidanceValue; what it says is not known
    std::uint32_t restr_val1 = 0;       // of gcToll: its fee in the toll databases
    std::uint32_t restr_val2 = 0;       // of gcToll: its vignette
    std::uint32_t restr_val4 = gcNone;  // of gcGuidanceCue and gcNearbyPoint; not known either

    // Of gcGuidanceCue, which is a landmark.
    std::uint16_t restr_w1 = 0;             // its kind and rank, and which of the others are stored
    std::uint16_t restr_w3 = 0;             // its preposition
    std::uint32_t restr_w4 = gcNone;        // its label
    std::uint32_t restr_w5_pos = gcNone;    // its names in other languages
    std::uint32_t restr_w2 = 0;             // how far away it is
    scposn_type restr_posn{gcUnsetLat, 0};  // where it stands

    std::uint8_t restr_byte4 = 0;  // of gcLaneMarkings: their count, and their place
    std::uint32_t restr_b29_pos = gcNone;
    std::uint32_t restr_propane_pos = gcNone;

    constexpr bool IsTimed() const { return restr_dtm_pos != 0; }
    constexpr bool IsBothWays() const { return restr_bit1; }
    constexpr bool IsInGroup() const { return restr_last_flag; }

    // Of gcAdminSpeed and gcSpeedLimit, as it is stored.
    constexpr std::uint8_t SpeedCode() const { return restr_byte1; }
    // Of gcTrafficControl: a stop sign, for example.
    constexpr std::uint8_t ControlKind() const { return restr_byte2; }

    // Of a toll: its fee in the toll databases, and its vignette; 0 for none.
    constexpr std::uint32_t FeeId() const { return restr_val1; }
    constexpr std::uint32_t VignetteId() const { return restr_val2; }
    // Which of the two it stores.
    constexpr bool HasVignetteId() const { return Bits(restr_subtype, 4, 4) == 6; }
    constexpr bool HasFeeId() const { return Bits(restr_subtype, 4, 4) == 7; }

    // Whether it lies on the one stretch between two nodes, in either order.
    constexpr bool Joins(std::uint32_t a, std::uint32_t b) const {
        return Leads(a, b) || Leads(b, a);
    }
    constexpr bool Joins(std::uint32_t a, std::uint32_t b, std::uint32_t link) const {
        return Joins(a, b) && restr_links[0] == link;
    }
    // Whether it lies on the one stretch between two nodes, and holds for travel from the first to
    // the second.
    constexpr bool HoldsFromTo(std::uint32_t from, std::uint32_t to) const {
        return IsBothWays() ? Joins(from, to) : Leads(from, to);
    }
    constexpr bool HoldsFromTo(std::uint32_t from, std::uint32_t to, std::uint32_t link) const {
        return HoldsFromTo(from, to) && restr_links[0] == link;
    }

    // Of a landmark. Its rank has a priority in 4 bits, and above them a class.
    constexpr std::uint8_t LandmarkKind() const { return Bits(restr_w1, 0, 2); }
    constexpr std::uint8_t LandmarkRank() const { return Bits(restr_w1, 2, 6); }
    constexpr std::uint32_t LandmarkDistance() const { return restr_w2; }
    constexpr std::uint16_t PrepositionNumber() const { return restr_w3; }
    constexpr std::uint32_t LandmarkLabel() const { return restr_w4; }
    constexpr std::uint32_t LandmarkNamesPos() const { return restr_w5_pos; }  // or gcNone

private:
    constexpr bool Leads(std::uint32_t from, std::uint32_t to) const {
        return restr_node_cnt == 2 && restr_nodes[0] == from && restr_nodes[1] == to;
    }
};

// The types that a reader is to give.
struct MDB_rte_restr_type_mask_type {
    std::array<std::uint32_t, 2> words{};

    constexpr bool Has(std::uint8_t type) const {
        return type < restr_type::gcCount && Bit(words[type / 32], type % 32);
    }
    constexpr MDB_rte_restr_type_mask_type operator~() const { return {{~words[0], ~words[1]}}; }
};

constexpr MDB_rte_restr_type_mask_type MDB_rte_restr_type_mask_create_for_type_array(
    std::span<const std::uint8_t> types) {
    MDB_rte_restr_type_mask_type mask;
    for (const std::uint8_t type : types) {
        if (type < restr_type::gcCount) {
            mask.words[type / 32] |= 1U << type % 32;
        } else {
            MDB_utl_assert_impl(false);
        }
    }
    return mask;
}

constexpr MDB_rte_restr_type_mask_type MDB_rte_restr_type_mask_create_for_single_type(
    std::uint8_t type) {
    return MDB_rte_restr_type_mask_create_for_type_array({&type, 1});
}

inline constexpr MDB_rte_restr_type_mask_type MDB_rte_restr_type_mask_all =
    ~MDB_rte_restr_type_mask_type{};
inline constexpr MDB_rte_restr_type_mask_type MDB_rte_restr_type_mask_guidance_only =
    MDB_rte_restr_type_mask_create_for_type_array(
        std::to_array<std::uint8_t>({7, 12, 13, 16, 18, 21, 25, 26, 27}));
inline constexpr MDB_rte_restr_type_mask_type MDB_rte_restr_type_mask_calc_only =
    ~MDB_rte_restr_type_mask_guidance_only;

}  // namespace unt
