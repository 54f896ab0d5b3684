/*
 * Fills a table of map regions by id from a stream of records, ties children to their parents, and
 * answers lookups, totals and a text dump from that table. Read makes a region of each record and
 * passes it to Adopt, which takes ownership, indexes it through Insert and hangs it under its
 * parent. AddRegion goes through Insert alone, so such regions are neither owned nor linked here.
 * Linking happens as records arrive, which is why a parent has to stand before its children.
 */
#include "TDB/product/region_dir.h"

#include <ostream>

#include "BIN/record.h"
#include "TDB/exception.h"
#include "TDB/product_dir.h"

namespace tdb {

namespace {

// One product was shipped without its base map's region.
constexpr std::uint32_t cLandreliefProductId = 6;
constexpr std::uint32_t cLandreliefBaseMapRegion = 0x55C908;

std::unique_ptr<Region_t> MakeRegion(char recordType, std::uint32_t productId) {
    if (recordType == 'B') {
        return std::make_unique<CompositeRegion_t>(productId);
    }
    return std::make_unique<LeafRegion_t>(productId);
}

// Asking the directory for the name can itself fail with ProductNotFound_t. Its reason then takes
// the place of the advice, so Region() can still throw RegionNotFound_t.
std::wstring AdviceAbout(std::uint32_t productId) {
    try {
        return L"Please re-install the following map product: \nProduct Name: " +
               ProductDir().FindProduct(productId).Name();
    } catch (const ProductDir_t::ProductNotFound_t& error) {
        return error.Reason();
    }
}

}  // namespace

RegionDir_t::NeedLandreliefBasemapPatch_t::NeedLandreliefBasemapPatch_t(const char* sourceFile,
                                                                        unsigned short line)
    : RegionNotFound_t(
          sourceFile, line,
          L"Please install the Landrelief Basemap patch available on the Brelko website.") {}

void RegionDir_t::Read(bin::istream& in) {
    // Set before the first record, so a stream without any region bars AddRegion too.
    mIsOwning = true;
    bin::oldrecord_t record('\0');
    // Peeking leaves a record of another type in the stream for whoever reads next.
    while ((in.peek() == 'B' || in.peek() == 'L') && !(in >> record).fail()) {
        auto region = MakeRegion(record.type, mProductId);
        region->Read(record);
        if (record.fail()) {
            throw BadProductInstallation_t(__FILE__, __LINE__, {}, L"Error reading record");
        }
        Adopt(std::move(region));
    }
}

bool RegionDir_t::AddRegion(Region_t& region) {
    base::Assert(!mIsOwning);
    return Insert(region);
}

void RegionDir_t::Destroy() {
    // The plain pointers go before the regions they point to. mIsOwning stays as it is, so a
    // directory that has read still refuses AddRegion.
    mRegions.clear();
    mParents.clear();
    mOwned.clear();
    mSize = 0;
}

const Region_t& RegionDir_t::Region(const std::uint32_t& id) const {
    if (const auto found = mRegions.find(id); found != mRegions.end()) {
        return *found->second;
    }
    if (mProductId == cLandreliefProductId && id == cLandreliefBaseMapRegion) {
        throw NeedLandreliefBasemapPatch_t(__FILE__, __LINE__);
    }
    throw RegionNotFound_t(
        __FILE__, __LINE__,
        L"\n" + AdviceAbout(mProductId) + L"\nRegion ID: " + std::to_wstring(id));
}

std::vector<const LeafRegion_t*> RegionDir_t::Leaves() const {
    std::vector<const LeafRegion_t*> leaves;
    for (const auto& [id, region] : mRegions) {
        if (const auto* leaf = dynamic_cast<const LeafRegion_t*>(region)) {
            leaves.push_back(leaf);
        }
    }
    return leaves;
}

geo::Box_t RegionDir_t::BuildBoundingBox() const {
    geo::Box_t box;
    for (const LeafRegion_t* leaf : Leaves()) {
        box = box.Union(leaf->BoundingBox());
    }
    return box;
}

void RegionDir_t::Write(std::wostream& out) const {
    out << L"\nRegion\tID\tParent ID\tNE Lat\tNE Lon\tSW Lat\tSW Lon\tSize\tDisk\tMDR Size\t"
           L"Root File Count\tRgn,SubRgn\tFile Name,Size\n";
    for (const auto& [id, region] : mRegions) {
        region->Write(out);
    }
}

bool RegionDir_t::Insert(const Region_t& region) {
    // emplace_hint returns just an iterator, so the growth of the map tells whether the id was
    // new.
    const std::size_t before = mRegions.size();
    mRegions.emplace_hint(mRegions.end(), region.Id(), &region);  // ids mostly ascend
    const bool isNew = mRegions.size() > before;
    // With region 1 at the top and region 2 below it, only the size of region 1 is added.
    if (isNew && region.ParentId() == 0) {
        mSize += region.Size();
    }
    return isNew;
}

void RegionDir_t::Adopt(std::unique_ptr<Region_t> owned) {
    // The vector may move its unique_ptrs as it grows, but the regions stay where they are, so the
    // pointers in both maps hold.
    Region_t& region = *mOwned.emplace_back(std::move(owned));
    if (!Insert(region)) {
        throw BadProductInstallation_t(__FILE__, __LINE__, {}, L"Duplicate region");
    }
    // Leaves are not entered, so a region that names a leaf as its parent fails below just like
    // one that names an unknown id.
    if (dynamic_cast<CompositeRegion_t*>(&region) != nullptr) {
        mParents.emplace(region.Id(), &region);
    }
    if (region.ParentId() == 0) {
        return;
    }
    const auto parent = mParents.find(region.ParentId());
    if (parent == mParents.end()) {
        throw BadProductInstallation_t(__FILE__, __LINE__, {}, L"Can't find parent region");
    }
    parent->second->AddSubRegion(region);
}

}  // namespace tdb
