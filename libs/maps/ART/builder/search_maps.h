#pragma once

#include <cstdint>
#include <exception>
#include <optional>
#include <vector>

#include "ART/builder/progress.h"
#include "ART/engine/calc_route.h"
#include "MPL/factory/map_caching.h"
#include "TDB/product_dir.h"
#include "THR/cancel.h"

namespace art {

// The maps of one product, as a job and the engine's search need them. All that it opens stays in
// the cache, whose factory must be on that product and have its base map open.
class SearchMaps_t {
public:
    SearchMaps_t(mpl::MapCachingIntf_t& cache, const thr::CancelRequested_t& cancelled);

    mpl::MapCachingIntf_t& Cache() const { return mCache; }
    const mpl::Map_t& BaseMap() const { return mBaseMap; }

    // The region of the routable map that has the position, 0 for the base map; none without roads
    // there.
    std::optional<std::uint32_t> RegionAt(const geo::Position_t& position);
    mpl::Map_t MapOf(std::uint32_t region);

    // The hooks of a search, which report to `progress`. Call OfferAll() or OfferOnlyBaseMap()
    // first: they choose the maps that the engine is offered.
    SearchHooks_t Hooks(Progress_t& progress);
    void OfferAll();
    void OfferOnlyBaseMap() { mOffered.clear(); }

    // The engine knows no exceptions. What was thrown while it called us comes out here, and so
    // does what kept it from the files of a sound map: it takes that for one without roads.
    void RethrowError();

private:
    struct Offer_t {
        std::uint32_t region;
        unt::MDB_bbox_type box;
    };

    template <typename Answer, typename Action>
    static Answer Guarded(void* self, Answer otherwise, Action action);
    static unt::Status_t Enumerate(bool first, unt::MDB_rte_map_info_type& map,
                                   const unt::MDB_bbox_type* startBox,
                                   const unt::MDB_bbox_type* goalBox, unt::MDB_rte_cfg_type* config,
                                   void* self);
    static std::uint8_t FindNeighbours(const scposn_type& position,
                                       const unt::MDB_rte_map_nod_info_type* known,
                                       std::span<unt::MDB_rte_nod_wa_type> buffer,
                                       std::uint16_t family, void* self);
    static unt::Status_t OpenJunctionViews(bool first, unt::MDB_jcv_wa_type& file, void* self);
    static bool TellProgress(std::uint8_t phase, const unt::MDB_rte_node_id_type* node,
                             const unt::MDB_rte_node_id_type* previous, std::uint8_t percent,
                             void* self);

    mpl::MapReference_t* Open(std::uint32_t region);
    mpl::MapReference_t* NeighbourAt(std::uint32_t region, const scposn_type& position,
                                     std::uint16_t family);
    bool OfferNext(unt::MDB_rte_map_info_type& map, const unt::MDB_bbox_type* startBox,
                   const unt::MDB_bbox_type* goalBox);

    mpl::MapCachingIntf_t& mCache;
    const mpl::MapFactory_t mFactory = mCache.MapFactory();
    const mpl::Map_t mBaseMap = mFactory.BaseMap();
    const tdb::Product_t& mProduct = tdb::ProductDir().FindProduct(mFactory.ProductId());
    const thr::CancelRequested_t& mCancelled;
    std::vector<Offer_t> mOffered;
    std::size_t mNext = 0;
    Progress_t* mProgress = nullptr;
    std::exception_ptr mError;
};

}  // namespace art
