// A frame of the map view, and a thread's symbols, beside Qt alone on the same work.
#include <benchmark/benchmark.h>

#include <QGuiApplication>
#include <QImageReader>
#include <QPainter>

#include "GDI/drawing/context.h"
#include "MAP/symbols/image_list.h"
#include "MAP/symbols/symbol_tables.h"
#include "MPL/testing.h"
#include "plat/bundle.h"
#include "probe/maps/painter.h"

namespace {

// The frame is centred on latitude and longitude 0, which is also the middle of what Suburb draws.
constexpr probe::MapFrame_t cFrame{{}, 430, {1024, 768}};
// A scale of 10 in place of 430 gives the same stretch of ground 43 times as many pixels, so that
// the roads of Bay run far beyond the edges of the picture.
constexpr probe::MapFrame_t cSmallFrame{{}, 10, {1600, 1000}};

// About 5000 houses, streets and places without names, all in the frame. The symbols leave each
// other room.
std::string Suburb() {
    // Both extents are multiples of the block, so the grid ends exactly at its edges: from -836 to
    // 836 in steps of 44 there are 38 columns, and from -616 to 616 there are 28 rows. That makes
    // 1064 blocks with two streets each, or 2128 lines.
    constexpr int cEast = 836, cNorth = 616, cBlock = 44;
    std::string recipe = mpl::testing::gcProduct +
                         "leaf 1\ntile T\nlevel 1 bits=18 inherited\nregion\nlevel 0 bits=23\n";
    const auto at = [](int east, int north) {
        return " " + std::to_string(east) + "," + std::to_string(north);
    };
    // Each column opens a region of its own, which takes the 28 blocks that follow. A change to
    // the number of rows changes how much a region holds.
    for (int x = -cEast; x < cEast; x += cBlock) {
        recipe += "region\n";
        for (int y = -cNorth; y < cNorth; y += cBlock) {
            const int middle = x + cBlock / 2;
            // Both streets of a block have a middle point that lies 4 units off the straight line
            // between their ends, so each is a bent line of three points.
            recipe += "line 6" + at(x, y) + at(middle, y + 4) + at(x + cBlock, y) + "\n" +
                      "line 6" + at(x, y) + at(x + 4, y + cBlock / 2) + at(x, y + cBlock) + "\n" +
                      "area 0x13 size=12,8" + at(middle, y + 14) + at(middle, y + 32) + "\n";
            // The division leaves no remainder, as x is a multiple of the block, and gives -19 to
            // 18. Comparing with 0 works for negative columns too, where an odd one leaves -1. The
            // 19 even columns get a point in each block, 532 in all, with an empty column between
            // them.
            if (x / cBlock % 2 == 0) {
                recipe += "point 0x2A" + at(middle, y + cBlock / 2) + "\n";
            }
        }
    }
    return recipe;
}

// A bay with ten roads along its shore. In the small frame, each is 85,000 pixels long.
std::string Bay() {
    // The 1672 units from west to east are 209 steps of 8, so the loop below reaches 836 exactly
    // and each road has 210 points.
    constexpr int cEast = 836, cStep = 8, cRoads = 10;
    std::string recipe = mpl::testing::gcProduct +
                         "leaf 1\ntile T\nlevel 1 bits=18 inherited\nregion\nlevel 0 bits=23\n";
    std::string shore;
    // The text is emptied at the start of a round and not at its end, because the last road is
    // needed after the loop as the edge of the water.
    for (int i = 0; i < cRoads; ++i) {
        shore.clear();
        for (int x = -cEast; x <= cEast; x += cStep) {
            // A parabola with a small zigzag. For the first road at x = 836 this is -5 + 349 + 2 =
            // 346, and at x = -836 it is -5 + 349 - 2 = 342, since the remainder takes the sign of
            // x. Each further road lies one unit higher.
            shore += " " + std::to_string(x) + "," + std::to_string(i - 5 + x * x / 2000 + x % 3);
        }
        recipe += "line 6" + shore + "\n";
    }
    // The two added corners close the ring along -600, below the last road.
    return recipe + "area 0x28" + shore + " 836,-600 -836,-600\n";
}

// Can be called for each map: the application is made at the first call and is never deleted. The
// platform has to be set before that, as the constructor of QGuiApplication loads it; "offscreen"
// needs no display. The count is static because the application keeps a reference to it.
void StartQt() {
    static int count = 0;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    [[maybe_unused]] static const auto& application = *new QGuiApplication(count, nullptr);
}

// The made maps must exist before the painter asks for their product ID, and must outlast it, so
// the order of the two members matters. Once built, the painter has read its maps and is ready to
// draw.
struct Map_t {
    Map_t(const std::string& recipe, const probe::MapFrame_t& frame)
        : family(recipe), painter(family.ProductId(), map::TileType_t::Default, frame) {
        StartQt();
        painter.Read();
    }

    const mpl::testing::MadeFamily_t family;
    probe::MapPainter_t painter;
};

// Making the maps, reading them and creating the bitmap happen before the loop, so the time is
// that of MapPainter_t::Draw alone.
void Draw(benchmark::State& state, const std::string& recipe, const probe::MapFrame_t& frame) {
    const Map_t map(recipe, frame);
    gdi::Bitmap_t bitmap(frame.size.width, frame.size.height);
    gdi::CoreGraphicsContext_t context(bitmap);
    context.NormalizeOrientation();
    probe::DrawnCounts_t counts;
    for (auto _ : state) {
        counts = map.painter.Draw(context);
    }
    // Labels aren't counted here, as the scene for Qt has none to compare them with.
    state.counters["features"] = counts.areas + counts.lines + counts.points;
}

// Serves for rings and for open lines. It doesn't repeat the first point, since drawPolygon joins
// the ends by itself and drawPolyline leaves them apart.
QPolygonF PolygonOf(const gdi::PointBuffer_t& points) {
    QPolygonF polygon;
    for (const gdi::Point_t& point : points) {
        polygon.append({point.x, point.y});
    }
    return polygon;
}

// Unlike fromRgb, fromRgba keeps the alpha of the value, so translucent colours stay translucent.
QColor ColorOf(const gdi::Color_t& color) {
    return QColor::fromRgba(color.GetValue());
}

// What the frame has, ready for a QPainter.
struct QtScene_t {
    struct Area_t {
        QPolygonF ring;
        QColor color;
    };
    struct Line_t {
        QPolygonF points;
        QPen outline, fill;
    };
    struct Point_t {
        QPointF topLeft;
        QImage image;
    };

    // Converts everything once, so that no conversion is timed. The sheets are joined into one
    // list for each kind, in their order; grounds and names aren't taken over.
    explicit QtScene_t(const probe::MapPainter_t& painter) {
        // A missing pen becomes one that draws nothing, so every line has both pens and Draw needs
        // no test for null.
        const auto penOf = [](const gdi::CoreGraphicsPen_t* pen) {
            return pen == nullptr ? QPen(Qt::NoPen)
                                  : QPen(ColorOf(pen->Color()), pen->Width(), Qt::SolidLine,
                                         Qt::RoundCap, Qt::RoundJoin);
        };
        for (const auto& sheet : painter.Sheets()) {
            for (const auto& area : sheet.areas) {
                areas.push_back({PolygonOf(area.ring), ColorOf(area.paint.brush->Color())});
            }
            for (const auto& line : sheet.lines) {
                lines.push_back(
                    {PolygonOf(line.points), penOf(line.paint.outline), penOf(line.paint.fill)});
            }
        }
        for (const auto& point : painter.Points()) {
            const gdi::CGImage& picture = *point.symbol.Image().Picture();
            // QImage refers to these pixels without copying them, and so do copies of the image.
            // The buffer has to outlive the scene, for which DrawInQt declares its map first. Rows
            // of 32-bit pixels also meet the alignment that QImage expects.
            const QImage image(reinterpret_cast<const uchar*>(picture.Pixels().data()),
                               picture.Width(), picture.Height(),
                               QImage::Format_ARGB32_Premultiplied);
            // Centres the picture on its place: one of 16 by 16 pixels at 100,50 gets its corner
            // at 92,42. Halves are kept, not rounded.
            points.push_back({QPointF(point.place.x, point.place.y) -
                                  QPointF(picture.Width(), picture.Height()) / 2,
                              image});
        }
    }

    void Draw(QPainter& painter) const {
        painter.fillRect(painter.viewport(), Qt::white);
        painter.setPen(Qt::NoPen);
        for (const Area_t& area : areas) {
            painter.setBrush(area.color);
            painter.drawPolygon(area.ring);
        }
        // All outlines come before the first fill. If each line were finished in turn, the outline
        // of a later road would cut across the fill of an earlier one at a crossing.
        for (const auto pen : {&Line_t::outline, &Line_t::fill}) {
            for (const Line_t& line : lines) {
                painter.setPen(line.*pen);
                painter.drawPolyline(line.points);
            }
        }
        for (const Point_t& point : points) {
            painter.drawImage(point.topLeft, point.image);
        }
    }

    std::vector<Area_t> areas;
    std::vector<Line_t> lines;
    std::vector<Point_t> points;
};

// The counterpart of Draw on the same maps. The painter is declared after its image, so it ends
// before the image is destroyed.
void DrawInQt(benchmark::State& state, const std::string& recipe, const probe::MapFrame_t& frame) {
    const Map_t map(recipe, frame);
    const QtScene_t scene(map.painter);
    QImage image(frame.size.width, frame.size.height, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    for (auto _ : state) {
        scene.Draw(painter);
    }
    state.counters["features"] = scene.areas.size() + scene.lines.size() + scene.points.size();
}

void Frame(benchmark::State& state) {
    Draw(state, Suburb(), cFrame);
}

void FrameInQt(benchmark::State& state) {
    DrawInQt(state, Suburb(), cFrame);
}

void ZoomedIn(benchmark::State& state) {
    Draw(state, Bay(), cSmallFrame);
}

void ZoomedInInQt(benchmark::State& state) {
    DrawInQt(state, Bay(), cSmallFrame);
}

// Each pass makes a new list, so nothing that a list object holds is carried over to the next one.
// DoNotOptimize keeps the compiler from dropping the unused result.
void SymbolList(benchmark::State& state) {
    for (auto _ : state) {
        benchmark::DoNotOptimize(map::ImageList_t().ImageItem(0));
    }
}

void SymbolListInQt(benchmark::State& state) {
    std::vector<QString> files;
    // Pictures up to gcLastOwnImage carry their own number. Those after it are in another folder
    // and count from 1 again: if the last own one were 99, image 100 would be noaa/1.png. The
    // paths are built before the timing starts.
    for (int i = 0; i < map::gcFixedImageCount; ++i) {
        const bool isOwn = i <= map::gcLastOwnImage;
        const std::string name = (isOwn ? "Points/" : "Points/noaa/") +
                                 std::to_string(isOwn ? i : i - map::gcLastOwnImage) + ".png";
        files.push_back(QString::fromStdString(plat::Bundle::Main().ResourceFolder() + "/" + name));
    }
    for (auto _ : state) {
        for (const QString& file : files) {
            // A new reader for each file decodes it again in every pass.
            if (QImageReader(file).read().isNull()) {
                state.SkipWithError("a picture is missing");
            }
        }
    }
}

BENCHMARK(Frame)->Unit(benchmark::kMillisecond);
BENCHMARK(FrameInQt)->Unit(benchmark::kMillisecond);
BENCHMARK(ZoomedIn)->Unit(benchmark::kMillisecond);
BENCHMARK(ZoomedInInQt)->Unit(benchmark::kMillisecond);
BENCHMARK(SymbolList)->Unit(benchmark::kMillisecond);
BENCHMARK(SymbolListInQt)->Unit(benchmark::kMillisecond);

}  // namespace
