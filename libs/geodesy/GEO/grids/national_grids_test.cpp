/*
 * Tests the grids of single countries through texts: Descriptor writes a place and the constructor
 * of Position_t reads a text, with a grid from the grid table. Lists of cases hold what is
 * written, what may be typed, where a grid ends and which message a bad text brings. The last test
 * compares Convergence with the direction between two written places. The first test takes the
 * datum that belongs to the grid, as its expected numbers depend on it; the others stay on WGS 84.
 */
#include <gtest/gtest.h>

#include "GEO/datums.h"
#include "GEO/settings.h"
#include "GEO/testing.h"
#include "WIN/resource.h"

namespace {

using geo::Grids_t;
using geo::Position_t;
using geo::testing::At;

// The grid table does not give the datum, so it is looked up by way of the grid's associated datum
// info.
geo::Datum_t DatumOf(Grids_t grid) {
    return geo::Settings().FindDatum(geo::GetAssociatedDatumInfo(grid).datum);
}

const geo::Grid_t& Grid(Grids_t grid) {
    return *geo::GridTable().at(grid);
}

// The numbers are those of PROJ, in the datum that belongs to the grid.
TEST(NationalGrids, WriteAndReadPlaces) {
    // Some texts begin with a zone: 13.405° east is nearest to the meridian of 12°, the fourth in
    // steps of 3°. South African ones begin with the meridian itself, and count Y to the west and
    // X to the south. So 31.0218°, just east of 31°, has a negative Y, whose sign takes the place
    // of one of the seven digits.
    const struct {
        Grids_t grid;
        Position_t place;
        const wchar_t* text;
    } cases[] = {
        {Grids_t::BritNational, At(51.4778, -0.0014), L"TQ 38888 77326"},
        {Grids_t::BritNational, At(55.9486, -3.1999), L"NT 25165 73485"},
        {Grids_t::IrishTransMerc, At(53.3478, -6.2597), L"IO 15948 34451"},
        {Grids_t::GaussKrueger, At(52.52, 13.405), L"4 595474 5821689"},
        {Grids_t::SouthAfrican, At(-33.9249, 18.4241), L"19 Y0053252 X3755481"},
        {Grids_t::SouthAfrican, At(-29.8587, 31.0218), L"31 Y-002106 X3304450"},
        {Grids_t::IndiaZoneIIA, At(28.6139, 77.209), L"3056948 1207642"},
        {Grids_t::IndoIrianLCO, At(-3.883053, 133.983328), L"1217527 1420853"},
        {Grids_t::IndoEquatLCO, At(6.35667, 120.412668), L"5055655 1602237"},
        {Grids_t::HungarianGrid, At(47.4979, 19.0402), L"649454 239329"},
        {Grids_t::IcelandicGrid, At(64.1466, -21.9426), L"356816 408195"},
        {Grids_t::SwissCH1903, At(47.3769, 8.5417), L"683304 247926"},
        {Grids_t::DutchGrid, At(52.3731, 4.8926), L"121318 487363"},
        {Grids_t::NewZealand, At(-41.2865, 174.7762), L"2658759 5989629"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.text));
        const geo::Datum_t datum = DatumOf(c.grid);
        EXPECT_EQ(c.text, c.place.Descriptor(datum, Grid(c.grid)).text);
        // Texts hold whole metres, so a place comes back less than a metre away but not exactly.
        EXPECT_LT(geo::Distance(c.place, Position_t({c.text, {}}, datum, Grid(c.grid))), 1);
    }
    // This one has no datum of its own, but PROJ's numbers need that of Kertau.
    const geo::Datum_t kertau = geo::Settings().FindDatum(geo::Datums_t{57});
    const Position_t kualaLumpur = At(3.139, 101.6869);
    const geo::Grid_t& malaysia = Grid(Grids_t::WestMalayRSO);
    EXPECT_EQ(L"VK 410268 347384", kualaLumpur.Descriptor(kertau, malaysia).text);
    // The letters are written as VK but not checked when read, so "xx" must do as well.
    EXPECT_LT(geo::Distance(kualaLumpur, Position_t({L"xx 410268 347384", {}}, kertau, malaysia)),
              1);
}

// A square is named by its south-west corner. What follows whole coordinates is passed over.
TEST(NationalGrids, ReadWhatPeopleType) {
    // The count of digits sets the size of the square: 388 means 38800, and 0388 means 03880,
    // since leading zeros count. A decimal point in either number makes both of them plain metres,
    // so "388 773.0" is 00388 00773. Words and numbers after complete coordinates change nothing.
    const struct {
        Grids_t grid;
        const wchar_t* text;
        const wchar_t* place;
    } cases[] = {
        {Grids_t::BritNational, L"TQ 388 773", L"TQ 38800 77300"},
        {Grids_t::BritNational, L"TQ 3 7", L"TQ 30000 70000"},
        {Grids_t::BritNational, L"TQ 0388 0073", L"TQ 03880 00730"},
        {Grids_t::BritNational, L"TQ 388.5 773", L"TQ 00388.5 00773"},
        {Grids_t::BritNational, L"TQ 388 773.0", L"TQ 00388 00773"},
        {Grids_t::IrishTransMerc, L"IO 15 34 OSI", L"IO 15000 34000"},
        {Grids_t::BritNational, L"TQ 38888 77326 45 m", L"TQ 38888 77326"},
        {Grids_t::SouthAfrican, L"19 Y0053252 X3755481 1500 m", L"19 Y53252 X3755481"},
    };
    for (const auto& c : cases) {
        const auto read = [&](const wchar_t* text) {
            return Position_t({text, {}}, geo::WGS84(), Grid(c.grid));
        };
        // Compared exactly, since both texts must come down to the same numbers before any
        // projection is done.
        EXPECT_EQ(read(c.place), read(c.text)) << testing::PrintToString(c.text);
    }
}

TEST(NationalGrids, EndWhereTheyCannotTellAPlace) {
    // Pairs of places on either side of a limit where it is sharp. Gauss-Krüger strips reach 1.5°
    // to each side of their meridian, so the last one ends at 16.5° and the first at -1.5°. The
    // South African grid runs from 14° to 34° and includes the equator, but nothing north of it.
    const struct {
        Grids_t grid;
        Position_t inside;
        Position_t outside;
    } cases[] = {
        {Grids_t::BritNational, At(60.8, -0.8), At(65, -1)},
        {Grids_t::BritNational, At(49.9, -6.3), At(52, 8)},
        {Grids_t::IrishTransMerc, At(55.3, -7.4), At(56, -8)},
        {Grids_t::GaussKrueger, At(50, 16.4), At(50, 16.6)},
        {Grids_t::GaussKrueger, At(50, -1.4), At(50, -1.6)},
        {Grids_t::SouthAfrican, At(-30, 14.1), At(-30, 13.9)},
        {Grids_t::SouthAfrican, At(-30, 33.9), At(-30, 34.1)},
        {Grids_t::SouthAfrican, At(0, 19), At(0.0001, 19)},
        {Grids_t::IndiaZoneIIIA, At(11, 75), At(9, 75)},
        {Grids_t::IcelandicGrid, At(65, -9), At(65, -8)},
        {Grids_t::SwissCH1903, At(46, 6), At(45, 6)},
        {Grids_t::WestMalayRSO, At(6.7, 100.2), At(10, 100)},
        {Grids_t::DutchGrid, At(51, 3.5), At(47, 3.5)},
        {Grids_t::NewZealand, At(-47, 167), At(30, 173)},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(static_cast<int>(c.grid));
        const auto text = c.inside.Descriptor(geo::WGS84(), Grid(c.grid));
        EXPECT_LT(geo::Distance(c.inside, Position_t(text, geo::WGS84(), Grid(c.grid))), 1);
        // Writing must throw here rather than give a text that could not be read back as the same
        // place.
        EXPECT_THROW(c.outside.Descriptor(geo::WGS84(), Grid(c.grid)), base::except::OutOfRange_t);
    }
}

TEST(NationalGrids, TellWhatIsWrongWithAText) {
    // Each text has one thing wrong, and the key tells which check must catch it. "19 y5 Y0" fails
    // only at its second letter, so a small y passes as the first. Spaces or commas within a
    // number are refused, because "38 888 77 326" would otherwise be read as 38 and 888 with the
    // rest passed over. The last Swiss text has 2000000 and 1000000 more than coordinates that
    // this grid writes.
    const struct {
        Grids_t grid;
        const wchar_t* text;
        const wchar_t* key;
    } cases[] = {
        {Grids_t::BritNational, L"", L"IDS_GEO_148"},
        {Grids_t::BritNational, L"TQ3 1 1", L"IDS_GEO_149"},
        {Grids_t::BritNational, L"tq 12345 67890", L"IDS_GEO_185"},
        {Grids_t::BritNational, L"VQ 1 1", L"IDS_GEO_185"},
        {Grids_t::BritNational, L"TQ 100000 0", L"IDS_GEO_154"},
        {Grids_t::BritNational, L"TQ 0 100000", L"IDS_GEO_155"},
        {Grids_t::BritNational, L"TI 1 1", L"IDS_GEO_157"},
        {Grids_t::BritNational, L"TQ 388 7732", L"IDS_GEO_176"},
        {Grids_t::BritNational, L"TQ 38888 773", L"IDS_GEO_176"},
        {Grids_t::BritNational, L"TQ 38 888 77 326", L"IDS_GEO_271"},
        {Grids_t::IrishTransMerc, L"io 12345 67890", L"IDS_GEO_159"},
        {Grids_t::GaussKrueger, L"-1 500000 0", L"IDS_GEO_158"},
        {Grids_t::GaussKrueger, L"x", L"IDS_GEO_148"},
        {Grids_t::SouthAfrican, L"14 Y0 X0", L"IDS_GEO_266"},
        {Grids_t::SouthAfrican, L"19 Y1000000 X0", L"IDS_GEO_267"},
        {Grids_t::SouthAfrican, L"19 Y0 X10000000", L"IDS_GEO_268"},
        {Grids_t::SouthAfrican, L"19 5 X0", L"IDS_GEO_269"},
        {Grids_t::SouthAfrican, L"19 y5 Y0", L"IDS_GEO_270"},
        {Grids_t::SouthAfrican, L"19 Y 5 X0", L"IDS_GEO_150"},
        {Grids_t::SouthAfrican, L"19 Y5 X-1", L"IDS_GEO_153"},
        {Grids_t::SouthAfrican, L"19 Y0053252 X3755 481", L"IDS_GEO_271"},
        {Grids_t::SouthAfrican, L"19 Y53,252 X3755481", L"IDS_GEO_271"},
        {Grids_t::WestMalayRSO, L"VW 1000000 0", L"IDS_GEO_208"},
        {Grids_t::WestMalayRSO, L"VW 0 1000000", L"IDS_GEO_209"},
        {Grids_t::SwissCH1903, L"600000", L"IDS_GEO_152"},
        {Grids_t::SwissCH1903, L"2683310 1248059", L"IDS_GEO_283"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::PrintToString(c.text));
        try {
            // Built only for its exception; to get past this line means that the text was
            // accepted.
            Position_t({c.text, {}}, geo::WGS84(), Grid(c.grid));
            ADD_FAILURE() << "was read";
        } catch (const base::except::InvalidUserInput_t& error) {
            // Compares the message itself, so a refusal for another reason fails as well.
            EXPECT_EQ(win::ResourceString(L"geo", c.key, __FILE__, __LINE__), error.Message());
        }
    }
}

// Against the difference of two places that lie north of each other.
TEST(NationalGrids, KnowWhereTheirNorthLies) {
    for (const auto& [grid, place] : {std::pair(Grids_t::BritNational, At(52, 1)),
                                      {Grids_t::IrishTransMerc, At(53.4, -6)},
                                      {Grids_t::GaussKrueger, At(50, 13)},
                                      {Grids_t::SouthAfrican, At(-30, 18.2)},
                                      {Grids_t::IndiaZoneIIA, At(26, 80)},
                                      {Grids_t::IcelandicGrid, At(65, -22)},
                                      {Grids_t::SwissCH1903, At(47, 9)},
                                      {Grids_t::WestMalayRSO, At(4, 103)},
                                      {Grids_t::NewZealand, At(-40, 175)},
                                      {Grids_t::DutchGrid, At(52, 6)}}) {
        // Gives the easting and northing of a written place, counted towards east and north
        // whatever the grid's own axes. Letters are dropped, so both places compared must lie in
        // the same lettered square and the same zone, or the difference would jump.
        const auto numbers = [&](const Position_t& position) {
            std::wstring text = position.Descriptor(geo::WGS84(), Grid(grid)).text;
            for (wchar_t& letter : text) {  // "19 Y0012 X0034", "TQ 12 34"
                // Letters come after '9' in the character set, while digits, spaces and the minus
                // sign do not, so a negative number keeps its sign.
                letter = letter > L'9' ? L' ' : letter;
            }
            std::wistringstream fields(text);
            // Their first number is the zone, which would otherwise be taken for the easting.
            const bool hasZone = grid == Grids_t::GaussKrueger || grid == Grids_t::SouthAfrican;
            double zone = 0;
            double easting = 0;
            double northing = 0;
            if (hasZone) {
                fields >> zone;
            }
            fields >> easting >> northing;
            // The South African axes point west and south, so both numbers change sign.
            const double sign = grid == Grids_t::SouthAfrican ? -1 : 1;
            return std::pair(sign * easting, sign * northing);
        };
        const auto [fromEast, fromNorth] = numbers(place);
        // A step of 0.1° is about 11 km. That is long enough for the rounding to metres to matter
        // little, and short enough for the line to be nearly straight.
        const auto [toEast, toNorth] = numbers(At(place.LatDegrees() + 0.1, place.LonDegrees()));
        // A line to true north leans to the side away from which grid north is turned.
        const double degrees = -std::atan2(toEast - fromEast, toNorth - fromNorth) * 180 / M_PI;
        // An error of one metre in 11 km already turns the line by 0.005°, so the tolerance cannot
        // be much smaller.
        EXPECT_NEAR(degrees, Grid(grid).Convergence(place, geo::WGS84()), 0.02)
            << static_cast<int>(grid);
    }
}

}  // namespace
