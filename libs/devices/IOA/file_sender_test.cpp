/*
 * Tests how ioa::FileSender_t moves a region to a unit, first over a ScriptedLink_t that plays
 * back answers, then over USB with an EmulatedUnit_t, and last through the program's own upload
 * command. A good transfer is a start packet that the unit answers with a status, data packets
 * that each begin with their offset, and an end packet. Region_t rebuilds the unit's memory from
 * the frames sent, and DataIn takes the same bytes out of a transcript. The failing cases look at
 * the exception and also at whether the end packet still went out.
 */
#include "IOA/file_sender.h"

#include <gmock/gmock.h>

#include <fstream>
#include <sstream>
#include <thread>

#include "BIN/stringstream.h"
#include "GLO/exception.h"
#include "IOL/exception.h"
#include "IOU/devices.h"
#include "IOU/exception.h"
#include "IOU/usb_link.h"
#include "support/emulated_unit.h"
#include "support/scripted_link.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// The enumeration is unscoped, so its names compare with Id() and go into lists of unsigned short
// without casts.
enum : unsigned short { cData = 36, cEnd = 45, cStatus = 74, cStart = 75 };

// The term i / 251 shifts the sequence a little every 251 bytes. With i * 7 alone the bytes would
// repeat every 256, and a piece written at an offset wrong by a multiple of 256 would look right.
// Pattern(3) is 00 07 0e, which a transcript below spells out.
std::vector<char> Pattern(std::size_t size) {
    std::vector<char> bytes(size);
    for (std::size_t i = 0; i < size; ++i) {
        bytes[i] = static_cast<char>(i * 7 + i / 251);
    }
    return bytes;
}

iol::Frame_t Status(short status) {
    return FrameOf(cStatus, status);
}

// The announced size is separate from the content so that a test can promise more or fewer bytes
// than the source holds.
void Send(ScriptedLink_t& link, const std::vector<char>& content, unsigned int size) {
    bin::stringstream source(content);
    ioa::TransferProgress_t progress;
    ioa::FileSender_t(link).Send(14, size, source, progress);
}

// What the unit has in its memory afterwards, and where each packet began.
struct Region_t {
    explicit Region_t(const ScriptedLink_t& link) {
        for (const iol::Frame_t& frame : link.sent) {
            if (frame.Id() != cData) {
                continue;
            }
            iol::FrameStream_t in(frame);
            unsigned int offset = 0;
            in >> offset;
            const std::vector<char> data = in.Rest();
            offsets.push_back(offset);
            // The size only grows, so the order of the packets does not matter and an empty packet
            // at offset 0 adds nothing. A gap between packets would show up as zeros.
            bytes.resize(std::max<std::size_t>(bytes.size(), offset + data.size()));
            std::copy(data.begin(), data.end(), bytes.begin() + offset);
        }
    }
    std::vector<char> bytes;
    std::vector<unsigned int> offsets;
};

std::string HexOf(const std::vector<char>& bytes) {
    std::string text;
    for (const char byte : bytes) {
        constexpr char cDigits[] = "0123456789abcdef";
        // A negative char is extended with ones when shifted, and the mask takes them off again:
        // byte C3 gives 12 and 3, thus "c3".
        text += {cDigits[byte >> 4 & 15], cDigits[byte & 15]};
    }
    return text;
}

// The data of all packets of a transcript, one after the other.
std::string DataIn(const std::string& transcript) {
    std::string data;
    std::istringstream lines(transcript);
    for (std::string line; std::getline(lines, line);) {
        constexpr std::string_view cBegin = "> 20.36 ";
        if (line.starts_with(cBegin)) {
            // The offset is four bytes, thus eight hex digits.
            data += line.substr(cBegin.size() + 8);  // behind the offset
        }
    }
    return data;
}

}  // namespace

TEST(FileSender, SendsARegion) {
    ScriptedLink_t link;
    // Frame 12 comes ahead of the status and after each data packet. The sender has to pass over
    // it, as only a status means something here.
    link.Answers(cStart, {Frame(12), Status(0)});
    link.Answers(cData, {Frame(12)});
    const std::vector<char> content = Pattern(70000);
    Send(link, content, 70000);

    EXPECT_EQ(cStart, link.sent.front().Id());
    // The region number 14 goes out as two bytes, low byte first. The length is given because the
    // literal contains a zero.
    EXPECT_EQ(std::string("\x0E\0", 2), BytesOf(link.sent.front()));
    // The start packet gets a longer time-out than the rest, as a unit may take its time before it
    // accepts a region.
    EXPECT_EQ(60000u, link.sendTimeouts.front());
    EXPECT_EQ(iol::gcDefaultTimeout, link.sendTimeouts.back());
    EXPECT_EQ(cEnd, link.sent.back().Id());

    const Region_t region(link);
    EXPECT_EQ(content, region.bytes);
    // Pieces of 250 bytes, but none reaches across a multiple of 64 KiB.
    ASSERT_EQ(281u, region.offsets.size());
    // 262 pieces of 250 bytes reach 65500. The next one is cut to 36 bytes to stop at 65536, and
    // the remaining 4464 bytes take 18 more, which makes 281.
    EXPECT_EQ(65500u, region.offsets[262]);
    EXPECT_EQ(65536u, region.offsets[263]);
    EXPECT_EQ(65750u, region.offsets[264]);
}

TEST(FileSender, AnEmptyRegionIsOneEmptyPacket) {
    ScriptedLink_t link;
    link.Answers(cStart, {Status(0)});
    Send(link, {}, 0);
    EXPECT_THAT(link.SentIds(), ElementsAre(cStart, cData, cEnd));
    // The packet still carries its four-byte offset, with no data behind it.
    EXPECT_EQ(std::string(4, '\0'), BytesOf(link.sent[1]));
}

TEST(FileSender, SendsNoMoreThanWasAnnounced) {
    ScriptedLink_t link;
    link.Answers(cStart, {Status(0)});
    const std::vector<char> content = Pattern(600);
    Send(link, content, 300);
    EXPECT_EQ(std::vector<char>(content.begin(), content.begin() + 300), Region_t(link).bytes);
}

TEST(FileSender, PiecesFitThePacketsOfOtherLinks) {
    // Four bytes of each packet go to the offset. A size of 104 leaves 100 bytes, so 300 bytes
    // take 3 pieces; 6 leaves 2, so 150. With 5 the pieces are the usual 250 bytes, thus 250 and
    // 50.
    const struct {
        unsigned int packetSize;
        std::size_t pieces;
    } cases[] = {{104, 3}, {6, 150}, {5, 2}};  // too small a size is none
    for (const auto& c : cases) {
        ScriptedLink_t link;
        bin::stringstream source(Pattern(300));
        ioa::TransferProgress_t progress;
        ioa::FileSender_t(link).CompleteSend(14, 300, source, progress,
                                             glo::Optional_t<unsigned int>(c.packetSize),
                                             thr::TransferPhase_t::Data);
        EXPECT_EQ(c.pieces, Region_t(link).offsets.size()) << c.packetSize;
    }
}

TEST(FileSender, TellsTheUnitWhenItEndsEarly) {
    using Cause_t = iol::Abort_t::Cause_t;
    // The source always has 500 bytes, two full pieces. Sizes 501 and 751 both fail when the third
    // piece is fetched, so the same packets are sent. In "stopped" even a status of 0 ends the
    // transfer, because a unit that is content says nothing during the data.
    const struct {
        const char* what;
        std::vector<iol::Frame_t> toStart;
        std::vector<iol::Frame_t> toData;
        unsigned int size;
        Cause_t cause;
        std::vector<unsigned short> sent;
    } cases[] = {
        {"refused", {Status(3)}, {}, 500, Cause_t::Refused, {cStart, cEnd}},
        {"stopped",
         {Status(0)},
         {Frame(12), Status(0)},
         500,
         Cause_t::ByDevice,
         {cStart, cData, cEnd}},
        {"file too short", {Status(0)}, {}, 501, Cause_t::NoData, {cStart, cData, cData, cEnd}},
        {"file much too short",
         {Status(0)},
         {},
         751,
         Cause_t::NoData,
         {cStart, cData, cData, cEnd}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        ScriptedLink_t link;
        link.Answers(cStart, c.toStart);
        link.Answers(cData, c.toData);
        // A try block rather than EXPECT_THROW, because the cause inside the exception is checked
        // too.
        try {
            Send(link, Pattern(500), c.size);
            ADD_FAILURE() << "counts as sent";
        } catch (const iol::Abort_t& error) {
            EXPECT_EQ(c.cause, error.Cause());
        }
        EXPECT_EQ(c.sent, link.SentIds());
    }
}

// A status that the sender does not know is a bad frame and not a refusal. Unlike after Status(3),
// no end packet follows.
TEST(FileSender, SaysNothingMoreToAUnitThatMakesNoSense) {
    ScriptedLink_t link;
    link.Answers(cStart, {Status(12)});
    EXPECT_THROW(Send(link, {}, 0), iol::BadFrame_t);
    EXPECT_THAT(link.SentIds(), ElementsAre(cStart));
}

TEST(FileSender, TheUserCanCancel) {
    class Cancelled_t : public ioa::TransferProgress_t {
        void Update() const override {
            // Throws at the first report of progress above zero, so exactly one data packet is out
            // by then.
            if (Completed() > 0) {
                throw glo::Terminate_t(__FILE__, __LINE__);
            }
        }
    } progress;
    ScriptedLink_t link;
    link.Answers(cStart, {Status(0)});
    link.cancelRequested.Set();
    bin::stringstream source(Pattern(500));
    EXPECT_THROW(ioa::FileSender_t(link).Send(14, 500, source, progress), glo::Terminate_t);
    EXPECT_THAT(link.SentIds(), ElementsAre(cStart, cData, cEnd));
    // The request was set before the transfer and has to be cleared when Terminate_t arrives here.
    EXPECT_FALSE(link.cancelRequested());
}

// Some units restart when they have accepted a region. They then expect its data.
TEST(FileSender, GoesOnOverANewLink) {
    EmulatedUnit_t unit("on 20.75\n wait 100\n vanish\n wait 300\n return");
    unit.Run([&] {
        thr::CancelRequestedFunctor_t never;
        const std::string name = *iou::FindFirstBrelkoDevice();
        ioa::TransferProgress_t progress;
        // The link lives only inside this lambda. It is closed when the exception leaves, before
        // the loop below opens the device again.
        const auto announce = [&] {
            iou::UsbLink_t link(never, name, iol::gcDefaultTimeout);
            ioa::FileSender_t(link).InitializeSend(14);
            ioa::FileSender_t(link).WaitForResponse(14, progress);
        };
        EXPECT_THROW(announce(), iou::Exception_t);
        EXPECT_THAT(unit.Transcript(), HasSubstr("> 20.75 0e00"));
        std::unique_ptr<iou::UsbLink_t> link;
        // The unit stays away for a while, so opening fails at first. The pauses add up to 5
        // seconds at most.
        for (int attempt = 0; attempt < 100 && link == nullptr; ++attempt) {
            try {
                link = std::make_unique<iou::UsbLink_t>(never, name, iol::gcDefaultTimeout);
            } catch (const iou::Exception_t&) {
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
            }
        }
        // Leaves only the lambda when it fails, which is enough to keep the null link from being
        // used below.
        ASSERT_NE(nullptr, link);
        bin::stringstream source(Pattern(3));
        // CompleteSend goes on without a second start packet: the unit accepted the region before
        // it vanished. The transcript ends with offset 00000000, the data 00070e and the end
        // packet.
        ioa::FileSender_t(*link).CompleteSend(14, 3, source, progress, {},
                                              thr::TransferPhase_t::Data);
        EXPECT_THAT(unit.Transcript(), EndsWith("> 20.36 0000000000070e\n> 20.45 0e00\n"));
    });
}

TEST(FileSender, TheUserNeedNotWaitForAUnitThatMakesUpItsMind) {
    EmulatedUnit_t unit("on 20.75");
    unit.Run([&] {
        thr::CancelRequestedFunctor_t cancelRequested;
        iou::UsbLink_t link(cancelRequested, "1-2.3", iol::gcDefaultTimeout);
        // The unit never answers the start packet, so Send is still waiting when this thread sets
        // the request.
        std::thread user([&] {
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
            cancelRequested.Set();
        });
        bin::stringstream source(Pattern(3));
        ioa::TransferProgress_t progress;
        EXPECT_THROW(ioa::FileSender_t(link).Send(14, 3, source, progress), glo::Terminate_t);
        // The thread holds a reference to cancelRequested, and a std::thread that is destroyed
        // unjoined terminates the program.
        user.join();
        EXPECT_FALSE(cancelRequested());
        EXPECT_THAT(unit.Transcript(), EndsWith("> 20.75 0e00\n> 20.45 0e00\n"));
    });
}

// The same from outside: the program, the system's USB and a unit.
class Upload : public testing::Test {
protected:
    static std::string UploadTo(EmulatedUnit_t& unit, const std::vector<char>& content,
                                const std::string& size = {}) {
        const std::string path = testing::TempDir() + "region";
        // The stream is a temporary and closes at the end of this statement, so the file is
        // complete before the program reads it.
        std::ofstream(path).write(content.data(), static_cast<std::streamsize>(content.size()));
        return unit.Probe("usb upload 14 " + path + " " + size + "\nusb list\n");
    }
};

TEST_F(Upload, AMegabyteArrivesByteForByte) {
    EmulatedUnit_t unit;
    const std::vector<char> content = Pattern(1 << 20);
    EXPECT_THAT(UploadTo(unit, content), StartsWith("ok\n"));
    const std::string transcript = unit.Transcript();
    // EXPECT_TRUE keeps a failure from printing two texts of two million digits each.
    EXPECT_TRUE(HexOf(content) == DataIn(transcript));
    // Packets of 4096 bytes fill the endpoint and need the transfer without bytes behind them.
    EXPECT_THAT(transcript.substr(0, 300), HasSubstr("\n> +\n> 20.36 00000000"));
}

TEST_F(Upload, WaitsForAUnitThatIsMakingUpItsMind) {
    EmulatedUnit_t unit("on 20.75\n wait 4000\n send 20.74 u16:0");  // more than the time-out
    EXPECT_THAT(UploadTo(unit, Pattern(10)), StartsWith("ok\n"));
}

TEST_F(Upload, EachFailureIsTold) {
    const struct {
        const char* script;
        const char* size;
        const char* answer;
        const char* lastPacket;
    } cases[] = {
        {"on 20.75\n send 20.74 u16:3", "", "error\tiol::Abort_t\t", "> 20.45 0e00\nreleased\n"},
        {"on 20.36 times 1\n on 20.36\n send 20.74 u16:0", "", "error\tiol::Abort_t\t",
         "> 20.45 0e00\nreleased\n"},
        {"", "20001", "error\tiol::Abort_t\t", "> 20.45 0e00\nreleased\n"},
        {"on 20.75\n vanish\n wait 300\n return", "", "error\tiou::BadUsbDevice_t\t", ""},
        {"on 20.36 times 1\n on 20.36\n vanish\n wait 300\n return", "",
         "error\tiou::BadUsbDevice_t\t", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.script);
        EmulatedUnit_t unit(c.script);
        const std::string answer = UploadTo(unit, Pattern(20000), c.size);
        EXPECT_THAT(answer, StartsWith(c.answer));
        EXPECT_THAT(unit.Transcript(), HasSubstr(c.lastPacket));
    }
}
