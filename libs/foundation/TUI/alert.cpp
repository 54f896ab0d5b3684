/*
 * Turns a question with a style or with the caller's own titles into a win::Question_t, has the
 * current desktop show it, and turns the index that comes back into a result. Style questions go
 * through AnswerTo, which maps the index to a tui::Answer_t; questions with own titles go through
 * GUISmartAlert, whose result is a position. Both paths end in ChosenButton, which holds the
 * desktop to the buttons it was given.
 */
#include "TUI/alert.h"

#include <algorithm>
#include <iterator>

#include "TUI/message_box.h"
#include "WIN/desktop.h"
#include "base/except.h"
#include "base/resource.h"

namespace gui {

namespace {

using Buttons_t = std::vector<tui::Answer_t>;

constexpr base::string::TextTable_t Text("crl");

std::wstring TitleOf(tui::Answer_t button) {
    switch (button) {
        case tui::Ok:
            return Text("IDS_CRL_OK");
        case tui::Cancel:
            return Text("IDS_CRL_CANCEL");
        case tui::Yes:
            return Text("IDS_CRL_YES");
        case tui::No:
            return Text("IDS_CRL_NO");
        default:
            base::Unreachable();
    }
}

// Refuses a default button beyond the end of the set: gcYesNo passes with 0x100 but not with
// 0x200, while gcOk passes with any. ButtonsOf therefore meets only combinations that it has a
// case for.
Buttons_t OfferedButtons(unsigned int style) {
    const unsigned int set = style & tui::gcButtonSetBits;
    const unsigned int defaultButton = style & tui::gcDefaultButtonBits;
    const bool hasTwo = set == tui::gcOkCancel || set == tui::gcYesNo;
    const bool isOffered = set == tui::gcOk || (hasTwo && defaultButton <= tui::gcSecondButton) ||
                           (set == tui::gcYesNoCancel && defaultButton <= tui::gcThirdButton);
    if (!isOffered) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return tui::ButtonsOf(style);
}

// The index comes from a replaceable desktop, so it is checked before a caller uses it on its own
// list. With no buttons, every index throws.
std::size_t ChosenButton(const win::Question_t& question) {
    const std::size_t index = win::Desktop().Ask(question);
    if (index >= question.buttons.size()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return index;
}

// Titles are appended in the order of the buttons, so an index into one list fits the other: with
// Yes, Cancel, No, index 2 gives No, which is 7. The question must arrive without buttons, or the
// two would be out of step.
unsigned int AnswerTo(win::Question_t question, const Buttons_t& buttons) {
    std::ranges::transform(buttons, std::back_inserter(question.buttons), TitleOf);
    question.escapeButton = tui::EscapeButton(buttons);
    return buttons[ChosenButton(question)];
}

}  // namespace

unsigned int Tell(const std::wstring& text) {
    return Ask(text, tui::gcOk);
}

unsigned int Ask(const std::wstring& text) {
    return Ask(text, tui::gcOkCancel);
}

unsigned int Ask(const std::wstring& text, unsigned int style) {
    const unsigned int set = style & tui::gcButtonSetBits;
    // ButtonsOf would put No before Cancel, hence the list written out here. Passing on the masked
    // set drops the default button: 0x201 becomes 1 and gives OK, Cancel instead of throwing.
    return AnswerTo({.message = text}, set == tui::gcYesNoCancel
                                           ? Buttons_t{tui::Yes, tui::Cancel, tui::No}
                                           : OfferedButtons(set));
}

unsigned int Ask(const std::wstring& message, const std::wstring& informativeText,
                 const std::wstring& defaultButton, const std::wstring& alternateButton,
                 const std::wstring& otherButton) {
    const auto alert = GUISmartAlert::alertWithMessageText(message, defaultButton, alternateButton,
                                                           otherButton, informativeText);
    // Takes off the offset that runModal adds, so 1002 becomes 2.
    return static_cast<unsigned int>(alert.runModal() - gcFirstButtonReturn);
}

// The caption becomes the headline and the text its details. The icon is a warning whatever the
// style's icon bits say.
unsigned int MessageBox(const void* /*owner*/, const std::wstring& text,
                        const std::wstring& caption, unsigned int style, double timeoutSeconds) {
    return AnswerTo({.message = caption,
                     .details = text,
                     .icon = win::Icon_t::Warning,
                     .timeout = std::chrono::duration<double>(timeoutSeconds)},
                    OfferedButtons(style));
}

GUISmartAlert GUISmartAlert::alertWithMessageText(const std::wstring& message,
                                                  const std::wstring& defaultButton,
                                                  const std::wstring& alternateButton,
                                                  const std::wstring& otherButton,
                                                  const std::wstring& informativeText) {
    std::vector<std::wstring> titles{defaultButton.empty() ? TitleOf(tui::Ok) : defaultButton,
                                     alternateButton, otherButton};
    // Without an empty title, find gives end() and nothing is erased. This must come before
    // EscapeButton below, whose index has to fit the titles that remain.
    titles.erase(std::ranges::find(titles, std::wstring()), titles.end());
    GUISmartAlert made;
    made.mAlert = {.message = message,
                   .details = informativeText,
                   .buttons = titles,
                   .escapeButton = EscapeButton(titles)};
    return made;
}

long GUISmartAlert::runModal() const {
    return gcFirstButtonReturn + static_cast<long>(ChosenButton(mAlert));
}

// Titles are compared with the texts of TitleOf; a title that is neither Cancel nor No becomes
// None, which the search passes over. Each title keeps its place, so Save, Cancel, Discard gives
// 1.
std::optional<std::size_t> EscapeButton(const std::vector<std::wstring>& titles) {
    Buttons_t meanings;
    for (const std::wstring& title : titles) {
        const tui::Answer_t otherwise = title == TitleOf(tui::No) ? tui::No : tui::None;
        meanings.push_back(title == TitleOf(tui::Cancel) ? tui::Cancel : otherwise);
    }
    return tui::EscapeButton(meanings);
}

}  // namespace gui
