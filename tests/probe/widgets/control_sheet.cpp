/*
 * Brings widgets, painted cells and small windows into chosen states and collects a labelled
 * picture of each on one large pixmap. ControlSheet hands a single Sheet_t to one Add function
 * after the other, and the order of these calls is the order on the sheet. Each function builds
 * its controls as locals and changes them between pictures; the sheet keeps pixmaps only, so the
 * controls may be gone when Picture paints the whole. Most pictures are taken at once, but the
 * navigation and the message box need a running event loop and start one themselves.
 */
#include "probe/widgets/control_sheet.h"

#include <QApplication>
#include <QFocusEvent>
#include <QHeaderView>
#include <QListWidget>
#include <QPushButton>
#include <QTableWidget>
#include <algorithm>
#include <functional>

#include "AFX/formatted_field.h"
#include "AFX/message_controller.h"
#include "AFX/utilities.h"
#include "GUI/additions/fit_alert.h"
#include "GUI/additions/resources.h"
#include "GUI/buttons/buttons.h"
#include "GUI/media/media_selection.h"
#include "GUI/media/scrubber.h"
#include "GUI/navigation/companions.h"
#include "GUI/navigation/navigation.h"
#include "GUI/painted/picture_views.h"
#include "GUI/painted/text_cells.h"
#include "GUI/symbols/waypoint_symbol_picker.h"
#include "GUI/tables/result_list.h"
#include "GUI/tables/row_views.h"
#include "GUI/views/base_views.h"
#include "GUI/windows/pop_up.h"
#include "GUI/windows/tips.h"
#include "support/lettered_grid.h"

namespace probe {

namespace {

using namespace gui;

// Pictures with a label each, in rows.
class Sheet_t {
public:
    // Places entries from left to right and starts a new row when the next would cross the right
    // margin. An entry is as wide as its picture or its label, whichever is wider, so that labels
    // don't run into each other.
    void Add(const QString& label, const QPixmap& picture) {
        // In logical units: at a device pixel ratio of 2, a pixmap of 200 by 100 pixels takes up
        // 100 by 50 here.
        const QSize size = picture.deviceIndependentSize().toSize();
        const int width = std::max(size.width(), QFontMetrics(QFont()).horizontalAdvance(label));
        // The limit is 1000 - 20 = 980: an entry 100 wide at x = 900 would end at 1000 and moves
        // down.
        if (mNext.x() + width > cWidth - cGap) {
            NewRow();
        }
        mEntries.push_back({label, picture, mNext});
        // The label's line of cGap lies above the picture and counts towards the height.
        mBottom = std::max(mBottom, mNext.y() + cGap + size.height());
        mNext.rx() += width + cGap;
    }
    // Takes the picture at once, so a caller may change the same control and add it again. Without
    // a valid size the control gets its size hint.
    void Add(const QString& label, QWidget& control, const QSize& size = {}) {
        control.resize(size.isValid() ? size : control.sizeHint());
        // Lets show() lay the control out as if visible, while no window appears. It has to be set
        // before show().
        control.setAttribute(Qt::WA_DontShowOnScreen);
        control.show();
        Add(label, control.grab());
    }
    // Begins below the lowest picture so far. A second call in a row changes nothing, as mBottom
    // only grows when an entry is added.
    void NewRow() { mNext = {cGap, mBottom + cGap}; }

    // Can only be painted at the end, since the height follows from the lowest entry.
    QPixmap Picture() const {
        return Painted({cWidth, mBottom + cGap}, [&](QPainter& painter) {
            for (const auto& [label, picture, place] : mEntries) {
                // The label may use the full sheet width and is not cut at its picture's edge. The
                // picture starts cGap lower, as Add reckoned.
                painter.drawText(QRect(place, QSize(cWidth, cGap)), 0, label);
                painter.drawPixmap(place + QPoint(0, cGap), picture);
            }
        });
    }

    // Gives a pixmap of the size in logical units, filled with the window colour, after `paint`
    // has drawn on it.
    static QPixmap Painted(const QSize& size, const std::function<void(QPainter&)>& paint) {
        QPixmap picture(size * qApp->devicePixelRatio());
        // Must be set before the painter begins, so that it draws in logical units: 160 by 100 at
        // a ratio of 2 is 320 by 200 pixels.
        picture.setDevicePixelRatio(qApp->devicePixelRatio());
        // A new pixmap has undefined content until it is filled.
        picture.fill(QPalette().window().color());
        QPainter painter(&picture);
        paint(painter);
        // Painting has to be over before the pixmap is handed out, and the painter would otherwise
        // live until after the return.
        painter.end();
        return picture;
    }

private:
    static constexpr int cWidth = 1000;
    // Serves as outer margin, as space between entries and as height of a label's line.
    static constexpr int cGap = 20;
    struct Entry_t {
        QString label;
        QPixmap picture;
        // The top left corner of the label, not of the picture.
        QPoint place;
    };

    std::vector<Entry_t> mEntries;
    // Where the next entry goes if it still fits into the row.
    QPoint mNext{cGap, cGap};
    // The lower edge of the lowest picture in all rows, without the margin.
    int mBottom = 0;
};

// A drawn landscape of 160 by 100, so that no image file is needed. Another sky colour tells two
// of them apart.
QPixmap Photo(const QColor& sky = {120, 180, 240}) {
    return Sheet_t::Painted({160, 100}, [&](QPainter& painter) {
        painter.fillRect(0, 0, 160, 100, sky);
        QPainterPath hills;
        hills.addPolygon(QPolygonF({{0, 100}, {55, 40}, {85, 75}, {110, 55}, {160, 100}}));
        PaintShape(painter, Rounded({95, 15, 20, 20}, 10), Qt::yellow);
        PaintShape(painter, hills, Qt::darkGreen);
    });
}

// Takes three pictures of one button, whose states are set in turn. It binds to a temporary, which
// lives until the call is over. setDown changes the look without a click being sent.
void AddStates(Sheet_t& sheet, const QString& label, QAbstractButton&& button, QSize size = {}) {
    sheet.Add(label, button, size);
    button.setDown(true);
    sheet.Add("pressed", button, size);
    button.setEnabled(false);
    sheet.Add("disabled", button, size);
}

void AddButtons(Sheet_t& sheet) {
    AddStates(sheet, "Dark button", GUICustomButton(std::make_unique<GUIDarkButtonCell>(), "Send"));
    AddStates(sheet, "Back", GUICustomButton(std::make_unique<GUIDarkBackButtonCell>(), "Back"));
    GUIHyperlinkButton link("Learn more");
    link.setHighlightFontColor(Qt::red);
    AddStates(sheet, "Link", std::move(link));
    AddStates(sheet, "Colour well", GUIDarkColorWell(), {44, 24});

    CustomPopUpButton_t popUp;
    popUp.cell = GUIDarkPopUpButtonCell();
    popUp.addItem("Hiking");
    sheet.Add("Pop-up", popUp, {100, 26});
    // The same control serves for both kinds; only this flag differs between the two pictures.
    popUp.cell.pullsDown = true;
    sheet.Add("Pull-down", popUp, {100, 26});
    popUp.setEnabled(false);
    sheet.Add("disabled", popUp, {100, 26});

    GUIDarkSegmentedControl segments;
    segments.cell = {White(0.4f), White(0.2f), QColor(70, 150, 230), QColor(20, 80, 160),
                     Qt::white};
    segments.addSegment("Map", 60);
    // One segment is checked, so that both looks stand side by side.
    segments.addSegment("List", 60).setChecked(true);
    segments.addSegment("Both", 60);
    sheet.Add("Segments", segments, {180, 24});
    segments.setEnabled(false);
    sheet.Add("disabled", segments, {180, 24});

    afx::AFX_PopUpCell cell;
    cell.addItem("Metres");
    sheet.Add("Pop-up cell", cell, {100, 24});
    sheet.Add("its own arrows", Sheet_t::Painted({60, 24}, [](QPainter& painter) {
                  afx::AFX_PopUpCell::drawArrows(painter, {0, 0, 30, 24}, false);
                  afx::AFX_PopUpCell::drawArrows(painter, {30, 0, 30, 24}, true);
              }));
}

// A divider needs a pane on either side, hence the two lists.
void AddSplitView(Sheet_t& sheet, const QString& label, PaintedSplitView_t&& split) {
    split.addWidget(new QListWidget);
    split.addWidget(new QListWidget);
    sheet.Add(label, split, {150, 60});
}

void AddPaintedViews(Sheet_t& sheet) {
    GUIGradientView gradient;
    gradient.setLook({.startColor = Qt::white,
                      .endColor = Qt::darkCyan,
                      .strokeColor = Qt::black,
                      .cornerRadius = 8});
    sheet.Add("Gradient", gradient, {80, 60});
    GUIRoundedRectBox box;
    box.fillColor = Qt::white;
    sheet.Add("Box", box, {80, 60});
    AddSplitView(sheet, "Gradient divider", GUIGradientSplitView());
    AddSplitView(sheet, "Flat divider", SplitViewFlatStyle());
    GUICircularProgressIndicator disc;
    sheet.Add("Empty", disc, {40, 40});
    // The disc takes a fraction, 0.35 for 35 %, whereas the bar below is given 35.
    disc.setPercentage(0.35f);
    sheet.Add("35 %", disc, {40, 40});
    CustomSquareProgressIndicator bar;
    bar.setValue(35);
    sheet.Add("Flat bar", bar, {120, 12});
    CustomScroller scroller(Qt::Horizontal);
    scroller.backgroundColor = gcOrange;
    sheet.Add("Scroller", scroller, {120, 14});
}

void AddPictureViews(Sheet_t& sheet) {
    GUIPhotoBox photo;
    photo.setHint("Drop a photo here");
    sheet.Add("Empty photo box", photo, {80, 80});
    photo.setImage(Photo());
    sheet.Add("with a photo", photo, {80, 80});
    GUISkewedMaskedView skewed;
    (new QLabel(&skewed))->setPixmap(Photo());
    sheet.Add("Skewed", skewed, {140, 80});
    GUISwipeView swipe;
    // The picture follows without an event loop in between, so it shows the swipe before it has
    // moved on.
    swipe.swipeImage(Photo(), Photo(gcOrange), eSwipeLeft);
    sheet.Add("Swipe, at its start", swipe, {128, 80});
}

void AddCells(Sheet_t& sheet) {
    const QPixmap icon =
        imageNamed("notif_icon_informative").scaledToHeight(16, Qt::SmoothTransformation);
    QListWidget list;
    list.setItemDelegate(new ProgressCellDelegate_t(&list));
    // These become rows 0 to 2, drawn by the delegate of the whole list.
    for (const int progress : {40, 70, 100}) {
        (new QListWidgetItem(&list))
            ->setData(Qt::DisplayRole,
                      QVariantMap{
                          {"NameKey", "Topo map"}, {"ProgressKey", progress}, {"ImageKey", icon}});
    }
    // Row 3 is the item added next. A delegate set for a row goes before that of the list.
    list.setItemDelegateForRow(3, new GUIImageAndTextCell(&list));
    (new QListWidgetItem("Image and text", &list))->setData(Qt::DecorationRole, icon);
    // Selects the row with 70, so that a selected cell is seen among the others.
    list.setCurrentRow(1);
    sheet.Add("Cells", list, {150, 80});

    sheet.Add("Rows", Sheet_t::Painted({120, 80}, [](QPainter& painter) {
                  using Row_t = GUIGroupedTableRowView;
                  for (const int type : {1, 2, 3}) {
                      const Row_t row(Row_t::Type_t{type}, Qt::white, gcOrange, gcGray, 6,
                                      Row_t::GridStyle_t::Dashed);
                      // The rows lie below each other, 19 high: type 3 starts at 2 * 19 = 38 and
                      // ends at 57, just above the single row drawn after the loop.
                      const QRect bounds(0, (type - 1) * 19, 120, 19);
                      // The middle row is drawn as selected, the outer two as plain background.
                      type == 2 ? row.drawSelectionInRect(painter, bounds)
                                : row.drawBackgroundInRect(painter, bounds);
                  }
                  GUITableRowView(Gradient_t{Qt::white, gcOrange}, gcGray, 6, {})
                      .drawSelectionInRect(painter, {1.5, 60.5, 117, 18});
              }));
}

// The field gets the bare number, and the formatter type alone decides what text it becomes.
template <typename Formatter>
void AddField(Sheet_t& sheet, const QString& label, double value) {
    afx::FormattedField_t field(std::make_unique<Formatter>());
    field.setObjectValue(value);
    sheet.Add(label, field, {100, 24});
}

void AddFields(Sheet_t& sheet) {
    AddField<afx::AFXDistanceFormatter>(sheet, "Distance", 5200);
    AddField<afx::AFXSpeedFormatter>(sheet, "Speed", 12);
    AddField<afx::AFXElevationFormatter>(sheet, "Elevation", 812);
    AddField<afx::AFXLongitudeFormatter>(sheet, "Longitude", -122.5);
    AddField<afx::AFXIntegerFormatter>(sheet, "Integer", 7);
    GUIEditableLabel label;
    label.setText("Sunday's walk");
    sheet.Add("Editable label", label);
    // Sent straight to the label, as it is in no active window that could give it the focus.
    // sendEvent returns after delivery, so the event can be a local and the next picture shows its
    // effect.
    QFocusEvent click(QEvent::FocusIn, Qt::MouseFocusReason);
    QApplication::sendEvent(&label, &click);
    sheet.Add("being edited", label);

    GUIFitAlertButton button;
    button.setTitle("Auf Aktualisierungen prüfen");
    button.doesFit = false;
    sheet.Add("Text too long", button, {110, 24});
    button.alertIsUp = true;
    sheet.Add("being reported", button, {110, 24});
}

void AddPopUps(Sheet_t& sheet) {
    GUIPopUpWindowController popUp(new QLabel("\n   A pop-up"), {100, 100, 110, 50}, {140, 170},
                                   nullptr, false);
    // Windows are grabbed directly, past the overload that resizes and shows a control, so they
    // keep the size their controller gave them.
    sheet.Add("Pop-up", popUp.window().grab());
    GUIPointerWindowController pointer("Look here", "Your device", {}, {}, 1, nullptr);
    sheet.Add("Pointer", pointer.window().grab());
    auto& tip = GUIMouseTipWindowController::sharedController();
    tip.showTipText("12.4 km");
    sheet.Add("Tip", tip.window().grab());
    // The tip's controller is shared and outlives this function, so the tip is called off once its
    // picture is taken.
    tip.cancelTipText();
    GUITextPopoverController text;
    // Attached to the pointer's window, which was declared earlier and so is destroyed after the
    // popover.
    text.showTextPopover("The device is nearly full. Remove a map to make room for this one.", {},
                         pointer.window(), Qt::BottomEdge, true);
    sheet.Add("Text popover", text.popover().grab());
}

void AddResultList(Sheet_t& sheet) {
    // Declared ahead of the list, which refers to it, and so destroyed after it.
    struct Owner_t : GUIResultTableDelegateProtocol {
        bool rowSelected(int) override { return true; }
        void upPressedOnFirstRow() override {}
    } owner;
    QWidget parent;
    GUIResultTableViewController list(owner);
    list.setHasYelpResults(true);
    list.setValues({QTextDocumentFragment::fromHtml("<b>Lake</b> View Camp Site"),
                    QTextDocumentFragment::fromHtml("<b>Lake</b>side Inn")});
    list.showAtPoint({}, parent);
    list.makeTableFirstResponder();
    sheet.Add("Result list", list.window().grab());
}

void AddNavigation(Sheet_t& sheet) {
    GUINavigationViewController navigation;
    auto* details = new QListWidget;
    details->addItem("The second view");
    navigation.push(*new QWidget, "Routes");
    navigation.push(*details, "Details");
    navigation.push(*new QWidget, "More");
    // Leaves "Details" in view with "Routes" before it, so the picture shows a view one can go
    // back from.
    navigation.pop();
    // The slide needs a running event loop. Waiting for twice its duration lets it come to an end
    // before the picture is taken.
    QEventLoop slide;
    QTimer::singleShot(2 * navigation.slideAnimationDuration, &slide, &QEventLoop::quit);
    slide.exec();
    sheet.Add("Navigation", navigation, {260, 95});
}

void AddGrid(Sheet_t& sheet) {
    LetteredGrid_t grid(3, "HabcdHe");
    // Headers count as items too: in "HabcdHe" index 0 is the first H, so 2 to 4 selects b, c and
    // d.
    grid.selectItemsInclusivelyFromIndex(2, 4);
    sheet.Add("Grid", grid, grid.size());
    sheet.Add("Drag image", CollectionTableView::overlayDragImage(Photo(), 12));
}

void AddMedia(Sheet_t& sheet) {
    GUIScrubber scrubber;
    scrubber.setValue(30);
    sheet.Add("Scrubber", scrubber, {130, 20});
    scrubber.cell.tickMarksVisible = false;
    scrubber.drawVideoGradient(45);
    sheet.Add("with a section", scrubber, {130, 20});
    scrubber.setSliderDown(true);
    sheet.Add("pressed", scrubber, {130, 20});
    GUIScrubber upright(Qt::Vertical);
    upright.setValue(30);
    sheet.Add("upright", upright, {20, 120});

    struct Owner_t : GUIMediaSelectionProtocol {
        void mediaSelected(const GUIIKPhoto&) override {}
    } owner;
    const auto photo = std::make_shared<GUIIKPhoto>("", "", "Summit", "12 May");
    photo->setImage(Photo().toImage());
    // The second photo gets no image, which shows what such an entry looks like beside a complete
    // one.
    GUIMediaSelectionViewController selection(
        {photo, std::make_shared<GUIIKPhoto>("", "", "Unreadable", "")}, owner);
    sheet.Add("Media selection", selection, {250, 120});
}

void AddSymbolPicker(Sheet_t& sheet) {
    struct Owner_t : UDBSymbolPickerListener_t {
        void waypointSymbolSelected() override {}
        void waypointSymbolCancelled() override {}
    } owner;
    UDBWaypointSymbolPicker picker(owner, nullptr);
    // Found by its type, so the picker must hold a QTableWidget.
    auto& matrix = *picker.findChild<QTableWidget*>();
    picker.showWindow();
    // Makes room for all rows without scrolling: ten rows of 30 and a frame of 1 give 300 + 2 =
    // 302. It comes before minimumSizeHint is asked below, so that the size can take it into
    // account.
    matrix.setMinimumHeight(matrix.verticalHeader()->length() + 2 * matrix.frameWidth());
    sheet.NewRow();
    sheet.Add("Symbol picker", picker, picker.minimumSizeHint());
}

void AddMessage(Sheet_t& sheet) {
    // runModal blocks until the box is closed, so this is queued beforehand and runs inside the
    // box's own event loop. It takes the picture and then clicks a button; without that click the
    // call would not return.
    QTimer::singleShot(0, [&sheet] {
        QWidget& window = *QApplication::activeModalWidget();
        sheet.Add("Message", window.grab());
        // The first push button found will do, as the answer is not used.
        window.findChild<QPushButton*>()->click();
    });
    afx::AFXDontShowAgainMsgController(
        "SheetMessage", {.text = "This route leaves the installed maps. Send it all the same?",
                         .button2 = "Cancel",
                         .image = imageNamed("notif_icon_informative")})
        .runModal();
}

}  // namespace

QPixmap ControlSheet() {
    Sheet_t sheet;
    // Works because the functions all have the same signature; a new one must take just the sheet.
    for (const auto add :
         {AddButtons, AddPaintedViews, AddPictureViews, AddCells, AddFields, AddPopUps,
          AddResultList, AddNavigation, AddMessage, AddGrid, AddMedia, AddSymbolPicker}) {
        add(sheet);
    }
    return sheet.Picture();
}

}  // namespace probe
