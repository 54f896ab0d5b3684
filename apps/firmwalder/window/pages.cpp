#include "firmwalder/window/pages.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QVBoxLayout>
#include <algorithm>

#include "firmwalder/text.h"

namespace app {

namespace {

constexpr int cNormalLineHeight = 20;
constexpr int cMarkSize = 32;
constexpr int cSpacing = 6;
constexpr int cButtonWidth = 96;

QProgressBar* Bar() {
    auto* bar = new QProgressBar;
    bar->setTextVisible(false);
    bar->setFixedHeight(Scaled(12, *bar));
    return bar;
}

}  // namespace

QString Q(const std::wstring& text) {
    return QString::fromStdWString(text);
}

int Scaled(int pixels, const QWidget& widget) {
    const int lineHeight = std::max(cNormalLineHeight, widget.fontMetrics().height());
    return pixels * lineHeight / cNormalLineHeight;
}

QSize RoomOnScreen(const QWidget& window) {
    const QWidget& framed =
        window.parentWidget() == nullptr ? window : *window.parentWidget()->window();
    return framed.screen()->availableGeometry().size() -
           (framed.frameGeometry().size() - framed.size());
}

int ScaledWidth(int pixels, const QWidget& window) {
    return std::min(Scaled(pixels, window), RoomOnScreen(window).width());
}

QLabel* Label(const char* name, const std::wstring& text) {
    auto* label = new QLabel(Q(text));
    label->setObjectName(name);
    label->setTextFormat(Qt::PlainText);
    label->setWordWrap(true);
    return label;
}

QLabel* Title(const char* name, const std::wstring& text) {
    QLabel* title = Label(name, text);
    QFont font = title->font();
    font.setBold(true);
    title->setFont(font);
    return title;
}

// A tick or an exclamation mark on a disc.
QLabel* Mark(Mark_t mark) {
    auto* label = new QLabel;
    const int size = Scaled(cMarkSize, *label);
    const qreal density = label->devicePixelRatioF();
    QPixmap picture((QSizeF(size, size) * density).toSize());
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(size * density / 32, size * density / 32);
    painter.setPen(Qt::NoPen);
    painter.setBrush(mark == Mark_t::Good ? QColor(0x2e, 0x9e, 0x5b) : QColor(0xd9, 0x7a, 0x1e));
    painter.drawEllipse(1, 1, 30, 30);
    painter.setPen(QPen(Qt::white, 3.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    if (mark == Mark_t::Good) {
        painter.drawPolyline(QPolygonF({{9, 17}, {14, 22}, {23, 11}}));
    } else {
        painter.drawLine(16, 8, 16, 18);
        painter.drawPoint(16, 24);
    }
    painter.end();
    picture.setDevicePixelRatio(density);
    label->setPixmap(picture);
    label->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    return label;
}

Scrolled::Scrolled(QLayout* content) {
    QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidgetResizable(true);
    auto* widget = new QWidget;
    widget->setLayout(content);
    content->setContentsMargins({});
    setWidget(widget);
}

int Scrolled::heightForWidth(int width) const {
    return widget()->layout()->totalHeightForWidth(width);
}

// The keyboard has something to do here only when there is something to scroll.
void Scrolled::resizeEvent(QResizeEvent* event) {
    QScrollArea::resizeEvent(event);
    setFocusPolicy(height() < heightForWidth(width()) ? Qt::StrongFocus : Qt::NoFocus);
}

void Cancellable::keyPressEvent(QKeyEvent* event) {
    auto* const button = findChild<QPushButton*>("mCancelButton");
    if (!event->matches(QKeySequence::Cancel)) {
        QDialog::keyPressEvent(event);
    } else if (button->isVisible()) {
        button->click();
    }
}

Page_t::Page_t(const char* name, WindowActionsIntf_t& actions)
    : mActions(actions),
      mPage(new QWidget),
      mContent(new QVBoxLayout(mPage)),
      mTexts(new QVBoxLayout),
      mButtons(new QHBoxLayout) {
    mPage->setObjectName(name);
    mContent->setContentsMargins(0, 0, 0, 0);
    mContent->setSpacing(Scaled(cSpacing, *mPage));
    mTexts->setSpacing(Scaled(cSpacing, *mPage) / 2);
    auto* top = new QHBoxLayout;
    top->setSpacing(2 * Scaled(cSpacing, *mPage));
    top->addLayout(mTexts, 1);
    mContent->addLayout(top);
    mButtons->addStretch();
}

Page_t& Page_t::Mark(Mark_t mark) {
    auto* top = static_cast<QBoxLayout*>(mContent->itemAt(0)->layout());
    top->insertWidget(0, app::Mark(mark), 0, Qt::AlignTop);
    return *this;
}

Page_t& Page_t::AddText(QLabel* label) {
    (mTexts != nullptr ? mTexts : mContent)->addWidget(label);
    return *this;
}

Page_t& Page_t::Title(const char* name, const char* key) {
    return AddText(app::Title(name, *key == '\0' ? std::wstring() : Text(key)));
}

Page_t& Page_t::Line(const char* name, const char* key) {
    return AddText(Label(name, *key == '\0' ? std::wstring() : Text(key)));
}

Page_t& Page_t::Add(QWidget* widget, int stretch) {
    mContent->addWidget(widget, stretch);
    mTexts = nullptr;
    mIsFilled = mIsFilled || stretch > 0;
    return *this;
}

Page_t& Page_t::Progress() {
    QProgressBar* bar = Bar();
    bar->setObjectName("progress");
    return Title("phase").Add(bar).Line("completion");
}

Page_t& Page_t::Busy() {
    QProgressBar* bar = Bar();
    bar->setRange(0, 0);
    return Add(bar);
}

Page_t& Page_t::Note(const char* name) {
    mButtons->insertWidget(0, Label(name, {}), 1);
    return *this;
}

Page_t& Page_t::Button(const char* name, const char* key, Action_t action) {
    auto* button = new QPushButton(Q(Text(key)));
    button->setObjectName(name);
    button->setMinimumWidth(Scaled(cButtonWidth, *button));
    QObject::connect(button, &QPushButton::clicked,
                     [&actions = mActions, action] { (actions.*action)(); });
    mButtons->addWidget(button);
    return *this;
}

Page_t& Page_t::Next(const char* name, const char* key, Action_t action) {
    Button(name, key, action);
    auto* button = static_cast<QPushButton*>(mButtons->itemAt(mButtons->count() - 1)->widget());
    button->setDefault(true);
    QPalette colors = button->palette();
    for (const auto group : {QPalette::Active, QPalette::Inactive}) {
        // Styles make buttons a little lighter.
        colors.setColor(group, QPalette::Button,
                        colors.color(group, QPalette::Highlight).darker(125));
        colors.setColor(group, QPalette::ButtonText,
                        colors.color(group, QPalette::HighlightedText));
    }
    button->setPalette(colors);
    return *this;
}

QWidget* Page_t::Done() {
    if (!mIsFilled) {
        mContent->addStretch();
    }
    mContent->addLayout(mButtons);
    return mPage;
}

}  // namespace app
