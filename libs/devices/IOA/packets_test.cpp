/*
 * Checks the small packets byte by byte in both directions, including what a unit may send that
 * has no meaning.
 */
#include "IOA/packets.h"

#include <gmock/gmock.h>

#include "IOL/exception.h"
#include "support/scripted_link.h"

using testing::ElementsAre;

TEST(Packets, RequestsAreBits) {
    ioa::DataRqst_t packet(28);
    EXPECT_EQ(std::string(2, '\0'), BytesOf(packet.ProduceFrame()));
    // The mask is F001, low byte first. Bits 13 to 15 are lost, so 1001 is written back.
    packet.AcceptFrame(Frame(28, "\x01\xF0"));
    EXPECT_THAT(packet.requests, ElementsAre(0, 12)) << "the highest three mean nothing";
    EXPECT_EQ(std::string("\x01\x10"), BytesOf(packet.ProduceFrame()));
}

TEST(Packets, NamesAreUtf8AndHaveAnEnd) {
    EXPECT_EQ(std::string("\xC3\x84\0", 3), BytesOf(ioa::UnitNamePacket_t(L"Ä").ProduceFrame()));
    ioa::UnitNamePacket_t packet;
    packet.AcceptFrame(Frame(525, std::string("\xC3\x84\0", 3)));
    EXPECT_EQ(L"Ä", packet.name);
    packet.AcceptFrame(Frame(525, std::string(1, '\0')));
    EXPECT_EQ(L"", packet.name);
    // A text without its closing zero is a bad frame.
    EXPECT_THROW(packet.AcceptFrame(Frame(525, "A")), iol::BadFrame_t);
}

TEST(Packets, DateAndTime) {
    // The year is E3 07, thus 07E3 or 2019, and the hour also takes two bytes.
    const std::string bytes("\x07\x0E\xE3\x07\x05\0\x2A\x09", 8);
    ioa::TimeData_t time;
    time.AcceptFrame(Frame(14, bytes));
    EXPECT_EQ(7, time.month);
    EXPECT_EQ(14, time.day);
    EXPECT_EQ(2019, time.year);
    EXPECT_EQ(5, time.hour);
    EXPECT_EQ(42, time.minute);
    EXPECT_EQ(9, time.second);
    EXPECT_EQ(bytes, BytesOf(time.ProduceFrame()));
}
