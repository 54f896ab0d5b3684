/*
 * Builds the table that leads from a grid's type to the one object that converts for it. Simple
 * projections come from two tables of parameters, the others from classes of their own, and a few
 * are shared objects that other code can reach as well. Of the 44 types 40 are entered; UserGrid,
 * LoranTD, Beijing54 and Xian80 are not, so a lookup must be ready to find nothing.
 */
#include "GEO/grid.h"
#include "GEO/grids/dutch.h"
#include "GEO/grids/gauss_krueger.h"
#include "GEO/grids/indo_equat.h"
#include "GEO/grids/lambert.h"
#include "GEO/grids/lat_lon.h"
#include "GEO/grids/lettered_grid.h"
#include "GEO/grids/maidenhead.h"
#include "GEO/grids/mgrs.h"
#include "GEO/grids/new_zealand.h"
#include "GEO/grids/south_african.h"
#include "GEO/grids/swiss_ch1903.h"
#include "GEO/grids/user_grid.h"
#include "GEO/grids/west_malaysian.h"

namespace geo {

namespace {

// Angles are in degrees, false eastings and northings in metres.
constexpr struct {
    Grids_t type;
    double centralMeridian;
    double scale;
    double falseEasting;
    // There is no latitude of origin here, so the distance from the equator to it is part of this
    // number. IrishTM has 750000 m at 53.5 degrees north, about 5929198 m from the equator: 750000
    // - 5929198 = -5179198.
    double falseNorthing;
} cTransverseMercatorGrids[] = {
    {Grids_t::SwedishRT90, 15.80827778, 1, 1500000, 0},
    {Grids_t::TaiwanUtm, 121, 0.9999, 250000, 0},
    {Grids_t::Finnish, 27, 1, 3500000, 0},
    {Grids_t::Qatar, 51.21666667, 0.99999, 200000, -2405140},
    {Grids_t::RT90, 15.80628, 1.0000056, 1500064.2, -667.7},
    {Grids_t::NewZealandTM, 173, 0.9996, 1600000, 10000000},
    {Grids_t::IrishTM, -8, 0.99982, 600000, -5179198},
};

constexpr struct {
    Grids_t type;
    double originLatitude;
    double originLongitude;
    double falseEasting;
    double falseNorthing;
    // Applies at the latitude of origin: 0.998786408 makes a kilometre there about 1.2 m shorter
    // on the grid.
    double scale;
} cLambertGrids[] = {
    {Grids_t::IndiaZone0, 39.5, 68, 2153866.4, 2368292.9, 0.998461539},
    {Grids_t::IndiaZoneIA, 32.5, 68, 2743196.4, 914398.8, 0.998786408},
    {Grids_t::IndiaZoneIB, 32.5, 90, 2743196.4, 914398.8, 0.998786408},
    {Grids_t::IndiaZoneIIA, 26, 74, 2743196.4, 914398.8, 0.998786408},
    {Grids_t::IndiaZoneIIB, 26, 90, 2743196.4, 914398.8, 0.998786408},
    {Grids_t::IndiaZoneIIIA, 19, 80, 2743196.4, 914398.8, 0.998786408},
    {Grids_t::IndiaZoneIIIB, 19, 100, 2743196.4, 914398.8, 0.998786408},
    {Grids_t::IndiaZoneIVA, 12, 80, 2743196.4, 914398.8, 0.998786408},
    {Grids_t::IndiaZoneIVB, 12, 104, 2743196.4, 914398.8, 0.998786408},
    {Grids_t::IndoIrianLCO, -8, 150, 3000000, 1000000, 0.9997},
    {Grids_t::IndoSouthLCO, -8, 110, 550000, 400000, 0.9997},
};

std::map<Grids_t, const Grid_t*> MakeGridTable() {
    std::map<Grids_t, const Grid_t*> table;
    // The key comes from the grid itself, so each class must return its own type. If two returned
    // the same one, the first would stay and the second would be lost silently.
    const auto add = [&](const Grid_t* grid) { table.emplace(grid->GridType(), grid); };
    // Only the address is kept, so these functions must return objects that outlive the table.
    add(&LatLonDegrees());
    add(&LatLonDegMins());
    add(&LatLonDMS());
    add(new GoogleDms_t);
    add(new GoogleDmm_t);
    add(&Utm());
    add(new Ups_t);
    add(new Mgrs_t);
    add(new Usng_t);
    add(new Maidenhead_t);
    for (const auto& grid : cTransverseMercatorGrids) {
        add(new UserGrid_t(grid.type, grid.centralMeridian, grid.scale, grid.falseEasting,
                           grid.falseNorthing));
    }
    add(new SwedishRt99_t);
    add(new BritNational_t);
    add(new IrishTransMerc_t);
    add(new GaussKrueger_t);
    add(new SouthAfrican_t);
    for (const auto& grid : cLambertGrids) {
        add(new LambertConical_t(grid.type, grid.originLatitude, grid.originLongitude,
                                 grid.falseEasting, grid.falseNorthing, grid.scale));
    }
    // The two latitudes after the origin are the parallels where the cone cuts the spheroid. Their
    // order makes no difference to the cone: here the northern one is first, for Iceland the
    // southern.
    add(new TwoParallelLambertConicConformal_t(Grids_t::HungarianGrid, 47.14439372, 19.04857178,
                                               47.81900336, 46.46970425, 650084.9, 200029.8));
    add(new TwoParallelLambertConicConformal_t(Grids_t::IcelandicGrid, 65, -19, 64.25, 65.75,
                                               500000, 500000));
    add(new IndoEquat_t);
    add(new SwissCH1903_t);
    add(new WestMalaysian_t);
    add(new Dutch_t);
    add(new NewZealand_t);
    return table;
}

}  // namespace

const std::map<Grids_t, const Grid_t*>& GridTable() {
    static const auto& table = *new std::map(MakeGridTable());  // the grids live as long as it
    return table;
}

}  // namespace geo
