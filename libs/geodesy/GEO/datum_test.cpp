/*
 * Checks datum conversions against reference places, near the poles and the date line and for
 * altitudes, then the tables of datums, names and grids. The place tests work through three
 * helpers: one copies a predefined datum, one takes a WGS 84 place into it, and one brings a place
 * back. The expected counts mirror the tables, so a new datum or grid changes them too.
 */
#include "GEO/datum.h"

#include <gtest/gtest.h>

#include <cmath>

#include "GEO/datums.h"
#include "GEO/radians.h"
#include "GEO/testing.h"

namespace {

using geo::Datum_t;
using geo::Datums_t;
using geo::testing::At;

// Only the number is given, so the lookup relies on the set comparing datums by id alone. An id
// without a predefined datum, such as User, must not be passed: the end iterator would be
// dereferenced.
Datum_t Find(Datums_t id) {
    return *geo::PredefinedDatums().find({id, {}, 0, 0, 0});
}

geo::Position_t To(const Datum_t& datum, const geo::Position_t& position) {
    geo::FloatPosition_t place = geo::InRadians(position);
    glo::Optional_t<double> noAltitude;
    datum.ConvertFromWGS84(place, noAltitude);
    // A conversion without an altitude must not make one up.
    EXPECT_FALSE(noAltitude.IsKnown());
    return place.RadToSemi();
}

geo::Position_t From(const Datum_t& datum, const geo::Position_t& position) {
    geo::FloatPosition_t place = geo::InRadians(position);
    glo::Optional_t<double> noAltitude;
    datum.ConvertToWGS84(place, noAltitude);
    return place.RadToSemi();
}

// As PROJ gives them for the same spheroid and shift.
TEST(Datum, MovesPlaces) {
    const struct {
        Datums_t datum;
        geo::Position_t onWGS84;
        geo::Position_t there;
    } cases[] = {
        {Datums_t::GreatBritain1936, At(51.4778, -0.0014), At(51.477339, 0.000198)},
        {Datums_t::Potsdam, At(52.52, 13.405), At(52.521372, 13.406776)},
        {Datums_t::NewZealand1949, At(-41.2865, 174.7762), At(-41.288221, 174.776030)},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(static_cast<int>(c.datum));
        const Datum_t datum = Find(c.datum);
        // Each direction is held against the reference by itself, so errors that cancel in a round
        // trip still show. The first case moves about 51 m south and 111 m east, far more than the
        // half metre allowed.
        EXPECT_LT(geo::Distance(c.there, To(datum, c.onWGS84)), 0.5);
        EXPECT_LT(geo::Distance(c.onWGS84, From(datum, c.there)), 0.5);
    }
}

TEST(Datum, IsGoodAtPolesAndAtTheDateLine) {
    const Datum_t tokyo = Find(static_cast<Datums_t>(119));
    for (const auto& place : {At(90, 0), At(-90, 30), At(89.9999, 120), At(-89.9999, -50),
                              At(0, 180), At(10, 179.9999), At(-10, -179.9999)}) {
        SCOPED_TRACE(place.LatDegrees());
        // The shift of 128, -481 and -664 m is about 830 m long, which leaves some room below the
        // limit.
        EXPECT_LT(geo::Distance(place, To(tokyo, place)), 1000);
        // One step is not exact where all meridians meet.
        const double tolerance = std::abs(place.LatDegrees()) > 89 ? 500 : 1;
        EXPECT_LT(geo::Distance(place, From(tokyo, To(tokyo, place))), tolerance);
    }
}

TEST(Datum, ChangesAltitudesOnlyAboveItsSpheroid) {
    Datum_t datum{Datums_t::User, geo::gcInternational, 87, 98, 121};
    geo::FloatPosition_t place{0, 0};
    glo::Optional_t<double> altitude = 100;
    datum.ConvertToWGS84(place, altitude);
    EXPECT_EQ(100, altitude.GetValue());

    datum.hasEllipsoidalHeights = true;
    // The call before changed the place itself, so it is set back. The altitude is carried on from
    // step to step.
    place = {0, 0};
    datum.ConvertToWGS84(place, altitude);
    // 100 + 251 = 351, and the way back below starts from this value.
    EXPECT_DOUBLE_EQ(100 + 6378388 - 6378137, altitude.GetValue());
    place = {0, 0};
    datum.ConvertFromWGS84(place, altitude);
    EXPECT_DOUBLE_EQ(100, altitude.GetValue());
}

TEST(Datum, KnowsTheSeaLevel) {
    constexpr double cPole = geo::gcPi / 2;
    EXPECT_EQ(-18, Datum_t::TrueMSL(0, 0));
    EXPECT_EQ(-22, Datum_t::TrueMSL(0, -geo::gcPi));
    EXPECT_EQ(-22, Datum_t::TrueMSL(0, geo::gcPi));
    EXPECT_EQ(30, Datum_t::TrueMSL(-cPole, 1));
    EXPECT_EQ(-13, Datum_t::TrueMSL(cPole, 2));
    // -27 is the mean of -32 and -22, as 175 degrees lies midway between two known values.
    EXPECT_NEAR(-27, Datum_t::TrueMSL(0, geo::Radians(175)), 1e-9);  // between 32 and 22
    EXPECT_EQ(-13, Datum_t::TrueMSL(100, 100));                      // as far as the earth goes
}

TEST(Datums, AreAllThere) {
    EXPECT_EQ(131u, geo::PredefinedDatums().size());
    EXPECT_EQ(0u, geo::PredefinedDatums().count({Datums_t::User, {}, 0, 0, 0}));
    // One more than the predefined datums, since the user's own has a name too.
    EXPECT_EQ(132u, geo::DatumDisplayNames().size());
    for (const auto& [datum, name] : geo::DatumDisplayNames()) {
        EXPECT_FALSE(name.starts_with(L"IDS_")) << static_cast<int>(datum);
    }
    EXPECT_EQ(L"WGS 84", geo::DatumDisplayName(Datums_t::WGS84));
    EXPECT_THROW(geo::DatumDisplayName(static_cast<Datums_t>(132)), geo::DatumNameNotFound_t);

    int freeGrids = 0;
    for (const auto& [grid, info] : geo::GridDatumMap()) {
        freeGrids += info.isFree ? 1 : 0;
        EXPECT_TRUE(!info.isFree || info.datum == Datums_t::WGS84);
    }
    EXPECT_EQ(44u, geo::GridDatumMap().size());
    // 44 grids less the 13 that are tied to a datum.
    EXPECT_EQ(31, freeGrids);
    EXPECT_EQ(Datums_t::Beijing1954, geo::GetAssociatedDatumInfo(geo::Grids_t::Beijing54).datum);
}

}  // namespace
