#pragma once

#include <cstdint>

namespace tdb {
class Family_t;
class Product_t;
}  // namespace tdb

// Null when the product directory has none, and also when nothing is installed at all.
namespace mpl::impl {

const tdb::Family_t* FamilyIfAny(std::uint16_t id);
const tdb::Product_t* ProductIfAny(std::uint32_t id);

}  // namespace mpl::impl
