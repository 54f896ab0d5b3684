/*
 * Builds small region files in memory, byte by byte, and checks what dxh::ReadWholeRgn and
 * dxh::VolumePayload make of them. Record puts a length and a type letter before its content,
 * Region places a region's own header and data inside such a record, and Read hands the finished
 * bytes to the reader as a stream.
 */
#include "DXH/rgn_file.h"

#include <gtest/gtest.h>

#include <string>

#include "BIN/record.h"

namespace {

// The length is passed because the literal holds zero bytes: 6 bytes up to the version, then a
// record of 5 + 4 bytes.
const std::string cHeader("KvZx\x64\0\x04\0\0\0D\x64\0zz", 15);

std::string Record(char type, const std::string& content) {
    bin::stringstream record;
    record << static_cast<std::uint32_t>(content.size()) << type;
    return record.str() + content;
}

// The size in the region's header may differ from that of the data; the record around them still
// gets its true length.
std::string Region(std::uint16_t id, const std::string& data, std::uint32_t size) {
    bin::stringstream region;
    region << id << std::uint32_t{2000} << size;
    return Record('R', region.str() + data);
}

std::string Region(std::uint16_t id, const std::string& data) {
    return Region(id, data, static_cast<std::uint32_t>(data.size()));
}

std::vector<dxh::RgnRegion_t> Read(const std::string& file) {
    bin::stringstream in(std::vector<char>(file.begin(), file.end()));
    return dxh::ReadWholeRgn(in);
}

TEST(RgnFile, FindsItsRegions) {
    const std::string file =
        cHeader + Region(12, "boot") + Record('X', "0123456789") + Region(14, "system");
    const std::vector<dxh::RgnRegion_t> regions = Read(file);
    ASSERT_EQ(2u, regions.size());
    EXPECT_EQ(2000u, regions[0].delay);
    // Positions count from the start of the file: here 15 + 19 + 15 + 5 + 10 = 64.
    EXPECT_EQ("system", file.substr(regions[1].position, regions[1].size));
    EXPECT_TRUE(Read(cHeader).empty());
}

TEST(RgnFile, RefusesDamagedFiles) {
    const std::string whole = cHeader + Region(14, "system");
    // Cutting at 24 leaves 4 of the 10 bytes of the region's header, which starts at 20.
    const struct {
        const char* what;
        std::string file;
    } cases[] = {
        {"nothing", ""},
        {"version 101", std::string("KvZx\x65") + whole.substr(5)},
        {"no header record", whole.substr(0, 6) + whole.substr(15)},
        {"end in a region's header", whole.substr(0, 24)},
        {"last byte missing", whole.substr(0, whole.size() - 1)},
        {"region larger than any file", cHeader + Region(14, "system", 0xFFFFFFFF)},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_THROW(Read(c.file), dxh::BadRegionFile_t);
    }
    EXPECT_THROW(Read("xZvK" + whole.substr(4)), dxh::NoRegionFile_t);
}

TEST(RgnFile, HasOneRegionForAVolume) {
    // Region 14 wins over region 0 even when it comes later; an empty one is passed over, and
    // region 12 alone gives none.
    const struct {
        std::string regions;
        int payload;  // -1 for none
    } cases[] = {
        {Region(12, "boot") + Region(0, "all") + Region(14, "system"), 14},
        {Region(12, "boot") + Region(14, "") + Region(0, "all"), 0},
        {Region(12, "boot") + Region(0, ""), -1},
    };
    for (const auto& c : cases) {
        const auto payload = dxh::VolumePayload(Read(cHeader + c.regions));
        EXPECT_EQ(c.payload, payload.IsKnown() ? payload.GetValue().id : -1);
    }
}

}  // namespace
