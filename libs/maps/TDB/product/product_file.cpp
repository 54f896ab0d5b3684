// A product file is a sequence of records of the older form (BIN/record.h):
//
//     'P'        the product; always the first
//     'B', 'L'   regions (region.h)
//     'R', 'S'   names of regions and sub-regions (region_names.h)
//     'C', 'D'   copyright lines (copyright.h)
//
// Others are skipped, and so is one that the file ends in. The product record has grown over the
// years, so it may end anywhere after its first line:
//
//     u32 product id, u16 format version, name
//     u16 version, series name
//     bool, u8, 4 bools: the options; u32 unused
//     u8 route node bits
//     bool clip resolution, bool series flag, bool no routing, bounding box
//     i32 code page, of all texts in the file
//     u32 route calculation value
//     bool unused
//     bool elevation model, bool vector profiling
//     u32 width, u32 height: size limit A
//     bool flag C; u32 width, u32 height: screen size limit
//     u16 update reminder group
//     bool routing off
//     3 bools: card flags; u32 unused
//
// A read beyond the end leaves its target as it was, which is how missing fields keep their
// defaults.

#include <charconv>
#include <sstream>

#include "BIN/fstream.h"
#include "BIN/record.h"
#include "GLO/text.h"
#include "TDB/exception.h"
#include "TDB/impl/paths.h"
#include "TDB/product/product.h"
#include "TDB/product/stored_id.h"
#include "TDB/texts.h"
#include "WIN/resource.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace tdb {

namespace {

constexpr Version_t cNewestFormat{499};
constexpr std::uint32_t cBaseMapProductId = MakeProductId(2041, 1);
constexpr std::uint8_t cFirstRouteNodeBits = 24;

// Stored as 0 when there is none.
template <typename Number>
void ReadOptional(bin::istream& record, std::optional<Number>& value) {
    Number stored = 0;
    record >> stored;
    if (stored != 0) {
        value = stored;
    }
}

void Skip(bin::istream& in) {
    bin::oldrecord_t record('\0');
    in >> record;
}

struct OldProduct_t {
    std::wstring seriesName;
    Version_t version;
};

std::optional<OldProduct_t> FindOldProduct(const std::wstring& name) {
    std::istringstream table(win::LoadCustomResource(L"OldMapProducts.txt"));
    for (std::string line; std::getline(table, line);) {
        const auto fields = glo::StrTokenize(plat::ReadableWide(line), L"\t");
        if (fields.size() == 3 && !line.starts_with('#') && fields[0] == name) {
            OldProduct_t product{fields[1], {}};
            const std::string version = plat::ReadableUtf8(fields[2]);
            std::from_chars(version.data(), version.data() + version.size(),
                            product.version.hundredths);
            return product;
        }
    }
    return std::nullopt;
}

// Some products were released twice under one name.
Version_t VersionOfYear(const glo::Time_t& fileTime) {
    switch (fileTime.YearUtc()) {
        case 1998:
            return {200};
        case 1999:
            return {201};
        default:
            throw glo::Exception_t(__FILE__, __LINE__, std::wstring());
    }
}

}  // namespace

void Product_t::Read(bin::istream& in) {
    if (plat::fs::Status file; !plat::fs::GetStatus(base::file::SystemPath(TdbFile()), file)) {
        mFileTime = glo::Time_t(static_cast<long>(file.modified));
    }
    ReadProductRecord(in);
    in.encodingg(Encoding());
    mRegionDir->ProductId(mStoredId);
    while (in.peek() >= 0) {
        ReadNextRecords(in);
    }
    mRegionExtents = mRegionDir->BuildBoundingBox();
    if (mCopyrights.empty()) {
        mCopyrights.AddCopyright(gcDefaultCopyright);
    }
}

void Product_t::ReadProductRecord(bin::istream& in) {
    if (in.peek() != 'P') {
        throw BadProductInstallation_t(__FILE__, __LINE__, Name(), L"Invalid product record type");
    }
    bin::oldrecord_t record('\0');
    if ((in >> record).fail()) {
        record.setstate(bin::ios::failbit);
    }
    const std::string name = ReadIdentity(record);
    const bool isOld = record.RemainingSize() == 0;

    std::string seriesName;
    record >> mVersion.hundredths >> seriesName;
    ReadOptionsAndExtents(record);
    record >> mCodePage >> mRouteCalculationValue;
    record.ignore(sizeof(bool));
    record >> mHasElevationModel >> mVectorProfilingFlag;
    ReadLimits(record);
    ReadOptional(record, mReminderGroup);
    record >> mIsRoutingOff;
    ReadCardFlags(record);

    // Only now is their code page known.
    const std::wstring storedName = glo::wstring(name, Encoding());
    mSeriesName = glo::wstring(seriesName, Encoding());
    if (isOld) {
        TakeOldProductValues(storedName);
    }
    mInfo.name = mId == cBaseMapProductId ? Strings().BaseMapString() : storedName;
}

// Returns the bytes of the name.
std::string Product_t::ReadIdentity(bin::istream& record) {
    std::uint32_t id = 0;
    std::string name;
    if ((record >> id >> mFormatVersion.hundredths >> name).fail()) {
        throw BadProductInstallation_t(__FILE__, __LINE__, Name(), L"Error reading product info");
    }
    mStoredId = CorrectedProductId(id);
    if (!IsOnTdbCard()) {
        mId = mStoredId;
    }
    if (mFormatVersion > cNewestFormat) {
        throw UnsupportedFormatVersion_t(__FILE__, __LINE__);
    }
    return name;
}

void Product_t::TakeOldProductValues(const std::wstring& name) {
    constexpr Version_t cLowestStated{100};
    const std::optional<OldProduct_t> known = FindOldProduct(name);
    mSeriesName = known ? known->seriesName : name;
    if (known) {
        mVersion = known->version >= cLowestStated ? known->version : VersionOfYear(mFileTime);
    }
}

void Product_t::ReadOptionsAndExtents(bin::istream& record) {
    std::uint32_t unused = 0;
    record >> mOptions.value1 >> mOptions.value2 >> mOptions.value3 >> mOptions.value4 >>
        mOptions.value5 >> mOptions.value6 >> unused;

    mRouteNodeBits = mId == gcFirstRoutableProductId ? cFirstRouteNodeBits : 0;
    record >> mRouteNodeBits;

    bool seriesFlag = false;
    if (!(record >> mClipResolutionFlag >> seriesFlag).fail() && !IsOnTdbCard()) {
        mMapSeries = seriesFlag ? MapSeries_t::Flagged : MapSeries_t::Default;
    }
    BoundingBox_t extents;
    record >> mNoRouting >> extents;
    if (extents != BoundingBox_t()) {
        mExtents = extents;
    }
}

void Product_t::ReadLimits(bin::istream& record) {
    ReadOptional(record, mSizeLimitA.width);
    ReadOptional(record, mSizeLimitA.height);
    record >> mFlagC;
    ReadOptional(record, mScreenSizeLimit.width);
    ReadOptional(record, mScreenSizeLimit.height);
}

void Product_t::ReadCardFlags(bin::istream& record) {
    if (!ProductIsFromCard(InstallType())) {
        return;
    }
    bool isCardSeries = false;
    bool lacksOption1 = !mCardOption1;
    record >> isCardSeries >> lacksOption1 >> mCardOption2;
    mCardOption1 = !lacksOption1;
    if (isCardSeries) {
        mMapSeries = MapSeries_t::Card;
    }
}

// One record, or a whole run of regions.
void Product_t::ReadNextRecords(bin::istream& in) {
    const int type = in.peek();
    if (type == 'B' || type == 'L') {
        if (mRegionDir->Size() != 0) {
            throw BadProductInstallation_t(__FILE__, __LINE__, Name(),
                                           L"Duplicate region dir records");
        }
        mRegionDir->Read(in);
    } else if ((type == 'C' || type == 'D') && mCopyrights.empty()) {
        mCopyrights.Read(in);
    } else if (type == 'R') {
        mRegionNames.Read(in);
    } else if (type == 'S') {
        mSubRegionNames.Read(in);
    } else {
        Skip(in);
    }
}

// Then the card, not the file, decides its id and its series.
bool Product_t::IsOnTdbCard() const {
    return InstallType() == InstallType_t::TdbCard ||
           InstallType() == InstallType_t::TdbCardWithoutBaseMap;
}

Product_t ReadProduct(const ProductInfo_t& info) {
    bin::ifstream in;
    if (impl::IsReadableFile(info.tdbFile)) {
        in.open(info.tdbFile);
    }
    if (!in.isopen()) {
        throw BadProductInstallation_t(__FILE__, __LINE__, info.name, L"Cannot open the tdb file",
                                       info.productFolder);
    }
    Product_t product(info);
    try {
        product.Read(in);
    } catch (BadProductInstallation_t& error) {
        error.ProductName(product.Name());
        error.Detail(info.productFolder);
        throw;
    }
    return product;
}

}  // namespace tdb
