// The drawing context, an operation a command.
#include <memory>
#include <sstream>

#include "GDI/drawing/context.h"
#include "probe/commands.h"
#include "probe/graphics/picture_words.h"
#include "probe/graphics/sample_sheet.h"
#include "probe/widgets/qt_application.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using Numbers_t = std::vector<double>;

// Holds a context together with the bitmap that it draws on. The base class is built before the
// members, so the bitmap given to it is the constructor's parameter and not the member of the same
// name.
struct Drawing_t : gdi::CoreGraphicsContext_t {
    explicit Drawing_t(const glo::SmartPtr_t<gdi::Bitmap_t>& bitmap)
        : CoreGraphicsContext_t(*bitmap), bitmap(bitmap) {}

    glo::SmartPtr_t<gdi::Bitmap_t> bitmap;
    // Each DrawBubble call gets this list, so the bubbles placed so far influence where the next
    // one goes. It lasts as long as the drawing, and a new "draw begin" starts with an empty one.
    std::vector<gdi::Rect_t> bubbles;
};

// Null until the first "draw begin". The pointer owns its object, and Begin is the one place that
// replaces it.
Drawing_t* gDrawing = nullptr;

// Commands go through this function and not through the pointer, so one that comes before "draw
// begin" gets an error and not a null reference.
Drawing_t& Drawing() {
    if (gDrawing == nullptr) {
        throw std::runtime_error("draw begin comes first");
    }
    return *gDrawing;
}

gdi::Color_t ColorOf(const std::string& word) {
    // The colour is one hexadecimal number of up to eight digits with alpha foremost, so 800a141e
    // is a half transparent dark blue.
    return gdi::Color_t(static_cast<unsigned int>(UnsignedOf(word, 0xFFFFFFFF, 16)));
}

gdi::Point_t PointOf(const std::string& word) {
    const Numbers_t numbers = RealsOf(word, 2);
    return {numbers[0], numbers[1]};
}

gdi::PointBuffer_t PointsOf(const std::string& word) {
    gdi::PointBuffer_t points;
    std::istringstream words(word);
    // The points are split at semicolons and each is read as "x,y": "0,0;10,0;10,5" gives three. A
    // semicolon at the very end adds no point, and an empty word gives an empty buffer.
    for (std::string point; std::getline(words, point, ';');) {
        points.push_back(PointOf(point));
    }
    return points;
}

// Serves both SetPen rows of the table, which let through two or three words. The command gives
// colour, width, style, but the pen is built from colour, style, width, hence the index 2 before
// the 1.
void SetPen(Drawing_t& drawing, const Arguments_t& a, Numbers_t&) {
    if (a.size() == 2) {
        drawing.SetPen(ColorOf(a[0]), RealOf(a[1]));
    } else {
        drawing.SetPen({ColorOf(a[0]), gdi::LineStyle_t{NumberOf<int>(a[2])}, RealOf(a[1])});
    }
}

void DrawBitmap(Drawing_t& drawing, const Arguments_t& a, Numbers_t&) {
    const gdi::CoreGraphicsImage_t image(TextOf(a[1]), 0);
    // The bitmap takes its size from the image, so the copy has room for each pixel. The pixels go
    // over in one run from the first one, which relies on both storing their rows one after
    // another without gaps.
    gdi::Bitmap_t bitmap(image.Width(), image.Height());
    std::ranges::copy(image.Picture()->Pixels(), bitmap.At(0, 0));
    drawing.DrawBitmap(PointOf(a[0]), bitmap);
}

void MeasureString(Drawing_t& drawing, const Arguments_t& a, Numbers_t& result) {
    const gdi::Size_t size =
        drawing.MeasureString(TextOf(a[0]), Drawing_t::StringBoundsType_t::Typographic);
    result = {size.width, size.height};
}

void DrawBubble(Drawing_t& drawing, const Arguments_t& a, Numbers_t& result) {
    // Subtracting a default point turns the second pair of numbers from a point into an extent:
    // "50,10" stands for a text 50 wide and 10 high. The rectangle that comes back tells where
    // that text was placed.
    const gdi::Rect_t text = drawing.DrawBubble(
        PointOf(a[0]), PointOf(a[1]) - gdi::Point_t(), RectOf(a[2]), drawing.bubbles,
        NumberOf<long>(a[3]), gdi::gcWhite, gdi::gcWhite, gdi::gcBlack, RealOf(a[4]), false);
    result = {text.x, text.y, text.width, text.height};
}

// A row is identified by its name and its argument count together, which is how SetPen and
// SetBrush can each stand twice. The functions index their arguments without a check, so the count
// must agree with what they read. Lambdas fit the pointer only as long as they capture nothing.
struct Operation_t {
    const char* name;
    std::size_t argumentCount;
    void (*run)(Drawing_t& drawing, const Arguments_t& arguments, Numbers_t& result);
};

// clang-format off
constexpr Operation_t cOperations[] = {
    {"NormalizeOrientation", 0, [](auto& d, auto&, auto&) { d.NormalizeOrientation(); }},
    {"PushGraphicsState", 0, [](auto& d, auto&, auto&) { d.PushGraphicsState(); }},
    {"PopGraphicsState", 0, [](auto& d, auto&, auto&) { d.PopGraphicsState(); }},
    {"Clear", 1, [](auto& d, auto& a, auto&) { d.Clear(ColorOf(a[0])); }},
    {"SetPen", 2, SetPen},
    {"SetPen", 3, SetPen},
    {"SetBrush", 1, [](auto& d, auto& a, auto&) { d.SetBrush(ColorOf(a[0])); }},
    {"SetBrush", 3, [](auto& d, auto& a, auto&) { d.SetBrush(RectOf(a[0]), ColorOf(a[1]), ColorOf(a[2])); }},
    {"SetFont", 2, [](auto& d, auto& a, auto&) { d.SetFont(gdi::FontDescription_t{TextOf(a[0]), RealOf(a[1])}); }},
    {"DrawLine", 2, [](auto& d, auto& a, auto&) { d.DrawLine(PointOf(a[0]), PointOf(a[1])); }},
    {"DrawPolyLine", 1, [](auto& d, auto& a, auto&) { d.DrawPolyLine(PointsOf(a[0])); }},
    {"FillPolygon", 1, [](auto& d, auto& a, auto&) { d.FillPolygon(PointsOf(a[0])); }},
    {"FillRectangle", 1, [](auto& d, auto& a, auto&) { d.FillRectangle(RectOf(a[0])); }},
    {"DrawImage", 2, [](auto& d, auto& a, auto&) { d.DrawImage(PointOf(a[0]), {TextOf(a[1]), 0}); }},
    {"DrawBitmap", 2, DrawBitmap},
    {"DrawString", 3, [](auto& d, auto& a, auto&) { d.DrawString(PointOf(a[0]), TextOf(a[1]), TruthOf(a[2])); }},
    {"MeasureString", 1, MeasureString},
    {"GetFontHeight", 0, [](auto& d, auto&, auto& result) { result.push_back(d.GetFontHeight()); }},
    {"DrawBubble", 5, DrawBubble},
};
// clang-format on

void Begin(const Arguments_t& arguments, Answer_t& answer) {
    const auto width = NumberOf<std::size_t>(arguments[0]);
    const auto height = NumberOf<std::size_t>(arguments[1]);
    // A bitmap without any pixels is refused before the old drawing is touched.
    if (width == 0 || height == 0) {
        throw WrongArguments_t();
    }
    StartQt();
    // The new drawing is complete before the exchange, and the old one is deleted after it. If
    // making the new one throws, the old one stays in use. Pen, font, saved states and bubbles of
    // the old drawing go with it.
    delete std::exchange(gDrawing, new Drawing_t(new gdi::Bitmap_t(width, height)));
    answer.Ok();
}

void Call(const Arguments_t& arguments, Answer_t& answer) {
    const Arguments_t rest(arguments.begin() + 1, arguments.end());
    // The name is compared with a std::string, so by its characters and not by address. "SetBrush"
    // with one further word finds the plain brush and with three the one with a rectangle; with
    // two it finds nothing and is refused like an unknown name.
    const auto operation = std::ranges::find_if(cOperations, [&](const Operation_t& candidate) {
        return candidate.name == arguments[0] && candidate.argumentCount == rest.size();
    });
    if (operation == std::end(cOperations)) {
        throw WrongArguments_t();
    }
    Numbers_t result;
    // Drawing() is called after the lookup, so a wrong name is reported as such even when no
    // drawing has begun.
    operation->run(Drawing(), rest, result);
    std::vector<std::string> fields;
    for (const double number : result) {
        fields.push_back(NumberWord(number));
    }
    // Operations that leave the result empty answer "ok", the others their numbers as fields of
    // one line.
    answer.Line(fields.empty() ? std::vector<std::string>{"ok"} : fields);
}

void Save(const Arguments_t& arguments, Answer_t& answer) {
    // The picture is made from the bitmap as it is now, and the context stays open, so drawing can
    // go on after a save.
    SavePicture(gdi::CoreGraphicsImage_t(*Drawing().bitmap), arguments[0], gdi::ImageType_t::Png);
    answer.Ok();
}

void Sheet(const Arguments_t& arguments, Answer_t& answer) {
    // The sheet has a picture of its own and needs no "draw begin"; a drawing that is under way is
    // not replaced.
    StartQt();
    SavePicture(SampleSheet(), arguments[0], gdi::ImageType_t::Png);
    answer.Ok();
}

constexpr Verb_t cVerbs[] = {
    {"draw begin", "WIDTH HEIGHT", "ok; a fresh context on a new bitmap", Begin},
    {"draw call", "NAME ARG…", "ok, or the result of the context's operation", Call},
    {"draw save", "PATH", "ok; the bitmap as PNG", Save},
    {"draw sheet", "PATH", "ok; a PNG that shows every operation, dash, hatch and bubble", Sheet},
};

}  // namespace

std::span<const Verb_t> DrawVerbs() {
    return cVerbs;
}

}  // namespace probe
