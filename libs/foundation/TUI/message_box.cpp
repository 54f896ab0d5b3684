/*
 * Decodes the flags of a question into ordered buttons, their texts, an icon and the button for
 * Escape, and answers questions where there is no window. ButtonsOf puts the default button first,
 * which lets ConsoleMessageBox_t answer with the front of the list. DummyMessageBox_t looks at
 * neither question nor flags.
 */
#include "TUI/message_box.h"

#include <algorithm>
#include <cstdio>

#include "base/except.h"
#include "base/resource.h"
#include "plat/utf8.h"

namespace tui {

namespace {

// None has no text, so it leaves the switch and reaches the throw, as would a value outside the
// enum.
const char* TextKey(Answer_t button) {
    switch (button) {
        case Answer_t::Ok:
            return "IDS_TUI_1";
        case Answer_t::Cancel:
            return "cancel";
        case Answer_t::Abort:
            return "abort";
        case Answer_t::Retry:
            return "retry";
        case Answer_t::Ignore:
            return "ignore";
        case Answer_t::Yes:
            return "yes";
        case Answer_t::No:
            return "no";
        case Answer_t::None:
            break;
    }
    throw base::except::Assert_t(__FILE__, __LINE__);
}

}  // namespace

std::vector<Answer_t> ButtonsOf(std::uint32_t flags) {
    const std::uint32_t set = flags & gcButtonSetBits;
    // A lone OK is the default whatever the default button bits say, so 0x300 is accepted for it.
    if (set == gcOk) {
        return {Ok};
    }
    // Set and default button are matched as one number without the icon: 0x134 becomes 0x104 and
    // gives No, Yes. A new set needs a case for each default button it allows.
    switch (set | (flags & gcDefaultButtonBits)) {
        case gcOkCancel:
            return {Ok, Cancel};
        case gcOkCancel | gcSecondButton:
            return {Cancel, Ok};
        case gcAbortRetryIgnore:
            return {Abort, Retry, Ignore};
        case gcAbortRetryIgnore | gcSecondButton:
            return {Retry, Abort, Ignore};
        case gcAbortRetryIgnore | gcThirdButton:
            return {Ignore, Abort, Retry};
        case gcYesNoCancel:
            return {Yes, No, Cancel};
        case gcYesNoCancel | gcSecondButton:
            return {No, Yes, Cancel};
        case gcYesNoCancel | gcThirdButton:
            return {Cancel, Yes, No};
        case gcYesNo:
            return {Yes, No};
        case gcYesNo | gcSecondButton:
            return {No, Yes};
        case gcRetryCancel:
            return {Retry, Cancel};
        case gcRetryCancel | gcSecondButton:
            return {Cancel, Retry};
        default:
            throw base::except::Assert_t(__FILE__, __LINE__);
    }
}

std::wstring ButtonText(Answer_t button) {
    return base::string::GetWResource("tui", TextKey(button), __FILE__, __LINE__);
}

win::Icon_t IconOf(std::uint32_t flags) {
    // The icon bits are compared as a whole, because gcWarning (0x30) contains the bits of both
    // gcStop and gcQuestion. gcQuestion ends in the default case.
    switch (flags & gcIconBits) {
        case gcStop:
            return win::Icon_t::Stop;
        case gcWarning:
            return win::Icon_t::Warning;
        default:
            return win::Icon_t::Information;
    }
}

std::optional<std::size_t> EscapeButton(const std::vector<Answer_t>& buttons) {
    // The outer loop runs over the refusals, so Cancel wins even where No stands before it: No,
    // Yes, Cancel gives 2. OK alone gives no index.
    for (const Answer_t refusal : {Cancel, No}) {
        if (const auto found = std::ranges::find(buttons, refusal); found != buttons.end()) {
            return found - buttons.begin();
        }
    }
    return std::nullopt;
}

int DummyMessageBox_t::Ask(const std::wstring&, std::uint32_t) {
    return Answer_t::None;
}

DummyMessageBox_t& DummyMessageBox() {
    static DummyMessageBox_t box;
    return box;
}

int ConsoleMessageBox_t::Ask(const std::wstring& question, std::uint32_t flags) {
    // Decoding comes before writing, so flags that ButtonsOf refuses leave no output.
    const Answer_t answer = ButtonsOf(flags).front();
    std::fprintf(stderr, "%s\n", plat::ReadableUtf8(question).c_str());
    return answer;
}

}  // namespace tui
