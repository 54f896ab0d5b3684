/*
 * Checks the settings from both sides: values are put into the registry before a Settings_t is
 * made, or read from it after the settings were changed. A second Settings_t on the same key shows
 * what outlives the first. Listeners are checked by counting their calls.
 */
#include "GEO/settings.h"

#include <gtest/gtest.h>

#include <cmath>

#include "GEO/testing.h"

namespace {

using geo::Datums_t;
using geo::Grids_t;
using geo::Headings_t;
using geo::Settings_t;

class GeoSettings : public testing::Test {
protected:
    static inline int sCount = 0;
    // Each test gets a fresh fixture but the counter is shared, so the keys are Test1, Test2 and
    // so on, and no test reads what another in the same run has stored.
    win::RegKey_t mKey{win::SettingsKey(), L"Test" + std::to_wstring(++sCount)};

    template <typename Type>
    Type Stored(const std::wstring& name, const std::wstring& subKey = {}) const {
        return win::ConstRegValue_t<Type>({mKey, subKey}, name).Get();
    }
    template <typename Type>
    void Store(const std::wstring& name, const Type& value, const std::wstring& subKey = {}) {
        win::RegValue_t<Type>({mKey, subKey}, name).Set(value);
    }
};

struct Listener_t : geo::SettingsListener_t {
    void SettingsChanged() override { ++count; }
    int count = 0;
};

TEST_F(GeoSettings, BeginWithTheirDefaults) {
    const Settings_t settings(mKey);
    EXPECT_EQ(Datums_t::WGS84, settings.Datum().id);
    EXPECT_EQ(Grids_t::LatLonDegMins, settings.Grid().GridType());
    EXPECT_EQ(Headings_t::True, settings.Heading().HeadingType());
    const geo::Datum_t& datum = settings.FindDatum(Datums_t::User);
    EXPECT_EQ(geo::gcWGS84Spheroid, datum.spheroid);
    EXPECT_FALSE(datum.hasEllipsoidalHeights);

    // Making the settings is enough to store the defaults; nothing was set here.
    EXPECT_EQ(124, Stored<int>(L"DatumId"));
    EXPECT_EQ(16, Stored<int>(L"GridId"));
    EXPECT_EQ(2, Stored<int>(L"HeadingType"));
    EXPECT_EQ(22, Stored<int>(L"Chain", L"Loran TD"));
    EXPECT_EQ(1, Stored<int>(L"Station1", L"Loran TD"));
    EXPECT_EQ(3, Stored<int>(L"Station2", L"Loran TD"));
    EXPECT_EQ(1, Stored<double>(L"Scale", L"User Grid"));
    EXPECT_EQ(117, Stored<double>(L"Lon0", L"Xian80Grid"));
    EXPECT_TRUE(Stored<bool>(L"Geoid", L"User Datum"));
}

TEST_F(GeoSettings, ReplaceStoredNumbersThatMeanNothing) {
    // The numbers lie just where Valid() must act: below zero, or not below the count.
    Store(L"DatumId", 132);
    Store(L"GridId", -1);
    Store(L"HeadingType", 5);
    Store(L"Chain", 30, L"Loran TD");
    Store(L"Station2", 5, L"Loran TD");
    // A byte of 2 is neither false nor true. Valid() is not called for this value, so the default
    // has to come from the way a bool is read.
    Store(L"Geoid", static_cast<unsigned char>(2), L"User Datum");
    const Settings_t settings(mKey);
    EXPECT_EQ(124, Stored<int>(L"DatumId"));
    EXPECT_EQ(16, Stored<int>(L"GridId"));
    EXPECT_EQ(2, Stored<int>(L"HeadingType"));
    EXPECT_EQ(22, Stored<int>(L"Chain", L"Loran TD"));
    EXPECT_EQ(3, Stored<int>(L"Station2", L"Loran TD"));
    EXPECT_TRUE(Stored<bool>(L"Geoid", L"User Datum"));
}

TEST_F(GeoSettings, TakeOverWholeMetresOfOlderPrograms) {
    Store(L"False Easting", 500000, L"User Grid");
    Store(L"False Northing", -7, L"User Grid");
    const Settings_t settings(mKey);
    EXPECT_EQ(500000, Stored<double>(L"FalseEasting", L"User Grid"));
    EXPECT_EQ(-7, Stored<double>(L"FalseNorthing", L"User Grid"));
    EXPECT_FALSE(win::RegKey_t(mKey, L"User Grid").ValueExists(L"False Easting"));
}

TEST_F(GeoSettings, KeepWhatIsChosen) {
    {
        // The block ends the first object before the second is made, so only the registry can
        // carry the values over.
        Settings_t settings(mKey);
        // Selected first and described afterwards, the grid and the datum must take up their new
        // parameters while in force.
        settings.Grid(Grids_t::UserGrid);
        settings.UserGrid({Grids_t::UserGrid, 9, 0.9996, 500000, 0});
        settings.Datum(Datums_t::User);
        settings.UserDatum({Datums_t::User, geo::gcInternational, 87, 98, 121, true});
        settings.Heading(Headings_t::UserMagnetic);
        settings.UserMagVar(190);
        settings.LoranTD({geo::LoranChainType_t(27), geo::LoranStationType_t::W,
                          geo::LoranStationType_t::X, 1, 2});
        settings.Beijing54({Grids_t::Beijing54, 111, 1, 500000, 0});
    }
    const Settings_t settings(mKey);
    // One degree west of the central meridian of 9 degrees, hence an easting below the false
    // easting of 500000.
    const geo::Position_t place = geo::testing::At(48.8583, 8);
    // That of UTM for the European Datum of 1950.
    EXPECT_EQ(L"426733 5412387", place.Descriptor(settings.Datum(), settings.Grid()).text);
    EXPECT_TRUE(settings.Datum().hasEllipsoidalHeights);
    EXPECT_EQ(-170, settings.UserMagVar());
    // A magnetic heading is the true one less the variation to the east: 0 - (-170) = 170.
    EXPECT_EQ(170, settings.Heading().Value({place, 0, 0}));
    EXPECT_EQ(L"9960 W X 14135.8 25745.3",
              geo::testing::At(42, -71)
                  .Descriptor(geo::WGS84(), settings.FindGrid(Grids_t::LoranTD))
                  .text);
    // On the equator and on the central meridian only the false easting is left. With the default
    // meridian of 117 degrees the place would lie far to the west of it.
    EXPECT_EQ(L"500000 0", geo::testing::At(0, 111)
                               .Descriptor(geo::WGS84(), settings.FindGrid(Grids_t::Beijing54))
                               .text);
}

TEST_F(GeoSettings, TellOfChanges) {
    Settings_t settings(mKey);
    Listener_t listener;
    settings.AddListener(&listener);
    // Added twice on purpose: the counts of 1 below show that it is still told once.
    settings.AddListener(&listener);
    const auto notifications = [&](auto change) {
        listener.count = 0;
        change();
        return listener.count;
    };
    const geo::Grid_t& grid = settings.Grid();
    EXPECT_EQ(0, notifications([&] { settings.Grid(Grids_t::LatLonDegMins); }));
    // The same grid given as an object is set and announced again; only the choice by type is
    // silent.
    EXPECT_EQ(1, notifications([&] { settings.Grid(grid); }));
    EXPECT_EQ(1, notifications([&] { settings.Grid(Grids_t::Utm); }));
    EXPECT_EQ(0, notifications([&] { settings.Datum(Datums_t::WGS84); }));
    EXPECT_EQ(1, notifications([&] { settings.Datum(geo::WGS84()); }));
    EXPECT_EQ(1, notifications([&] { settings.Datum(Datums_t::User); }));
    EXPECT_EQ(1, notifications([&] { settings.Datum(Datums_t::User); }));
    EXPECT_EQ(0, notifications([&] { settings.Heading(Headings_t::True); }));
    EXPECT_EQ(1, notifications([&] { settings.Heading(Headings_t::Grid); }));
    // The variation is 0 already, so nothing is stored, but listeners are told all the same.
    EXPECT_EQ(1, notifications([&] { settings.UserMagVar(0); }));
    EXPECT_THROW(settings.UserMagVar(NAN), base::except::OutOfRange_t);

    settings.RemoveListener(&listener);
    // UTM is in force, so this is a real change, and the silence shows that one removal undid both
    // additions.
    EXPECT_EQ(0, notifications([&] { settings.Grid(grid); }));
}

// Whichever user grid is given, the one in force is the settings' own, so that it lives on.
TEST_F(GeoSettings, OwnTheUsersGrids) {
    Settings_t settings(mKey);
    // The grid given is gone at the end of this statement, so the addresses compared next can only
    // agree if the settings chose their own.
    settings.Grid(geo::UserGrid_t(Grids_t::UserGrid, 9, 1, 0, 0));
    EXPECT_EQ(&settings.FindGrid(Grids_t::UserGrid), &settings.Grid());
    EXPECT_EQ(27, Stored<int>(L"GridId"));
}

}  // namespace
