// The shared controls, worked by events that go in through their windows.
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>
#include <QtWidgets/qtestsupport_widgets.h>

#include <stdexcept>

#include "AFX/formatted_field.h"
#include "GUI/image_additions.h"
#include "GUI/tables/result_list.h"
#include "probe/commands.h"
#include "probe/widgets/control_sheet.h"
#include "probe/widgets/qt_application.h"
#include "support/lettered_grid.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

struct Key_t {
    const char* name;
    Qt::Key key;
};

constexpr Key_t cKeys[] = {{"up", Qt::Key_Up},         {"down", Qt::Key_Down},
                           {"left", Qt::Key_Left},     {"right", Qt::Key_Right},
                           {"return", Qt::Key_Return}, {"escape", Qt::Key_Escape}};

// Must come before events are sent: windowHandle() is null until a window has been created, and
// typed keys need an active window to find the widget with the focus. The wait ends after a time
// limit, and then the verb fails with a message instead of typing into nothing.
void Show(QWidget& window) {
    window.show();
    window.activateWindow();
    if (!QTest::qWaitForWindowActive(&window)) {
        throw std::runtime_error("the window does not get the keyboard");
    }
}

void Sheet(const Arguments_t& arguments, Answer_t& answer) {
    // Pixmaps, fonts and widgets need the application object, so this comes before anything else
    // of Qt.
    StartQt();
    if (!gui::writePngImageToPath(ControlSheet().toImage(),
                                  QString::fromStdWString(TextOf(arguments[0])))) {
        throw std::runtime_error("the sheet can't be written");
    }
    answer.Ok();
}

// Gives each formatter a maker of the same type, so that all fit one table of function pointers.
template <typename Formatter>
std::unique_ptr<afx::AFXGenericFormatter> Make() {
    return std::make_unique<Formatter>();
}

constexpr struct {
    const char* name;
    std::unique_ptr<afx::AFXGenericFormatter> (*make)();
} cFormatters[] = {
    {"distance", Make<afx::AFXDistanceFormatter>},   {"speed", Make<afx::AFXSpeedFormatter>},
    {"elevation", Make<afx::AFXElevationFormatter>}, {"geo", Make<afx::AFXDistanceFormatterGeo>},
    {"longitude", Make<afx::AFXLongitudeFormatter>}, {"integer", Make<afx::AFXIntegerFormatter>}};

// Answers one word, the formatted text. With a third argument two more follow: the text after
// typing, and the value after Return.
void Field(const Arguments_t& arguments, Answer_t& answer) {
    StartQt();
    afx::FormattedField_t field(RowOf(cFormatters, arguments[0]).make());
    field.setObjectValue(RealOf(arguments[1]));
    std::vector<std::string> fields{TextWord(field.text().toStdWString())};
    if (arguments.size() > 2) {
        Show(field);
        // Empties the field first, so that the typed text replaces the formatted number instead of
        // joining it.
        field.selectAll();
        QTest::keyClick(field.windowHandle(), Qt::Key_Backspace);
        // Typed one by one, so the field can turn down single characters: "12a3" leaves "123" in a
        // distance field. The character travels as the event's text, so no key code is needed.
        for (const QChar character : QString::fromStdWString(TextOf(arguments[2]))) {
            QTest::sendKeyEvent(QTest::Click, field.windowHandle(), Qt::Key_unknown,
                                QString(character), Qt::NoModifier);
        }
        fields.push_back(TextWord(field.text().toStdWString()));
        // The text is read before Return and the value after it, which shows both what was typed
        // and what the field made of it.
        QTest::keyClick(field.windowHandle(), Qt::Key_Return);
        fields.push_back(field.objectValue() ? NumberWord(*field.objectValue()) : "none");
    }
    answer.Line(fields);
}

// Takes modifiers, then one event: "ctrl+shift+click:4" has the parts ctrl, shift and click:4, and
// the last is the event.
void SendGridEvent(LetteredGrid_t& grid, const std::string& word) {
    const std::vector<std::string> parts = PartsOf(word, '+');
    RequireArguments(!parts.empty());
    Qt::KeyboardModifiers keys;
    for (const std::string& key : std::span(parts).first(parts.size() - 1)) {
        RequireArguments(key == "ctrl" || key == "shift");
        keys |= key == "ctrl" ? Qt::ControlModifier : Qt::ShiftModifier;
    }
    const std::vector<std::string> event = PartsOf(parts.back(), ':');
    // A word without a colon is one part and names a key. Clicks carry an item number and go on
    // below.
    if (event.size() != 2) {
        QTest::keyClick(grid.windowHandle(), RowOf(cKeys, parts.back()).key, keys);
        return;
    }
    const auto item = NumberOf<std::size_t>(event[1]);
    // An item must have a row before Reveal is asked for the point to click.
    RequireArguments((event[0] == "click" || event[0] == "double") &&
                     grid.rowForItemIndex(item) != gui::NSNotFound);
    QTest::mouseEvent(event[0] == "click" ? QTest::MouseClick : QTest::MouseDClick,
                      grid.windowHandle(), Qt::LeftButton, keys, grid.Reveal(item));
}

void Grid(const Arguments_t& arguments, Answer_t& answer) {
    constexpr int cMostColumns = 100;
    StartQt();
    // The upper limit also keeps the number within an int.
    LetteredGrid_t grid(static_cast<int>(SignedOf(arguments[0], 1, cMostColumns)),
                        NarrowTextOf(arguments[1]));
    Show(grid);
    for (const std::string& event : std::span(arguments).subspan(2)) {
        SendGridEvent(grid, event);
    }
    // Headers take a row of their own: "HabcdHe" in 3 columns is H, abc, d, H, e, which makes 5
    // rows.
    std::vector<std::string> fields{NumberWord(grid.rowCount())};
    for (const std::size_t item : grid.selectedItemIndexes().indexes()) {
        fields.push_back(NumberWord(item));
    }
    answer.Line(fields);
}

// Turns each call from the list into a line of the answer, in the order the calls arrive. It keeps
// a reference, so the answer must outlive it.
class ListOwner_t : public gui::GUIResultTableDelegateProtocol {
public:
    explicit ListOwner_t(Answer_t& answer) : mAnswer(answer) {}
    bool rowSelected(int row) override {
        mAnswer.Line("rowSelected", NumberWord(row));
        return true;
    }
    void moreSelected() override { mAnswer.Line("moreSelected"); }
    void userCanceled() override { mAnswer.Line("userCanceled"); }
    void upPressedOnFirstRow() override { mAnswer.Line("upPressedOnFirstRow"); }

private:
    Answer_t& mAnswer;
};

void List(const Arguments_t& arguments, Answer_t& answer) {
    StartQt();
    QWidget parent;
    // Stands before the list, which holds on to it, so that it is destroyed later.
    ListOwner_t owner(answer);
    gui::GUIResultTableViewController list(owner);
    // A count and a text, so the list gets that many rows with the same text.
    list.setValues(
        {NumberOf<unsigned short>(arguments[0]), QTextDocumentFragment::fromPlainText("Result")});
    Show(parent);
    list.showAtPoint({}, parent);
    list.makeTableFirstResponder();
    // Written before any key is sent, so the height comes ahead of the owner's messages.
    answer.Line(NumberWord(list.window().height()));
    for (const std::string& key : std::span(arguments).subspan(1)) {
        // The keys go to the parent's window, which Show has made active, not to the list's own.
        QTest::keyClick(parent.windowHandle(), RowOf(cKeys, key).key);
    }
}

constexpr Verb_t cVerbs[] = {
    {"control sheet", "PATH", "ok; a labelled PNG of the controls in their states", Sheet},
    {"control field", "KIND NUMBER [TEXT]",
     "the text shown; with TEXT typed in its place, also what the field holds and its value. KIND: "
     "distance, speed, elevation, geo, longitude or integer",
     Field},
    {"control grid", "COLUMNS ITEMS [EVENT…]",
     "the number of rows, then the selected items. ITEMS has a letter each, H for a header; EVENT: "
     "click:N, double:N, up, down, left or right, also after ctrl+ and shift+",
     Grid},
    {"control list", "COUNT [KEY…]",
     "a result list's height, then the messages to its owner. KEY: up, down, return or escape",
     List},
};

}  // namespace

std::span<const Verb_t> ControlVerbs() {
    return cVerbs;
}

}  // namespace probe
