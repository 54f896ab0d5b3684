/*
 * Runs the downloads of updates against a local test server and checks the result, the file on
 * disk and the texts. The fixture supplies the server, a progress controller and a cancel request;
 * Offer builds what a server would offer, and Download runs it and reduces the outcome to one
 * result. Further tests cover a file that is still open, two downloads at once and the system
 * software.
 */
#include "firmwalder/update.h"

#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <future>
#include <thread>

#include "NET/exception.h"
#include "THR/cancel.h"
#include "UPD/server_session.h"
#include "plat/utf8.h"
#include "support/full_disk.h"
#include "support/update_server.h"

namespace {

const std::string cHost = "updates.example";

class Update : public testing::Test {
protected:
    // The name has a space, while the offers ask for "Voice%201.bin", so decoding is tested along
    // the way.
    Update() { mServer.AddFile("Voice 1.bin", "hello"); }

    static upd::UnitFirmwareUpdate_t Offer(const std::string& file, const std::string& md5) {
        upd::UnitFirmwareUpdate_t offer;
        offer.partNumber = L"006-D1111-00";
        // Region 14 with version 2.05. An empty md5 leaves the digest out altogether.
        offer.regionUpdates.emplace_back(updunit3::Update_t(
            L"Voice", updunit3::RegionId_t(14), {}, {2, 5, L"Release"}, {}, {},
            {plat::ReadableWide("https://" + cHost + "/files/" + file), 1u,
             md5.empty() ? xml::Optional_t<xml::string_t>() : plat::ReadableWide(md5)}));
        return offer;
    }
    static std::string Content(const std::string& path) {
        std::ifstream file(path);
        return std::string(std::istreambuf_iterator<char>(file), {});
    }
    app::InstallResult_t Download(const upd::UnitFirmwareUpdate_t& offer) {
        app::BrelkoUpdate update(offer);
        const bool isDone = update.downloadUpdate(*mProgress.watchNewNetProgress(), mCancelled);
        // The path must be set exactly when the download succeeded, whatever the reason for a
        // failure.
        EXPECT_EQ(isDone, !update.filePath().empty());
        if (isDone) {
            EXPECT_EQ("hello", Content(plat::ReadableUtf8(update.filePath())));
            // downloadUpdate leaves the result at Failed until something is installed, so success
            // has to be told from its return value.
            return app::InstallResult_t::Success;
        }
        return update.result();
    }

    UpdateServer_t mServer{cHost};
    app::BrelkoProgressController mProgress;
    thr::CancelRequestedFunctor_t mCancelled;
};

TEST_F(Update, IsDownloadedAndCompared) {
    using app::InstallResult_t;
    // In capitals here and in small letters in the next test; both must match the content "hello".
    const std::string digest = "5D41402ABC4B2A76B9719D911017C592";
    const struct {
        const char* what;
        std::string file;
        std::string md5;
        InstallResult_t result;
    } cases[] = {
        {"good", "Voice%201.bin", digest, InstallResult_t::Success},
        {"another file", "Voice%201.bin", std::string(32, '0'), InstallResult_t::Failed},
        {"no digest", "Voice%201.bin", "", InstallResult_t::Failed},
        {"no file", "missing.bin", digest, InstallResult_t::TransferAborted},
        {"a name that leads away", "%2E%2E", digest, InstallResult_t::FileAccessError},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        EXPECT_EQ(c.result, Download(Offer(c.file, c.md5)));
    }
    {
        // The inner block ends the full disk before the cancelled download is tried.
        const FullDisk_t disk(3);
        EXPECT_EQ(InstallResult_t::FileAccessError, Download(Offer("Voice%201.bin", digest)));
    }
    // Comes last, because the request stays set for the rest of the test. The cancelled update has
    // no stored result, and result() gives Failed for that.
    mCancelled.Set();
    EXPECT_EQ(InstallResult_t::Failed, Download(Offer("Voice%201.bin", digest)));
}

TEST_F(Update, LeavesAFileThatMayBeInUseUntilTheNextOneIsWhole) {
    mServer.AddFile("signs.bin", "hello");
    const std::string digest = "5d41402abc4b2a76b9719d911017c592";
    app::BrelkoUpdate first(Offer("signs.bin", digest));
    ASSERT_TRUE(first.downloadUpdate(*mProgress.watchNewNetProgress(), mCancelled));
    std::ifstream inUse(plat::ReadableUtf8(first.filePath()));
    // The first answer disturbs the transfer; the second lets "other" through whole, and then the
    // digest refuses it. The stream opened before must read "hello" both times.
    for (const char* answer : {R"({"trouble": {"/files/signs.bin": {"cut": 3}}})", "{}"}) {
        mServer.Offer(answer);
        mServer.AddFile("signs.bin", "other");
        EXPECT_EQ(app::InstallResult_t::Failed, Download(Offer("signs.bin", digest)));
        inUse.seekg(0);
        EXPECT_EQ("hello", std::string(std::istreambuf_iterator<char>(inUse), {}));
        inUse.clear();
    }
    // Copied now, because removeFile empties filePath().
    const std::string path = plat::ReadableUtf8(first.filePath());
    EXPECT_EQ("hello", Content(plat::ReadableUtf8(first.checkedFile())));
    // The path leads to "other" by now and no longer to the held file, so removeFile must leave it
    // there.
    first.removeFile();
    EXPECT_EQ("other", Content(path));

    mServer.AddFile("signs.bin", "hello");
    ASSERT_TRUE(first.downloadUpdate(*mProgress.watchNewNetProgress(), mCancelled));
    // This overwrites the held file itself in place of putting a new one at its path, so the
    // digest no longer matches.
    std::ofstream(path) << "damaged";
    EXPECT_THROW(first.checkedFile(), net::Exception_t);
}

TEST_F(Update, TwoWindowsCanDownloadTheSameFile) {
    mServer.AddFile("signs.bin", std::string(60'000, 'x'));
    mServer.Offer(R"({"trouble": {"/files/signs.bin": {"rate": 100}}})");
    const auto download = [&](std::chrono::milliseconds delay) {
        // The delay is captured by value, since the thread outlives the call that passed it. Each
        // thread has its own update and progress, but both write to the same target, as the name
        // comes from the same location.
        return std::async(std::launch::async, [=, this] {
            std::this_thread::sleep_for(delay);
            app::BrelkoUpdate update(Offer("signs.bin", "e10e00213711c5bf7eef265049936551"));
            app::BrelkoProgressController progress;
            return update.downloadUpdate(*progress.watchNewNetProgress(), mCancelled);
        });
    };
    auto first = download({});
    auto second = download(std::chrono::milliseconds(300));  // in the middle of the first
    EXPECT_TRUE(first.get());
    EXPECT_TRUE(second.get());
}

TEST_F(Update, SystemSoftwareThatCannotBeHadIsAnError) {
    app::BrelkoSystemUpdate update(Offer("missing.bin", ""));
    // The base class would turn this into TransferAborted and return false.
    EXPECT_THROW(update.downloadUpdate(*mProgress.watchNewNetProgress(), mCancelled),
                 net::HttpCommError_t);
    // Version 2.05 of the offer: 2 * 100 + 5.
    EXPECT_EQ(205, update.versionNumber());
}

TEST_F(Update, TellsWhatIsNew) {
    upd::UnitFirmwareUpdate_t offer = Offer("a", "");
    EXPECT_EQ(L"No change history was found for this update.",
              app::BrelkoUpdate(offer).formattedReleaseInfo());
    offer.regionUpdates[0].notes = L"<b>Charge first</b>";
    offer.regionUpdates[0].changeDescription = L"New";
    EXPECT_EQ(L"<b>Charge first</b><hr />New", app::BrelkoUpdate(offer).formattedReleaseInfo());
    offer.regionUpdates[0].region = {7, 1, 30};  // no system software
    EXPECT_EQ(L"1.30", app::BrelkoUpdate(offer).version());
    // 4 is the last number with a text, and 5 is the first one beyond.
    EXPECT_EQ(L"Transfer error", app::InstallResultString(4));
    EXPECT_EQ(L"", app::InstallResultString(5));
}

}  // namespace
