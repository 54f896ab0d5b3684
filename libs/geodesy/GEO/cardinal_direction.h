#pragma once

#include <string>

#include "base/except.h"

namespace geo {

class CardinalDirectionsAbbreviationNotFound_t : public base::except::OutOfRange_t {
public:
    CardinalDirectionsAbbreviationNotFound_t(const char* sourceFile, unsigned short line)
        : OutOfRange_t(sourceFile, line, {}) {}
};

// One of the eight points of the compass.
class CardinalDirection_t {
public:
    enum CardinalDirections_t : int { N, NE, E, SE, S, SW, W, NW };

    // The direction of a heading in degrees. The sectors begin half a degree early: 22° is NE
    // already.
    explicit CardinalDirection_t(double heading);
    // Throws CardinalDirectionsAbbreviationNotFound_t for anything but the eight directions.
    CardinalDirection_t(CardinalDirections_t direction)
        : CardinalDirection_t(static_cast<int>(direction)) {}
    explicit CardinalDirection_t(int direction);

    CardinalDirections_t Value() const { return mDirection; }
    std::wstring Abbreviation() const;
    std::string EnuAbbreviation() const;  // in English
    std::wstring Name() const;

private:
    CardinalDirections_t mDirection;
};

}  // namespace geo
