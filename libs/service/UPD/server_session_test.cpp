/*
 * Runs the session against a local update server that is told in each test what to offer, and
 * checks what goes out and how replies come back. It covers the query for devices, the one for
 * programs, and the difference between a refused request, a reply that is no document and a reply
 * that is the wrong document.
 */
#include "UPD/server_session.h"

#include <gmock/gmock.h>

#include "UPD/exception.h"
#include "UPD/unit_query.h"
#include "support/update_server.h"

namespace {

using namespace upd;
using testing::HasSubstr;
using testing::Not;

class UpdateSession : public testing::Test {
protected:
    // The server must be declared before the session: members are built in that order, and the
    // session needs the port.
    UpdateServer_t mServer;
    ServerSession_t mSession{L"localhost", mServer.Port()};
};

TEST_F(UpdateSession, AsksAboutTheFirstRegionOfEachProduct) {
    // These 1500 bytes count as 2 kilobytes below, so sizes are rounded up.
    mServer.AddFile("a.rgn", std::string(1500, 'a'));
    mServer.Offer(R"({"units": {"006-B0001-00": [{"version": "3.50", "file": "a.rgn"}]}})");
    UnitProduct_t first(L"", L"First", 1, L"USB");
    first.AddRegion({14, 3, 40});
    first.AddRegion({5, 1, 10});
    UnitProduct_t second(L"", L"Second", 2, L"Serial");
    second.AddRegion({200, 2, 0});

    const auto updates = GetFirmwareUpdates(mSession, {first, second});
    ASSERT_EQ(2u, updates.size());
    EXPECT_EQ(L"3.50", updates[0].version);
    EXPECT_EQ(2u, updates[0].totalSize);
    // Nothing is offered for the second product, yet it gets an answer, with version 0.0.
    EXPECT_EQ(L"0.0", updates[1].version);
    // Of the first product region 14 goes out, but not region 5. Region 200 travels as a signed
    // byte: 200 - 256 = -56.
    EXPECT_THAT(mServer.Requests().at(0),
                testing::AllOf(HasSubstr("/support/FWSoftwareUpdate.jsp"),
                               HasSubstr("<VersionMinor>40<"), Not(HasSubstr("<RegionId>5<")),
                               HasSubstr("<TransferType>Serial<"), HasSubstr("<RegionId>-56<")));

    EXPECT_TRUE(GetFirmwareUpdates(mSession, {}).empty());
}

TEST_F(UpdateSession, AsksAboutPrograms) {
    mServer.Offer(R"({"programs": {"006-A0123-00": [{"version": "2.4.1.0", "file": "a"}]}})");
    const auto responses = mSession.PostUpdateRequestsNoProgress(
        updpc2::Requests_t({{L"006-A0123-00", {1, 0, 0, 0, L"Release"}, 0}}));
    // The major build is the third number of 2.4.1.0.
    EXPECT_EQ(1, responses.Response.at(0).Update.at(0).Version.BuildMajor.Value);
}

TEST_F(UpdateSession, TellsWhatIsWrongWithAnAnswer) {
    // The answer is pasted into a JSON string as it is, so it must not contain double quotes. The
    // documents below use apostrophes for their attributes.
    const auto ask = [this](const std::string& answer) {
        mServer.Offer(R"({"trouble": {"/support/PCSoftwareUpdate.jsp": {"answer": ")" + answer +
                      "\"}}}");
        mSession.PostUpdateRequestsNoProgress(
            updpc2::Requests_t({{L"006-A0123-00", {1, 0, 0, 0, L"Release"}, 0}}));
    };
    const auto document = [](const std::string& root) {
        return "<" + root + " xmlns='http://" + std::string(plat::maker::gcSchemaHost) +
               "/xmlschemas/PcSoftwareUpdate/v2'/>";
    };
    EXPECT_THROW(ask("400 Bad request"), net::InvalidRequest_t);
    EXPECT_NO_THROW(ask(document("Responses")));
    // The same document was accepted above, so the five million blanks behind it are what gets it
    // refused.
    const std::string tooLong = document("Responses") + std::string(5'000'000, ' ');
    const std::vector<std::string> answers = {
        "", "40", "<html><body>Sorry</body></html>", "<Responses", "\\u0000", tooLong};
    for (const std::string& answer : answers) {
        SCOPED_TRACE(answer.substr(0, 80));
        // The derived upd::InvalidResponse_t has to be caught first, or the handler for its base
        // class would accept it too.
        try {
            ask(answer);
            FAIL();
        } catch (const upd::InvalidResponse_t&) {
            FAIL() << "this is no document at all";
        } catch (const net::InvalidResponse_t& error) {
            EXPECT_NE("", error.ParseError());
        }
    }
    try {
        // Requests is a root that the schema knows, so parsing succeeds and the type alone is
        // wrong. The error then names the part number that was asked about and holds both texts.
        ask(document("Requests"));
        FAIL();
    } catch (const upd::InvalidResponse_t& error) {
        EXPECT_EQ(L"006-A0123-00", error.PartNumber());
        EXPECT_THAT(error.what(), testing::AllOf(HasSubstr("Request=<"), HasSubstr("Response=<")));
    }
}

}  // namespace
