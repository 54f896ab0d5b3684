/*
 * Holds the construction, the checked access to speeds and the storage of route preferences.
 * Read() and Write() handle the fields that documents have from version 109 on, with two obsolete
 * lists behind them, then leave the rest to ReadLaterFields() and WriteLaterFields(), which add
 * blocks by version. Both directions must agree on the order and the types of the values for each
 * version. Before version 150 a single road preference stands in for the separate road flags.
 */
#include "UDB/routes/route_preferences.h"

#include <algorithm>

#include "GEO/with_alt.h"
#include "UDB/impl/stored_form.h"
#include "UDB/values/string.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersion = 109;
constexpr unsigned short cFirstVersionWithSpareNumbers = 112;
constexpr unsigned short cFirstVersionWithAllFlags = 150;
constexpr unsigned short cFirstVersionWithTrucks = 177;

// Routes once kept lists of what to avoid. They are read past, and written empty.
struct OldArea_t {
    void Read(doc::Input_t& in) { Skip<String_t, geo::BoxWithAlt_t>(in); }
};
struct OldLink_t {
    void Read(doc::Input_t& in) {
        Skip<std::uint32_t, std::uint32_t, std::uint32_t, std::uint32_t>(in);
    }
};
// The nested list of links comes last, and its elements are read past through OldLink_t.
struct OldRoad_t {
    void Read(doc::Input_t& in) {
        Skip<String_t, std::uint32_t, geo::PositionWithAlt_t, geo::PositionWithAlt_t,
             geo::PolylineWithAlt_t, std::vector<OldLink_t>>(in);
    }
};
// Written once for each of the two lists, as a 32-bit count of zero elements.
constexpr std::uint32_t cEmptyList = 0;

// One byte in the document stands for the enumeration; ByteOf() is the counterpart for writing.
template <typename Enumeration>
void ReadByte(doc::Input_t& in, Enumeration& value) {
    value = static_cast<Enumeration>(ReadValue<std::uint8_t>(in));
}

template <typename Enumeration>
std::uint8_t ByteOf(Enumeration value) {
    return static_cast<std::uint8_t>(value);
}

// The category's value is the index itself, so the range is asserted before the cast: value 3
// picks the fourth speed.
std::size_t IndexOf(RoutePreferencesIntf_t::CustomSpeedCat_t category) {
    base::Assert(category >= decltype(category)::First && category <= decltype(category)::Last);
    return static_cast<std::size_t>(category);
}

}  // namespace

// Many neighbouring arguments share a type, so a swapped pair compiles without complaint; callers
// have to keep to the declared order.
RoutePreferences_t::RoutePreferences_t(
    bool avoidTollRoads, bool avoidUnpavedRoads, bool avoidUTurns, bool avoidCarpoolLanes,
    bool avoidFerries, bool avoidSeasonalClosures, bool avoidInterstates, bool avoidMajorHighways,
    bool avoidStateHighways, bool avoidResidentialRoads, bool avoidClimbingPaths,
    bool avoidCableCars, bool avoidRoundabouts, bool avoidNarrowRoads, bool useAutoroute,
    CalcType_t calcType, VehicleType_t vehicleType, double speed0, double speed1, double speed2,
    double speed3, double speed4, ElevationType_t elevationType, double height, double length,
    double width, double weight, double weightPerAxle, unsigned char numberOfTrailers,
    HazmatType_t hazmatType, TruckType_t truckType)
    : mAvoidTollRoads(avoidTollRoads),
      mAvoidUnpavedRoads(avoidUnpavedRoads),
      mAvoidUTurns(avoidUTurns),
      mAvoidCarpoolLanes(avoidCarpoolLanes),
      mAvoidFerries(avoidFerries),
      mAvoidSeasonalClosures(avoidSeasonalClosures),
      mAvoidInterstates(avoidInterstates),
      mAvoidMajorHighways(avoidMajorHighways),
      mAvoidStateHighways(avoidStateHighways),
      mAvoidResidentialRoads(avoidResidentialRoads),
      mAvoidClimbingPaths(avoidClimbingPaths),
      mAvoidCableCars(avoidCableCars),
      mAvoidRoundabouts(avoidRoundabouts),
      mAvoidNarrowRoads(avoidNarrowRoads),
      mUseAutoroute(useAutoroute),
      mCalcType(calcType),
      mVehicleType(vehicleType),
      mCustomSpeeds{speed0, speed1, speed2, speed3, speed4},
      mElevationType(elevationType),
      mHeight(height),
      mLength(length),
      mWidth(width),
      mWeight(weight),
      mWeightPerAxle(weightPerAxle),
      mNumberOfTrailers(numberOfTrailers),
      mHazmatType(hazmatType),
      mTruckType(truckType) {}

// Asks the other object through its getters and hands the answers on in the order of the
// constructor above, so a new preference has to be added in both places. The areas to avoid are
// not copied.
RoutePreferences_t::RoutePreferences_t(const RoutePreferencesIntf_t& other)
    : RoutePreferences_t(
          other.AvoidTollRoads(), other.AvoidUnpavedRoads(), other.AvoidUTurns(),
          other.AvoidCarpoolLanes(), other.AvoidFerries(), other.AvoidSeasonalClosures(),
          other.AvoidInterstates(), other.AvoidMajorHighways(), other.AvoidStateHighways(),
          other.AvoidResidentialRoads(), other.AvoidClimbingPaths(), other.AvoidCableCars(),
          other.AvoidRoundabouts(), other.AvoidNarrowRoads(), other.UseAutoroute(),
          other.CalcType(), other.VehicleType(), other.CustomSpeed(CustomSpeedCat_t{0}),
          other.CustomSpeed(CustomSpeedCat_t{1}), other.CustomSpeed(CustomSpeedCat_t{2}),
          other.CustomSpeed(CustomSpeedCat_t{3}), other.CustomSpeed(CustomSpeedCat_t{4}),
          other.ElevationType(), other.Height(), other.Length(), other.Width(), other.Weight(),
          other.WeightPerAxle(), other.NumberOfTrailers(), other.HazmatType(), other.TruckType()) {}

double RoutePreferences_t::CustomSpeed(CustomSpeedCat_t category) const {
    return mCustomSpeeds[IndexOf(category)];
}

void RoutePreferences_t::CustomSpeed(CustomSpeedCat_t category, const double& speed) {
    mCustomSpeeds[IndexOf(category)] = speed;
}

void RoutePreferences_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= cFirstVersion);
    // Truck fields that a document lacks keep these defaults rather than the values this object
    // held before.
    RoutePreferences_t read;
    in >> read.mAvoidTollRoads >> read.mAvoidUnpavedRoads >> read.mAvoidUTurns;
    in >> read.mAvoidCarpoolLanes >> read.mAvoidFerries >> read.mAvoidSeasonalClosures;
    in >> read.mUseAutoroute;
    read.mCalcType = CalcType_t{ReadValue<int>(in)};
    ReadByte(in, read.mVehicleType);
    // Older documents hold one road preference, which is turned into avoid flags. A value beyond
    // either bound is first brought to that bound, so that the conversion gets one within the
    // range.
    if (in.DataVersion() < cFirstVersionWithAllFlags) {
        const RoadPref_t preference{ReadValue<int>(in)};
        read.MigrateAvoidsFromRoadPrefs(
            std::clamp(preference, RoadPref_t::MinorRoadsOnly, RoadPref_t::MajorRoadsOnly));
    }
    for (double& speed : read.mCustomSpeeds) {
        in >> speed;
    }
    // The lists are dropped but have to be read, or the later fields would start at the wrong
    // place.
    Skip<std::vector<OldArea_t>, std::vector<OldRoad_t>>(in);
    read.ReadLaterFields(in);
    in.Deliver(read, *this);
}

void RoutePreferences_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= cFirstVersion);
    out << mAvoidTollRoads << mAvoidUnpavedRoads << mAvoidUTurns;
    out << mAvoidCarpoolLanes << mAvoidFerries << mAvoidSeasonalClosures;
    out << mUseAutoroute << static_cast<int>(mCalcType) << ByteOf(mVehicleType);
    // Such a version has no place for the separate road flags, so they are summed up in one value.
    if (out.DataVersion() < cFirstVersionWithAllFlags) {
        out << static_cast<int>(RoadPrefsFromAvoids());
    }
    for (const double speed : mCustomSpeeds) {
        out << speed;
    }
    // Areas first, then roads, as Read() expects them.
    out << cEmptyList << cEmptyList;
    WriteLaterFields(out);
}

// The blocks add up: version 109 has none of them, 112 the spare numbers, 150 also the flags and
// the elevation type, 177 also the truck fields.
void RoutePreferences_t::ReadLaterFields(doc::Input_t& in) {
    if (in.DataVersion() >= cFirstVersionWithSpareNumbers) {
        Skip<int, double, int, unsigned int>(in);
    }
    if (in.DataVersion() >= cFirstVersionWithAllFlags) {
        in >> mAvoidInterstates >> mAvoidMajorHighways >> mAvoidStateHighways;
        in >> mAvoidResidentialRoads >> mAvoidClimbingPaths >> mAvoidCableCars;
        in >> mAvoidRoundabouts >> mAvoidNarrowRoads;
        ReadByte(in, mElevationType);
    }
    if (in.DataVersion() >= cFirstVersionWithTrucks) {
        in >> mHeight >> mLength >> mWidth >> mWeight >> mWeightPerAxle >> mNumberOfTrailers;
        ReadByte(in, mHazmatType);
        ReadByte(in, mTruckType);
    }
}

void RoutePreferences_t::WriteLaterFields(doc::Output_t& out) const {
    if (out.DataVersion() >= cFirstVersionWithSpareNumbers) {
        // The types of the literals matter: int, double, int and unsigned int are what
        // ReadLaterFields() skips.
        out << 0 << 0.0 << 0 << 0u;
    }
    if (out.DataVersion() >= cFirstVersionWithAllFlags) {
        out << mAvoidInterstates << mAvoidMajorHighways << mAvoidStateHighways;
        out << mAvoidResidentialRoads << mAvoidClimbingPaths << mAvoidCableCars;
        out << mAvoidRoundabouts << mAvoidNarrowRoads << ByteOf(mElevationType);
    }
    // Below version 177 the truck fields are left out, so they are zero when such a document is
    // read again.
    if (out.DataVersion() >= cFirstVersionWithTrucks) {
        out << mHeight << mLength << mWidth << mWeight << mWeightPerAxle << mNumberOfTrailers;
        out << ByteOf(mHazmatType) << ByteOf(mTruckType);
    }
}

}  // namespace udb
