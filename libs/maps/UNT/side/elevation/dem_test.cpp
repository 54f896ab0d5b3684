/*
 * Builds small maps from text recipes, opens them through Ground_t and compares the elevations
 * read back with the samples that went in. Elevations come back in 1/256 of a unit, so a sample of
 * 27 is expected as 6912. The tests begin with the bare line decoder and go on to tiles,
 * interpolation, sample codes, what is kept between calls, and damaged bytes.
 */
#include "UNT/side/elevation/dem.h"

#include <gtest/gtest.h>

#include <random>

#include "UNT/core/testing.h"
#include "UNT/tile/opening/map_info.h"
#include "UNT/tile/opening/open.h"
#include "support/damaged_input.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

namespace unt {
namespace {

using enum Status_t;
using testing::FileOf;
using testing::Hex;

FolderHost_t::Files_t FilesOf(const std::string& rasters, const std::string& options = "") {
    return map_writer::MakeFiles("tile T " + options + "\npoint 1 0,0\n" + rasters);
}

struct Ground_t : MDB_work_area_type {
    // `host` has to be declared before `status`, because opening the map through it is what
    // initialises `status`.
    explicit Ground_t(const FolderHost_t::Files_t& files, unsigned page = 3,
                      std::size_t memory = 9000)
        : host(files, page), status(MDB_open(*this, "T", "", host)) {
        // Done in the body, because the initialiser of `used` runs after that of `status` and
        // would set the result back to 0.
        status = status == Ok ? MDB_dem_init_read(*this, 0, memory, used) : status;
    }

    // In steps of 256 semicircles to the east and south; -1 when the read fails.
    std::int32_t At(double x, double y, bool interpolate = false) {
        std::int32_t elevation = 0;
        // Latitude comes first and falls to the south: At(4, 3) asks for -768, 1024.
        const scposn_type position{static_cast<int>(-y * 256), static_cast<int>(x * 256)};
        return MDB_dem_get_pnt(*this, position, interpolate, elevation) == Ok ? elevation : -1;
    }

    FolderHost_t host;
    Status_t status;
    std::uint32_t used = 0;
};

TEST(Elevation, DecodesAKnownStreamInAnyOrder) {
    const std::vector<std::uint16_t> rows[] = {{0, 0, 3, 5}, {0, 2, 4, 9}, {1, 2, 7, 20}};
    const File_t file = FileOf(Hex("c6ef89e20080"));
    UTL_jls_expand_type decoder;
    UTL_jls_set_stream(decoder, {.width = 4, .height = 3, .maxval = 20});
    // Row 2 decodes all three lines, row 0 makes the decoder start anew, and row 1 goes on from
    // there.
    for (const int row : {2, 0, 1}) {
        ASSERT_EQ(Ok, UTL_jls_read_to_line(file, decoder, row));
        EXPECT_EQ(rows[row], std::vector(&decoder.current[1], &decoder.current[5]));
    }
    EXPECT_EQ(NotFound, UTL_jls_read_to_line(file, decoder, 3));
    // One stream lacks its last byte. The other is all zeros, so the search for the one that ends
    // a unary code runs into the end of the file.
    for (const std::string& broken : {Hex("c6ef89e200"), std::string(500, '\0')}) {
        UTL_jls_set_stream(decoder, decoder.stream);
        EXPECT_EQ(Failure, UTL_jls_read_to_line(FileOf(broken), decoder, 2));
    }
    // Less their minimum of 7 these are the rows above, and 27 - 7 is the maxval of 20, so the
    // writer must produce the same bytes.
    const auto made = FilesOf(
        "elevation 0 0,0 lowest=0 highest=100\nsamples 7 7 10 12\nsamples 7 9 11 16\nsamples 8 9 "
        "14 27");
    EXPECT_NE(std::string::npos, made.at("T.DEM").find(Hex("c6ef89e20080")));
    EXPECT_EQ(6912, Ground_t(made).At(4, 3));
}

TEST(Elevation, EverySampleComesBackWithinNear) {
    constexpr int cWidth = 45, cHeight = 27;
    std::mt19937 random(1);
    for (const auto& [near, roughness, page] :
         {std::tuple{0, 2, 1}, {0, 9000, 3}, {0, 6, 512}, {2, 40, 4096}}) {
        std::vector<int> samples;
        std::string recipe = "elevation 0 0,0 side=20 near=" + std::to_string(near);
        for (int i = 0; i < cWidth * cHeight; ++i) {
            // A third of the samples repeat the one before, which gives the decoder runs. The 5
            // keeps each at 1280 or more once scaled, so the -1 of a failed read can't pass even
            // with the widest tolerance, 512.
            samples.push_back(i > 0 && random() % 3 == 0 ? samples.back()
                                                         : random() % roughness + 5);
            recipe += (i % cWidth == 0 ? "\nsamples " : " ") + std::to_string(samples.back());
        }
        // 676 is 4 * 20 + 596 for a side of 20. A later test asks for 4 * 64 + 595 and expects
        // Full.
        Ground_t ground(FilesOf(recipe, "container"), page, page == 3 ? 676 : 9000);
        for (int i = 0; i < cWidth * cHeight; ++i) {
            ASSERT_NEAR(samples[i] * 256, ground.At(i % cWidth, i / cWidth), near * 256)
                << roughness << " " << i;
        }
    }
}

TEST(Elevation, InterpolatesAcrossTilesGapsAndTheGlobe) {
    Ground_t ground(
        FilesOf("elevation 0 0,0 side=2\nsamples none 10 20\nsamples 4 12 24\nsamples 50 50 30"));
    // With a side of 2, the four samples around this point lie in four tiles: (12 + 24 + 50 + 30)
    // / 4 = 29.
    EXPECT_EQ(29 * 256, ground.At(1.5, 1.5, true));
    // Nearer to the missing sample than to the 10, so there is no elevation. Halfway, the result
    // is 9, which is (10 + 10 + 4 + 12) / 4, as if the gap held 10.
    EXPECT_EQ(gcNoElevation, ground.At(0.25, 0, true));
    EXPECT_EQ(9 * 256, ground.At(0.5, 0.5, true));
    // Beyond the last row of samples, but still on the raster's edge, that row goes on. At 3.1 the
    // raster has ended.
    EXPECT_EQ(12800, ground.At(0.5, 3, true));
    EXPECT_EQ(12 * 256, ground.At(1, 1));
    EXPECT_EQ(-1, ground.At(3.1, 0));
    std::int32_t highest = 0, lowest = 0;
    // West of this box is 512, which is column 2. It holds 20, 24 and 30.
    EXPECT_EQ(Ok, MDB_dem_get_area_elev_range(ground, {0, 9000, -9000, 512}, highest, lowest));
    EXPECT_EQ(std::pair(30 * 256, 20 * 256), std::pair(highest, lowest));
    scposn_type position;
    // Tile 2 begins at column 0 of row 2, and 1 << 16 is one whole sample to the east.
    EXPECT_EQ(Ok, mdb_dem_raster_to_geo(ground, {.tile = 2, .x = 1 << 16}, position));
    EXPECT_EQ(std::pair(-512, 256), std::pair(position.lat, position.lon));

    Ground_t coast(FilesOf("elevation 0 0,0 side=1\nsamples 20 none"));
    EXPECT_EQ(Ok, MDB_dem_get_area_elev_range(coast, gcWorldBox, highest, lowest));
    EXPECT_EQ(std::pair(20 * 256, 20 * 256), std::pair(highest, lowest));

    // Four samples of 4194304 go once round the globe, so the last one's eastern neighbour is the
    // first: halfway between 20 and 10 is 15.
    Ground_t globe(FilesOf("elevation 0 -8388608,0 across=4194304 side=2\nsamples 10 0 0 20"));
    EXPECT_EQ(15 * 256, globe.At(6291456, 0, true));
    // 30 feet are 9.144 metres, and 9.144 * 256 rounds to 2341.
    EXPECT_EQ(2341, Ground_t(FilesOf("elevation 0 0,0\nsamples 30", "feet")).At(0, 0));
}

TEST(Elevation, CodesTakeTheHighestSamplesAndBoundsLimitTheRest) {
    auto files = FilesOf("elevation 0 0,0 lowest=1 highest=7\nsamples 0 6 7 8 none");
    // A copy, since the Ground_t it comes from is gone after this statement.
    const MDB_dem_layer_info_t layer = Ground_t(files).dem_wa.layers[0][0];
    constexpr int cNone = gcNoElevation / 256;
    // The 0 is raised to the lowest bound of 1, and the 8 is held to 7 unless it is taken as a
    // code. With 0 even the missing sample reads as 7; the other values turn the highest one, two
    // or three samples into none.
    for (const auto& [codes, expected] : {std::pair{0, std::array{1, 6, 7, 7, 7}},
                                          {1, {1, 6, 7, 7, cNone}},
                                          {0x81, {1, 6, 7, cNone, cNone}},
                                          {0x0E, {1, 6, cNone, cNone, cNone}}}) {
        files["T.DEM"][layer.ndx_ofs + layer.ndx_rec_sz - 1] = static_cast<char>(codes);
        Ground_t ground(files);
        for (int x = 0; x < 5; ++x) {
            EXPECT_EQ(expected[x], ground.At(x, 0) / 256) << codes << " " << x;
        }
    }
}

TEST(Elevation, KeepsWhatIsDecodedUntilTheRasterChanges) {
    Ground_t ground(
        FilesOf("elevation 0 0,0\nsamples 1 2\nsamples 3 4\nelevation 0 0,0 second\nsamples 8 9"));
    MDB_map_info_tag_type info;
    EXPECT_EQ(Ok, MDB_get_map_info(ground, info));
    EXPECT_EQ(256u, info.info_w44);
    ASSERT_EQ(Ok, mdb_dem_switch_lyr_typ(ground, 1));
    EXPECT_EQ(9 * 256, ground.At(1, 0));
    EXPECT_EQ(Full, MDB_dem_init_read(ground, 0, 4 * 64 + 595, ground.used));
    ASSERT_EQ(Ok, MDB_dem_init_read(ground, 0, 9000, ground.used));
    // Besides showing that the first raster is selected again, this decodes row 1 and so leaves
    // row 0 held as the line above.
    EXPECT_EQ(4 * 256, ground.At(1, 1));
    // With an empty file nothing more can be decoded, so the last read succeeds only if starting
    // to read again keeps the held lines.
    ground.dem_wa.dem_file = FileOf("");
    ASSERT_EQ(Ok, MDB_dem_init_read(ground, 0, 9000, ground.used));
    EXPECT_EQ(256, ground.At(0, 0));
}

TEST(Elevation, SurvivesDamage) {
    auto files = FilesOf(
        "elevation 0 0,0 side=3 near=1\nsamples 1 90 none 4\nsamples 7 7 7 300\nsamples 0 9 2 8");
    const std::string sound = files["T.DEM"];
    files["T.DEM"][sound.size() - 58] = 0;
    EXPECT_EQ(Failure, Ground_t(files).status) << "a tile width of 0";
    // Results don't matter here, and even a map that failed to open is queried: each call just has
    // to return.
    ForEachDamaged(sound, [&](const std::string& bytes) {
        files["T.DEM"] = bytes;
        Ground_t ground(files);
        std::int32_t highest = 0, lowest = 0;
        std::ignore = MDB_dem_get_area_elev_range(ground, gcWorldBox, highest, lowest);
        // Five columns by four rows, one more each way than the raster has, with every second read
        // interpolated.
        for (int i = 0; i < 20; ++i) {
            ground.At(i % 5, i / 5, i % 2);
        }
    });
}

}  // namespace
}  // namespace unt
