/*
 * Holds the current desktop object, through which library code opens files and links and asks
 * questions, and defines the default one for programs without a window. The free functions prepare
 * their arguments and pass them to Desktop(), so a desktop set with SetDesktop receives their
 * calls. The default starts other programs to open things, waiting a limited time for them, and
 * answers a question at once with the first button.
 */
#include "WIN/desktop.h"

#include <chrono>
#include <cstdio>
#include <vector>

#include "GLO/text.h"
#include "GLO/uri.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"
#include "base/string.h"
#include "plat/file_manager.h"
#include "plat/process.h"
#include "plat/utf8.h"

namespace win {

namespace {

// The tool knows soon when it has no program to open something with. Some desktops let it run as
// long as that program does.
constexpr std::chrono::milliseconds cPatience(2000);

// The status starts at 0, so a program counts as started unless RunProgram reports a failure or
// sets another status.
bool Start(const std::vector<std::string>& command) {
    int status = 0;
    return !plat::RunProgram(command, status, cPatience) && status == 0;
}

// The pointer is never null, which lets Desktop() dereference it unchecked. The holder is never
// destroyed and so stays usable while the program ends.
std::unique_ptr<Desktop_t>& CurrentDesktop() {
    static auto& desktop = *new std::unique_ptr<Desktop_t>(new Desktop_t);
    return desktop;
}

// Several addresses are separated by commas.
std::wstring EscapedAddress(const std::wstring& address) {
    // The whole address is encoded first; then only the at sign and the comma are put back, as
    // they separate the parts of an address list.
    std::wstring escaped = base::network::UriEncodeParam(address);
    escaped = glo::StrReplaceOccurrences(escaped, L"%40", L"@");
    return glo::StrReplaceOccurrences(escaped, L"%2C", L",");
}

}  // namespace

bool Desktop_t::Open(const std::wstring& target) {
    return Start({"xdg-open", glo::string(target, gcEncodingUtf8)});
}

bool Desktop_t::OpenWith(const std::wstring& application, const std::wstring& path) {
    return Start({base::file::SystemPath(application), base::file::SystemPath(path)});
}

bool Desktop_t::Reveal(const std::wstring& item, const std::wstring& folder) {
    // The folder is opened only when the file manager could not show the item itself.
    return plat::ShowInFileManager(plat::ReadableUtf8(glo::FileUrl(item))) || Open(folder);
}

// Writes the message, then the details, leaving out whichever is empty. The buttons are not looked
// at, so 0 comes back even for an empty list.
std::size_t Desktop_t::Ask(const Question_t& question) {
    for (const std::wstring& text : {question.message, question.details}) {
        if (!text.empty()) {
            std::fprintf(stderr, "%s\n", plat::ReadableUtf8(text).c_str());
        }
    }
    return 0;
}

void Desktop_t::ShowAlert(const std::wstring& message, const std::wstring& details,
                          const std::wstring& button) {
    // Goes through the virtual Ask, so a desktop that overrides only Ask shows alerts too. With
    // one button the result says nothing and is dropped.
    Ask({.message = message, .details = details, .buttons = {button}, .icon = Icon_t::Warning});
}

Desktop_t& Desktop() {
    return *CurrentDesktop();
}

// The former desktop is destroyed here, so a reference taken from Desktop() must not be kept
// across this call. Null brings back the default.
void SetDesktop(std::unique_ptr<Desktop_t> desktop) {
    CurrentDesktop() = desktop ? std::move(desktop) : std::make_unique<Desktop_t>();
}

QWidget* MainWindow() {
    return Desktop().MainWindow();
}

bool IsAppModal() {
    return Desktop().IsAppModal();
}

float MainScreenScaleFactor() {
    return Desktop().MainScreenScaleFactor();
}

bool OpenFile(const std::wstring& path, const std::wstring& application, bool deactivate) {
    constexpr int cRead = 4;
    // An unreadable file ends the call before any program is started.
    if (!base::file::IsFilePathAccessible(path, cRead)) {
        return false;
    }
    const bool opened =
        application.empty() ? Desktop().Open(path) : Desktop().OpenWith(application, path);
    // A failed start leaves the application active.
    if (opened && deactivate) {
        Desktop().Deactivate();
    }
    return opened;
}

bool OpenLink(const std::wstring& link) {
    const bool namesScheme = link.find(L"://") != link.npos;
    return Desktop().Open(namesScheme ? link : L"http://" + link);
}

bool SendEmail(const std::wstring& address, const std::wstring& subject, const std::wstring& body) {
    return Desktop().Open(L"mailto:" + EscapedAddress(address) + L"?subject=" +
                          base::network::UriEncodeParam(subject) + L"&body=" +
                          base::network::UriEncodeParam(body));
}

}  // namespace win
