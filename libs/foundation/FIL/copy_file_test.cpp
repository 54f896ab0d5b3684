/*
 * Copies ten bytes in blocks of 4, once from the second byte and once cancelled.
 */
#include "FIL/copy_file.h"

#include "support/test_folder.h"

namespace {

using CopyFile = TestFolder_t;

TEST_F(CopyFile, CountsItsBlocksAndStopsWhenAsked) {
    Put(L"from", "0123456789");
    fil::File_t from(mFolder + L"from");
    thr::Progress_t progress;
    progress.Total(100);
    thr::CancelRequestedFunctor_t cancel;
    const auto copy = [&](const wchar_t* name) {
        fil::File_t to(mFolder + name, fil::FileIntf_t::OpenForWrite);
        return fil::CopyFile(from, to, progress, cancel, 4);
    };
    from.AbsoluteSeek(1);
    EXPECT_TRUE(copy(L"rest"));
    EXPECT_EQ("123456789", Content(L"rest"));
    // The blocks were 4, 4 and 1 bytes long.
    EXPECT_EQ(9u, progress.Completed());

    from.AbsoluteSeek(0);
    cancel.Set();
    EXPECT_FALSE(copy(L"cancelled"));
    EXPECT_EQ("", Content(L"cancelled"));
    // The cancelled copy stopped before its first write, so the progress still shows the 9 bytes
    // of the first.
    EXPECT_EQ(9u, progress.Completed());
}

}  // namespace
