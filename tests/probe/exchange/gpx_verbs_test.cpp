// GPX files from outside, through probe and a validator that is not ours.
#include <gtest/gtest.h>

#include "GPXEX/testing.h"
#include "support/probe.h"
#include "support/xmllint.h"

namespace {

using testing::HasSubstr;

class GpxVerbs : public GpxTest_t {
protected:
    // The rest holds the optional words: mode, then route, trip and day.
    std::string Convert(const std::string& from, const std::string& to,
                        const std::string& rest = {}) const {
        return ProbeAnswers({"gpx convert " + mPath + from + " " + mPath + to + " " + rest});
    }

    // The validator's exit status decides; zero means that the file passed.
    bool IsValid(const std::string& name) const {
        return system((XmllintCommand(mPath) + mPath + name).c_str()) == 0;
    }

    const std::string mPath = Narrow(mFolder);
    const std::string mSample = Document(EveryExtension(GPX_TESTDATA));
};

TEST_F(GpxVerbs, TwoConversionsAgreeAndAreValid) {
    // The sample is respelled without changing what these values mean, so that the first
    // conversion has to bring them to its own form: 12.500 to 12.5, 1234567 to 1.23457e+06, and
    // 2700 seconds to 45 minutes.
    std::string sample = std::regex_replace(mSample, std::regex("Secs>12.5"), "Secs>12.500");
    sample = std::regex_replace(sample, std::regex("1.23457e\\+06"), "1234567");
    sample = std::regex_replace(sample, std::regex("PT45M"), "PT2700S");
    // A value with more digits than before, which the second conversion must then write just as
    // the first did.
    sample = std::regex_replace(sample, std::regex("\"45\""), "\"44.123456789\"");
    Put(L"a.gpx", sample);
    EXPECT_EQ("6\t1\t1\n", Convert("a.gpx", "b.gpx", "1 Tour Alps 3"));
    EXPECT_EQ("6\t1\t1\n", Convert("b.gpx", "c.gpx", "1 Tour Alps 3"));
    // What was written once must come out the same when read and written again, byte for byte.
    EXPECT_EQ(Content(L"b.gpx"), Content(L"c.gpx"));
    EXPECT_TRUE(IsValid("b.gpx"));
    EXPECT_THAT(Content(L"b.gpx"),
                AllOf(HasSubstr("Secs>12.5<"), HasSubstr("\"1.23457e+06\""), HasSubstr(">PT45M<"),
                      HasSubstr("TripName>Alps<"), HasSubstr("DayNumber>3<")));

    // A heart rate of 255 is accepted and 256 is not, by the validator and by our reader alike.
    Put(L"bad.gpx", std::regex_replace(sample, std::regex("hr>255"), "hr>256"));
    EXPECT_FALSE(IsValid("bad.gpx"));
    EXPECT_THAT(Convert("bad.gpx", "d.gpx"), testing::StartsWith("error\tgpxex::InvalidGpxFile_t"));
}

// The database file in the middle has to keep the extensions too, or they would be lacking in the
// GPX file written from it.
TEST_F(GpxVerbs, GoesThroughADatabaseFile) {
    Put(L"a.gpx", mSample);
    EXPECT_EQ("6\t1\t1\n", Convert("a.gpx", "b.db"));
    EXPECT_EQ("6\t1\t1\n", Convert("b.db", "c.gpx"));
    EXPECT_THAT(Content(L"c.gpx"), AllOf(HasSubstr(">Thanks<"), HasSubstr(">Lake Road<"),
                                         HasSubstr(">PT45M<"), HasSubstr("hr>255<")));
}

TEST_F(GpxVerbs, AHeartRateInEachMode) {
    const std::string newer =
        "<gpxtpx:TrackPointExtension><gpxtpx:hr>72</gpxtpx:hr></gpxtpx:TrackPointExtension>";
    Put(L"a.gpx", Document("<trk><trkseg><trkpt lat='0' lon='0'><extensions>" + newer +
                           "</extensions></trkpt></trkseg></trk>"));
    // Converts in the given mode and returns what the track point has between its extension tags.
    // The text is cut down to the point first, so that extensions elsewhere in the file do not
    // count.
    const auto extensionsIn = [&](const char* mode) {
        EXPECT_EQ("0\t0\t1\n", Convert("a.gpx", "b.gpx", mode));
        const std::string point = Between(Squeezed(Content(L"b.gpx")), "<trkpt", "</trkseg>");
        return Between(point, "<extensions>", "</extensions>");
    };
    // Mode 0 drops the heart rate, 1 writes it and adds an empty gpxx element after it, and 2
    // writes it alone.
    EXPECT_EQ("", extensionsIn("0"));
    EXPECT_EQ(newer + "<gpxx:TrackPointExtension/>", extensionsIn("1"));
    EXPECT_EQ(newer, extensionsIn("2"));
}

}  // namespace
