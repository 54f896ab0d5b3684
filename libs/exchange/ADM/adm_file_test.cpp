/*
 * Writes the lists of a small database to .adm files, reads them back and compares the names that
 * arrive. `File` builds the header independently of the writer. It serves to check written
 * headers, and to give wrong documents a right length and sum so that they get past the first
 * checks. The later tests cover what a reader does to a database that already holds something: the
 * single step to undo, the return to the old state after a bad file, and damaged documents.
 */
#include <array>

#include "ADM/exception.h"
#include "ADM/file_reader.h"
#include "ADM/file_writer.h"
#include "FIL/file.h"
#include "THR/progress.h"
#include "UDB/database/database_file.h"
#include "UDB/database/testing.h"
#include "UDB/testing.h"
#include "support/damaged_input.h"

using namespace udb::testing;

namespace {

// Version and list take 2 bytes each, document size and byte sum 4 each.
constexpr std::size_t cHeaderSize = 12;

class AdmFile : public DatabaseFixture_t {
protected:
    using Write_t = void (adm::FileWriter_t::*)(fil::FileIntf_t&, thr::Progress_t&) const;

    // The three waypoints differ so that the lists do: Alone is plain, Rock has a proximity
    // distance, and Crossing is a map intersection, which the user waypoints leave out but the
    // route brings along.
    AdmFile() {
        AddWaypoint(L"Alone", At(1, 1));
        udb::Waypoint_t rock(At(2, 2));
        rock.Proximity(50.F);
        mDb.wpt_insert(Wpt(L"Rock"), rock);
        AddWaypoint(L"Crossing", At(3, 3), udb::WaypointType_t::MapIntersection);
        AddRoute(L"Trip", {L"Rock", L"Crossing"});
        mDb.trk_insert(Trk(L"Walk"), TrackThrough({At(4, 4), At(5, 5)}));
        Complete();
    }

    // The bytes of a list of the fixture's database.
    std::string Written(Write_t write) {
        // Each call writes the same path anew, and `Read` uses it too, so tests keep the returned
        // bytes and not the file.
        fil::File_t file(mPath, fil::File_t::OpenForWrite);
        (adm::FileWriter_t(mDb).*write)(file, mProgress);
        file.Close();
        return Content(L"a.adm");
    }

    // The reader comes from the caller because its lifetime matters: it decides which files are
    // undone or taken back together.
    void Read(const std::string& bytes, adm::FileReader_t& reader) {
        Put(L"a.adm", bytes);
        fil::File_t file(mPath);
        reader.Read(file, mProgress);
    }

    // Gives waypoints, routes and tracks, as in "Crossing,Rock/Trip/". The slashes stay when a
    // list is empty.
    static std::string Held(const udb::Database_t& database) {
        return NamesIn(database.Waypoints()) + "/" + NamesIn(database.Routes()) + "/" +
               NamesIn(database.Tracks());
    }

    const std::wstring mPath = mFolder + L"a.adm";
    thr::Progress_t mProgress;
};

// The header, with the length and sum of the bytes that follow.
std::string File(std::uint16_t version, std::uint16_t list, const std::string& document) {
    std::uint32_t sum = 0;
    // The bytes are taken as unsigned, or those from 0x80 up would lower the sum where `char` is
    // signed.
    for (const unsigned char byte : document) {
        sum += byte;
    }
    std::string file;
    // Appends the lowest byte first: 100 in two bytes becomes 0x64, 0x00.
    const auto append = [&](std::uint32_t number, int bytes) {
        for (; bytes > 0; --bytes, number >>= 8) {
            file.push_back(static_cast<char>(number));
        }
    };
    append(version, 2);
    append(list, 2);
    append(static_cast<std::uint32_t>(document.size()), 4);
    append(sum, 4);
    return file + document;
}

TEST_F(AdmFile, HoldsOneListWithItsHeader) {
    const struct {
        Write_t write;
        std::uint16_t list;
        const char* held;
    } cases[] = {
        {&adm::FileWriter_t::WriteUserWaypoints, 0, "Alone,Rock//"},
        {&adm::FileWriter_t::WriteProxWaypoints, 1, "Rock//"},
        {&adm::FileWriter_t::WriteRoutes, 2, "Crossing,Rock/Trip/"},
        {&adm::FileWriter_t::WriteTracks, 3, "//Walk"},
    };
    const std::string before = Held(mDb);
    for (const auto& c : cases) {
        SCOPED_TRACE(c.held);
        const std::string bytes = Written(c.write);
        // The document is taken from the written bytes themselves, so this compares the header
        // alone.
        EXPECT_EQ(bytes, File(100, c.list, bytes.substr(cHeaderSize)));
        // The cases share one progress, so this also requires that each write counts from zero.
        // The header isn't counted.
        EXPECT_EQ(mProgress.Completed(), bytes.size() - cHeaderSize);

        // An empty database shows exactly what the file brought.
        udb::Database_t read;
        adm::FileReader_t reader(read);
        Read(bytes, reader);
        EXPECT_EQ(Held(read), c.held);
    }
    EXPECT_EQ(Held(mDb), before);
}

TEST_F(AdmFile, LeavesOutARouteWithoutViaPoints) {
    const std::string routes = Written(&adm::FileWriter_t::WriteRoutes);
    // The empty route enters by way of a database file. Afterwards the written bytes must equal
    // the earlier ones, so no trace of it may remain in the list.
    Put(L"data", FileWith('R', Rte(L"None"), udb::Route_t()));
    udb::ReadDatabase(mFolder + L"data", mDb);
    EXPECT_EQ(Written(&adm::FileWriter_t::WriteRoutes), routes);
}

TEST_F(AdmFile, HoldsThePointThatARouteHasLost) {
    mDb.wpt_erase(Wpt(L"Crossing"));
    udb::Database_t read;
    adm::FileReader_t reader(read);
    Read(Written(&adm::FileWriter_t::WriteRoutes), reader);
    EXPECT_EQ(Held(read), "Crossing,Rock/Trip/");
    // Crossing sorts before Rock, so the first waypoint is the erased one, at the position that
    // the route has kept.
    EXPECT_EQ(read.wpt_begin()->second.Position(), At(3, 3));
}

TEST_F(AdmFile, AnEmptyListIsAFileToo) {
    mDb.clear();
    const std::string none = Written(&adm::FileWriter_t::WriteRoutes);
    AddWaypoint(L"Mine");
    adm::FileReader_t reader(mDb);
    // The file has a valid document without records. Reading it must neither fail nor touch what
    // the database holds.
    Read(none, reader);
    EXPECT_EQ(Held(mDb), "Mine//");
}

TEST_F(AdmFile, WhatOneReaderHasReadIsOneStepToUndo) {
    const std::string waypoints = Written(&adm::FileWriter_t::WriteUserWaypoints);
    const std::string tracks = Written(&adm::FileWriter_t::WriteTracks);
    mDb.clear();
    AddWaypoint(L"Mine");
    // Ends the step that adds Mine, so that `Undo` below takes back the reader's work and nothing
    // before it.
    Complete();
    {
        // Each `Read` completes a transaction of its own, yet one `Undo` has to remove both files.
        // The scope ends the reader before that.
        adm::FileReader_t reader(mDb);
        Read(waypoints, reader);
        Read(tracks, reader);
    }
    EXPECT_EQ(Held(mDb), "Alone,Mine,Rock//Walk");
    Undo();
    EXPECT_EQ(Held(mDb), "Mine//");
}

TEST_F(AdmFile, OneBadFileTakesEverythingBack) {
    const std::string waypoints = Written(&adm::FileWriter_t::WriteUserWaypoints);
    const std::string document = waypoints.substr(cHeaderSize);
    std::string changed = waypoints;
    // Flipping the lowest bit changes the byte sum by exactly 1, so the sum is sure to differ.
    changed.back() ^= 1;
    const struct {
        const char* what;
        std::string bytes;
        // Tells which exception to expect: true for VersionMismatch_t, false for
        // InvalidFileFormat_t.
        bool isNewer;
    } cases[] = {
        {"nothing", "", false},
        {"cut in the header", waypoints.substr(0, cHeaderSize - 1), false},
        {"cut in the document", waypoints.substr(0, waypoints.size() - 1), false},
        {"longer than it says", waypoints + "x", false},
        {"a changed byte", changed, false},
        {"no document", File(100, 0, "something else"), false},
        {"no such list", File(100, 4, document), false},
        {"another list than announced", File(100, 3, document), false},
        {"no such version", File(99, 0, document), false},
        {"a newer version", File(200, 0, document), true},
    };
    mDb.clear();
    AddWaypoint(L"Mine");
    Complete();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        adm::FileReader_t reader(mDb);
        // The waypoints added between the files are no work of the reader, but they came after it
        // was made, so they have to vanish as well.
        for (int i = 0; i < 7; ++i) {  // more than a journal usually keeps
            Read(waypoints, reader);
            AddWaypoint(L"More" + std::to_wstring(i));
            Complete();
        }
        if (c.isNewer) {
            EXPECT_THROW(Read(c.bytes, reader), adm::VersionMismatch_t);
        } else {
            EXPECT_THROW(Read(c.bytes, reader), adm::InvalidFileFormat_t);
        }
        // This is also the state from which the next case starts.
        EXPECT_EQ(Held(mDb), "Mine//");
    }
}

// The byte sum is made right, or it would keep all damage from the document's reader.
TEST_F(AdmFile, DamagedDocumentsAreRefusedOrRead) {
    constexpr std::array<Write_t, 3> cWriters{&adm::FileWriter_t::WriteUserWaypoints,
                                              &adm::FileWriter_t::WriteRoutes,
                                              &adm::FileWriter_t::WriteTracks};
    const DamageRun_t run{.cuts = 50, .mutations = 300, .places = {}};
    for (const Write_t write : cWriters) {
        const std::string sound = Written(write);
        // The low byte of the list field is enough, as the lists go from 0 to 3. The header stays
        // sound and only the document is damaged.
        const auto list = static_cast<std::uint16_t>(sound[2]);
        ForEachDamaged(
            sound.substr(cHeaderSize),
            [&](const std::string& document) {
                udb::Database_t read;
                adm::FileReader_t reader(read);
                // Damage may go unnoticed, and then the records are accepted. A refusal must leave
                // the database empty, and an exception of another kind fails the test.
                try {
                    Read(File(100, list, document), reader);
                } catch (const adm::Exception_t&) {
                    EXPECT_TRUE(read.empty());
                }
            },
            run);
    }
}

}  // namespace
