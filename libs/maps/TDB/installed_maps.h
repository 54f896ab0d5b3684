#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <set>

// What is remembered about the products of the directory. May be used from any thread.
namespace tdb {

class Product_t;

// Which maps of a product are on this computer. Each product is looked at once, and anew when it
// was exchanged.
class InstalledMaps_t {
public:
    struct Maps_t {
        bool areAllInstalled = false;
        std::set<std::uint32_t> mapIds;  // when not all are installed
    };

    // The first question about an unknown product throws ProductDir_t::ProductNotFound_t. From then
    // on it has no installed map.
    bool Contain(const std::uint32_t& productId, const std::uint32_t& mapId) const;
    const Maps_t& Load(std::uint32_t productId) const;

private:
    struct Entry_t {
        const Product_t* product = nullptr;  // the directory's record: an exchanged one has another
        Maps_t maps;
    };

    const Maps_t* Remembered(std::uint32_t productId, const Product_t* product) const;
    const Maps_t& Remember(std::uint32_t productId, const Entry_t& entry) const;

    mutable std::mutex mMutex;
    mutable std::multimap<std::uint32_t, Entry_t> mMaps;  // an entry never changes; the last counts
};

const InstalledMaps_t& InstalledMaps();

// Which products have a search index for all their maps: installed ones do, those on cards only
// when they are marked.
class IndexedProducts_t {
public:
    // Unless it was marked or asked for before, the product must be in the directory.
    bool IsFullyIndexed(const std::uint32_t& productId) const;
    void MarkAsIndexed(const std::uint32_t& productId);

private:
    mutable std::mutex mMutex;
    mutable std::map<std::uint32_t, bool> mIsIndexed;
};

IndexedProducts_t& IndexedProducts();

}  // namespace tdb
