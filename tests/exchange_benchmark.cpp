// A long track through GPX and FIT, beside what validating its GPX file alone takes; and the tracks
// of ten years in one GPX file, beside another program that validates it.
//
// Each case runs in a process of its own, so that `peak_MB` is its own too. That of writing
// includes the track.
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <functional>

#include "FITEX/reader.h"
#include "FITEX/writer.h"
#include "GPXEX/gpx_file.h"
#include "GPXEX/validation.h"
#include "THR/cancel.h"
#include "UDB/database/database.h"
#include "WIN/files/temp_file.h"
#include "base/chrono.h"
#include "plat/fs.h"
#include "plat/utf8.h"
#include "support/xmllint.h"

namespace {

// Also the length of one track in FillTracks. Other counts have to be multiples of it, or
// FillTracks makes more points than ExpectPoints allows.
constexpr int cPoints = 200'000;
constexpr int cPointsOfTenYears = 3'000'000;
constexpr int cStart = 1'600'000'000;

// Depends on the index alone, so that processes which share no memory make the same points. The
// remainders keep the values in range: the heart rate runs from 90 to 159, the altitude from 400
// to 999.8. Positions repeat after cPoints, so the tracks of ten years lie on top of each other
// and differ in time.
udb::Trackpoint_t PointAt(int index) {
    udb::Trackpoint_t point({560'000'000 + index % cPoints * 311, 130'000'000 + index % 5000 * 417},
                            glo::Time_t(cStart + index), 400 + index % 3000 / 5.0);
    point.HeartRate = 90 + index % 70;
    point.APressure = 96'000.0 + index % 900;
    return point;
}

// Of this process and of those that it has run.
double ProcessorSeconds() {
    double seconds = 0;
    // The children count only once they have been waited for, which std::system does. That is how
    // the time of xmllint gets in.
    for (const int who : {RUSAGE_SELF, RUSAGE_CHILDREN}) {
        rusage usage{};
        getrusage(who, &usage);
        // User time and system time.
        for (const timeval& time : {usage.ru_utime, usage.ru_stime}) {
            seconds += static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
        }
    }
    return seconds;
}

// ----- The cases. Each restarts the clock when it has made its input.

using Case_t = std::function<void(double& start)>;

// The file is made at the first call, and its name then stays the same for this process and for
// those forked from it.
const std::wstring& GpxPath() {
    static const win::SmartTempFile_t file(L"benchmark", L".gpx", 0);
    return file.Path();
}

const std::wstring& TenYearsPath() {
    static const win::SmartTempFile_t file(L"benchmark", L".gpx", 0);
    return file.Path();
}

const std::wstring& FitPath() {
    static const win::SmartTempFile_t file(L"benchmark", L".fit", 0);
    return file.Path();
}

// Makes tracks of cPoints each: 3,000,000 points give 15 tracks, which start at 0, 200,000 and so
// on up to 2,800,000.
void FillTracks(int count, udb::Database_t& database) {
    for (int first = 0; first < count; first += cPoints) {
        udb::Track_t track;
        for (int index = first; index < first + cPoints; ++index) {
            track.push_back(PointAt(index));
        }
        // The first index serves as the name, which keeps the keys apart.
        database.trk_insert({udb::Name_t(std::to_wstring(first)), {}}, std::move(track));
    }
}

void WriteTracks(int count, const std::wstring& path, double& start) {
    udb::Database_t database;
    FillTracks(count, database);
    // Sets the variable in RunApart that is subtracted at the end, so filling the tracks is not
    // timed.
    start = ProcessorSeconds();
    gpxex::WriteDocument(path, database, thr::CancelRequestedFunctor_t(),
                         gpxex::WriteExtensionMode_t::Both, true, true);
}

void WriteGpx(double& start) {
    WriteTracks(cPoints, GpxPath(), start);
}

void WriteTenYears(double& start) {
    WriteTracks(cPointsOfTenYears, TenYearsPath(), start);
}

// A record has no field for the pressure.
void WriteFit(double&) {
    // Points are made one at a time between the writes, so here their making is part of the time.
    fitex::FitWriter_t writer(FitPath(), true);
    for (int index = 0; index < cPoints; ++index) {
        const udb::Trackpoint_t point = PointAt(index);
        fit::RecordMesg message;
        message.SetFieldFLOAT32Value(fit::Timestamp,
                                     base::chrono::StandardToGpsEpoch(cStart + index));
        message.SetFieldSINT32Value(fit::record::PositionLat, point.Position.Lat());
        message.SetFieldSINT32Value(fit::record::PositionLong, point.Position.Lon());
        message.SetFieldFLOAT32Value(fit::record::Altitude, point.Altitude.GetValue());
        message.SetFieldUINT16Value(fit::record::HeartRate, point.HeartRate.GetValue());
        writer.AppendMessage(message);
    }
}

// Making the reader is all the work that is measured; nothing is asked of it afterwards.
void Validate(double&) {
    xml::IFileStream_t input(GpxPath());
    const xml::Reader_t reader(input.InputSource(), gpxex::ValidationSchemas());
}

// Counts down to 0. With too many points the unsigned count wraps around to a huge number, so that
// fails as well.
void ExpectPoints(std::size_t count, const udb::Database_t& database) {
    for (const auto& [key, track] : database.Tracks()) {
        count -= track.size();
    }
    base::Assert(count == 0);
}

void ReadGpx(double&) {
    udb::Database_t database;
    gpxex::ReadDatabaseFromDocument(GpxPath(), thr::CancelRequestedFunctor_t(), database);
    ExpectPoints(cPoints, database);
}

void ReadTenYears(double&) {
    udb::Database_t database;
    gpxex::ReadDatabaseFromDocument(TenYearsPath(), thr::CancelRequestedFunctor_t(), database);
    ExpectPoints(cPointsOfTenYears, database);
}

// Reads and writes no file: it shows what the points alone cost, to be set against ReadTenYears.
void KeepTenYears(double&) {
    udb::Database_t database;
    FillTracks(cPointsOfTenYears, database);
}

void ValidateTenYears(double&) {
    const std::string folder = plat::fs::Folder(plat::fs::Place::Temporary);
    const std::string command = XmllintCommand(folder) + plat::ReadableUtf8(TenYearsPath());
    // Any exit status but 0 stops the case, so a file that is found invalid gives no time.
    base::Assert(std::system(command.c_str()) == 0);
}

void ReadFit(double&) {
    udb::Database_t database;
    fitex::ReadFitFiles_t().ReadRecordFitFile(FitPath(), database);
    ExpectPoints(cPoints, database);
}

// ----- Measuring them.

struct Cost_t {
    double processorSeconds = 0;
    double peakMegabytes = 0;
};

// Runs the case in a forked child. The child measures its own processor time and sends it through
// a pipe; its peak memory comes from the system when it is reaped.
Cost_t RunApart(const Case_t& run) {
    for (const auto& path : {GpxPath, FitPath, TenYearsPath}) {
        path();  // named here, so that all processes mean the same files
    }
    int ends[2];
    base::Assert(pipe(ends) == 0);
    double seconds = 0;
    // From here on the child has its own copy of the variables, so what it puts into seconds
    // reaches the parent only through the pipe.
    const pid_t child = fork();
    if (child == 0) {
        double start = ProcessorSeconds();
        run(start);
        seconds = ProcessorSeconds() - start;
        // Leaves without running static destructors or flushing output buffers, both of which the
        // child has copied from the parent.
        _exit(write(ends[1], &seconds, sizeof seconds) != sizeof seconds);
    }
    // With this end left open, the read below would wait forever if the child died before writing.
    // Now it returns 0 and the assertion fails.
    close(ends[1]);
    base::Assert(read(ends[0], &seconds, sizeof seconds) == sizeof seconds);
    close(ends[0]);
    rusage usage{};
    // Gives the usage of this one child, where RUSAGE_CHILDREN would give the largest peak of all
    // children so far.
    wait4(child, nullptr, 0, &usage);
    // Linux counts ru_maxrss in kilobytes.
    return {seconds, static_cast<double>(usage.ru_maxrss) / 1024};
}

// The column "Time" is the case's processor time.
void Measure(benchmark::State& state, const Case_t& run) {
    for (auto _ : state) {
        const Cost_t cost = RunApart(run);
        // Takes effect through UseManualTime in Settings; the clock of the library would see the
        // fork and the waiting too.
        state.SetIterationTime(cost.processorSeconds);
        // Overwritten in each round, so the peak of the last one is reported.
        state.counters["peak_MB"] = cost.peakMegabytes;
    }
}

void LongTrack(benchmark::State& state, const Case_t& run) {
    // Static, so the input files are written once, before the first case that needs them, and not
    // again when the function is entered anew. The costs themselves are not used.
    [[maybe_unused]] static const Cost_t cFiles[] = {RunApart(WriteGpx), RunApart(WriteFit)};
    Measure(state, run);
}

void TenYears(benchmark::State& state, const Case_t& run) {
    // Separate from the files of LongTrack, so that a run filtered to those cases does not have to
    // write this large one.
    [[maybe_unused]] static const Cost_t cFile = RunApart(WriteTenYears);
    Measure(state, run);
}

void Settings(benchmark::internal::Benchmark* benchmark) {
    benchmark->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(LongTrack, Validate, Validate)->Apply(Settings);
BENCHMARK_CAPTURE(LongTrack, ReadGpx, ReadGpx)->Apply(Settings);
BENCHMARK_CAPTURE(LongTrack, WriteGpx, WriteGpx)->Apply(Settings);
BENCHMARK_CAPTURE(LongTrack, ReadFit, ReadFit)->Apply(Settings);
// The later Iterations replaces the 3 from Settings, as one round of these cases takes long
// enough.
BENCHMARK_CAPTURE(TenYears, ReadGpx, ReadTenYears)->Apply(Settings)->Iterations(1);
BENCHMARK_CAPTURE(TenYears, Points, KeepTenYears)->Apply(Settings)->Iterations(1);
BENCHMARK_CAPTURE(TenYears, Xmllint, ValidateTenYears)->Apply(Settings)->Iterations(1);

}  // namespace
