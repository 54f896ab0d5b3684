#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "WIN/question.h"

// How library code asks the user something.
//
//     if (box.Ask(question, tui::gcYesNo | tui::gcWarning) == tui::Yes) { ... }
namespace tui {

// The flags of a question are the sum of a set of buttons, an icon and the default button. Other
// combinations than those of `ButtonsOf` are a mistake of the caller.
inline constexpr std::uint32_t gcOk = 0;
inline constexpr std::uint32_t gcOkCancel = 1;
inline constexpr std::uint32_t gcAbortRetryIgnore = 2;
inline constexpr std::uint32_t gcYesNoCancel = 3;
inline constexpr std::uint32_t gcYesNo = 4;
inline constexpr std::uint32_t gcRetryCancel = 5;

inline constexpr std::uint32_t gcStop = 0x10;
inline constexpr std::uint32_t gcQuestion = 0x20;
inline constexpr std::uint32_t gcWarning = 0x30;
inline constexpr std::uint32_t gcInformation = 0x40;

inline constexpr std::uint32_t gcSecondButton = 0x100;
inline constexpr std::uint32_t gcThirdButton = 0x200;

inline constexpr std::uint32_t gcButtonSetBits = 0xF;
inline constexpr std::uint32_t gcIconBits = 0xF0;
inline constexpr std::uint32_t gcDefaultButtonBits = 0xF00;

enum Answer_t : int {
    None = 0,
    Ok = 1,
    Cancel = 2,
    Abort = 3,
    Retry = 4,
    Ignore = 5,
    Yes = 6,
    No = 7
};

class MessageBoxIntf_t {
public:
    virtual ~MessageBoxIntf_t() = default;
    // Shows the question and waits for the answer.
    virtual int Ask(const std::wstring& question, std::uint32_t flags) = 0;
};

// The buttons in the order in which they are shown; the first is the default.
std::vector<Answer_t> ButtonsOf(std::uint32_t flags);
std::wstring ButtonText(Answer_t button);
win::Icon_t IconOf(std::uint32_t flags);
// The index of the button that Escape stands for: Cancel, else No.
std::optional<std::size_t> EscapeButton(const std::vector<Answer_t>& buttons);

// For callers that must not ask: shows nothing and answers 0.
class DummyMessageBox_t : public MessageBoxIntf_t {
public:
    int Ask(const std::wstring& question, std::uint32_t flags) override;
};
DummyMessageBox_t& DummyMessageBox();

// For programs without a window: writes the question to the standard error output and answers with
// the default button.
class ConsoleMessageBox_t : public MessageBoxIntf_t {
public:
    int Ask(const std::wstring& question, std::uint32_t flags) override;
};

}  // namespace tui
