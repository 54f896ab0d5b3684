/*
 * Defines the shared feature selections as short lists. In a list, types are hexadecimal and the
 * subtypes after a slash decimal; a type without a slash stands for all its subtypes. Only and
 * AllBut turn a list into an inclusive or an exclusive filter on the heap. Each getter keeps a
 * reference to its filter in a local static, so the first call builds it, and threads that make
 * that first call together wait until one has done so. InitializeFilterTypes makes these first
 * calls in advance.
 */
#include "MAP/types/filters.h"

#include "MPL/type_list.h"

namespace map {
namespace {

// Each lives until the process ends.
const mpl::Filter_t& Only(const char* types) {
    // Nothing deletes the filter, so the reference stays valid even while static objects are
    // destroyed at exit. Each call allocates another one, so it belongs in the initializer of a
    // static.
    return *new mpl::Filter_t(mpl::FilterOf(mpl::Filter_t::Inclusive, types));
}
const mpl::Filter_t& AllBut(const char* types) {
    // An exclusive filter also passes types that no list here mentions: what is not listed gets
    // through.
    return *new mpl::Filter_t(mpl::FilterOf(mpl::Filter_t::Exclusive, types));
}

// Shared by an inclusive and an exclusive filter, so that the two stay exact opposites: 1D/6
// passes the one and fails the other, 1D/4 the reverse.
constexpr char cTideStations[] = "1D/0-3,6";
constexpr char cContourPoints[] = "13B/0-1";

}  // namespace

const mpl::Filter_t& CityAreaFilter() {
    static const mpl::Filter_t& filter = Only("01-03,88");
    return filter;
}

const mpl::Filter_t& IsoAreaFilter() {
    static const mpl::Filter_t& filter = Only("83/0-7");
    return filter;
}

const mpl::Filter_t& LandAreaFilter() {
    static const mpl::Filter_t& filter = Only("81/0-3");
    return filter;
}

const mpl::Filter_t& PublicLandSurveyFilter() {
    static const mpl::Filter_t& filter = Only("93/7-10");
    return filter;
}

const mpl::Filter_t& ManMadeAreaFilter() {
    // Shares out types 04-0D and subtypes 0-10 of type 89 with ManMadeBuildingFilter, and none is
    // in both. A subtype moved into one list has to leave the other.
    static const mpl::Filter_t& filter = Only("04,07,09-0D 89/1,4,6-10");
    return filter;
}

const mpl::Filter_t& ManMadeBuildingFilter() {
    static const mpl::Filter_t& filter = Only("05-06,08,13 89/0,2-3,5");
    return filter;
}

const mpl::Filter_t& MiscAreaFilter() {
    static const mpl::Filter_t& filter = Only("86/1,10,18");
    return filter;
}

const mpl::Filter_t& ImageryAreaFilter() {
    static const mpl::Filter_t& filter = Only("86/19,21");
    return filter;
}

const mpl::Filter_t& ParkAreaFilter() {
    static const mpl::Filter_t& filter = Only("14-1A,1E-20,8A 89/12-14");
    return filter;
}

const mpl::Filter_t& RunwayAreaFilter() {
    static const mpl::Filter_t& filter = Only("0E 89/11 8E/0-7,9-11,14-16");
    return filter;
}

const mpl::Filter_t& WaterAreaFilter() {
    static const mpl::Filter_t& filter = Only("28,32,3C-44,46-49,4C,8B");
    return filter;
}

const mpl::Filter_t& WoodsAreaFilter() {
    static const mpl::Filter_t& filter = Only("50 8C/3");
    return filter;
}

const mpl::Filter_t& MinorContourLineFilter() {
    // This filter and the next two each pair a whole type with one subtype of 49: 20 with 0, 21
    // with 1 and 22 with 2.
    static const mpl::Filter_t& filter = Only("20 49/0");
    return filter;
}

const mpl::Filter_t& IntContourLineFilter() {
    static const mpl::Filter_t& filter = Only("21 49/1");
    return filter;
}

const mpl::Filter_t& MajorContourLineFilter() {
    static const mpl::Filter_t& filter = Only("22 49/2");
    return filter;
}

const mpl::Filter_t& AllLineFilter() {
    // Subtype 1 of type 41 is left out here, though FishingLineFilter has it.
    static const mpl::Filter_t& filter = Only("00-2B,40,43-46,48-6D,72,75 41/0,2-9 47/1-2,6-7");
    return filter;
}

const mpl::Filter_t& RoadFilter() {
    static const mpl::Filter_t& filter = Only("01-13 48/0-11");
    return filter;
}

const mpl::Filter_t& MarineLineFilter() {
    static const mpl::Filter_t& filter = Only(
        "00-28,2A-2B,40,4D-4F 41/0-10 43/0-7 44/0-12 45/0-8 46/0-18 47/0-7 "
        "48/0-13 49/0-5 4A/0-5 4C/0-3,5");
    return filter;
}

const mpl::Filter_t& FishingLineFilter() {
    static const mpl::Filter_t& filter = Only(
        "17,19,1C,1E,27-28,2A-2B,4D-4F 41/1 43/7-8 44/4,9 45/1-8 "
        "46/7-8,10,19-20 47/0-7");
    return filter;
}

const mpl::Filter_t& ExcludePointPopupFilter() {
    static const mpl::Filter_t& filter = AllBut("14-15,1E-1F,105-106 103/2 108/1");
    return filter;
}

const mpl::Filter_t& ServiceFilter() {
    // The gap in the subtypes is meant to be seen: 2F/4 and 110/4 pass, while 2F/3 and 2F/5 do
    // not.
    static const mpl::Filter_t& filter =
        AllBut("29-2E,30-31,40,45-46,4D,10B-10F,111,135-137 2F/0-3,5-31 110/0-3,5-31");
    return filter;
}

const mpl::Filter_t& GpnFilter() {
    static const mpl::Filter_t& filter = AllBut("64-65 66/0-24");
    return filter;
}

const mpl::Filter_t& SmallCityFilter() {
    static const mpl::Filter_t& filter = AllBut("09-0D 114/0,10-12");
    return filter;
}

const mpl::Filter_t& SoundingFilter() {
    // Passes everything but 62 and 103/1-2, so it serves to leave these out and not to pick them.
    static const mpl::Filter_t& filter = AllBut("62 103/1-2");
    return filter;
}

const mpl::Filter_t& ExcludeTideStationsFilter() {
    static const mpl::Filter_t& filter = AllBut(cTideStations);
    return filter;
}

const mpl::Filter_t& ExcludeAllPointsFilter() {
    // The range ends at 14A, which is 330, so type 331 passes.
    static const mpl::Filter_t& filter = AllBut("00-14A");
    return filter;
}

const mpl::Filter_t& ExcludeContourPointsFilter() {
    static const mpl::Filter_t& filter = AllBut(cContourPoints);
    return filter;
}

const mpl::Filter_t& ExcludeFishingPointsFilter() {
    static const mpl::Filter_t& filter = AllBut("107/16");
    return filter;
}

const mpl::Filter_t& IncludeTideStationsFilter() {
    static const mpl::Filter_t& filter = Only(cTideStations);
    return filter;
}

const mpl::Filter_t& IncludeCurrentStationsFilter() {
    // Together with cTideStations this covers subtypes 0-8 of type 1D without overlap: 0-3 and 6
    // there, 4-5 and 7-8 here.
    static const mpl::Filter_t& filter = Only("1D/4-5,7-8");
    return filter;
}

const mpl::Filter_t& IncludeContourPointsFilter() {
    static const mpl::Filter_t& filter = Only(cContourPoints);
    return filter;
}

const mpl::Filter_t& IncludeFishingPointsFilter() {
    static const mpl::Filter_t& filter = Only("14-15,1E-1F,106,115-116 2F/4 107/4,6,11,14-16");
    return filter;
}

const mpl::Filter_t& IncludeNavaidPointsFilter() {
    static const mpl::Filter_t& filter = Only("16-1B,5B,5D-5E,6E-6F,101-102");
    return filter;
}

void InitializeFilterTypes() {
    // A getter that is not listed here still works, but its filter is then built by whichever
    // thread asks for it first.
    static constexpr const mpl::Filter_t& (*cFilters[])() = {
        CityAreaFilter,
        IsoAreaFilter,
        LandAreaFilter,
        PublicLandSurveyFilter,
        ManMadeAreaFilter,
        ManMadeBuildingFilter,
        MiscAreaFilter,
        ImageryAreaFilter,
        ParkAreaFilter,
        RunwayAreaFilter,
        WaterAreaFilter,
        WoodsAreaFilter,
        MinorContourLineFilter,
        IntContourLineFilter,
        MajorContourLineFilter,
        AllLineFilter,
        RoadFilter,
        MarineLineFilter,
        FishingLineFilter,
        ExcludePointPopupFilter,
        ServiceFilter,
        GpnFilter,
        SmallCityFilter,
        SoundingFilter,
        ExcludeTideStationsFilter,
        ExcludeAllPointsFilter,
        ExcludeContourPointsFilter,
        ExcludeFishingPointsFilter,
        IncludeTideStationsFilter,
        IncludeCurrentStationsFilter,
        IncludeContourPointsFilter,
        IncludeFishingPointsFilter,
        IncludeNavaidPointsFilter,
    };
    for (const auto filter : cFilters) {
        // The result is not needed, as the call alone makes the getter fill its static. A second
        // run builds nothing more.
        filter();
    }
}

}  // namespace map
