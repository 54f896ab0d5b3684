/*
 * Runs real links against an emulated unit whose script says what it answers to which packet.
 * Packets are written as layer and id: "0.5" is the greeting of the USB layer, "20.1" the
 * application packet 1. Most tests open a link, which goes through the handshake, send packet 1 to
 * set the script going, and then check what arrives, what is thrown and how long it takes. Some
 * also read the unit's transcript to see what went over the wire.
 */
#include "IOU/usb_link.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <thread>

#include "IOU/devices.h"
#include "IOU/exception.h"
#include "base/settings.h"
#include "support/emulated_unit.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

constexpr char cPlace[] = "1-2.3";
constexpr win::Duration_t cLong = 10000;

class Link_t : public iou::UsbLink_t {
public:
    explicit Link_t(win::Duration_t timeout = iol::gcDefaultTimeout)
        : UsbLink_t(cancelRequested, cPlace, timeout) {}

    // The data are mere filler; with size 0 the packet is a bare header.
    void Send(unsigned short id, std::size_t size = 0, win::Duration_t timeout = cLong) {
        const std::string data(size, 'x');
        SendFrameWithTimeout(iol::Frame_t(id, data.data(), static_cast<std::uint32_t>(data.size())),
                             timeout);
    }

    thr::CancelRequestedFunctor_t cancelRequested;
};

struct EmptyPacket_t : iol::Packet_t {
    using Packet_t::Packet_t;
    void Read(iol::FrameStream_t&) override {}
    void Write(iol::FrameStream_t&) const override {}
};

// Two digits make one byte, so Hex(4084) has 8168 characters and stands for 4084 bytes.
std::string Hex(std::size_t bytes) {
    return std::string(2 * bytes, '1');
}

}  // namespace

TEST(UsbLink, FindsUnitsOfTheMaker) {
    EmulatedUnit_t unit;
    unit.Run([] {
        EXPECT_THAT(iou::FindAllBrelkoDevices(), ElementsAre(cPlace));
        base::settings::SetInt32("UsbVendorId", 1);
        EXPECT_THAT(iou::FindAllBrelkoDevices(), IsEmpty());
        EXPECT_FALSE(iou::FindFirstBrelkoDevice());
        // The link checks the vendor itself after opening, so even a known place is refused.
        EXPECT_THROW(Link_t(), iou::BadUsbDevice_t);
    });
}

TEST(UsbLink, WaitsForAUnitThatIsStillStarting) {
    // The first greeting gets no answer. The second gets an id of two bytes, which is dropped
    // because a number must have four. The third is answered twice, and the spare answer must not
    // be taken for the packet size, 512 - 12 = 500.
    EmulatedUnit_t unit(R"(
        on 0.5 times 1
        on 0.5 times 1
            send 0.6 u16:7
        on 0.5
            send 0.6 u32:77
            send 0.6 u32:77
        on 0.16
            send 0.17 u32:512)");
    unit.Run([] {
        const Link_t link;
        EXPECT_EQ(77u, link.UnitId());
        EXPECT_EQ(500u, link.MaxPacketSize()) << "less the header";
    });
}

TEST(UsbLink, GivesUpOnASilentUnit) {
    EmulatedUnit_t unit("on 0.5");
    unit.Run([&] {
        const win::Timer_t timer;
        // A round of the greeting waits 500 ms, and the deadline is looked at only between rounds.
        // With 600 ms a second round starts at about 500 and ends at about 1000, hence the wide
        // upper bound.
        EXPECT_THROW(Link_t(600), glo::Timeout_t);
        EXPECT_GE(timer.ElapsedTime(), 600u);
        EXPECT_LE(timer.ElapsedTime(), 3000u);
        // The session's destructor does not run when its constructor throws; the unit is let go
        // because the device member is destroyed all the same.
        EXPECT_THAT(unit.Transcript(), EndsWith("released\n"));
    });
}

TEST(UsbLink, TakesOnlyASizeThatPacketsCanHave) {
    // The least size is 12 for the header and 6 for data. So 17 falls back to 255, as does no
    // answer at all, and 18 leaves 6.
    const struct {
        const char* answer;
        std::uint32_t size;
    } cases[] = {
        {"", 255},
        {"send 0.17 u32:0", 255},
        {"send 0.17 u32:12", 255},
        {"send 0.17 u32:17", 255},
        {"send 0.17 u32:18", 6},
    };
    for (const auto& c : cases) {
        EmulatedUnit_t unit(std::string("on 0.16\n") + c.answer);
        unit.Run([&] { EXPECT_EQ(c.size, Link_t().MaxPacketSize()) << c.answer; });
    }
}

TEST(UsbLink, PacketsComeWholeAndInOrder) {
    // A header is 12 bytes long; a read takes 4096.
    EmulatedUnit_t unit("on 20.1\n send 20.2 " + Hex(4084) + "\n send 20.3 " + Hex(5000) +
                        "\n send 20.4");
    unit.Run([] {
        Link_t link;
        link.Send(1);
        // With the header, 4084 makes 4096 bytes: one full read, ended by an empty transfer. 5000
        // makes 5012, which takes two reads of 4096 and 916.
        for (const std::size_t size : {4084, 5000, 0}) {
            EXPECT_EQ(size, link.GetFrameWithTimeout(cLong).Bytes().size());
        }
        // The empty transfers that end packets must not show up as packets themselves.
        EXPECT_THROW(link.GetFrameWithTimeout(10), glo::Timeout_t);
    });
}

TEST(UsbLink, DropsWhatIsNoPacket) {
    // In turn: a single byte, too short for a header; a header with layer 1; one that promises 9
    // bytes but brings 1; and a notice, which has no business on the bulk pipe. Only 20.6 may
    // reach the caller, and reading must go on after each of the others.
    EmulatedUnit_t unit(R"(
        on 20.1
            interrupt 0.2
            bulk 14
            bulk 01000000 05000000 00000000
            bulk 14000000 05000000 09000000 11
            bulk 0.2
            bulk 20.6 11
            bulk)");
    unit.Run([] {
        Link_t link;
        link.Send(1);
        EXPECT_EQ(6, link.GetFrameWithTimeout(cLong).Id());
    });
}

TEST(UsbLink, AUnitWithoutEndDoesNotKeepUs) {
    // More than the 1,048,576 bytes that a packet may have, so the pipe reports an error instead
    // of gathering on.
    EmulatedUnit_t unit("on 20.1\n interrupt 0.2\n bulk " + Hex(1'100'000));
    unit.Run([] {
        Link_t link;
        link.Send(1);
        EXPECT_THROW(link.GetFrameWithTimeout(cLong), iou::BadUsbDevice_t);
    });

    std::string garbage = "on 20.1\n interrupt 0.2";
    // Each of these is a finished transfer but no packet, and no empty one ends the series. The
    // wait is kept busy and ends by its overtime, at about 100 + 1000 ms.
    for (int i = 0; i < 50'000; ++i) {
        garbage += "\n bulk 11";
    }
    EmulatedUnit_t other(garbage);
    other.Run([] {
        Link_t link;
        link.Send(1);
        const win::Timer_t timer;
        EXPECT_THROW(link.GetFrameWithTimeout(100), glo::Timeout_t);
        EXPECT_LE(timer.ElapsedTime(), 5000u);
    });
}

TEST(UsbLink, ReadsAgainWhenMoreIsAnnouncedMeanwhile) {
    // The second notice comes while the bulk pipe is still reading the first series. If it were
    // not counted, 20.7 would stay in the unit, as no third notice follows.
    EmulatedUnit_t unit(R"(
        on 20.1
            interrupt 0.2
            interrupt 0.2
            wait 50
            bulk 20.6
            bulk
            wait 50
            bulk 20.7
            bulk)");
    unit.Run([] {
        Link_t link;
        link.Send(1);
        EXPECT_EQ(6, link.GetFrameWithTimeout(cLong).Id());
        EXPECT_EQ(7, link.GetFrameWithTimeout(cLong).Id());
    });
}

TEST(UsbLink, EndsAPacketThatFillsTheEndpoint) {
    EmulatedUnit_t unit;
    unit.Run([&] {
        Link_t link;
        // 52 bytes and the header fill a packet of 64, so an empty write must follow. One byte
        // more makes 65, which ends with a short packet and needs none.
        link.Send(1, 64 - 12);
        link.Send(2, 64 - 11);
        EXPECT_THAT(unit.Transcript(), HasSubstr("\n> +\n> 20.1 "));
        EXPECT_THAT(unit.Transcript(), Not(HasSubstr("\n> +\n> 20.2 ")));
    });
}

TEST(UsbLink, AWriteThatWasLateDoesNotStandForTheNext) {
    EmulatedUnit_t unit("on 20.1\n freeze 500");
    unit.Run([&] {
        Link_t link;
        link.Send(1);
        EXPECT_THROW(link.Send(2, 0, 50), glo::Timeout_t);
        // The end of write 2 may come in during this wait. Its number is not the latest, so the
        // call goes on until its own packet has gone, and the transcript must hold 20.3.
        link.Send(3);
        EXPECT_THAT(unit.Transcript(), HasSubstr("> 20.3"));
    });
}

// A paused virtual machine, or a computer that swaps.
TEST(UsbLink, TimeDoesNotPassWhileTheProgramStandsStill) {
    // The program stands still for 4 s, far longer than the 1500 ms allowed below. The unit's 600
    // ms run out meanwhile, so the answer is due when the program wakes.
    EmulatedUnit_t unit("on 20.1\n wait 600\n send 20.9\n send 20.2");
    unit.Run([] {
        Link_t link;
        link.Send(1);
        const std::string self = std::to_string(getpid());
        const std::string pause = "sleep 0.1; kill -STOP " + self + "; sleep 4; kill -CONT " + self;
        // A background shell does it, since a stopped program can't wake itself.
        ASSERT_EQ(0, system(("(" + pause + ") &").c_str()));
        EmptyPacket_t answer(2);
        EXPECT_NO_THROW(link.GetPacket(answer, 1500));
        // The clock must run on as usual afterwards: a short wait still ends in time.
        const win::Timer_t timer;
        EXPECT_THROW(link.GetFrameWithTimeout(100), glo::Timeout_t);
        EXPECT_LE(timer.ElapsedTime(), 3000u);
    });
}

TEST(UsbLink, StaysBrokenAfterAPulledPlug) {
    EmulatedUnit_t unit("on 20.1\n send 20.2\n on 20.3\n wait 100\n vanish");
    unit.Run([] {
        Link_t link;
        link.Send(1);
        EXPECT_EQ(2, link.GetFrameWithTimeout(cLong).Id());
        // Either call may be the one that meets the loss, so both stand under one expectation.
        const auto waitWhileThePlugIsPulled = [&] {
            link.Send(3);
            link.GetFrameWithTimeout(win::gcDurationInfinite);
        };
        EXPECT_THROW(waitWhileThePlugIsPulled(), iou::BadUsbDevice_t);
        // Even without any time to wait, the kept error comes before a time-out.
        EXPECT_THROW(link.GetFrameWithTimeout(0), iou::BadUsbDevice_t);
        EXPECT_THROW(link.Send(4), iou::BadUsbDevice_t);
    });
}

TEST(UsbLink, APacketHasArrivedThoughTheUnitLeavesAtOnce) {
    // Without a pause before it leaves, the end of the write and the loss may come in together.
    // The send looks first at whether its packet has gone, and leaves the error to the next call.
    EmulatedUnit_t unit("on 20.3\n vanish");
    unit.Run([] {
        Link_t link;
        EXPECT_NO_THROW(link.Send(3));
        EXPECT_THROW(link.GetFrameWithTimeout(cLong), iou::BadUsbDevice_t);
    });
}

TEST(UsbLink, TheUserCanEndAWaitWithoutALimit) {
    EmulatedUnit_t unit;
    unit.Run([] {
        Link_t link;
        std::thread user([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            link.cancelRequested.Set();
        });
        // Only a wait without a limit looks at the flag, at least every 200 ms, so it ends soon
        // after the 50 ms.
        EXPECT_THROW(link.GetFrameWithTimeout(win::gcDurationInfinite), glo::Terminate_t);
        // The thread uses the link and must end before it does.
        user.join();
    });
}

TEST(UsbLink, HoldsTheUnitForItself) {
    EmulatedUnit_t unit("on 20.1\n send 20.2");
    unit.Run([] {
        Link_t link;
        // The second link fails as it opens, and must leave the first one working: it still sends
        // and receives below.
        EXPECT_THROW(Link_t(), iou::BadUsbDevice_t);
        link.Send(1);
        EXPECT_EQ(2, link.GetFrameWithTimeout(cLong).Id());
    });
}
