/*
 * Builds two modal dialogs: one asks what to do with an error report, the other points to the web
 * site. Both share a frame that scrolls its contents, keeps the buttons below them and closes by a
 * click on one of these. They open without blocking; the click accepts the dialog and then calls
 * the caller's function, and the dialog deletes itself.
 */
#include "firmwalder/window/error_report_window.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>
#include <algorithm>

#include "GUI/widget_additions.h"
#include "USG/analytics_collector.h"
#include "base/resource.h"
#include "base/settings.h"
#include "firmwalder/window/pages.h"

namespace app {

namespace {

constexpr char cFrame[] = "TSErrorReportController";
constexpr int cWidth = 460;
constexpr int cDescriptionHeight = 100;

constexpr base::string::TextTable_t ArvineText("Arvine");

// Can only be left through its buttons.
class ReportDialog : public QDialog {
public:
    explicit ReportDialog(QWidget* window)
        : QDialog(window, Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint),
          mLayout(new QVBoxLayout),
          mButtons(new QDialogButtonBox) {
        setAttribute(Qt::WA_DeleteOnClose);
        setWindowTitle(Q(ArvineText("error_detected")));
        // The width comes first, because the height of wrapped texts depends on it. The height is
        // worked out in open(), when the contents are there.
        resize(ScaledWidth(cWidth, *this), 0);
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(new Scrolled(mLayout));
        layout->addWidget(mButtons);
    }
    // Escape and a request to close the window both end here. Doing nothing keeps the dialog open,
    // so the caller gets an answer and not silence.
    void reject() override {}

    void add(QWidget* widget) { mLayout->addWidget(widget); }
    QPushButton* addButton(const char* name, const char* key) {
        // A button of this role closes nothing by itself; its click handler has to call accept().
        auto* button = mButtons->addButton(Q(ArvineText(key)), QDialogButtonBox::ActionRole);
        button->setObjectName(name);
        return button;
    }
    void open() override {
        // Must run after the widgets are added and a remembered geometry is restored, as both
        // change the height needed. If the texts need 900 pixels and the screen has room for 700,
        // the minimum is 700.
        setMinimumHeight(
            std::min(layout()->totalHeightForWidth(width()),  // as many lines as needed
                     RoomOnScreen(*this).height()));
        QDialog::open();
    }

private:
    QVBoxLayout* mLayout;
    QDialogButtonBox* mButtons;
};

}  // namespace

void showErrorReport(QWidget* window, const ReportOffer_t& offer,
                     std::function<void(ReportChoice_t, const std::wstring& description)> done) {
    auto* dialog = new ReportDialog(window);
    dialog->setObjectName(cFrame);
    if (!offer.errorDescription.empty()) {
        dialog->add(Label("mErrorDescriptionTextField", offer.errorDescription));
    }
    dialog->add(Title("mReportErrorMsg",
                      ArvineText(offer.isAboutCrash ? "report_crash_msg" : "report_error_msg")));
    dialog->add(Label("mUserDescriptionLabel", ArvineText("problem_description")));
    auto* description = new QPlainTextEdit;
    description->setObjectName("mUserDescription");
    description->setAccessibleName(Q(ArvineText("problem_description")));
    // The Tab key leads on to the buttons and is not typed into the text.
    description->setTabChangesFocus(true);
    description->setMinimumHeight(Scaled(cDescriptionHeight, *description));
    dialog->add(description);
    const auto add = [&](const char* name, const char* key, ReportChoice_t choice) {
        // The click comes after this function has returned, so the handler copies what it uses.
        // The outer lambda may hold references, as it is called only below.
        QObject::connect(dialog->addButton(name, key), &QPushButton::clicked, dialog, [=] {
            base::settings::SetString(cFrame, dialog->saveGeometry().toBase64().toStdString());
            // Accepting deletes the dialog later, from the event loop, so the description can
            // still be read in the next statement.
            dialog->accept();
            done(choice, description->toPlainText().toStdWString());
        });
    };
    add("mReportButton", "report", ReportChoice_t::Report);
    if (offer.canWait) {
        add("mReportLaterButton", "report_later", ReportChoice_t::ReportLater);
    }
    add("mDontReportButton", "dont_report", ReportChoice_t::DontReport);
    const std::string frame = base::settings::GetString(cFrame, {});
    // Without remembered bytes restoreGeometry changes nothing, and the width from the constructor
    // stays.
    dialog->restoreGeometry(QByteArray::fromBase64(QByteArray::fromStdString(frame)));
    dialog->open();
}

void showUpdatesNotice(QWidget* window, std::function<void()> done) {
    auto* dialog = new ReportDialog(window);
    dialog->setObjectName("mUpdatesNotifyWindow");
    dialog->add(Title("mUpdatesNotifyMsg", ArvineText("software_out_of_date")));
    const QString address = Q(usg::WebSiteRoot());
    auto* link = new QLabel(gui::hyperlinkWithURL(address, address));
    link->setObjectName("mUrlTextField");
    link->setOpenExternalLinks(true);
    dialog->add(link);
    QObject::connect(dialog->addButton("mUpdatesNotifyOkButton", "ok"), &QPushButton::clicked,
                     dialog, [=] {
                         dialog->accept();
                         done();
                     });
    dialog->open();
}

}  // namespace app
