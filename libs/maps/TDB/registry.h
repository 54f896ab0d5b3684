#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

#include "GEO/position.h"
#include "GLO/optional.h"
#include "GLO/time.h"
#include "WIN/registry.h"

namespace tdb {

struct ProductView_t {
    geo::Position_t center;
    double scale = 0;
    double angle = 0;  // degrees
};

// The user's settings for each product, by its id. May be used from any thread. Unless told
// otherwise, a stored value of the wrong kind throws win::RegError_t.
class Registry_t {
public:
    Registry_t();

    std::uint32_t MRUProduct() const;  // the one that was used last
    void MRUProduct(std::uint32_t productId);

    // What its map showed last. A stored number that is out of range reads as 0.
    std::optional<ProductView_t> ProductView(std::uint32_t productId) const;
    void ProductView(std::uint32_t productId, const geo::Position_t& center, double scale,
                     double angle);

    // Degrees, below 90; unknown when unreadable. All programs of the maker share it.
    glo::Optional_t<unsigned char> ProjectionAngle(std::uint32_t productId) const;
    void ProjectionAngle(std::uint32_t productId, glo::Optional_t<unsigned char> angle);

    unsigned char MapViewMask(std::uint32_t productId) const;  // 0 at first
    void MapViewMask(std::uint32_t productId, unsigned char mask);

    // On at first, like the bandwidth warning.
    bool ShowProductRestrictions(std::uint32_t productId) const;
    void SetProductRestrictionsMessage(std::uint32_t productId, bool show);
    bool ShowBandwidthWarning(std::uint32_t productId) const;
    void SetBandwidthWarningMessage(std::uint32_t productId, bool show);

    // When the user was last reminded of an update; none when unreadable.
    std::optional<glo::Time_t> GetProductNagDate(std::uint32_t productId) const;
    void SetProductNagDate(std::uint32_t productId);  // now

private:
    win::RegKey_t Key(std::uint32_t productId) const;
    win::RegKey_t SharedKey(std::uint32_t productId) const;

    mutable std::mutex mMutex;  // for the first member; the store has a lock of its own
    win::RegValue_t<unsigned int> mMRUProduct;
    win::RegKey_t mProducts;
    win::RegKey_t mSharedProducts;
};

Registry_t& Registry();

}  // namespace tdb
