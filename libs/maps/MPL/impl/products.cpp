/*
 * Looks up families and products by id, and turns the exception for an empty installation into a
 * null pointer, while other exceptions pass through.
 */
#include "MPL/impl/products.h"

#include "TDB/product_dir.h"

namespace mpl::impl {
namespace {

const tdb::ProductDir_t* DirectoryIfAny() {
    try {
        return &tdb::ProductDir();
    } catch (const tdb::NoProductsInstalled_t&) {
        return nullptr;
    }
}

}  // namespace

const tdb::Family_t* FamilyIfAny(std::uint16_t id) {
    const tdb::ProductDir_t* directory = DirectoryIfAny();
    return directory != nullptr ? directory->FamilyIfAny(id) : nullptr;
}

const tdb::Product_t* ProductIfAny(std::uint32_t id) {
    const tdb::ProductDir_t* directory = DirectoryIfAny();
    return directory != nullptr ? directory->ProductIfAny(id) : nullptr;
}

bool IsInstalled(const tdb::Family_t& family) {
    // Compares addresses, because the id alone may by now lead to a newer record.
    return FamilyIfAny(family.Id()) == &family;
}

}  // namespace mpl::impl
