// Every kind of file of a product is damaged in turn, and all that a user would do is done.

#include <gmock/gmock.h>

#include <thread>

#include "MPL/factory/link.h"
#include "MPL/factory/map_caching.h"
#include "MPL/factory/map_sorting.h"
#include "MPL/factory/mdr_maps.h"
#include "MPL/family/traffic_messaging.h"
#include "MPL/testing.h"
#include "MPL/text/custom_draw_types.h"
#include "MPL/zones/zone_record.h"
#include "UNT/tile/label_options.h"
#include "support/damaged_input.h"

namespace {

using namespace mpl;
using namespace mpl::testing;

// The parts listed here are what the steps of Use() read. A.TRF and zones.img are opened there by
// name, so those names must agree.
constexpr char cProduct[] = R"(
    types A.TYP
    style area 133 subtype=3 370100000200000d0261000462000a090000
    style point 42 01020202100000ff00ff000402
    layer 1 2
    traffic A.TRF
    country
    costs A 0,0 900,900
    partition 0
    product 1 heights
    base
    tile BASE container sort=3
    area 0x4A 0,0 900,0 900,900
    sort BASE id=3 order="aA bB"
    leaf 1
    tile TOWN id=7 kind=18 properties=4
    copyright BRELKO
    chart 00
    area 0x4B 0,0 900,0 900,900 0,900
    area 133.3 field2=0507 0,0 90,0 90,90
    line 0x43.1 class=9007 0,0 90,90
    line 32 label=120 0,0 90,90
    road 6 label="MAIN ST" 0,0 100,9 200,0
    road 5 100,9 100,200
    point 42 label=INN number=12 street=MAIN 30,30
    point 0x66 label=PEAK\x1F100 40,40
    elevation 0 0,100 step=100
    samples 1 2
    samples 3 4
    image zones.img
    tile ZONES container
    timezone 10041190080305821f891f 0,0 900,0 900,900
)";

constexpr std::uint32_t cOptions = unt::lbl_option::gcTitleCase | unt::lbl_option::gcGenericName;

// Counts the steps that got through. Errors of the suite are a proper answer to damage.
class Steps_t {
public:
    // Counts a step as done only once it has returned. An exception of any other type is not
    // caught here: it leaves the thread that Use() runs on, which ends the whole test program.
    // That is how something worse than a proper error shows.
    template <typename Step>
    void Try(Step step) {
        try {
            step();
            ++done;
        } catch (const base::except::Exception_t&) {
            ++failed;
        }
    }

    int done = 0, failed = 0;
};

// Asks for everything that can be read about each feature and drops the answers. What matters is
// that damaged offsets and sizes are followed, not what comes out.
void ReadFeatures(const Map_t& map) {
    const Criteria_t all{unt::gcFullResolution, unt::gcWorldBox};
    for (Area_t& area : map.FindAreas(all)) {
        map.GetLabel(area, cOptions);
        map.GetAreaHeight(area);
        ZoneInfo_t zone;
        static_cast<void>(
            get_timezone_info(map.WorkArea(), area.local_fields.timezone_pos, 1'000'000'000, zone));
    }
    for (Line_t& line : map.FindLines(all)) {
        // The depth is worked out from the label, so the label is read first and handed on.
        map.GetLineDepth(line, map.GetLabelAndId(line, cOptions).first);
    }
    for (const Point_t& point : map.FindPoints(all)) {
        map.GetPointHeight(point, map.GetLabel(point, cOptions));
        // Only a point with a reference has an extended record to look up.
        if (point.poi_ref != unt::gcNone) {
            map.GetExtendedInfoPhotoIndices(map.ExtendedPoint(point, 0));
            map.GetEntryPoints(point);
        }
        const CustomDrawTypes_t& types = CustomDrawTypesOfProduct(map.ProductId());
        CustomDrawPoint_t drawing;
        types.GetPointInfo(point, map, 0, 0, drawing);
        std::vector<std::uint32_t> pixels(16);
        // The symbol is fetched only when GetPointInfo() has marked the point as custom drawn.
        static_cast<void>(drawing.IsCustomDrawn() && types.GetPointSymbol(drawing, pixels));
    }
}

void LookAround(const MapReference_t& reference, const geo::Position_t& here) {
    const Map_t& map = reference.Map();
    map.SearchCircle({here, 100 * 256});
    map.GetDemElevation(here);
    unt::mdb_ual_type_tag area;
    map.GetNrstArea(here, area);
    unt::MDB_upnt_type point;
    Map_t::PointResults_t points(2);
    map.GetNrstPoints(here, point, points, L"p");
    unt::MDB_uline_type line;
    unt::MDB_nrst_linfo_type nearest;
    // The nearest line may belong to no link, and then there is no id to open one with.
    if (map.GetNrstLines(here, line, nearest, 3) && nearest.net_ofs != unt::gcNone) {
        const Link_t link(reference, nearest.net_ofs, unt::gcFullResolution, Link_t::Reversed);
        link.Label();
        // Goes from the last point to the first, which takes the backward branch of polyline() as
        // soon as the link has two points.
        link.polyline(--link.end(), link.begin());
    }
}

// Eight steps, each tried even if an earlier one has failed, so one damaged file can add several
// failures. Install() comes first because later steps find the product by its id.
Steps_t Use(const MadeFamily_t& family) {
    const geo::Position_t here = At(95, 50);
    const std::uint32_t id = family.ProductId();
    Steps_t steps;
    steps.Try([&] { family.Install(); });
    steps.Try([&] { OpenSortWorkArea(id, MapSorting_t::Load(id)); });
    steps.Try([&] { family.Factory().BoundingPolys(); });
    steps.Try([&] { OpenMdrMap(family.id, 7).Copyrights(); });
    steps.Try(
        [&] { ReadFeatures(family.Factory().OpenMapAt(gcMaps, here, {}, unt::gcFullResolution)); });
    steps.Try([&] {
        // Declared before the reference that is built on it, so it is destroyed after it.
        MapCaching_t cache(family.Factory(), 40);
        glo::AutoPtr reference(
            new MapReference_t(cache, family.Product(), gcMaps, 1, unt::gcFullResolution));
        LookAround(*cache.Insert(reference, true), here);
    });
    steps.Try([&] { TrafficMessaging_t((family.bundle / "A.TRF").wstring()); });
    steps.Try([&] {
        ReadFeatures(MapFactory().OpenTimeZoneMap((family.folder / "zones.img").wstring()));
    });
    return steps;
}

TEST(DamagedProduct, GivesErrorsOfTheSuiteAndNothingWorse) {
    const MadeFamily_t family(cProduct);
    const auto useOnNewThread = [&] {  // which has no draw types open yet
        // Takes away what the run before has installed, so that each run starts by installing the
        // files as they are now.
        family.Remove();
        Steps_t steps;
        // The join makes the thread's result complete before it is returned.
        std::thread([&] { steps = Use(family); }).join();
        return steps;
    };
    // The sound product has to pass every step. Otherwise later failures could not be put down to
    // the damage, so the test stops here.
    ASSERT_EQ(0, useOnNewThread().failed);

    // Sums failed steps over all damaged versions. A version that fails nothing is fine too, as
    // not every byte matters to a reader, hence only the total is checked.
    int failed = 0;
    for (const auto& [name, sound] : family.made.files) {
        SCOPED_TRACE(name);
        ForEachDamaged(sound,
                       [&, &name = name](const std::string& bytes) {
                           map_writer::WriteFiles({{name, bytes}}, family.folder);
                           failed += useOnNewThread().failed;
                       },
                       {.cuts = 6, .mutations = 24, .places = {}});
        // Puts the sound file back, so that only one file at a time is damaged.
        map_writer::WriteFiles({{name, sound}}, family.folder);
    }
    EXPECT_GT(failed, 50);  // or the damage never reached the readers
}

}  // namespace
