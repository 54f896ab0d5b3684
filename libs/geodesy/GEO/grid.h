#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "GEO/datum.h"
#include "GEO/polyline.h"

namespace geo {

class Box_t;

// The ways to write a position, by the numbers that the settings keep.
enum class Grids_t : int {
    BritNational,
    GaussKrueger,
    IndiaZone0,
    IndiaZoneIA,
    IndiaZoneIB,
    IndiaZoneIIA,
    IndiaZoneIIB,
    IndiaZoneIIIA,
    IndiaZoneIIIB,
    IndiaZoneIVA,
    IndiaZoneIVB,
    IndoEquatLCO,
    IndoIrianLCO,
    IndoSouthLCO,
    IrishTransMerc,
    LatLonDegrees,
    LatLonDegMins,
    LatLonDMS,
    Maidenhead,
    Mgrs,
    NewZealand,
    SwedishRT90,
    SwissCH1903,
    TaiwanUtm,
    Ups,
    Utm,
    WestMalayRSO,
    UserGrid,
    DutchGrid,
    Finnish,
    Qatar,
    LoranTD,
    SouthAfrican,
    HungarianGrid,
    RT90,
    IcelandicGrid,
    Usng,
    SwedishRT99,
    NewZealandTM,
    Beijing54,
    Xian80,
    IrishTM,
    GoogleDms,
    GoogleDmm,
};
inline constexpr int gcGridCount = 44;

// A position as people read and type it.
struct PosDescriptor_t {
    std::wstring text;
    glo::Optional_t<double> altitude;  // metres, in the datum of the text
};

// Lines to draw over a map, each with its label.
using GridLines_t = std::vector<std::pair<Polyline_t, std::wstring>>;

// Turns positions into texts and back.
//
// Positions are WGS 84; the text is in the datum that the caller passes. A place that the grid
// cannot express throws base::except::OutOfRange_t, and so do coordinates that lead beyond a pole.
// A text that cannot be read throws base::except::InvalidUserInput_t, whose message tells the user
// which part is at fault.
//
// Grids never change, so all threads may use the same one.
class Grid_t {
public:
    virtual ~Grid_t() = default;

    PosDescriptor_t PosToDesc(const Position_t& position, glo::Optional_t<double> altitude,
                              const Datum_t& datum) const;
    // The altitude of the descriptor is not used: give the one that is to be converted.
    std::pair<Position_t, glo::Optional_t<double>> DescToPos(const PosDescriptor_t& descriptor,
                                                             glo::Optional_t<double> altitude,
                                                             const Datum_t& datum) const;

    // One half of the text alone. Only for latitude/longitude grids: on others it ends the process.
    virtual std::wstring PosToLatDesc(const Position_t& position, const Datum_t& datum) const;
    virtual std::wstring PosToLonDesc(const Position_t& position, const Datum_t& datum) const;

    virtual Grids_t GridType() const = 0;

    // From true north to the north of the grid, in degrees clockwise.
    virtual double Convergence(const Position_t& position, const Datum_t& datum) const = 0;

    // Ask before GridLines(), which ends the process where there are none.
    virtual bool SupportsGridLines() const { return false; }
    // Lines that are about so far apart, or further, and cover the box.
    virtual GridLines_t GridLines(const Box_t& box, const Semidiff_t& spacing,
                                  const Datum_t& datum) const;

protected:
    // The position in the datum, in radians. Throws base::except::OutOfRange_t when the result is
    // not a valid position, as with a wrong user-defined datum.
    static FloatPosition_t InDatum(const Position_t& position, glo::Optional_t<double>& altitude,
                                   const Datum_t& datum);
    // The box in the datum, for the area that lines are to cover.
    static Box_t InDatum(const Box_t& box, const Datum_t& datum);

private:
    // What a derived grid implements. Places are in radians, in the datum.
    virtual std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const = 0;
    virtual FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const = 0;
};

// The grids that are always there. Those whose parameters the user chooses (UserGrid, LoranTD,
// Beijing54, Xian80) belong to the settings.
const std::map<Grids_t, const Grid_t*>& GridTable();

}  // namespace geo
