/*
 * Checks the sums of files, streams and texts against known values, along with the block reports,
 * cancelling and use during process exit. Blocks_t records the reported sizes.
 */
#include "WIN/files/md5.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <sstream>

#include "GLO/exception.h"
#include "THR/cancel.h"
#include "support/test_folder.h"

namespace {

using Md5 = TestFolder_t;

class Blocks_t : public win::BytesProcessedIntf_t {
public:
    void BytesProcessed(unsigned long long count) override { sizes.push_back(count); }
    std::vector<unsigned long long> sizes;
};

TEST_F(Md5, OfFilesBlockByBlock) {
    const std::string content(70'000, 'x');
    Put(L"a", content);
    Blocks_t blocks;
    thr::CancelRequestedFunctor_t cancel;
    EXPECT_EQ(L"bbe08e77a44b51de811b3d30272b9916",
              win::CreateMD5Sum(mFolder + L"a", blocks, cancel));
    // The leading 0 is the report before reading; then 70,000 = 2 * 32,768 + 4,464.
    EXPECT_THAT(blocks.sizes, testing::ElementsAre(0, 32768, 32768, 4464));
    std::istringstream stream(content);
    EXPECT_EQ(win::CreateMD5Sum(mFolder + L"a"), win::CreateMD5Sum(stream));

    cancel.Set();
    EXPECT_THROW(win::CreateMD5Sum(mFolder + L"a", blocks, cancel), glo::Terminate_t);
    // Four reports came from the first call, and the cancelled one added 0 and 32,768.
    EXPECT_EQ(6u, blocks.sizes.size());  // stopped after the first block
}

TEST_F(Md5, OfTurnedTexts) {
    EXPECT_EQ(L"d41d8cd98f00b204e9800998ecf8427e", win::Rotate13AndCreateMD5Sum(L""));
    // python: hashlib.md5(codecs.encode("Unit Zz[9]é", "rot13").encode()).hexdigest()
    EXPECT_EQ(L"aa333237a863c2a77a814d927b2fcad5",
              win::Rotate13AndCreateMD5Sum(L"Unit Zz[9]\u00E9"));
}

TEST_F(Md5, StillWorksWhileTheProcessEnds) {
    const auto sumBeforeAndAtTheEnd = [] {
        // Exit handlers run in reverse order. This one is registered before the first sum, so it
        // runs after any that the library would register during that sum.
        std::atexit([] { win::Rotate13AndCreateMD5Sum(L"late"); });
        win::Rotate13AndCreateMD5Sum(L"early");
        std::exit(0);
    };
    EXPECT_EXIT(sumBeforeAndAtTheEnd(), testing::ExitedWithCode(0), "");
}

}  // namespace
