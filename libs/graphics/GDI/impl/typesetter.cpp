#include "GDI/impl/typesetter.h"

#include <QFontDatabase>
#include <QGlyphRun>
#include <QGuiApplication>
#include <QPainterPath>
#include <QRawFont>
#include <QTextLayout>
#include <algorithm>
#include <atomic>
#include <map>
#include <memory>
#include <tuple>

#include "GDI/exception.h"
#include "GLO/blackbox.h"
#include "WIN/system_info.h"

namespace gdi::impl {

namespace {

// Qt rounds sizes and metrics to pixels. So all text is set at this size, which is the grid that
// most fonts are designed on, and scaled.
constexpr int cLayoutSize = 2048;
constexpr double cWidestLayout = 8e6;  // Qt's fixed-point numbers end soon after
constexpr double cTabStop = 28;

QFont LayoutFont(const Typeface_t& typeface) {
    QFont font(QString::fromStdWString(typeface.family));
    font.setStyleName(QString::fromStdWString(typeface.style));
    font.setPixelSize(cLayoutSize);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

QString WithLineSeparators(const std::wstring& text) {
    QString result = QString::fromStdWString(text).replace("\r\n", "\n");
    for (const char16_t lineEnd : {u'\n', u'\r', u'\u2029'}) {
        result.replace(QChar(lineEnd), QChar::LineSeparator);
    }
    return result;
}

QTextOption LayoutOptions(double scale) {
    QTextOption options(Qt::AlignLeft | Qt::AlignAbsolute);
    options.setFlags(QTextOption::IncludeTrailingSpaces);
    options.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    options.setUseDesignMetrics(true);
    options.setTabStopDistance(std::min(cTabStop / scale, cWidestLayout));
    return options;
}

struct Glyph_t {
    QPainterPath outline;
    QRectF ink;
};

using KnownGlyphs_t = std::map<quint32, Glyph_t>;

// Getting an outline from a font costs as much as painting it, so each thread keeps those it has
// seen. All sizes share them.
KnownGlyphs_t& KnownGlyphsOf(const QRawFont& font) {
    thread_local std::map<std::tuple<QString, QString, int>, KnownGlyphs_t> fonts;
    return fonts[{font.familyName(), font.styleName(), font.weight()}];
}

// Where no installed font has a script, Qt hands out one that draws a box for each character. It
// comes from no file, and Qt crashes when it is asked for its family.
bool DrawsBoxes(const QRawFont& font) {
    return font.descent() == 0 && font.fontTable("head").isEmpty();
}

// Joiners and the like have none, but Qt hands out a box for them, too.
bool HasRoom(const QGlyphRun& run, qsizetype index) {
    const QList<QPointF> positions = run.positions();
    return positions[index].x() < run.boundingRect().right() &&
           (index + 1 == positions.size() || positions[index].x() != positions[index + 1].x());
}

// Qt's box has lines of one pixel, which would be lost at the layout's size. So it is made as large
// as the text, and at least so large that some room is left inside.
Glyph_t BoxOf(QRawFont font, quint32 index, double textSize) {
    const double size = std::max(textSize, FontDescription_t::cDefaultSize);
    font.setPixelSize(size);
    const QPainterPath outline =
        QTransform::fromScale(cLayoutSize / size, cLayoutSize / size).map(font.pathForGlyph(index));
    return {outline, outline.boundingRect()};
}

const Glyph_t& GlyphOf(const QRawFont& font, quint32 index, KnownGlyphs_t& known) {
    const auto [entry, isNew] = known.try_emplace(index);
    if (isNew) {
        const QPainterPath outline = font.pathForGlyph(index);
        entry->second = {outline, outline.boundingRect()};
    }
    return entry->second;
}

void Append(Path_t& path, const QPainterPath& glyph, const QTransform& placement) {
    const auto at = [&](int index) {
        const QPointF point = placement.map(QPointF(glyph.elementAt(index)));
        return Point_t{point.x(), point.y()};
    };
    for (int i = 0; i < glyph.elementCount(); ++i) {
        const QPainterPath::Element element = glyph.elementAt(i);
        if (element.isMoveTo()) {
            path.MoveTo(at(i));
        } else if (element.isLineTo()) {
            path.LineTo(at(i));
        } else if (element.isCurveTo()) {
            path.CurveTo(at(i), at(i + 1), at(i + 2));
        }
    }
}

void WarnOfMissingFont() {
    win::Log(L"WARNING: CTRunGetAttributes returned a NULL font. Skipping run.\n");
    glo::Blackbox().Add("WARNING: CTRunGetAttributes returned a NULL font. Skipping run.");
}

// Once for each script.
void WarnOfMissingScript(char32_t character) {
    static std::atomic_flag hasWarned[QChar::ScriptCount];
    const QChar::Script script = QChar::script(character);
    if (script > QChar::Script_Common && !hasWarned[script].test_and_set()) {
        const QString code = QString::number(character, 16).toUpper();
        win::Log(L"WARNING: No installed font has the script of U+" + code.toStdWString() +
                 L". Boxes stand in its place.");
    }
}

char32_t CharacterAt(const QTextLayout& layout, const QTextLine& line, double x) {
    const int index = line.xToCursor(x, QTextLine::CursorOnCharacter);
    return layout.text().mid(index, 2).toUcs4().value(0);
}

// Each run has its own font, since what the chosen one lacks comes from others.
Glyphs_t GlyphsOf(const QTextLayout& layout, const QTextLine& line, double scale) {
    Glyphs_t glyphs;
    QRectF ink;
    for (const QGlyphRun& run : line.glyphRuns()) {
        const QRawFont font = run.rawFont();
        if (!font.isValid()) {
            WarnOfMissingFont();
            continue;
        }
        KnownGlyphs_t* const known = DrawsBoxes(font) ? nullptr : &KnownGlyphsOf(font);
        const QList<quint32> indexes = run.glyphIndexes();
        const QList<QPointF> positions = run.positions();
        for (qsizetype i = 0; i < indexes.size(); ++i) {
            if (known == nullptr) {
                if (!HasRoom(run, i)) {
                    continue;
                }
                WarnOfMissingScript(CharacterAt(layout, line, positions[i].x() + 1));
            }
            std::optional<Glyph_t> box;
            const Glyph_t& glyph = known == nullptr
                                       ? box.emplace(BoxOf(font, indexes[i], scale * cLayoutSize))
                                       : GlyphOf(font, indexes[i], *known);
            const QTransform placement =
                QTransform::fromScale(scale, -scale)
                    .translate(positions[i].x(), positions[i].y() - line.ascent());
            Append(glyphs.outlines, glyph.outline, placement);
            ink |= placement.mapRect(glyph.ink);  // a blank has none, and adds nothing
        }
    }
    glyphs.ink = {ink.x(), ink.y(), ink.width(), ink.height()};
    return glyphs;
}

}  // namespace

void RequireApplication(const std::wstring& fontName) {
    if (qobject_cast<QGuiApplication*>(QCoreApplication::instance()) == nullptr) {
        throw FontCreationException_t(
            __FILE__, __LINE__,
            fontName + L"\nThe program must make a QGuiApplication before it uses fonts.\n");
    }
}

bool IsInstalled(const std::wstring& family) {
    // Qt learns the other names of its families with their list, but doesn't need that to answer.
    [[maybe_unused]] static const QStringList families = QFontDatabase::families();
    return !family.empty() && QFontDatabase::hasFamily(QString::fromStdWString(family));
}

std::optional<Typeface_t> LoadFontFile(const std::string& path) {
    const QString file = QString::fromStdString(path);
    const QStringList families =
        QFontDatabase::applicationFontFamilies(QFontDatabase::addApplicationFont(file));
    if (families.isEmpty()) {
        return std::nullopt;
    }
    return Typeface_t{families.front().toStdWString(),
                      QRawFont(file, cLayoutSize).styleName().toStdWString()};
}

std::vector<TextLine_t> Typeset(const Font_t& font, const std::wstring& text, double wrapWidth) {
    const FontDescription_t& description = font.Description();
    RequireApplication(description.name);
    const double size = description.size > 0 ? description.size : FontDescription_t::cDefaultSize;
    const double scale = size / cLayoutSize;
    const auto layout =
        std::make_shared<QTextLayout>(WithLineSeparators(text), LayoutFont(font.Typeface()));
    layout->setTextOption(LayoutOptions(scale));
    layout->setCacheEnabled(true);  // or the glyphs would be shaped a second time

    std::vector<TextLine_t> lines;
    layout->beginLayout();
    for (QTextLine line = layout->createLine(); line.isValid(); line = layout->createLine()) {
        line.setLineWidth(std::max(0.0, std::min(cWidestLayout, wrapWidth / scale)));
        if (line.textLength() == 0) {  // Qt has one for an empty text, and after a last line feed
            break;
        }
        lines.push_back({.width = line.naturalTextWidth() * scale,
                         .ascent = line.ascent() * scale,
                         .descent = line.descent() * scale,
                         .leading = std::max(line.leading(), 0.0) * scale,
                         .glyphs = [layout, index = line.lineNumber(), scale] {
                             return GlyphsOf(*layout, layout->lineAt(index), scale);
                         }});
    }
    layout->endLayout();
    return lines;
}

}  // namespace gdi::impl
