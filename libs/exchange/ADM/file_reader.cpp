/*
 * Loads one .adm file in stages, each of which must succeed before the next: header, whole
 * document in memory, byte sum, records in a database of their own, and at last the merge into the
 * caller's database. Thus a bad file is found before it changes anything there. The journal has
 * recorded the database since the reader was made, so on any error the earlier files are taken
 * back too.
 */
#include "ADM/file_reader.h"

#include <algorithm>

#include "ADM/exception.h"
#include "ADM/impl/header.h"
#include "BIN/stringstream.h"
#include "DOC/exception.h"
#include "DOC/input.h"
#include "FIL/file.h"
#include "THR/progress.h"
#include "UDB/database/database_file.h"
#include "UDB/database/merge.h"
#include "UDB/doc_info.h"

namespace adm {

namespace {

constexpr std::uint64_t cBlockSize = 1 << 16;

// The exception carries the line of this function for every check, so the reason is what tells
// them apart.
void Require(bool isSound, const wchar_t* reason) {
    if (!isSound) {
        throw InvalidFileFormat_t(__FILE__, __LINE__, reason);
    }
}

// Takes memory only for what really comes.
std::vector<char> ReadBytes(fil::FileIntf_t& file, std::uint64_t count, thr::Progress_t* progress) {
    std::vector<char> bytes;
    while (bytes.size() < count) {
        const std::size_t before = bytes.size();
        // Grows by at most 65536 bytes at a time: a count of 150000 is read as 65536, 65536 and
        // 18928. A false size thus fails at the first short block, before the rest is allocated.
        bytes.resize(before + std::min(cBlockSize, count - before));
        const std::uint64_t come = file.Read(bytes.data() + before, bytes.size() - before);
        Require(come == bytes.size() - before, L"the file is cut short");
        if (progress != nullptr) {
            // May throw glo::Terminate_t when the user cancels. It goes through `Read` like an
            // error, so earlier files are taken back then as well.
            progress->Increment(static_cast<std::uint32_t>(come));
        }
    }
    return bytes;
}

Header_t ReadHeader(fil::FileIntf_t& file) {
    // Comes first because the subtraction in the length check below relies on it.
    Require(file.Size() >= Header_t::cSize, L"the file is shorter than its header");
    bin::stringstream in(ReadBytes(file, Header_t::cSize, nullptr));
    Header_t header;
    in >> header;
    // Tested before the other fields, so that a newer file is reported as newer even if its list
    // is unknown here.
    if (header.version > Header_t::cLastKnownVersion) {
        throw VersionMismatch_t(__FILE__, __LINE__, std::to_wstring(header.version));
    }
    Require(header.version >= Header_t::cPresentVersion, L"no such version");
    Require(header.list <= List_t::Last, L"no such list");
    Require(header.documentSize == file.Size() - Header_t::cSize, L"wrong length");
    return header;
}

// A file must not bring what it does not announce.
bool HoldsOnly(List_t list, const udb::Database_t& records) {
    // A route file may hold waypoints because the points of its routes come with it. A track file
    // may not. A list without records passes.
    const bool isOfWaypoints = list == List_t::Waypoints || list == List_t::ProximityWaypoints;
    return records.KmlOverlays().empty() && records.RasterOverlays().empty() &&
           (isOfWaypoints || list == List_t::Routes || records.Waypoints().empty()) &&
           (list == List_t::Routes || records.Routes().empty()) &&
           (list == List_t::Tracks || records.Tracks().empty());
}

void ReadDocument(const std::vector<char>& bytes, udb::Database_t& records) {
    bin::stringstream stream(bytes);
    // Turns the errors of the document's reader into those of this library. What `Require` throws
    // passes through unchanged.
    try {
        doc::Input_t in(stream, false);
        Require(in.Info().magic == udb::DatabaseInfo().magic &&
                    in.DataVersion() >= udb::gcOldestRecordVersion,
                L"no document of the present form");
        udb::ReadDatabase(in, records);
    } catch (const doc::InvalidVersionException_t& error) {
        throw VersionMismatch_t(__FILE__, __LINE__, error.Reason());
    } catch (const udb::BadStream_t& error) {
        throw InvalidFileFormat_t(__FILE__, __LINE__, error.Reason());
    } catch (const doc::InvalidRecordTypeException_t& error) {
        throw InvalidFileFormat_t(__FILE__, __LINE__, error.Reason());
    }
}

}  // namespace

// From here on the journal records, so this moment fixes the state that `TakeEverythingBack`
// returns to.
FileReader_t::FileReader_t(udb::Database_t& database) : mDatabase(database), mJournal(database) {}

void FileReader_t::Read(fil::FileIntf_t& file, thr::Progress_t& progress) {
    try {
        const Header_t header = ReadHeader(file);
        // Starts the count again for each file, as one progress may serve several.
        progress.Completed(0, false);
        progress.Total(header.documentSize);
        const std::vector<char> document = ReadBytes(file, header.documentSize, &progress);
        Require(ByteSum(document) == header.byteSum, L"wrong byte sum");
        udb::Database_t records;
        ReadDocument(document, records);
        Require(HoldsOnly(header.list, records), L"other records than announced");
        udb::MergeDatabase(records, mDatabase, false);
        // Closes this file's changes as a transaction of their own in the journal.
        mDatabase.transaction_complete();
    } catch (...) {
        TakeEverythingBack();
        throw;
    }
}

void FileReader_t::TakeEverythingBack() {
    const jnl::Database_t::Saver_t saver(mDatabase);
    // Recording is off during the playback. Otherwise the playback could fill the journal that the
    // loop is to empty.
    mDatabase.record_to(nullptr);
    while (!mJournal.IsEmpty()) {
        mDatabase.playback_from(mJournal);
    }
}

}  // namespace adm
