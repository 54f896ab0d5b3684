#include "firmwalder/window/sheets.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QMessageBox>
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
constexpr int cAlertWidth = 360;

// A licence, and whether the user agrees to it.
class SAGAgreementSheet : public QDialog {
public:
    SAGAgreementSheet(QWidget* window, const std::wstring& text, const std::wstring& link)
        : QDialog(window) {
        setObjectName("mAgreementSheet");
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowModality(Qt::WindowModal);
        auto* view = new HtmlView;
        view->setObjectName("mWebView");
        view->load(glo::StrReplaceOccurrences(link, L"http:", L"https:"));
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

QMessageBox* Alert(QWidget* window, const std::wstring& title, const std::wstring& text) {
    auto* alert =
        new QMessageBox(QMessageBox::Critical, {}, Q(title), QMessageBox::NoButton, window);
    alert->setObjectName("alert");
    alert->setTextFormat(Qt::PlainText);
    alert->setInformativeText(Q(text));
    alert->setAttribute(Qt::WA_DeleteOnClose);
    alert->setStyleSheet(QString("QLabel#qt_msgbox_label { font-weight: bold; min-width: %1px }")
                             .arg(Scaled(cAlertWidth, *alert)));
    return alert;
}

}  // namespace

void showAgreements(QWidget* window, const std::wstring& text, std::vector<std::wstring> links,
                    std::function<void(SheetCode_t)> done) {
    std::erase(links, std::wstring());  // software without a licence
    if (links.empty()) {
        done(SheetCode_t::Agreed);
        return;
    }
    auto* sheet = new SAGAgreementSheet(window, text, links.front());
    links.erase(links.begin());
    QObject::connect(sheet, &QDialog::finished, window, [=](int result) {
        if (result == QDialog::Accepted) {
            showAgreements(window, text, links, done);
        } else {
            done(SheetCode_t::Cancelled);
        }
    });
    sheet->open();
}

void showMessage(QWidget* window, const std::wstring& title, const std::wstring& text) {
    QMessageBox* alert = Alert(window, title, text);
    alert->addButton(Q(Text("OK")), QMessageBox::AcceptRole)->setObjectName("ok");
    alert->open();
}

void askToRetry(QWidget* window, const std::wstring& title, const std::wstring& text,
                std::function<void()> retry) {
    QMessageBox* alert = Alert(window, title, text);
    QPushButton* again = alert->addButton(Q(Text("Try Again")), QMessageBox::AcceptRole);
    again->setObjectName("tryAgain");
    alert->addButton(Q(Text("Cancel")), QMessageBox::RejectRole)->setObjectName("cancel");
    QObject::connect(alert, &QMessageBox::finished, window, [=] {
        if (alert->clickedButton() == again) {
            retry();
        }
    });
    alert->open();
}

}  // namespace app
