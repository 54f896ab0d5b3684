#include "IOA/channel.h"

#include <gmock/gmock.h>

#include "IOA/exception.h"
#include "IOL/exception.h"
#include "support/scripted_link.h"

using testing::ElementsAre;

namespace {

enum : unsigned short {
    cCommand = 10,
    cEnd = 12,
    cCount = 27,
    cAsync = 28,
    cAlmanacEntry = 31,
    cAskProduct = 254,
};

const iol::Frame_t cProduct =
    Frame(255, std::string("\x6D\x09\x31\x01Model X Software 3.05\0", 26));

// Answers the questions with which a channel opens.
class UnitLink_t : public ScriptedLink_t {
public:
    explicit UnitLink_t(const std::string& protocols = std::string("L\1\0A\x59\2D\xF4\1", 9)) {
        Answers(cAskProduct, {cProduct, Frame(253, protocols)});
    }
    // What was sent since the channel is open.
    std::vector<unsigned short> SentSince() const {
        const std::vector<unsigned short> ids = SentIds();
        return {std::next(std::find(ids.begin(), ids.end(), cAsync)), ids.end()};
    }
};

iol::Frame_t Entry(char week) {
    std::string bytes(42, '\0');
    bytes.front() = week;
    return Frame(cAlmanacEntry, bytes);
}

iol::Frame_t Number(unsigned short id, unsigned short number) {
    return FrameOf(id, number);
}

}  // namespace

TEST(Channel, AsksWhoIsThere) {
    UnitLink_t link;
    const ioa::Channel_t channel(link);
    EXPECT_THAT(link.SentIds(), ElementsAre(cAskProduct, cAsync));
    EXPECT_EQ(std::string(2, '\0'), BytesOf(link.sent.back()));
    EXPECT_EQ(2413, channel.ProductData().productId);
    EXPECT_THAT(channel.Protocols().entries,
                ElementsAre(ioa::Protocol_t{'L', 1}, ioa::Protocol_t{'A', 601},
                            ioa::Protocol_t{'D', 500}, ioa::Protocol_t{'A', 1}));
}

TEST(Channel, AsksThreeTimes) {
    class Deaf_t : public ScriptedLink_t {
        void SendFrameWithTimeout(const iol::Frame_t& frame, win::Duration_t duration) override {
            ScriptedLink_t::SendFrameWithTimeout(frame, duration);
            if (++mCount == 3) {
                Says(cProduct);
                Says(Frame(253, std::string("L\1\0", 3)));
            }
        }
        int mCount = 0;
    } link;
    ioa::Channel_t{link};
    EXPECT_THAT(link.SentIds(), ElementsAre(cAskProduct, cAskProduct, cAskProduct, cAsync));

    ScriptedLink_t silent;
    EXPECT_THROW(ioa::Channel_t{silent}, glo::Timeout_t);
    EXPECT_THAT(silent.SentIds(), ElementsAre(cAskProduct, cAskProduct, cAskProduct));
}

TEST(Channel, NobodyKnowsWhatSomeUnitsSpeak) {
    ScriptedLink_t link;
    link.Answers(cAskProduct, {cProduct});
    EXPECT_THROW(ioa::Channel_t{link}, ioa::InvalidProtocolInformation_t);

    ScriptedLink_t older;  // product 9051 is in the table
    older.Answers(cAskProduct, {Frame(255, std::string("\x5B\x23\0\0", 4))});
    EXPECT_TRUE(ioa::Channel_t(older).Protocols().SupportsCommands());
    EXPECT_FALSE(ioa::Channel_t(older).Protocols().SupportsPCP());
    EXPECT_THAT(older.waits, testing::Contains(1000u)) << "for a list";
}

TEST(Channel, UnitsAreCalledByTheNameThatTheyWereGiven) {
    const struct {
        std::string given;
        const wchar_t* shown;
    } cases[] = {
        {std::string("Wanderer\0", 9), L"Wanderer"},
        {std::string(1, '\0'), L"Model X (17)"},
        {"no end", L"Model X (17)"},
    };
    for (const auto& c : cases) {
        UnitLink_t link;
        link.Answers(526, {Frame(525, c.given)});
        EXPECT_EQ(c.shown, ioa::Channel_t(link).DisplayName(L"17"));
    }
    UnitLink_t nameless(std::string("L\1\0", 3));
    EXPECT_EQ(L"Model X", ioa::Channel_t(nameless).DisplayName({}));
    EXPECT_THAT(nameless.SentSince(), ElementsAre());
}

TEST(Channel, TheAlmanacComesInOneTransfer) {
    UnitLink_t link;
    link.Answers(cCommand, {Number(cCount, 2), Entry(7), Frame(12345), Entry(8), Number(cEnd, 1)});
    ioa::Channel_t channel(link);
    ioa::Almanac_t almanac;
    channel.GetAlmanac(almanac);
    EXPECT_EQ(7, almanac[0].week);
    EXPECT_EQ(8, almanac[1].week);
    EXPECT_EQ(1, almanac[1].satellite);

    for (const auto& answers : {std::vector{Number(cCount, 33), Entry(7)},
                                std::vector{Number(cCount, 0), Number(cEnd, 2)}}) {
        link.Answers(cCommand, answers);
        EXPECT_THROW(channel.GetAlmanac(almanac), ioa::Exception_t);
        link.ForgetAnswers();
    }

    link.sent.clear();
    channel.SendAlmanac(almanac);
    ASSERT_EQ(34u, link.sent.size());
    EXPECT_EQ(BytesOf(Number(0, 32)), BytesOf(link.sent.front()));
    EXPECT_EQ(BytesOf(Entry(8)), BytesOf(link.sent[2]));
    EXPECT_EQ(BytesOf(Number(0, 1)), BytesOf(link.sent.back()));
}

TEST(Channel, ACancelledTransferIsCalledOff) {
    class Cancelled_t : public UnitLink_t {
        iol::Frame_t GetFrameWithTimeout(win::Duration_t duration) override {
            if (cancelRequested()) {
                throw glo::Terminate_t(__FILE__, __LINE__);
            }
            return UnitLink_t::GetFrameWithTimeout(duration);
        }
    } link;
    ioa::Channel_t channel(link);
    link.cancelRequested.Set();
    ioa::Almanac_t almanac;
    EXPECT_THROW(channel.GetAlmanac(almanac), glo::Terminate_t);
    EXPECT_FALSE(link.cancelRequested());
    EXPECT_THAT(link.SentSince(), ElementsAre(cCommand, cCommand));
    EXPECT_EQ(BytesOf(Number(0, 0)), BytesOf(link.sent.back()));
}

TEST(Channel, SizesAndChecksumsOfRegions) {
    UnitLink_t link;
    ioa::Channel_t channel(link);
    EXPECT_THROW(channel.GetRgnSize(256), base::except::OutOfRange_t);
    ioa::TransferProgress_t progress;
    EXPECT_THROW(channel.GetRgnChecksum(256, 1, progress), base::except::OutOfRange_t);
    EXPECT_THAT(link.SentSince(), ElementsAre());

    for (const long long size : {-1ll, 0ll, 1ll << 33}) {
        link.Answers(980, {FrameOf(981, size, '\3')});
        const auto known = channel.GetRgnSize(3);
        EXPECT_EQ(size > 0, known.IsKnown());
        EXPECT_TRUE(!known.IsKnown() || known.GetValue() == 1ull << 33);
    }

    const auto Progress = [](unsigned long long done) { return FrameOf(937, done, 0ull, '\0'); };
    const iol::Frame_t checksum =
        Frame(993, std::string("\0\0\3\0\0\0\0\0\0\0\0\0\0\0\0\0\4\3\2\1", 20));
    link.Answers(932, {Progress(40), Frame(12), checksum});
    EXPECT_EQ(0x01020304u, channel.GetRgnChecksum(3, 100, progress));
    EXPECT_EQ(40u, progress.Completed());
    EXPECT_EQ(100u, progress.Total());
    link.Answers(932, {Progress(1ull << 32)});
    EXPECT_THROW(channel.GetRgnChecksum(3, 100, progress), base::except::OutOfRange_t);
}

TEST(Channel, EachQuestionHasItsCommand) {
    UnitLink_t link;
    ioa::Channel_t channel(link);
    const auto CommandOf = [&](auto ask) {
        link.sent.clear();
        ask();
        iol::FrameStream_t in(link.sent.front());
        unsigned short command = 0;
        in >> command;
        return link.sent.front().Id() == cCommand ? command : 0;
    };
    link.Answers(cCommand, {FrameOf(38, 77u)});
    EXPECT_EQ(14, CommandOf([&] { EXPECT_EQ(77u, channel.GetUnitID()); }));
    link.Answers(cCommand, {FrameOf(1523, 88u)});
    EXPECT_EQ(685, CommandOf([&] { EXPECT_EQ(88u, channel.GetDeviceDisconnectTimeout()); }));
    link.Answers(cCommand, {Frame(14, std::string(8, '\1'))});
    EXPECT_EQ(5, CommandOf([&] { EXPECT_EQ(1, channel.GetTimeData().month); }));
    link.Answers(cCommand, {Frame(1501, "\1\2\3\4")});
    ioa::InitFixData_t fix;
    EXPECT_EQ(644, CommandOf([&] { channel.GetInitFixData(fix); }));
    EXPECT_EQ(0x0403, fix.third);
    link.Answers(cCommand, {Frame(247)});
    ioa::ProductInventory_t inventory;
    EXPECT_EQ(151, CommandOf([&] { channel.GetProductInventory(inventory); }));
    link.Answers(cCommand, {Frame(95, std::string(8, '\1'))});
    ioa::QmapRgnInfo_t information(95);
    EXPECT_EQ(63, CommandOf([&] { channel.GetQmapRgnInfo(information); }));
    link.Answers(cCommand, {});
    EXPECT_EQ(684, CommandOf([&] { channel.SendKeepAlive(); }));
    EXPECT_THROW(channel.CheckCommandProtocol(), ioa::Exception_t);
}

TEST(Channel, SomeAnswersAreOptional) {
    UnitLink_t link;
    ioa::Channel_t channel(link);
    link.Answers(cAskProduct, {});
    EXPECT_TRUE(channel.ProductDataExt().texts.empty());
    link.Answers(cAskProduct, {cProduct, Frame(248, std::string("more\0", 5))});
    EXPECT_THAT(channel.ProductDataExt().texts, ElementsAre(L"more"));

    link.sent.clear();
    channel.SetTimeData(ioa::TimeData_t());
    EXPECT_THAT(link.SentIds(), ElementsAre(14, 47));
}

// It is corrected for the product that the unit is.
TEST(Channel, AUnitTellsItsPositionWithoutBeingAsked) {
    ScriptedLink_t link;
    link.Answers(cAskProduct,
                 {FrameOf(255, short{9301}, short{210}), Frame(253, std::string("A\1\0", 3))});
    ioa::Channel_t channel(link);
    link.sent.clear();
    std::string position(64, '\0');
    position[16] = 4;
    link.Says(Frame(51, position));
    EXPECT_EQ(3, channel.GetPvt().fix);
    EXPECT_THAT(link.SentIds(), ElementsAre());
}
