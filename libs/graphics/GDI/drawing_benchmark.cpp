// Our drawing beside QPainter and QImageReader alone, on the same work.
#include <benchmark/benchmark.h>

#include <QGuiApplication>
#include <QImage>
#include <QImageReader>
#include <QPainter>
#include <QPainterPath>
#include <QTemporaryFile>
#include <fstream>
#include <random>

#include "GDI/drawing/context.h"

namespace {

constexpr int cSide = 1024;
constexpr int cLabels = 2000;
constexpr int cPointsPerLine = 101;
constexpr int cPointsPerPolygon = 8;

// Random walks, as roads and fields are.
template <typename Line>
std::vector<Line> Walks(std::int64_t count, int length) {
    // The fixed seed gives the same walks in every run and for either type of line, so both
    // libraries draw the same coordinates.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, cSide);
    std::uniform_real_distribution<double> step(-12, 12);
    std::vector<Line> walks(count);
    for (Line& walk : walks) {
        double x = place(random);
        double y = place(random);
        for (int i = 0; i < length; ++i) {
            // Braces evaluate from left to right, so x takes its step before y whatever the point
            // type. The first point is already one step away from the starting place.
            walk.push_back({x += step(random), y += step(random)});
        }
    }
    return walks;
}

std::wstring LabelText(int index) {
    return L"Harbour Road " + std::to_wstring(index);
}

gdi::Point_t LabelPlace(int index) {
    // Scatters the labels in a repeatable way: index 25 gives 925 % 900 and 2275 % 1000, so (25.3,
    // 275.3). The fraction keeps them off whole pixels.
    return {index * 37 % 900 + 0.3, index * 91 % 1000 + 0.3};
}

// Qt needs an application object before it can handle fonts, so both label benchmarks call this
// before their timed loops. The platform must be chosen before that object is made; "offscreen"
// needs no display.
void StartQt() {
    // Static because QGuiApplication keeps a reference to the count for as long as it lives.
    static int count = 0;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Made on the first call only, and never deleted, so it outlasts every benchmark.
    [[maybe_unused]] static const auto& application = *new QGuiApplication(count, nullptr);
}

struct Ours_t {
    Ours_t() { context.NormalizeOrientation(); }
    // Declared before the context that draws into it, so it is made first and destroyed last.
    gdi::Bitmap_t bitmap{cSide, cSide};
    gdi::CoreGraphicsContext_t context{bitmap};
};

struct Qts_t {
    Qts_t() {
        // A new QImage has undefined pixels; zero makes them transparent.
        image.fill(0);
        painter.setRenderHint(QPainter::Antialiasing);
    }
    // Must stay above the painter: a QPainter has to be gone before the image it paints on.
    QImage image{cSide, cSide, QImage::Format_ARGB32_Premultiplied};
    QPainter painter{&image};
};

// The arguments are the number of segments and the width of the pen.
void Lines(benchmark::State& state) {
    // A walk of 101 points has 100 segments, so 100'000 segments make 1000 walks.
    const auto lines = Walks<gdi::PointBuffer_t>(state.range(0) / 100, cPointsPerLine);
    Ours_t ours;
    ours.context.SetPen(gdi::gcBlack, state.range(1));
    for (auto _ : state) {
        for (const auto& line : lines) {
            ours.context.DrawPolyLine(line);
        }
    }
}

void LinesInQt(benchmark::State& state) {
    const auto lines = Walks<QPolygonF>(state.range(0) / 100, cPointsPerLine);
    Qts_t qt;
    // Round caps and joins are asked for by name, since a QPen otherwise has square caps and bevel
    // joins.
    qt.painter.setPen(QPen(Qt::black, state.range(1), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    for (auto _ : state) {
        for (const auto& line : lines) {
            qt.painter.drawPolyline(line);
        }
    }
}

void OneLongLine(benchmark::State& state) {
    gdi::PointBuffer_t line;
    for (int i = 0; i < state.range(0); ++i) {
        // Two sines of different pace give one curve that keeps crossing itself. Both coordinates
        // stay between 12 and 1012, inside the canvas. The argument counts points, so there is one
        // segment fewer.
        line.push_back({512 + 500 * std::sin(i * 0.013), 512 + 500 * std::sin(i * 0.017)});
    }
    Ours_t ours;
    ours.context.SetPen(gdi::gcBlack, 2);
    for (auto _ : state) {
        ours.context.DrawPolyLine(line);
    }
}

void Polygons(benchmark::State& state) {
    const auto rings = Walks<gdi::PointBuffer_t>(state.range(0), cPointsPerPolygon);
    Ours_t ours;
    for (auto _ : state) {
        for (const auto& ring : rings) {
            ours.context.FillPolygon(ring);
        }
    }
}

void PolygonsInQt(benchmark::State& state) {
    const auto rings = Walks<QPolygonF>(state.range(0), cPointsPerPolygon);
    Qts_t qt;
    // Without this, drawPolygon would stroke the outline as well as fill it.
    qt.painter.setPen(Qt::NoPen);
    qt.painter.setBrush(Qt::black);
    for (auto _ : state) {
        for (const auto& ring : rings) {
            // The non-zero rule, as FillPolygon has it; Qt would otherwise fill by the odd-even
            // rule.
            qt.painter.drawPolygon(ring, Qt::WindingFill);
        }
    }
}

void Labels(benchmark::State& state) {
    StartQt();
    Ours_t ours;
    for (auto _ : state) {
        for (int i = 0; i < cLabels; ++i) {
            ours.context.DrawString(LabelPlace(i), LabelText(i), true);
        }
    }
}

void LabelsInQt(benchmark::State& state) {
    StartQt();
    Qts_t qt;
    QFont font("DejaVu Sans");
    font.setPixelSize(12);
    const QPen halo(Qt::white, 2.5, Qt::SolidLine, Qt::SquareCap, Qt::BevelJoin);
    for (auto _ : state) {
        for (int i = 0; i < cLabels; ++i) {
            QPainterPath path;
            // DrawString takes the top left corner, but addText the start of the baseline, hence
            // the 11 pixels further down.
            path.addText(LabelPlace(i).x, LabelPlace(i).y + 11, font,
                         QString::fromStdWString(LabelText(i)));
            // The halo goes first, so that the black fill covers its inner half; 1.25 pixels of
            // white remain around each letter.
            qt.painter.strokePath(path, halo);
            qt.painter.fillPath(path, Qt::black);
        }
    }
}

// A JPEG of 24 megapixels.
QString Photo() {
    static QTemporaryFile file;
    // The name is empty until the file is first opened, so the photo is made once and shared by
    // later calls. The static object removes the file when the program ends.
    if (file.fileName().isEmpty() && file.open()) {
        QImage photo(6000, 4000, QImage::Format_RGB32);
        for (int y = 0; y < photo.height(); ++y) {
            for (int x = 0; x < photo.width(); ++x) {
                // Red and green rise slowly to 249, which fits a byte, while blue changes from
                // pixel to pixel and gives the decoder fine detail.
                photo.setPixel(x, y, qRgb(x / 24, y / 16, (x ^ y) & 63));
            }
        }
        photo.save(&file, "jpeg", 90);
        file.close();
    }
    return file.fileName();
}

// The most that the process has held since the last call.
double PeakMegabytes() {
    std::ifstream status("/proc/self/status");
    double kilobytes = 0;
    // Stops just behind the label, where the number in kilobytes follows. If the file can't be
    // read, the result is 0.
    for (std::string word; status >> word && word != "VmHWM:";) {
    }
    status >> kilobytes;
    // On Linux, writing 5 here sets the peak back to what is resident now. It must follow the
    // reading above, which it would spoil.
    std::ofstream("/proc/self/clear_refs") << "5";
    return kilobytes / 1024;
}

void Thumbnail(benchmark::State& state) {
    const std::wstring path = Photo().toStdWString();
    // Called for its reset alone: making the photo takes 96 million bytes of pixels, which must
    // not count as the thumbnail's.
    PeakMegabytes();
    for (auto _ : state) {
        benchmark::DoNotOptimize(gdi::CoreGraphicsImage_t(path, 128).Width());
    }
    state.counters["process_peak_MB"] = PeakMegabytes();
}

void ThumbnailInQt(benchmark::State& state) {
    const QString path = Photo();
    for (auto _ : state) {
        QImageReader reader(path);
        // Keeps the photo's shape: 128 * 4000 / 6000 is 85.3. The size is set before reading, so
        // that the reader can already scale while it decodes.
        reader.setScaledSize({128, 85});
        benchmark::DoNotOptimize(reader.read().width());
    }
}

BENCHMARK(Thumbnail)->Unit(benchmark::kMillisecond);
BENCHMARK(ThumbnailInQt)->Unit(benchmark::kMillisecond);
BENCHMARK(Lines)->Args({100'000, 1})->Args({100'000, 2})->Unit(benchmark::kMillisecond);
BENCHMARK(LinesInQt)->Args({100'000, 1})->Args({100'000, 2})->Unit(benchmark::kMillisecond);
// Ten times the points shows whether the time grows in step with the length of a single line.
BENCHMARK(OneLongLine)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Polygons)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(PolygonsInQt)->Arg(10'000)->Unit(benchmark::kMillisecond);
BENCHMARK(Labels)->Unit(benchmark::kMillisecond);
BENCHMARK(LabelsInQt)->Unit(benchmark::kMillisecond);

}  // namespace
