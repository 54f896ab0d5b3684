/*
 * Reads and writes documents that hold single records, and turns bad streams and versions into
 * exceptions. A word names the source or target: a path, a path after "@" whose bytes are read in
 * memory, or "-" to answer with the bytes. Both ways in go through ReadChecked, which checks the
 * stream and the version around the caller's reading. Writing checks the version first and commits
 * a file last.
 */
#include "probe/userdata/record_file.h"

#include "BIN/stringstream.h"
#include "DOC/exception.h"
#include "UDB/doc_info.h"
#include "UDB/exception.h"
#include "UDB/files/side_folders.h"
#include "UDB/tracks/track_line.h"
#include "base/files/file_operations.h"

namespace probe {

namespace {

void CheckVersion(const doc::Info_t& header) {
    const doc::Version_t version = header.dataVersion.version;
    const doc::Version_t newest = udb::DatabaseInfo().dataVersion.version;
    // Both limits are included: the oldest record version and the one this program writes are
    // accepted.
    if (version.number < udb::gcOldestRecordVersion || version > newest) {
        throw doc::InvalidVersionException_t(__FILE__, __LINE__, version, newest, {});
    }
}

void CheckStream(const bin::ios& stream) {
    if (stream.fail()) {
        throw udb::BadStream_t(__FILE__, __LINE__);
    }
}

doc::Info_t ReadChecked(doc::Input_t&& in, const std::function<void(doc::Input_t&)>& read) {
    // A missing file must be reported as a bad stream, so this comes before the header's version
    // is judged. The check after reading finds a record that was cut short.
    CheckStream(in.Stream());
    CheckVersion(in.Info());
    read(in);
    CheckStream(in.Stream());
    return in.Info();
}

// A bare name has a folder too.
std::wstring PathOf(const std::string& word) {
    const std::wstring path = TextOf(word);
    return path.find(L'/') == path.npos ? L"./" + path : path;
}

}  // namespace

doc::Info_t ReadDocument(const std::string& word, const std::function<void(doc::Input_t&)>& read) {
    if (!word.starts_with('@')) {
        return ReadChecked(doc::Input_t(PathOf(word), false), read);
    }
    const Bytes_t bytes = BytesOf(word);
    bin::stringstream stream({bytes.begin(), bytes.end()});
    // The input reads from the local stream, so all reading has to end before this returns. Only
    // the header is handed back.
    return ReadChecked(doc::Input_t(stream, false), read);
}

void CheckVersionForTracks(const doc::Info_t& header) {
    const doc::Version_t version = header.dataVersion.version;
    const doc::Version_t oldest{udb::gcFirstVersionWithTrackSegments};
    if (version < oldest) {
        throw doc::InvalidVersionException_t(__FILE__, __LINE__, version, oldest, {});
    }
}

void WriteDocument(const std::string& word, const doc::Info_t& header, Answer_t& answer,
                   const std::function<void(doc::Output_t&)>& write) {
    // Checked before any folder or file is made, so a refused version leaves the target untouched.
    CheckVersion(header);
    if (word == "-") {
        bin::stringstream stream;
        doc::Output_t out(header, stream);
        write(out);
        CheckStream(stream);
        answer.Line(BytesWord(stream.str()));
        return;
    }
    const std::wstring path = PathOf(word);
    base::file::EnsureValidPath(path);
    doc::Output_t out(header, path);
    // The side folders must exist before the records are written, since thumbnails, logs and track
    // points go there. Commit comes after all of it, and isn't reached if writing throws.
    udb::MakeSideFolders(out);
    write(out);
    out.Commit();
    answer.Ok();
}

}  // namespace probe
