#pragma once

#include <atomic>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "GEO/box.h"
#include "GLO/exception.h"
#include "GLO/optional.h"
#include "GLO/time.h"
#include "TDB/product/copyright.h"
#include "TDB/product/pelagrid_metadata.h"
#include "TDB/product/product_info.h"
#include "TDB/product/region_dir.h"
#include "TDB/product/region_names.h"
#include "TDB/types.h"

namespace gdi {
struct Rect_t;
}
namespace mpl {
class Map_t;
}

namespace tdb {

// A map product: where its files are, and all that its product file (.tdb) says.
//
// It is filled once, by a constructor, `Read` or `ReadCardProduct`, and may then be used from any
// thread. Copies share the region directory.
class Product_t {
public:
    class UnsupportedFormatVersion_t : public glo::Exception_t {
    public:
        UnsupportedFormatVersion_t(const char* sourceFile, unsigned short line)
            : Exception_t(sourceFile, line, std::wstring()) {}
    };

    static constexpr std::uint8_t cDefaultOptionValue2 = 32;
    static constexpr std::uint32_t cDefaultRouteCalculationValue = 10000;

    // The registry only carries these. Card records keep the first two.
    struct Options_t {
        bool value1 = false;
        std::uint8_t value2 = cDefaultOptionValue2;
        bool value3 = true;
        bool value4 = true;
        bool value5 = true;
        bool value6 = false;
    };

    struct SizeLimit_t {
        std::optional<std::uint32_t> width;
        std::optional<std::uint32_t> height;
    };

    // All that is known of a product on a memory card that has no product file.
    struct CardValues_t {
        std::wstring name{};
        std::uint32_t id = 0;
        std::uint32_t storedId = 0;
        Version_t version{};
        DataFormat_t dataFormat = DataFormat_t::Original;
        InstallType_t installType = InstallType_t::Card;
        MapSeries_t mapSeries = MapSeries_t::Default;
        geo::Box_t extents{};
        geo::Box_t regionExtents{};
        bool optionValue1 = false;
        bool clipResolutionFlag = false;
        bool hasElevationModel = false;
        std::int32_t codePage = gcDefaultCodePage;
        std::wstring productFolder{};
        std::wstring baseMapName{};
        std::uint8_t optionValue2 = cDefaultOptionValue2;
        Copyright_t copyrights{};
        const PelagridMetaDataIntf_t* chartMetaData = nullptr;  // the product takes a copy
    };

    explicit Product_t(std::uint32_t id);           // an empty one, named "No Map"
    explicit Product_t(const ProductInfo_t& info);  // to be filled by `Read`
    explicit Product_t(const CardValues_t& values);
    // One on a memory card that has a product file, to be filled by `Read`.
    Product_t(const std::wstring& name, std::uint32_t id, const std::wstring& productFolder,
              const std::wstring& baseMapName, const std::wstring& tdbFile, DataFormat_t dataFormat,
              InstallType_t installType, MapSeries_t mapSeries, const geo::Box_t& extents);

    // Reads a whole product file (product_file.cpp has its layout). Throws
    // BadProductInstallation_t, UnsupportedFormatVersion_t, and base::except::OutOfRange_t for a
    // latitude beyond a pole.
    void Read(bin::istream& in);

    // The record that is kept for a memory card (card_product.cpp). Reading and writing switch the
    // stream to UTF-8 and leave a failure in it. The default stands in for a base map that the card
    // lacks.
    void ReadCardProduct(bin::istream& in, const std::wstring& defaultBaseMap);
    void WriteCardProduct(bin::ostream& out) const;

    // Which product it is. The two ids differ only on cards.
    std::uint32_t Id() const { return mId; }
    std::uint32_t StoredId() const { return mStoredId; }
    std::uint16_t FamilyId() const { return FamilyIdOf(mId); }
    const std::wstring& Name() const { return mInfo.name; }
    const std::wstring& SeriesName() const { return mSeriesName; }
    Version_t Version() const { return mVersion; }
    Version_t FormatVersion() const { return mFormatVersion; }
    MapSeries_t MapSeries() const { return mMapSeries; }
    const Copyright_t& Copyrights() const { return mCopyrights; }
    // Of the products of one group, only the newest reminds the user of updates.
    const std::optional<std::uint16_t>& UpdateReminderGroup() const { return mReminderGroup; }

    // How it is installed.
    const std::wstring& ProductFolder() const { return mInfo.productFolder; }
    const std::wstring& BaseMapName() const { return mInfo.baseMapFolder; }  // a folder's path
    const std::wstring& TdbFile() const { return mInfo.tdbFile; }
    const glo::Time_t& FileTime() const { return mFileTime; }  // when that was changed
    const std::optional<Notice_t>& Notice() const { return mInfo.notice; }
    const std::vector<std::wstring>& StartupLogos() const { return mInfo.startupLogos; }
    const std::vector<std::wstring>& AboutLogos() const { return mInfo.aboutLogos; }
    const std::optional<std::wstring>& MapLogosFolder() const { return mInfo.mapLogosFolder; }
    DataFormat_t DataFormat() const { return mInfo.dataFormat; }
    InstallType_t InstallType() const { return mInfo.installType; }
    bool IsPartiallyInstalled() const { return mInfo.isPartiallyInstalled; }
    bool IsCardProduct() const { return mInfo.isCardProduct; }
    // The type of its family in the product directory, unless the product comes from a bundle.
    FileSystemType_t FileSystemType() const;

    // What its maps hold.
    const glo::SmartPtr_t<RegionDir_t>& RegionDir() const { return mRegionDir; }
    const RegionNames_t& RegionNames() const { return mRegionNames; }
    const SubRegionNames_t& SubRegionNames() const { return mSubRegionNames; }
    const geo::Box_t& Extents() const { return mExtents; }              // may be empty
    const geo::Box_t& RegionExtents() const { return mRegionExtents; }  // around its leaf regions
    geo::Box_t Extents(const mpl::Map_t& openMap) const;  // the map's when it states none
    std::int32_t CodePage() const { return mCodePage; }
    unsigned int Encoding() const { return EncodingOfCodePage(mCodePage); }
    bool HasElevationModel() const { return mHasElevationModel; }
    const PelagridMetaDataIntf_t* ChartMetaData() const { return mChartMetaData.Get(); }  // or null
    bool HasFishingContour() const;
    bool HasDynamicIsobaths() const { return false; }

    // Routes.
    bool IsRouteable() const;
    bool IsRoutingOff() const { return mIsRoutingOff; }
    bool NoRouting() const { return mNoRouting; }  // its routing data stays out of map images
    std::uint8_t RouteNodeBits() const { return mRouteNodeBits; }  // the least width of a node id
    std::uint32_t RouteCalculationValue() const { return mRouteCalculationValue; }
    bool VectorProfilingFlag() const { return mVectorProfilingFlag; }
    bool AllowVectorProfiling() const;

    // Drawing. With the flag, no clip regions are used below a map's minimum resolution.
    bool ClipResolutionFlag() const { return mClipResolutionFlag; }
    const SizeLimit_t& ScreenSizeLimit() const { return mScreenSizeLimit; }
    bool IsRestrictingScreenSize(const gdi::Rect_t& view) const;
    // The middle of the view, as large as the product allows.
    void RestrictedScreenExtents(const gdi::Rect_t& view, gdi::Rect_t& restricted) const;
    // The latitude, in degrees, at which its maps are drawn true to shape. Worked out once for each
    // object: a user's angle that is stored later counts only for others.
    double ProjectionAngle(const mpl::Map_t& map) const;
    glo::Optional_t<unsigned char> UserProjectionAngle() const;
    void UserProjectionAngle(glo::Optional_t<unsigned char> angle) const;

    // Carried for others.
    const Options_t& Options() const { return mOptions; }
    const SizeLimit_t& SizeLimitA() const { return mSizeLimitA; }
    bool FlagC() const { return mFlagC; }
    bool CardOption1() const { return mCardOption1; }
    bool CardOption2() const { return mCardOption2; }

private:
    // A copy owns a clone.
    struct OwnedMetaData_t : glo::AutoPtr<PelagridMetaDataIntf_t> {
        OwnedMetaData_t(const PelagridMetaDataIntf_t* original = nullptr)
            : AutoPtr(original != nullptr ? original->Clone() : AutoPtr()) {}
        OwnedMetaData_t(const OwnedMetaData_t& other) : OwnedMetaData_t(other.Get()) {}
        OwnedMetaData_t& operator=(OwnedMetaData_t other) {
            Reset(other.Release());
            return *this;
        }
    };

    // Not a number until it is known, and again in a copy.
    struct CachedAngle_t {
        static constexpr double cUnknown = std::numeric_limits<double>::quiet_NaN();
        CachedAngle_t() = default;
        CachedAngle_t(const CachedAngle_t&) {}
        CachedAngle_t& operator=(const CachedAngle_t&) {
            degrees = cUnknown;
            return *this;
        }
        std::atomic<double> degrees = cUnknown;
    };

    void ReadProductRecord(bin::istream& in);
    std::string ReadIdentity(bin::istream& record);
    void TakeOldProductValues(const std::wstring& name);
    void ReadOptionsAndExtents(bin::istream& record);
    void ReadLimits(bin::istream& record);
    void ReadCardFlags(bin::istream& record);
    void ReadNextRecords(bin::istream& in);
    bool IsOnTdbCard() const;

    void SetCardDefaults();
    void SetCardSizeLimit();

    ProductInfo_t mInfo;
    std::uint32_t mId = 0;
    std::uint32_t mStoredId = 0;
    Version_t mFormatVersion;
    glo::SmartPtr_t<RegionDir_t> mRegionDir = new RegionDir_t;
    std::wstring mSeriesName;
    Version_t mVersion;
    Copyright_t mCopyrights;
    Options_t mOptions;
    RegionNames_t mRegionNames;
    SubRegionNames_t mSubRegionNames;
    std::uint8_t mRouteNodeBits = 0;
    bool mClipResolutionFlag = false;
    MapSeries_t mMapSeries = MapSeries_t::Default;
    bool mNoRouting = false;
    geo::Box_t mExtents;
    geo::Box_t mRegionExtents;
    std::int32_t mCodePage = gcDefaultCodePage;
    std::uint32_t mRouteCalculationValue = cDefaultRouteCalculationValue;
    bool mHasElevationModel = false;
    bool mVectorProfilingFlag = false;
    bool mFlagC = false;
    SizeLimit_t mSizeLimitA;
    SizeLimit_t mScreenSizeLimit;
    glo::Time_t mFileTime;
    std::optional<std::uint16_t> mReminderGroup;
    bool mIsRoutingOff = false;
    bool mCardOption1 = true;
    bool mCardOption2 = false;
    OwnedMetaData_t mChartMetaData;
    mutable CachedAngle_t mProjectionAngle;
};

// Opens and reads the product's file. Throws what `Read` does; a BadProductInstallation_t names the
// product and its folder.
Product_t ReadProduct(const ProductInfo_t& info);

}  // namespace tdb
