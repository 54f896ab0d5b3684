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

// Both benchmarks take their size from this frame, so Frame and FrameInQt cover the same 1024 by
// 768 pixels and their times can be compared.
constexpr probe::MapFrame_t cFrame{{}, 430, {1024, 768}};

// About 5000 houses, streets and places without names, all in the frame. The symbols leave each
// other room.
std::string Suburb() {
    // Both spans are whole multiples of the block: 2 * 836 / 44 gives 38 columns and 2 * 616 / 44
    // gives 28 rows, so 1064 blocks. A new block size has to divide both spans, or the last column
    // and row stick out past them.
    constexpr int cEast = 836, cNorth = 616, cBlock = 44;
    std::string recipe = mpl::testing::gcProduct +
                         "leaf 1\ntile T\nlevel 1 bits=18 inherited\nregion\nlevel 0 bits=23\n";
    // Each pair starts with its own space, so that pairs can be appended to a recipe line one
    // after another.
    const auto at = [](int east, int north) {
        return " " + std::to_string(east) + "," + std::to_string(north);
    };
    for (int x = -cEast; x < cEast; x += cBlock) {
        recipe += "region\n";
        for (int y = -cNorth; y < cNorth; y += cBlock) {
            const int middle = x + cBlock / 2;
            // The block at 0,0 gives the streets "0,0 22,4 44,0" and "0,0 4,22 0,44", and houses
            // at 22,14 and 22,32. The bend of 4 in the middle keeps a street from being one
            // straight stroke.
            recipe += "line 6" + at(x, y) + at(middle, y + 4) + at(x + cBlock, y) + "\n" +
                      "line 6" + at(x, y) + at(x + 4, y + cBlock / 2) + at(x, y + cBlock) + "\n" +
                      "area 0x13 size=12,8" + at(middle, y + 14) + at(middle, y + 32) + "\n";
            // x is a multiple of cBlock, so the division is exact, also below zero, and comparing
            // with 0 works for either sign. The even columns run from -18 to 18, which makes 19 *
            // 28 = 532 places.
            if (x / cBlock % 2 == 0) {
                recipe += "point 0x2A" + at(middle, y + cBlock / 2) + "\n";
            }
        }
    }
    return recipe;
}

// May be called by each benchmark: the static reference creates the application once and it is
// never deleted. The platform has to be set before that, because the constructor picks the plugin.
// QGuiApplication keeps a reference to count, which is why count is static too.
void StartQt() {
    static int count = 0;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    [[maybe_unused]] static const auto& application = *new QGuiApplication(count, nullptr);
}

// The members are built before the constructor's body runs, so only Read() comes after StartQt().
// The family has to stay declared before the painter, which asks it for the product id and is
// destroyed first.
struct Suburb_t {
    Suburb_t() {
        StartQt();
        painter.Read();
    }

    const mpl::testing::MadeFamily_t family{Suburb()};
    probe::MapPainter_t painter{family.ProductId(), map::TileType_t::Default, cFrame};
};

void Frame(benchmark::State& state) {
    // Making the map, reading it and creating the bitmap happen before the loop, so that only Draw
    // is timed.
    const Suburb_t suburb;
    gdi::Bitmap_t bitmap(cFrame.size.width, cFrame.size.height);
    gdi::CoreGraphicsContext_t context(bitmap);
    context.NormalizeOrientation();
    probe::DrawnCounts_t counts;
    for (auto _ : state) {
        counts = suburb.painter.Draw(context);
    }
    state.counters["features"] = counts.areas + counts.lines + counts.points;
}

QPolygonF PolygonOf(const gdi::PointBuffer_t& points) {
    QPolygonF polygon;
    for (const gdi::Point_t& point : points) {
        polygon.append({point.x, point.y});
    }
    return polygon;
}

// Goes through fromRgba because QColor's constructor from a QRgb ignores alpha. The value has to
// be laid out as 0xAARRGGBB.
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

    explicit QtScene_t(const probe::MapPainter_t& painter) {
        // A missing pen becomes NoPen, so a line without an outline or a fill still goes through
        // both passes of Draw and leaves nothing there.
        const auto penOf = [](const gdi::CoreGraphicsPen_t* pen) {
            return pen == nullptr ? QPen(Qt::NoPen)
                                  : QPen(ColorOf(pen->Color()), pen->Width(), Qt::SolidLine,
                                         Qt::RoundCap, Qt::RoundJoin);
        };
        for (const auto& sheet : painter.Sheets()) {
            for (const auto& area : sheet.areas) {
                // The brush is dereferenced without a test, so each area on a sheet must have one.
                areas.push_back({PolygonOf(area.ring), ColorOf(area.paint.brush->Color())});
            }
            for (const auto& line : sheet.lines) {
                lines.push_back(
                    {PolygonOf(line.points), penOf(line.paint.outline), penOf(line.paint.fill)});
            }
        }
        for (const auto& point : painter.Points()) {
            const gdi::CGImage& picture = *point.symbol.Image().Picture();
            // QImage does not copy pixels given to it this way, so the pictures must outlive the
            // scene. FrameInQt keeps to that by declaring the suburb first.
            const QImage image(reinterpret_cast<const uchar*>(picture.Pixels().data()),
                               picture.Width(), picture.Height(),
                               QImage::Format_ARGB32_Premultiplied);
            // The place is the middle of the symbol, while drawImage wants its top left corner: a
            // picture of 16 by 16 at 100,50 is drawn at 92,42.
            points.push_back({QPointF(point.place.x, point.place.y) -
                                  QPointF(picture.Width(), picture.Height()) / 2,
                              image});
        }
    }

    void Draw(QPainter& painter) const {
        painter.fillRect(0, 0, cFrame.size.width, cFrame.size.height, Qt::white);
        // Needed in each frame, not just the first: the painter still has the pen of the last line
        // from the frame before, which would outline the areas.
        painter.setPen(Qt::NoPen);
        for (const Area_t& area : areas) {
            painter.setBrush(area.color);
            painter.drawPolygon(area.ring);
        }
        // All outlines come before all fills, so that where streets cross, no outline cuts through
        // the fill of another.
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

void FrameInQt(benchmark::State& state) {
    const Suburb_t suburb;
    const QtScene_t scene(suburb.painter);
    QImage image(cFrame.size.width, cFrame.size.height, QImage::Format_ARGB32_Premultiplied);
    // Declared after the image, so that the painter ends before the image it draws on is
    // destroyed. The image starts uninitialized, and the white rectangle in Draw covers all of it.
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    for (auto _ : state) {
        scene.Draw(painter);
    }
    state.counters["features"] = scene.areas.size() + scene.lines.size() + scene.points.size();
}

void SymbolList(benchmark::State& state) {
    for (auto _ : state) {
        // The list is built anew in each round, so its construction is part of the time.
        // DoNotOptimize keeps the compiler from dropping the unused result.
        benchmark::DoNotOptimize(map::ImageList_t().ImageItem(0));
    }
}

void SymbolListInQt(benchmark::State& state) {
    std::vector<QString> files;
    for (int i = 0; i < map::gcFixedImageCount; ++i) {
        // The own pictures run up to and including gcLastOwnImage. After that the numbers start
        // again at 1 in the other folder: index gcLastOwnImage + 1 is "Points/noaa/1.png".
        const bool isOwn = i <= map::gcLastOwnImage;
        const std::string name = (isOwn ? "Points/" : "Points/noaa/") +
                                 std::to_string(isOwn ? i : i - map::gcLastOwnImage) + ".png";
        files.push_back(QString::fromStdString(plat::Bundle::Main().ResourceFolder() + "/" + name));
    }
    for (auto _ : state) {
        for (const QString& file : files) {
            // Reading decodes the whole picture. A null image reports an error instead of a time
            // that leaves out part of the work.
            if (QImageReader(file).read().isNull()) {
                state.SkipWithError("a picture is missing");
            }
        }
    }
}

BENCHMARK(Frame)->Unit(benchmark::kMillisecond);
BENCHMARK(FrameInQt)->Unit(benchmark::kMillisecond);
BENCHMARK(SymbolList)->Unit(benchmark::kMillisecond);
BENCHMARK(SymbolListInQt)->Unit(benchmark::kMillisecond);

}  // namespace
