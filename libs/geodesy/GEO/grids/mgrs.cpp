#include "GEO/grids/mgrs.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "GEO/grids/fields.h"
#include "GEO/radians.h"

namespace geo {

namespace {

constexpr int cSquare = 100000;      // metres
constexpr int cRowLetters = 20;      // after which the rows of UTM squares begin again
constexpr int cPole = 20 * cSquare;  // easting and northing of a pole
constexpr std::wstring_view cPolarColumns = L"ABCFGHJKLPQRSTUXYZ";

struct Square_t {
    wchar_t column;
    wchar_t row;
};

// How many letters further the rows of a zone begin than those of zone 1. Datums on old spheroids
// shift them all.
int GridAdjustment(const Datum_t& datum, int zone) {
    const bool isShifted = (datum.id >= Datums_t::Nad27First && datum.id <= Datums_t::Nad27Last) ||
                           datum.spheroid == gcClarke1880 || datum.spheroid == gcBessel1841 ||
                           datum.spheroid == gcBessel1841Namibia;
    return (zone % 2 == 0 ? 5 : 0) + (isShifted ? 10 : 0);
}

// Each zone has eight columns; those of three neighbours are different.
Square_t SquareOf(int zone, int easting, int northing, const Datum_t& datum) {
    const int row = northing / cSquare + GridAdjustment(datum, zone);
    return {UtmBase_t::GridLetter(easting / cSquare + (zone - 1) % 3 * 8),
            UtmBase_t::GridLetter(row % cRowLetters + 1)};
}

// The number of the row, counted from where the northings begin: the first with this letter that
// lies in the band.
int RowOf(wchar_t letter, wchar_t band, int zone, const Datum_t& datum) {
    constexpr double cRowsInBand = 8.8956;
    const int bandsFromEquator = UtmBase_t::GridIndex(band) - UtmBase_t::GridIndex(L'N');
    // One row more than there seems to be room for: the bands W and X begin lower.
    const int first =
        static_cast<int>(bandsFromEquator * cRowsInBand) + (bandsFromEquator < 0 ? 99 : 0) - 1;
    const int missing = UtmBase_t::GridIndex(letter) - GridAdjustment(datum, zone) - first;
    return first + (missing % cRowLetters + cRowLetters) % cRowLetters;
}

// From the south-west corner of a square, in metres. With fewer than five digits the last ones are
// taken as zeros.
double Metres(std::wstring_view digits) {
    double value = 0;
    for (const wchar_t digit : digits) {
        if (!impl::IsDigit(digit)) {
            impl::Refuse("IDS_GEO_178");
        }
        value = value * 10 + (digit - L'0');
    }
    return value * std::pow(10, 5 - static_cast<double>(digits.size()));
}

std::wstring FiveDigits(int metres) {
    return impl::Fixed(metres % cSquare, 0, 5);
}

std::wstring WritePolar(const FloatPosition_t& place) {
    const Ups_t::Coords_t coords = Ups_t::FromLatLon(place);
    const bool isNorth = place.latitude > 0;
    const bool isEast = coords.easting >= cPole;  // after rounding, as the column is
    const int column = coords.easting / cSquare - (isEast ? 20 : 2);
    const int row = coords.northing / cSquare - (isNorth ? 12 : 7);
    return std::wstring{isNorth ? (isEast ? L'Z' : L'Y') : (isEast ? L'B' : L'A'),
                        cPolarColumns.at(column), UtmBase_t::GridLetter(row)} +
           FiveDigits(coords.easting) + FiveDigits(coords.northing);
}

FloatPosition_t ReadPolar(wchar_t letter, const Square_t& square, double easting, double northing) {
    const std::size_t index = cPolarColumns.find(square.column);
    if (index == cPolarColumns.npos) {
        impl::Refuse("IDS_GEO_177", std::wstring(1, square.column));
    }
    const bool isEast = letter == L'B' || letter == L'Z';
    const int column = static_cast<int>(index) - (isEast ? 0 : 18);
    const wchar_t poleRow = letter > L'X' ? L'H' : L'N';
    const int row = UtmBase_t::GridIndex(square.row) - UtmBase_t::GridIndex(poleRow);
    return Ups_t::ToLatLon(letter, easting + cPole + column * cSquare,
                           northing + cPole + row * cSquare);
}

}  // namespace

double Mgrs_t::Convergence(const Position_t& position, const Datum_t& datum) const {
    const double latitude = position.LatDegrees();
    return latitude > mcMinLat && latitude < mcMaxLat ? mUtm.Convergence(position, datum)
                                                      : mUps.Convergence(position, datum);
}

GridLines_t Mgrs_t::GridLines(const Box_t& box, const Semidiff_t& spacing,
                              const Datum_t& datum) const {
    return LinesWithin(InDatum(box, datum), spacing, datum);
}

// Square by square, so that each label names the square that its line is in.
void Mgrs_t::AddGridLines(const Cell_t& cell, int spacing, const Datum_t& datum,
                          GridLines_t& lines) const {
    const auto nextSquare = [](int metres) { return (metres / cSquare + 1) * cSquare; };
    for (int south = cell.minNorthing; south < cell.maxNorthing; south = nextSquare(south)) {
        for (int west = cell.minEasting; west < cell.maxEasting; west = nextSquare(west)) {
            Cell_t part = cell;
            part.minEasting = west;
            part.maxEasting = std::min(nextSquare(west), cell.maxEasting);
            part.minNorthing = south;
            part.maxNorthing = std::min(nextSquare(south), cell.maxNorthing);
            AddSquareLines(part, spacing, datum, lines);
        }
    }
}

// The lines on the south and west edges are the square's own.
void Mgrs_t::AddSquareLines(const Cell_t& part, int spacing, const Datum_t& datum,
                            GridLines_t& lines) {
    const Square_t square = SquareOf(part.zone, part.minEasting, part.minNorthing, datum);
    const std::wstring label =
        std::to_wstring(part.zone) + part.letter + L" " + square.column + square.row + L" ";
    for (int easting = FirstMultiple(spacing, part.minEasting); easting < part.maxEasting;
         easting += spacing) {
        AddEastingLine(part, easting, part.minNorthing, part.maxNorthing,
                       label + std::to_wstring(easting % cSquare), datum, lines);
    }
    for (int northing = FirstMultiple(spacing, part.minNorthing); northing < part.maxNorthing;
         northing += spacing) {
        AddNorthingLine(part, northing, part.minEasting, part.maxEasting,
                        label + std::to_wstring(northing % cSquare), datum, lines);
    }
}

std::wstring Mgrs_t::Write(const FloatPosition_t& place, const Datum_t& datum) const {
    if (place.latitude >= Radians(mcMaxLat) || place.latitude <= Radians(mcMinLat)) {
        return WritePolar(place);
    }
    const UtmCoords_t coords = FromLatLon(place, datum.spheroid);
    const Square_t square = SquareOf(coords.zone, coords.easting, coords.northing, datum);
    return std::to_wstring(coords.zone) + coords.letter + square.column + square.row +
           FiveDigits(coords.easting) + FiveDigits(coords.northing);
}

FloatPosition_t Mgrs_t::Read(const std::wstring& text, const Datum_t& datum) const {
    impl::Fields_t fields(text);
    const bool hasZone = !Ups_t::IsPolar(fields.Peek());
    const int zone = hasZone ? fields.Integer("IDS_GEO_169") : 0;
    const bool isPolar = Ups_t::IsPolar(fields.Peek());  // any zone will do
    if (!isPolar && (zone < 1 || zone > 60)) {
        impl::Refuse("IDS_GEO_170");
    }
    const wchar_t band = fields.Letter("IDS_GEO_171");
    if (!isPolar && (band < L'C' || band > L'X')) {
        impl::Refuse("IDS_GEO_172");
    }
    const wchar_t column = fields.Letter("IDS_GEO_173");
    const Square_t square{column, fields.Letter("IDS_GEO_173")};
    if (!impl::IsLetter(square.column) || !impl::IsLetter(square.row)) {
        impl::Refuse("IDS_GEO_174");
    }
    const std::wstring digits = fields.WordOrNone();
    if (digits.size() % 2 != 0) {
        impl::Refuse("IDS_GEO_176");
    }
    fields.RefuseMoreNumbers("IDS_GEO_176");
    const double easting = Metres(std::wstring_view(digits).substr(0, digits.size() / 2));
    const double northing = Metres(std::wstring_view(digits).substr(digits.size() / 2));
    if (isPolar) {
        return ReadPolar(band, square, easting, northing);
    }
    const int westEdge = (GridIndex(square.column) % 8 + 1) * cSquare;
    const int southEdge = RowOf(square.row, band, zone, datum) * cSquare;
    return ToLatLon(datum.spheroid, band, zone, easting + westEdge, northing + southEdge);
}

}  // namespace geo
