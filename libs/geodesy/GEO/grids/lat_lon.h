#pragma once

#include "GEO/grid.h"

namespace geo {

// Latitude and longitude. The formats differ in how they write; each reads what any of them writes,
// and much of what people type: "N47 36.2 W122 19.8", "47 36.2N 122 19.8W", "47.6 -122.3".
class LatLon_t : public Grid_t {
public:
    std::wstring PosToLatDesc(const Position_t& position, const Datum_t& datum) const override;
    std::wstring PosToLonDesc(const Position_t& position, const Datum_t& datum) const override;
    double Convergence(const Position_t&, const Datum_t&) const override { return 0; }
    bool SupportsGridLines() const override { return true; }
    GridLines_t GridLines(const Box_t& box, const Semidiff_t& spacing,
                          const Datum_t& datum) const override;

    // The number of degrees for grid lines that are to be so far apart; 0 for no distance.
    double GridLineDegrees(const Semidiff_t& distance) const;

private:
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
    std::wstring LatToAscii(double radians) const;
    std::wstring LonToAscii(double radians) const;
    std::wstring Mark(double angle, const wchar_t* positive, const wchar_t* negative) const;

    // An angle that is not negative, in degrees.
    virtual std::wstring Angle(double degrees) const = 0;
    // Small steps of grid lines are whole numbers of these degrees.
    virtual double GridLineUnit() const = 0;
    virtual bool HasLetters() const { return true; }  // or else a minus sign
};

// "N47.60000° W122.30000°"
class LatLonDegrees_t : public LatLon_t {
public:
    Grids_t GridType() const override { return Grids_t::LatLonDegrees; }

private:
    std::wstring Angle(double degrees) const override;
    double GridLineUnit() const override { return 0.001; }
};

// "N47° 36.000' W122° 18.000'"
class LatLonDegMins_t : public LatLon_t {
public:
    Grids_t GridType() const override { return Grids_t::LatLonDegMins; }

private:
    std::wstring Angle(double degrees) const override;
    double GridLineUnit() const override { return 0.1 / 60; }
};

// "N47° 36' 00.0" W122° 18' 00.0""
class LatLonDMS_t : public LatLon_t {
public:
    Grids_t GridType() const override { return Grids_t::LatLonDMS; }

private:
    std::wstring Angle(double degrees) const override;
    double GridLineUnit() const override { return 10.0 / 3600; }
};

// Degrees and minutes with signs, as map services on the web want them: "47° 36.000' -122° 18.000'"
class GoogleDmm_t : public LatLonDegMins_t {
public:
    Grids_t GridType() const override { return Grids_t::GoogleDmm; }

private:
    bool HasLetters() const override { return false; }
};

class GoogleDms_t : public LatLonDMS_t {
public:
    Grids_t GridType() const override { return Grids_t::GoogleDms; }

private:
    bool HasLetters() const override { return false; }
};

const LatLonDegrees_t& LatLonDegrees();
const LatLonDegMins_t& LatLonDegMins();
const LatLonDMS_t& LatLonDMS();

}  // namespace geo
