#include "firmwalder/window/sheets.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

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

// A licence or notes, and whether the user agrees to them.
class SAGAgreementSheet : public QDialog {
public:
    SAGAgreementSheet(QWidget* window, const std::wstring& text, QWidget* view,
                      const AgreementButton_t& agree, const AgreementButton_t& cancel)
        : QDialog(window) {
        setObjectName("mAgreementSheet");
        setAttribute(Qt::WA_DeleteOnClose);
        auto* buttons = new QDialogButtonBox;
        Add(*buttons, "mAgreeButton", agree, QDialogButtonBox::AcceptRole);
        Add(*buttons, "mCancelButton", cancel, QDialogButtonBox::RejectRole);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(Title("mMainText", text));
        layout->addWidget(view, 1);
        layout->addWidget(buttons);
        resize(Scaled(cSheetWidth, *this), Scaled(cSheetHeight, *this));
    }

private:
    static void Add(QDialogButtonBox& buttons, const char* name, const AgreementButton_t& button,
                    QDialogButtonBox::ButtonRole role) {
        if (!button.title.empty()) {
            QPushButton* added = buttons.addButton(Q(button.title), role);
            added->setObjectName(name);
            added->setToolTip(Q(button.tip));
        }
    }
};

void Ask(QWidget* window, const std::wstring& text, QWidget* view, const AgreementButton_t& agree,
         const AgreementButton_t& cancel, std::function<void(SheetCode_t)> done) {
    auto* sheet = new SAGAgreementSheet(window, text, view, agree, cancel);
    QObject::connect(sheet, &QDialog::finished, window,
                     [done = std::move(done)](int code) { done(static_cast<SheetCode_t>(code)); });
    sheet->open();
}

// A few words and buttons, of which the first is the default.
class Alert : public QDialog {
public:
    Alert(QWidget* window, const std::wstring& title, const std::wstring& text)
        : QDialog(window), mTop(new QHBoxLayout), mButtons(new QDialogButtonBox) {
        setObjectName("alert");
        setAttribute(Qt::WA_DeleteOnClose);
        setFixedWidth(Scaled(cAlertWidth, *this));
        connect(mButtons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(mButtons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        auto* texts = new QVBoxLayout;
        texts->setSpacing(Scaled(cAlertSpacing, *this));
        texts->addWidget(Title("mainText", title));
        if (!text.empty()) {
            texts->addWidget(Label("informativeText", text));
        }
        texts->addStretch();
        mTop->setSpacing(2 * Scaled(cAlertSpacing, *this));
        mTop->addLayout(texts, 1);
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins(QMargins() + 2 * Scaled(cAlertSpacing, *this));
        layout->setSpacing(2 * Scaled(cAlertSpacing, *this));
        layout->addLayout(mTop);
        layout->addWidget(mButtons);
    }
    void addMark() { mTop->insertWidget(0, Mark(Mark_t::Bad), 0, Qt::AlignTop); }
    void addButton(const char* name, const std::wstring& title, QDialogButtonBox::ButtonRole role) {
        mButtons->addButton(Q(title), role)->setObjectName(name);
    }
    // Ends the sheet with a code of its own.
    void addButton(const std::wstring& title, int code) {
        auto* button = mButtons->addButton(Q(title), QDialogButtonBox::ActionRole);
        connect(button, &QPushButton::clicked, this, [this, code] { done(code); });
    }
    void open() override {
        setFixedHeight(layout()->totalHeightForWidth(width()));  // as many lines as there are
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
    if (links.empty()) {
        done(SheetCode_t::Agreed);
        return;
    }
    auto* view = new HtmlView;
    view->setObjectName("mWebView");
    view->load(glo::StrReplaceOccurrences(links.front(), L"http:", L"https:"));
    links.erase(links.begin());
    Ask(window, text, view, {Text("Agree"), {}}, {Text("Cancel"), {}}, [=](SheetCode_t code) {
        if (code == SheetCode_t::Agreed) {
            showAgreements(window, text, links, done);
        } else {
            done(SheetCode_t::Cancelled);
        }
    });
}

void showNotesAgreement(QWidget* window, const std::wstring& text, const std::wstring& notes,
                        const AgreementButton_t& agree, const AgreementButton_t& cancel,
                        std::function<void(SheetCode_t)> done) {
    auto* view = new HtmlView;
    view->setObjectName("mNotesView");
    view->show(notes);
    Ask(window, text, view, agree, cancel, std::move(done));
}

void showMessage(QWidget* window, const std::wstring& title, const std::wstring& text) {
    auto* alert = new Alert(window, title, text);
    alert->addMark();
    alert->addButton("ok", Text("OK"), QDialogButtonBox::AcceptRole);
    alert->open();
}

void showQuestion(QWidget* window, const std::wstring& title, const std::wstring& text,
                  const std::vector<std::wstring>& buttons, std::function<void(int)> done) {
    auto* alert = new Alert(window, title, text);
    const int count = static_cast<int>(buttons.size());
    for (int i = 0; i < count; ++i) {
        alert->addButton(buttons[static_cast<std::size_t>(i)], i + 1);
    }
    QObject::connect(alert, &QDialog::finished, window, [done = std::move(done), count](int code) {
        done(code == QDialog::Rejected ? count - 1 : code - 1);
    });
    alert->open();
}

void askToRetry(QWidget* window, const std::wstring& title, const std::wstring& text,
                std::function<void()> retry) {
    auto* alert = new Alert(window, title, text);
    alert->addMark();
    alert->addButton("tryAgain", Text("Try Again"), QDialogButtonBox::AcceptRole);
    alert->addButton("cancel", Text("Cancel"), QDialogButtonBox::RejectRole);
    QObject::connect(alert, &QDialog::accepted, window, std::move(retry));
    alert->open();
}

}  // namespace app
