/*
 * Tests how packets take frames and how Link_t waits for them. NumberPacket_t, with a single
 * two-byte field, stands for any packet, and ScriptedLink_t supplies the frames in order. The last
 * test replaces its GetFrameWithTimeout to get a device that never falls silent.
 */
#include "IOL/link.h"

#include <gmock/gmock.h>

#include <thread>

#include "IOL/exception.h"
#include "support/scripted_link.h"

using testing::HasSubstr;

namespace {

class NumberPacket_t : public iol::Packet_t {
public:
    explicit NumberPacket_t(unsigned short id) : Packet_t(id) {}
    unsigned short mNumber = 0;

protected:
    void Read(iol::FrameStream_t& in) override { in >> mNumber; }
    void Write(iol::FrameStream_t& out) const override { out << mNumber; }
};

}  // namespace

TEST(Packet, TellsWhatItCouldNotRead) {
    NumberPacket_t packet(74);
    // The first two bytes make 5, low byte first; the other four are left over and ignored.
    packet.AcceptFrame(Frame(74, std::string("\x05\0more", 6)));
    EXPECT_EQ(5, packet.mNumber);

    const std::string bytes("A", 1);
    try {
        packet.AcceptFrame(Frame(74, bytes));
        FAIL() << "a byte is missing";
    } catch (const iol::BadFrame_t& error) {
        // "41 " and 45 spaces make 48 characters, the width of 16 bytes at three each.
        EXPECT_EQ(L"Frame: (ID,DATA)\nID: 74\n0000: 41 " + std::wstring(45, L' ') + L"  A\n",
                  error.Reason());
    }
    // The wrong id ends the process even though the bytes would be too few as well.
    EXPECT_DEATH(packet.AcceptFrame(Frame(75, bytes)), "");
}

TEST(Link, WaitsForTheFrameThatIsWanted) {
    ScriptedLink_t link;
    link.Says(Frame(12));
    link.Says(FrameOf(74, static_cast<unsigned short>(3)));
    link.Says(Frame(13));
    NumberPacket_t packet(74);
    link.GetPacket(packet, 10'000);
    EXPECT_EQ(3, packet.mNumber);
    // Frame 13 is still there, because the wait stopped at the frame it wanted.
    EXPECT_EQ(Frame(13).Id(), link.GetFrameWithTimeout(0).Id());
    // Without a limit GetPacket does not time out by itself; the exception comes from the link,
    // whose script is empty.
    EXPECT_THROW(link.GetPacket(packet, win::gcDurationInfinite), glo::Timeout_t);
}

TEST(Link, WaitsForOneOfSeveralPackets) {
    ScriptedLink_t link;
    link.Says(Frame(12));
    link.Says(FrameOf(91, static_cast<unsigned short>(7)));
    NumberPacket_t error(92);
    NumberPacket_t first(91);
    NumberPacket_t second(91);
    const iol::Link_t::Packets_t packets{&error, &first, &second};
    // Both packets with id 91 fit; the earlier one in the list takes the frame and the other stays
    // untouched.
    EXPECT_EQ(&first, *link.GetPacket(packets, 10'000));
    EXPECT_EQ(7, first.mNumber);
    EXPECT_EQ(0, second.mNumber);
}

// Also on a computer that stands still again and again.
TEST(Link, GivesUpOnADeviceThatTalksOfOtherThings) {
    struct ChattingLink_t : ScriptedLink_t {
        explicit ChattingLink_t(int milliseconds) : pause(milliseconds) {}
        iol::Frame_t GetFrameWithTimeout(win::Duration_t) override {
            std::this_thread::sleep_for(pause);
            return Frame(12);
        }
        const std::chrono::milliseconds pause;
    };
    // With 1 ms it takes many frames to pass the limit of 20. A pause of 1100 ms is a standstill
    // to WaitClock_t and counts as 200, which is still enough after one frame.
    for (const int pause : {1, 1100}) {
        ChattingLink_t link(pause);
        NumberPacket_t packet(74);
        EXPECT_THROW(link.GetPacket(packet, 20), glo::Timeout_t);
        EXPECT_THROW(link.GetPacket({&packet}, 20), glo::Timeout_t);
    }
}
