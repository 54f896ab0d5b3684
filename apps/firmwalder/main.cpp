#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "ERR/registered_products.h"
#include "base/metadata.h"
#include "base/shutdown.h"
#include "firmwalder/command_line.h"
#include "firmwalder/window/run_window.h"
#include "plat/crash.h"
#include "plat/process.h"
#include "plat/utf8.h"

namespace {

// Desktops pass an argument of their own.
bool IsStartedByDesktop(const std::vector<std::wstring>& words) {
    return words.size() < 2 || std::ranges::any_of(words, [](const std::wstring& word) {
               return word.find(L"-psn") != word.npos;
           });
}

}  // namespace

int main(int argc, char** argv) {
    plat::ProtectStreams();  // an installation goes on when nobody reads our output any more
    const auto& program = base::system::AppMetaData();
    plat::crash::Install(plat::ReadableUtf8(program.productName),
                         plat::ReadableUtf8(program.FormattedVersion()));
    err::ReportRegisteredProducts();

    std::vector<std::wstring> words;
    std::transform(argv, argv + argc, std::back_inserter(words), plat::ReadableWide);
    app::CommandLineProcessing commandLine;
    if (!IsStartedByDesktop(words)) {
        commandLine.handleArguments(words);
    }
    if (commandLine.checkIfUINeeded()) {
        return app::RunWindow(argc, argv, commandLine.argUnitId());
    }
    base::system::ShutDown();
    // A thread may still wait for a server: nothing is taken down under it.
    std::fflush(nullptr);
    std::_Exit(EXIT_SUCCESS);
}
