// FIT files from outside, through probe.
#include <gtest/gtest.h>

#include "FITEX/testing.h"
#include "GPXEX/testing.h"
#include "support/probe.h"

namespace {

using testing::HasSubstr;

class FitVerbs : public GpxTest_t {
protected:
    // Zone and locale are pinned because the track's name is a local date and time, such as
    // "9/8/21, 1:46:40 AM"; on another setting the expected text would differ. The times of the
    // points are in UTC regardless.
    std::string ReadActivity(const std::string& file) const {
        Put(L"a.fit", file);
        return ProbeAnswers({"fit read activity " + mPath + "a.fit"}, "TZ=UTC LC_ALL=en_US.UTF-8");
    }

    const std::string mPath = Narrow(mFolder);
};

TEST_F(FitVerbs, ReadsAnActivity) {
    const std::string file = FromHex(
        "0e106400210000002e464954e23a 400000140004fd0486000485010485020284 "
        "0000ca9a3b00000020000000401c0c 208a");
    EXPECT_EQ(
        "track\t9/8/21, 1:46:40 AM\t1\n"
        "point\t45.00000000,90.00000000\t2021-09-08T01:46:40Z\t120\tnone\tnone\tnone\tnone\tnone\n",
        ReadActivity(file));
    // One byte too many, and the answer has no track at all, not even the one that was read above.
    EXPECT_EQ("", ReadActivity(file + "x"));
}

TEST_F(FitVerbs, TheClocksOffsetArrivesInMidFile) {
    const std::string answer = ReadActivity(FitFileWith(
        FromHex("40 0000 1400 03 fd0486 000485 010485  41 0000 a000 03 fd0486 000284 060486"
                "01 f6c99a3b ffff 08ca9a3b  00 00ca9a3b 00000020 00000040"
                "01 00ca9a3b f401 12ca9a3b  00 0aca9a3b 00000020 00000040"
                "42 0000 1200 01 080486  02 64320000")));
    // The name must follow the same clock as the points: 1:46:58 is the time of the first one, and
    // the second comes ten seconds later.
    EXPECT_THAT(answer, AllOf(HasSubstr("1:46:58 AM\t2\n"), HasSubstr("T01:46:58Z"),
                              HasSubstr("T01:47:08Z"), HasSubstr("statistic\tTimerTime\t12\n")));
}

// From GPX to FIT and back into a listing, both commands in one run. The symbols do not all stay
// apart: the blue flag and the green diamond both come back as 141, the zoo as 88. The GPX has no
// elevation, hence "none" for the altitude, and Ü checks a name beyond ASCII.
TEST_F(FitVerbs, WaypointsComeBack) {
    const auto waypoint = [](const std::string& name, const std::string& symbol) {
        return "<wpt lat='45' lon='-90'><time>2020-01-02T03:04:05Z</time><name>" + name +
               "</name><desc>Of " + name + "</desc><sym>" + symbol + "</sym></wpt>";
    };
    Put(L"a.gpx", Document(waypoint("A", "Flag, Blue") + waypoint("B", "Diamond, Green") +
                           waypoint("Ü", "Zoo")));
    EXPECT_EQ(
        "ok\n"
        "waypoint\tA\t45.00000000,-90.00000000\t141\tnone\t2020-01-02T03:04:05Z\tOf A\n"
        "waypoint\tB\t45.00000000,-90.00000000\t141\tnone\t2020-01-02T03:04:05Z\tOf B\n"
        "waypoint\tÜ\t45.00000000,-90.00000000\t88\tnone\t2020-01-02T03:04:05Z\tOf Ü\n",
        ProbeAnswers({"fit write " + mPath + "a.gpx " + mPath + "a.fit",
                      "fit read locations " + mPath + "a.fit"}));
}

}  // namespace
