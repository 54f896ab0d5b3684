#pragma once

#include <map>
#include <string>

#include "GEO/grid.h"

namespace geo {

struct Vector_t;

// The ways to show a direction, by the numbers that the settings keep.
enum class Headings_t : int { AutoMagnetic, Grid, True, UserMagnetic, Cardinal };
inline constexpr int gcHeadingCount = 5;

class HeadingNameNotFound_t : public base::except::OutOfRange_t {
public:
    HeadingNameNotFound_t(const char* sourceFile, unsigned short line)
        : OutOfRange_t(sourceFile, line, {}) {}
};

// The names of the headings in the user's language.
const std::map<Headings_t, std::wstring>& HeadingDisplayNames();

// Shows the bearing of a vector as the user wants to see it.
//
// Texts have so many decimals, or six digits with a precision below 0. What would round to 360 is
// shown as 0. The narrow texts are English in ISO 8859-1, unlike narrow texts elsewhere: never join
// them to UTF-8.
class Heading_t {
public:
    virtual ~Heading_t() = default;

    virtual Headings_t HeadingType() const = 0;
    virtual double Value(const Vector_t& vector) const = 0;  // degrees

    virtual std::wstring ToString(const Vector_t& vector, int precision) const;  // "45°"
    virtual std::string ToEnuString(const Vector_t& vector, int precision) const;
    std::wstring AsString(const Vector_t& vector, int precision) const;  // "45° true"
    std::string AsEnuString(const Vector_t& vector, int precision) const;

    std::wstring DisplayName() const;  // throws HeadingNameNotFound_t
    std::wstring Suffix() const;       // may be empty
    std::string EnuSuffix() const;
};

class TrueHeading_t : public Heading_t {
public:
    Headings_t HeadingType() const override { return Headings_t::True; }
    double Value(const Vector_t& vector) const override;
};

// Shows the bearing from magnetic north, which comes from the built-in table.
class AutoMagHeading_t : public Heading_t {
public:
    Headings_t HeadingType() const override { return Headings_t::AutoMagnetic; }
    double Value(const Vector_t& vector) const override;
};

// Shows the bearing from magnetic north as the user gives it.
class UserMagHeading_t : public Heading_t {
public:
    explicit UserMagHeading_t(double variation) : mVariation(variation) {}

    double Variation() const { return mVariation; }  // degrees, east positive
    void Variation(double variation) { mVariation = variation; }

    Headings_t HeadingType() const override { return Headings_t::UserMagnetic; }
    double Value(const Vector_t& vector) const override;

private:
    double mVariation;
};

// Shows the bearing from the north of a grid, which must outlive this.
class GridHeading_t : public Heading_t {
public:
    GridHeading_t(const geo::Datum_t& datum, const geo::Grid_t& grid)
        : mDatum(datum), mGrid(&grid) {}

    const geo::Datum_t& Datum() const { return mDatum; }
    const geo::Grid_t& Grid() const { return *mGrid; }
    void Datum(const geo::Datum_t& datum) { mDatum = datum; }
    void Grid(const geo::Grid_t& grid) { mGrid = &grid; }

    Headings_t HeadingType() const override { return Headings_t::Grid; }
    double Value(const Vector_t& vector) const override;

private:
    Datum_t mDatum;
    const Grid_t* mGrid;
};

// Shows the bearing as one of the eight compass points, which are also the whole text.
class CardinalHeading_t : public Heading_t {
public:
    Headings_t HeadingType() const override { return Headings_t::Cardinal; }
    double Value(const Vector_t& vector) const override;
    std::wstring ToString(const Vector_t& vector, int precision) const override;
    std::string ToEnuString(const Vector_t& vector, int precision) const override;
};

}  // namespace geo
