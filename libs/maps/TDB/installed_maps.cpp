/*
 * Answers which maps of a product are installed and which products are indexed, and remembers the
 * answers for the whole process. Load compares the directory's present record with the one
 * remembered, and looks at the product's folder only when they differ or nothing is known. The
 * mutexes guard only the containers: the directory is asked and folders are searched without
 * holding them.
 */
#include "TDB/installed_maps.h"

#include <cwctype>
#include <iterator>
#include <sstream>

#include "TDB/impl/paths.h"
#include "TDB/product_dir.h"
#include "WIN/files/found_file.h"

namespace tdb {

namespace {

// A map's file is named by its id. Any other name gives 0.
std::uint32_t MapIdOf(const std::wstring& fileName) {
    std::wistringstream name(fileName);
    name.imbue(std::locale::classic());
    std::uint32_t id = 0;
    // The check for a digit keeps out signs: "-5.img" would otherwise be read into the unsigned id
    // as 4294967291. A name such as "12.img" gives 12.
    if (std::iswdigit((name >> std::ws).peek())) {
        name >> id;
    }
    return id;
}

InstalledMaps_t::Maps_t MapsOf(const Product_t& product) {
    InstalledMaps_t::Maps_t maps;
    maps.areAllInstalled = !product.IsPartiallyInstalled();
    // With an empty folder the pattern would be just "*.img" and would search the current
    // directory.
    if (!maps.areAllInstalled && !product.ProductFolder().empty()) {
        const std::wstring pattern = impl::AsFolder(product.ProductFolder()) + L"*.img";
        for (win::FoundFile_t found(pattern); found.IsValid(); ++found) {
            maps.mapIds.insert(MapIdOf(found.Name()));
        }
    }
    return maps;
}

}  // namespace

bool InstalledMaps_t::Contain(const std::uint32_t& productId, const std::uint32_t& mapId) const {
    if (productId == gcNoMapProductId) {
        return false;
    }
    const Maps_t& maps = Load(productId);
    return maps.areAllInstalled || maps.mapIds.contains(mapId);
}

const InstalledMaps_t::Maps_t& InstalledMaps_t::Load(std::uint32_t productId) const {
    const Product_t* const product = ProductDir().ProductIfAny(productId);
    if (const Maps_t* maps = Remembered(productId, product)) {
        return *maps;
    }
    try {
        return Remember(productId, {product, MapsOf(ProductDir().FindProduct(productId))});
    } catch (const glo::Exception_t&) {
        // The empty entry makes the next question about the same record answer "no map" without
        // throwing again. If the product turns up later, its record differs from the one stored
        // here and it is looked at anew.
        Remember(productId, {product, {}});
        throw;
    }
}

// Of a product that is gone, what was known last.
const InstalledMaps_t::Maps_t* InstalledMaps_t::Remembered(std::uint32_t productId,
                                                           const Product_t* product) const {
    const std::scoped_lock lock(mMutex);
    const auto [first, end] = mMaps.equal_range(productId);
    if (first == end) {
        return nullptr;
    }
    const Entry_t& last = std::prev(end)->second;
    // A different record means that the product was exchanged, and null makes Load look again.
    return product == nullptr || product == last.product ? &last.maps : nullptr;
}

const InstalledMaps_t::Maps_t& InstalledMaps_t::Remember(std::uint32_t productId,
                                                         const Entry_t& entry) const {
    const std::scoped_lock lock(mMutex);
    // A multimap puts a new entry behind those with the same key, which is why Remembered takes
    // the last one. Entries are never erased, so the references handed out stay valid after the
    // lock is released and after later additions.
    return mMaps.emplace(productId, entry)->second.maps;
}

const InstalledMaps_t& InstalledMaps() {
    // Never destroyed, so it can still be used while other static objects are being torn down.
    static const auto& maps = *new InstalledMaps_t;
    return maps;
}

bool IndexedProducts_t::IsFullyIndexed(const std::uint32_t& productId) const {
    if (productId == gcNoMapProductId) {
        return true;
    }
    std::unique_lock lock(mMutex);
    if (const auto found = mIsIndexed.find(productId); found != mIsIndexed.end()) {
        return found->second;
    }
    lock.unlock();  // the first use of the directory may show an alert
    const Product_t* const product = ProductDir().ProductIfAny(productId);
    base::Assert(product != nullptr);
    lock.lock();
    // Another thread may have marked the product while the lock was released; try_emplace then
    // keeps that value.
    return mIsIndexed.try_emplace(productId, !product->IsCardProduct()).first->second;
}

void IndexedProducts_t::MarkAsIndexed(const std::uint32_t& productId) {
    const std::scoped_lock lock(mMutex);
    // Assignment, unlike try_emplace, also replaces a false that was remembered earlier.
    mIsIndexed[productId] = true;
}

IndexedProducts_t& IndexedProducts() {
    static auto& products = *new IndexedProducts_t;
    return products;
}

}  // namespace tdb
