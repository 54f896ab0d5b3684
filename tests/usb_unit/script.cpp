/*
 * Turns the text of a unit's script into a Script_t. ReadScript goes through the text line by
 * line, and ReadLine sends each line by its first word to a reader that takes the rest from the
 * same stream. These readers share the stream's position: a word that belongs to the next reader
 * is put back by seeking. Errors in a line are thrown as std::logic_error, and ReadScript turns
 * them into one std::runtime_error that quotes the line. ReadUnitScript is the way in for files,
 * and puts the built-in rules behind those it has read.
 */
#include "usb_unit/script.h"

#include <fstream>
#include <sstream>
#include <stdexcept>
#include <string_view>

namespace usb_unit {

namespace {

// Rules for the same packet are told apart by the data they begin with: `on 20.10 u16:151` fits a
// packet 20.10 whose data starts with 97 00. The empty first line does no harm, as ReadLine skips
// it.
constexpr char cOrdinaryUnit[] = R"(
on 0.5
    send 0.6 u32:3890123456
on 0.16
    send 0.17 u32:4096
on 20.254
    send 20.255 u16:2413 u16:305 "Model X Software Version 3.05" "Basemap 4.00"
    send 20.253 list:P000,L001,A010,A100,D110,A600,D600,A601,A700,D700,A900,A918,D918
on 20.10 u16:151
    send 20.247 0e00 u16:305 u32:0 "006-B2413-00" "006-B2413-00" "System"
on 20.10 u16:63
    send 20.95 u16:10 u16:2025 u32:16777216 u8:0
on 20.10 u16:14
    send 20.38 u32:3890123456
on 20.526
    send 20.525 "Wanderer"
on 20.75
    send 20.74 u16:0
)";

// Width is in bytes, the lowest comes first: 305 (0x131) with width 2 becomes 31 01.
void AppendNumber(Bytes_t& bytes, std::uint64_t number, int width) {
    for (int i = 0; i < width; ++i) {
        bytes.push_back(static_cast<std::uint8_t>(number >> (8 * i)));
    }
}

// Three bytes for each name, the letter and then its number: A010 becomes 41 0a 00. The number is
// read as decimal in spite of its leading zeros.
void AppendProtocols(Bytes_t& bytes, const std::string& names) {
    std::istringstream list(names);
    for (std::string name; std::getline(list, name, ',');) {
        bytes.push_back(static_cast<std::uint8_t>(name.at(0)));
        AppendNumber(bytes, std::stoul(name.substr(1)), 2);
    }
}

void AppendHex(Bytes_t& bytes, const std::string& digits) {
    for (std::size_t i = 0; i < digits.size(); i += 2) {
        bytes.push_back(static_cast<std::uint8_t>(std::stoul(digits.substr(i, 2), nullptr, 16)));
    }
}

// A word without a colon is hexadecimal. Otherwise the part before the colon is the type, and the
// digits of a `u` type count bits: u16 gives 16 / 8 = 2 bytes.
void AppendWord(Bytes_t& bytes, const std::string& word) {
    const auto colon = word.find(':');
    const std::string type = word.substr(0, colon);
    if (colon == word.npos) {
        AppendHex(bytes, word);
    } else if (type == "list") {
        AppendProtocols(bytes, word.substr(colon + 1));
    } else if (type.starts_with('u')) {
        AppendNumber(bytes, std::stoull(word.substr(colon + 1)), std::stoi(type.substr(1)) / 8);
    } else {
        throw std::invalid_argument(word);
    }
}

// Reads as long as there is data. A word that is none stays in the line.
Bytes_t ReadData(std::istream& line) {
    Bytes_t bytes;
    while (line >> std::ws && !line.eof()) {
        if (line.peek() == '"') {
            std::string text;
            std::getline(line.ignore(), text, '"');
            bytes.insert(bytes.end(), text.begin(), text.end());
            bytes.push_back(0);
            continue;
        }
        const auto start = line.tellg();
        std::string word;
        line >> word;
        // Put back for ReadRule, which reads the count behind it.
        if (word == "times") {
            line.seekg(start);
            break;
        }
        AppendWord(bytes, word);
    }
    return bytes;
}

// Reads "20.254" as layer 20 and id 254; std::stoul stops at the dot by itself. Without a dot it
// returns false and leaves layer and id as they were.
bool ReadPacketName(std::istream& line, std::uint8_t& layer, std::uint16_t& id) {
    const auto start = line.tellg();
    std::string name;
    line >> name;
    const auto point = name.find('.');
    if (point == name.npos) {
        // The state must be reset as well as the position, so that ReadData can take the same word
        // as data, as in `interrupt 00ff`.
        line.clear();
        line.seekg(start);
        return false;
    }
    layer = static_cast<std::uint8_t>(std::stoul(name));
    id = static_cast<std::uint16_t>(std::stoul(name.substr(point + 1)));
    return true;
}

Rule_t ReadRule(std::istream& line) {
    Rule_t rule;
    if (!ReadPacketName(line, rule.layer, rule.id)) {
        throw std::invalid_argument("no packet");
    }
    rule.start = ReadData(line);
    // ReadData stops at `times` or at the end of the line, so a word that is left here can only be
    // `times`. Without it, timesLeft keeps its default, the largest number.
    if (std::string times; line >> times) {
        line >> rule.timesLeft;
    }
    return rule;
}

Action_t::Kind_t KindOf(const std::string& name) {
    using Kind_t = Action_t::Kind_t;
    constexpr struct {
        std::string_view name;
        Kind_t kind;
    } cKinds[] = {
        {"send", Kind_t::Send},     {"interrupt", Kind_t::Interrupt}, {"bulk", Kind_t::Bulk},
        {"wait", Kind_t::Wait},     {"freeze", Kind_t::Freeze},       {"vanish", Kind_t::Vanish},
        {"return", Kind_t::Return}, {"become", Kind_t::Become},
    };
    for (const auto& known : cKinds) {
        if (known.name == name) {
            return known.kind;
        }
    }
    throw std::invalid_argument(name);
}

// `vanish` and `return` also pass through the last part, where they find nothing to read and keep
// empty bytes.
Action_t ReadAction(const std::string& name, std::istream& line) {
    Action_t action{KindOf(name)};
    if (action.kind == Action_t::Kind_t::Wait || action.kind == Action_t::Kind_t::Freeze) {
        line >> action.milliseconds;
        return action;
    }
    if (action.kind == Action_t::Kind_t::Become) {
        line >> action.path;
        return action;
    }
    std::uint8_t layer = 0;
    std::uint16_t id = 0;
    const bool isPacket = ReadPacketName(line, layer, id);
    action.bytes = ReadData(line);
    // Only a named packet gets a header. Without a name the data is sent just as it is written.
    if (isPacket) {
        action.bytes = Packet(layer, id, action.bytes);
    }
    return action;
}

// The layer has to be written but is not kept; a record is known by its id alone.
Record_t ReadRecord(std::istream& line) {
    std::uint8_t layer = 0;
    Record_t record;
    if (!ReadPacketName(line, layer, record.id)) {
        throw std::invalid_argument("no packet");
    }
    record.data = ReadData(line);
    return record;
}

void ReadFailure(std::istream& line, Contents_t& contents) {
    std::string kind;
    // If the count is missing, the stream fails, `kind` stays empty and the check below refuses
    // the line.
    line >> contents.recordsUntilFailure.emplace() >> kind;
    if (kind != "silent" && kind != "vanish") {
        throw std::invalid_argument(kind);
    }
    contents.vanishesThen = kind == "vanish";
}

void ReadLine(const std::string& text, Script_t& script) {
    std::vector<Rule_t>& rules = script.rules;
    std::istringstream line(text);
    std::string word;
    if (!(line >> word) || word.starts_with('#')) {
        return;
    }
    if (word == "on") {
        rules.push_back(ReadRule(line));
    } else if (word == "record") {
        script.contents.records.push_back(ReadRecord(line));
    } else if (word == "maplist") {
        script.contents.mapList = ReadData(line);
    } else if (word == "after") {
        ReadFailure(line, script.contents);
    } else if (word == "region") {
        std::uint16_t region = 0;
        // The id is read before the right operand looks it up in the map, an order that C++
        // guarantees for >> since C++17.
        line >> region >> script.regions[region];
    } else {
        // Other words are actions of the latest rule, even if lines such as `record` stand
        // between. Before the first rule, size() - 1 wraps round to a huge index, and at() throws
        // the std::out_of_range that ReadScript reports.
        rules.at(rules.size() - 1).actions.push_back(ReadAction(word, line));
    }
}

}  // namespace

// The header has 12 bytes: the layer, three zeros, the id and the size of the data in four bytes
// each. Packet 20.74 with data 00 00 is 14 00 00 00, 4a 00 00 00, 02 00 00 00, 00 00.
Bytes_t Packet(std::uint8_t layer, std::uint16_t id, const Bytes_t& data) {
    Bytes_t packet{layer, 0, 0, 0};
    AppendNumber(packet, id, 4);
    AppendNumber(packet, data.size(), 4);
    packet.insert(packet.end(), data.begin(), data.end());
    return packet;
}

Script_t ReadScript(std::istream& text) {
    Script_t script;
    for (std::string line; std::getline(text, line);) {
        try {
            ReadLine(line, script);
        } catch (const std::logic_error&) {
            throw std::runtime_error("cannot read this line of the unit's script: " + line);
        }
    }
    return script;
}

Script_t ReadUnitScript(const std::string& path) {
    std::ifstream file(path);
    if (!file) {
        throw std::runtime_error("cannot open " + path);
    }
    Script_t script = ReadScript(file);
    std::istringstream ordinary(cOrdinaryUnit);
    // The first rule that fits decides, so the script's own rules must stay in front to override
    // these. Once a rule with `times` is used up, the packet falls through to the ordinary one.
    const std::vector<Rule_t> rules = ReadScript(ordinary).rules;
    script.rules.insert(script.rules.end(), rules.begin(), rules.end());
    return script;
}

}  // namespace usb_unit
