/*
 * Runs exchanges against a local test server and checks both sides: what `HttpFile_t` reports, and
 * what the server recorded in `Requests()`. The query of an address, such as `status`, `answer` or
 * `redirect`, tells the server how to behave. The fixture makes a new server and connection for
 * each test, so its recorded requests count from 0.
 */
#include "NET/http_file.h"

#include <gmock/gmock.h>

#include <chrono>
#include <functional>
#include <optional>
#include <thread>

#include "NET/exception.h"
#include "NET/http_connection.h"
#include "THR/cancel.h"
#include "support/update_server.h"

namespace {

using namespace net;
using namespace std::chrono_literals;
using testing::AllOf;
using testing::HasSubstr;

class HttpFile : public testing::Test {
protected:
    // Makes a new file each time, since one is good for a single exchange, but keeps the
    // connection. Returns the file so that a test can add a body before `Send`.
    HttpFile_t& Open(const std::wstring& url, HttpCommand_t verb = HttpCommand_t::Get) {
        mFile.emplace(mConnection, mConnectionTimeout, mSendReceiveTimeout);
        mFile->SetVerb(verb);
        mFile->OpenURL(url);
        return *mFile;
    }
    // The answer's status, 0 when there is none.
    unsigned int Send() {
        mFile->SendRequest(mCancelled);
        unsigned int status = 0;
        mFile->QueryInfoStatusCode(status);
        return status;
    }
    unsigned int Get(const std::wstring& url) {
        Open(url);
        return Send();
    }

    // The order matters: the connection needs the server's port, and the file, declared after the
    // connection, is destroyed before it.
    UpdateServer_t mServer;
    HttpConnection_t mConnection{L"localhost", mServer.Port()};
    // 0 selects the usual time-outs; a test that wants others sets them before `Open`.
    win::Duration_t mConnectionTimeout = 0;
    win::Duration_t mSendReceiveTimeout = 0;
    std::optional<HttpFile_t> mFile;
    thr::CancelRequestedFunctor_t mCancelled;
};

TEST_F(HttpFile, BringsTheAnswerToWhatWasPosted) {
    // The length is given because the body contains a zero byte, which must arrive like any other.
    // The space in the path must arrive as %20.
    Open(L"some where?answer=thanks", HttpCommand_t::Post)
        .SetBodyData(L"text/x", std::string("a\0b", 3), {{L"X-More", L"1"}});
    EXPECT_EQ(200, Send());
    EXPECT_EQ("thanks", mFile->Response());
    EXPECT_EQ(6, mFile->ContentLength());
    EXPECT_EQ(L"6", mFile->ResponseHeaders().at(L"CONTENT-LENGTH"));

    EXPECT_THAT(mServer.Requests().at(0),
                AllOf(HasSubstr("POST"), HasSubstr("/some%20where?"), HasSubstr("a\\u0000b"),
                      HasSubstr("\"Content-Type\": \"text/x\""), HasSubstr("\"X-More\": \"1\""),
                      HasSubstr("\"User-Agent\": \"Firmwalder ")));
}

TEST_F(HttpFile, TakesServerAndSchemeFromTheConnection) {
    const struct {
        int port;
        const wchar_t* path;
        const wchar_t* url;
    } cases[] = {
        {443, L"support/X.jsp", L"https://h/support/X.jsp"},
        {80, L"/a", L"http://h/a"},
        {8443, L"a", L"http://h:8443/a"},
        {443, L"http://other/x", L"http://other/x"},
    };
    for (const auto& c : cases) {
        HttpConnection_t connection(L"h", c.port);
        HttpFile_t file(connection, 0, 0);
        file.OpenURL(c.path);
        EXPECT_EQ(c.url, file.Url());
    }
}

TEST_F(HttpFile, TellsHowToSetAServer) {
    HttpConnection_t nowhere(L"", 443);
    try {
        HttpFile_t(nowhere, 0, 0).OpenURL(L"a");
        FAIL();
    } catch (const Exception_t& error) {
        EXPECT_NE(std::wstring::npos, error.Reason().find(L"UpdateWebServer"));
        EXPECT_NE(std::wstring::npos, error.Reason().find(L"/brelko.conf"));
    }
}

TEST_F(HttpFile, FollowsSomeRedirectionsSevenTimesAtMost) {
    mServer.AddFile("b", "here");
    EXPECT_EQ(200, Get(L"/files/a?redirect=b"));
    EXPECT_EQ("here", mFile->Response());
    mServer.AddFile("50%", "there");  // with a percent sign that begins no escape
    const std::wstring server = L"http://localhost:" + std::to_wstring(mServer.Port());
    EXPECT_EQ(200, Get(L"/files/a?redirect=" + server + L"/files/50%25"));
    // 303 is no redirection that is followed, so it comes back as the final status.
    EXPECT_EQ(303, Get(L"/files/a?status=303&redirect=b"));
    EXPECT_EQ(0, Get(L"/a?redirect=file%3A%2F%2F%2Fetc%2Fpasswd"));

    mServer.Offer(R"({"trouble": {"/loop": {"redirect": "/loop"}}})");
    // The exchanges above were recorded too, so only the difference counts.
    const std::size_t before = mServer.Requests().size();
    EXPECT_EQ(302, Get(L"/loop"));
    EXPECT_EQ(before + 7, mServer.Requests().size());
}

// Needs a server and a connection with a host name of their own, so it does without the fixture.
TEST(SecureHttpFile, IsNotSentOnInTheClear) {
    const UpdateServer_t server("updates.example");
    server.AddFile("b", "here");
    const std::wstring mirror = L"http://localhost:" + std::to_wstring(server.Port()) + L"/files/b";
    HttpConnection_t connection(L"updates.example", gcHttpsPort);
    const auto answer = [&](const std::wstring& target, bool allowsPlainMirrors) {
        HttpFile_t file(connection, 0, 0);
        file.OpenURL(L"/files/a?redirect=" + target);
        if (allowsPlainMirrors) {
            file.AllowPlainMirrors();
        }
        file.SendRequest(thr::CancelRequestedFunctor_t());
        return file.Response();
    };
    EXPECT_EQ("here", answer(L"http://updates.example:80/files/b", false));
    // Request 0 was the redirection, so request 1 is the one that followed it.
    EXPECT_THAT(server.Requests().at(1), HasSubstr("\"path\": \"/files/b\""));
    EXPECT_EQ("", answer(mirror, false));
    EXPECT_EQ("here", answer(mirror, true));
    // The environment belongs to the whole process and would otherwise reach the tests that come
    // after.
    unsetenv("SSL_CERT_FILE");
    unsetenv("NET_CONNECT_TO");
}

TEST_F(HttpFile, RepeatsAPostOnlyWhereItWasAskedTo) {
    Open(L"/a?status=307&redirect=/b", HttpCommand_t::Post).SetBodyData(L"text/x", "body", {});
    EXPECT_EQ(200, Send());
    EXPECT_THAT(mServer.Requests().at(1),
                AllOf(HasSubstr("POST"), HasSubstr("\"body\": \"body\"")));

    Open(L"/a?status=302&redirect=/b", HttpCommand_t::Post).SetBodyData(L"text/x", "body", {});
    EXPECT_EQ(200, Send());
    // Each exchange makes two requests: 0 and 1 belong to the 307 above, 2 and 3 to the 302.
    EXPECT_THAT(mServer.Requests().at(3), AllOf(HasSubstr("POST"), HasSubstr("\"body\": \"\"")));
}

TEST_F(HttpFile, LeavesWhatArrivedWhenTheConnectionIsLost) {
    // Three of the six bytes of "thanks" arrive. The status stays 200, so only `WasInterrupted`
    // tells that the body is incomplete.
    EXPECT_EQ(200, Get(L"/a?status=200&answer=thanks&cut=3"));
    EXPECT_EQ("tha", mFile->Response());
    EXPECT_TRUE(mFile->WasInterrupted());
    // Without any connection there is no exception either, only the status 0.
    EXPECT_EQ(0, Get(L"http://localhost:1/"));
}

// Gives an empty text when nothing was thrown, which then differs from the expected reason. Other
// exceptions pass through.
std::wstring ReasonOf(const std::function<void()>& exchange) {
    try {
        exchange();
    } catch (const ConnectionTimeout_t& error) {
        return error.Reason();
    }
    return {};
}

TEST_F(HttpFile, GivesUpOnASilentServer) {
    mSendReceiveTimeout = 300;
    // The two reasons tell the phases apart: this one comes from reading the body, the one below
    // from waiting for the header.
    EXPECT_EQ(L"HttpFile_t TimedOut", ReasonOf([this] { Get(L"/a?answer=thanks&stall=3"); }));
    mConnectionTimeout = 300;
    EXPECT_EQ(L"kCFRunLoopRunTimedOut", ReasonOf([this] { Get(L"/a?delay=9"); }));
}

TEST_F(HttpFile, EndsSoonWhenCancelled) {
    // The first address is cancelled while waiting for the header, the second while reading the
    // body, so both loops are covered.
    for (const wchar_t* url : {L"/a?delay=9", L"/a?answer=thanks&stall=3"}) {
        Open(url);
        // The request to cancel from the first round would otherwise end the second at once.
        mCancelled.Clear();
        const auto start = std::chrono::steady_clock::now();
        std::thread user([this] {
            std::this_thread::sleep_for(300ms);
            mCancelled.Set();
        });
        EXPECT_THROW(Send(), glo::Terminate_t);
        // Far below the usual time-outs of 60 and 120 seconds, so those cannot be what ended the
        // exchange.
        EXPECT_LT(std::chrono::steady_clock::now() - start, 4s);
        user.join();
    }
}

TEST_F(HttpFile, KeepsTheLineOpenForTheNextRequest) {
    Get(L"/a");
    Get(L"/b");
    const auto clientOf = [](const std::string& request) {
        // If the field were missing, `substr` would throw, so two requests without it cannot pass
        // as equal.
        return request.substr(request.find("\"client\""));
    };
    EXPECT_EQ(clientOf(mServer.Requests().at(0)), clientOf(mServer.Requests().at(1)));
}

TEST_F(HttpFile, AsksAStubbornProxySevenTimes) {
    // libcurl reads this variable. The test server plays the proxy itself, so the far host need
    // not exist.
    setenv("http_proxy", ("http://u:p@localhost:" + std::to_string(mServer.Port())).c_str(), 1);
    EXPECT_EQ(407, Get(L"http://far.example/a?status=407"));
    unsetenv("http_proxy");
    EXPECT_EQ(7, mServer.Requests().size());
    // Only the first request is checked for the plain login; after its 407 the connection
    // negotiates the method.
    EXPECT_THAT(mServer.Requests().at(0), HasSubstr("\"Proxy-Authorization\": \"Basic "));
}

}  // namespace
