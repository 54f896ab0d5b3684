/*
 * Plays the device's side of MTP over USB, with the faults that a script asks for. Bytes from the
 * host gather until a container is whole; a command becomes the current request and is answered at
 * once, or after its data if it takes some. The answer comes from the responder unless a scripted
 * trouble steps in, and waits in the in pipe until the host reads it. Unplugging and reset drop
 * the session and whatever is under way in both directions, but keep the script's settings. The
 * transcript records containers and events in the order in which they are handled.
 */
#include "mtp_device/device.h"

#include <algorithm>
#include <iomanip>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "plat/maker.h"

namespace mtp_device {

namespace {

// Four bytes of length, two of type, two of code and four of the request's id.
constexpr std::size_t cHeaderSize = 12;
enum Type_t : std::uint16_t { cCommand = 1, cData = 2, cResponse = 3 };
// The values are the string indexes in the descriptors. USB reserves index 0 for the list of
// languages, so that one must stay first.
enum TextIndex_t : std::uint8_t { cLanguages, cProduct, cSerial, cInterface };

std::vector<std::string> WordsOf(const std::string& line) {
    std::istringstream stream(line);
    std::vector<std::string> words;
    // Text between single quotes is one word, spaces included, and '' is an empty word; outside
    // quotes, white space parts the words.
    for (std::string word; stream >> std::quoted(word, '\'');) {
        words.push_back(word);
    }
    return words;
}

Bytes_t Header(std::size_t payloadSize, Type_t type, std::uint16_t code, std::uint32_t id) {
    Bytes_t header;
    // The length counts the header too: a response without parameters says 12, and data of 1024
    // bytes says 1036.
    PutNumber(header, cHeaderSize + payloadSize, 4);
    PutNumber(header, type, 2);
    PutNumber(header, code, 2);
    PutNumber(header, id, 4);
    return header;
}

void Append(Bytes_t& bytes, const Bytes_t& more) {
    bytes.insert(bytes.end(), more.begin(), more.end());
}

// Appends the sizes of the packets: 1036 bytes in packets of 512 give 512, 512 and 12. A size of 0
// adds none, and an exact multiple ends with a full packet.
void CutIntoPackets(std::size_t size, std::size_t packetSize, std::vector<std::size_t>& packets) {
    packets.insert(packets.end(), size / packetSize, packetSize);
    if (size % packetSize != 0) {
        packets.push_back(size % packetSize);
    }
}

Bytes_t EndpointDescriptor(std::uint8_t address, std::uint8_t kind, std::size_t packetSize) {
    Bytes_t descriptor = {7, 5, address, kind};
    PutNumber(descriptor, packetSize, 2);
    descriptor.push_back(1);
    return descriptor;
}

}  // namespace

void Device_t::Follow(std::istream& script) {
    for (std::string line; std::getline(script, line);) {
        if (const Words_t words = WordsOf(line); !words.empty()) {
            Do(words);
        }
    }
}

void Device_t::Do(const Words_t& words) {
    const std::string& command = words.front();
    // Base 0 takes 0x10001 as hexadecimal, but also 010 as octal 8. A missing word makes at()
    // throw.
    const auto number = [&](std::size_t i) { return std::stoul(words.at(i), nullptr, 0); };
    if (command == "folder") {
        mFolder /= words.at(1);
    } else if (command == "storage") {
        // The path is joined now, so a "folder" line has to come before the storages it is meant
        // for. A second line with the same ID replaces the storage.
        mContents.storages[number(1)] = {static_cast<std::uint16_t>(number(2)),
                                         mFolder / words.at(3), words.at(4)};
        std::filesystem::create_directories(mFolder / words.at(3));
    } else if (command == "pull") {
        mContents.storages.erase(number(1));
    } else if (command == "capacity") {
        mContents.storages.at(number(1)).capacity = number(2);
    } else if (command == "phantom") {
        mContents.storages.at(number(1)).phantoms.push_back(words.at(2));
    } else if (command == "hide") {
        mContents.hidden.insert(words.at(1));
    } else if (command == "date") {
        mContents.date = words.at(1);
    } else if (command == "size") {
        mContents.statedSize = number(1);
    } else if (command == "renumber") {
        mContents.renumbers = true;
    } else if (command == "recount") {
        mResponder.Recount();
    } else if (command == "spell") {
        mContents.spelling = {words.at(1), words.at(2)};
    } else if (command == "takes") {
        mContents.takenEnding = words.at(1);
    } else if (command == "session") {
        mContents.session = number(1);
    } else if (command == "packet") {
        mPacketSize = number(1);
    } else if (mNames.contains(command)) {
        mNames[command] = words.at(1);
    } else if (command == "split" || command == "no-empty-packet" || command == "busy" ||
               command == "second-interface" || command == "broken-descriptor") {
        mTraits.insert(command);
    } else if (command == "unplug") {
        Unplug();
    } else if (command == "plug") {
        mIsPlugged = true;
        // Every plugging gives a new address, as a real bus would: the device starts at 2 and is
        // at 3 after the first "plug".
        Note("plugged " + std::to_string(++mAddress));
    } else if (command == "echo") {
        mEchoes.push_back(words.at(1));
    } else if (command == "on" || command == "always") {
        // The number may be left out and is then 0.
        const auto value = static_cast<std::uint32_t>(words.size() > 3 ? number(3) : 0);
        mTroubles.push_back({words.at(1), words.at(2), value, command == "always"});
    } else if (command == "calm") {
        // Traits such as "split" outlast this; it ends the troubles and the limit on endings.
        mTroubles.clear();
        mContents.takenEnding.clear();
    } else {
        throw std::runtime_error("unknown command " + command);
    }
}

Bytes_t Device_t::Descriptors() const {
    constexpr std::uint8_t cBulk = 2;
    constexpr std::uint8_t cInterrupt = 3;
    // The flag serves as a number: MTP has interface 0, or 1 when another stands before it.
    const std::uint8_t number = mTraits.contains("second-interface");
    Bytes_t interfaces;
    if (number != 0) {
        interfaces = {9, 4, 0, 0, 2, 0xFF, 0, 0, 0};
        Append(interfaces, EndpointDescriptor(0x84, cBulk, mPacketSize));
        Append(interfaces, EndpointDescriptor(0x05, cBulk, mPacketSize));
    }
    // A reader that steps from descriptor to descriptor by their lengths gets no further at a 0.
    const std::uint8_t length = mTraits.contains("broken-descriptor") ? 0 : 9;
    Append(interfaces, {length, 4, number, 0, 3, 0xFF, 0xFF, 0, cInterface});
    Append(interfaces, EndpointDescriptor(gcInEndpoint, cBulk, mPacketSize));
    Append(interfaces, EndpointDescriptor(gcOutEndpoint, cBulk, mPacketSize));
    Append(interfaces, EndpointDescriptor(0x83, cInterrupt, 28));  // for events; it has none

    Bytes_t all = {18, 1, 0x00, 0x02, 0, 0, 0, 64};  // the device: USB 2.0
    PutNumber(all, plat::maker::gcUsbVendorId, 2);
    Append(all, {0x07, 0x70, 1, 0, 0, cProduct, cSerial, 1});
    Append(all, {9, 2});  // its one configuration
    // The total covers the configuration's own 9 bytes and all that follows, which is why the
    // interfaces are built first. With MTP alone that is 9 + 9 + 3 * 7 = 39.
    PutNumber(all, 9 + interfaces.size(), 2);
    Append(all, {static_cast<std::uint8_t>(number + 1), 1, 0, 0xC0, 50});
    Append(all, interfaces);
    return all;
}

void Device_t::ShownAt(int address) {
    if (address == Address()) {
        // The exchange empties the list, so an echo is written once. Another address, such as that
        // from before a new plugging, leaves the echoes waiting.
        for (const std::string& echo : std::exchange(mEchoes, {})) {
            Note(echo);
        }
    }
}

bool Device_t::MayBeClaimed(unsigned int interface) {
    // The count is 0 or 1, which is the number that Descriptors gives to the MTP interface.
    return !mTraits.contains("busy") && interface == mTraits.count("second-interface");
}

int Device_t::Take(const Bytes_t& transfer) {
    if (transfer.empty()) {
        Note("> empty packet");
    }
    Append(mArrived.bytes, transfer);
    CutIntoPackets(transfer.size(), mPacketSize, mArrived.packets);
    // A container may come in several transfers. Its length stands in the first four bytes, so it
    // can be compared only after a header is there.
    if (mArrived.bytes.size() >= cHeaderSize &&
        mArrived.bytes.size() >= NumberAt(mArrived.bytes, 0, 4)) {
        // Empties mArrived before the container is handled, so that the next transfer begins a new
        // one.
        TakeContainer(std::exchange(mArrived, {}));
    }
    return 0;
}

std::optional<usb_unit::Outcome_t> Device_t::Give(unsigned int endpoint, std::size_t size) {
    // Other endpoints, such as that for events, have nothing to give.
    return endpoint == gcInEndpoint ? mIn.Read(size, mPacketSize) : std::nullopt;
}

usb_unit::Outcome_t Device_t::Control(const usb_unit::Setup_t& setup) {
    constexpr std::uint8_t cGetStatus = 0;
    constexpr std::uint8_t cGetDescriptor = 6;
    constexpr int cStringType = 3;
    if (setup.request == cGetStatus) {
        // The lowest bit of the first byte tells the host that the endpoint is halted.
        return {0, {setup.index == gcInEndpoint && mIn.IsHalted(), 0}};
    }
    // The upper byte of the value is the descriptor's type, the lower its index: 0x0302 asks for
    // string 2, the serial.
    if (setup.request == cGetDescriptor && setup.value >> 8 == cStringType) {
        return {0, StringDescriptor(setup.value & 0xFF)};
    }
    // Other requests are refused as a stalled control pipe reports it.
    return {EPIPE, {}};
}

void Device_t::ClearHalt(unsigned int endpoint) {
    if (endpoint == gcInEndpoint && mIn.IsHalted()) {
        // Takes away the halt together with what is left of the old answer, which would otherwise
        // come before the next one.
        mIn = {};
        Note("halt cleared");
    }
}

void Device_t::Reset() {
    StartOver();
    Note("reset");
}

void Device_t::Note(const std::string& event) {
    mTranscript << event << std::endl;  // others read along
}

void Device_t::Unplug() {
    // The address is kept in mAddress, but Address() says 0 from here on, until "plug" raises it.
    mIsPlugged = false;
    StartOver();
    Note("unplugged");
}

void Device_t::StartOver() {
    mResponder.EndSession();
    mArrived = {};
    mIn = {};
}

Bytes_t Device_t::StringDescriptor(unsigned int index) const {
    constexpr std::uint16_t cEnglish = 0x0409;
    Bytes_t descriptor = {0, 3};
    if (index == cLanguages) {
        PutNumber(descriptor, cEnglish, 2);
    } else {
        PutUnits(descriptor, mNames.at(index == cProduct  ? "product"
                                       : index == cSerial ? "serial"
                                                          : "interface"));
    }
    // The length, 0 until now, can be filled in once the text is there. The list of languages
    // comes to 4 bytes.
    descriptor[0] = static_cast<std::uint8_t>(descriptor.size());
    return descriptor;
}

void Device_t::TakeContainer(const Packed_t& container) {
    const Bytes_t& bytes = container.bytes;
    // What isn't a command counts as the data of the latest request and completes it.
    if (NumberAt(bytes, 4, 2) != cCommand) {
        Note("> data " + container.Description());
        mRequest.data.assign(bytes.begin() + cHeaderSize, bytes.end());
        Answer(mRequest);
        return;
    }
    // Clears the data and parameters of the request before, as a shorter command wouldn't
    // overwrite them all.
    mRequest = {};
    mRequest.code = static_cast<std::uint16_t>(NumberAt(bytes, 6, 2));
    mRequest.id = NumberAt(bytes, 8, 4);
    // A command of 20 bytes has (20 - 12) / 4 = 2 parameters; more than the array holds are
    // ignored.
    const std::size_t count = (bytes.size() - cHeaderSize) / 4;
    for (std::size_t i = 0; i < std::min(count, std::size(mRequest.parameters)); ++i) {
        mRequest.parameters[i] = NumberAt(bytes, cHeaderSize + 4 * i, 4);
    }
    Note("> " + Responder_t::NameOf(mRequest.code) + " " + container.Description());
    // An operation with data waits: its answer, and with it any trouble, comes after the data
    // container.
    if (!Responder_t::TakesData(mRequest.code)) {
        Answer(mRequest);
    }
}

void Device_t::Answer(const Request_t& request) {
    const Trouble_t trouble = NextTrouble(Responder_t::NameOf(request.code));
    if (trouble.kind == "unplug") {
        Unplug();
        return;
    }
    for (std::uint32_t i = 0; trouble.kind == "stale" && i < trouble.number; ++i) {
        // An old response carries the id before this request's, so the host can tell that it isn't
        // the one it waits for.
        SendResponse(request.id - 1, {});
    }
    // When refusing, the responder isn't asked at all, so the contents stay as they are and no
    // data is sent.
    const Reply_t reply = trouble.kind == "refuse"
                              ? Reply_t{static_cast<std::uint16_t>(trouble.number)}
                              : mResponder.Answer(request);
    if (reply.data) {
        SendData(request, *reply.data);
    }
    SendResponse(request.id, reply);
    // These count packets of the answer, so they are set after data and response are in the pipe.
    if (trouble.kind == "stall") {
        mIn.HaltAfter(trouble.number);
    } else if (trouble.kind == "empty") {
        mIn.EmptyAfter(trouble.number);
    } else if (trouble.kind == "silent") {
        mIn.KeepOnly(trouble.number);
    }
}

Device_t::Trouble_t Device_t::NextTrouble(const std::string& operation) {
    // The first match in the script's order wins, so a lasting trouble hides later ones for the
    // same operation.
    const auto found = std::ranges::find_if(mTroubles, [&](const Trouble_t& trouble) {
        return trouble.operation == operation || trouble.operation == "Any";
    });
    if (found == mTroubles.end()) {
        return {};
    }
    // A copy, because erasing destroys the element that was found.
    const Trouble_t trouble = *found;
    if (!trouble.isLasting) {
        mTroubles.erase(found);
    }
    return trouble;
}

void Device_t::SendData(const Request_t& request, const Bytes_t& data) {
    Packed_t container{Header(data.size(), cData, request.code, request.id), {}};
    Append(container.bytes, data);
    // With "split", 1024 bytes of data go as 12, 512 and 512; without it, header and data run
    // together as 512, 512 and 12.
    const std::size_t first = mTraits.contains("split") ? cHeaderSize : 0;
    CutIntoPackets(first, mPacketSize, container.packets);
    CutIntoPackets(container.bytes.size() - first, mPacketSize, container.packets);
    // A transfer ends with a packet that isn't full. If the last one is, an empty packet has to
    // follow, or the host may wait for more.
    if (container.packets.back() == mPacketSize && !mTraits.contains("no-empty-packet")) {
        container.packets.push_back(0);
    }
    Note("< data " + container.Description());
    mIn.Add(container);
}

void Device_t::SendResponse(std::uint32_t id, const Reply_t& reply) {
    Packed_t container{Header(4 * reply.parameters.size(), cResponse, reply.code, id), {}};
    for (const std::uint32_t parameter : reply.parameters) {
        PutNumber(container.bytes, parameter, 4);
    }
    // A response goes as one packet: 12 bytes and 4 for each parameter are fewer than even the
    // smallest packet size, 64, for the few that MTP allows.
    container.packets = {container.bytes.size()};
    Note("< response " + container.Description());
    mIn.Add(container);
}

}  // namespace mtp_device
