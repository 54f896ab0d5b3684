#pragma once

#include <future>
#include <memory>
#include <mutex>
#include <string>

#include "UPD/application_update.h"
#include "USG/analytics_collector.h"

namespace usg {

// Asks the maker's update server whether this version may report how it is used.
//
// The question is an update check for a pseudo program, the usage reporter: as long as the server
// offers no newer version of it, reporting is allowed. A server that is silent, unknown or not
// understood allows nothing.
class AppUsageReportController_t : public AnalyticsPermissionIntf_t {
public:
    AppUsageReportController_t();  // asks about this program's reporter, at once
    explicit AppUsageReportController_t(const std::wstring& reporterPartNumber);

    // Waits for the answer, ten seconds at most. What it says first holds for the rest of the run,
    // whichever object is asked.
    bool AllowAppAnalytics() override;

    // Asks anew, on a thread of its own, unless a question is under way.
    void RetrieveSetting();
    // How many newer versions the last answer offers; 1 when there was none.
    int GetUpdateListSize() const;

private:
    using Answer_t = std::shared_ptr<const upd::Update_t>;  // empty when the question failed

    static upd::Update_t NewUsageReporterUpdate(const std::wstring& partNumber);
    static Answer_t Ask(const std::wstring& partNumber);
    std::shared_future<Answer_t> Answer() const;

    const std::wstring mPartNumber;
    mutable std::mutex mMutex;  // of the answer
    std::shared_future<Answer_t> mAnswer;
};

// The controller that the collector asks. The first call sends the question.
AppUsageReportController_t& AppUsageReportController();

}  // namespace usg
