/*
 * Checks that an error's texts come through the shell script unchanged, and that an error reported
 * on a worker thread is shown on the main one.
 */
#include "ERR/alert.h"

#include <gmock/gmock.h>

#include <thread>

#include "ERR/fatal_dialog.h"
#include "plat/run_loop.h"

namespace {

using testing::HasSubstr;

TEST(ErrorAlert, ShowsTextsAsTheyAre) {
    // With no display for a window, the text goes to standard error, where the test can read it.
    unsetenv("DISPLAY");
    unsetenv("WAYLAND_DISPLAY");
    testing::internal::CaptureStderr();
    // $(id) would be replaced if a shell evaluated the text, and %s would vanish if it were used
    // as a printf format.
    err::DisplayErrorAlert(glo::Exception_t("a/b c.cpp", 7, L"$(id) 'quoted\" `id`"), L"%s\\n");
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::AllOf(HasSubstr("in b c.cpp, line 7."),
                               HasSubstr("%s\\n\n\nException reason:\n$(id) 'quoted\" `id`\n")));
}

TEST(FatalDialog, ShowsOnTheMainThread) {
    struct Controller_t : err::FatalDialogController {
        void reportFatalError(const err::ClientError_t& error) override {
            EXPECT_TRUE(plat::RunLoop::IsMainThread());
            shown = error.UserDisplayText();
            plat::RunLoop::Main().Stop();
        }
        std::wstring shown;
    } controller;
    err::FatalDialog_t dialog(controller);
    std::thread worker(
        [&] { dialog.ReportException("x/a.cpp", 1, std::runtime_error("caf\xE9")); });
    // The loop runs until the controller stops it. The join comes before shown is read, so the
    // worker is done by then.
    plat::RunLoop::Main().Run();
    worker.join();
    EXPECT_THAT(controller.shown, testing::AllOf(HasSubstr(L"caf\uFFFD"), HasSubstr(L"A.CPP-1")));
}

}  // namespace
