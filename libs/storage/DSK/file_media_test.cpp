/*
 * Checks the host-file medium on real files in a test folder: what opening creates and keeps, what
 * a cancel does to a transfer, and when a failed write comes to light.
 */
#include "DSK/file_media.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "FIL/error.h"
#include "support/test_folder.h"

namespace {

class FileMedia : public TestFolder_t {
protected:
    const thr::CancelRequestedFunctor_t mNever;
};

TEST_F(FileMedia, CreatesAMissingFileAndEmptiesNone) {
    EXPECT_THROW(mpl::FileMedia_t(mFolder + L"a.img", true, L"", mNever), fil::FileNotFound_t);
    mpl::FileMedia_t(mFolder + L"a.img", false, L"", mNever).Write("abcdef", 6);

    mpl::FileMedia_t media(mFolder + L"a.img", false, L"", mNever);
    EXPECT_EQ(6u, media.Size());
    media.Seek(2);
    media.Write("XY", 2);
    char rest[8] = {};
    // The write at 2 ended at 4, so 2 of the 8 bytes asked for are left, and a short read is no
    // error.
    EXPECT_EQ(2u, media.Read(rest, sizeof rest));
    EXPECT_STREQ("ef", rest);
    media.Write("!", 1);
    media.Sync();
    EXPECT_EQ("abXYef!", Content(L"a.img"));
}

TEST_F(FileMedia, ACancelEndsATransferAfterItIsDone) {
    glo::AutoPtr<thr::CancelRequested_t> flag(new thr::CancelRequestedFunctor_t);
    flag->Set();
    mpl::FileMedia_t media(mFolder + L"a.img", false, flag);
    char byte = 'a';
    EXPECT_THROW(media.Write(&byte, 1), glo::Terminate_t);
    EXPECT_THROW(media.Read(&byte, 1), glo::Terminate_t);
    EXPECT_EQ("a", Content(L"a.img"));
}

TEST_F(FileMedia, SyncTellsOfBytesThatWereLostInAnEarlierCall) {
    mpl::FileMedia_t media(mFolder + L"a.img", false, L"", mNever);
    // Otherwise the signal for passing the size limit would end the process, instead of the write
    // failing with an error.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit fourBytes{4, usual.rlim_max};

    setrlimit(RLIMIT_FSIZE, &fourBytes);
    media.Write("abcdef", 6);  // waits in a buffer
    EXPECT_THROW(media.Seek(0), base::file::Exception_t);
    // With the limit gone, new writes could succeed. Sync() must throw all the same, because of
    // the bytes lost before.
    setrlimit(RLIMIT_FSIZE, &usual);

    EXPECT_THROW(media.Sync(), base::file::Exception_t);
}

}  // namespace
