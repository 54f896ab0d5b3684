
/*
 * Checks the readers that guidance draws on: road signs and their texts, landmark names and
 * prepositions, and the paths and images of junction views. Most tests build a small map from a
 * recipe with Town_t and compare what is read with literal values, while two feed handwritten
 * bytes straight to a reader. The last test runs the same kinds of readers over damaged copies of
 * a map's files. It expects no particular result there, just that the calls come back.
 */
#include <gtest/gtest.h>

#include <array>
#include <string>
#include <tuple>
#include <utility>

#include "RTE/guide/landmarks.h"
#include "RTE/guide/signs/next_sign.h"
#include "RTE/guide/signs/signs.h"
#include "RTE/guide/views/images.h"
#include "UNT/core/testing.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/graph/testing.h"
#include "support/damaged_input.h"
#include "support/route_request.h"

namespace unt::testing {

namespace {

// The status is dropped on purpose: a key without texts shows as an empty list, because `count`
// starts at zero and cuts the vector to what was found.
std::vector<std::uint32_t> CodesOf(Town_t& town, const char* link, std::uint16_t key) {
    std::vector<std::uint32_t> codes(99);
    std::uint8_t count = 0;
    (void)MDB_get_road_sign_text(town, {.text_link = town.Link(link), .text_key = key}, codes,
                                 count);
    codes.resize(count);
    return codes;
}

TEST(Signs, AreReadFromTheirStoredBytes) {
    // The stored bytes are the same for every form of the graph, and so must be the results.
    for (const char* form : gcGraphForms) {
        Town_t town(form,
                    "road 6 0,0 100,0 name=a signs=0a04073412000a07341240 "
                    "texts=0a0107001b072a0180400080800040900080\nroad 6 0,50 100,50 name=b "
                    "signs=0a texts=0a0107001b1401000002000003008002054500\n");
        // The search state is kept in `signs`: the first call starts from the two ends and the
        // link given here, and each call leaves its find in `signs.sign`.
        MDB_rte_sign_sws_type signs{0, 99, town.Link("a")};
        const auto fields = [&] {
            return std::tuple(signs.sign.sign_pos, signs.sign.text_key, signs.sign.text_link,
                              signs.sign.text_block);
        };
        // The two signs share key and link, and differ in their position and their text block, so
        // the order of the finds can be told.
        ASSERT_EQ(Status_t::Ok, MDB_get_1st_road_sign(town, signs));
        EXPECT_EQ(std::tuple(4, 7, 0x1234, 0), fields());
        ASSERT_EQ(Status_t::Ok, MDB_get_nxt_road_sign(town, signs));
        EXPECT_EQ(std::tuple(10, 7, 0x1234, 1), fields());
        // With 10 and 4 as the ends, in falling order, one sign is found instead of two. Which of
        // them it is stays unchecked.
        signs = {10, 4, town.Link("a")};
        EXPECT_EQ(Status_t::Ok, MDB_get_1st_road_sign(town, signs));
        EXPECT_EQ(Status_t::NotFound, MDB_get_nxt_road_sign(town, signs));
        // Road b has texts but yields no sign, which must be NotFound and not a failure. Its texts
        // are still read by key further down.
        signs = {0, 99, town.Link("b")};
        EXPECT_EQ(Status_t::NotFound, MDB_get_1st_road_sign(town, signs));

        // All the codes of a key come in one list, in a fixed order. Another key on the same link
        // gives none.
        EXPECT_EQ((std::vector<std::uint32_t>{0x12A, 0x1000040, 0x2800080, 0x2000090}),
                  CodesOf(town, "a", 7));
        EXPECT_TRUE(CodesOf(town, "a", 6).empty());
        // In the languages 2, 5 and 5.
        EXPECT_EQ((std::vector<std::uint32_t>{0x2000001}), CodesOf(town, "b", 7));
        // The language is looked up at the time of the call, so changing it on the open map is
        // enough. More than one text may match, as the two for language 5 show.
        town.host.language = 5;
        EXPECT_EQ((std::vector<std::uint32_t>{0x2000002, 0x2000003}), CodesOf(town, "b", 7));

        // Three characters have room for two and the terminating zero. Full tells that the text
        // was cut, and what fits is still delivered.
        std::array<char, 3> text;
        EXPECT_EQ(Status_t::Full, MDB_get_road_sign_label(town, 0x12A, text, false, 0));
        EXPECT_EQ("12", TextIn(text));
    }
}

TEST(Landmarks, HaveNamesAndPrepositionsByLanguage) {
    // Labels of 8 bits, languages of 7: its own in 4, then 0x11 in 7, and 0x22 in 2.
    const LandmarkNames_t names{FileOf(Hex("04 1107 2282")), 0, 8, 7};
    // Language 2 is reached after two steps and yields 0x22. Language 4 matches the first entry,
    // which stands for the landmark's own label, so 9 stays. Language 5 runs through the whole
    // list and keeps 9 as well, with Ok.
    for (const auto& [language, wanted] : {std::pair{2, 0x22U}, {4, 9U}, {5, 9U}}) {
        // The label goes in as the landmark's own and comes out as the chosen one, so it is set
        // anew for each language.
        std::uint32_t label = 9;
        EXPECT_EQ(Status_t::Ok,
                  mdb_rte_get_natural_guidance_preferred_lbl_id(names, language, label));
        EXPECT_EQ(wanted, label);
    }

    Town_t town(
        "format=2 prepositions=AT,PAST",
        "node A 0,0\nnode B 99,0\nroad 6 A B\nrule 27 A B preposition=2 attributes=7 name=5");
    MDB_rte_natural_guidance_preposition_type preposition;
    MDB_rte_natural_guidance_info_type info;
    EXPECT_EQ(Status_t::Ok, MDB_rte_get_natural_guidance_info(town.map, town, {0, town.Node("B")},
                                                              4, preposition, info));
    // Type 1 stands for a stored kind of 3. The flags are gcCueIsLandmark, 0x1000, with a rank of
    // 1, and without gcCueSuppressed.
    EXPECT_EQ(std::tuple(5, 1, 0x1001, 2),
              std::tuple(info.label, info.type, info.flags, preposition.number));
    // The preposition exists, but has no text in language 2. That is NotFound, unlike the numbers
    // below, which have no record at all.
    EXPECT_EQ(Status_t::NotFound,
              mdb_rte_get_natural_guidance_preposition(town, 1, 2, preposition));
    // One number below the first preposition and one beyond the last of the two.
    for (const std::uint16_t number : {0, 3}) {
        EXPECT_EQ(Status_t::Failure,
                  mdb_rte_get_natural_guidance_preposition(town, number, 4, preposition));
    }
}

// At B the ramp leaves the main road. Four paths begin there: one without moves, which fits any
// route through B, and three with moves that ask for more of the route.
constexpr char gcExit[] =
    "node A 0,0\nnode B 0,400\nnode R 60,800\nroad 1 A B 0,800 name=main exit=12A "
    "towards=X,Y\nroad 9 B R name=ramp sign=main,0,0\nviews V.JCV mask=0x55\npath T main B\nimage "
    "01\npath T main B moves=0:2\nimage 02\npath T main B moves=1:2\nimage 02\npath T main B "
    "moves=2:2\nimage 02\n";

TEST(JunctionViews, ThePathThatTheRouteFollowsFarthestIsChosen) {
    Town_t town("format=2 id=1", gcExit);
    ViewFiles_t files(town.host);
    // The hooks are plain function pointers with a user pointer, so the lambdas can't capture and
    // get the town through `user`. Both `town` and `files` must outlive the place.
    const RoutePlace_t place{0,
                             {[](std::uint32_t&, void*) { return Status_t::NotFound; }},
                             {[](std::uint32_t, RoutePlace_t::Node_t& node, void* user) {
                                  // The number of the node is ignored: whichever is asked for, the
                                  // route goes from main to ramp at B.
                                  const Town_t& it = *static_cast<Town_t*>(user);
                                  node = {1,    it.Node("B"), it.Link("main"), it.Link("ramp"),
                                          true, true};
                                  return Status_t::Ok;
                              },
                              &town},
                             files.Hook(),
                             {[](std::uint32_t, MDB_rte_nod_wa_type& map, void* user) {
                                  map = static_cast<Town_t*>(user)->map;
                                  return Status_t::Ok;
                              },
                              &town}};
    // In `place` the route can't be followed beyond its node, so the path without moves is left.
    // Here advancing succeeds, and a path with a move is preferred to it.
    RoutePlace_t longer = place;
    longer.advance.call = [](std::uint32_t&, void*) { return Status_t::Ok; };
    MDB_jcv_wa_type wa;
    MDB_jcv_path_type path;
    ASSERT_EQ(Status_t::Ok, mdb_jcv_get_path_for_rte_node(wa, place, path));
    EXPECT_EQ(0, path.move_count);
    ASSERT_EQ(Status_t::Ok, mdb_jcv_get_path_for_rte_node(wa, longer, path));
    EXPECT_EQ(1, path.move_count);
}

TEST(JunctionViews, ImagesAreChosenBySizeAndHaveLevels) {
    // Two sizes, two resources, a level record with two entries, two images, and their sizes.
    MDB_jcv_wa_type wa{
        .file =
            FileOf(Hex("6400000032000000 6400000064000000 03aa 03bb 01 2101 4300 0848 0a22 02"))};
    // The parts follow each other in the file: sizes from byte 0, resources from 16, level records
    // from 20, images from 25 and their sizes from 29.
    wa.dimensions = {0, 16, 8, 2};
    wa.res_tbl_ofs = 16;
    wa.res_count = 4;
    wa.levels = {20, 5};
    wa.jcv_flags = 1 << 2;
    wa.lvl_layout = 1 | 2 << 5 | 8 << 15 | 4 << 19 | 4 << 23 | 1 << 27;
    MDB_jcv_path_type path;
    path.level_bits = 5;
    // These ranges count bits, not bytes, hence the factor of 8. The images end where the extras
    // begin.
    path.images = {25 * 8, 29 * 8};
    path.extras = {29 * 8, 30 * 8};
    path.has_sizes = true;
    FolderHost_t host(FolderHost_t::Files_t{});
    MDB_jcv_img_info_type image;
    // Fills `image`, which mdb_jcv_get_img_lvl needs, so a choice must come before each read. The
    // width stays 200, which leaves the height to decide: 190 gives the image with 0xBB, 110 the
    // one with 0xAA.
    const auto choose = [&](std::uint32_t height) {
        return mdb_jcv_get_first_img_lvl_info(
            wa, host, path, {0, 0, 0, 200, height, {MDB_jcv_img_cfg_compare_xaxis_stretch}}, image);
    };
    std::array<std::uint8_t, 1> data;
    std::array<ImageLevel_t, 2> levels;
    ASSERT_EQ(Status_t::Ok, choose(190));
    // An empty span for the levels is allowed, and the image data is read all the same.
    EXPECT_EQ(Status_t::Ok, mdb_jcv_get_img_lvl(wa, image, data, {}));
    EXPECT_EQ(0xBB, data[0]);
    ASSERT_EQ(Status_t::Ok, choose(110));
    EXPECT_EQ(Status_t::Ok, mdb_jcv_get_img_lvl(wa, image, data, levels));
    EXPECT_EQ(std::tuple(0xAA, 1, 2, true, 3, 4, false),
              std::tuple(data[0], levels[0].first, levels[0].second, levels[0].flag,
                         levels[1].first, levels[1].second, levels[1].flag));
}

// Goes through everything that the view readers offer for a link, and drops the results. With
// damaged files each step may fail, so a failure just ends or skips what depends on it.
void ReadViews(FolderHost_t& host, std::uint32_t link) {
    ViewFiles_t files(host);
    MDB_jcv_wa_type wa;
    MDB_jcv_map_wa_type map;
    LinkPaths_t paths;
    MDB_jcv_path_type path;
    const MDB_jcv_img_cfg_tag_struct wanted{0, 0, 0, 9, 9, {MDB_jcv_img_cfg_compare_yaxis_stretch}};
    // The order matters: the search for the link uses `wa` and `map`, which the first call fills.
    if (find_jcv_map_wa(1, wa, map, files.Hook(), &wanted) != Status_t::Ok ||
        mdb_jcv_find_info_for_link(wa, map, link, paths) != Status_t::Ok) {
        return;
    }
    std::vector<std::uint8_t> data;
    // Any status but Ok ends the loop, so a damaged path stops the walk just as the end of the
    // list does.
    for (Status_t status = mdb_jcv_get_first_path_for_link(paths, path); status == Status_t::Ok;
         status = mdb_jcv_get_next_path_for_link(paths, path)) {
        if (MDB_jcv_img_info_type image;
            mdb_jcv_get_first_img_lvl_info(wa, host, path, wanted, image) == Status_t::Ok) {
            // The buffer takes the size that the chosen image reports, and is used again for the
            // next path.
            data.resize(image.data_size);
            (void)mdb_jcv_get_img_lvl(wa, image, data, {});
        }
    }

    (void)MDB_jcv_get_svg_external_resource_data(wa, 0, data);
}

TEST(GuidanceReaders, SurviveDamagedFiles) {
    for (const std::string format : {"format=1", "format=2"}) {
        // This town stays whole. The ids of links and nodes are taken from it, since a damaged
        // copy may not even open.
        const Town_t town(format + " id=1 prepositions=AT",
                          std::string(gcExit) + "rule 27 A B preposition=1");
        ForEachDamagedFile(town.files,
                           [&](const NamedFiles_t& files) {
                               FolderHost_t host(files, 3);
                               ReadViews(host, town.Link("main"));
                               MDB_rte_nxt_sign_sws_type search;
                               MDB_rte_nod_wa_type map;
                               // A damaged map may be refused, which is a fine outcome. The other
                               // readers run just when both the map and its graph have opened.
                               if (MDB_open(search, "T", "", host) == Status_t::Ok &&
                                   MDB_open_rte_nod_work_area(search, map) == Status_t::Ok) {
                                   // The start is on the main road between A and B, short of the
                                   // exit whose sign is looked for.
                                   search.start = {.posn = {200 * 256, 0},
                                                   .max_dist = 50,
                                                   .snap_flag = true,
                                                   .use_heading = true};
                                   std::array<char, 16> a, b, c;
                                   bool isRamp = false;
                                   MDB_get_nxt_road_sign_along_road(search, a, b, c, L"/", isRamp);
                                   MDB_rte_natural_guidance_preposition_type preposition;
                                   MDB_rte_natural_guidance_info_type info;
                                   (void)MDB_rte_get_natural_guidance_info(
                                       map, search, {0, town.Node("B")}, 4, preposition, info);
                               }
                           },
                           {.cuts = 30, .mutations = 200, .places = {}});
    }
}

}  // namespace

}  // namespace unt::testing
