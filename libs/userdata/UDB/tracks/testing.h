#pragma once

#include <random>
#include <vector>

#include "UDB/tracks/track.h"

// Tracks for tests and for the benchmark.
namespace udb::testing {

using Points_t = std::vector<Trackpoint_t>;

// Steps of up to 9 metres each way, a metre up or down, and 1 to 9 seconds.
inline Points_t RandomWalk(std::size_t count, unsigned int seed = 1,
                           geo::Position_t position = {500'000'000, 100'000'000}) {
    std::mt19937 random(seed);
    std::uniform_int_distribution step(-1000, 1000);
    Points_t points;
    long time = 1'000'000L * seed;
    double altitude = 500;
    while (points.size() < count) {
        points.emplace_back(position, glo::Time_t(time), altitude);
        position = {position.Lat() + step(random), geo::East(position.Lon(), step(random))};
        time += 1 + random() % 9;
        altitude += step(random) / 1000.0;
    }
    return points;
}

inline Track_t TrackOf(const Points_t& points) {
    Track_t track;
    for (const Trackpoint_t& point : points) {
        track.push_back(point);
    }
    return track;
}

}  // namespace udb::testing
