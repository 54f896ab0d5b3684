// Units on USB, and the packets that go to and from them.
#include <limits>
#include <memory>

#include "BIN/fstream.h"
#include "FIL/error.h"
#include "IOA/channel.h"
#include "IOU/devices.h"
#include "IOU/exception.h"
#include "IOU/session.h"
#include "IOU/usb_link.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// The updater gives a unit this long while it installs.
constexpr win::Duration_t cUploadTimeout = 6000;

// Allocated once and never deleted, so that a session kept open between commands can go on
// referring to it.
thr::CancelRequestedFunctor_t& NeverCancelled() {
    static auto& request = *new thr::CancelRequestedFunctor_t;
    return request;
}

// The first unit, with a link and a channel of its own for each command.
struct Unit_t {
    // Must come before the channel, which is built on it. Destruction runs the other way, so the
    // channel goes first.
    iou::UsbLink_t link{NeverCancelled(), FirstUnit(), iol::gcDefaultTimeout};
    ioa::Channel_t channel{link};
};

void UsbList(const Arguments_t&, Answer_t& answer) {
    for (const std::string& name : iou::FindAllBrelkoDevices()) {
        // The unit id is not part of the name, so a link is opened to each unit in turn and closed
        // before the next one.
        const iou::UsbLink_t link(NeverCancelled(), name, iol::gcDefaultTimeout);
        answer.Line(TextWord(name), NumberWord(link.UnitId()));
    }
}

void UsbInfo(const Arguments_t&, Answer_t& answer) {
    Unit_t unit;
    const ioa::ProductData_t& product = unit.channel.ProductData();
    answer.Line(NumberWord(unit.channel.GetUnitID()), NumberWord(product.productId),
                VersionWord(product.softwareVersion), TextWord(unit.channel.DisplayName({})));
}

void UsbProtocols(const Arguments_t&, Answer_t& answer) {
    // The temporary unit lives until the end of the statement, so the link is still open while the
    // answer is put together.
    answer.Line(ProtocolsWord(Unit_t().channel.Protocols()));
}

void UsbInventory(const Arguments_t&, Answer_t& answer) {
    ioa::ProductInventory_t inventory;
    // The inventory is filled by a unit that is gone after this statement, so the link is closed
    // before the lines are written.
    Unit_t().channel.GetProductInventory(inventory);
    inventory.TrimInventoryList();
    InventoryLines(inventory, answer);
}

void UsbUpload(const Arguments_t& arguments, Answer_t& answer) {
    const auto region = NumberOf<unsigned short>(arguments[0]);
    bin::ifstream file(TextOf(arguments[1]));
    if (!file.isopen()) {
        throw fil::FileNotFound_t(__FILE__, __LINE__, TextOf(arguments[1]));
    }
    // SIZE, if given, is what the unit is told, whatever the file holds. It is read as 32 bits, so
    // only a file's own size can exceed the limit below.
    const std::uint64_t size =
        arguments.size() > 2 ? NumberOf<std::uint32_t>(arguments[2]) : file.RemainingSize();
    // Checked before the cast further down, which would cut a larger number short: 4294967296
    // would become 0.
    if (size > std::numeric_limits<std::uint32_t>::max()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, L"no region is that large");
    }
    iou::UsbLink_t link(NeverCancelled(), FirstUnit(), iol::gcDefaultTimeout);
    // The link is opened with the usual timeout, and the longer one applies from here on, for the
    // upload alone.
    link.mTimeout = cUploadTimeout;
    ioa::TransferProgress_t progress;
    ioa::FileSender_t(link).Send(region, static_cast<unsigned int>(size), file, progress);
    answer.Ok();
}

// Stays open between commands.
std::unique_ptr<iou::Session_t>& Link() {
    // The pointer is never destroyed, so a session still open at the end is not torn down among
    // the static objects. It is closed by `link close` or by the next `link open`.
    static auto& link = *new std::unique_ptr<iou::Session_t>;
    return link;
}

// Gives `link send` and `link receive` their session and makes `link open` a condition for both.
iou::Session_t& OpenLink() {
    if (Link() == nullptr) {
        throw glo::Exception_t(__FILE__, __LINE__, L"no link is open");
    }
    return *Link();
}

void LinkOpen(const Arguments_t&, Answer_t& answer) {
    // Closes the old session first. The assignment alone would build the new one while the old one
    // still held the unit. If opening fails, no link is left.
    Link().reset();
    Link() = std::make_unique<iou::Session_t>(FirstUnit(), iol::gcDefaultTimeout, NeverCancelled());
    answer.Line(NumberWord(Link()->UnitId()));
}

void LinkClose(const Arguments_t&, Answer_t& answer) {
    // Resetting an empty pointer does nothing, so closing without an open link also answers ok.
    Link().reset();
    answer.Ok();
}

void LinkSend(const Arguments_t& arguments, Answer_t& answer) {
    const auto layer = static_cast<iou::Layer_t>(NumberOf<std::uint8_t>(arguments[0]));
    // Without a third word the frame has no data. The bytes have a name because the frame is given
    // a pointer to them, and they must last until it is sent.
    const Bytes_t bytes = arguments.size() > 2 ? BytesOf(arguments[2]) : Bytes_t();
    const iol::Frame_t frame(NumberOf<unsigned short>(arguments[1]), bytes.data(),
                             static_cast<std::uint32_t>(bytes.size()));
    // The numbers go out as typed: `link send 20 27 0200` sends packet 27 on layer 20 with the two
    // bytes 02 and 00.
    OpenLink().SendFrameWithTimeout(frame, layer, iol::gcDefaultTimeout);
    answer.Ok();
}

void LinkReceive(const Arguments_t& arguments, Answer_t& answer) {
    // The caller chooses how long to wait, in milliseconds, in place of the usual timeout.
    const auto duration = NumberOf<std::uint32_t>(arguments[0]);
    const iou::UsbPacket_t packet = OpenLink().GetPacketWithTimeout(duration);
    answer.Line(NumberWord(static_cast<int>(packet.layer)), NumberWord(packet.id),
                BytesWord(packet.data.data(), packet.data.size()));
}

constexpr Verb_t cVerbs[] = {
    {"usb list", "", "link name, unit id", UsbList},
    {"usb info", "", "unit id, product id, version and name of the first unit", UsbInfo},
    {"usb protocols", "", "what it speaks, completed: L001 A010 …", UsbProtocols},
    {"usb inventory", "", "region, version, types, part number, description", UsbInventory},
    {"usb upload", "REGION PATH [SIZE]", "ok; SIZE is announced in place of the file's own",
     UsbUpload},
    {"link open", "", "unit id of the first unit; the link stays open", LinkOpen},
    {"link close", "", "ok", LinkClose},
    {"link send", "LAYER ID [BYTES]", "ok", LinkSend},
    {"link receive", "MS", "layer, id and data of the next packet", LinkReceive},
};

}  // namespace

// A view of the static table above, valid for as long as the program runs.
std::span<const Verb_t> UsbVerbs() {
    return cVerbs;
}

}  // namespace probe
