/*
 * Builds the sheets that ask or tell something over a window: agreements and notes around an HTML
 * view, and short messages with buttons. The functions return as soon as a sheet is open; the
 * answer comes later, through the `finished` or `accepted` signal, to the caller's function. The
 * sheets delete themselves when closed, so nobody may keep a pointer to one beyond that. The
 * window is the context of these connections, so no answer is delivered once it is gone.
 */
#include "firmwalder/window/sheets.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>
#include <algorithm>

#include "GLO/text.h"
#include "firmwalder/text.h"
#include "firmwalder/window/html_view.h"
#include "firmwalder/window/pages.h"

namespace app {

namespace {

constexpr int cSheetWidth = 600;
constexpr int cSheetHeight = 440;
constexpr int cAlertWidth = 440;
constexpr int cAlertSpacing = 8;
constexpr char cAgreeButton[] = "mAgreeButton";

// A licence or notes, and whether the user agrees to them.
class SAGAgreementSheet : public QDialog {
public:
    SAGAgreementSheet(QWidget* window, const std::wstring& text, QWidget* view,
                      const AgreementButton_t& agree, const AgreementButton_t& cancel)
        : QDialog(window) {
        setObjectName("mAgreementSheet");
        setAccessibleName(Q(text));
        view->setAccessibleName(Q(text));
        setAttribute(Qt::WA_DeleteOnClose);
        auto* buttons = new QDialogButtonBox;
        Add(*buttons, cAgreeButton, agree, QDialogButtonBox::AcceptRole);
        Add(*buttons, "mCancelButton", cancel, QDialogButtonBox::RejectRole);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(Title("mMainText", text));
        layout->addWidget(view, 1);
        layout->addWidget(buttons);
        // On a small screen the sheet shrinks to the room that there is.
        resize(QSize(Scaled(cSheetWidth, *this), Scaled(cSheetHeight, *this))
                   .boundedTo(RoomOnScreen(*this)));
    }
    void AgreeButtonEnable(bool isEnabled) {
        // Works only if the sheet was made with a title for this button; without one there is no
        // button to find.
        findChild<QPushButton*>(cAgreeButton)->setEnabled(isEnabled);
    }

private:
    static void Add(QDialogButtonBox& buttons, const char* name, const AgreementButton_t& button,
                    QDialogButtonBox::ButtonRole role) {
        // An empty title means no button, which is how notes get a single "OK".
        if (!button.title.empty()) {
            QPushButton* added = buttons.addButton(Q(button.title), role);
            added->setObjectName(name);
            added->setToolTip(Q(button.tip));
        }
    }
};

SAGAgreementSheet& Ask(QWidget* window, const std::wstring& text, QWidget* view,
                       const AgreementButton_t& agree, const AgreementButton_t& cancel,
                       std::function<void(SheetCode_t)> done) {
    auto* sheet = new SAGAgreementSheet(window, text, view, agree, cancel);
    // The result of the dialog is taken as a `SheetCode_t`, so that type must agree with the
    // values that `accept` and `reject` give.
    QObject::connect(sheet, &QDialog::finished, window,
                     [done = std::move(done)](int code) { done(static_cast<SheetCode_t>(code)); });
    sheet->open();
    // Valid only until the sheet is closed.
    return *sheet;
}

// A few words and buttons, of which the first is the default.
class MessageSheet : public QDialog {
public:
    MessageSheet(QWidget* window, const std::wstring& title, const std::wstring& text)
        : QDialog(window), mTop(new QHBoxLayout), mButtons(new QDialogButtonBox) {
        setObjectName("alert");
        setAccessibleName(Q(title));
        setAttribute(Qt::WA_DeleteOnClose);
        setFixedWidth(ScaledWidth(cAlertWidth, *this));
        connect(mButtons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(mButtons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        auto* texts = new QVBoxLayout;
        texts->setSpacing(Scaled(cAlertSpacing, *this));
        texts->addWidget(Title("mainText", title));
        if (!text.empty()) {
            texts->addWidget(Label("informativeText", text));
        }
        // Takes up spare height, so that short texts stay at the top.
        texts->addStretch();
        mTop->setSpacing(2 * Scaled(cAlertSpacing, *this));
        mTop->addWidget(new Scrolled(texts), 1);
        auto* layout = new QVBoxLayout(this);
        // Adds the same number to all four sides: 16 where scaling changes nothing.
        layout->setContentsMargins(QMargins() + 2 * Scaled(cAlertSpacing, *this));
        layout->setSpacing(2 * Scaled(cAlertSpacing, *this));
        layout->addLayout(mTop);
        layout->addWidget(mButtons);
    }
    // Goes to the left of the texts, which are already in the row.
    void addMark() { mTop->insertWidget(0, Mark(Mark_t::Bad), 0, Qt::AlignTop); }
    void addButton(const char* name, const std::wstring& title, QDialogButtonBox::ButtonRole role) {
        mButtons->addButton(Q(title), role)->setObjectName(name);
    }
    // Ends the sheet with a code of its own.
    void addButton(const std::wstring& title, int code) {
        // For this role the box emits neither `accepted` nor `rejected`, so the code below is the
        // only result.
        auto* button = mButtons->addButton(Q(title), QDialogButtonBox::ActionRole);
        connect(button, &QPushButton::clicked, this, [this, code] { done(code); });
    }
    void open() override {
        // Computed on opening, not in the constructor, as the buttons added since then count, too.
        // If the screen is too low, the height stops there and the texts have to scroll.
        setFixedHeight(std::min(layout()->totalHeightForWidth(width()),  // as many lines as needed
                                RoomOnScreen(*this).height()));
        QDialog::open();
    }

private:
    QHBoxLayout* mTop;
    QDialogButtonBox* mButtons;
};

}  // namespace

void showAgreements(QWidget* window, const std::wstring& text, std::vector<std::wstring> links,
                    std::function<void(SheetCode_t)> done) {
    std::erase(links, std::wstring());  // software without a licence
    // Nothing to agree to, or all agreed to: this also ends the recursion below. With no links at
    // all, `done` is called before this function returns.
    if (links.empty()) {
        done(SheetCode_t::Agreed);
        return;
    }
    auto* view = new HtmlView;
    view->setObjectName("mWebView");
    const std::wstring link = glo::StrReplaceOccurrences(links.front(), L"http:", L"https:");
    // Must come before the lambda, which copies the links that remain. Otherwise the same
    // agreement would be shown again and again.
    links.erase(links.begin());
    auto& sheet =
        Ask(window, text, view, {Text("Agree"), {}}, {Text("Cancel"), {}}, [=](SheetCode_t code) {
            if (code == SheetCode_t::Agreed) {
                // One sheet for each link: with three links, one of them empty, the user sees two
                // sheets, and `done` hears `Agreed` once, after the second.
                showAgreements(window, text, links, done);
            } else {
                // One refusal ends it all; the remaining agreements aren't shown.
                done(SheetCode_t::Cancelled);
            }
        });
    // Disabled before loading starts, so that it can't undo the enabling if the view reports very
    // soon.
    sheet.AgreeButtonEnable(false);  // until there is something to read
    view->load(link, [&sheet] { sheet.AgreeButtonEnable(true); });
}

void showNotesAgreement(QWidget* window, const std::wstring& text, const std::wstring& notes,
                        const AgreementButton_t& agree, const AgreementButton_t& cancel,
                        std::function<void(SheetCode_t)> done) {
    auto* view = new HtmlView;
    view->setObjectName("mNotesView");
    view->show(notes);
    // The view becomes a child of the sheet through its layout and goes with it.
    Ask(window, text, view, agree, cancel, std::move(done));
}

void showMessage(QWidget* window, const std::wstring& title, const std::wstring& text) {
    auto* sheet = new MessageSheet(window, title, text);
    sheet->addMark();
    // Nobody is told when this is closed; the sheet just deletes itself.
    sheet->addButton("ok", Text("OK"), QDialogButtonBox::AcceptRole);
    sheet->open();
}

void showQuestion(QWidget* window, const std::wstring& title, const std::wstring& text,
                  const std::vector<std::wstring>& buttons, std::function<void(int)> done) {
    auto* sheet = new MessageSheet(window, title, text);
    const int count = static_cast<int>(buttons.size());
    for (int i = 0; i < count; ++i) {
        // Codes start at 1, because 0 is `QDialog::Rejected`, which Escape gives.
        sheet->addButton(buttons[static_cast<std::size_t>(i)], i + 1);
    }
    QObject::connect(sheet, &QDialog::finished, window, [done = std::move(done), count](int code) {
        // Back to an index. With two buttons, code 1 gives 0 and code 2 gives 1; Escape gives 1 as
        // well, as if the last button had been pressed. An empty list would give -1, so callers
        // should pass at least one button.
        done(code == QDialog::Rejected ? count - 1 : code - 1);
    });
    sheet->open();
}

void askToRetry(QWidget* window, const std::wstring& title, const std::wstring& text,
                std::function<void()> retry) {
    auto* sheet = new MessageSheet(window, title, text);
    sheet->addMark();
    sheet->addButton("tryAgain", Text("Try Again"), QDialogButtonBox::AcceptRole);
    sheet->addButton("cancel", Text("Cancel"), QDialogButtonBox::RejectRole);
    // Only "Try Again" calls `retry`. After Cancel or Escape nothing happens, and the caller isn't
    // told.
    QObject::connect(sheet, &QDialog::accepted, window, std::move(retry));
    sheet->open();
}

}  // namespace app
