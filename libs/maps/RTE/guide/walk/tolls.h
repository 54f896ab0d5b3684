#pragma once

#include <optional>
#include <vector>

#include "RTE/guide/junction/topology.h"
#include "RTE/guide/walk/pass.h"

namespace unt::guide {

// Where a route meets tolls, zones that need a vignette, and environmental zones.
class Tolls_t {
public:
    explicit Tolls_t(Pass_t& pass) : mPass(pass) {}

    // For the stretch that leaves a node of the open map.
    Status_t Visit(const Passage_t& passage);
    // Writes the records below `top`, which moves down. Full when the toll positions don't fit;
    // zones that don't are left out.
    Status_t Store(std::byte*& top);

private:
    using Mark_t = RouteEditor_t::Mark_t;
    struct Charges_t {
        bool toll = false, congestion = false;
        std::optional<std::uint32_t> zone;
    };

    Status_t FindCharges(const Passage_t& passage, Charges_t& charges);
    Status_t HeedBooth(const Passage_t& passage, const Adj_t& back, const Adj_t& onward,
                       const MDB_rte_restriction_type& booth, Charges_t& charges);
    // NotFound for a zone, beside which nothing else counts.
    Status_t HeedCharge(const Adj_t& onward, const MDB_rte_restriction_type& rule,
                        Charges_t& charges);
    bool BeginsAnew(const Charges_t& charges) const;

    Pass_t& mPass;
    Charges_t mBefore;
    std::optional<Mark_t> mFirstToll, mFirstEnvironmentalZone;
    std::vector<std::uint32_t> mZoneIds;
    std::vector<scposn_type> mPositions;
    std::vector<Mark_t> mZoneNodes, mPositionNodes;
};

}  // namespace unt::guide
