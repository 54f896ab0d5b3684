/*
 * Plays the unit: puts transfers together into packets, finds the answer to each and keeps
 * transfers ready for reading. Take collects a packet and passes it to Answer, which schedules the
 * actions of the first rule that fits or, without one, those of the unit's memory. Schedule queues
 * them in mDue with their times, and Tick hands those that are due to Do, which fills the queues
 * that Give empties. Nothing here runs by itself, so delayed actions happen only when Tick is
 * called again.
 */
#include "usb_unit/unit.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "plat/maker.h"

namespace usb_unit {

namespace {

constexpr std::size_t cHeaderSize = 12;

// USB descriptors hold 16-bit numbers with the low byte first, so 0x1234 is written as cLow 0x34,
// then cHigh 0x12.
constexpr unsigned char cLow(unsigned number) {
    return number & 0xFF;
}
constexpr unsigned char cHigh(unsigned number) {
    return number >> 8 & 0xFF;
}

constexpr unsigned cVendor = plat::maker::gcUsbVendorId;
constexpr unsigned char cSize = Unit_t::gcPacketSize;

// The 39 is the length of the configuration with all that follows it, 9 + 9 + 3 * 7, and has to
// change along with the endpoints. Their addresses must agree with Endpoint_t.
constexpr unsigned char cUnitDescriptors[] = {
    // device: USB 2.0, vendor, product 3, release 1, one configuration
    18, 1, 0x00, 0x02, 0xFF, 0, 0, 64, cLow(cVendor), cHigh(cVendor), 3, 0, 1, 0, 0, 0, 0, 1,
    // configuration 1 with one interface
    9, 2, 39, 0, 1, 1, 0, 0xC0, 50,
    // its three endpoints
    9, 4, 0, 0, 3, 0xFF, 0, 0, 0,  //
    7, 5, 0x81, 3, cSize, 0, 1,    // interrupt, in
    7, 5, 0x02, 2, cSize, 0, 0,    // bulk, out
    7, 5, 0x82, 2, cSize, 0, 0,    // bulk, in
};

std::string Hex(const Bytes_t& bytes, std::size_t from) {
    std::string text;
    for (std::size_t i = from; i < bytes.size(); ++i) {
        char digits[3];
        std::snprintf(digits, sizeof digits, "%02x", bytes[i]);
        text += digits;
    }
    return text;
}

// Empty, with id 0, for one that is of no interest to what the unit has in its memory.
Record_t RecordIn(const Bytes_t& packet) {
    if (packet.size() < cHeaderSize || packet[0] != Memory_t::gcLayer) {
        return {};
    }
    // The id is taken from the two low bytes of its field: 4b 00 gives 75.
    return {static_cast<std::uint16_t>(packet[4] | packet[5] << 8),
            {packet.begin() + cHeaderSize, packet.end()}};
}

// The size is checked before the bytes are compared, so the comparison stays inside the packet:
// `on 20.10 u16:151` needs 12 + 2 bytes. A rule without data fits whatever data the packet has.
bool Fits(const Rule_t& rule, const Bytes_t& packet) {
    return rule.timesLeft > 0 && packet.size() >= cHeaderSize + rule.start.size() &&
           packet[0] == rule.layer && (packet[4] | packet[5] << 8) == rule.id &&
           std::equal(rule.start.begin(), rule.start.end(), packet.begin() + cHeaderSize);
}

}  // namespace

Unit_t::Unit_t(Script_t script, const std::string& transcriptPath)
    : mRules(std::move(script.rules)),
      mMemory(std::move(script.contents)),
      mRegions(std::move(script.regions)),
      mTranscript(transcriptPath) {
    // Plugs the unit in for the first time. mAddress goes from 1 to 2, and the transcript, which
    // is open by now, gets "plugged 2".
    Do({Action_t::Kind_t::Return, {}, 0});
}

Bytes_t Unit_t::Descriptors() const {
    return {std::begin(cUnitDescriptors), std::end(cUnitDescriptors)};
}

void Unit_t::Tick() {
    // The times in mDue never decrease, so looking at the front is enough. The freeze is checked
    // in each round because a Freeze done here must hold back the actions behind it.
    while (!mDue.empty() && mDue.front().time <= Clock_t::now() && !IsFrozen()) {
        const Action_t action = std::move(mDue.front().action);
        mDue.pop_front();
        Do(action);
    }
}

// A unit does not go on with a transfer that the last program left unfinished.
void Unit_t::Claimed() {
    // The flag is set by AskMemory. If only rules have answered since the last claim, what they
    // have queued stays for the next program; otherwise both queues are emptied.
    if (std::exchange(mHasMemoryAnswered, false)) {
        mInterruptTransfers.clear();
        mBulkTransfers.clear();
    }
}

int Unit_t::Take(const Bytes_t& transfer) {
    if (transfer.empty()) {
        Note("> +");
    }
    mPacket.insert(mPacket.end(), transfer.begin(), transfer.end());
    // A transfer that does not fill its last 64 bytes ends the packet. One with 12 + 52 = 64 bytes
    // is complete only after an empty transfer.
    const bool isComplete = transfer.size() % gcPacketSize != 0 || transfer.empty();
    if (isComplete && !mPacket.empty()) {
        Answer(std::exchange(mPacket, {}));
    }
    return 0;
}

// Without a result the read has to wait. A transfer of 100 bytes read in pieces of 64 gives 64 and
// then 36; one of 64 bytes gives 64 and then none.
std::optional<Outcome_t> Unit_t::Give(unsigned int endpoint, std::size_t size) {
    std::deque<Bytes_t>& transfers = Ready(static_cast<Endpoint_t>(endpoint));
    if (transfers.empty()) {
        return std::nullopt;
    }
    Bytes_t& next = transfers.front();
    if (next.size() < size) {
        Bytes_t given = std::move(next);
        transfers.pop_front();
        return Outcome_t{0, given};
    }
    // A read that is filled does not see the end of the transfer; the next one does.
    const Bytes_t given(next.begin(), next.begin() + size);
    next.erase(next.begin(), next.begin() + size);
    return Outcome_t{0, given};
}

void Unit_t::Note(const std::string& event) {
    mTranscript << event << std::endl;  // others read along
}

void Unit_t::Answer(const Bytes_t& packet) {
    NotePacket(">", packet);
    const Record_t record = RecordIn(packet);
    // Comes before the search for a rule, so mRegions gets the record even if a rule swallows the
    // packet.
    mRegions.Take(record);
    const auto rule = std::find_if(mRules.begin(), mRules.end(),
                                   [&](const Rule_t& rule) { return Fits(rule, packet); });
    if (rule == mRules.end()) {
        AskMemory(record);
        return;
    }
    // Must come before Schedule, which may do a Become at once; that replaces mRules and leaves
    // `rule` dangling.
    --rule->timesLeft;
    Schedule(rule->actions);
}

void Unit_t::AskMemory(const Record_t& packet) {
    const Memory_t::Reply_t reply = mMemory.Take(packet);
    for (const std::string& remark : reply.remarks) {
        Note(remark);
    }
    mHasMemoryAnswered |= !reply.actions.empty();
    Schedule(reply.actions);
}

void Unit_t::Schedule(const std::vector<Action_t>& actions) {
    // New actions line up behind those that wait. If a `return` is due in 400 ms, the answer to a
    // packet that arrives now comes after it. A wait at the end of a list delays nothing.
    auto time = mDue.empty() ? Clock_t::now() : std::max(Clock_t::now(), mDue.back().time);
    for (const Action_t& action : actions) {
        if (action.kind == Action_t::Kind_t::Wait) {
            time += std::chrono::milliseconds(action.milliseconds);
        } else {
            mDue.push_back({time, action});
        }
    }
    // Actions without a delay are done right here. By now they are copied to mDue, so a Become may
    // destroy the list they came from.
    Tick();
}

void Unit_t::Do(const Action_t& action) {
    using Kind_t = Action_t::Kind_t;
    switch (action.kind) {
        case Kind_t::Send:
            // The notice on the interrupt endpoint is packet 0.2 without data, and the empty bulk
            // transfer ends the series. The transcript shows only the packet itself, when it is
            // queued and not when it is read.
            mInterruptTransfers.push_back(Packet(0, 2, {}));
            mBulkTransfers.push_back(action.bytes);
            mBulkTransfers.push_back({});
            NotePacket("<", action.bytes);
            break;
        case Kind_t::Interrupt:
        case Kind_t::Bulk:
            Ready(action.kind == Kind_t::Bulk ? Endpoint_t::BulkIn : Endpoint_t::Interrupt)
                .push_back(action.bytes);
            NotePacket("<", action.bytes);
            break;
        case Kind_t::Wait:
            break;  // is in the time of the actions behind it
        case Kind_t::Freeze:
            mFrozenUntil = Clock_t::now() + std::chrono::milliseconds(action.milliseconds);
            break;
        case Kind_t::Vanish:
            // Drops the half-received packet and what was not read yet, but leaves mDue alone, so
            // that a `return` behind it still happens.
            mIsPlugged = false;
            mPacket.clear();
            mInterruptTransfers.clear();
            mBulkTransfers.clear();
            Note("unplugged");
            break;
        case Kind_t::Return:
            mIsPlugged = true;
            Note("plugged " + std::to_string(++mAddress));
            break;
        case Kind_t::Become:
            // Takes over only the rules, with fresh counts. The memory and the regions stay those
            // of the first script.
            mRules = ReadUnitScript(action.path).rules;
            break;
    }
}

// Less than a header is written as raw bytes; otherwise layer, id and data, as in "< 20.74 0000".
void Unit_t::NotePacket(const char* direction, const Bytes_t& packet) {
    if (packet.size() < cHeaderSize) {
        Note(std::string(direction) + " raw " + Hex(packet, 0));
        return;
    }
    const std::string name =
        std::to_string(packet[0]) + "." + std::to_string(packet[4] | packet[5] << 8);
    const std::string data = Hex(packet, cHeaderSize);
    Note(std::string(direction) + " " + name + (data.empty() ? "" : " " + data));
}

}  // namespace usb_unit
