#include "DXH/files/rgn_file.h"

#include <gmock/gmock.h>

#include <fstream>
#include <string>

#include "support/emulated_unit.h"
#include "support/update_file.h"

namespace {

// Its first record is longer than those of today.
const std::string cHeader("KvZx\x64\0\x04\0\0\0D\x64\0zz", 15);

std::vector<dxh::RgnRegion_t> Read(const std::string& file) {
    bin::stringstream in(std::vector<char>(file.begin(), file.end()));
    return dxh::ReadWholeRgn(in);
}

TEST(RgnFile, FindsItsRegions) {
    const std::string file = cHeader + UpdateRegion(12, "boot", 2000) +
                             UpdateRecord('X', "0123456789") + UpdateRegion(14, "system");
    const std::vector<dxh::RgnRegion_t> regions = Read(file);
    ASSERT_EQ(2u, regions.size());
    EXPECT_EQ(2000u, regions[0].delay);
    EXPECT_EQ("system", file.substr(regions[1].position, regions[1].size));
    EXPECT_TRUE(Read(cHeader).empty());
}

TEST(RgnFile, RefusesDamagedFiles) {
    const std::string whole = cHeader + UpdateRegion(14, "system");
    const struct {
        const char* what;
        std::string file;
    } cases[] = {
        {"nothing", ""},
        {"version 101", std::string("KvZx\x65") + whole.substr(5)},
        {"no header record", whole.substr(0, 6) + whole.substr(15)},
        {"end in a region's header", whole.substr(0, 24)},
        {"last byte missing", whole.substr(0, whole.size() - 1)},
        {"region larger than any file", cHeader + UpdateRegion(14, "system", 0, 0xFFFFFFFF)},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_THROW(Read(c.file), dxh::BadRegionFile_t);
    }
    EXPECT_THROW(Read("xZvK" + whole.substr(4)), dxh::NoRegionFile_t);
}

TEST(RgnFile, HasOneRegionForAVolume) {
    const struct {
        std::string regions;
        int payload;  // -1 for none
    } cases[] = {
        {UpdateRegion(12, "boot") + UpdateRegion(0, "all") + UpdateRegion(14, "system"), 14},
        {UpdateRegion(12, "boot") + UpdateRegion(14, "") + UpdateRegion(0, "all"), 0},
        {UpdateRegion(12, "boot") + UpdateRegion(0, ""), -1},
    };
    for (const auto& c : cases) {
        const auto payload = dxh::VolumePayload(Read(cHeader + c.regions));
        EXPECT_EQ(c.payload, payload.IsKnown() ? payload.GetValue().id : -1);
    }
}

TEST(RgnFile, IsListedRightBehindAnEmptyRegion) {
    const std::string path = testing::TempDir() + "empty.rgn";
    std::ofstream(path) << cHeader + UpdateRegion(12, "") + UpdateRegion(14, "hello");
    EXPECT_THAT(EmulatedUnit_t().Probe("rgn list " + path + "\n"),
                testing::HasSubstr("5d41402abc4b2a76b9719d911017c592"));
}

}  // namespace
