#pragma once

#include <cstdint>
#include <iosfwd>
#include <map>
#include <memory>
#include <vector>

#include "GLO/exception.h"
#include "GLO/smart_ptr.h"
#include "TDB/product/region.h"

namespace tdb {

// Regions by id. That of a product has read all its regions and owns them; that of a composite
// region refers to its children. Once filled it may be read from any thread.
class RegionDir_t : public glo::ThreadSafeRefCounter_t, public glo::NonCopyable_t {
public:
    // Its text tells the user what to install.
    class RegionNotFound_t : public glo::Exception_t {
    public:
        RegionNotFound_t(const char* sourceFile, unsigned short line, const std::wstring& advice)
            : Exception_t(sourceFile, line, advice) {}
    };
    class NeedLandreliefBasemapPatch_t : public RegionNotFound_t {
    public:
        NeedLandreliefBasemapPatch_t(const char* sourceFile, unsigned short line);
    };

    explicit RegionDir_t(std::uint32_t productId = 0) : mProductId(productId) {}

    std::uint32_t ProductId() const { return mProductId; }  // as the product's file stores it
    void ProductId(std::uint32_t id) { mProductId = id; }

    // Takes all 'B' (composite) and 'L' (leaf) records up to one of another type, or one that is
    // cut short. Parents come before their children. Throws BadProductInstallation_t.
    void Read(bin::istream& in);

    // For a directory that has not read any. False when the id is taken.
    bool AddRegion(Region_t& region);
    void Destroy();  // empties it

    const Region_t& Region(const std::uint32_t& id) const;  // throws RegionNotFound_t

    // Pairs of an id and a pointer to its region, by ascending id.
    auto begin() const { return mRegions.begin(); }
    auto end() const { return mRegions.end(); }
    bool empty() const { return mRegions.empty(); }
    std::vector<const LeafRegion_t*> Leaves() const;  // by ascending id

    std::uint64_t Size() const { return mSize; }  // of the regions without a parent
    std::size_t LeafRegionCount() const { return Leaves().size(); }
    geo::Box_t BuildBoundingBox() const;  // around the leaves

    void Write(std::wostream& out) const;  // a table of tab-separated text

private:
    bool Insert(const Region_t& region);
    void Adopt(std::unique_ptr<Region_t> region);

    bool mIsOwning = false;
    std::uint32_t mProductId;
    std::map<std::uint32_t, const Region_t*> mRegions;
    std::map<std::uint32_t, Region_t*> mParents;  // the owned ones that take children
    std::vector<std::unique_ptr<Region_t>> mOwned;
    std::uint64_t mSize = 0;
};

}  // namespace tdb
