/*
 * Reads the regions of a product from their records and writes them as lines of a table.
 * AbstRegion_t handles the fields that all regions begin with, and LeafRegion_t calls it first and
 * then goes on in the same record, so the order of reads is the file format. Errors are not thrown
 * here but stay in the record's stream for the caller to check. Composites pass their sub-regions
 * on to a RegionDir_t.
 */
#include "TDB/product/region.h"

#include <ostream>
#include <utility>

#include "BIN/istream.h"
#include "TDB/product/region_dir.h"
#include "TDB/product_dir.h"
#include "TDB/types.h"

namespace tdb {

namespace {

// Asked before each optional part of a leaf. It is also false after a failure, so one bad field
// ends the reading.
bool HasMore(bin::istream& record) {
    return !record.fail() && record.RemainingSize() > 0;
}

// Without the separators that the stream's locale may put into numbers.
template <typename... Numbers>
void WriteColumns(std::wostream& out, Numbers... numbers) {
    ((out << std::to_wstring(numbers) << L'\t'), ...);
}

}  // namespace

BoundingBox_t::BoundingBox_t(const geo::Box_t& box)
    : northEast{box.North(), box.East()}, southWest{box.South(), box.West()} {}

BoundingBox_t::operator geo::Box_t() const {
    return {geo::Position_t(northEast.latitude, northEast.longitude),
            geo::Position_t(southWest.latitude, southWest.longitude)};
}

// Two boxes overlap when both their latitude and longitude ranges meet. A box from 170° east to
// 170° west has its east below its west, so it does not meet one at 175° to 176°.
bool BoundingBox_t::Overlaps(const BoundingBox_t& other) const {
    return other.southWest.latitude <= northEast.latitude &&
           other.northEast.latitude >= southWest.latitude &&
           other.southWest.longitude <= northEast.longitude &&
           other.northEast.longitude >= southWest.longitude;
}

bin::istream& operator>>(bin::istream& in, BoundingBox_t& box) {
    return in >> box.northEast.latitude >> box.northEast.longitude >> box.southWest.latitude >>
           box.southWest.longitude;
}

// Callers must make sure that the region is a composite, which overrides this.
void AbstRegion_t::AddSubRegion(Region_t& /*region*/) {
    base::Unreachable();
}

// The product id is not in the record; it stays as the constructor set it.
void AbstRegion_t::Read(bin::istream& record) {
    record >> mId >> mParentId >> mBox >> mName;
}

void AbstRegion_t::Write(std::wostream& out) const {
    out << mName << L'\t';
    WriteColumns(out, mId, mParentId, mBox.northEast.latitude, mBox.northEast.longitude,
                 mBox.southWest.latitude, mBox.southWest.longitude);
}

// Ids count only within one product: product 1, id 9 comes before product 2, id 1.
bool AbstRegion_t::operator<(const Region_t& other) const {
    return std::pair(mProductId, mId) < std::pair(other.ProductId(), other.Id());
}

CompositeRegion_t::CompositeRegion_t(std::uint32_t productId, std::uint32_t id,
                                     std::uint32_t parentId, const BoundingBox_t& box,
                                     const std::wstring& name)
    : AbstRegion_t(productId, id, parentId, box, name), mSubRegions(new RegionDir_t(productId)) {}

// Defined here, where RegionDir_t is complete; the header only declares it.
CompositeRegion_t::CompositeRegion_t(const CompositeRegion_t&) = default;
CompositeRegion_t& CompositeRegion_t::operator=(const CompositeRegion_t&) = default;
CompositeRegion_t::~CompositeRegion_t() = default;

const RegionDir_t& CompositeRegion_t::SubRegions() const {
    return *mSubRegions;
}

std::uint64_t CompositeRegion_t::Size() const {
    return mSubRegions->Size();
}

void CompositeRegion_t::AddSubRegion(Region_t& region) {
    mSubRegions->AddRegion(region);
}

void CompositeRegion_t::Write(std::wostream& out) const {
    AbstRegion_t::Write(out);
    out << L"\t\n";
}

// In the first routable product, the last file counts twice if there are exactly five files and
// the NOD files make up the whole size. Five NOD files of 10 bytes thus give 60, not 50. The check
// for five files also ensures that back() exists.
std::uint64_t LeafRegion_t::SizeOfNodFiles() const {
    constexpr std::size_t cFilesOfOldMap = 5;
    const std::uint64_t size = SizeOfFiles(L".NOD");
    const bool countsLastTwice = ProductId() == gcFirstRoutableProductId && size == mTotalSize &&
                                 mFiles.size() == cFilesOfOldMap;
    return countsLastTwice ? size + mFiles.back().size : size;
}

std::uint64_t LeafRegion_t::SizeOfDemFiles() const {
    return SizeOfFiles(L".DEM");
}

void LeafRegion_t::Read(bin::istream& record) {
    AbstRegion_t::Read(record);
    std::uint16_t fileCount = 0;
    if ((record >> mRootFileCount >> fileCount).fail()) {
        return;
    }
    ReadFileSizes(record, fileCount);
    record >> mDisk;
    // This first pair has no count before it, unlike the further ones at the end of the record.
    if (HasMore(record)) {
        ReadRegionPairs(record, 1);
        record >> mMdrSize;
    }
    if (HasMore(record)) {
        ReadFileNames(record, fileCount);
    }
    if (HasMore(record)) {
        std::uint16_t pairCount = 0;
        record >> pairCount;
        ReadRegionPairs(record, pairCount);
    }
}

void LeafRegion_t::Write(std::wostream& out) const {
    AbstRegion_t::Write(out);
    WriteColumns(out, mTotalSize, mDisk, mMdrSize, mRootFileCount);
    for (const RgnSubRgn_t& pair : mRegionPairs) {
        out << std::to_wstring(pair.region) << L',' << std::to_wstring(pair.subRegion) << L"; ";
    }
    out << L'\t';
    for (const FileInfo_t& file : mFiles) {
        out << file.name << L',' << std::to_wstring(file.size) << L"; ";
    }
    out << L'\n';
}

void LeafRegion_t::ReadFileSizes(bin::istream& record, std::size_t count) {
    mTotalSize = 0;
    mFiles.clear();
    // Checked before resize(), so that a damaged count cannot reserve memory for files that are
    // not there. With 40 bytes left, at most 40 / 4 = 10 sizes fit.
    if (count > record.RemainingSize() / sizeof(std::uint32_t)) {
        record.setstate(bin::ios::failbit);
        return;
    }
    // The sizes still have to be passed over, or the disk number would be read from them.
    if (!ProductDir_t::AllowMapInstallation()) {
        record.ignore(count * sizeof(std::uint32_t));
        return;
    }
    mFiles.resize(count);
    for (FileInfo_t& file : mFiles) {
        record >> file.size;
        mTotalSize += file.size;
    }
}

void LeafRegion_t::ReadFileNames(bin::istream& record, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) {
        // The list is either empty or has count entries, so the index below stays in range. Names
        // without an entry are skipped to keep the later pairs in place.
        if (mFiles.empty()) {
            record.ignore_string();
        } else {
            record >> mFiles[i].name;
        }
    }
}

void LeafRegion_t::ReadRegionPairs(bin::istream& record, std::size_t count) {
    // A pair is added only when both bytes were read, and the first failure ends the loop, however
    // large the count is.
    for (RgnSubRgn_t pair; count > 0 && !(record >> pair.region >> pair.subRegion).fail();
         --count) {
        mRegionPairs.push_back(pair);
    }
}

std::uint64_t LeafRegion_t::SizeOfFiles(const wchar_t* namePart) const {
    std::uint64_t size = 0;
    for (const FileInfo_t& file : mFiles) {
        // Finds the text anywhere in the name and minds the case: a.NOD counts, a.nod does not.
        if (file.name.find(namePart) != std::wstring::npos) {
            size += file.size;
        }
    }
    return size;
}

}  // namespace tdb
