/*
 * Opens a map through the engine and answers questions about its properties, levels and header.
 * Opening prepares the host state and the work area in local variables and hands them to the
 * object only when the engine has succeeded, so a failure leaves the map closed. Copies share
 * these two by reference count, while each object fills its own metadata, map info and labels on
 * demand and drops them on closing. Most answers come straight from the work area, and the rest
 * from the TRE header.
 */
#include "MPL/map/map.h"

#include <algorithm>
#include <cmath>

#include "MPL/exception.h"
#include "MPL/impl/products.h"
#include "TDB/types.h"
#include "UNT/tile/opening/headers.h"
#include "UNT/tile/opening/open.h"
#include "plat/utf8.h"

namespace mpl {
namespace {

using unt::Bit;
using unt::Status_t;

// Bits of the map's first word of properties.
enum Property_t : unsigned {
    // These are bit positions for Bit(), not masks: position 2 is the bit of value 4.
    Partial = 0,
    BackgroundOfType0 = 1,
    NumberAfterStreet = 2,
    PostalCodeBeforeCity = 3,
    BackgroundOfType1 = 4,
    AsksForReminder = 28,
};

constexpr std::uint32_t cNeverRoutableProductId = tdb::gcNoMapProductId;

bool Counts(const unt::MDB_work_area_type& wa, std::uint8_t level) {
    return wa.lvl_1st_subdiv[level] != 0 && wa.HasOwnFeatures(level);
}

// 255 for a scale of 1:1, and 20 less for each power of ten.
std::uint8_t ResolutionOfScale(std::uint32_t scale) {
    // Zero is taken out first, since its logarithm is minus infinity, which has no value as a
    // byte. The fraction is cut off: 25000 gives 255 - 87.96 = 167.04, so 167. Even the largest
    // 32-bit scale gives 62, so the result always fits.
    return scale == 0
               ? 0
               : static_cast<std::uint8_t>(std::log10(static_cast<float>(scale)) * -20 + 255);
}

}  // namespace

Map_t::Map_t(std::uint32_t productId, const MapsDatabase_t& database, const std::wstring& mapName,
             const std::wstring& sortName) {
    Open(productId, database, mapName, sortName);
}

Map_t::Map_t(std::uint32_t productId, const MapsDatabase_t& database, const std::wstring& mapName,
             const unt::MDB_srt_wa_tag_type& sortOrder) {
    Open(productId, database, mapName, sortOrder);
}

Map_t::Map_t(const Map_t& other)
    : mProductId(other.mProductId),
      mEncoding(other.mEncoding),
      mUserHandle(other.mUserHandle),
      mWorkArea(other.mWorkArea) {}

Map_t& Map_t::operator=(const Map_t& other) {
    if (this != &other) {
        // Drops the old labels too, since their ids mean something only in the map they came from.
        // Those of the other map are not copied; this object gathers its own.
        Close();
        mProductId = other.mProductId;
        mEncoding = other.mEncoding;
        mUserHandle = other.mUserHandle;
        mWorkArea = other.mWorkArea;
        mMetadata = other.mMetadata;
        mInfo = other.mInfo;
    }
    return *this;
}

void Map_t::Open(std::uint32_t productId, const MapsDatabase_t& database,
                 const std::wstring& mapName, const std::wstring& sortName) {
    OpenFiles(productId, database, mapName, sortName);
}

void Map_t::Open(std::uint32_t productId, const MapsDatabase_t& database,
                 const std::wstring& mapName, const unt::MDB_srt_wa_tag_type& sortOrder) {
    // A copy shares the file and its bytes, which so stay as long as the map.
    const unt::MDB_srt_wa_tag_type share = sortOrder;
    // The share has to exist before this call: the sort order may be this map's own, and closing
    // would let go of it.
    OpenFiles(productId, database, mapName, std::nullopt);
    SortWorkArea() = share;
}

void Map_t::OpenFiles(std::uint32_t productId, const MapsDatabase_t& database,
                      const std::wstring& mapName, const std::optional<std::wstring>& sortName) {
    // Taken before closing, since the database may be this map's own.
    const glo::SmartPtr_t host = new MDB_user_hndl_type_struct;
    host->database = database;
    host->familyId = tdb::FamilyIdOf(productId);
    Close();
    mProductId = productId;

    const glo::SmartPtr_t wa = new MapWorkArea_t;
    const Status_t status = MDB_open(*wa, plat::ReadableUtf8(mapName),
                                     plat::ReadableUtf8(sortName.value_or(L"")), *host);
    // Comes before the test of the status, so that an exception from here takes the place of the
    // more general one below.
    host->ThrowOutage();
    if (status != Status_t::Ok) {
        throw MdbException_t(__FILE__, __LINE__, status,
                             L"Image: " + host->database.Path() + L"\nMap: " + mapName + L"\n" +
                                 (sortName ? L"Sort: " + *sortName + L"\n" : L""));
    }
    // Has to be settled before Encoding() runs at the end, which derives its result from the code
    // page.
    if (wa->code_page == 0) {
        wa->code_page = unt::gcDefaultCodePage;
    }
    for (Filter_t* filter : {&wa->pnt_fltr, &wa->line_fltr, &wa->area_fltr}) {
        filter->make_inclusive();
    }
    // Nothing is stored until the engine's status has been checked. Encoding() reads through
    // mWorkArea, so it can only follow.
    mUserHandle = host;
    mWorkArea = wa;
    mEncoding = Encoding();
}

void Map_t::Close() {
    // The work area points to the user handle and so is let go first. The product id and the last
    // encoding stay, which lets ProductId() and Locale() answer for a closed map.
    mWorkArea = nullptr;
    mUserHandle = nullptr;
    mMetadata.reset();
    mInfo.reset();
    mLabels.clear();
}

std::wstring Map_t::Name() const {
    return plat::ReadableWide(WorkArea().map_name);
}

unsigned int Map_t::Encoding() const {
    return tdb::EncodingOfCodePage(WorkArea().code_page);
}

const unt::MDB_map_info_tag_type& Map_t::Info() const {
    if (!mInfo) {
        unt::MDB_map_info_tag_type info;
        // Filled in a local first: if the check throws, mInfo stays empty and the next call tries
        // again.
        MdbCheck(MDB_get_map_info(WorkArea(), info), Id());
        mInfo = info;
    }
    return *mInfo;
}

bool Map_t::IsBaseMap() const {
    constexpr std::uint16_t cBaseMapSeries[] = {1, 2, 3, 4, 5, 15, 30};
    return std::ranges::count(cBaseMapSeries, Series()) != 0;
}

bool Map_t::IsPartial() const {
    return Bit(WorkArea().map_props, Partial);
}

unsigned int Map_t::BackgroundType() const {
    if (Bit(WorkArea().map_props, BackgroundOfType0)) {
        return 0;
    }
    return Bit(WorkArea().map_props, BackgroundOfType1) ? 1 : 2;
}

bool Map_t::AddrNumberIsAfterStreet() const {
    return Bit(WorkArea().map_props, NumberAfterStreet);
}

bool Map_t::PostalCodeIsBeforeCity() const {
    return Bit(WorkArea().map_props, PostalCodeBeforeCity);
}

bool Map_t::RequiresNagMessage() const {
    return Bit(WorkArea().map_props, AsksForReminder);
}

bool Map_t::IsRouteable() const {
    // The id alone is not enough: when no such product is found, the routing graph decides as for
    // other maps.
    if (mProductId == cNeverRoutableProductId && impl::ProductIfAny(mProductId) != nullptr) {
        return false;
    }
    return WorkArea().HasRoutingGraph();
}

std::vector<std::uint8_t> Map_t::CountingLevels() const {
    std::vector<std::uint8_t> levels;
    for (std::uint8_t level = 0; level < unt::gcLevelCount; ++level) {
        if (Counts(WorkArea(), level)) {
            levels.push_back(level);
        }
    }
    return levels;
}

std::uint8_t Map_t::MinResolution() const {
    const std::vector<std::uint8_t> levels = CountingLevels();
    // Levels are listed from 0 up, so the last is the coarsest. back() on an empty list would be
    // undefined, hence the test.
    return levels.empty() ? 0 : WorkArea().lvl_bits[levels.back()];
}

// Without the list, since each search for regions asks for it.
std::uint8_t Map_t::MaxResolution() const {
    for (std::uint8_t level = 0; level < unt::gcLevelCount; ++level) {
        if (Counts(WorkArea(), level)) {
            return WorkArea().lvl_bits[level];
        }
    }
    return 0;
}

// In the TRE header:
//
//      67  u32  second word of properties: bit 0 combinable, bits 16-23 the series
//     120  u32  the scale
const Map_t::Metadata_t& Map_t::Metadata() const {
    constexpr std::size_t cScaleAt = 120;
    if (mMetadata) {
        return *mMetadata;
    }
    // The defaults are stored before the header is read. If that fails they remain as the answer,
    // series 0 and not combinable, and it is not tried again until the map is closed or replaced.
    Metadata_t& metadata = mMetadata.emplace();
    if (unt::Header_t header; ReadTreHeader(WorkArea(), header) == Status_t::Ok) {
        metadata.isCombinable = Bit(MapProps2(header), 0);
        // A word of 0x00050001 gives series 5 and, by its bit 0, a combinable map.
        metadata.series = static_cast<std::uint8_t>(unt::Bits(MapProps2(header), 16, 8));
        // The scale takes bytes 120 to 123, so the header must reach 124; a shorter one leaves 0,
        // for not stated.
        if (header.Reaches(cScaleAt + sizeof(std::uint32_t))) {
            metadata.scaleResolution = ResolutionOfScale(header.U32(cScaleAt));
        }
    }
    return metadata;
}

}  // namespace mpl
