/*
 * Finds out from the update server whether usage may be reported. Each question runs on a detached
 * thread and leaves its result in a shared future, which AllowAppAnalytics waits for and
 * GetUpdateListSize evaluates. An answer without files means yes; an offer, a failure or too long
 * a wait means no.
 */
#include "USG/report_controller.h"

#include <chrono>

#include "UPD/exception.h"
#include "UPD/server_session.h"
#include "WIN/debug_server.h"
#include "base/metadata.h"
#include "plat/thread.h"
#include "plat/utf8.h"

namespace usg {

namespace {

constexpr std::chrono::seconds cPatience(10);

// Only the first character is replaced: 006-B2413-00 would give A06-B2413-00.
std::wstring ReporterPartNumber() {
    std::wstring partNumber = base::system::AppMetaData().partNumber;
    return L"A" + partNumber.erase(0, 1);
}

}  // namespace

AppUsageReportController_t::AppUsageReportController_t()
    : AppUsageReportController_t(ReporterPartNumber()) {}

AppUsageReportController_t::AppUsageReportController_t(const std::wstring& reporterPartNumber)
    : mPartNumber(reporterPartNumber) {
    // From here on mAnswer is valid, which the waits on copies from Answer rely on.
    RetrieveSetting();
}

bool AppUsageReportController_t::AllowAppAnalytics() {
    // The time limit has to come first, because GetUpdateListSize waits without one. An answer
    // that arrives after the timeout no longer changes the result.
    static const bool isAllowed =
        Answer().wait_for(cPatience) == std::future_status::ready && GetUpdateListSize() == 0;
    return isAllowed;
}

// The thread keeps nothing of ours: the server may take longer to answer than we live.
void AppUsageReportController_t::RetrieveSetting() {
    const std::scoped_lock lock(mMutex);
    // A future must be valid before it may be waited for; the wait of zero seconds only looks
    // whether the answer is there.
    if (mAnswer.valid() && mAnswer.wait_for(std::chrono::seconds(0)) != std::future_status::ready) {
        return;
    }
    std::packaged_task<Answer_t()> question([partNumber = mPartNumber] { return Ask(partNumber); });
    mAnswer = question.get_future().share();
    plat::StartThread(std::move(question)).detach();
}

int AppUsageReportController_t::GetUpdateListSize() const {
    const Answer_t answer = Answer().get();
    return answer == nullptr ? 1 : static_cast<int>(answer->Updates().files.size());
}

std::shared_future<AppUsageReportController_t::Answer_t> AppUsageReportController_t::Answer()
    const {
    // Only the copy is made under the lock; waiting for the answer under it would hold up
    // RetrieveSetting.
    const std::scoped_lock lock(mMutex);
    return mAnswer;
}

upd::Update_t AppUsageReportController_t::NewUsageReporterUpdate(const std::wstring& partNumber) {
    const auto& program = base::system::AppMetaData();
    const updpc2::Responses_t answer = upd::ServerSession_t().PostUpdateRequestsNoProgress(
        updpc2::Requests_t({upd::Question(partNumber, program.version, program.buildType)}));
    // One question was sent, so anything but one response is refused.
    if (answer.Response.size() != 1) {
        throw upd::InvalidResponse_t(__FILE__, __LINE__, partNumber);
    }
    return upd::Update_t(answer.Response.front(), partNumber);
}

AppUsageReportController_t::Answer_t AppUsageReportController_t::Ask(
    const std::wstring& partNumber) {
    const auto log = [](const char* text, const std::string& details) {
        win::DebugServer().PrintLine(
            "AppUsageReportController_t::RetrieveSettingInternalThreadFunc", text, details);
    };
    // An exception that got out would be kept in the future and thrown at whoever calls get, so a
    // failure becomes a null answer instead.
    try {
        return std::make_shared<upd::Update_t>(NewUsageReporterUpdate(partNumber));
    } catch (const std::exception& error) {
        const std::string parseError = upd::ParseErrorOf(error);
        if (parseError.empty()) {
            log(" GOT EXCEPTION: ", plat::ReadableUtf8(partNumber));
        } else {
            log(": Caught xml::ParseException_t: ", parseError);
        }
    }
    return nullptr;
}

AppUsageReportController_t& AppUsageReportController() {
    static auto& controller = *new AppUsageReportController_t;
    return controller;
}

}  // namespace usg
