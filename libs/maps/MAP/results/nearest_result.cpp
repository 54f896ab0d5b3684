/*
 * Does the work that results put off until someone asks: reading a postal address from the map,
 * and handing a feature to the shared PropertiesDisplay(). A question about an address goes
 * through Address(), which calls the ReadAddress() of the class once and keeps the answer. The
 * base versions of the optional methods end in base::Unreachable(), so a caller must first ask
 * HasProperties() or HasImage(), or know the class.
 */
#include "MAP/results/nearest_result.h"

#include "MAP/symbols/image_broadcaster.h"
#include "MAP/symbols/symbol_tables.h"
#include "MPL/exception.h"
#include "UNT/tile/label_options.h"
#include "base/except.h"
#include "base/resource.h"

namespace map {
namespace {

std::wstring Joined(const std::vector<std::wstring>& roads) {
    constexpr base::string::TextTable_t Text("map");
    std::wstring name;
    for (const std::wstring& road : roads) {
        // The joining word goes before each road but the first, as in "Elm St & Oak St &
        // Driveway". A single road stands alone, and no roads give an empty name.
        name += (name.empty() ? L"" : L' ' + Text("IDS_MAP_40") + L' ') + road;
    }
    return name;
}

}  // namespace

void MapNearestResultIntf_t::DisplayProperties() const {
    // A class that returns true from HasProperties() must override this too.
    base::Unreachable();
}

const gdi::CoreGraphicsImage_t& MapNearestResultIntf_t::Image() const {
    base::Unreachable();
}

gdi::Rect_t MapNearestResultIntf_t::ImageRect() const {
    base::Unreachable();
}

bool MapNearestResultIntf_t::PostalCodeIsBeforeCity() const {
    // Points and addresses override this. For lines, areas and crossings the question is an error.
    base::Unreachable();
}

const MapNearestResultIntf_t::PostalAddress_t& MapNearestResultIntf_t::Address() const {
    // An empty address is kept as well, so a map without one is not read again. If reading throws,
    // nothing is kept and the next question tries again.
    if (!mAddress) {
        mAddress = ReadAddress();
    }
    return *mAddress;
}

MapNearestResultIntf_t::PostalAddress_t MapNearestResultIntf_t::ReadAddress() const {
    // Reached when a line, an area or a crossing is asked for its street, city or the like.
    base::Unreachable();
}

MapPointNearestResult_t::MapPointNearestResult_t(const mpl::Map_t& map, const std::wstring& name,
                                                 const mpl::Point_t& point,
                                                 const Metres_t& elevation, const Metres_t& depth,
                                                 const MDB_qmap_id_type& qmapId)
    : MapFeatureNearestResult_t(map, name, point, mpl::ToPosition(point.posn), elevation, depth,
                                qmapId),
      mSymbol(map, point, ImageBroadcaster().GetMapImageList()) {}

void MapPointNearestResult_t::DisplayProperties() const {
    PropertiesDisplay().DisplayProperties(Name(), mFeature, mMap);
}

bool MapPointNearestResult_t::HasImage() const {
    return mSymbol.Index() != gcNoImage;
}

MapNearestResultIntf_t::PostalAddress_t MapPointNearestResult_t::ReadAddress() const {
    constexpr std::uint32_t cLabels =
        unt::lbl_option::gcTitleCase | unt::lbl_option::gcShieldAsIcon;
    if (!HasExtendedInfo()) {
        return {};
    }
    PostalAddress_t address;
    try {
        mMap.LocationInfo(mMap.ExtendedPoint(mFeature, cLabels), address.street, address.city,
                          address.state, address.zip, address.country, address.phone);
    } catch (const mpl::MdbException_t&) {  // a damaged map has none
        // A new, empty address, because the one above may be partly filled when the exception
        // comes.
        return {};
    }
    return address;
}

void MapLineNearestResult_t::DisplayProperties() const {
    // A line has no single position, so the page gets the place on it that the search found.
    PropertiesDisplay().DisplayProperties(Name(), mFeature, mMap, NearestPosition().GetValue());
}

void MapAreaNearestResult_t::DisplayProperties() const {
    PropertiesDisplay().DisplayProperties(Name(), mFeature, mMap, NearestPosition().GetValue());
}

MapAddressNearestResult_t::MapAddressNearestResult_t(const mpl::Map_t& map,
                                                     const std::wstring& name,
                                                     const unt::MDB_nrst_adr_tag_type& address,
                                                     const geo::Position_t& position,
                                                     const MDB_qmap_id_type& qmapId)
    : MapNearestResultIntf_t(name, position, qmapId), mMap(map), mAddress(address) {}

void MapAddressNearestResult_t::DisplayProperties() const {
    PropertiesDisplay().DisplayProperties(Name(), mAddress, mMap, NearestPosition().GetValue());
}

MapNearestResultIntf_t::PostalAddress_t MapAddressNearestResult_t::ReadAddress() const {
    // The name already is house number and street, such as "22 Elm St". The map adds the rest,
    // except the phone, which stays empty.
    PostalAddress_t address{.street = Name()};
    mMap.LocationInfo(mAddress, address.city, address.state, address.zip, address.country);
    return address;
}

MapIntersectionNearestResult_t::MapIntersectionNearestResult_t(
    const std::vector<std::wstring>& roads, const geo::Position_t& position,
    const MDB_qmap_id_type& qmapId)
    : MapNearestResultIntf_t(Joined(roads), position, qmapId) {}

}  // namespace map
