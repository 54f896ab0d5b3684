/*
 * Reads FIT files into a database. Each read opens the file and tests it as a whole, then rewinds
 * the stream and runs the broadcaster over it, which hands the registered kinds of messages to a
 * FitListener_t. Locations enter the database while the file is still being decoded; a track is
 * collected in the listener and inserted after the run has succeeded.
 */
#include "FITEX/reader.h"

#include <fstream>

#include "FITEX/listener.h"
#include "UDB/database/database.h"
#include "WIN/debug_server.h"
#include "base/files/file.h"
#include "plat/utf8.h"

namespace fitex {

namespace {

constexpr char cLocationsFailed[] = "Exception decoding Location FIT file: ";
constexpr char cTrackFailed[] = "Exception decoding Activity FIT file: ";

void Log(const std::string& text) {
    win::DebugServer().PrintStr(text.c_str());
}

// True when the whole file was read.
bool Broadcast(const std::wstring& path, const fit::MesgBroadcaster& broadcaster,
               const char* failure) {
    std::fstream stream;
    if (!ReadFitFiles_t().CheckFitFile(path, stream)) {
        return false;
    }
    // The check has read through the stream, and a seek fails while the fail bit is set, so the
    // state is cleared first.
    stream.clear();
    stream.seekg(0);
    try {
        broadcaster.Run(stream);
        return true;
    } catch (const fit::RuntimeException& error) {
        Log(std::string(failure) + error.what() + "\n");
        return false;
    }
}

void ReadTrack(const std::wstring& path, udb::Database_t& database, bool isCourse) {
    FitListener_t listener(database);
    fit::MesgBroadcaster broadcaster;
    broadcaster.AddListener<fit::MesgNum_t::Record>(listener);
    broadcaster.AddListener<fit::MesgNum_t::GpsMetadata>(listener);
    broadcaster.AddListener<fit::MesgNum_t::Session>(listener);
    // Without this listener the course name stays unknown, and the track is named after its time
    // even if the file has a course message.
    if (isCourse) {
        broadcaster.AddListener<fit::MesgNum_t::Course>(listener);
    }
    if (!Broadcast(path, broadcaster, cTrackFailed) || listener.Track().empty()) {
        return;
    }
    const glo::Optional_t<std::wstring>& course = listener.CourseName();
    udb::TrackId_t key(udb::Name_t(course.IsKnown() ? course.GetValue() : listener.TrackName()),
                       udb::TrackType_t::User);
    // The name may be taken, or empty when no point has a time, so the key is made unique before
    // the insert.
    database.trk_unique_key(key);
    database.trk_insert(key, *listener.ReleaseTrack());
}

}  // namespace

bool ReadFitFiles_t::CheckFitFile(const std::wstring& path, std::fstream& stream) const {
    base::file::OpenFileStream(stream, path, std::ios::in | std::ios::binary);
    if (!stream.is_open()) {
        Log("Error opening FIT file: \n" + plat::ReadableUtf8(path));
        return false;
    }
    if (!fit::Decode().CheckIntegrity(stream)) {
        Log("FIT file integrity failed: \n" + plat::ReadableUtf8(path));
        return false;
    }
    return true;
}

void ReadFitFiles_t::ReadLocationFitFile(const std::wstring& path,
                                         udb::Database_t& database) const {
    FitListener_t listener(database);
    fit::MesgBroadcaster broadcaster;
    broadcaster.AddListener<fit::MesgNum_t::Location>(listener);
    // The result needs no check, as the locations read so far are already in the database.
    Broadcast(path, broadcaster, cLocationsFailed);
}

void ReadFitFiles_t::ReadRecordFitFile(const std::wstring& path, udb::Database_t& database) const {
    ReadTrack(path, database, false);
}

void ReadFitFiles_t::ReadCourseFitFile(const std::wstring& path, udb::Database_t& database) const {
    ReadTrack(path, database, true);
}

}  // namespace fitex
