#pragma once

#include <QList>
#include <QWidget>
#include <optional>

namespace gui {

// A child window stays above its parent and moves with it. It is hidden while the parent is hidden
// or minimised, and closes when the parent does; one that was closed, not just hidden, doesn't come
// back. A window has one parent, the last. Neither owns the other.
void addChildWindow(QWidget& parent, QWidget& child);
void removeChildWindow(QWidget& parent, const QWidget& child);
QList<QWidget*> childWindows(const QWidget& parent);

// A window without a border or a background, which floats above ordinary ones.
class BorderlessWindow_t : public QWidget {
public:
    BorderlessWindow_t();

    // Asked, like the level, whenever the window is shown.
    virtual bool canBecomeKeyWindow() const = 0;
    virtual unsigned level() const = 0;  // 0 is that of ordinary windows

    void setVisible(bool visible) override;
};

class GUIGlassWindowDelegate {
public:
    virtual ~GUIGlassWindowDelegate() = default;
    virtual bool canBecomeKeyWindow() const = 0;
};

class GUIGlassWindow : public BorderlessWindow_t {
public:
    bool canBecomeKeyWindow() const override {
        return glassWindowDelegate == nullptr || glassWindowDelegate->canBecomeKeyWindow();
    }
    unsigned level() const override { return windowLevel.value_or(cDefaultLevel); }

    const GUIGlassWindowDelegate* glassWindowDelegate = nullptr;
    std::optional<unsigned> windowLevel;

private:
    static constexpr unsigned cDefaultLevel = 20;
};

}  // namespace gui
