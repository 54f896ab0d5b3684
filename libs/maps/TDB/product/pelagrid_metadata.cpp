/*
 * Reads, writes and copies the chart metadata of a product in its current and its old layout. In
 * the current one, isobaths pass through SortedAndUnique whether they come from a caller or a
 * stream, so they are in key order without duplicates; layers keep the order they came in. The old
 * layout has no lists and puts its flags last instead of first.
 */
#include "TDB/product/pelagrid_metadata.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "BIN/istream.h"
#include "BIN/ostream.h"

namespace tdb {

namespace {

using Isobath_t = PelagridMetaDataIntf_t::DynamicIsobathData_t;
using Layer_t = PelagridMetaDataIntf_t::DemLayerData_t;

std::vector<Isobath_t> SortedAndUnique(std::vector<Isobath_t> isobaths) {
    // Unique removes only neighbours, so the sort must come first, and it must be stable for the
    // earliest of equal keys to survive: keys 5, 3, 5 become 3 and the first 5.
    std::ranges::stable_sort(isobaths, {}, &Isobath_t::key);
    isobaths.erase(std::ranges::unique(isobaths, {}, &Isobath_t::key).begin(), isobaths.end());
    return isobaths;
}

bin::istream& operator>>(bin::istream& in, Isobath_t& isobath) {
    return in >> isobath.key >> isobath.first >> isobath.second;
}

bin::istream& operator>>(bin::istream& in, Layer_t& layer) {
    return in >> layer.first >> layer.second;
}

template <typename Entry>
std::vector<Entry> ReadList(bin::istream& in) {
    std::vector<Entry> entries;
    std::uint8_t count = 0;
    in >> count;
    // The size is tested before the stream, so nothing past the last entry is consumed. An entry
    // that fails to read is dropped, and the list ends up shorter than its count.
    for (Entry entry; entries.size() < count && !(in >> entry).fail();) {
        entries.push_back(entry);
    }
    return entries;
}

std::uint8_t StoredCount(std::size_t count) {
    // 255 entries still fit; 256 would be stored as 0 by a plain cast.
    if (!std::in_range<std::uint8_t>(count)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"chart metadata list too long");
    }
    return static_cast<std::uint8_t>(count);
}

}  // namespace

PelagridMetaData_t::PelagridMetaData_t(std::uint32_t flags, std::uint8_t minResolution,
                                       std::uint8_t maxResolution,
                                       std::vector<DynamicIsobathData_t> isobaths,
                                       std::vector<DemLayerData_t> layers)
    : mMinResolution(minResolution),
      mMaxResolution(maxResolution),
      mIsobaths(SortedAndUnique(std::move(isobaths))),
      mLayers(std::move(layers)) {
    // A base class member, which the initializer list cannot set.
    mFlags = flags;
}

glo::AutoPtr<PelagridMetaDataIntf_t> PelagridMetaData_t::Clone() const {
    return std::make_unique<PelagridMetaData_t>(*this);
}

void PelagridMetaData_t::Read(bin::istream& in) {
    if (!in.good()) {
        return;
    }
    in >> mFlags >> mMinResolution >> mMaxResolution;
    mIsobaths = SortedAndUnique(ReadList<Isobath_t>(in));
    mLayers = ReadList<Layer_t>(in);
}

void PelagridMetaData_t::Write(bin::ostream& out) const {
    // Both counts are checked before the first output; otherwise 300 layers would be noticed only
    // after the isobaths had been written.
    const std::uint8_t isobathCount = StoredCount(mIsobaths.size());
    const std::uint8_t layerCount = StoredCount(mLayers.size());
    out << mFlags << mMinResolution << mMaxResolution << isobathCount;
    for (const Isobath_t& isobath : mIsobaths) {
        out << isobath.key << isobath.first << isobath.second;
    }
    out << layerCount;
    for (const Layer_t& layer : mLayers) {
        out << layer.first << layer.second;
    }
}

glo::AutoPtr<PelagridMetaDataIntf_t> OldPelagridMetaData_t::Clone() const {
    return std::make_unique<OldPelagridMetaData_t>(*this);
}

void OldPelagridMetaData_t::Read(bin::istream& in) {
    if (in.good()) {
        in >> mValues[0] >> mValues[1] >> mValues[2] >> mFlags;
    }
}

void OldPelagridMetaData_t::Write(bin::ostream& out) const {
    out << mValues[0] << mValues[1] << mValues[2] << mFlags;
}

}  // namespace tdb
