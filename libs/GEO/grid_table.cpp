/*
 * Collects one object for each supported grid in a map, so that callers can get from a grid type
 * to the object that reads and writes it. Grids that differ only in their projection's numbers
 * come from a table of constants, the others from their own classes or shared instances.
 */
#include "GEO/grid.h"
#include "GEO/grids/lat_lon.h"
#include "GEO/grids/maidenhead.h"
#include "GEO/grids/mgrs.h"
#include "GEO/grids/user_grid.h"

namespace geo {

namespace {

// As the registers of coordinate systems describe them: central meridian, scale, false easting and
// northing.
constexpr struct {
    Grids_t type;
    // In degrees, negative to the west, as the -8 of IrishTM shows.
    double centralMeridian;
    double scale;
    double falseEasting;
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

std::map<Grids_t, const Grid_t*> MakeGridTable() {
    std::map<Grids_t, const Grid_t*> table;
    // The key is what the grid itself reports; emplace keeps the first grid if two report the same
    // type.
    const auto add = [&](const Grid_t* grid) { table.emplace(grid->GridType(), grid); };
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
    return table;
}

}  // namespace

const std::map<Grids_t, const Grid_t*>& GridTable() {
    // Built at the first call and not deleted, so the reference stays valid during exit too.
    static const auto& table = *new std::map(MakeGridTable());  // the grids live as long as it
    return table;
}

}  // namespace geo
