// `trk`, `trkseg` and `trkpt`.
#include <cmath>

#include "GPXEX/bindings/accx1.h"
#include "GPXEX/bindings/gpxtrkx.h"
#include "GPXEX/bindings/gpxx2.h"
#include "GPXEX/bindings/gpxx3.h"
#include "GPXEX/bindings/prsx1.h"
#include "GPXEX/bindings/tmox1.h"
#include "GPXEX/bindings/trkx1.h"
#include "GPXEX/bindings/vidx1.h"
#include "GPXEX/records/records.h"
#include "GPXEX/values/colors.h"
#include "UDB/extensions/track_movie_offset.h"

namespace gpxex {

namespace {

constexpr char16_t cPointExtension[] = u"TrackPointExtension";  // in all three generations

// Calls visit(member, field) for each statistic.
template <typename Extension, typename Stats, typename Visit>
void ForEachStatistic(Extension& extension, Stats& stats, Visit visit) {
    visit(extension.Distance(), stats.Distance);
    visit(extension.TimerTime(), stats.TimerTime);
    visit(extension.TotalElapsedTime(), stats.TotalElapsedTime);
    visit(extension.MovingTime(), stats.MovingTime);
    visit(extension.StoppedTime(), stats.StoppedTime);
    visit(extension.MovingSpeed(), stats.MovingSpeed);
    visit(extension.MaxSpeed(), stats.MaxSpeed);
    visit(extension.MaxElevation(), stats.MaxElevation);
    visit(extension.MinElevation(), stats.MinElevation);
    visit(extension.Ascent(), stats.Ascent);
    visit(extension.Descent(), stats.Descent);
    visit(extension.AvgAscentRate(), stats.AvgAscentRate);
    visit(extension.MaxAscentRate(), stats.MaxAscentRate);
    visit(extension.AvgDescentRate(), stats.AvgDescentRate);
    visit(extension.MaxDescentRate(), stats.MaxDescentRate);
    visit(extension.Calories(), stats.Calories);
    visit(extension.AvgHeartRate(), stats.AvgHeartRate);
    visit(extension.AvgCadence(), stats.AvgCadence);
}

// ----- Reading.

template <typename Extension>
bool ReadOlderMeasurements(Element_t extensions, const Schema_t& schema, udb::Trackpoint_t& point) {
    // The result tells whether the extension exists, not whether it held a value. An empty one
    // therefore still keeps ReadMeasurements from trying the older generation.
    const auto extension = FindExtension<Extension>(extensions, schema, cPointExtension);
    if (extension) {
        Take(extension->Temperature(), point.Temperature);
        Take(extension->Depth(), point.Depth);
    }
    return extension.has_value();
}

// The newest extension that is there hides the others, also in what it lacks.
void ReadMeasurements(Element_t extensions, udb::Trackpoint_t& point) {
    if (const auto newest =
            FindExtension<trkx1::TrackPointExtension_t>(extensions, gcTrkx1, cPointExtension)) {
        // This generation tells air from water temperature. The older ones have a single
        // temperature, which goes to a field of its own.
        Take(newest->atemp(), point.AirTemperature);
        Take(newest->wtemp(), point.WaterTemperature);
        Take(newest->depth(), point.Depth);
        Take(newest->hr(), point.HeartRate);
        Take(newest->cad(), point.Cadence);
    } else if (!ReadOlderMeasurements<gpxx3::TrackPointExtension_t>(extensions, gcGpxx3, point)) {
        ReadOlderMeasurements<gpxx2::TrackPointExtension_t>(extensions, gcGpxx2, point);
    }
}

// Unlike the measurements, these extensions don't compete: each is looked for by itself, and a
// point may have all of them.
void ReadSensors(Element_t extensions, udb::Trackpoint_t& point) {
    if (const auto pressures =
            FindExtension<prsx1::PressureExtension_t>(extensions, gcPrsx1, u"PressureExtension")) {
        Take(pressures->apres(), point.APressure);
        Take(pressures->bpres(), point.BPressure);
    }
    if (const auto vectors = FindExtension<accx1::AccelerationExtension_t>(
            extensions, gcAccx1, u"AccelerationExtension")) {
        for (const accx1::AccelerationType_t& vector : vectors->accel()) {
            // The offset is kept as a short, and WriteSensors turns it back through unsigned
            // short. An offset of 40000 is held as -25536 and written as 40000 again.
            point.Accelerations.insert(
                {static_cast<short>(vector.offset()), {vector.x(), vector.y(), vector.z()}});
        }
    }
    // This is a bare element and not an extension with members, so it is read without a binding.
    // Only the first one counts.
    if (const auto powers = extensions.Children(gcPwrx1, u"PowerInWatts"); !powers.empty()) {
        point.Power = NumberIn<unsigned short>(powers.front().Text());
    }
}

void ReadMovie(Element_t extensions, udb::Track_t& track) {
    const auto video =
        FindExtension<vidx1::VideoExtension_t>(extensions, gcVidx1, u"VideoExtension");
    // Only the first table is used, as a track has one movie path.
    if (video && !video->TimeIndexTable().empty()) {
        const vidx1::TimeIndexTable_t& table = video->TimeIndexTable().front();
        // A path without any time index is not taken. WriteMovie likewise writes the table only
        // when both are there.
        if (!table.TimeIndex().empty()) {
            track.MoviePath(table.MoviePath());
        }
        for (const vidx1::TimeIndex_t& index : table.TimeIndex()) {
            track.AddMovieTimeIndex(index.MovieTime(), ValueOf<unsigned int>(index.TrackTime()),
                                    index.TrackSegmentIndex());
        }
    }
    const auto offset = FindExtension<tmox1::TrackMovieOffsetExtension_t>(
        extensions, gcTmox1, u"TrackMovieOffsetExtension");
    // Independent of the video above: an offset is kept even for a track without a movie path.
    if (offset && offset->StartOffsetSecs().present()) {
        track.Extensions().AddOrReplaceExtension(
            std::make_shared<udb::TrackMovieOffset_t>(*offset->StartOffsetSecs()), 0);
    }
}

// ----- Writing.

// Of each point few values, so they are written without a binding: that makes a document each time.
void WriteMeasurements(const Export_t& job, const udb::Trackpoint_t& point) {
    Output_t& out = job.out;
    // What the version 3 extension can hold. Heart rate and cadence are counted only for the newer
    // one.
    const bool hasOlder = point.DisplayTemperature().IsKnown() || point.Depth.IsKnown();
    const bool writesNewer =
        job.WritesNewer() && (hasOlder || point.HeartRate.IsKnown() || point.Cadence.IsKnown());
    if (writesNewer) {
        out.Open({gcTrkx1, L"TrackPointExtension"});
        out.Leaf({gcTrkx1, L"atemp"},
                 point.AirTemperature.IsKnown() ? point.AirTemperature : point.Temperature);
        out.Leaf({gcTrkx1, L"wtemp"}, point.WaterTemperature);
        out.Leaf({gcTrkx1, L"depth"}, point.Depth);
        out.Leaf({gcTrkx1, L"hr"}, point.HeartRate);
        out.Leaf({gcTrkx1, L"cad"}, point.Cadence);
        out.Close();
    }
    // When both formats are written, a newer extension brings this one along. A point with only a
    // heart rate has hasOlder false and writesNewer true, so it gets this element too. With
    // version 3 alone, such a point gets neither.
    if (job.WritesVersion3() && (hasOlder || writesNewer)) {
        out.Open({gcGpxx3, L"TrackPointExtension"});
        out.Leaf({gcGpxx3, L"Temperature"}, point.DisplayTemperature());
        out.Leaf({gcGpxx3, L"Depth"}, point.Depth);
        out.Close();
    }
}

void WriteSensors(const Export_t& job, const udb::Trackpoint_t& point) {
    Output_t& out = job.out;
    // Pressures depend on the newer extensions being wanted. Accelerations and power below are
    // written whatever the job's formats.
    if (job.WritesNewer() && (point.APressure.IsKnown() || point.BPressure.IsKnown())) {
        out.Open({gcPrsx1, L"PressureExtension"});
        out.Leaf({gcPrsx1, L"apres"}, point.APressure);
        out.Leaf({gcPrsx1, L"bpres"}, point.BPressure);
        out.Close();
    }
    if (!point.Accelerations.empty()) {
        out.Open({gcAccx1, L"AccelerationExtension"});
        for (const auto& [offset, vector] : point.Accelerations) {
            out.Open({gcAccx1, L"accel"});
            // Undoes the cast to short made in ReadSensors, so that large offsets don't come out
            // negative.
            out.Attribute(L"offset", NumberText(static_cast<unsigned short>(offset)));
            out.Attribute(L"x", NumberText(vector.x));
            out.Attribute(L"y", NumberText(vector.y));
            out.Attribute(L"z", NumberText(vector.z));
            out.Close();
        }
        out.Close();
    }
    out.Leaf({gcPwrx1, L"PowerInWatts"}, point.Power);
}

void WritePoint(const Export_t& job, const udb::Trackpoint_t& point) {
    job.out.Open(L"trkpt");
    job.out.Position(point.Position);
    // GPX wants altitude and time before the extensions of a point.
    WriteAltitudeAndTime(job.out, point.Altitude, point.Time);
    // Both calls below may write nothing, as many points have neither measurements nor sensor
    // values.
    job.out.OpenUnlessEmpty(L"extensions");
    WriteMeasurements(job, point);
    WriteSensors(job, point);
    job.out.Close();
    job.out.Close();
}

void WritePoints(const Export_t& job, const udb::Track_t& track) {
    // Holds the points up to the first one that begins a new segment, and is also the one left for
    // a track without points.
    job.out.OpenUnlessEmpty(L"trkseg");
    for (const udb::Trackpoint_t& point : track) {
        ThrowIfCancelled(job.cancelled);
        // The marked point belongs to the new segment, so the old one is closed before the point
        // is written. Four points with only the third marked give two segments of two points each.
        if (point.NewSegment) {
            job.out.Close();
            job.out.Open(L"trkseg");
        }
        WritePoint(job, point);
    }
    job.out.Close();
}

void WriteMovie(Output_t& out, const udb::Track_t& track) {
    // An index is of no use without the movie and the other way round, so the extension needs
    // both. ReadMovie applies the same rule to the index.
    if (!track.MoviePath().empty() && !track.MovieTimeIndexes().empty()) {
        vidx1::TimeIndexTable_t table(xml::WritableText(track.MoviePath()));
        for (const udb::Track_t::MovieTimeIndex_t& index : track.MovieTimeIndexes()) {
            table.TimeIndex().push_back(
                vidx1::TimeIndex_t(index.movieTime, index.trackSegmentIndex));
            // The track time is optional in the binding, so it is given after construction and not
            // through the constructor.
            Give(index.trackTime, table.TimeIndex().back().TrackTime());
        }
        vidx1::VideoExtension_t video;
        video.TimeIndexTable().push_back(table);
        WriteExtension(out, vidx1::VideoExtension, video, gcVidx1);
    }
    const auto offset = track.Extensions().GetExtension<udb::TrackMovieOffset_t>(0);
    // For NaN or an infinity the whole extension is left out, not just its value.
    if (offset && std::isfinite(offset->seconds)) {  // no other is a decimal
        tmox1::TrackMovieOffsetExtension_t extension;
        extension.StartOffsetSecs(offset->seconds);
        WriteExtension(out, tmox1::TrackMovieOffsetExtension, extension, gcTmox1);
    }
}

void WriteExtensions(Output_t& out, const udb::Track_t& track) {
    // A track whose color has no counterpart gets no TrackExtension at all, while a route falls
    // back to magenta.
    if (const auto color = DisplayColorOf(track.Color())) {
        gpxx3::TrackExtension_t look;
        look.DisplayColor(*color);
        WriteExtension(out, gpxx3::TrackExtension, look, gcGpxx3);
    }
    if (track.DeviceStats().IsKnown()) {
        gpxtrkx::TrackStatsExtension_t reported;
        ForEachStatistic(reported, track.DeviceStats().GetValue(),
                         [](auto& member, auto& field) { Give(field, member); });
        WriteExtension(out, gpxtrkx::TrackStatsExtension, reported, gcGpxtrkx);
    }
    WriteMovie(out, track);
}

}  // namespace

void TrackReader_t::ReadPoint(Element_t source) {
    udb::Trackpoint_t point(source.Position(), TimeIn(source), AltitudeIn(source));
    // The exchange must stand on the left of the &&, so that the flag is cleared for the first
    // point too. Were it on the right, the empty mOpen would skip it, the flag would stay set, and
    // the second point would begin a segment. The first point of a track is never marked, because
    // there is nothing before it to part from.
    point.NewSegment = std::exchange(mBeginsSegment, false) && !mOpen.empty();
    const Element_t extensions = source.Child(u"extensions");
    ReadMeasurements(extensions, point);
    ReadSensors(extensions, point);
    mOpen.push_back(point);
}

void TrackReader_t::FinishTrack(Element_t element) {
    // Takes the points and leaves mOpen empty for the next track. ReadPoint tells a track's first
    // point by that emptiness.
    udb::Track_t track = std::exchange(mOpen, {});
    // Set again for the next track, whose first ReadPoint clears it.
    mBeginsSegment = true;
    track.Description(DescriptionIn(element));
    track.Links(LinksIn(element));

    const Element_t extensions = element.Child(u"extensions");
    const auto look =
        FindExtension<gpxx3::TrackExtension_t>(extensions, gcGpxx3, u"TrackExtension");
    if (look && look->DisplayColor()) {
        track.Color(ColorOf(*look->DisplayColor()));
    }
    // After the points: an edit may remove them.
    if (const auto reported = FindExtension<gpxtrkx::TrackStatsExtension_t>(
            extensions, gcGpxtrkx, u"TrackStatsExtension")) {
        udb::DeviceTrackStats_t stats;
        ForEachStatistic(*reported, stats, [](auto& member, auto& field) { Take(member, field); });
        track.DeviceStats(stats);
    }
    ReadMovie(extensions, track);
    // A track without points is kept as well, while RouteReader_t drops such a route.
    mFound.push_back({NameIn(element), std::move(track)});
    // Store asks mKeys for the final keys only after the names were reserved here, so the key of a
    // track isn't settled while reading.
    mKeys.Reserve(NameIn(element));
}

void TrackReader_t::Store(const Import_t& import) {
    udb::Database_t& database = import.database;
    // Each track is removed once it is in the database, so the list shrinks as the database grows.
    // On cancelling, the exception leaves the current track and those after it in mFound.
    for (; !mFound.empty(); mFound.pop_front()) {
        ThrowIfCancelled(import.cancelled);
        Found_t& found = mFound.front();
        const udb::TrackId_t key = mKeys.Take(
            {found.name, udb::TrackType_t::User}, database.Tracks(),
            [&](udb::TrackId_t& unnamed) { database.trk_new_key(unnamed); }, udb::NumberedTrkKey);
        // The track is moved, not copied, so the entry in mFound must not be read after this. It
        // is popped next.
        database.trk_insert(key, std::move(found.track));
    }
}

void WriteTracks(const Export_t& job, TrackExtensions_t& further) {
    for (const auto& [key, track] : job.database.Tracks()) {
        // Nothing refers to it by name, but it must stay: it is built before the track is first
        // read and lives until the end of the iteration, after its points were written.
        const udb::Track_t::PassingUse_t use(track);
        job.out.Open(L"trk");
        WriteTexts(job.out, key.Name(), track.Description(), track.Links());
        // A track may have neither color, statistics nor movie, so there may be nothing to put
        // here. A route has at least its RouteExtension and opens the element outright.
        job.out.OpenUnlessEmpty(L"extensions");
        WriteExtensions(job.out, track);
        WriteFurtherExtensions(job.out, further, key);
        job.out.Close();
        // In GPX the segments of a trk follow its extensions.
        WritePoints(job, track);
        job.out.Close();
    }
}

}  // namespace gpxex
