#pragma once

#include <atomic>
#include <cstdint>

#include "THR/listeners.h"

namespace tdb {

class Product_t;

class ProductSelectionListener_t {
public:
    virtual ~ProductSelectionListener_t() = default;
    virtual void ProductUpdate() = 0;  // on the thread that selected another product
};

// The product that a view shows. It stays selected when it leaves the directory, until another one
// is. May be used from any thread.
class ProductSelection_t {
public:
    const Product_t& CurrentProduct() const;  // throws NoProductSelected_t
    // Throws ProductDir_t::ProductNotFound_t, and then changes nothing.
    void CurrentProduct(std::uint32_t productId);

    // Listeners are treated as those of ProductDir_t are.
    void AddListener(ProductSelectionListener_t* listener) const { mListeners.Add(listener); }
    void RemoveListener(ProductSelectionListener_t* listener) const { mListeners.Remove(listener); }

private:
    std::atomic<const Product_t*> mProduct = nullptr;
    mutable thr::Listeners_t<ProductSelectionListener_t> mListeners;
};

}  // namespace tdb
