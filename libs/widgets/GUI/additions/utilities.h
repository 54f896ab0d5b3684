#pragma once

#include <QColor>
#include <QRectF>
#include <QString>
#include <chrono>
#include <functional>

class QFont;
class QObject;
class QWidget;

namespace gui {

class WebView_t;

// What stays in place when a frame changes size. Without a bit: the right edge and the top edge.
inline constexpr unsigned gcKeepLeft = 0x1;
inline constexpr unsigned gcCenterHorizontally = 0x2;
inline constexpr unsigned gcCenterVertically = 0x8;
inline constexpr unsigned gcKeepBottom = 0x10;

enum class BlockingMode_t { Blocking, Nonblocking };

inline constexpr std::chrono::milliseconds gcAnimationDuration{250};  // where nothing else is said

// Changes how opaque a view inside a window is. A later fade of that view takes the place of this
// one, whose `completion` is then dropped, as it is when the view ends.
void fadeView(QWidget& view, double from, double to, std::chrono::milliseconds duration,
              std::function<void()> completion = {});

class GUIUtilities {
public:
    // Blocking, it returns when the one view is hidden, and holds back the user's input till then.
    static void crossFadeView(QWidget& toHide, QWidget& toShow,
                              BlockingMode_t mode = BlockingMode_t::Blocking);

    // Replaces in all labels and text fields from `root` down, those on hidden tabs too.
    static void replaceOccurencesOf(const QString& search, const QString& replacement,
                                    QWidget& root);

    static double doubleClickInterval();  // seconds

    // Pure geometry: y grows upwards, so a frame's y is its bottom edge.
    static QRectF frameFromOldFrame(const QRectF& oldFrame, const QSizeF& newSize,
                                    unsigned alignment);

    // "RRGGBB", also after blanks and "0x". What begins otherwise, such as "#00FF00", is black.
    static QColor colorFromHexString(const QString& text);

    // Whether no other window covers that point of the window.
    static bool isPointVisible(const QPoint& point, const QWidget& window);

    static bool isObjectEditableText(const QObject* object);

    // The web view that shows this view, or null.
    static const WebView_t* webFrameFromWebDocumentView(const QWidget* view);

    // Whether the wrapped text fits, with some room to spare at the sides.
    static bool willStringFit(const QString& text, const QFont& font, const QRectF& rect);
};

}  // namespace gui
