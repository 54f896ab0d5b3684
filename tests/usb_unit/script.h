#pragma once

#include <cstdint>
#include <iosfwd>
#include <limits>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "usb_unit/gadget.h"

// What an emulated unit does, written down as answers to the packets that it receives:
//
//     # Takes a region, and loses its plug for half a second after three pieces of it.
//     on 20.75
//         send 20.74 u16:0
//     on 20.36 times 3
//     on 20.36
//         vanish
//         wait 500
//         return
//
// A packet is named by its layer and id. The first rule that fits it and is not used up (`times`)
// decides, and the actions below it are done in order; a rule without actions swallows the packet.
// DATA is any number of `00ff` (bytes), `u8:1` `u16:1` `u32:1` `u64:1` (little-endian), "text"
// (with a closing zero) and `list:L001,A010` (protocols). In a rule it is what the packet begins
// with.
//
//     send PACKET DATA        as a unit answers: a notice, the packet, the end of the series
//     interrupt [PACKET] DATA a transfer on the interrupt endpoint; nothing at all is an empty one
//     bulk [PACKET] DATA      the same on the bulk endpoint
//     wait MS                 before what follows
//     freeze MS               takes and sends nothing, as a unit that is busy with its memory
//     vanish                  loses its plug
//     return                  is plugged in again and gets a new address
//     become PATH             from now on answers by the script in that file
//
// Lines of these kinds may stand anywhere. They tell what the unit has in its memory, which answers
// the packets that no rule fits (memory.h).
//
//     record PACKET DATA      a waypoint, a header, a point …, behind those before it
//     maplist DATA            its list of maps; without one it refuses that file
//     after COUNT silent      from so many records on, given or taken, its memory does nothing
//     after COUNT vanish      the same, and it loses its plug
//     region ID PATH          what comes for that region goes into this file (regions.h)
namespace usb_unit {

struct Action_t {
    enum class Kind_t { Send, Interrupt, Bulk, Wait, Freeze, Vanish, Return, Become };
    Kind_t kind{};
    Bytes_t bytes{};
    unsigned int milliseconds = 0;
    std::string path{};
};

struct Rule_t {
    std::uint8_t layer = 0;
    std::uint16_t id = 0;
    Bytes_t start;
    unsigned int timesLeft = std::numeric_limits<unsigned int>::max();
    std::vector<Action_t> actions;
};

struct Record_t {
    std::uint16_t id = 0;
    Bytes_t data;
};

struct Contents_t {
    std::vector<Record_t> records;
    std::optional<Bytes_t> mapList;
    std::optional<unsigned int> recordsUntilFailure;
    bool vanishesThen = false;
};

struct Script_t {
    std::vector<Rule_t> rules;
    Contents_t contents;
    std::map<std::uint16_t, std::string> regions;  // from their ids to paths
};

// A packet with its header and data, as they travel.
Bytes_t Packet(std::uint8_t layer, std::uint16_t id, const Bytes_t& data);

// Throws std::runtime_error with the line that it cannot read.
Script_t ReadScript(std::istream& text);
// Reads a unit's script. Behind its own rules stand those of any good unit.
Script_t ReadUnitScript(const std::string& path);

}  // namespace usb_unit
