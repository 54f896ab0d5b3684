#pragma once

#include <cstdint>
#include <map>

namespace tdb {
class Family_t;
class Product_t;
}  // namespace tdb

// Null when the product directory has none, and also when nothing is installed at all.
namespace mpl::impl {

const tdb::Family_t* FamilyIfAny(std::uint16_t id);
const tdb::Product_t* ProductIfAny(std::uint32_t id);
bool IsInstalled(const tdb::Family_t& family);  // this very record of it

// What was read of families, filed under the directory's own records of them. Removing a product
// retires that record for good, so a family that comes back under the same id is read anew.
template <typename Value>
class OfFamilies_t {
public:
    // `read` is called as Value(const tdb::Family_t&) for one that is not known.
    template <typename Read>
    Value& Get(const tdb::Family_t& family, Read read) {
        std::erase_if(mValues, [](const auto& entry) { return !IsInstalled(*entry.first); });
        const auto known = mValues.find(&family);
        return known != mValues.end() ? known->second
                                      : mValues.emplace(&family, read(family)).first->second;
    }

private:
    std::map<const tdb::Family_t*, Value> mValues;
};

}  // namespace mpl::impl
