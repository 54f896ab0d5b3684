#pragma once

#include "GEO/box.h"
#include "GEO/grid.h"
#include "GEO/grids/utm_base.h"

namespace geo {

// A place as UTM names it: metres within a zone, and the letter of its band of latitude.
struct UtmCoords_t {
    int zone;
    wchar_t letter;
    int easting;
    int northing;
};

// The zones and bands of UTM, and lines drawn through them. Latitudes from 80° south to 84° north.
class UtmGridBase_t : public UtmBase_t {
public:
    virtual ~UtmGridBase_t() = default;

    static constexpr double mcK0 = 0.9996;
    static constexpr double mcMaxLat = 84;  // degrees
    static constexpr double mcMinLat = -80;
    static constexpr int mcFalseEasting = 500000;  // metres
    static constexpr int mcFalseNorthing = 10000000;
    // Lines that would lie further apart are not drawn.
    static constexpr int mcMaxSpacingMeters = 890555;

    // Throws base::except::OutOfRange_t for what lies beyond the bands. Angles are in radians.
    static wchar_t ZoneLetter(double latitude);
    static int ZoneNumber(double longitude, wchar_t letter);
    static double CentralMeridian(int zone);

    static UtmCoords_t FromLatLon(const FloatPosition_t& place, const Spheroid_t& spheroid);
    // For places around a zone. Checks nothing; numbers may be negative.
    static UtmCoords_t FromLatLonGivenZone(const FloatPosition_t& place, const Spheroid_t& spheroid,
                                           int zone, wchar_t letter);
    static FloatPosition_t ToLatLon(const Spheroid_t& spheroid, wchar_t letter, int zone,
                                    double easting, double northing);

    // The round number of metres for lines that are to be so far apart.
    static int CalculateSpacing(const Semidiff_t& distance);

protected:
    // The part of a zone that lines are drawn in: within one band, and within what is shown. Its
    // box is in the datum, as all edges of zones and bands are.
    struct Cell_t {
        int zone;
        wchar_t letter;
        Box_t box;
        // The coordinates of the corners.
        int minEasting;
        int maxEasting;
        int minNorthing;
        int maxNorthing;
    };

    // The lines of every cell that the box touches. The box is in the datum.
    GridLines_t LinesWithin(const Box_t& box, const Semidiff_t& distance,
                            const Datum_t& datum) const;
    virtual void AddGridLines(const Cell_t& cell, int spacing, const Datum_t& datum,
                              GridLines_t& lines) const = 0;

    // Where the first line runs: all of them lie on multiples of the spacing.
    static int FirstMultiple(int spacing, int from) {
        return (from + spacing - 1) / spacing * spacing;
    }
    // Adds a line of one easting, from one northing to another.
    static void AddEastingLine(const Cell_t& cell, int easting, int fromNorthing, int toNorthing,
                               const std::wstring& label, const Datum_t& datum, GridLines_t& lines);
    // Adds a line of one northing, from one easting to another.
    static void AddNorthingLine(const Cell_t& cell, int northing, int fromEasting, int toEasting,
                                const std::wstring& label, const Datum_t& datum,
                                GridLines_t& lines);

private:
    void AddBoxLines(int spacing, const Box_t& box, const Datum_t& datum, GridLines_t& lines) const;
    void AddBandLines(int band, int spacing, const Box_t& box, const Datum_t& datum,
                      GridLines_t& lines) const;
    static Cell_t MakeCell(int zone, wchar_t letter, const Box_t& box, const Spheroid_t& spheroid);
};

}  // namespace geo
