// Routes and tracks, each in a file of its own.
#include <charconv>
#include <ranges>

#include "THR/cancel.h"
#include "THR/progress.h"
#include "UDB/routes/route_id.h"
#include "UDB/routes/route_stats.h"
#include "UDB/tracks/track.h"
#include "UDB/tracks/track_id.h"
#include "probe/commands.h"
#include "probe/userdata/record_file.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using udb::Track_t;

// Writes an unknown value as "none" and a known one in fixed notation with two decimals, so
// 12.3456 becomes "12.35".
std::string MetersWord(const glo::Optional_t<double>& meters) {
    if (!meters.IsKnown()) {
        return "none";
    }
    // Sign, point and two decimals come on top of those digits, 313 characters at most, so the
    // conversion can't run out of room and its error code is not looked at.
    char text[400];  // the largest double has 309 digits
    // Built from a start and an end pointer, since to_chars writes no terminating zero.
    return {
        text,
        std::to_chars(text, std::end(text), meters.GetValue(), std::chars_format::fixed, 2).ptr};
}

// Answers one line for the route as a whole, then one for each via point in the order of the
// route.
void Route(const Arguments_t& arguments, Answer_t& answer) {
    udb::RouteId_t key;
    udb::Route_t route;
    ReadRecordFile(arguments[0], key, route);
    answer.Line(TextWord(key.Name().Str()), NumberWord(route.ProfileId()),
                NumberWord(route.total_size()), MetersWord(udb::Length(route)));
    for (auto via = route.via_begin(); via != route.via_end(); ++via) {
        answer.Line(TextWord(via->key.Name().Str()), WordOrNone(via->ArrivalTimeForDisplay()),
                    WordOrNone(via->DepartureTimeForDisplay()), NumberWord(via->TravelTime()));
    }
}

// For callers that need the points alone: the key read along with them is dropped.
Track_t TrackOf(const std::string& word) {
    udb::TrackId_t key;
    Track_t track;
    ReadRecordFile(word, key, track);
    return track;
}

void Track(const Arguments_t& arguments, Answer_t& answer) {
    udb::TrackId_t key;
    Track_t track;
    ReadRecordFile(arguments[0], key, track);
    const Track_t::Stats_t& stats = track.Stats();
    // A mark stands on the point that begins a new segment, so the points before the first mark
    // need one more: five points with a mark on the third give 1 + 1 = 2. Without points the
    // answer is 0.
    const auto marks =
        std::count_if(track.begin(), track.end(), std::mem_fn(&udb::Trackpoint_t::NewSegment));
    answer.Line(TextWord(key.Name().Str()), NumberWord(track.size()),
                NumberWord(track.empty() ? 0 : marks + 1), MetersWord(stats.distance),
                WordOrNone<glo::TimeSpan_t>(stats.totalTime),
                WordOrNone<glo::TimeSpan_t>(stats.movingTime), MetersWord(track.Ascent()),
                MetersWord(track.Descent()));
}

void Points(const Arguments_t& arguments, Answer_t& answer) {
    // The loop itself keeps the returned track alive until its last pass.
    for (const udb::Trackpoint_t& point : TrackOf(arguments[0])) {
        answer.Line(PositionWord(point.Position), WordOrNone(point.Time),
                    MetersWord(point.Altitude), TruthWord(point.NewSegment));
    }
}

// ----- The steps of an edit. Each gets what stands between the colons behind its name.

// From `lowest` to the end.
Track_t::iterator PointOf(Track_t& track, const std::string& word, std::ptrdiff_t lowest = 0) {
    // The end counts as a place: with three points, 3 gives end() and 4 is refused by SignedOf.
    // Callers that read the point must rule out the end themselves.
    return track.begin() + SignedOf(word, lowest, track.end().Index());
}

// A template parameter, not an argument, so that both forms fit the function pointer in cSteps.
template <bool isMarked>
void Append(Track_t& track, const Arguments_t& step) {
    udb::Trackpoint_t point(PositionOf(step[0]));
    point.NewSegment = isMarked;
    track.push_back(point);
}

void Insert(Track_t& track, const Arguments_t& step) {
    track.insert(PointOf(track, step[0]), udb::Trackpoint_t(PositionOf(step[1])), false);
}

void Update(Track_t& track, const Arguments_t& step) {
    const auto where = PointOf(track, step[0]);
    // PointOf lets the end through, but there is no point there to read.
    if (where == track.end()) {
        throw WrongArguments_t();
    }
    // Works on a copy of the old point, so that its time, altitude and segment mark stay as they
    // were.
    udb::Trackpoint_t point = *where;
    point.Position = PositionOf(step[1]);
    track.update(where, point, false);
}

void Erase(Track_t& track, const Arguments_t& step) {
    // The second index may not lie below the first: erase:2:2 passes an empty range, while
    // erase:3:2 is refused.
    const auto first = PointOf(track, step[0]);
    track.erase(first, PointOf(track, step[1], first.Index()), false);
}

void Splice(Track_t& track, const Arguments_t& step) {
    // The fields are the place in this track, the range in the other one, and the other's file.
    // The other track is a local copy, so its file stays unchanged whatever the splice does to it.
    Track_t other = TrackOf(step[3]);
    const auto first = PointOf(other, step[1]);
    track.splice(PointOf(track, step[0]), other, first, PointOf(other, step[2], first.Index()));
}

void Reverse(Track_t& track, const Arguments_t&) {
    track.reverse();
}

void Simplify(Track_t& track, const Arguments_t& step) {
    SimplifyTrack(track, NumberOf<std::size_t>(step[0]));
}

constexpr struct {
    const char* name;
    // How many fields must follow the name. ApplyStep checks this before the call, so the
    // functions above index their fields without a check.
    std::size_t fields;
    void (*apply)(Track_t&, const Arguments_t&);
} cSteps[] = {
    {"append", 1, Append<false>}, {"segment", 1, Append<true>}, {"insert", 2, Insert},
    {"update", 2, Update},        {"erase", 2, Erase},          {"splice", 4, Splice},
    {"reverse", 0, Reverse},      {"simplify", 1, Simplify},
};

// The last field takes the rest, since a path may hold colons.
void ApplyStep(Track_t& track, const std::string& word) {
    std::size_t colon = word.find(':');
    // Without a colon, substr gets npos and the whole word is the name, as in "reverse".
    const auto& step = RowOf(cSteps, word.substr(0, colon));
    Arguments_t fields;
    while (colon != word.npos) {
        const std::size_t start = colon + 1;
        // Looks for a further colon only while more fields are due: in splice:0:1:3:a:b the fourth
        // field is "a:b". At npos the length below is still larger than what is left, so substr
        // takes it all.
        colon = fields.size() + 1 < step.fields ? word.find(':', start) : word.npos;
        fields.push_back(word.substr(start, colon - start));
    }
    // Catches missing fields, and also a colon behind a step that takes none: "reverse:" yields
    // one empty field.
    if (fields.size() != step.fields) {
        throw WrongArguments_t();
    }
    step.apply(track, fields);
}

void Edit(const Arguments_t& arguments, Answer_t& answer) {
    udb::TrackId_t key;
    Track_t track;
    const doc::Info_t header = ReadRecordFile(arguments[0], key, track);
    // Skips the two paths. The steps run in order, so an index refers to the track as the step
    // before left it. One that throws ends the verb before the target is written.
    for (const std::string& step : arguments | std::views::drop(2)) {
        ApplyStep(track, step);
    }
    WriteRecordFile(arguments[1], header, answer, key, track);
}

constexpr Verb_t cVerbs[] = {
    {"data route", "FILE",
     "name, profile id, points, length; then a line a via point: name, arrival, departure, travel "
     "time",
     Route},
    {"data track", "FILE",
     "name, points, segments, distance, total time, moving time, ascent, descent", Track},
    {"data points", "FILE", "a line a point: POS, TIME, altitude, whether it begins a segment",
     Points},
    {"data edit", "FROM TO STEP…",
     "ok; steps are append:POS, segment:POS, insert:I:POS, update:I:POS, erase:I:J, "
     "splice:I:J:K:FILE, reverse, simplify:LIMIT",
     Edit},
};

}  // namespace

void SimplifyTrack(Track_t& track, std::size_t limit) {
    constexpr double cTolerance = 1;  // metres
    thr::Progress_t progress;
    // The filter gets the last point itself, not the place behind it, and a track without points
    // has none.
    if (track.begin() != track.end()) {
        track.DouglasFilter(track.begin(), track.end() - 1, limit, progress,
                            thr::CancelRequestedFunctor_t(), cTolerance);
    }
}

// The span refers to a constant of static storage, so it stays valid for as long as the program
// runs.
std::span<const Verb_t> WayVerbs() {
    return cVerbs;
}

}  // namespace probe
