/*
 * Holds a pointer to the selected product and notifies listeners after it changes.
 */
#include "TDB/product_selection.h"

#include "TDB/product_dir.h"

namespace tdb {

const Product_t& ProductSelection_t::CurrentProduct() const {
    const Product_t* const product = mProduct;
    if (product == nullptr) {
        throw NoProductSelected_t(__FILE__, __LINE__);
    }
    return *product;
}

void ProductSelection_t::CurrentProduct(std::uint32_t productId) {
    if (const Product_t* current = mProduct; current != nullptr && current->Id() == productId) {
        return;
    }
    // The lookup comes first: if it throws, the old product stays selected and no listener is
    // called.
    mProduct = &ProductDir().FindProduct(productId);
    mListeners.Notify([](ProductSelectionListener_t& listener) { listener.ProductUpdate(); });
}

}  // namespace tdb
