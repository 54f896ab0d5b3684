/*
 * Supplies the engine's route search with the maps of a product through static hooks, which get
 * the SearchMaps_t back as their user pointer. Enumerate() gives the base map first and then those
 * of mOffered that meet the start or the goal, and FindNeighbours() adds others as the search
 * reaches new places. Each hook runs inside Guarded(), which keeps the first exception in mError.
 * The order is OfferAll() or OfferOnlyBaseMap(), then Hooks(), the search, and at last
 * RethrowError(). What gets opened along the way goes into mCache.
 */
#include "ART/builder/search_maps.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "ART/engine/work_area.h"
#include "MPL/exception.h"
#include "MPL/family/junction_view.h"
#include "MPL/filters.h"
#include "MPL/host.h"
#include "MPL/map/search_criteria.h"
#include "RTE/guide/views/file.h"
#include "UNT/tile/regions/walk.h"

namespace art {

namespace {

using unt::Status_t;
using Reference_t = mpl::MapReference_t;

constexpr auto gcMaps = mpl::ContentCategory_t::Maps;

// An empty list, which is a null pointer, knows no map.
bool IsKnown(const unt::MDB_rte_map_nod_info_type* known, std::uint32_t mapId) {
    while (known != nullptr && known->map_id != mapId) {
        known = known->next;
    }
    return known != nullptr;
}

// Compares with the bounding box alone, so a map may pass that has nothing at the position.
bool IsWithin(const mpl::Map_t& map, const scposn_type& position) {
    return MDB_pnt_in_bbx(map.WorkArea().map_bbox, position);
}

// A partial map counts only within its clip regions.
bool IsCoveredBy(const mpl::Map_t& map, const geo::Position_t& position) {
    // The cheap checks come first, so that clip regions are searched only in a partial map that
    // could have the position.
    if (!IsWithin(map, scposn_type::cvt(position)) || !map.IsRouteable()) {
        return false;
    }
    if (!map.IsPartial()) {
        return true;
    }
    const mpl::SearchCriteria_t searchState(map);
    const geo::Box_t box(position, position);
    auto clipRegions =
        map.FindNrstAreas({{map.Resolution(), box, mpl::ClipRegionFilter()}, position});
    return clipRegions.begin() != clipRegions.end();
}

}  // namespace

SearchMaps_t::SearchMaps_t(mpl::MapCachingIntf_t& cache, const thr::CancelRequested_t& cancelled)
    : mCache(cache), mCancelled(cancelled) {
    if (mBaseMap.IsOpen()) {
        // The base map goes into the cache like the others, so that RethrowError(), which walks
        // the cache, asks its host too.
        glo::AutoPtr reference(new Reference_t(mBaseMap));
        mCache.Insert(reference, true);
    }
}

std::optional<std::uint32_t> SearchMaps_t::RegionAt(const geo::Position_t& position) {
    // The factory goes by boxes, which may overlap. The first region whose map opens and covers
    // the position is taken, and one that fails either test just gives way to the next.
    for (const std::uint32_t region :
         mFactory.FindRegions(geo::Box_t(position, position), gcMaps)) {
        const Reference_t* const reference = Open(region);
        if (reference != nullptr && IsCoveredBy(reference->Map(), position)) {
            return region;
        }
    }
    return mBaseMap.IsOpen() && mBaseMap.IsRouteable() ? std::optional<std::uint32_t>(0)
                                                       : std::nullopt;
}

mpl::Map_t SearchMaps_t::MapOf(std::uint32_t region) {
    // The base map also stands in for a region that does not open, so the result does not tell the
    // two cases apart.
    const Reference_t* const reference = region == 0 ? nullptr : Open(region);
    return reference == nullptr ? mBaseMap : reference->Map();
}

SearchHooks_t SearchMaps_t::Hooks(Progress_t& progress) {
    // Only the address is kept. The progress, and this object as the user pointer, must live until
    // the search is over.
    mProgress = &progress;
    return {Enumerate, FindNeighbours, OpenJunctionViews, TellProgress, this};
}

// Takes the boxes from the product's data without opening a map, which is left to OfferNext() for
// those that are needed. An earlier offer is replaced.
void SearchMaps_t::OfferAll() {
    mpl::SpatialBoxIndex_t regions;
    mpl::MapsDataFactory().LoadProductBoundingBoxes(mProduct, gcMaps, regions);
    mOffered.clear();
    for (const auto& [region, box] : regions) {
        mOffered.push_back({region, box});
    }
}

void SearchMaps_t::RethrowError() {
    if (mError) {
        // Clearing the error as it is thrown matters, because Guarded() refuses all work while one
        // is kept and the next search would get no maps.
        std::rethrow_exception(std::exchange(mError, nullptr));
    }
    // An outage of files raised no exception in a hook, so the host of each map in the cache is
    // asked.
    for (const Reference_t& reference : std::as_const(mCache)) {
        reference.UserHandle()->ThrowOutage();
    }
}

template <typename Answer, typename Action>
Answer SearchMaps_t::Guarded(void* self, Answer otherwise, Action action) {
    // After the first error a hook does nothing more and gives its fallback at once: no further
    // map, no neighbours, and false for progress. That lets the engine wind up its search, and the
    // first cause is not overwritten by later ones.
    SearchMaps_t& maps = *static_cast<SearchMaps_t*>(self);
    if (maps.mError) {
        return otherwise;
    }
    try {
        return action(maps);
    } catch (...) {
        maps.mError = std::current_exception();
        return otherwise;
    }
}

Status_t SearchMaps_t::Enumerate(bool first, unt::MDB_rte_map_info_type& map,
                                 const unt::MDB_bbox_type* startBox,
                                 const unt::MDB_bbox_type* goalBox, unt::MDB_rte_cfg_type* config,
                                 void* self) {
    constexpr std::uint16_t cOpenMaps = 40;
    return Guarded(self, Status_t::NotFound, [&](SearchMaps_t& maps) {
        if (first) {
            // Starting over here lets the same offer serve several searches.
            maps.mNext = 0;
            map = {true, maps.mBaseMap.UserHandle(), maps.mBaseMap.WorkArea().map_name,
                   maps.mBaseMap.Info()};
            config->map_cache_trim = cOpenMaps;
            return Status_t::Ok;
        }
        if (maps.OfferNext(map, startBox, goalBox)) {
            return Status_t::Ok;
        }
        // One more than the offered maps, for the base map. The limit matters in a field of 16
        // bits: with 65535 offered maps the sum 65536 would become 0.
        config->map_cache_max = static_cast<std::uint16_t>(std::min<std::size_t>(
            maps.mOffered.size() + 1, std::numeric_limits<std::uint16_t>::max()));
        return Status_t::NotFound;
    });
}

// A map that does not open is passed over. The engine opens files through the host later on, when
// the cache may have closed the map; only that of the reference is still there then.
bool SearchMaps_t::OfferNext(unt::MDB_rte_map_info_type& map, const unt::MDB_bbox_type* startBox,
                             const unt::MDB_bbox_type* goalBox) {
    while (mNext < mOffered.size()) {
        // Steps on before trying to open, so a map that fails is not tried again. With three
        // offers of which the first and third meet a box, the first call gives the first map, the
        // second passes over one and gives the third, and the next returns false.
        const Offer_t& offer = mOffered[mNext++];
        const auto meets = [&](const unt::MDB_bbox_type* box) {
            // The engine may give no box for the start or the goal, and that meets nothing.
            return box != nullptr && MDB_bbxs_ovrlp(*box, offer.box);
        };
        const Reference_t* const reference =
            meets(startBox) || meets(goalBox) ? Open(offer.region) : nullptr;
        if (reference != nullptr) {
            const mpl::Map_t opened = reference->Map();
            map = {false, reference->UserHandle(), opened.WorkArea().map_name, opened.Info()};
            return true;
        }
    }
    return false;
}

std::uint8_t SearchMaps_t::FindNeighbours(const scposn_type& position,
                                          const unt::MDB_rte_map_nod_info_type* known,
                                          std::span<unt::MDB_rte_nod_wa_type> buffer,
                                          std::uint16_t family, void* self) {
    constexpr std::uint32_t cMargin = 107173;  // a kilometre
    return Guarded(self, std::uint8_t{0}, [&](SearchMaps_t& maps) {
        // Those that hold the position come first, because small maps may be more than fit.
        std::vector<std::uint32_t> holding, others;
        const geo::Box_t box(position, cMargin, cMargin);
        for (const std::uint32_t region : maps.mFactory.FindRegions(box, gcMaps)) {
            // Only maps that hold the position count towards the limit. Ending as soon as either
            // kind filled the buffer could leave out the one map that is needed.
            if (holding.size() == buffer.size()) {
                break;
            }
            const Reference_t* const reference = maps.NeighbourAt(region, position, family);
            // What the engine has at this place already is left out, so it does not get a map
            // twice.
            if (reference != nullptr && !IsKnown(known, reference->MapId()) &&
                reference->Map().IsRouteable()) {
                (IsWithin(reference->Map(), position) ? holding : others).push_back(region);
            }
        }
        // NeighbourAt() opens a new map only if its box holds the position, so those appended here
        // were in the cache before.
        holding.insert(holding.end(), others.begin(), others.end());

        std::uint8_t count = 0;
        for (const std::uint32_t region : holding) {
            if (count == buffer.size()) {
                break;
            }
            const Reference_t* const reference = maps.NeighbourAt(region, position, family);
            // A map that cannot be had the second time takes no place in the buffer.
            if (reference != nullptr) {
                unt::MDB_rte_nod_wa_type& neighbour = buffer[count++];
                OpenRteNodWorkArea(reference->Map(), neighbour, true);
                neighbour.user_hndl = reference->UserHandle();  // outlasts the open map
            }
        }
        return count;
    });
}

// Maps that the job has already serve as they are.
Reference_t* SearchMaps_t::NeighbourAt(std::uint32_t region, const scposn_type& position,
                                       std::uint16_t family) {
    // None of the conditions below is applied to a cached map, neither the family nor the
    // position.
    if (const auto cached = mCache.find_region(region); cached != mCache.end()) {
        return &*cached;
    }
    try {
        glo::AutoPtr reference(
            new Reference_t(mCache, mProduct, gcMaps, region, unt::gcFullResolution));
        const mpl::Map_t& map = reference->Map();
        // A new map must be of the same family, hold the position, and be partial or have clip
        // regions. Only then does it enter the cache; one that was opened just to be looked at
        // stays out.
        const bool isWanted = map.Info().map_family == family && IsWithin(map, position) &&
                              (map.IsPartial() || reference->HasClipRegions());
        return isWanted ? &*mCache.Insert(reference, true) : nullptr;
    } catch (const mpl::Exception_t&) {
        return nullptr;
    }
}

Status_t SearchMaps_t::OpenJunctionViews(bool first, unt::MDB_jcv_wa_type& file, void* self) {
    return Guarded(self, Status_t::NotFound, [&](SearchMaps_t& maps) {
        // A product has one such file at most, so each call after the first ends the list.
        auto views = first ? mpl::JunctionViewFileOfProduct(maps.mProduct.Id())
                           : glo::AutoPtr<fil::FileIntf_t>();
        if (!views) {
            return Status_t::NotFound;
        }
        file.file = mpl::EngineFile(std::move(views));
        return MDB_jcv_open_wa(file);
    });
}

bool SearchMaps_t::TellProgress(std::uint8_t phase, const unt::MDB_rte_node_id_type*,
                                const unt::MDB_rte_node_id_type*, std::uint8_t percent,
                                void* self) {
    constexpr std::uint8_t cSearching = 7;
    return Guarded(self, false, [&](SearchMaps_t& maps) {
        // Asked in every phase, so a cancel need not wait for the one whose percentage is passed
        // on.
        if (maps.mCancelled()) {
            return false;
        }
        // Other phases report percentages as well, and passing them on would mix several counts in
        // one display.
        if (phase == cSearching) {
            maps.mProgress->CalculationPercentage(percent);
        }
        return true;
    });
}

// Null for one that does not open.
Reference_t* SearchMaps_t::Open(std::uint32_t region) {
    try {
        // The cache keeps the reference, and the caller gets a mere pointer to it that it must not
        // delete.
        return &mpl::UseRegion(mCache, gcMaps, region, unt::gcFullResolution, true);
    } catch (const mpl::Exception_t&) {
        return nullptr;
    }
}

}  // namespace art
