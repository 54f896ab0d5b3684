#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "GLO/auto_ptr.h"
#include "TDB/exception.h"
#include "TDB/product/family.h"
#include "TDB/product/product.h"
#include "TDB/versioned_product.h"
#include "THR/listeners.h"

namespace tdb {

// Called on the thread that makes the change. It may use the directory, and add or remove
// listeners. It must not wait for another thread that makes a change or removes this listener,
// since that one waits for it.
class ProductDirListener_t {
public:
    virtual ~ProductDirListener_t() = default;
    virtual void ProductDirUpdate() = 0;                              // after any change
    virtual void ProductRemoved(const std::uint32_t& productId) = 0;  // just before it goes
};

class ProductFilterIntf_t {
public:
    virtual ~ProductFilterIntf_t() = default;
    virtual bool IsAllowed(const Product_t& product) = 0;
};

// All map products and their families, by id: the installed ones, and those of memory cards.
//
// May be used from any thread; changes take turns, and reading goes on meanwhile. A product or
// family that was handed out stays valid as long as the directory, also after it was removed.
class ProductDir_t : public glo::NonCopyable_t {
public:
    class ProductNotFound_t : public glo::Exception_t {
    public:
        ProductNotFound_t(const char* sourceFile, unsigned short line, std::uint32_t id)
            : Exception_t(sourceFile, line, L"Product " + std::to_wstring(id) + L" not found.\n") {}
    };

    // Three switches of the process, all off at first. Set them before the first use.
    //
    // With AllowNoMap the directory holds NoMapProduct(), and needs no other product.
    static bool AllowNoMap() { return mAllowNoMap; }
    static void AllowNoMap(bool allow) { mAllowNoMap = allow; }
    // A switch of the process, off at first: leaf regions keep their lists of files.
    static bool AllowMapInstallation() { return mAllowMapInstallation; }
    static void AllowMapInstallation(bool allow) { mAllowMapInstallation = allow; }
    // A switch of the process, off at first: a product that cannot be read is logged and left out.
    // For programs that have more important things to do than maps.
    static bool SkipDamagedProducts() { return mSkipDamagedProducts; }
    static void SkipDamagedProducts(bool skip) { mSkipDamagedProducts = skip; }

    // Reads all product files. Throws NoProductsInstalled_t, and what ReadProduct() throws.
    ProductDir_t(const Families_t& families, const ProductInfos_t& products);

    // Throws ProductNotFound_t, as FindFamily() does.
    const Product_t& FindProduct(std::uint32_t id) const;
    const Family_t& FindFamily(std::uint16_t id) const;
    // Null when there is none.
    const Product_t* ProductIfAny(std::uint32_t id) const;
    const Family_t* FamilyIfAny(std::uint16_t id) const;
    bool HasProduct(std::uint32_t id) const { return ProductIfAny(id) != nullptr; }

    // The products that are there at this moment, by ascending id.
    std::vector<const Product_t*> Products() const;
    std::vector<const Family_t*> Families() const;

    // Does nothing when the id is taken, or the filter refuses it. A family that is there stays.
    void AddProduct(const Family_t& family, const Product_t& product);
    // Removes its family too, even when that has other products. Throws NoProductsInstalled_t
    // afterwards when no product is left that the program may run with.
    void RemoveProduct(std::uint32_t id);

    // Takes the filter over, and removes the products that it refuses. An empty one allows all.
    void ApplyFilter(glo::AutoPtr<ProductFilterIntf_t>& filter);
    bool IsProductAllowed(const Product_t& product) const;

    // Listeners are not owned. Removing one waits for a call to it on another thread; after that it
    // is called no more.
    void AddListener(ProductDirListener_t* listener) const { mListeners.Add(listener); }
    void RemoveListener(ProductDirListener_t* listener) const { mListeners.Remove(listener); }

    // Appends the products whose user should be reminded of an update. Whoever shows the reminder
    // calls Registry_t::SetProductNagDate.
    void GetProductsToNag(std::vector<std::uint32_t>& productIds) const;
    void GetVersionedProducts(VersionedProducts_t& products) const;

private:
    void Load(std::uint32_t id, const ProductInfo_t& info);
    bool Insert(const Family_t& family, const Product_t& product);
    bool Retire(std::uint32_t id);
    void NotifyOfUpdate();

    static inline std::atomic<bool> mAllowNoMap = false;
    static inline std::atomic<bool> mAllowMapInstallation = false;
    static inline std::atomic<bool> mSkipDamagedProducts = false;

    using Products_t = std::map<std::uint32_t, Product_t>;

    // Held through a whole change, or a product could pass the old filter and miss the new one.
    std::recursive_mutex mChanging;
    mutable std::mutex mMutex;  // for the tables; never held while a listener or filter is called
    Families_t mFamilies;
    Products_t mProducts;
    std::vector<Families_t::node_type> mRemovedFamilies;
    std::vector<Products_t::node_type> mRemovedProducts;
    std::shared_ptr<ProductFilterIntf_t> mFilter;
    mutable thr::Listeners_t<ProductDirListener_t> mListeners;
};

// The directory of the installed products, built on first use. A BadProductInstallation_t goes to
// HandleBadProduct(), which ends the process. Other failures are thrown, and the next call tries
// again.
ProductDir_t& ProductDir();

// The empty product that stands for showing no map.
const Product_t& NoMapProduct();

}  // namespace tdb
