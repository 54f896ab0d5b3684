/*
 * Answers packets the way a unit with records and a list of maps would. Take() sorts a packet by
 * its id: a command or a file request is answered at once, while records that are sent wait in
 * mArrived until the closing packet brings them to Close(). FailsNow() counts records in both
 * directions together; after the failure nothing is answered any more.
 */
#include "usb_unit/memory.h"

#include <algorithm>
#include <string_view>
#include <utility>

namespace usb_unit {

namespace {

enum PacketId_t : std::uint16_t {
    Command = 10,
    Closing = 12,
    Count = 27,
    FileRequest = 89,
    FileData = 90,
    FileAccepted = 91,
    FileError = 92
};

constexpr unsigned int cAbort = 0;
constexpr unsigned int cCategories = 121;

// Which command each kind of record belongs to. Several kinds can share one, so command 4 gives
// the records 29, 30 and 98.
constexpr struct {
    std::uint16_t id;
    unsigned int command;
} cRecordKinds[] = {{19, 3}, {29, 4}, {30, 4}, {98, 4},
                    {99, 6}, {34, 6}, {35, 7}, {152, cCategories}};

// Read, the two qualifiers, the name.
constexpr std::string_view cMapListRequest("\0\0\0\0\x0a\0KORVENDA.KVX\0", 19);
constexpr std::uint8_t cCannotRead = 2;
constexpr std::size_t cFilePiece = 254;

// Time for the computer to fetch what came before: the plug takes all that waits with it.
constexpr unsigned int cMillisecondsBeforeVanishing = 200;

// Nothing for a packet that is no record.
std::optional<unsigned int> CommandFor(std::uint16_t id) {
    for (const auto& kind : cRecordKinds) {
        if (kind.id == id) {
            return kind.command;
        }
    }
    return std::nullopt;
}

bool AsksForRecords(unsigned int command) {
    return std::ranges::any_of(cRecordKinds,
                               [&](const auto& kind) { return kind.command == command; });
}

// Low byte first: 79 00 in hexadecimal is 121. Data that is too short counts as 0, which in a
// command means abort.
unsigned int NumberIn(const Bytes_t& data) {
    return data.size() < 2 ? 0 : data[0] | data[1] << 8;
}

// 300 becomes 2c 01, or 2c 01 00 00 with a width of 4. Only the low 16 bits are kept.
Bytes_t BytesOf(std::size_t number, std::size_t width = 2) {
    Bytes_t bytes{static_cast<std::uint8_t>(number), static_cast<std::uint8_t>(number >> 8)};
    bytes.resize(width);
    return bytes;
}

void Send(std::uint16_t id, const Bytes_t& data, Memory_t::Reply_t& reply) {
    reply.actions.push_back({Action_t::Kind_t::Send, Packet(Memory_t::gcLayer, id, data)});
}

}  // namespace

Memory_t::Reply_t Memory_t::Take(const Record_t& packet) {
    Reply_t reply;
    if (mHasFailed) {
        return reply;
    }
    const unsigned int number = NumberIn(packet.data);
    if (packet.id == Command && AsksForRecords(number)) {
        GiveRecords(number, reply);
    } else if (packet.id == Command && number == cAbort) {
        mAnnounced.reset();
        mArrived.clear();
    } else if (packet.id == Count) {
        mAnnounced = number;
        mArrived.clear();
    } else if (CommandFor(packet.id) && !FailsNow(reply)) {
        mArrived.push_back(packet);
    } else if (packet.id == Closing) {
        Close(number, reply);
    } else if (packet.id == FileRequest && std::ranges::equal(packet.data, cMapListRequest)) {
        GiveMapList(reply);
    }
    return reply;
}

void Memory_t::GiveRecords(unsigned int command, Reply_t& reply) {
    const auto isWanted = [&](const Record_t& record) { return CommandFor(record.id) == command; };
    // Announces all wanted records, also when the unit then fails on the way: of five, two may
    // follow and no closing packet.
    Send(Count, BytesOf(std::ranges::count_if(mContents.records, isWanted)), reply);
    for (const Record_t& record : mContents.records) {
        if (!isWanted(record)) {
            continue;
        }
        if (FailsNow(reply)) {
            return;
        }
        Send(record.id, record.data, reply);
    }
    Send(Closing, BytesOf(command), reply);
}

void Memory_t::GiveMapList(Reply_t& reply) const {
    if (!mContents.mapList) {
        Send(FileError, {cCannotRead, 0, 0}, reply);
        return;
    }
    const Bytes_t& file = *mContents.mapList;
    // 300 bytes make pieces of 254 and 46; 254 bytes make a full one and an empty one.
    const std::size_t pieces = file.size() / cFilePiece + 1;  // the last is never full
    Send(FileAccepted, BytesOf(pieces, 4), reply);
    for (std::size_t piece = 0; piece < pieces; ++piece) {
        const std::size_t start = piece * cFilePiece;
        const std::size_t size = std::min(cFilePiece, file.size() - start);
        // Fills the whole packet with the number, of which the copy leaves just the first byte.
        // After 255 it starts again at 0.
        Bytes_t data(1 + size, static_cast<std::uint8_t>(piece));  // behind its number
        std::copy_n(file.begin() + start, size, data.begin() + 1);
        Send(FileData, data, reply);
    }
}

void Memory_t::Close(unsigned int command, Reply_t& reply) {
    // Both are emptied before the early return below, so that nothing is carried into the next
    // transfer.
    const std::vector<Record_t> arrived = std::exchange(mArrived, {});
    const unsigned int announced = std::exchange(mAnnounced, {}).value_or(0);
    if (arrived.empty() && !AsksForRecords(command)) {
        return;  // a transfer of something else
    }
    if (announced != arrived.size()) {
        reply.remarks.push_back("wrong count: " + std::to_string(announced) + " announced, " +
                                std::to_string(arrived.size()) + " sent");
    }
    const auto stray = std::ranges::find_if(
        arrived, [&](const Record_t& record) { return CommandFor(record.id) != command; });
    // The remark does not keep the records out; they still join the others below. CommandFor() has
    // a value here because Take() lets in only known kinds.
    if (stray != arrived.end()) {
        reply.remarks.push_back("wrong closing command: " + std::to_string(command) + ", not " +
                                std::to_string(*CommandFor(stray->id)));
    }
    // This has to come before the insertion, or the new categories would go with the old.
    if (command == cCategories) {
        std::erase_if(mContents.records,
                      [](const Record_t& record) { return CommandFor(record.id) == cCategories; });
    }
    mContents.records.insert(mContents.records.end(), arrived.begin(), arrived.end());
}

// Counts one more record, unless the script lets the unit fail before it.
bool Memory_t::FailsNow(Reply_t& reply) {
    // Compares before it counts: with a limit of 2, two records pass and the third fails.
    mHasFailed = mMovedRecords++ == mContents.recordsUntilFailure;
    if (mHasFailed && mContents.vanishesThen) {
        reply.actions.push_back({Action_t::Kind_t::Wait, {}, cMillisecondsBeforeVanishing});
        reply.actions.push_back({Action_t::Kind_t::Vanish, {}});
    }
    return mHasFailed;
}

}  // namespace usb_unit
