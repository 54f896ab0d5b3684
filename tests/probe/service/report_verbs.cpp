// Error reports.
#include "ERR/crash_log.h"
#include "ERR/error_reporter.h"
#include "GLO/exception.h"
#include "plat/fs.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Makes error reports and sends them: one verb writes a report with attached files, one turns the
// newest crash log into a report, and one posts a report. Each starts with the path of the report,
// so what one command has written another can send. Writing takes its attachments from the third
// word on and has none if there are only two.
void ReportWrite(const Arguments_t& arguments, Answer_t& answer) {
    err::Attachments_t attachments;
    for (std::size_t i = 2; i < arguments.size(); ++i) {
        attachments.push_back({{}, TextOf(arguments[i])});
    }
    const err::ClientError_t error(__FILE__, __LINE__, TextOf(arguments[1]), {}, attachments);
    // The result is an error code, which counts as true when the writing failed; the message then
    // becomes the command's error.
    if (const auto failure = plat::fs::WriteFile(NarrowTextOf(arguments[0]), error.Xml())) {
        throw glo::Exception_t(__FILE__, __LINE__, failure.message());
    }
    answer.Ok();
}

void ReportCrash(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TruthWord(err::WriteCrashReport(err::NewestCrashLog(), {}, TextOf(arguments[0]))));
}

void ReportSend(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TruthWord(err::PostReport(TextOf(arguments[0]), err::ReportSubject(), true)));
}

constexpr Verb_t cVerbs[] = {
    {"report write", "PATH TEXT [FILE…]", "ok; an error report with attached files", ReportWrite},
    {"report crash", "PATH", "whether there was a crash, which is now a report", ReportCrash},
    {"report send", "PATH", "whether the report arrived; it is removed", ReportSend},
};

}  // namespace

std::span<const Verb_t> ReportVerbs() {
    return cVerbs;
}

}  // namespace probe
