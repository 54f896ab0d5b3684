#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "GLO/auto_ptr.h"

namespace bin {
class istream;
class ostream;
}  // namespace bin

namespace tdb {

// What a set of Pelagrid marine charts holds. It travels with a product on a memory card.
class PelagridMetaDataIntf_t {
public:
    struct DynamicIsobathData_t {
        std::uint16_t key = 0;
        std::uint8_t first = 0;
        std::uint8_t second = 0;

        bool operator==(const DynamicIsobathData_t&) const = default;
    };
    struct DemLayerData_t {
        std::uint8_t first = 0;
        std::uint32_t second = 0;

        bool operator==(const DemLayerData_t&) const = default;
    };

    virtual ~PelagridMetaDataIntf_t() = default;

    virtual void Clear() = 0;
    virtual glo::AutoPtr<PelagridMetaDataIntf_t> Clone() const = 0;
    virtual bool IsPelagridMetaData() const = 0;
    virtual bool IsOldPelagridMetaData() const = 0;

    virtual void Read(bin::istream& in) = 0;  // what was read before a failure stays
    virtual void Write(bin::ostream& out) const = 0;

    virtual bool HasMapsetFullCoverage() const = 0;
    virtual bool HasSatelliteImagery() const = 0;
    virtual bool HasDem() const = 0;
    virtual bool HasAutoguidance() const = 0;
    virtual bool HasFishingContour() const = 0;
    virtual bool HasValueAddedInfo() const = 0;
    virtual bool HasAdvancedTextAttributes() const = 0;
    virtual bool HasMixedScaleImagery() const = 0;
    virtual bool HasDynamicIsobaths() const = 0;

    // Only the current version has this and the three below; asking the old one ends the process.
    virtual std::uint8_t MinResolution() const = 0;
    virtual std::uint8_t MaxResolution() const = 0;
    virtual const std::vector<DynamicIsobathData_t>& DynamicIsobaths() const = 0;  // by key
    virtual const std::vector<DemLayerData_t>& DemLayers() const = 0;
};

// The feature flags of both versions. Bits without a name are kept.
class PelagridMetaDataBase_t : public PelagridMetaDataIntf_t {
public:
    void Clear() override { mFlags = 0; }

    bool HasMapsetFullCoverage() const override { return HasBit(0); }
    bool HasSatelliteImagery() const override { return HasBit(1); }
    bool HasDem() const override { return HasBit(2); }
    bool HasAutoguidance() const override { return HasBit(3); }
    bool HasFishingContour() const override { return HasBit(4); }
    bool HasValueAddedInfo() const override { return HasBit(5); }
    bool HasAdvancedTextAttributes() const override { return HasBit(9); }
    bool HasMixedScaleImagery() const override { return HasBit(10); }
    bool HasDynamicIsobaths() const override { return HasBit(11); }

protected:
    std::uint32_t mFlags = 0;

private:
    bool HasBit(int bit) const { return (mFlags >> bit & 1) != 0; }
};

// Stored as:
//
//     u32 flags, u8 minimum resolution, u8 maximum resolution
//     u8 count, and that many isobaths: u16 key, u8, u8
//     u8 count, and that many layers: u8, u32
class PelagridMetaData_t : public PelagridMetaDataBase_t {
public:
    PelagridMetaData_t() = default;
    // Of two isobaths with one key the first stays, here and when reading.
    PelagridMetaData_t(std::uint32_t flags, std::uint8_t minResolution, std::uint8_t maxResolution,
                       std::vector<DynamicIsobathData_t> isobaths,
                       std::vector<DemLayerData_t> layers);

    void Clear() override { *this = {}; }
    glo::AutoPtr<PelagridMetaDataIntf_t> Clone() const override;
    bool IsPelagridMetaData() const override { return true; }
    bool IsOldPelagridMetaData() const override { return false; }

    void Read(bin::istream& in) override;
    // Throws base::except::OutOfRange_t, and writes nothing, when a list is too long for its count.
    void Write(bin::ostream& out) const override;

    std::uint8_t MinResolution() const override { return mMinResolution; }
    std::uint8_t MaxResolution() const override { return mMaxResolution; }
    const std::vector<DynamicIsobathData_t>& DynamicIsobaths() const override { return mIsobaths; }
    const std::vector<DemLayerData_t>& DemLayers() const override { return mLayers; }

private:
    std::uint8_t mMinResolution = 0;
    std::uint8_t mMaxResolution = 0;
    std::vector<DynamicIsobathData_t> mIsobaths;
    std::vector<DemLayerData_t> mLayers;
};

// Stored as three u16, which are only kept, and u32 flags.
class OldPelagridMetaData_t : public PelagridMetaDataBase_t {
public:
    void Clear() override { *this = {}; }
    glo::AutoPtr<PelagridMetaDataIntf_t> Clone() const override;
    bool IsPelagridMetaData() const override { return false; }
    bool IsOldPelagridMetaData() const override { return true; }

    void Read(bin::istream& in) override;
    void Write(bin::ostream& out) const override;

    bool HasAdvancedTextAttributes() const override { return false; }
    bool HasMixedScaleImagery() const override { return false; }
    bool HasDynamicIsobaths() const override { return false; }

    std::uint8_t MinResolution() const override { base::Unreachable(); }
    std::uint8_t MaxResolution() const override { base::Unreachable(); }
    const std::vector<DynamicIsobathData_t>& DynamicIsobaths() const override {
        base::Unreachable();
    }
    const std::vector<DemLayerData_t>& DemLayers() const override { base::Unreachable(); }

private:
    std::array<std::uint16_t, 3> mValues{};
};

}  // namespace tdb
