#include "RTE/calculation/calculation.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "RTE/assembly/route_chain.h"
#include "RTE/calculation/preparation.h"
#include "RTE/calculation/relaxing.h"
#include "RTE/records/money.h"
#include "RTE/search/progress.h"
#include "RTE/tuning/heuristic_speed.h"
#include "RTE/tuning/regions.h"
#include "UNT/core/math/geometry.h"
#include "UNT/nearest/road_rules.h"

namespace unt {
namespace {

using Request_t = MDB_rte_srch_wa_type;
using Config_t = MDB_rte_cfg_type;
using Money_t = MDB_rte_monetary_cost_wa_type;

template <typename Data>
long Log(const Request_t& request, TraceEvent_t event, const Data& data) {
    const auto log = request.trace_hook.log_cb;
    return log != nullptr ? log(static_cast<std::uint32_t>(event), &data, sizeof data) : 1;
}

bool Forbids(const Config_t& cfg, std::uint8_t category) {
    return cfg.road_class_levels[category] == avoidance::gcAvoidStrongly;
}

bool ForbidsHighways(const Config_t& cfg) {
    return Forbids(cfg, road_category::gcInterstate) || Forbids(cfg, road_category::gcMajorHighway);
}

bool KeepsToSmallRoads(const Config_t& cfg) {
    return cfg.vehicle_type == vehicle::gcPedestrian || ForbidsHighways(cfg);
}

void LowerHeuristicSpeed(Config_t& cfg, std::uint8_t by) {
    cfg.heur_speed -= cfg.heur_speed > by ? by : 0;
}

// To avoid all categories alike is to avoid none.
void NormaliseRoadCategories(Config_t& cfg) {
    std::vector<std::uint8_t*> graded;
    for (std::uint8_t& level : cfg.road_class_levels) {
        if (level != avoidance::gcAvoidStrongly) {
            graded.push_back(&level);
        }
    }
    if (graded.empty()) {
        cfg.road_class_levels.fill(avoidance::gcOff);
    } else if (std::ranges::all_of(graded, [&](auto* level) { return *level == *graded[0]; })) {
        std::ranges::for_each(graded, [](auto* level) { *level = avoidance::gcOff; });
    }
}

void NormaliseUnpaved(Config_t& cfg) {
    constexpr std::uint8_t cAvoidedUnpavedLevel = 20;
    if (cfg.unpaved_level > 1) {
        cfg.unpaved_level = cAvoidedUnpavedLevel;
    }
    if (cfg.curvy_roads && MDB_rte_cfg_get_is_avoiding_unpaved(cfg)) {
        cfg.unpaved_level = avoidance::gcAvoidStrongly;
    }
}

// The caller's tolls as they were before the calculation. Only the last attempt may add to them.
class MoneyMark_t {
public:
    explicit MoneyMark_t(Money_t* money) : mMoney(money) {
        if (money != nullptr) {
            money->count_at_entry = money->items.size();
            mBefore = *money;
            mFees.assign(money->detailed_fees.begin(), money->detailed_fees.end());
        }
    }

    void Restore() const {
        if (mMoney != nullptr) {
            *mMoney = mBefore;
            std::ranges::copy(mFees, mMoney->detailed_fees.begin());
        }
    }

    void SortNewItems() const {
        if (mMoney != nullptr && mMoney->items.size() > mMoney->count_at_entry) {
            std::ranges::sort(mMoney->items);
        }
    }

private:
    Money_t* mMoney;
    Money_t mBefore;
    std::vector<MDB_detailed_fee_info_t> mFees;
};

// So many states may be closed in all searches below the level that a trip begins on, until a wish
// is broken that may open a small road. A long trip by bicycle needs that many, and without a limit
// it would take minutes to find that there is no way.
constexpr std::uint32_t gcMostClosingsBelow = 300000;

class Calculation_t {
public:
    explicit Calculation_t(Request_t& request)
        : mRequest(request),
          mCfg(*request.cfg),
          mRoom(request.buffer),
          mMoney(request.money_ids),
          mWantedLevel(mCfg.hierarchy_level),
          mLevels{0, mWantedLevel} {}
    Calculation_t(const Calculation_t&) = delete;
    Calculation_t& operator=(const Calculation_t&) = delete;
    ~Calculation_t();

    RouteCode_t Run();

private:
    struct LevelRange_t {
        std::uint8_t floor, ceiling;
    };
    // What a search on lower levels changes.
    struct Settings_t {
        std::uint8_t heur_speed;
        bool prune_when_full;
        LevelRange_t levels;
    };
    struct FirstWay_t {
        Settings_t settings;
        std::uint32_t cost;
    };
    struct Wishes_t {
        MDB_rte_cfg_type cfg;
        std::vector<Vignette_t> vignettes;
        std::uint32_t relaxed_avoids;
    };

    RouteCode_t Prepare();
    bool CopyVignettes();

    Status_t SearchUntilSettled();
    Status_t Attempt(RouteEnd_t start, RouteEnd_t destination);
    std::uint8_t UsefulLevel() const;
    std::uint32_t LongestLowLevelTrip() const;

    // These change something and answer true, if another attempt is to follow.
    bool RetryAfter(Status_t& status);
    bool RetryWithLessMemory();
    bool RetryRoundaboutRoute();
    bool IsRoundabout() const;
    bool RepeatFirstWay(Status_t status);
    bool GoDown();
    bool BreakWish(Status_t& status);
    bool RetryWithBaseMap();
    bool Relax();

    Settings_t Settings() const { return {mCfg.heur_speed, mCfg.prune_when_full, mLevels}; }
    void Restore(const Settings_t& settings);
    void GoUp();
    Wishes_t Wishes() const { return {mCfg, mVignettes, mRequest.relaxed_avoids}; }
    bool MayRestoreWishes() const { return mRequest.relaxed_avoids != 0 && !mHasLackedMemory; }
    void Take(const Wishes_t& wishes);

    bool MayFallBack() const;
    Status_t SearchFromBaseMap();
    Status_t SearchFrom(BaseMapEnds_t& ends);
    void Complete();

    bool IsInBaseMap(const MDB_rte_goal_type& goal) const {
        return mPrepared.HasBaseMap() && goal.map_id == mPrepared.base_map.map_id;
    }
    bool HasLongestLength() const { return mCfg.max_distance != gcForbidden; }
    std::uint32_t AirLine() const {
        return MDB_flat_dist(mRequest.start_info.posn, mRequest.goal_posn);
    }

    Request_t& mRequest;
    Config_t& mCfg;
    std::span<std::byte> mRoom;
    std::vector<Via_t> mVias;
    std::vector<Vignette_t> mVignettes;
    Preparation_t mPrepared;
    const MoneyMark_t mMoney;
    MDB_rte_type* mRoute = nullptr;

    const std::uint8_t mWantedLevel;
    LevelRange_t mLevels;
    std::optional<Settings_t> mBeforeGoingDown;
    std::optional<FirstWay_t> mFirstWay;  // while another is sought
    std::optional<Wishes_t> mWishes;      // before any was broken
    std::uint32_t mClosingsLeft = gcMostClosingsBelow;
    unsigned mSpeedRetries = 0;
    bool mHasRetriedOnFoot = false;
    bool mHasRetriedRoundabout = false;
    bool mHasLackedMemory = false;
    bool mIsFallbackAllowed = false;
    bool mUsesBaseMap = false;
    bool mBreaksWishesAgain = false;  // now with the base map
};

Calculation_t::~Calculation_t() {
    std::ignore = MDB_close_rte_nod_work_area(mRequest.start_nod_wa);
    std::ignore = MDB_close_rte_nod_work_area(mRequest.goal_nod_wa);
    mCfg.vignettes = nullptr;
}

RouteCode_t Calculation_t::Run() {
    if (const RouteCode_t code = Prepare(); code != RouteCode_t::Ok) {
        return code;
    }
    Status_t status = SearchUntilSettled();
    if (status == Status_t::NotFound && MayFallBack()) {
        status = SearchFromBaseMap();
    }
    if (status == Status_t::Ok) {
        Complete();
        return RouteCode_t::Ok;
    }
    mMoney.Restore();
    return status == Status_t::Full       ? RouteCode_t::OutOfMemory
           : status == Status_t::NotFound ? RouteCode_t::NoRoute
                                          : CodeOf(status);
}

RouteCode_t Calculation_t::Prepare() {
    constexpr std::size_t cViaTableHeader = 16;

    AdaptAvoidances(mCfg);
    if (mRequest.via_points.size() > gcMostVias) {
        return RouteCode_t::Failure;
    }
    for (const MDB_rte_shape_point_type& via : mRequest.via_points) {
        static_cast<MDB_rte_shape_point_type&>(mVias.emplace_back()) = via;
    }
    if (!mVias.empty() && !TakeRoom(mRoom, cViaTableHeader + mVias.size() * sizeof(Via_t))) {
        return RouteCode_t::Full;
    }
    if (const RouteCode_t code = mdb_init_route_search(mRequest, mPrepared, mRoom, mVias);
        code != RouteCode_t::Ok) {
        return code;
    }
    // The base map knows no no-through zones, and nothing of a goal that is more than a point.
    mIsFallbackAllowed = !(mPrepared.no_base_fallback && mCfg.BarsNoThroughZones()) &&
                         mRequest.ext_goal_ctx == nullptr;
    if (!mIsFallbackAllowed &&
        (IsInBaseMap(mRequest.start_goal) || IsInBaseMap(mRequest.goal_goal))) {
        return RouteCode_t::NoRoute;
    }
    const bool changesToBaseMap =
        IsInBaseMap(mRequest.start_goal) != IsInBaseMap(mRequest.goal_goal);
    mUsesBaseMap = !mPrepared.connected || changesToBaseMap;
    if (!CopyVignettes()) {
        return RouteCode_t::Full;
    }
    AdaptToTrip(mCfg, mRequest.start_info.posn, mRequest.goal_posn, mRoom.size());
    return RouteCode_t::Ok;
}

// They may have to be relaxed, and the caller's stay as they are.
bool Calculation_t::CopyVignettes() {
    if (mCfg.vignettes == nullptr) {
        return true;
    }
    if (!TakeRoom(mRoom, mCfg.vignette_count * sizeof(Vignette_t))) {
        return false;
    }
    mVignettes.assign(mCfg.vignettes, mCfg.vignettes + mCfg.vignette_count);
    mCfg.vignettes = mVignettes.data();
    return true;
}

Status_t Calculation_t::SearchUntilSettled() {
    Status_t status = Status_t::Ok;
    do {
        status = Attempt({&mRequest.start_nod_wa, &mRequest.start_goal},
                         {&mRequest.goal_nod_wa, &mRequest.goal_goal});
        if (mHasRetriedOnFoot && mCfg.hierarchy_level == mWantedLevel) {
            mCfg.ped_flag = false;
        }
    } while (RetryAfter(status));
    return status;
}

Status_t Calculation_t::Attempt(RouteEnd_t start, RouteEnd_t destination) {
    mCfg.hierarchy_level = std::min(std::max(UsefulLevel(), mLevels.floor), mLevels.ceiling);
    ++mRequest.attempts;
    if (mRequest.notify_cb != nullptr && !mCfg.detour_search) {
        mRequest.notify_cb(progress_phase::gcAttempt, nullptr, nullptr, 0, mRequest.notify_user);
    }
    mMoney.Restore();
    mRequest.join_info = {};
    mdb_reset_route_stats_for_new_calculation_attempt(&mRequest.stats);
    const bool isBelow = mBeforeGoingDown || mFirstWay;
    const std::uint32_t closedBefore = mRequest.stats.closed_nodes;

    RouteAttempt_t attempt{.start = start,
                           .destination = destination,
                           .buffer = mRoom,
                           .cfg = &mCfg,
                           .vias = mVias,
                           .most_closings = isBelow ? mClosingsLeft : gcNone,
                           .base_map = mUsesBaseMap ? &mPrepared.base_map : nullptr,
                           .stats = &mRequest.stats,
                           .trace = &mRequest.trace_hook,
                           .services = mRequest};
    if (const auto& oldRoute = mRequest.ext_goal_route; oldRoute.last_node) {
        attempt.goal_route = &*oldRoute.last_node;
        attempt.join_info = &mRequest.join_info;
        attempt.services.custom_h_cb = oldRoute.custom_h_cb;
        attempt.services.custom_h_user = oldRoute.custom_h_user;
    }
    attempt.services.jcv_cb = mRequest.jcv_cb;
    MDB_rte_log_begin_route_calc_detail(mRequest);
    const Status_t status = mdb_find_route(attempt, mRoute);
    MDB_rte_log_end_route_calc_detail(mRequest);
    if (isBelow) {
        mClosingsLeft -= std::min(mRequest.stats.closed_nodes - closedBefore, mClosingsLeft);
    }
    return status;
}

// The highest levels are made of the very roads that some trips keep off.
std::uint8_t Calculation_t::UsefulLevel() const {
    constexpr std::uint8_t cBelowMajorHighways = 2, cBelowInterstates = 3;

    if (KeepsToSmallRoads(mCfg)) {
        const bool noMajorHighways = Forbids(mCfg, road_category::gcMajorHighway);
        return std::min(mWantedLevel, noMajorHighways ? cBelowMajorHighways : cBelowInterstates);
    }
    const bool avoidsTolls =
        mCfg.toll_level == avoidance::gcAvoidStrongly || mdb_is_vignette_avoided(mCfg);
    if (!avoidsTolls || mCfg.vehicle_type == vehicle::gcBicycle ||
        mWantedLevel <= cBelowInterstates) {
        return mWantedLevel;
    }
    return AirLine() <= LongestLowLevelTrip() ? cBelowMajorHighways : cBelowInterstates;
}

// In Europe more of the major highways are toll roads, so it is worth the memory to stay below them
// for longer.
std::uint32_t Calculation_t::LongestLowLevelTrip() const {
    constexpr std::uint32_t c200Km = 21400106, c300Km = 32100106, c400Km = 42800106;
    constexpr std::size_t cAmpleRoom = 8192000;

    if (!rte_is_position_in_region(mRequest.start_info.posn, SearchRegion_t::Europe)) {
        return c200Km;
    }
    return mRoom.size() < cAmpleRoom ? c300Km : c400Km;
}

bool Calculation_t::RetryAfter(Status_t& status) {
    mHasLackedMemory |= status == Status_t::Full;
    if (mFirstWay) {
        return RepeatFirstWay(status);
    }
    switch (status) {
        case Status_t::Ok:
            return RetryRoundaboutRoute();
        case Status_t::Full:
            return (!mBeforeGoingDown && RetryWithLessMemory()) || BreakWish(status);
        case Status_t::NotFound:
            return GoDown() || BreakWish(status);
        default:
            return false;
    }
}

bool Calculation_t::RetryWithLessMemory() {
    constexpr unsigned cMostSpeedRetries = 4;
    constexpr std::uint8_t cSmallSpeedStep = 2, cLargeSpeedStep = 5;

    if (!HasMotor(mCfg.vehicle_type) && !mHasRetriedOnFoot && !mCfg.ped_flag) {
        mCfg.ped_flag = mHasRetriedOnFoot = true;
        mCfg.max_solutions += (mCfg.max_solutions + 1) / 2;
        return true;
    }
    // The costs between partitions count on ferries.
    if (mCfg.forbid_ferries && std::exchange(mCfg.use_ppd, false)) {
        return true;
    }
    if (mRequest.allow_level_memory_retry && mSpeedRetries < cMostSpeedRetries &&
        mCfg.cost_type == CostType_t::Time) {
        const bool isLast = ++mSpeedRetries == cMostSpeedRetries;
        LowerHeuristicSpeed(mCfg,
                            isLast || KeepsToSmallRoads(mCfg) ? cLargeSpeedStep : cSmallSpeedStep);
        return true;
    }
    if (mCfg.hierarchy_level < mWantedLevel) {
        mLevels.floor = mCfg.hierarchy_level + 1;
        mLevels.ceiling = std::max(mLevels.ceiling, mLevels.floor);
        return true;
    }
    return false;
}

// A route that is much longer than the air line may have missed a way over small roads. So these
// are searched too, once.
bool Calculation_t::RetryRoundaboutRoute() {
    constexpr std::uint8_t cSpeedStep = 4;

    if (mRequest.stats.highest_level == 0 || mClosingsLeft == 0 || !mVias.empty() ||
        mCfg.AcceptsRoundaboutRoutes() || !IsRoundabout() ||
        std::exchange(mHasRetriedRoundabout, true)) {
        return false;
    }
    mFirstWay = {Settings(), mRequest.stats.solution_cost};
    LowerHeuristicSpeed(mCfg, cSpeedStep);
    mCfg.prune_when_full = false;
    mLevels = {0, 0};
    return true;
}

// Compared with the air line. A second search costs little on a short trip, so there less is
// enough. Without a motor greater roads are no faster, and a search that prefers them often misses
// the way.
bool Calculation_t::IsRoundabout() const {
    constexpr std::uint64_t cShortTrip = 100000, cAllowanceMetres = 10000;

    const std::uint64_t airLine = AirLine() / gcSemicirclesPerMetre;
    const std::uint64_t most = airLine > cShortTrip          ? 2 * airLine + cAllowanceMetres
                               : HasMotor(mCfg.vehicle_type) ? 2 * airLine
                                                             : airLine * 6 / 5;
    return mRoute->total_distance > most;
}

// The second search has taken the first way's place in the buffer, but may have found none or,
// since it is in a hurry, a dearer one.
bool Calculation_t::RepeatFirstWay(Status_t status) {
    const bool isDearer = status == Status_t::Ok && mRequest.stats.solution_cost > mFirstWay->cost;
    const bool hasNone =
        status == Status_t::NotFound || (status == Status_t::Full && !mRequest.has_more_memory);
    if (!isDearer && !hasNone) {
        return false;
    }
    Restore(std::exchange(mFirstWay, std::nullopt)->settings);
    mClosingsLeft = gcNone;
    return true;
}

// Far from both ends a search keeps to greater roads. When these don't lead to the destination, it
// looks at smaller ones too. One level lower is often enough, and much quicker than the lowest.
bool Calculation_t::GoDown() {
    const std::uint8_t reached = mRequest.stats.highest_level;
    if (reached == 0 || mClosingsLeft == 0) {
        return false;
    }
    mBeforeGoingDown = mBeforeGoingDown.value_or(Settings());
    // A traveller who keeps to small roads stays a level below the highest that is allowed.
    mLevels = {0, static_cast<std::uint8_t>(KeepsToSmallRoads(mCfg) ? reached : reached - 1)};
    mCfg.prune_when_full &= !mRequest.has_more_memory;
    return true;
}

void Calculation_t::GoUp() {
    if (const auto before = std::exchange(mBeforeGoingDown, std::nullopt)) {
        Restore(*before);
    }
}

void Calculation_t::Restore(const Settings_t& settings) {
    mCfg.heur_speed = settings.heur_speed;
    mCfg.prune_when_full = settings.prune_when_full;
    mLevels = settings.levels;
}

// With more memory there may be a way that keeps all wishes. Without, they are broken on the lowest
// level, since the only way may be a small toll road; but not if that takes too much.
bool Calculation_t::BreakWish(Status_t& status) {
    if (mHasLackedMemory && mRequest.has_more_memory) {
        status = Status_t::Full;
        return false;
    }
    const bool hasGoneDown = mBeforeGoingDown.has_value();
    if (hasGoneDown && (status == Status_t::Full || mClosingsLeft == 0)) {
        mClosingsLeft = 0;
        GoUp();
    }
    if ((status == Status_t::Full || !HasLongestLength()) && (Relax() || RetryWithBaseMap())) {
        return true;
    }
    // Above there was no way, so one from the base map is still to be tried.
    status = hasGoneDown ? Status_t::NotFound : status;
    return false;
}

// It may have a way that keeps the wishes which the others had none for.
bool Calculation_t::RetryWithBaseMap() {
    if (!mPrepared.HasBaseMap() || !mIsFallbackAllowed || std::exchange(mUsesBaseMap, true)) {
        return false;
    }
    GoUp();
    if (MayRestoreWishes()) {
        Take(*mWishes);
        mBreaksWishesAgain = true;
    }
    return true;
}

// All but what was adapted to the memory.
void Calculation_t::Take(const Wishes_t& wishes) {
    MDB_rte_cfg_type cfg = wishes.cfg;
    cfg.heur_speed = mCfg.heur_speed;
    cfg.prune_when_full = mCfg.prune_when_full;
    cfg.max_solutions = mCfg.max_solutions;
    cfg.ped_flag = mCfg.ped_flag;
    cfg.use_ppd = mCfg.use_ppd;
    cfg.straight_distance = mCfg.straight_distance;
    mCfg = cfg;
    std::ranges::copy(wishes.vignettes, mVignettes.begin());
    mRequest.relaxed_avoids = wishes.relaxed_avoids;
}

bool Calculation_t::Relax() {
    if (!mWishes) {
        mWishes = Wishes();
    }
    const std::uint32_t bits = relax_avoids(mCfg, mVignettes);
    mRequest.relaxed_avoids |= bits;
    // Searches that still kept this wish may have used up all closings, and the way that it opens
    // may lead over small roads. Where the wishes are broken a second time, that would take as long
    // again.
    constexpr std::uint32_t cOnSmallRoads =
        relaxed::gcAreas | relaxed::gcFerries | relaxed::gcTolls;
    if ((bits & cOnSmallRoads) != 0 && !mBreaksWishesAgain) {
        mClosingsLeft = gcMostClosingsBelow;
    }
    return bits != 0;
}

// The base map knows nothing of the limits for large vehicles.
bool Calculation_t::MayFallBack() const {
    return mPrepared.HasBaseMap() && mIsFallbackAllowed && !HasLongestLength() &&
           !mCfg.has_dimensions &&
           !(IsInBaseMap(mRequest.start_goal) && IsInBaseMap(mRequest.goal_goal));
}

// An end may lie on roads that lead nowhere. It is moved to the base map. There may be a way from
// there that needs no wish to be broken.
Status_t Calculation_t::SearchFromBaseMap() {
    mCfg.straight_distance = 0;
    BaseMapEnds_t ends;
    if (!TakeRoom(mRoom, sizeof ends) || !SnapToBaseMap(mRequest, mPrepared, ends)) {
        return Status_t::NotFound;
    }
    GoUp();
    if (MayRestoreWishes()) {
        const Wishes_t broken = Wishes();
        Take(*mWishes);
        if (const Status_t status = SearchFrom(ends); status != Status_t::NotFound) {
            return status;
        }
        Take(broken);
    }
    return SearchFrom(ends);
}

// First the start is moved, then the destination, then both.
Status_t Calculation_t::SearchFrom(BaseMapEnds_t& ends) {
    const RouteEnd_t start{&mRequest.start_nod_wa, &mRequest.start_goal};
    const RouteEnd_t destination{&mRequest.goal_nod_wa, &mRequest.goal_goal};
    for (const auto& [movesStart, movesGoal] :
         {std::pair{true, false}, {false, true}, {true, true}}) {
        if (movesStart != movesGoal && IsInBaseMap(*(movesStart ? start : destination).goal)) {
            continue;
        }
        const Status_t status =
            Attempt(movesStart ? RouteEnd_t{&ends.map, &ends.start.goal} : start,
                    movesGoal ? RouteEnd_t{&ends.map, &ends.destination.goal} : destination);
        if (status == Status_t::NotFound ||
            (status == Status_t::Full && !mRequest.has_more_memory)) {
            continue;
        }
        if (status == Status_t::Ok && movesStart) {
            mRequest.start_goal = ends.start.goal;
            mRequest.start_snap_dist = ends.start.distance;
        }
        if (status == Status_t::Ok && movesGoal) {
            mRequest.goal_goal = ends.destination.goal;
            mRequest.goal_snap_dist = ends.destination.distance;
        }
        return status;
    }
    return Status_t::NotFound;
}

// All else took its room from the buffer's end, so the route lies where it belongs.
void Calculation_t::Complete() {
    mRequest.route = mRoute;
    mRequest.route_size = SizeOfRoute(*mRoute);
    mMoney.SortNewItems();
    if (mCfg.log_detail && mCfg.log_route_nodes()) {
        for (const MDB_rte_node_id_type& node : std::span(mRoute->nodes, mRoute->node_count)) {
            Log(mRequest, TraceEvent_t::RouteEntry, node);
        }
    }
}

}  // namespace

RouteCode_t MDB_calc_route(Request_t& request) {
    request.ClearResults();
    return request.cfg != nullptr ? Calculation_t(request).Run() : RouteCode_t::Failure;
}

void AdaptAvoidances(MDB_rte_cfg_type& cfg) {
    if (cfg.toll_level > 1) {
        cfg.toll_level = avoidance::gcAvoidStrongly;
    }
    if (cfg.curvy_roads) {
        cfg.activity_extra = 0;
    }
}

void AdaptToTrip(MDB_rte_cfg_type& cfg, const scposn_type& start, const scposn_type& destination,
                 std::size_t bufferSize) {
    mdb_determine_initial_heuristic_speed(cfg, start, destination, bufferSize);
    NormaliseRoadCategories(cfg);
    NormaliseUnpaved(cfg);
    // The costs between partitions are those of a car that takes every road.
    if (!HasMotor(cfg.vehicle_type) || ForbidsHighways(cfg)) {
        cfg.use_ppd = false;
    }
}

long MDB_rte_log_begin_route_calc_detail(const Request_t& request) {
    const Config_t& cfg = *request.cfg;
    long answer = cfg.log_detail ? Log(request, TraceEvent_t::AttemptBegins, std::uint32_t{0}) : 1;
    const auto log = [&](TraceEvent_t event, const auto* data) {
        if (answer == 0 && data != nullptr) {
            answer = Log(request, event, *data);
        }
    };
    log(TraceEvent_t::DepartureDate, cfg.depart_date);
    log(TraceEvent_t::DepartureTime, cfg.depart_time);
    log(TraceEvent_t::Configuration, &cfg);
    log(TraceEvent_t::Request, &request);
    return answer;
}

long MDB_rte_log_end_route_calc_detail(const Request_t& request) {
    return request.cfg->log_detail ? Log(request, TraceEvent_t::AttemptEnds, std::uint32_t{0}) : 1;
}

}  // namespace unt
