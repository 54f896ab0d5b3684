#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "usb_unit/script.h"

namespace usb_unit {

// The user's data in an emulated unit, as records whose bytes it never looks into.
//
// It answers the commands 3, 4, 6, 7 and 121 with the records of that kind, and a request for its
// list of maps. What it is sent joins those records when the transfer is closed; only the names of
// categories replace theirs. An aborted transfer leaves nothing.
class Memory_t {
public:
    static constexpr std::uint8_t gcLayer = 20;

    struct Reply_t {
        std::vector<Action_t> actions;
        std::vector<std::string> remarks;  // for the transcript: what the computer did wrong
    };

    explicit Memory_t(Contents_t contents) : mContents(std::move(contents)) {}

    Reply_t Take(const Record_t& packet);

private:
    void GiveRecords(unsigned int command, Reply_t& reply);
    void GiveMapList(Reply_t& reply) const;
    void Close(unsigned int command, Reply_t& reply);
    bool FailsNow(Reply_t& reply);

    Contents_t mContents;
    unsigned int mMovedRecords = 0;
    bool mHasFailed = false;
    std::optional<unsigned int> mAnnounced;
    std::vector<Record_t> mArrived;  // in the transfer that is open
};

}  // namespace usb_unit
