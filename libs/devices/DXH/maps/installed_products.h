#pragma once

#include "TDB/exception.h"
#include "TDB/product_dir.h"

// Installed map products by id; null for one that is not installed. A computer without any can
// still use a device.
namespace dxh {

inline const tdb::Product_t* InstalledProduct(std::uint32_t productId) {
    try {
        return tdb::ProductDir().ProductIfAny(productId);
    } catch (const tdb::NoProductsInstalled_t&) {
        return nullptr;
    }
}

inline const tdb::Family_t* InstalledFamily(std::uint32_t productId) {
    try {
        return tdb::ProductDir().FamilyIfAny(tdb::FamilyIdOf(productId));
    } catch (const tdb::NoProductsInstalled_t&) {
        return nullptr;
    }
}

}  // namespace dxh
