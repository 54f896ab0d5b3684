// A long track through GPX and FIT, beside what validating its GPX file alone takes.
//
// Each case runs in a process of its own, so that `peak_MB` is its own too. That of writing
// includes the track.
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <ctime>
#include <functional>

#include "FITEX/reader.h"
#include "FITEX/writer.h"
#include "GPXEX/gpx_file.h"
#include "GPXEX/validation.h"
#include "THR/cancel.h"
#include "UDB/database/database.h"
#include "WIN/files/temp_file.h"
#include "base/chrono.h"

namespace {

constexpr int cPoints = 200'000;
constexpr int cStart = 1'600'000'000;

udb::Trackpoint_t PointAt(int index) {
    udb::Trackpoint_t point({560'000'000 + index * 311, 130'000'000 + index % 5000 * 417},
                            glo::Time_t(cStart + index), 400 + index % 3000 / 5.0);
    point.HeartRate = 90 + index % 70;
    point.APressure = 96'000.0 + index % 900;
    return point;
}

// ----- The cases. Each restarts the clock when it has made its input.

using Case_t = std::function<void(std::clock_t& start)>;

const std::wstring& GpxPath() {
    static const win::SmartTempFile_t file(L"benchmark", L".gpx", 0);
    return file.Path();
}

const std::wstring& FitPath() {
    static const win::SmartTempFile_t file(L"benchmark", L".fit", 0);
    return file.Path();
}

void WriteGpx(std::clock_t& start) {
    udb::Database_t database;
    udb::Track_t track;
    for (int index = 0; index < cPoints; ++index) {
        track.push_back(PointAt(index));
    }
    database.trk_insert({udb::Name_t(L"Long"), {}}, track);
    start = std::clock();
    gpxex::WriteDocument(GpxPath(), database, thr::CancelRequestedFunctor_t(),
                         gpxex::WriteExtensionMode_t::Both, true, true);
}

// A record has no field for the pressure.
void WriteFit(std::clock_t&) {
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

void Validate(std::clock_t&) {
    xml::IFileStream_t input(GpxPath());
    const xml::Reader_t reader(input.InputSource(), gpxex::ValidationSchemas());
}

void ExpectTheTrack(const udb::Database_t& database) {
    base::Assert(!database.empty() && database.trk_begin()->second.size() == cPoints);
}

void ReadGpx(std::clock_t&) {
    udb::Database_t database;
    gpxex::ReadDatabaseFromDocument(GpxPath(), thr::CancelRequestedFunctor_t(), database);
    ExpectTheTrack(database);
}

void ReadFit(std::clock_t&) {
    udb::Database_t database;
    fitex::ReadFitFiles_t().ReadRecordFitFile(FitPath(), database);
    ExpectTheTrack(database);
}

// ----- Measuring them.

struct Cost_t {
    double processorSeconds = 0;
    double peakMegabytes = 0;
};

Cost_t RunApart(const Case_t& run) {
    GpxPath();  // named here, so that all processes mean the same files
    FitPath();
    int ends[2];
    base::Assert(pipe(ends) == 0);
    double seconds = 0;
    const pid_t child = fork();
    if (child == 0) {
        std::clock_t start = std::clock();
        run(start);
        seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
        _exit(write(ends[1], &seconds, sizeof seconds) != sizeof seconds);
    }
    close(ends[1]);
    base::Assert(read(ends[0], &seconds, sizeof seconds) == sizeof seconds);
    close(ends[0]);
    rusage usage{};
    wait4(child, nullptr, 0, &usage);
    return {seconds, static_cast<double>(usage.ru_maxrss) / 1024};
}

// The column "Time" is the case's processor time.
void LongTrack(benchmark::State& state, const Case_t& run) {
    [[maybe_unused]] static const Cost_t cFiles[] = {RunApart(WriteGpx), RunApart(WriteFit)};
    for (auto _ : state) {
        const Cost_t cost = RunApart(run);
        state.SetIterationTime(cost.processorSeconds);
        state.counters["peak_MB"] = cost.peakMegabytes;
    }
}

void Settings(benchmark::internal::Benchmark* benchmark) {
    benchmark->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(LongTrack, Validate, Validate)->Apply(Settings);
BENCHMARK_CAPTURE(LongTrack, ReadGpx, ReadGpx)->Apply(Settings);
BENCHMARK_CAPTURE(LongTrack, WriteGpx, WriteGpx)->Apply(Settings);
BENCHMARK_CAPTURE(LongTrack, ReadFit, ReadFit)->Apply(Settings);

}  // namespace
