#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

// Sorts the many types of map features into the kinds that drawing and searching tell apart. A kind
// is a number; only those that some code asks for have a name.
namespace map {

class KindTable_t {
public:
    // Row n lists the types of kind n, as MPL/type_list.h explains. A subtype that no row names has
    // the kind of its whole type.
    KindTable_t(std::span<const std::string_view> rows, int unlisted);

    int Lookup(std::uint16_t type, std::uint8_t subtype) const;

private:
    using Entry_t = std::pair<std::uint32_t, int>;  // a type with a subtype, and its kind

    std::vector<Entry_t>::const_iterator Find(std::uint32_t key) const;

    std::vector<Entry_t> mEntries;  // sorted
    int mUnlisted;
};

class MapAreas_t : public KindTable_t {
public:
    enum AreaType_t : int { Unlisted = 67 };

    using KindTable_t::KindTable_t;
};

class MapLines_t : public KindTable_t {
public:
    enum LineType_t : int {
        // Roads, from the largest to the smallest.
        Interstate = 1,
        Driveway = 7,
        Ramp = 8,
        Roundabout = 11,

        MinorContour = 23,
        IntermediateContour = 24,
        MajorContour = 25,
        MinorDepthContour = 26,
        IntermediateDepthContour = 27,
        MajorDepthContour = 28,
        ChartDepthContour = 41,

        Unlisted = 75,  // and one listed type
    };

    using KindTable_t::KindTable_t;
};

class MapPoints_t : public KindTable_t {
public:
    enum PointType_t : int {
        Navaid = 17,
        Obstruction = 18,
        Exit = 22,
        Sounding = 28,
        SpotHeight = 29,
        ChartObstruction = 32,
        ChartLabel = 34,
        FishingSpot = 36,
        FederalBlock = 38,
        Unlisted = 40,
    };

    using KindTable_t::KindTable_t;
};

// They live until the process ends.
const MapAreas_t& MapAreas();
const MapLines_t& MapLines();
const MapPoints_t& MapPoints();

}  // namespace map
