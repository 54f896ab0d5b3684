#include "firmwalder/window/sheets.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPlainTextEdit>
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
    SAGAgreementSheet(QWidget* window, const std::wstring& text, QWidget* view) : QDialog(window) {
        setObjectName("mAgreementSheet");
        setAttribute(Qt::WA_DeleteOnClose);
        auto* buttons = new QDialogButtonBox;
        buttons->addButton(Q(Text("Agree")), QDialogButtonBox::AcceptRole)
            ->setObjectName("mAgreeButton");
        buttons->addButton(Q(Text("Cancel")), QDialogButtonBox::RejectRole)
            ->setObjectName("mCancelButton");
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(Title("mMainText", text));
        layout->addWidget(view, 1);
        layout->addWidget(buttons);
        resize(Scaled(cSheetWidth, *this), Scaled(cSheetHeight, *this));
    }
};

void Ask(QWidget* window, const std::wstring& text, QWidget* view,
         std::function<void(SheetCode_t)> done) {
    auto* sheet = new SAGAgreementSheet(window, text, view);
    QObject::connect(sheet, &QDialog::finished, window,
                     [done = std::move(done)](int code) { done(static_cast<SheetCode_t>(code)); });
    sheet->open();
}

// Something went wrong. The first button that is added is the default.
class Alert : public QDialog {
public:
    Alert(QWidget* window, const std::wstring& title, const std::wstring& text)
        : QDialog(window), mButtons(new QDialogButtonBox) {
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
        auto* top = new QHBoxLayout;
        top->setSpacing(2 * Scaled(cAlertSpacing, *this));
        top->addWidget(Mark(Mark_t::Bad), 0, Qt::AlignTop);
        top->addLayout(texts, 1);
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins(QMargins() + 2 * Scaled(cAlertSpacing, *this));
        layout->setSpacing(2 * Scaled(cAlertSpacing, *this));
        layout->addLayout(top);
        layout->addWidget(mButtons);
    }
    void addButton(const char* name, const char* key, QDialogButtonBox::ButtonRole role) {
        mButtons->addButton(Q(Text(key)), role)->setObjectName(name);
    }
    void open() override {
        setFixedHeight(layout()->totalHeightForWidth(width()));  // as many lines as there are
        QDialog::open();
    }

private:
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
    Ask(window, text, view, [=](SheetCode_t code) {
        if (code == SheetCode_t::Agreed) {
            showAgreements(window, text, links, done);
        } else {
            done(SheetCode_t::Cancelled);
        }
    });
}

void showNotesAgreement(QWidget* window, const std::wstring& text, const std::wstring& notes,
                        std::function<void(SheetCode_t)> done) {
    auto* view = new QPlainTextEdit(Q(notes));
    view->setObjectName("mNotesView");
    view->setReadOnly(true);
    Ask(window, text, view, std::move(done));
}

void showMessage(QWidget* window, const std::wstring& title, const std::wstring& text) {
    auto* alert = new Alert(window, title, text);
    alert->addButton("ok", "OK", QDialogButtonBox::AcceptRole);
    alert->open();
}

void askToRetry(QWidget* window, const std::wstring& title, const std::wstring& text,
                std::function<void()> retry) {
    auto* alert = new Alert(window, title, text);
    alert->addButton("tryAgain", "Try Again", QDialogButtonBox::AcceptRole);
    alert->addButton("cancel", "Cancel", QDialogButtonBox::RejectRole);
    QObject::connect(alert, &QDialog::accepted, window, std::move(retry));
    alert->open();
}

}  // namespace app
