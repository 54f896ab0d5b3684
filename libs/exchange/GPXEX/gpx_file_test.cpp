/*
 * Runs GPX files through reading and writing and compares what comes out with what went in. The
 * fixture GpxTest_t supplies a folder, a cancel flag and one database; most tests put a text into
 * `in.gpx` or `old.gpx`, merge it into that database and judge the result by the GPX that is
 * written from it. Comparing written text lets one check cover the parser, the merge and the
 * writer together. Files of version 1.0 take the same route, with a conversion in front. The
 * database gathers what each read adds, so tests that loop over sound files clear it or use a new
 * one for each round.
 */
#include "GPXEX/gpx_file.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <xercesc/dom/DOM.hpp>

#include "GPXEX/testing.h"
#include "GPXEX/validation.h"
#include "JNL/journal.h"
#include "UDB/database/database_file.h"
#include "WIN/files/temp_file.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "support/damaged_input.h"
#include "support/full_disk.h"

namespace {

using testing::HasSubstr;
using GpxFile = GpxTest_t;

// The smallest point that the tests can tell from others. Its name matters: other texts here use
// the same name and place, so that they either meet this record or must not.
const std::string cWaypoint = R"(<wpt lat="1" lon="2"><name>A</name></wpt>)";

// Used to build entities and files of a known size; with `times` at 0 or below the text is empty.
std::string Repeated(const std::string& text, int times) {
    std::string all;
    for (int i = 0; i < times; ++i) {
        all += text;
    }
    return all;
}

// A full round trip: every extension in the sample text has to survive reading, storing and
// writing. One that is lost or put in another order makes the two texts differ.
TEST_F(GpxFile, EveryExtensionComesBack) {
    const std::string inside = EveryExtension(TESTDATA);
    Read(inside);
    EXPECT_EQ(Squeezed(inside), Written() + "\n");
}

// A refusal has to be InvalidGpxFile_t and nothing else, and it must leave the database as it was.
// The cases run from files that are no XML up to sound XML that only the schema can reject.
TEST_F(GpxFile, RefusesWhatIsNoValidGpxAndChangesNothing) {
    // Sets a sound waypoint in front of the faulty one, so a reader that stored records as it met
    // them would leave A behind and fail the check for an empty database.
    const auto inPoint = [](const std::string& inside) {
        return Document(cWaypoint + R"(<wpt lat="1" lon="2">)" + inside + "</wpt>");
    };
    // Some 1.0 cases rest on the converter passing faults on. A second name is appended beside the
    // first, and a track point outside a segment stays there, so that the schema refuses both. The
    // file that grows without end has about 71,000 characters, but 9000 uses of an entity with
    // 2000 points of 22 characters come to 396 million. The name of 21 million letters exceeds the
    // 20 million that the converter allows in a record.
    const struct {
        const char* what;
        std::string file;
    } cases[] = {
        {"empty", ""},
        {"another format", "<kml/>"},
        {"an extension as root", "<PowerInWatts xmlns='" +
                                     Narrow(xml::XercesToWide(gpxex::gcPwrx1.uri)) +
                                     "'>1</PowerInWatts>"},
        {"cut short", Document(cWaypoint).substr(0, Document(cWaypoint).size() - 3)},
        {"1.0 cut short", "<gpx xmlns='http://www.topografix.com/GPX/1/0'><wpt"},
        {"1.0 with a track point outside a segment",
         "<gpx xmlns='http://www.topografix.com/GPX/1/0'><trk><trkpt lat='1' "
         "lon='2'/></trk></gpx>"},
        {"1.0 with a name too many",
         "<gpx xmlns='http://www.topografix.com/GPX/1/0'><wpt lat='1' lon='2'><name>A</name>"
         "<name>B</name></wpt></gpx>"},
        {"1.0 with an undeclared prefix within an extension",
         "<gpx xmlns='http://www.topografix.com/GPX/1/0'><wpt lat='1' lon='2'>"
         "<x:a xmlns:x='urn:x'><y:b/></x:a></wpt></gpx>"},
        {"1.0 that grows without end", "<!DOCTYPE gpx [<!ENTITY a '" +
                                           Repeated(R"(<wpt lat="1" lon="2"/>)", 2000) +
                                           "'>]><gpx xmlns='http://www.topografix.com/GPX/1/0'>" +
                                           Repeated("&a;", 9000) + "</gpx>"},
        {"1.0 with a record that fills the memory",
         "<gpx xmlns='http://www.topografix.com/GPX/1/0'><wpt lat='1' lon='2'><name>" +
             std::string(21'000'000, 'a') + "</name></wpt></gpx>"},
        {"entities", "<!DOCTYPE gpx [<!ENTITY a 'A'>]>" + Document(cWaypoint)},
        {"waypoints behind tracks", Document("<trk/>" + cWaypoint)},
        {"beyond the pole", Document(cWaypoint + R"(<wpt lat="90.1" lon="2"/>)")},
        {"empty time", inPoint("<time/>")},
        {"empty altitude", inPoint("<ele/>")},
        {"bad extension", inPoint("<extensions><gpxx:WaypointExtension><gpxx:DisplayMode>symbolonly"
                                  "</gpxx:DisplayMode></gpxx:WaypointExtension></extensions>")},
        {"bad extension that is never read",
         inPoint("<extensions><tmd:TripMetaData/></extensions>")},
    };
    for (const auto& c : cases) {
        // Names the case in each failure message, since all of them fail at the same few lines.
        SCOPED_TRACE(c.what);
        Put(L"in.gpx", c.file);
        try {
            gpxex::ReadDatabaseFromDocument(mFolder + L"in.gpx", mCancelled, mDatabase);
            ADD_FAILURE() << "it was read";
        } catch (const gpxex::InvalidGpxFile_t& error) {
            // The reason is what a user would get to see, so a refusal without one counts as a
            // failure too.
            EXPECT_NE(L"", error.Reason());
        }
        // Checked in each round, so that the case that left something behind is the one that is
        // reported.
        EXPECT_TRUE(mDatabase.empty());
    }
    // A file that isn't there is reported with the same exception as a damaged one, so callers
    // need one handler for both.
    EXPECT_THROW(gpxex::ReadDatabaseFromDocument(mFolder + L"missing", mCancelled, mDatabase),
                 gpxex::InvalidGpxFile_t);
}

// Reading into a database that already holds something must add to it, be undone in one go through
// a journal, and bring no duplicates when it is repeated.
TEST_F(GpxFile, AFileIsMergedAsOneTransaction) {
    Read(cWaypoint);
    jnl::Journal_t journal;
    // Recording starts after the first read, so the journal holds the second merge alone, and
    // playing it back leads to `before` and not to an empty database.
    mDatabase.record_to(&journal);
    const std::string before = Written();
    Read(EveryExtension(TESTDATA));
    const std::string merged = Written();
    EXPECT_THAT(merged, HasSubstr(before));
    // The merge has to end its own transaction; a table still marked as changed would mean that
    // part of it is left open.
    EXPECT_TRUE(mDatabase.ChangedTables().none());
    // The journal is detached before it is played back, so that the changes made by the playback
    // aren't recorded into it.
    mDatabase.record_to(nullptr);
    mDatabase.playback_from(journal);
    EXPECT_EQ(before, Written());

    // The database is back at one waypoint here. The first read brings everything in again and the
    // second meets only records that it knows, so the counts stay at 1, 1 and 7.
    Read(EveryExtension(TESTDATA));
    Read(EveryExtension(TESTDATA));
    EXPECT_EQ(1, mDatabase.Routes().size());
    EXPECT_EQ(1, mDatabase.Tracks().size());
    EXPECT_EQ(7, mDatabase.Waypoints().size());
}

// Settles which description wins when a file and the database both have waypoint A. The notes are
// two hours old. They win only over a file whose modification date is older and can be believed;
// in all other cases the text of the file is taken.
TEST_F(GpxFile, NewerNotesOutliveAnOldFile) {
    constexpr long cHour = 3600;
    const long now = glo::Time_t().Seconds();
    // Nine hours ago: earlier than the modification dates of three and one hours ago, but later
    // than the one of ten hours ago, which it thereby proves wrong.
    const std::string times = "<time>" + Narrow(glo::Time_t(now - 9 * cHour).StrUtc()) + "</time>";
    // `written` becomes the modification date of the file. Three hours ago is before the notes, so
    // they stay. One hour ago is after them, so the file wins. The last three dates can't be
    // right: one is the bottom of the FAT range, one lies before a time inside the file, and one
    // is still to come. Such a date is no proof of age, so the file wins there as well.
    const struct {
        const char* what;
        long written;
        bool isNewer;  // than notes of two hours ago
        std::string inside = {};
    } cases[] = {{"before the notes", now - 3 * cHour, false, times},
                 {"before the notes, without a time", now - 3 * cHour, false},
                 {"after the notes", now - cHour, true, times},
                 {"by a device without a clock", 315532800, true},  // where the dates of FAT begin
                 {"before a time that it holds", now - 10 * cHour, true, times},
                 {"in the future", now + cHour, true}};
    for (const auto& c : cases) {
        // Version 1.0 is converted into a new file, whose own date would be later than the notes.
        // The cases in which the notes stay therefore fail if the date is taken from the converted
        // file and not from the original.
        for (const char* version : {"1", "0"}) {
            SCOPED_TRACE(std::string(c.what) + ", GPX 1." + version);
            mDatabase.clear();
            udb::Waypoint_t waypoint(geo::Position_t::FromDegrees(1, 2));
            waypoint.Description(L"new");
            waypoint.TimeStamp(glo::Time_t(now - 2 * cHour));
            // The same name as in the file below, which also has the same place, so that the read
            // merges into this record and doesn't add another.
            const udb::WaypointId_t key(udb::Name_t(L"A"), {});
            mDatabase.wpt_insert(key, waypoint);

            Put(L"in.gpx", std::string("<gpx xmlns='http://www.topografix.com/GPX/1/") + version +
                               "' version='1." + version + "' creator='x'><wpt lat='1' lon='2'>" +
                               c.inside + "<name>A</name><desc>old</desc></wpt></gpx>");
            // Has to follow Put(), as writing the file sets its date to the present.
            plat::fs::SetModified(Narrow(mFolder + L"in.gpx"), c.written);
            gpxex::ReadDatabaseFromDocument(mFolder + L"in.gpx", mCancelled, mDatabase);
            const udb::Waypoint_t& merged = mDatabase.wpt_find(key)->second;
            // The words are crossed on purpose: "old" is the text in the file and "new" the one in
            // the database, so a file that counts as newer leaves "old".
            EXPECT_EQ(c.isNewer ? L"old" : L"new", merged.Description());
            // Whichever text wins, the time stamp must not fall behind that of the notes, even
            // where the file bears a date of 1980 or of ten hours ago.
            EXPECT_GE(merged.TimeStamp().GetValue().Seconds(), now - 2 * cHour);
        }
    }
}

// A user's change made after an import has to survive a second import of the same file.
TEST_F(GpxFile, NotesStayWhenTheirFileIsReadAgain) {
    Read(cWaypoint);
    const auto& [key, waypoint] = *mDatabase.wpt_begin();
    // The binding above refers to the stored record, so the change is made to a copy and handed
    // over through wpt_update().
    udb::Waypoint_t changed = waypoint;
    changed.Description(L"Mine");
    mDatabase.wpt_update(key, changed, true);
    // Reads `in.gpx` as the first Read() left it. Calling Read() again would write the file anew
    // and give it a date after the change.
    gpxex::ReadDatabaseFromDocument(mFolder + L"in.gpx", mCancelled, mDatabase);
    EXPECT_EQ(L"Mine", mDatabase.wpt_begin()->second.Description());
}

// Covers failures on both sides: a target that can't be created, and a cancel during reading and
// during writing. Neither the database nor a file that exists already may be harmed.
TEST_F(GpxFile, ACancelOrAnErrorLeavesDatabaseAndFile) {
    Read(cWaypoint);
    // The folder `no` doesn't exist, so the writer has to report a file error and not return as if
    // it had written.
    EXPECT_THROW(gpxex::WriteDocument(mFolder + L"no/such.gpx", mDatabase, mCancelled, Mode_t::Both,
                                      false, false),
                 base::file::Exception_t);
    // Stands in for an earlier export, which a cancelled one must not touch.
    Put(L"out.gpx", "old");
    // Set only now, since the first read needs the flag clear and nothing resets it in this test.
    mCancelled.Set();
    EXPECT_THROW(Read(EveryExtension(TESTDATA)), glo::Terminate_t);
    // Still the waypoint of the first read alone, so the cancelled read has merged no part of its
    // file.
    EXPECT_EQ(1, mDatabase.Waypoints().size());
    EXPECT_THROW(Written(), glo::Terminate_t);
    EXPECT_EQ("old", Content(L"out.gpx"));
    // The full list of names also shows that the cancelled write leaves no partial file under
    // another name.
    EXPECT_THAT(Names(), testing::ElementsAre("in.gpx", "out.gpx"));
}

// They are read from their side file, which is gone when somebody asks for them again.
TEST_F(GpxFile, WritingKeepsNoPointsInMemory) {
    Read("<trk><trkseg><trkpt lat='1' lon='2'><ele>5</ele></trkpt></trkseg></trk>");
    // Saving and opening again gives a database whose track points lie in the side file and not
    // yet in memory, which a database that was just filled would not show.
    udb::SaveDatabase(mDatabase, mFolder + L"a.db");
    const auto opened = udb::OpenDatabase(mFolder + L"a.db");
    gpxex::WriteDocument(mFolder + L"out.gpx", *opened, mCancelled, Mode_t::Both, true, true);
    EXPECT_THAT(Content(L"out.gpx"), HasSubstr("<ele>5</ele>"));
    std::filesystem::remove_all(Narrow(mFolder + L"TrackSegments"));
    // The folder is gone, so an altitude could now come from memory alone. A known value here
    // would mean that the writer had left the points loaded.
    EXPECT_FALSE(opened->trk_begin()->second.begin()->Altitude.IsKnown());
}

// Follows one file of version 1.0 through the conversion and the merge, with something to keep, to
// rename or to drop in each kind of record.
TEST_F(GpxFile, ReadsVersion10) {
    // The raw string is interrupted to insert the namespace of the power extension from its schema
    // entry. The geocache stands directly in its waypoint, under the prefix `c`, while the power
    // value lies in an `extensions` element, which the converter accepts too.
    Put(L"old.gpx", R"(<gpx xmlns="http://www.topografix.com/GPX/1/0" version="1.0" creator="x"
            xmlns:c="http://www.groundspeak.com/cache/1/0">
        <name>File</name><author>Ann</author><bounds minlat="0" minlon="0" maxlat="1" maxlon="1"/>
        <wpt lat="45" lon="90"><ele>5</ele><name>GC1</name><cmt>Note</cmt><url> http://a/ </url>
            <urlname>A</urlname><sym>Geocache</sym><c:cache><c:name>Oak</c:name></c:cache></wpt>
        <rte><name>R</name><number>1</number><rtept lat="45" lon="90"><name>GC1</name></rtept></rte>
        <trk><name>T</name><trkseg><trkpt lat="45" lon="0"><time>2001-02-03T04:05:06Z</time>
            <course>1</course><speed>2</speed><extensions><PowerInWatts xmlns=")" +
                        Narrow(xml::XercesToWide(gpxex::gcPwrx1.uri)) +
                        R"(">7</PowerInWatts></extensions></trkpt></trkseg></trk></gpx>)");
    // The reader for 1.1 alone must refuse this file, which proves that the success below is owed
    // to the conversion.
    EXPECT_THROW(gpxex::ReadDatabaseFromDocument11(mFolder + L"old.gpx", mCancelled, mDatabase),
                 gpxex::InvalidGpxFile_t);
    gpxex::ReadDatabaseFromDocument(mFolder + L"old.gpx", mCancelled, mDatabase);
    const std::string written = Written();
    // The address has lost the blanks around it and become a link, `urlname` is gone, and the
    // comment comes out as the description.
    EXPECT_THAT(written, HasSubstr(R"(<wpt lat="45" lon="90"><ele>5</ele><name>GC1</name>)"
                                   R"(<desc>Note</desc><link href="http://a/"/><sym>Geocache<)"));
    // The file calls this namespace `c`. The writer uses its own prefix, so the data was
    // recognised by its namespace and not by its prefix.
    EXPECT_THAT(written, HasSubstr("<groundspeak:name>Oak<"));
    EXPECT_THAT(written, HasSubstr("<pwr:PowerInWatts>7<"));
    EXPECT_THAT(written, HasSubstr(R"(<trkpt lat="45" lon="0"><time>2001-02-03T04:05:06Z<)"));
    // The route point has the name and place of the waypoint, so both are one record and the count
    // of waypoints stays at 1.
    EXPECT_EQ(1, mDatabase.Routes().size());
    EXPECT_EQ(1, mDatabase.Waypoints().size());
}

// When the converter runs out of space, the user must not be told that the file is damaged. The
// error has to be a file error that names the temporary folder.
TEST_F(GpxFile, AFullTemporaryFolderIsNoDamage) {
    const std::string point = R"(<wpt lat="1" lon="2"/>)";
    // A point becomes 27 characters, `<wpt lat="1" lon="2"></wpt>`. A hundred make 2700 and stay
    // in memory, so it is the converted file that can't be written. A hundred thousand make 2.7
    // million, more than the 1,048,576 that are held in memory, so the gathering of the points
    // already fails.
    for (const int count : {100, 100'000}) {  // the many are gathered in a file of their own
        Put(L"old.gpx",
            "<gpx xmlns='http://www.topografix.com/GPX/1/0'>" + Repeated(point, count) + "</gpx>");
        // Comes after Put(), since the file to read has to be written in full first.
        const FullDisk_t full(1000);
        try {
            gpxex::ReadDatabaseFromDocument(mFolder + L"old.gpx", mCancelled, mDatabase);
            ADD_FAILURE() << "it was read";
        } catch (const base::file::Exception_t& error) {
            // The two paths come from different sources, so both are normalised before they are
            // compared.
            EXPECT_EQ(base::file::NormalizePath(win::SmartTempFile_t::RootPath()),
                      base::file::NormalizePath(error.Path()));
            EXPECT_THAT(Narrow(error.Reason()), HasSubstr("can't be written"));
        }
    }
}

// Each file holds what the second text says in our own words.
TEST_F(GpxFile, SaysTheSameInOtherWords) {
    // Turns a document of 1.1 into one of 1.0 by its namespace alone, which is what the converter
    // tells the versions apart by. The `version` attribute isn't adjusted.
    const auto old = [](const std::string& inside) {
        return std::regex_replace(Document(inside), std::regex("GPX/1/1"), "GPX/1/0");
    };
    const std::string point = R"(<trkpt lat="1" lon="2"/>)";
    const std::string hr =
        "<gpxtpx:TrackPointExtension><gpxtpx:hr>7</gpxtpx:hr>"
        "</gpxtpx:TrackPointExtension>";
    // Elements with the names of GPX inside a foreign one, down to a whole `gpx`. A reader that
    // searched all descendants would take these points for its own.
    const std::string foreign = "<x:a xmlns:x='urn:x'>" + cWaypoint + point + "<trkseg>" + point +
                                "</trkseg><gpx version='1.1' creator=''>" + cWaypoint +
                                "</gpx></x:a>";
    const std::string track = "<trk><name>T</name><trkseg>" + point + "</trkseg></trk>";
    const std::string measured =
        R"(<trk><name>T</name><trkseg><trkpt lat="1" lon="2"><extensions>)" + hr +
        "</extensions></trkpt></trkseg></trk>";
    const std::string geocache =
        R"(<wpt lat="1" lon="2"><name>GC1</name><extensions><groundspeak:cache id="7">
        <groundspeak:name>Oak</groundspeak:name><groundspeak:difficulty>2.5</groundspeak:difficulty>
        <groundspeak:encoded_hints>Ebbgf</groundspeak:encoded_hints><groundspeak:logs>
        <groundspeak:log id="8"><groundspeak:finder id="9">Ann</groundspeak:finder>
        <groundspeak:text encoded="False">Nice</groundspeak:text></groundspeak:log>
        </groundspeak:logs></groundspeak:cache></extensions></wpt>)";
    // The inner replacement puts attributes in front of the difficulty, where `$&` stands for the
    // text that was found. The outer one turns the namespace ending `/cache/1/0` into
    // `/cache/1/0/1`. The expected text has neither, so the attributes must be passed over and the
    // rest read as before.
    const std::string laterGeocache = std::regex_replace(
        Document(std::regex_replace(geocache, std::regex("<groundspeak:difficulty"),
                                    "<groundspeak:attributes><groundspeak:attribute id='1' inc='1'>"
                                    "Dogs</groundspeak:attribute></groundspeak:attributes>$&")),
        std::regex("/cache/1/0"), "$&/1");
    // `inside` is the plain text and `file` a whole document. In the 1.0 cases the converter has
    // to sort values and records, drop `speed` and elements with undeclared prefixes, move a
    // direct child into `extensions`, and carry along prefixes that an old `extensions` declares.
    // Entities, which the refusal test sees rejected in 1.1, are resolved here: `&a;` gives a name
    // that holds `&b;`, and that gives A.
    const struct {
        const char* what;
        std::string file;
        std::string inside;
    } cases[] = {
        {"a place on the date line, from the west", Document("<wpt lat='1' lon='180'/>"),
         "<wpt lat='1' lon='-180'/>"},
        {"a geocache in its later form", laterGeocache, geocache},
        {"1.0 with a geocache in its later form",
         std::regex_replace(std::regex_replace(laterGeocache, std::regex("GPX/1/1"), "GPX/1/0"),
                            std::regex("</?extensions>"), ""),
         geocache},
        {"extensions without a prefix",
         Document("<wpt lat='1' lon='2'><name>A</name><extensions><name>B</name>" + cWaypoint +
                  "</extensions></wpt><trk><name>T</name><trkseg><trkpt lat='1' lon='2'>"
                  "<extensions><power>200</power><heart xmlns=''>7</heart>" +
                  hr + "</extensions></trkpt><extensions>" + point +
                  "</extensions></trkseg></trk><extensions>" + cWaypoint + track + "</extensions>"),
         cWaypoint + measured},
        {"points in foreign elements",
         Document("<metadata><extensions>" + foreign + "</extensions></metadata>" +
                  R"(<wpt lat="1" lon="2"><name>A</name><extensions>)" + foreign +
                  "</extensions></wpt><trk><name>T</name><extensions>" + foreign +
                  "</extensions><trkseg>" + point + "<extensions>" + foreign +
                  "</extensions></trkseg></trk><extensions>" + foreign + "</extensions>"),
         cWaypoint + track},
        {"comments, instructions and sections",
         Document(
             "<!-- a --><wpt lat='1' lon='2'><name><!-- b --><![CDATA[A]]><?c d?></name></wpt>"),
         cWaypoint},
        {"another prefix",
         "<g:gpx xmlns:g='http://www.topografix.com/GPX/1/1' version='1.1' creator=''>"
         "<g:wpt lat='1' lon='2'><g:name>A</g:name></g:wpt></g:gpx>",
         cWaypoint},
        {"1.0 in another order",
         old("<trk><trkseg>" + point + "</trkseg><name>T</name></trk>" + cWaypoint),
         cWaypoint + track},
        {"1.0 with an extension as a child",
         old("<trk><name>T</name><trkseg><trkpt lat='1' lon='2'><speed>1</speed>" + hr + foreign +
             "</trkpt></trkseg></trk>"),
         measured},
        {"1.0 with an extension that declares its own names",
         old("<trk><name>T</name><trkseg><trkpt lat='1' lon='2'><extensions xmlns:p='" +
             Narrow(xml::XercesToWide(gpxex::gcTrkx1.uri)) +
             "'><p:TrackPointExtension><p:hr>7</p:hr></p:TrackPointExtension></extensions>"
             "</trkpt></trkseg></trk>"),
         measured},
        {"1.0 with undeclared prefixes",
         old("<y:b/><wpt lat='1' lon='2' y:c='d'><y:ele>9</y:ele><name>A</name></wpt>"), cWaypoint},
        {"1.0 with entities",
         "<!DOCTYPE gpx [<!ENTITY a '<name>&b;</name>'><!ENTITY b 'A'>]>" +
             old("<wpt lat='1' lon='2'>&a;</wpt>"),
         cWaypoint},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        mDatabase.clear();
        Read(c.inside);
        const std::string expected = Written();
        // Without this the second read would merge into the records of the first, and whatever it
        // failed to read would still be there.
        mDatabase.clear();
        Put(L"in.gpx", c.file);
        gpxex::ReadDatabaseFromDocument(mFolder + L"in.gpx", mCancelled, mDatabase);
        EXPECT_EQ(expected, Written());
    }
}

// A caller may hand elements of its own to the writer. They are moved into a document with a
// default namespace, which must not change the namespace of any element in them.
TEST_F(GpxFile, ACallersExtensionsKeepTheirNamespaces) {
    Read(cWaypoint + "<trk><name>T</name></trk>");
    // Parses without schemas, as these elements belong to none. The document is released from the
    // reader, which ends with this call, and passes to the pointer that is returned.
    const auto document = [](const std::string& text) {
        xml::IStringStream_t input(text);
        xml::Reader_t reader(input.InputSource(), xml::SchemaList_t());
        return std::make_unique<xml::DomDocument_t>(reader.Document()->Release());
    };
    gpxex::WaypointExtensions_t waypoints;
    // `plain` has no prefix and no namespace, and there is text on both sides of it, so the case
    // tests mixed content as well.
    waypoints.emplace(mDatabase.wpt_begin()->first,
                      document("<gpxx:a xmlns:gpxx='urn:a' gpxx:b='1'>x<plain/>y</gpxx:a>"));
    gpxex::TrackExtensions_t tracks;
    // Two documents under the same key: both have to be written, in the order in which they were
    // added.
    tracks.emplace(mDatabase.trk_begin()->first, document("<one xmlns='urn:b'/>"));
    tracks.emplace(mDatabase.trk_begin()->first, document("<two xmlns='urn:b'/>"));
    gpxex::WriteDocument(mFolder + L"out.gpx", mDatabase, mCancelled, std::move(waypoints), {},
                         std::move(tracks), Mode_t::Both, true, true);
    // Without the empty `xmlns`, `plain` would fall into the default namespace of the GPX
    // document. The text is compared as it was written, so no white space may be added between
    // `x`, `plain` and `y`.
    EXPECT_THAT(Content(L"out.gpx"),
                HasSubstr(R"(<gpxx:a xmlns:gpxx="urn:a" gpxx:b="1">x<plain xmlns=""/>y</gpxx:a>)"));
    EXPECT_THAT(Squeezed(Content(L"out.gpx")),
                HasSubstr(R"(<one xmlns="urn:b"/><two xmlns="urn:b"/></extensions></trk>)"));
}

// Whatever is read can be written, and is valid then.
class DamagedGpx : public GpxTest_t {
protected:
    // Reads a file into a database of its own and accepts two outcomes: a refusal that leaves that
    // database empty, or a success whose output is valid again. Any other exception leaves this
    // method and fails the test.
    void Convert(const std::string& file) {
        Put(L"in.gpx", file);
        udb::Database_t database;
        try {
            gpxex::ReadDatabaseFromDocument(mFolder + L"in.gpx", mCancelled, database);
        } catch (const gpxex::InvalidGpxFile_t&) {
            EXPECT_TRUE(database.empty());
            return;
        }
        // Counted before the writing, so it tells that the file was read and not that its output
        // was valid.
        ++mAccepted;
        gpxex::WriteDocument(mFolder + L"out.gpx", database, mCancelled, Mode_t::Both, true, true);
        xml::IFileStream_t written(mFolder + L"out.gpx");
        // The reader is built for its validation alone and dropped at once; output that breaks a
        // schema makes it throw.
        xml::Reader_t(written.InputSource(), gpxex::ValidationSchemas());
    }

    const std::string mSound = Document(EveryExtension(TESTDATA));
    // Convert() swallows a refusal, so this count is how a test can see that a file was accepted.
    int mAccepted = 0;
};

// Most of these files are refused, which is fine. What counts is that none causes another
// exception, a partial merge or invalid output, so `mAccepted` isn't checked.
TEST_F(DamagedGpx, Bytes) {
    ForEachDamaged(mSound, [&](const std::string& file) { Convert(file); },
                   {.cuts = 10, .mutations = 100, .places = {}});
}

// Damaged bytes seldom get past validation. These do.
TEST_F(DamagedGpx, ExtremeValues) {
    // 320 digits, beyond the largest double of about 1.8e308, yet still a valid decimal for a
    // schema, which sets no limit to the number of digits.
    const std::string huge(320, '9');
    // Pairs of a pattern and its replacement in the sound file. `$2` puts back the start of the
    // closing tag that the pattern has consumed, so the file stays well-formed and only the value
    // changes.
    const std::pair<std::string, std::string> replacements[] = {
        {"<ele>[^<]*", "<ele>" + huge},
        {"Secs>12.5", "Secs>-" + huge},
        {"rpt lat=\"45\" lon=\"[^\"]*", "rpt lat=\"45\" lon=\"" + huge},
        {"lat=\"4[^\"]*", "lat=\"-90"},
        {"lat=\"45.703125\" lon=\"11.25", "lat=\"-45\" lon=\"-168.75"},
        {">2012-", ">-2012-"},
        {">2012-", ">999999999-"},
        {"2012-06-01T..", "1970-01-01T00"},
        {"PT45M", "P2147483647DT2147483647H"},
        {"PT45M", "-P99999D"},
        {"PT45M", "PT" + huge + ".5S"},
        {">(50.5|1.5|12.5|18)</(gpx|wpt)", ">INF</$2"},
        {">(50.5|1.5|12.5|18)</(gpx|wpt)", ">-1e308</$2"},
        {">(50.5|1.5|12.5|18)</(gpx|wpt)", ">NaN</$2"},
        {">2\\.5<", "><"},
        {">2\\.5<", ">1e99<"},
        {"log_wpt lat=\"22.5\" lon=\"45", "log_wpt lat=\"x\" lon=\"1e999"},
    };
    for (const auto& [pattern, text] : replacements) {
        SCOPED_TRACE(text);
        const std::string file = std::regex_replace(mSound, std::regex(pattern), text);
        // A pattern that matches nothing would leave the file sound and the case would pass
        // without testing anything, so this stops the test.
        ASSERT_NE(mSound, file);
        const int before = mAccepted;
        EXPECT_NO_THROW(Convert(file));
        // Exactly one more file has been accepted. Without this check, a refusal would pass for a
        // success.
        EXPECT_EQ(before + 1, mAccepted);
    }
}

}  // namespace
