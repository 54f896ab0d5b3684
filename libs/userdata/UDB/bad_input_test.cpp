// Damaged records fail their stream. They never throw, stop the process or ask for much memory.
#include "GDI/images/image.h"
#include "UDB/extensions/adventure_metadata.h"
#include "UDB/extensions/route_trail.h"
#include "UDB/geocaches/geocache_visit.h"
#include "UDB/maps/volume.h"
#include "UDB/testing.h"
#include "UDB/vehicles/boat.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_id.h"
#include "support/damaged_input.h"
#include "support/test_folder.h"

using namespace udb;
using namespace udb::testing;

namespace {

// Fills many of the optional parts, since damage can only reach the reading code of parts that are
// present in the bytes.
Waypoint_t RichWaypoint() {
    GeocacheData_t cache;
    cache.AddOwner({L"1", L"Ann"});
    cache.AddTag(L"tag");
    cache.longDescriptions = {{L"<p>", true}};
    cache.AddLog({L"May", L"Found", {{L"2", L"Bo"}}, {{L"Thanks", L"No"}}, {{1, 2}}, L"L1"});
    cache.AddTravelBug({L"Frog", L"3", L"TB1"});

    Waypoint_t waypoint({1, 2}, L"Hütte", 5.0, DisplayMode_t::SymbolOnly, Symbol_t::Geocache);
    waypoint.GeocacheData(cache);
    waypoint.Thumbnail(
        {std::make_unique<gdi::CoreGraphicsImage_t>(gdi::CGImage::Adopt({2, 2})), L"/a.jpg"});
    waypoint.Links(Links_t({L"link"}));
    waypoint.ContactInfos({{L"112", std::wstring(L"phone")}});
    waypoint.UserCategories({L"Huts"});
    waypoint.DestinationMapIds({1, 2, 3, 4, 5, {}});
    waypoint.CreationTime(glo::Time_t(1));
    waypoint.TimeStamp(glo::Time_t(2));
    waypoint.Extensions().AddOrReplaceExtension(std::make_shared<RouteTrail_t>(L"Way", 1, 2), 0);
    waypoint.Extensions().AddOrReplaceExtension(
        std::make_shared<AdventureMetadata_t>("id", L"Title", L"About", L"Hike", 3), 0);
    return waypoint;
}

// What is refused leaves its target, and what is taken can be written and read again.
template <typename Record>
void ReadDamaged(const Record& sound, const Form_t& form = {}) {
    // Both sides of the later comparison are written in the default form, whichever form the
    // damaged bytes have.
    const std::string untouched = Written(sound);
    ForEachDamaged(Written(sound, form), [&](const std::string& bytes) {
        // Starts as a copy of the sound record, so that a refused read which had already changed
        // something shows up as a difference.
        Record target = sound;
        if (ReadInto(target, bytes, form)) {
            // The result is not compared with the sound record, because damage may have turned one
            // valid value into another.
            Read<Record>(Written(target, form), form);
        } else {
            EXPECT_EQ(Written(target), untouched);
        }
    });
}

// GoogleTest wants one fixture class for all tests of a suite, so the tests that use no folder
// have it too.
class BadInput : public TestFolder_t {};

}  // namespace

TEST_F(BadInput, Waypoints) {
    for (const Form_t& form : {Form_t{188}, Form_t{180, 101}, Form_t{145, 100}}) {
        // Adds the version to each failure message, which otherwise wouldn't tell the rounds of
        // the loop apart.
        SCOPED_TRACE(form.version);
        ReadDamaged(RichWaypoint(), form);
    }
}

TEST_F(BadInput, NamesOfSideFiles) {
    // A file in each makes sure that both folders exist before the waypoint is written with its
    // side files.
    Put(L"GeocacheLogs/.keep");
    Put(L"Thumbnails/.keep");
    const Form_t form{.folder = mFolder};
    ForEachDamaged(Written(RichWaypoint(), form), [&](const std::string& bytes) {
        Waypoint_t waypoint;
        // Returning skips this one damaged copy, not the test. GetValue below needs geocache data
        // that is known.
        if (!ReadInto(waypoint, bytes, form) || !waypoint.GeocacheData().IsKnown()) {
            return;
        }
        for (const SideFile_t& file :
             {waypoint.Thumbnail().ImageFile(), waypoint.GeocacheData().GetValue().LogsFile()}) {
            // A name read from damaged bytes must not lead out of its folder, so it is either
            // absent or a plain file name.
            EXPECT_TRUE(!file.HasName() || IsPlainFileName(file.Name()));
        }
        Written(waypoint);  // loads both
    });
}

TEST_F(BadInput, Payloads) {
    ForEachDamaged(Written(RichWaypoint().Extensions()), [](const std::string& bytes) {
        Extensions_t extensions;
        // Whether the read succeeds doesn't matter here: the extensions are examined with whatever
        // was taken.
        ReadInto(extensions, bytes);
        const bool hasTrail = extensions.GetExtension<RouteTrail_t>(0) != nullptr;
        // Called just to show that a damaged payload doesn't make it throw.
        extensions.GetExtension<AdventureMetadata_t>(0);
        // A trail that could be read has to survive writing, and one that couldn't must not
        // reappear afterwards.
        EXPECT_EQ(Read<Extensions_t>(Written(extensions)).ContainsExtension<RouteTrail_t>(0),
                  hasTrail);
    });
}

TEST_F(BadInput, SmallRecords) {
    Map_t map(1, L"North", 2, L"Atlas", L"Alps");
    map.ExtraNumbers({3, 4});
    ReadDamaged(map);
    ReadDamaged(Volume_t(L"Card"));
    ReadDamaged(WaypointId_t(Name_t(L"Hütte"), WaypointType_t::Photo));
}

// These two may take what was read before the damage.
TEST_F(BadInput, VisitsAndBoats) {
    const GeocacheVisit_t sound(L"OX1", GeocacheVisit_t::VisitType_t::Found, glo::Time_t(1), L"c",
                                1.0, {}, 2.0, true, std::wstring(L"note"));
    ForEachDamaged(Written(sound), [](const std::string& bytes) {
        GeocacheVisit_t visit;
        ReadInto(visit, bytes);
        // Even a visit that was taken in part has to come back equal after writing and reading.
        EXPECT_EQ(Read<GeocacheVisit_t>(Written(visit)), visit);
    });

    Boat_t threePoints;
    threePoints.FuelFlowPoints({{1, 1}, {2, 3}, {4, 9}});
    ForEachDamaged(Written(threePoints), [](const std::string& bytes) {
        Boat_t boat;
        ReadInto(boat, bytes);
        // In the sound curve 3 lies between the points at 2 and 4, so the flow isn't simply that
        // of a stored point. "Not a number" fails this check too, as it compares false.
        EXPECT_GE(boat.CalculateFuelFlow(3), 0);
    });
}
