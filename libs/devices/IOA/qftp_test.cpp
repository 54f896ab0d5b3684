/*
 * Checks Qftp_t in both directions of a transfer. Receive and Serve talk to a ScriptedLink_t,
 * which plays prepared frames made by the helpers below and keeps what was sent for comparison.
 * Send goes through a UsbLink_t to an EmulatedUnit_t, whose transcript shows the packets that
 * reached it. The files lie in the test's temporary folder. A script that runs out ends in
 * glo::Timeout_t, which several tests use to show that the code still waits for more.
 */
#include "IOA/qftp.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "IOL/exception.h"
#include "IOU/usb_link.h"
#include "support/emulated_unit.h"
#include "support/scripted_link.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

enum : unsigned short { cRequest = 89, cData = 90, cAccept = 91, cError = 92 };

std::string PathOf(const std::string& name) {
    return testing::TempDir() + name;
}

// Widens char by char, so the path comes out right as long as it is plain ASCII.
std::wstring Wide(const std::string& text) {
    return {text.begin(), text.end()};
}

// The temporary stream closes at the end of the statement, so the content is written before the
// code under test opens the file.
void WriteFile(const std::string& name, const std::string& content) {
    std::ofstream(PathOf(name)) << content;
}

// A missing file gives an empty string, just like an empty one.
std::string ReadFile(const std::string& name) {
    std::ostringstream content;
    content << std::ifstream(PathOf(name)).rdbuf();
    return content.str();
}

// The number takes one byte in front of the data, so it wraps from 255 to 0.
iol::Frame_t Data(unsigned char sequence, const std::string& data) {
    return Frame(cData, std::string(1, static_cast<char>(sequence)) + data);
}

iol::Frame_t Accept(unsigned int limit) {
    return FrameOf(cAccept, limit);
}

// FrameOf serves here to pack the type into two bytes; BytesOf drops its id of 0.
iol::Frame_t Error(unsigned short type, const std::string& message) {
    return Frame(cError, BytesOf(FrameOf(0, type)) + message + std::string(1, '\0'));
}

iol::Frame_t Request(unsigned short type, const std::string& path) {
    return Frame(cRequest,
                 BytesOf(FrameOf(0, type, short{0}, short{10})) + path + std::string(1, '\0'));
}

// A full packet: 254 bytes of data, 255 with the number. A shorter one ends the file.
const std::string cFull(254, 'x');

}  // namespace

TEST(Qftp, TakesAFileFromTheUnit) {
    // The limit in Accept counts packets, not bytes: under 100, a packet of 254 bytes is followed
    // by another; under 1, it is the last. The number 255 comes just before 0, so at the start it
    // looks like a repeated predecessor.
    const struct {
        const char* what;
        std::vector<iol::Frame_t> answers;
        std::string content;
    } cases[] = {
        {"repeated and foreign packets",
         {Frame(12), Accept(100), Data(0, cFull), Data(0, cFull), Frame(12), Data(1, "end"),
          Data(2, "more")},
         cFull + "end"},
        {"no more than announced", {Accept(1), Data(0, cFull), Data(1, "end")}, cFull},
        {"255 is taken for a repetition", {Accept(100), Data(255, "no"), Data(0, "yes")}, "yes"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        ScriptedLink_t link;
        link.Answers(cRequest, c.answers);
        ioa::Qftp_t(link).Receive({0, 10, L"Ä"}, Wide(PathOf("received")));
        EXPECT_EQ(c.content, ReadFile("received"));
        // Three little-endian shorts, 0, 0 and 10, then the path in UTF-8 (C3 84 for Ä) and its
        // closing zero.
        EXPECT_EQ(std::string("\0\0\0\0\x0A\0\xC3\x84\0", 9), BytesOf(link.sent.front()));
    }
}

TEST(Qftp, TellsWhyThereIsNoFile) {
    ScriptedLink_t link;
    const std::wstring path = Wide(PathOf("received"));
    // The local file must be opened before the request goes out, so a bad path leaves the unit
    // undisturbed.
    EXPECT_THROW(ioa::Qftp_t(link).Receive({}, path + L"/no/folder"), ioa::QftpLocalFileError_t);
    EXPECT_TRUE(link.sent.empty());

    const struct {
        std::vector<iol::Frame_t> answers;
        const wchar_t* reason;
    } cases[] = {
        {{Error(2, "gone")}, L"Code: 2, gone"},
        {{Accept(9), Data(0, cFull), Error(2, "")}, L"Code: 2"},
    };
    for (const auto& c : cases) {
        link.Answers(cRequest, c.answers);
        try {
            ioa::Qftp_t(link).Receive({}, path);
            ADD_FAILURE() << "counts as received";
        } catch (const ioa::QftpTransferError_t& error) {
            EXPECT_EQ(c.reason, error.Reason());
            EXPECT_EQ(2, error.Type());
        }
    }
    // A full packet promises another, so silence after it is a timeout and not a finished file.
    link.Answers(cRequest, {Accept(9), Data(0, cFull)});
    EXPECT_THROW(ioa::Qftp_t(link).Receive({}, path), glo::Timeout_t);
    // 6 is not accepted as an error type, so the frame counts as malformed and not as a refusal.
    link.Answers(cRequest, {Error(6, "")});
    EXPECT_THROW(ioa::Qftp_t(link).Receive({}, path), iol::BadFrame_t);
}

TEST(Qftp, GivesAFileToTheUnit) {
    // 508 bytes fill two packets, numbers 0 and 1, and no empty one follows. 254 * 256 + 1 bytes
    // need 257 packets, the last with number 256 modulo 256, which is 0. For an empty file the
    // request is the last packet.
    const struct {
        std::size_t size;
        const char* lastPacket;
    } cases[] = {
        {0, "> 20.89 "},
        {300, "> 20.90 01"},
        {508, "> 20.90 01"},
        {254 * 256 + 1, "> 20.90 00"},  // the numbers start again
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.size);
        EmulatedUnit_t unit("on 20.89\n send 20.91 u32:100000");
        unit.Run([&] {
            WriteFile("sent", std::string(c.size, 'x'));
            thr::CancelRequestedFunctor_t never;
            iou::UsbLink_t link(never, "1-2.3", iol::gcDefaultTimeout);
            ioa::Qftp_t(link).Send({}, Wide(PathOf("sent")));
            const std::string transcript = unit.Transcript();
            EXPECT_THAT(transcript.substr(transcript.rfind("> 20.")),
                        testing::StartsWith(c.lastPacket));
        });
    }
}

TEST(Qftp, TheUnitCanRefuseOrStopAFile) {
    // A rule with "times 1" serves one request and gives way to the next, so their order matters:
    // refused, answered with a foreign packet, then accepted but stopped at the data.
    EmulatedUnit_t unit(R"(
        on 20.89 times 1
            send 20.92 u16:1 "full"
        on 20.89 times 1
            send 20.12
        on 20.89
            send 20.91 u32:100000
        on 20.90
            send 20.92 u16:1 "full")");
    unit.Run([] {
        WriteFile("sent", std::string(1000, 'x'));
        thr::CancelRequestedFunctor_t never;
        iou::UsbLink_t link(never, "1-2.3", iol::gcDefaultTimeout);
        ioa::Qftp_t qftp(link);
        EXPECT_THROW(qftp.Send({}, Wide(PathOf("sent"))), ioa::QftpTransferError_t);
        EXPECT_THROW(qftp.Send({}, Wide(PathOf("sent"))), ioa::QftpInternalError_t);
        EXPECT_THROW(qftp.Send({}, Wide(PathOf("sent"))), iol::Abort_t);
    });
}

TEST(Qftp, ServesOnlyItsFolder) {
    WriteFile("secret", "secret");
    const std::string folder = PathOf("served");
    std::filesystem::create_directory(folder);
    // Type 0 fetches a file from the folder and is refused with code 2; type 1 stores one there
    // and is refused with code 1.
    const struct {
        unsigned short type;
        std::string path;
    } cases[] = {
        {0, "../secret"}, {0, PathOf("secret")}, {0, "a/../../secret"}, {0, "missing"},
        {0, ""},          {1, "../secret"},      {1, PathOf("secret")}, {1, "no/folder"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.path);
        ScriptedLink_t link;
        link.Says(Request(c.type, c.path));
        EXPECT_THROW(ioa::Qftp_t(link).Serve(Wide(folder)), glo::Timeout_t) << "goes on waiting";
        ASSERT_THAT(link.SentIds(), ElementsAre(cError));
        EXPECT_EQ(BytesOf(Error(c.type == 0 ? 2 : 1, "")), BytesOf(link.sent.front()));
    }
    // The type 1 requests for this file must not have overwritten it.
    EXPECT_EQ("secret", ReadFile("secret"));

    ScriptedLink_t link;
    link.Says(Request(1, "new"));
    link.Says(Data(0, "content"));
    EXPECT_THROW(ioa::Qftp_t(link).Serve(Wide(folder)), glo::Timeout_t);
    EXPECT_THAT(link.SentIds(), ElementsAre(cAccept));
    EXPECT_EQ("content", ReadFile("served/new"));
}
