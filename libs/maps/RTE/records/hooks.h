#pragma once

#include <cstddef>
#include <cstdint>

#include "GEO/position.h"
#include "UNT/core/bytes.h"
#include "UNT/core/math/dates.h"
#include "UNT/core/status.h"

// What a caller may hang into a route search: costs and speeds of its own, and a trace. All are
// called on the search's thread, and each may be missing.
namespace unt {

struct MDB_jcv_wa_type;
struct MDB_rte_nod_wa_type;
struct MDB_uline_type;
struct MDB_work_area_type;

// A stretch of road that the caller is asked about. Nodes are the map's own.
struct MDB_dyn_cost_data_type {
    enum class Answer_t : std::uint8_t { NewSpeed = 0, Blocked = 1, Unchanged = 2 };

    void* context = nullptr;
    const MDB_rte_nod_wa_type* map = nullptr;
    std::uint8_t speed_class = 0;
    bool forward = false;     // the search travels from `from_node` to `to_node`
    bool pedestrian = false;  // the configuration's `dyn_cost_ped` is clear
    std::uint32_t link_id = gcNone;
    std::uint32_t seconds = 0;  // that it takes without the caller's knowledge
    std::uint32_t from_node = gcNone, to_node = gcNone;
    std::uint16_t from_point = 0xFFFF, to_point = 0xFFFF;  // of the link's shape, where known
    scposn_type from_posn{}, to_posn{};
    const date_type* depart_date = nullptr;
    const time_type* depart_time = nullptr;
    std::int32_t cos_lat = 0;
    MDB_uline_type* line = nullptr;  // this and `map_wa` are room to work in
    MDB_work_area_type* map_wa = nullptr;
    std::uint32_t length_m = 0;
    std::uint16_t speed = 0;

    std::uint32_t distance_m = 0;  // from the start
    bool has_eta = false;
    std::uint32_t eta = 0,
                  eta_window = 0;  // the earliest arrival in internal seconds, and the span

    // What the hook for speeds fills in.
    Answer_t answer = Answer_t::Unchanged;
    std::uint16_t new_speed = 0;
};

template <typename Function>
struct Hook_t {
    Function* call = nullptr;
    void* user = nullptr;

    explicit operator bool() const { return call != nullptr; }
    auto operator()(auto&&... arguments) const { return call(arguments..., user); }
};

// Opens the product's first or next junction-view file into the work area; NotFound behind the
// last.
using JunctionViewFiles_t = Hook_t<Status_t(bool first, MDB_jcv_wa_type&, void* user)>;

struct CostHooks_t {
    void* context = nullptr;  // goes into every MDB_dyn_cost_data_type

    // Seconds more for a stretch, or -1 for the configuration's `dyn_cost_default`.
    Hook_t<std::int32_t(const MDB_dyn_cost_data_type&, void* user)> dynamic_cost{};
    // Unless it answers Ok, the record's answer does not count.
    Hook_t<Status_t(MDB_dyn_cost_data_type&, void* user)> dynamic_speed{};

    // How far a position is from what is to be kept off: 0 to 65535. `link_cost` costs by the link,
    // `distance_cost` by its length.
    Hook_t<std::uint16_t(const scposn_type&, void*user)> link_cost{}, distance_cost{};
};

enum class TraceEvent_t : std::uint32_t {
    // The driver's log.
    AttemptBegins = 0,
    AttemptEnds = 1,
    DepartureTime = 2,
    DepartureDate = 3,
    Configuration = 4,
    Request = 5,
    RouteEntry = 22,

    // OpenEntry and ClosedEntry come with an entry. The three others come before one, with a zero.
    OpenEntry = 6,
    ClosedEntry = 9,
    LostToOpenEntry = 7,
    LostToClosedEntry = 10,
    ReplacedClosedEntry = 11,

    // With an adjacency that is not taken.
    Restricted = 12,
    UTurn = 13,
    DeadEnd = 14,
    NoThroughZone = 15,
    OverCeiling = 17,
    Toll = 18,
    Ferry = 19,
    OneWay = 20,
    Avoided = 21,
};

// Tracing never changes the search.
struct RTE_trace_hook_type {
    bool enabled = false;
    bool route_entries = false;
    bool open_entries = false;
    bool closed_entries = false;
    bool refusals = false;

    // Other than 0 asks for nothing more about the same matter.
    long (*log_cb)(std::uint32_t code, const void* data, std::uint64_t size) = nullptr;
};

// Reports `data`, if there is a hook and that kind of event is wanted. Answers as `log_cb`, or 0.
template <typename Data>
long Trace(const RTE_trace_hook_type* hook, bool RTE_trace_hook_type::*kind, TraceEvent_t event,
           const Data& data) {
    const bool isWanted = hook != nullptr && hook->enabled && hook->*kind && hook->log_cb;
    return isWanted ? hook->log_cb(static_cast<std::uint32_t>(event), &data, sizeof data) : 0;
}

}  // namespace unt
