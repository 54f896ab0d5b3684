#pragma once

#include <optional>
#include <string>
#include <vector>

#include "WIN/question.h"

// Questions for code that was handed no message box. Any thread may ask, and waits for the answer.
// Without a window the text goes to the standard error output and the first button answers at once.
//
// Styles and results are those of TUI/message_box.h: `Ask(text, tui::gcYesNo) == tui::Yes`. Only
// OK, OK/Cancel, Yes/No and Yes/No/Cancel are offered; any other set of buttons throws
// base::except::OutOfRange_t before anything is shown.
namespace gui {

unsigned int Tell(const std::wstring& text);  // OK
unsigned int Ask(const std::wstring& text);   // OK and Cancel
// Only the style's set of buttons counts. Three stand in the order Yes, Cancel, No.
unsigned int Ask(const std::wstring& text, unsigned int style);
// Asks with buttons of the caller's, as GUISmartAlert has them. Gives the index of the one chosen.
unsigned int Ask(const std::wstring& message, const std::wstring& informativeText,
                 const std::wstring& defaultButton, const std::wstring& alternateButton,
                 const std::wstring& otherButton);

// A warning whose style also names the default button. That one answers when the time is up;
// 0 seconds wait for ever.
unsigned int MessageBox(const void* owner, const std::wstring& text, const std::wstring& caption,
                        unsigned int style, double timeoutSeconds);

// What running an alert gives for its first button; the others count on from there.
inline constexpr long gcFirstButtonReturn = 1000;

// An alert with up to three buttons. Escape stands for the one titled Cancel, else No.
class GUISmartAlert {
public:
    // An empty default button is titled OK. An empty alternate button is left out, and the other
    // button with it.
    static GUISmartAlert alertWithMessageText(const std::wstring& message,
                                              const std::wstring& defaultButton,
                                              const std::wstring& alternateButton,
                                              const std::wstring& otherButton,
                                              const std::wstring& informativeText);

    const win::Question_t& alert() const { return mAlert; }
    long runModal() const;

private:
    win::Question_t mAlert;
};

// The index of the button that Escape stands for: the one titled Cancel, else No, in the user's
// language.
std::optional<std::size_t> EscapeButton(const std::vector<std::wstring>& titles);

}  // namespace gui
