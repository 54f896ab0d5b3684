// A map view that is built from what libs/maps/MAP offers: on two threads, and with damaged maps.

#include "probe/maps/painter.h"

#include <gtest/gtest.h>

#include <QGuiApplication>
#include <fstream>
#include <future>
#include <iterator>

#include "GDI/drawing/context.h"
#include "MAP/view/start.h"
#include "MPL/exception.h"
#include "MPL/testing.h"
#include "support/damaged_input.h"

namespace {

using mpl::testing::MadeFamily_t;
using Pixels_t = std::vector<gdi::Pixel_t>;

constexpr probe::MapFrame_t cFrame{{}, 430, {400, 300}};

// Without its line `family`, as MadeFamily_t has its own.
std::string Recipe(const std::string& name) {
    std::ifstream file(MAP_RECIPES + name);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    // Drops the family line and all before it, so the result starts with a line break: "a\nfamily
    // 7\nleaf 1" becomes "\nleaf 1". Without such a line, npos + 1 wraps to 0 and the first line
    // goes instead. A text without any line break, such as that of a file that can't be opened,
    // makes substr throw.
    return text.substr(text.find('\n', text.find("\nfamily ") + 1));
}

// Painter, bitmap and context are new in each call, so calls on several threads have only the
// family in common. The pixels are copied out before the image goes.
Pixels_t Paint(const MadeFamily_t& family, map::TileType_t tile) {
    probe::MapPainter_t painter(family.ProductId(), tile, cFrame);
    painter.Read();
    gdi::Bitmap_t bitmap(cFrame.size.width, cFrame.size.height);
    gdi::CoreGraphicsContext_t context(bitmap);
    context.NormalizeOrientation();
    painter.Draw(context);
    const gdi::CoreGraphicsImage_t image(bitmap);
    const auto pixels = image.Picture()->Pixels();
    return {pixels.begin(), pixels.end()};
}

// The count comes first because the application keeps a reference to it. Members are destroyed in
// reverse, so the shared map parts go before the application.
class Painter : public testing::Test {
private:
    int mCount = 0;
    QGuiApplication mApplication{mCount, nullptr};
    map::RenderingSingletonInitializer_t mShared;
};

TEST_F(Painter, TwoThreadsDrawSideBySide) {
    const MadeFamily_t town(Recipe("town.txt"));
    const MadeFamily_t harbour(Recipe("harbour.txt"));
    const auto paintTown = [&] { return Paint(town, map::TileType_t::Default); };
    const auto paintHarbour = [&] { return Paint(harbour, map::TileType_t::Marine); };
    auto first = std::async(std::launch::async, paintTown);
    auto second = std::async(std::launch::async, paintHarbour);
    // The expected pixels are painted on the test's own thread, which may happen while the other
    // two are still at work.
    EXPECT_EQ(paintTown(), first.get());
    EXPECT_EQ(paintHarbour(), second.get());
}

// No pixels when the maps can't be read.
Pixels_t PaintIfSound(const MadeFamily_t& family) {
    // Only the exceptions of the map library count as a refusal. Any other one passes through the
    // future and fails the test.
    try {
        return Paint(family, map::TileType_t::Marine);
    } catch (const mpl::Exception_t&) {
        return {};
    }
}

TEST_F(Painter, DamagedMapsAreDrawnOrRefused) {
    const MadeFamily_t harbour(Recipe("harbour.txt"));
    const Pixels_t sound = PaintIfSound(harbour);
    int changes = 0;
    for (const auto& [name, bytes] : harbour.made.files) {
        if (name.find("HARBOUR.") == name.npos) {
            continue;
        }
        // A thread keeps the display types that it has opened, so damaged ones need a new one.
        const auto policy = name.ends_with(".TYP") ? std::launch::async : std::launch::deferred;
        const auto paintDamaged = [&, &name = name](const std::string& damaged) {
            map_writer::WriteFiles({{name, damaged}}, harbour.folder);
            // Counts each damage that shows, be it another picture or none at all. A deferred call
            // runs here, inside get().
            changes += std::async(policy, PaintIfSound, std::cref(harbour)).get() != sound;
        };
        ForEachDamaged(bytes, paintDamaged, {.cuts = 10, .mutations = 40, .places = {}});
        // Puts the sound file back, so that just one file is damaged at a time.
        map_writer::WriteFiles({{name, bytes}}, harbour.folder);
    }
    EXPECT_GT(changes, 50);
}

TEST(MapFrame, ShowsTheGroundInItsProportions) {
    // 2^30 semicircles are 90 degrees. Dividing before multiplying keeps the product within an
    // int.
    constexpr int c60Degrees = (1 << 30) / 3 * 2;
    const probe::MapFrame_t frame{{c60Degrees, 0}, 100, {200, 200}};
    // At 60 degrees, a semicircle of longitude is half as long as one of latitude. So 10000 to the
    // east and 5000 to the north are both 50 pixels at a scale of 100, counted from the middle at
    // 100,100, with y growing downwards.
    const gdi::Point_t place = frame.PixelOf({c60Degrees + 5000, 10000});
    EXPECT_NEAR(150, place.x, 0.01);
    EXPECT_NEAR(50, place.y, 0.01);
}

}  // namespace
