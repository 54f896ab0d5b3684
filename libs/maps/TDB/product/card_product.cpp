// The record of a product on a memory card. Its texts are UTF-8, whatever the code page.
//
//     name, u32 product id, u16 version
//     i32 data format, i32 install type, i32 map series
//     extents, region extents: north, east, south, west; all 0 when empty
//     bool option 1, bool clip resolution, bool elevation model, i32 code page
//     product folder, base-map folder, u8 option 2
//     u16 kind of chart metadata, and that metadata
//     u32 count, and that many copyright lines
//     u32 stored product id

#include <memory>

#include "BIN/stringstream.h"
#include "TDB/impl/stored.h"
#include "TDB/product/product.h"
#include "WIN/encoding.h"
#include "WIN/files/file_operations.h"

namespace tdb {

namespace {

constexpr std::uint16_t cNoMetaData = 0;
constexpr std::uint16_t cOldMetaData = 1;
constexpr std::uint16_t cCurrentMetaData = 2;

// A latitude beyond a pole fails the stream.
geo::Box_t ReadBox(bin::istream& in) {
    geo::Position_t northEast;
    geo::Position_t southWest;
    in >> northEast >> southWest;
    const bool isEmpty = northEast == geo::Position_t() && southWest == geo::Position_t();
    return isEmpty ? geo::Box_t() : geo::Box_t(northEast, southWest);
}

void WriteBox(bin::ostream& out, const geo::Box_t& box) {
    out << (box.empty() ? geo::Position_t() : box.NE())
        << (box.empty() ? geo::Position_t() : box.SW());
}

std::unique_ptr<PelagridMetaDataIntf_t> ReadMetaData(bin::istream& in) {
    std::uint16_t kind = cNoMetaData;
    in >> kind;
    std::unique_ptr<PelagridMetaDataIntf_t> metaData;
    if (kind == cCurrentMetaData) {
        metaData = std::make_unique<PelagridMetaData_t>();
    } else if (kind == cOldMetaData) {
        metaData = std::make_unique<OldPelagridMetaData_t>();
    } else {
        return nullptr;
    }
    metaData->Read(in);
    return metaData;
}

void WriteMetaData(bin::ostream& out, const PelagridMetaDataIntf_t* metaData) {
    if (metaData == nullptr ||
        !(metaData->IsPelagridMetaData() || metaData->IsOldPelagridMetaData())) {
        out << cNoMetaData;
        return;
    }
    out << (metaData->IsPelagridMetaData() ? cCurrentMetaData : cOldMetaData);
    metaData->Write(out);
}

Copyright_t ReadCopyrights(bin::istream& in) {
    std::vector<std::wstring> lines;
    in >> lines;
    Copyright_t copyrights;
    for (const std::wstring& line : lines) {
        copyrights.AddCopyright(line);
    }
    return copyrights;
}

void WriteCopyrights(bin::ostream& out, const Copyright_t& copyrights) {
    std::vector<std::wstring> lines;
    for (const Copyright_t::CopyrightInfo_t& line : copyrights) {
        lines.push_back(line.text);
    }
    out << lines;
}

}  // namespace

void Product_t::ReadCardProduct(bin::istream& in, const std::wstring& defaultBaseMap) {
    SetCardDefaults();
    in.encodingg(win::Utf8Encoding());

    DataFormat_t dataFormat{};
    InstallType_t installType{};
    MapSeries_t mapSeries{};
    in >> mInfo.name >> mId >> mVersion.hundredths >> dataFormat >> installType >> mapSeries;
    const geo::Box_t extents = ReadBox(in);
    const geo::Box_t regionExtents = ReadBox(in);
    in >> mOptions.value1 >> mClipResolutionFlag >> mHasElevationModel >> mCodePage >>
        mInfo.productFolder >> mInfo.baseMapFolder >> mOptions.value2;
    auto metaData = ReadMetaData(in);
    const Copyright_t copyrights = ReadCopyrights(in);
    in >> mStoredId;
    if (!IsKnown(installType)) {
        in.setstate(bin::ios::badbit);
    }
    if (in.fail()) {
        return;
    }

    mInfo.dataFormat = dataFormat;
    mInfo.installType = installType;
    mMapSeries = mapSeries;
    mExtents = extents;
    mRegionExtents = regionExtents;
    mCopyrights = copyrights;
    if (metaData) {
        mChartMetaData.Reset(metaData.release());
    }
    if (!ProductIncludesBasemap(installType) && !win::DirectoryExists(mInfo.baseMapFolder)) {
        mInfo.baseMapFolder = defaultBaseMap;
    }
    SetCardSizeLimit();
}

void Product_t::WriteCardProduct(bin::ostream& out) const {
    bin::stringstream record;  // so that nothing is written when a part of it throws
    record.encodingp(win::Utf8Encoding());
    record << Name() << mId << mVersion.hundredths << DataFormat() << InstallType() << mMapSeries;
    WriteBox(record, mExtents);
    WriteBox(record, mRegionExtents);
    record << mOptions.value1 << mClipResolutionFlag << mHasElevationModel << mCodePage
           << ProductFolder() << BaseMapName() << mOptions.value2;
    WriteMetaData(record, ChartMetaData());
    WriteCopyrights(record, mCopyrights);
    record << mStoredId;

    out.encodingp(win::Utf8Encoding());
    out.write(record.Buffer().data(), record.Buffer().size());
}

// What the record does not store.
void Product_t::SetCardDefaults() {
    mInfo.isCardProduct = true;
    mInfo.isPartiallyInstalled = false;
    mOptions = {.value1 = mOptions.value1, .value2 = mOptions.value2};
    mRouteNodeBits = 0;
    mNoRouting = false;
    mRouteCalculationValue = cDefaultRouteCalculationValue;
    mVectorProfilingFlag = false;
    mFlagC = false;
    mIsRoutingOff = false;
    mCardOption2 = true;
}

void Product_t::SetCardSizeLimit() {
    constexpr std::uint32_t cWidth = 331;
    constexpr std::uint32_t cHeight = 483;
    mSizeLimitA = {mSizeLimitA.width.value_or(cWidth), mSizeLimitA.height.value_or(cHeight)};
}

}  // namespace tdb
