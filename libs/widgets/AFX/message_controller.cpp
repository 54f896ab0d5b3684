#include "AFX/message_controller.h"

#include <QCheckBox>
#include <QDialog>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <cstdint>

#include "GUI/additions/resources.h"
#include "GUI/additions/text_fitting.h"
#include "GUI/widget_additions.h"
#include "TUI/alert.h"
#include "base/settings.h"
#include "plat/defaults.h"

namespace afx {

namespace {

constexpr int cTextWidth = 340;

template <typename Kind>
Kind Stored(const std::string& key, Kind otherwise) {
    const auto value = plat::Defaults::Standard().Get(key);
    const Kind* stored = value ? value->As<Kind>() : nullptr;
    return stored != nullptr ? *stored : otherwise;
}

}  // namespace

// Its result is the index of the button.
class AFXDontShowAgainMsgController::Window_t : public QDialog {
public:
    explicit Window_t(const Message_t& message) {
        setWindowTitle(message.title);
        setWindowFlag(Qt::WindowCloseButtonHint, false);
        auto* grid = new QGridLayout(this);
        grid->setSizeConstraint(QLayout::SetFixedSize);
        if (!message.image.isNull()) {
            auto* image = new QLabel;
            image->setPixmap(message.image);
            grid->addWidget(image, 0, 0, Qt::AlignTop);
        }
        const int room = screen()->availableGeometry().height() * 2 / 3;  // buttons need some too
        grid->addWidget(gui::scrollingLabel(message.text, cTextWidth, room), 0, 1);
        mDontShowAgainCheck->setText(gui::localizedText(
            "afx", message.rememberButtonChoice ? "remember_this_choice" : "dont_show_me_again"));
        grid->addWidget(mDontShowAgainCheck, 1, 1);
        auto* buttons = new QHBoxLayout;
        grid->addLayout(buttons, 2, 1, Qt::AlignRight);
        AddButton(*buttons, message.button1, 0);
        AddButton(*buttons, message.button2, 1);
    }

    bool IsSwitchedOff() const { return mDontShowAgainCheck->isChecked(); }

private:
    void reject() override {}  // Escape, and closing

    void AddButton(QBoxLayout& row, const QString& title, int index) {
        if (!title.isEmpty()) {
            auto* button = new QPushButton(gui::textForButton(title), this);
            button->setDefault(index == 0);
            connect(button, &QPushButton::clicked, this, [this, index] { done(index); });
            row.insertWidget(0, button);
        }
    }

    QCheckBox* mDontShowAgainCheck = new QCheckBox(this);
};

AFXDontShowAgainMsgController::AFXDontShowAgainMsgController(std::string key, Message_t message)
    : mKey(std::move(key)), mReturnKey(mKey + "Return"), mMessage(std::move(message)) {
    // Without any button nothing could close the window.
    if (mMessage.button1.isNull() || (mMessage.button1 + mMessage.button2).isEmpty()) {
        mMessage.button1 = gui::localizedText("afx", "ok");
    }
}

bool AFXDontShowAgainMsgController::isDisabled() const {
    return !Stored(mKey, true);
}

long AFXDontShowAgainMsgController::runModal() {
    if (isDisabled()) {
        return mMessage.rememberButtonChoice
                   ? Stored<std::int64_t>(mReturnKey, gui::gcFirstButtonReturn)
                   : gui::gcFirstButtonReturn;
    }
    Window_t window(mMessage);
    const long answer = gui::gcFirstButtonReturn + window.exec();
    if (mMessage.rememberButtonChoice) {
        base::settings::SetInt32(mReturnKey, static_cast<int>(answer));
    }
    if (window.IsSwitchedOff()) {
        base::settings::SetBool(mKey, false);
    }
    return answer;
}

}  // namespace afx
