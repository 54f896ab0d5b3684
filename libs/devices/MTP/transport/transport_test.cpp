/*
 * Tests the transactions over fake pipes. `Ask` runs through the manager into the worker, and the
 * worker's reads come back to a queue that holds one scripted packet for each read. So the order
 * and the bounds of the packets in a script are just what the worker meets. Every scripted object
 * has a manager of its own, which counts from 1, so scripted answers carry transaction 1. The last
 * tests use a device in memory for timeouts and threads, and damaged scripts for robustness.
 */
#include <gmock/gmock.h>

#include <deque>
#include <thread>

#include "GLO/exception.h"
#include "MTP/transport/transaction_manager.h"
#include "support/damaged_input.h"
#include "support/mtp_in_memory.h"

namespace {

using mtp::Bytes_t;
using Packets_t = std::deque<Bytes_t>;

// Answers with given packets, whatever it is asked.
class ScriptedPipes_t : public mtp::BulkPipes_t {
public:
    // The manager is a member and so already constructed here, and virtual calls reach the
    // overrides below.
    explicit ScriptedPipes_t(Packets_t given) : packets(std::move(given)) {
        manager.Initialize(*this);
    }

    std::size_t InPacketSize() const override { return 64; }
    std::size_t OutPacketSize() const override { return 64; }
    // A delay longer than the limit fails at once, without any waiting, and leaves the packet in
    // the queue. A packet has to fit the buffer, which holds 64 bytes when a container begins.
    std::error_code Read(std::span<std::uint8_t> buffer, std::chrono::milliseconds limit,
                         std::size_t& count) override {
        if (packets.empty() || limit < delay) {
            return std::make_error_code(std::errc::timed_out);
        }
        count = packets.front().size();
        std::ranges::copy(packets.front(), buffer.begin());
        packets.pop_front();
        return {};
    }
    std::error_code Write(std::span<std::uint8_t>, std::chrono::milliseconds) override {
        return {};
    }
    void ClearStalls() override {}

    // The data of operation 0x1009 in transaction 1, or "failed" or "none".
    std::string Answer() {
        try {
            // An empty string means data without bytes, while "none" means that a response came
            // instead of data.
            const auto data = mtp::Ask(manager, 0x1009, {5});
            return data ? std::string(data->begin(), data->end()) : "none";
        } catch (const glo::CommunicationsError_t&) {
            return "failed";
        }
    }

    Packets_t packets;
    std::chrono::seconds delay{0};
    mtp::TransactionManager_t manager;
};

// The numbers are little-endian: length 12, type 3, code 0x2001, transaction 1. The stale one
// differs in its transaction, 9, which no script here reaches.
const Bytes_t cOk = {12, 0, 0, 0, 3, 0, 0x01, 0x20, 1, 0, 0, 0};
const Bytes_t cStale = {12, 0, 0, 0, 3, 0, 0x01, 0x20, 9, 0, 0, 0};

// The length is given apart from the payload so that a case can announce a wrong one. It includes
// the 12 bytes of the header: 14 announces two bytes of payload.
Bytes_t Data(std::uint8_t length, const std::string& payload) {
    const std::string header = {static_cast<char>(length), 0, 0, 0, 2, 0, 0x09, 0x10, 1, 0, 0, 0};
    const std::string packet = header + payload;
    return {packet.begin(), packet.end()};
}

TEST(MtpTransport, FindsTheAnswerAmongThePackets) {
    // With three stale packets `Seek` tests each, reads one more after the third and gives up, so
    // the data is dropped too. With two, the third test finds the data. In "cut short" 15 bytes
    // are announced and 14 come, so the read for the last one finds an empty queue and times out.
    const struct {
        const char* what;
        Packets_t packets;
        const char* answer;
    } cases[] = {
        {"plain", {Data(14, "ab"), cOk}, "ab"},
        {"no bytes", {Data(12, ""), cOk}, ""},
        {"header apart, empty packets", {Data(14, ""), {'a'}, {}, {'b'}, {}, cOk}, "ab"},
        {"surplus in the first packet", {Data(13, "ab"), cOk}, "a"},
        {"surplus later", {Data(14, "a"), {'b', 'c'}, cOk}, "ab"},
        {"response in place of data", {cOk}, "none"},
        {"two stale each time", {cStale, {1}, Data(13, "a"), {}, cStale, cStale, cOk}, "a"},
        {"three stale, then one is dropped", {cStale, cStale, cStale, Data(13, "a")}, "failed"},
        {"length below the header", {Data(11, "")}, "failed"},
        {"length beyond 32 bits", {{255, 255, 255, 255, 2, 0, 0x09, 0x10, 1, 0, 0, 0}}, "failed"},
        {"cut short", {Data(15, "ab")}, "failed"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        ScriptedPipes_t pipes(c.packets);
        EXPECT_EQ(c.answer, pipes.Answer());
        // What stays in the pipe would be met by the next transaction, so failures have to use up
        // their packets as well.
        EXPECT_TRUE(pipes.packets.empty());
    }
}

TEST(MtpTransport, KeepsFiveParametersOfAResponse) {
    Bytes_t response = cOk;
    for (std::uint8_t i = 1; i <= 7; ++i) {
        response.insert(response.end(), {i, 0, 0, 0});
    }
    // 12 bytes of header and 7 parameters of 4 bytes. The worker reads just those parameters that
    // the length covers, so with 12 it would read none.
    response[0] = 40;
    ScriptedPipes_t pipes({response});
    mtp::DataTransaction_t transaction(mtp::Direction_t::None, 0x1003);
    pipes.manager.PerformTransaction(transaction);
    EXPECT_THAT(transaction.Response().parameters, testing::ElementsAre(1, 2, 3, 4, 5));
}

TEST(MtpTransport, ADeviceHasAMinuteToStoreAFile) {
    // The limit of 10 seconds is multiplied by 6 for 0x100D, which just reaches the delay of 60.
    // For 0x100B it stays at 10, and the read fails.
    for (const auto& [operation, isAnswered] : {std::pair{0x100D, true}, {0x100B, false}}) {
        ScriptedPipes_t pipes({cOk});
        pipes.delay = std::chrono::seconds(60);
        mtp::DataTransaction_t transaction(mtp::Direction_t::ToDevice,
                                           static_cast<std::uint16_t>(operation));
        const auto perform = [&] { pipes.manager.PerformTransaction(transaction); };
        if (isAnswered) {
            EXPECT_NO_THROW(perform());
        } else {
            EXPECT_THROW(perform(), glo::CommunicationsError_t);
        }
    }
}

TEST(MtpTransport, EndlessEmptyPacketsTimeOut) {
    MtpInMemory_t device({}, "split \n on GetStorageIDs empty 1");
    // An empty packet is a successful read, so the limit of a single read doesn't end this. The
    // deadline in `ReadSome` does.
    EXPECT_THROW(mtp::Ask(device.manager, mtp::gcMtpOpGetStorageIds), glo::CommunicationsError_t);
}

TEST(MtpTransport, ThreadsTakeTurns) {
    MtpInMemory_t device({}, "");
    const auto ask = [&] {
        for (int i = 0; i < 128; ++i) {
            EXPECT_EQ(Bytes_t(4), mtp::Ask(device.manager, mtp::gcMtpOpGetStorageIds));
        }
    };
    std::thread other(ask);
    ask();
    other.join();
    // Two threads with 128 transactions each make 256, which is 00010000 in little-endian bytes. A
    // number used twice or skipped would change the last response.
    EXPECT_THAT(device.Transcript(), testing::EndsWith("0c000000 0300 0120 00010000\n"));
}

// Each packet stands behind a byte with its size, so that damage moves their bounds too.
TEST(MtpTransport, SurvivesDamage) {
    std::string sound;
    // The first data packet is full, with 12 + 52 = 64 bytes, and the next brings the 16 that are
    // left of 80.
    for (const Bytes_t& packet : {cStale, Data(80, std::string(52, 'a')), Bytes_t(16, 'b'), cOk}) {
        sound += static_cast<char>(packet.size()) + std::string(packet.begin(), packet.end());
    }
    ForEachDamaged(sound, [](const std::string& bytes) {
        Packets_t packets;
        for (std::size_t start = 0; start < bytes.size(); start += 1 + packets.back().size()) {
            // The remainder keeps a damaged size within 0 to 64, the most that fits the buffer of
            // a first read. `substr` shortens the packet at the end of the bytes.
            const std::string packet = bytes.substr(start + 1, std::uint8_t(bytes[start]) % 65);
            packets.emplace_back(packet.begin(), packet.end());
        }
        // Any answer will do, "failed" included. Another exception would escape and fail the test.
        ScriptedPipes_t(packets).Answer();
    });
}

}  // namespace
