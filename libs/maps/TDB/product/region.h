#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

#include "GEO/box.h"
#include "GLO/smart_ptr.h"

namespace bin {
class istream;
}

// A product is divided into regions: leaves, which are its maps, and composites, which group them.
namespace tdb {

class RegionDir_t;

// In semicircles, as stored: the latitude is not checked.
struct Position_t {
    std::int32_t latitude = 0;
    std::int32_t longitude = 0;

    bool operator==(const Position_t&) const = default;
};

struct BoundingBox_t {
    BoundingBox_t() = default;
    BoundingBox_t(const Position_t& northEast, const Position_t& southWest)
        : northEast(northEast), southWest(southWest) {}
    explicit BoundingBox_t(const geo::Box_t& box);  // which must not be empty

    operator geo::Box_t() const;  // throws base::except::OutOfRange_t beyond the poles

    // Touching counts. Boxes do not wrap around at 180°.
    bool Overlaps(const BoundingBox_t& other) const;
    bool operator==(const BoundingBox_t&) const = default;

    Position_t northEast;
    Position_t southWest;
};

// Stored as north, east, south and west, 32 bits each.
bin::istream& operator>>(bin::istream& in, BoundingBox_t& box);

class Region_t {
public:
    virtual ~Region_t() = default;

    virtual std::uint32_t Id() const = 0;
    virtual const std::wstring& Name() const = 0;
    virtual std::uint64_t Size() const = 0;      // in bytes
    virtual std::uint32_t ParentId() const = 0;  // 0 at the top level
    virtual std::uint32_t ProductId() const = 0;
    virtual const BoundingBox_t& BoundingBox() const = 0;

    virtual void AddSubRegion(Region_t& region) = 0;  // for composites only; it is not owned

    // Reads the content of its record, and leaves a failure in the stream.
    virtual void Read(bin::istream& record) = 0;
    virtual void Write(std::wostream& out) const = 0;  // a line of tab-separated text

    virtual bool operator<(const Region_t& other) const = 0;  // by product, then by id
};

// What all regions have. Every region's record begins with it:
//
//     u32 id, u32 parent id, bounding box, name
class AbstRegion_t : public Region_t {
public:
    std::uint32_t Id() const override { return mId; }
    const std::wstring& Name() const override { return mName; }
    std::uint32_t ParentId() const override { return mParentId; }
    std::uint32_t ProductId() const override { return mProductId; }
    const BoundingBox_t& BoundingBox() const override { return mBox; }

    void AddSubRegion(Region_t& region) override;
    void Read(bin::istream& record) override;
    void Write(std::wostream& out) const override;  // the beginning of the line
    bool operator<(const Region_t& other) const override;

protected:
    explicit AbstRegion_t(std::uint32_t productId, std::uint32_t id = 0, std::uint32_t parentId = 0,
                          const BoundingBox_t& box = {}, const std::wstring& name = {})
        : mProductId(productId), mId(id), mParentId(parentId), mBox(box), mName(name) {}

private:
    std::uint32_t mProductId;
    std::uint32_t mId;
    std::uint32_t mParentId;
    BoundingBox_t mBox;
    std::wstring mName;
};

// Copies share their sub-regions.
class CompositeRegion_t : public AbstRegion_t {
public:
    explicit CompositeRegion_t(std::uint32_t productId, std::uint32_t id = 0,
                               std::uint32_t parentId = 0, const BoundingBox_t& box = {},
                               const std::wstring& name = {});
    CompositeRegion_t(const CompositeRegion_t&);
    CompositeRegion_t& operator=(const CompositeRegion_t&);
    ~CompositeRegion_t() override;

    const RegionDir_t& SubRegions() const;  // the direct ones

    // The size of SubRegions(), where only top-level regions count: 0 for any composite of a file.
    std::uint64_t Size() const override;
    void AddSubRegion(Region_t& region) override;
    void Write(std::wostream& out) const override;

private:
    glo::SmartPtr_t<RegionDir_t> mSubRegions;
};

// A map. Its record goes on as follows, and may end after any line but the first:
//
//     u16 root file count, u16 file count N, N u32 file sizes, u8 disk
//     u8 region, u8 sub-region, u32 MDR size
//     N file names
//     u16 count, and that many further pairs of region and sub-region
//
// The files are kept only while ProductDir_t::AllowMapInstallation() is on; otherwise the size is
// 0.
class LeafRegion_t : public AbstRegion_t {
public:
    // The key of a name in SubRegionNames_t.
    struct RgnSubRgn_t {
        std::uint8_t region = 0;
        std::uint8_t subRegion = 0;
    };
    struct FileInfo_t {
        std::uint32_t size = 0;
        std::wstring name;
    };

    explicit LeafRegion_t(std::uint32_t productId) : AbstRegion_t(productId) {}

    std::uint16_t RootFileCount() const { return mRootFileCount; }
    std::uint8_t Disk() const { return mDisk; }
    const std::vector<RgnSubRgn_t>& RegionPairs() const { return mRegionPairs; }
    std::uint32_t MdrSize() const { return mMdrSize; }
    const std::vector<FileInfo_t>& Files() const { return mFiles; }

    std::uint64_t Size() const override { return mTotalSize; }
    std::uint64_t SizeOfNodFiles() const;  // the road network
    std::uint64_t SizeOfDemFiles() const;  // the elevations

    void Read(bin::istream& record) override;
    void Write(std::wostream& out) const override;

private:
    void ReadFileSizes(bin::istream& record, std::size_t count);
    void ReadFileNames(bin::istream& record, std::size_t count);
    void ReadRegionPairs(bin::istream& record, std::size_t count);
    std::uint64_t SizeOfFiles(const wchar_t* namePart) const;

    std::uint16_t mRootFileCount = 0;
    std::uint64_t mTotalSize = 0;
    std::uint8_t mDisk = 0;
    std::vector<RgnSubRgn_t> mRegionPairs;
    std::uint32_t mMdrSize = 0;
    std::vector<FileInfo_t> mFiles;
};

}  // namespace tdb
