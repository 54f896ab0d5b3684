/*
 * Turns questions and errors into message boxes, and the button that ended a box into a number.
 * QuestionAbout() makes a win::Question_t from an error, the constructor builds texts and buttons
 * from the question, and response() finds the pressed button's place in mButtons, which has the
 * order of the question's titles. Showing a box passes through setVisible(), which fits long texts
 * to the screen, and then showEvent(), which starts the time-out. WidgetDesktop_t::Ask() runs the
 * whole course on the main thread and hands the index back to the asking thread.
 */
#include "GUI/alert.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <climits>
#include <utility>

#include "GUI/additions/text_fitting.h"
#include "GUI/widget_additions.h"
#include "TUI/alert.h"
#include "base/main_thread.h"
#include "base/resource.h"

namespace gui {

namespace {

constexpr base::string::TextTable_t CommonText("crl");
constexpr base::string::TextTable_t ErrorText("Arvine");

void AppendParagraph(std::wstring& text, const std::wstring& paragraph) {
    // The blank line goes only between two texts that both have content, so missing parts leave no
    // gap.
    text += (text.empty() || paragraph.empty() ? L"" : L"\n\n") + paragraph;
}

QMessageBox::Icon IconOf(win::Icon_t icon) {
    switch (icon) {
        case win::Icon_t::Stop:
            return QMessageBox::Critical;
        case win::Icon_t::Warning:
            return QMessageBox::Warning;
        case win::Icon_t::Information:
            break;
    }
    return QMessageBox::Information;
}

win::Question_t QuestionAbout(const NSError* error) {
    win::Question_t question{.buttons = {CommonText("IDS_CRL_OK")}, .icon = win::Icon_t::Warning};
    // An error without a description counts as unknown, and its reason, suggestion and options are
    // then not shown.
    if (error == nullptr || error->localizedDescription.empty()) {
        question.message = ErrorText(
            "an_unknown_error_occurred_please_try_again_or_contact_brelko_customer_support");
        return question;
    }
    question.message = error->localizedDescription;
    // The description is left out here, as it is already the message. The underlying error brings
    // its own along, because nothing else would show it. Errors further down the chain are not
    // followed.
    question.details = localizedTextFromError(*error, false);
    if (error->underlyingError) {
        AppendParagraph(question.details, localizedTextFromError(*error->underlyingError, true));
    }
    if (!error->localizedRecoveryOptions.empty()) {
        question.buttons = error->localizedRecoveryOptions;
        question.escapeButton = EscapeButton(question.buttons);
    }
    return question;
}

}  // namespace

std::wstring localizedTextFromError(const NSError& error, bool includeDescription) {
    std::wstring text = includeDescription ? error.localizedDescription : L"";
    AppendParagraph(text, error.localizedFailureReason);
    AppendParagraph(text, error.localizedRecoverySuggestion);
    return text;
}

NSAlert::NSAlert(const win::Question_t& question, QWidget* window)
    : QMessageBox(window), mTimeout(question.timeout) {
    setIcon(IconOf(question.icon));
    setText(QString::fromStdWString(question.message));
    setInformativeText(QString::fromStdWString(question.details));
    // Names of devices and files come from outside. setTextFormat() would miss the second label.
    for (QLabel* label : findChildren<QLabel*>()) {
        label->setTextFormat(Qt::PlainText);
    }
    // Desktops sort buttons by their roles. With equal ones they stay in our order.
    for (const std::wstring& title : question.buttons) {
        mButtons.push_back(addButton(textForButton(QString::fromStdWString(title)), ActionRole));
    }
    // at() throws on an empty list, so a question needs at least one button. The first is the
    // default.
    setDefaultButton(mButtons.at(0));
    // With several buttons of equal role and no escape button, Qt ignores Escape and the closing
    // of the window, so the user has to choose a button.
    if (question.escapeButton) {
        setEscapeButton(mButtons.at(*question.escapeButton));
    }
}

std::unique_ptr<NSAlert> NSAlert::gui_alertWithError(const NSError* error) {
    auto alert = std::make_unique<NSAlert>(QuestionAbout(error));
    if (error != nullptr) {
        // Copied, since the alert does not hold on to the error.
        alert->mHelpAnchor = error->helpAnchor;
    }
    return alert;
}

long NSAlert::runModal() {
    exec();
    return response();
}

void NSAlert::gui_beginSheetModalForWindow(QWidget& window, Completion_t completion) {
    // Qt tells of the end before it notes which button it was, so we look a moment later.
    connect(
        this, &QDialog::finished, this, [this, done = std::move(completion)] { done(response()); },
        static_cast<Qt::ConnectionType>(Qt::QueuedConnection | Qt::SingleShotConnection));
    // The modality has to be set before the box is shown, as a change to a visible window has no
    // effect until it is shown anew.
    becomeSheetOf(window);
    show();
}

long NSAlert::runModalSheetForWindowSynchronous(QWidget& window) {
    // exec() makes a box block the whole application only if no modality was chosen before, so the
    // one set here stays.
    becomeSheetOf(window);
    return runModal();
}

void NSAlert::setVisible(bool visible) {
    if (visible) {
        // Done before the box appears, so that its first layout already has the scrolling texts.
        fitIntoScreen();
    }
    QMessageBox::setVisible(visible);
}

void NSAlert::showEvent(QShowEvent* event) {
    QMessageBox::showEvent(event);
    // A time-out of zero or less means that the box waits without limit.
    if (mTimeout.count() > 0) {
        const double milliseconds = std::chrono::duration<double, std::milli>(mTimeout).count();
        // The limit is applied before the cast, as converting a double beyond the range of int is
        // undefined. The button is the timer's context, so nothing is clicked once the box is
        // gone.
        QTimer::singleShot(static_cast<int>(std::min<double>(milliseconds, INT_MAX)),
                           mButtons.front(), &QPushButton::click);
    }
}

// Texts that would push the buttons out of the screen scroll. QMessageBox still owns their labels.
void NSAlert::fitIntoScreen() {
    constexpr int cTextWidth = 500;  // at which the box wraps its texts
    const int room = screen()->availableGeometry().height() * 2 / 3;
    auto* const message = findChild<QLabel*>("qt_msgbox_label");
    auto* const details = findChild<QLabel*>("qt_msgbox_informativelabel");
    const auto heightOf = [](const QLabel* label) {
        return label != nullptr ? wrappedTextHeight(label->text(), label->font(), cTextWidth) : 0;
    };
    // Each text may use what the other leaves, but at least half. With a room of 600, a message of
    // 2000 and details of 100, the message gets 500 and the details get 300, which they do not
    // fill. If both are long, each gets 300.
    const int messageRoom = std::max(room / 2, room - heightOf(details));
    const int detailsRoom = std::max(room / 2, room - heightOf(message));
    for (const auto& [label, labelRoom] :
         {std::pair(message, messageRoom), {details, detailsRoom}}) {
        auto* const grid = qobject_cast<QGridLayout*>(layout());
        const int index = grid != nullptr && label != nullptr ? grid->indexOf(label) : -1;
        // A label replaced at an earlier showing is hidden and is skipped here, so it gets no
        // second scroll area. Before the first showing isHidden() is still false, because it
        // reports only what was hidden explicitly.
        if (index >= 0 && !label->isHidden() && heightOf(label) > labelRoom) {
            int row = 0, column = 0, rows = 0, columns = 0;
            grid->getItemPosition(index, &row, &column, &rows, &columns);
            grid->addWidget(scrollingLabel(label->text(), cTextWidth, labelRoom), row, column, rows,
                            columns);
            label->hide();
        }
    }
}

// The window does not become its parent, which would own it.
void NSAlert::becomeSheetOf(QWidget& window) {
    QDialog::setWindowModality(Qt::WindowModal);
    // windowHandle() is null until the native window exists, and the next line uses it.
    createWinId();
    windowHandle()->setTransientParent(window.window()->windowHandle());
}

long NSAlert::response() const {
    // No button was pressed when the program ends under the box.
    const QAbstractButton* const chosen = clickedButton() ? clickedButton() : escapeButton();
    const auto found = std::ranges::find(mButtons, chosen);
    // The third button gives gcFirstButtonReturn + 2. If neither a pressed nor an escape button is
    // known, the answer is that of the first button.
    return gcFirstButtonReturn + (found != mButtons.end() ? found - mButtons.begin() : 0);
}

std::size_t WidgetDesktop_t::Ask(const win::Question_t& question) {
    // Taking the question by reference works because the call waits for the answer.
    return base::thread::OnMainThread(
        [&] { return NSAlert(question, MainWindow()).runModal() - gcFirstButtonReturn; });
}

}  // namespace gui
