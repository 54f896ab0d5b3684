/*
 * Reads and writes the figures as one fixed sequence, by walking the same tied list of fields in
 * both directions.
 */
#include "UDB/tracks/device_track_stats.h"

#include <tuple>

#include "DOC/optional.h"

namespace udb {

namespace {

template <typename Stats>
auto StoredFields(Stats& of) {
    // The order here is the order in the document, so a swapped or inserted field shifts what is
    // read from stored ones. References let Read() fill the object.
    return std::tie(of.Distance, of.TimerTime, of.TotalElapsedTime, of.MovingTime, of.StoppedTime,
                    of.MovingSpeed, of.MaxSpeed, of.MaxElevation, of.MinElevation, of.Ascent,
                    of.Descent, of.AvgAscentRate, of.MaxAscentRate, of.AvgDescentRate,
                    of.MaxDescentRate, of.Calories, of.AvgHeartRate, of.AvgCadence);
}

}  // namespace

void DeviceTrackStats_t::Read(doc::Input_t& in) {
    std::apply([&in](auto&... fields) { (in >> ... >> fields); }, StoredFields(*this));
}

void DeviceTrackStats_t::Write(doc::Output_t& out) const {
    std::apply([&out](auto&... fields) { (out << ... << fields); }, StoredFields(*this));
}

}  // namespace udb
