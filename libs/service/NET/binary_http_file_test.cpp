#include "NET/binary_http_file.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "NET/exception.h"
#include "NET/http_connection.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "plat/utf8.h"
#include "support/update_server.h"

namespace {

using namespace net;
using testing::HasSubstr;

class BinaryHttpFile : public testing::Test {
protected:
    BinaryHttpFile() {
        mServer.AddFile("a", "0123456789");
        mServer.AddFile("empty", "");
    }

    // What a file of that content holds after the download; `-` when there is none.
    std::string Download(const std::wstring& url, const std::string& before = "-",
                         std::optional<std::uint64_t> offset = std::nullopt) {
        std::filesystem::remove(mPath);
        if (before != "-") {
            std::ofstream(mPath) << before;
        }
        BinaryHttpFile_t file(mConnection, url, 0, mSendReceiveTimeout);
        file.SendRequest(mCancelled, offset);
        file.ReadFile(plat::ReadableWide(mPath), &mProgress, mCancelled);
        mStatus = 0;
        file.QueryInfoStatusCode(mStatus);
        return Content();
    }
    std::string Content() const {
        std::ifstream file(mPath);
        return file ? std::string(std::istreambuf_iterator<char>(file), {}) : "-";
    }

    UpdateServer_t mServer;
    HttpConnection_t mConnection{L"localhost", mServer.Port()};
    const std::string mPath = std::string(std::getenv("HOME")) + "/download";
    win::Duration_t mSendReceiveTimeout = 0;
    Progress_t mProgress;
    thr::CancelRequestedFunctor_t mCancelled;
    unsigned int mStatus = 0;
};

TEST_F(BinaryHttpFile, TouchesTheFileOnlyForAnswersThatHaveOne) {
    const struct {
        const wchar_t* url;
        std::optional<std::uint64_t> offset;
        const char* before;
        unsigned int status;
        const char* after;
    } cases[] = {
        {L"files/a", {}, "-", 200, "0123456789"},
        {L"files/a", {}, "longer than the new one", 200, "0123456789"},
        {L"files/a", 4, "wxyz", 206, "wxyz456789"},
        {L"files/a?ranges=no", 4, "wxyz", 200, "0123456789"},
        {L"files/empty", {}, "-", 200, "-"},
        {L"files/b", {}, "wxyz", 404, "wxyz"},
        {L"files/a", 11, "wxyz", 416, "wxyz"},
        {L"files/b?redirect=a", {}, "-", 200, "0123456789"},
        {L"files/a?length=no", {}, "-", 200, "0123456789"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(plat::ReadableUtf8(c.url));
        EXPECT_EQ(c.after, Download(c.url, c.before, c.offset));
        EXPECT_EQ(c.status, mStatus);
    }
    EXPECT_THAT(mServer.Requests().at(2), HasSubstr("\"Range\": \"bytes=4-\""));
}

TEST_F(BinaryHttpFile, TellsHowFarItIs) {
    class Watcher_t : public Progress_t {
    public:
        void Update() const override {
            most = std::max(most, Completed());
            total = std::max(total, Total());
        }
        mutable std::uint32_t most = 0;
        mutable std::uint32_t total = 0;
    } watcher;
    mServer.AddFile("big", std::string(100'000, 'x'));
    BinaryHttpFile_t file(mConnection, L"files/big", 0, 0);
    file.SendRequest(mCancelled);
    file.ReadFile(plat::ReadableWide(mPath), &watcher, mCancelled);
    EXPECT_EQ(100'000u, watcher.total);
    EXPECT_EQ(100'000u, watcher.most);
    EXPECT_EQ(Phase_t::Finished, watcher.Phase());
}

TEST_F(BinaryHttpFile, KeepsThePartThatArrived) {
    EXPECT_EQ("0123", Download(L"files/a?cut=4"));
    EXPECT_EQ(200u, mStatus);

    mSendReceiveTimeout = 300;
    EXPECT_THROW(Download(L"files/a?stall=4"), ConnectionTimeout_t);
    EXPECT_EQ("0123", Content());
    EXPECT_EQ(Phase_t::Finished, mProgress.Phase());

    BinaryHttpFile_t file(mConnection, L"files/a", 0, 0);
    file.SendRequest(mCancelled);
    mCancelled.Set();
    EXPECT_THROW(file.ReadFile(plat::ReadableWide(mPath), nullptr, mCancelled), glo::Terminate_t);
}

TEST_F(BinaryHttpFile, TellsWhenTheDiskDoesNotTakeTheFile) {
    for (const wchar_t* path : {L"/dev/full", L"/no/such/folder/file"}) {
        BinaryHttpFile_t file(mConnection, L"files/a", 0, 0);
        file.SendRequest(mCancelled);
        EXPECT_THROW(file.ReadFile(path, nullptr, mCancelled), HttpReadFailure_t);
    }
}

TEST_F(BinaryHttpFile, BringsAnswersAsBytes) {
    Bytes_t answer;
    Headers_t headers;
    std::ofstream(mPath) << "from a file";
    BinaryHttpFile_t posted(mConnection, 0, 0);
    posted.AddAuthentication(L"user", L"password");
    posted.SendDataRequest(L"/a?answer=yes", HttpCommand_t::Put, plat::ReadableWide(mPath),
                           L"text/x", {{L"X-More", L"1"}}, answer, headers, mCancelled);
    EXPECT_EQ((Bytes_t{'y', 'e', 's'}), answer);
    EXPECT_EQ(L"3", headers.at(L"CONTENT-LENGTH"));
    EXPECT_THAT(mServer.Requests().at(0),
                testing::AllOf(HasSubstr("PUT"), HasSubstr("\"body\": \"from a file\""),
                               HasSubstr("\"Authorization\": \"Basic dXNlcjpwYXNzd29yZA==\"")));

    posted.SendDataRequest(L"files/b", answer, mCancelled);
    EXPECT_EQ(Bytes_t(), answer);
}

}  // namespace
