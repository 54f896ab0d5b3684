// Calls one library service a command. Try `probe help`.
#include <cstdio>
#include <iostream>

#include "ART/routers/adventure_routes.h"
#include "ERR/registered_products.h"
#include "MPL/start.h"
#include "PRO/profile_manager.h"
#include "base/metadata.h"
#include "base/shutdown.h"
#include "plat/crash.h"
#include "plat/process.h"
#include "plat/utf8.h"
#include "probe/commands.h"

namespace {

void RunLine(const std::string& line) {
    try {
        const auto words = probe::SplitWords(line);
        if (words.empty()) {
            return;
        }
        probe::RunCommand(words, true);
    } catch (const probe::WrongArguments_t&) {
        // SplitWords fails on an open quote; answering here lets the session go on with the next
        // line.
        probe::Answer_t().Line("error", "usage", "a quote is not closed");
    }
    // The empty line ends an answer, and the flush hands it at once to a reader that waits for it
    // before sending more. A line without words has returned above and gets neither.
    std::puts("");
    std::fflush(stdout);
}

int Run(const std::vector<std::string>& words) {
    if (words.size() == 1 && words[0] == "-") {
        for (std::string line; std::getline(std::cin, line);) {
            RunLine(line);
        }
        // A session ends with 0 whatever its commands answered, while a single command passes on
        // its own status.
        return 0;
    }
    const auto status =
        probe::RunCommand(words.empty() ? std::vector<std::string>{"help"} : words, false);
    return static_cast<int>(status);
}

}  // namespace

int main(int argc, char** argv) {
    plat::ProtectStreams();
    const auto& program = base::system::AppMetaData();
    plat::crash::Install(plat::ReadableUtf8(program.productName),
                         plat::ReadableUtf8(program.FormattedVersion()));
    err::ReportRegisteredProducts();
    pro::UseManagerForRoutes();
    mpl::Start();
    art::CalculateRoutesOfAdventures();
    // Skips the program's name. The status is kept so that the shutdown can run before it is
    // returned.
    const int status = Run({argv + 1, argv + argc});
    base::system::ShutDown();
    return status;
}
