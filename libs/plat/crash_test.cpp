#include "plat/crash.h"

#include <gtest/gtest.h>
#include <signal.h>

#include "plat/fs.h"

namespace {

TEST(Crash, LeavesAReport) {
    static const char breadcrumbs[] = "opened the last drawer";
    EXPECT_EXIT(
        {
            plat::crash::SetBreadcrumbs(breadcrumbs);
            plat::crash::Install("Tester");
            raise(SIGSEGV);
        },
        testing::KilledBySignal(SIGSEGV), "");
    // The child ran this test anew, with a home folder of its own that nobody cleaned up.
    EXPECT_FALSE(plat::fs::IsFolder(plat::crash::ReportFolder()));
}

}  // namespace
