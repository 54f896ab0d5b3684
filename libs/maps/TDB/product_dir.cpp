/*
 * Keeps the map products and their families in two tables, fills them from the installed files and
 * tells listeners of later changes. A change holds mChanging from start to end, but mMutex just
 * while it touches a table or the filter pointer, so filters and listeners can call back into the
 * directory. Removed entries move to side lists instead of being destroyed, which keeps pointers
 * to them valid. ProductDir() builds the one shared directory on first use.
 */
#include "TDB/product_dir.h"

#include <algorithm>
#include <functional>
#include <vector>

#include "TDB/bad_product.h"
#include "TDB/bundles/installed_products.h"
#include "TDB/reminders.h"
#include "TDB/utilities.h"
#include "base/log.h"
#include "plat/utf8.h"

namespace tdb {

namespace {

// Two old products were shipped with each other's ids.
bool AreIdsCompatible(std::uint32_t described, std::uint32_t read) {
    // Described 3 and read 2 give a minimum of 2 and a maximum of 3, so they pass in either order;
    // 2 and 4 do not.
    return described == read || (std::min(described, read) == 2 && std::max(described, read) == 3);
}

void LogLeftOut(const ProductInfo_t& info, const std::exception& error) {
    // Errors of other types carry no product name, so the one from the product's description
    // stands in.
    const auto* const damage = dynamic_cast<const BadProductInstallation_t*>(&error);
    const std::wstring name = damage != nullptr ? damage->ProductName() : info.name;
    base::system::Log(base::system::LogLevel::Error, L"Map product \"" + name + L"\" in \"" +
                                                         info.productFolder + L"\" is left out: " +
                                                         plat::ReadableWide(error.what()));
}

[[noreturn]] void FailWithoutProducts() {
    NoProductsInstalled_t error(__FILE__, __LINE__);
    error.AppendToWhat(L"No map that can be read is installed. These folders were searched:\n");
    for (const auto& [type, folder] : BundleLocations()) {
        error.AppendToWhat(folder + L"\n");
    }
    throw error;
}

template <typename Table>
const typename Table::mapped_type* Find(const Table& table, typename Table::key_type id) {
    const auto found = table.find(id);
    return found == table.end() ? nullptr : &found->second;
}

template <typename Entry>
const Entry& Required(const Entry* entry, std::uint32_t id) {
    if (entry == nullptr) {
        throw ProductDir_t::ProductNotFound_t(__FILE__, __LINE__, id);
    }
    return *entry;
}

template <typename Table>
auto EntriesOf(const Table& table) {
    // Pointers to map entries survive later insertions, so the list can be used after the caller's
    // lock is gone.
    std::vector<const typename Table::mapped_type*> entries;
    for (const auto& [id, entry] : table) {
        entries.push_back(&entry);
    }
    return entries;
}

// The entry keeps its address.
template <typename Table>
void MoveOut(Table& table, typename Table::key_type id,
             std::vector<typename Table::node_type>& removed) {
    // extract() unlinks the node without copying or destroying its entry. For an unknown id the
    // node is empty and nothing is stored.
    if (auto node = table.extract(id)) {
        removed.push_back(std::move(node));
    }
}

}  // namespace

ProductDir_t::ProductDir_t(const Families_t& families, const ProductInfos_t& products)
    : mFamilies(families) {
    for (const auto& [id, info] : products) {
        try {
            Load(id, info);
        } catch (const std::exception& error) {
            // With the switch off, the first product that fails ends the construction.
            if (!SkipDamagedProducts()) {
                throw;
            }
            LogLeftOut(info, error);
        }
    }
    // Added before the check for emptiness, so with this switch on that check cannot fail.
    if (AllowNoMap()) {
        mProducts.emplace(gcNoMapProductId, NoMapProduct());
    }
    if (mProducts.empty()) {
        FailWithoutProducts();
    }
}

const Product_t& ProductDir_t::FindProduct(std::uint32_t id) const {
    return Required(ProductIfAny(id), id);
}

const Family_t& ProductDir_t::FindFamily(std::uint16_t id) const {
    return Required(FamilyIfAny(id), id);
}

const Product_t* ProductDir_t::ProductIfAny(std::uint32_t id) const {
    const std::scoped_lock lock(mMutex);
    return Find(mProducts, id);
}

const Family_t* ProductDir_t::FamilyIfAny(std::uint16_t id) const {
    const std::scoped_lock lock(mMutex);
    return Find(mFamilies, id);
}

std::vector<const Product_t*> ProductDir_t::Products() const {
    const std::scoped_lock lock(mMutex);
    return EntriesOf(mProducts);
}

std::vector<const Family_t*> ProductDir_t::Families() const {
    const std::scoped_lock lock(mMutex);
    return EntriesOf(mFamilies);
}

void ProductDir_t::AddProduct(const Family_t& family, const Product_t& product) {
    // The filter's answer and the insertion belong to one change. The mutex is recursive, so a
    // listener may add or remove products from within its call.
    const std::scoped_lock oneChange(mChanging);
    if (IsProductAllowed(product) && Insert(family, product)) {
        NotifyOfUpdate();
    }
}

void ProductDir_t::RemoveProduct(std::uint32_t id) {
    const std::scoped_lock oneChange(mChanging);
    if (id != gcNoMapProductId) {
        // Told before Retire(), so listeners can still look the product up.
        mListeners.Notify([id](ProductDirListener_t& listener) { listener.ProductRemoved(id); });
    }
    // The product is already gone when this throws, and listeners get no ProductDirUpdate.
    if (!Retire(id)) {
        throw NoProductsInstalled_t(__FILE__, __LINE__);
    }
    NotifyOfUpdate();
}

void ProductDir_t::ApplyFilter(glo::AutoPtr<ProductFilterIntf_t>& filter) {
    const std::scoped_lock oneChange(mChanging);
    // After the swap this holds the former filter. It is declared outside the inner block, so that
    // filter is released once mMutex is free again.
    std::shared_ptr<ProductFilterIntf_t> other(filter.Release());
    {
        const std::scoped_lock lock(mMutex);
        mFilter.swap(other);
    }
    // Works on a snapshot, since RemoveProduct changes the table and the filter must be asked
    // without mMutex.
    auto refused = Products();
    std::erase_if(refused, [this](const Product_t* product) { return IsProductAllowed(*product); });
    for (const Product_t* product : refused) {
        RemoveProduct(product->Id());
    }
}

bool ProductDir_t::IsProductAllowed(const Product_t& product) const {
    std::unique_lock lock(mMutex);
    // The copied pointer keeps the filter alive while it is asked, even if another thread replaces
    // it.
    const auto filter = mFilter;
    lock.unlock();
    return !filter || filter->IsAllowed(product);
}

void ProductDir_t::GetProductsToNag(std::vector<std::uint32_t>& productIds) const {
    // The newest of a group is chosen before asking whether it is due, so an older one never steps
    // in for it.
    for (const Product_t* product : NewestOfReminderGroups(Products())) {
        if (IsDueForReminder(*product)) {
            productIds.push_back(product->Id());
        }
    }
}

void ProductDir_t::GetVersionedProducts(VersionedProducts_t& products) const {
    products.clear();
    // Where editions of one version differ by the dates in their names, the first one counts.
    std::vector<const Product_t*> latestFirst = Products();
    // "Lakes 2024-06-12" sorts before "Lakes 2024-05-12". Equal names keep the order of
    // Products(), with the lowest id first.
    std::ranges::stable_sort(latestFirst, std::ranges::greater(), &Product_t::Name);
    for (const Product_t* product : latestFirst) {
        AddProductToVersionedProducts(*product, products);
    }
}

void ProductDir_t::Load(std::uint32_t id, const ProductInfo_t& info) {
    const Product_t product = ReadProduct(info);
    if (!AreIdsCompatible(id, product.Id())) {
        throw BadProductInstallation_t(__FILE__, __LINE__, product.Name(),
                                       L"Mis-matched product IDs", info.productFolder);
    }
    // The key is the id from the file, not the described one: a product described as 3 whose file
    // says 2 is found under 2. No lock is needed, as only the constructor calls this.
    if (!mProducts.emplace(product.Id(), product).second) {
        throw BadProductInstallation_t(__FILE__, __LINE__, product.Name(), L"Duplicate product ID",
                                       info.productFolder);
    }
}

// False when the id is taken.
bool ProductDir_t::Insert(const Family_t& family, const Product_t& product) {
    const std::scoped_lock lock(mMutex);
    if (!mProducts.try_emplace(product.Id(), product).second) {
        return false;
    }
    mFamilies.try_emplace(family.Id(), family);
    return true;
}

// False when nothing is left that the program may run with.
bool ProductDir_t::Retire(std::uint32_t id) {
    const std::scoped_lock lock(mMutex);
    MoveOut(mFamilies, FamilyIdOf(id), mRemovedFamilies);
    MoveOut(mProducts, id, mRemovedProducts);
    // With the switch off, a table that holds just the no-map product has size 1 and 1 forbidden,
    // which counts as empty. With it on, 1 is more than 0 and the program may go on.
    const std::size_t forbidden = AllowNoMap() ? 0 : mProducts.count(gcNoMapProductId);
    return mProducts.size() > forbidden;
}

void ProductDir_t::NotifyOfUpdate() {
    mListeners.Notify([](ProductDirListener_t& listener) { listener.ProductDirUpdate(); });
}

ProductDir_t& ProductDir() {
    // The handler runs outside the initialisation, for which other threads would wait.
    try {
        // Never destroyed, so it can still be used while other static objects are torn down. If
        // the constructor throws, the static stays uninitialised and a later call runs it again.
        static auto& directory =
            *new ProductDir_t(InstalledProducts().FamilyInfo(), InstalledProducts().ProductInfo());
        return directory;
    } catch (const BadProductInstallation_t& error) {
        // No value is returned after this, so the handler must not come back.
        HandleBadProduct(error);
    }
}

const Product_t& NoMapProduct() {
    static const auto& product = *new Product_t(gcNoMapProductId);
    return product;
}

}  // namespace tdb
