#pragma once

#include <filesystem>
#include <iosfwd>
#include <list>
#include <optional>
#include <string>
#include <vector>

#include "mtp_device/pipes.h"
#include "mtp_device/responder.h"
#include "usb_unit/gadget.h"

namespace mtp_device {

// An emulated device that speaks MTP. Folders are its storages.
//
// Its script has a command a line. Words may stand in '…'; numbers are decimal, or begin with 0x.
//
//     folder PATH                     where the folders of the storages lie
//     storage ID TYPE FOLDER NAME     type 3 is internal memory, 4 a card
//     pull ID                         the card is taken out
//     capacity ID BYTES
//     phantom ID NAME                 an empty file in the root, whatever its name
//     hide NAME                       objects of that name are missing from the public listing
//     date TEXT, size BYTES           what it says of every object
//     session ID                      one is open already
//     renumber                        a renamed file gets a new number
//     recount                         all objects do, in the order of their paths, as after a card
//                                     was out of the device
//     spell FROM TO                   names are stored with TO in the place of FROM
//     takes ENDING                    access is denied to new files with another one, until `calm`
//     packet BYTES                    64, 512 (the default) or 1024
//     split                           data follows its header in packets of its own
//     no-empty-packet                 none ends data that fills its last packet
//     product NAME, serial TEXT, interface NAME
//     second-interface                another one stands before that for MTP
//     broken-descriptor               one has the length 0
//     busy                            another program holds the interface
//     unplug, plug
//     echo TEXT                       into the transcript, when the lines before have taken effect
//     on OPERATION TROUBLE            once, in the order of these lines
//     always OPERATION TROUBLE        until `calm`
//
// Troubles are `none`, `refuse CODE`, `stale COUNT` (old responses come first), `unplug`, and three
// that begin after an optional count of packets of the answer: `stall`, `silent` and `empty` (only
// empty packets). Operations are named as in the transcript; `Any` is whichever comes next. The
// transcript has a line for each container, and for events such as "claimed" and "reset":
//
//     > GetObject 10000000 0100 0910 07000000 02000000
//     < data 0c040000 0200 0910 07000000 packets 2*512 12
//     < response 0c000000 0300 0120 07000000
class Device_t : public usb_unit::Gadget_t {
public:
    static constexpr unsigned int gcInEndpoint = 0x81;
    static constexpr unsigned int gcOutEndpoint = 0x02;

    Device_t(const std::filesystem::path& folder, std::ostream& transcript)
        : mFolder(folder), mTranscript(transcript) {}

    // Does as these lines say; throws for one that makes no sense.
    void Follow(std::istream& script);
    std::size_t PacketSize() const { return mPacketSize; }

    Bytes_t Descriptors() const override;
    void Tick() override {}
    int Address() const override { return mIsPlugged ? mAddress : 0; }
    void ShownAt(int address) override;
    bool MayBeClaimed(unsigned int interface) override;
    int Take(const Bytes_t& transfer) override;
    std::optional<usb_unit::Outcome_t> Give(unsigned int endpoint, std::size_t size) override;
    usb_unit::Outcome_t Control(const usb_unit::Setup_t& setup) override;
    void ClearHalt(unsigned int endpoint) override;
    void Reset() override;
    void Note(const std::string& event) override;

private:
    using Words_t = std::vector<std::string>;
    struct Trouble_t {
        std::string operation;
        std::string kind = "none";
        std::uint32_t number = 0;
        bool isLasting = false;
    };

    void Do(const Words_t& words);
    void Unplug();
    void StartOver();
    Bytes_t StringDescriptor(unsigned int index) const;
    void TakeContainer(const Packed_t& container);
    void Answer(const Request_t& request);
    Trouble_t NextTrouble(const std::string& operation);
    void SendData(const Request_t& request, const Bytes_t& data);
    void SendResponse(std::uint32_t id, const Reply_t& reply);

    std::filesystem::path mFolder;
    std::ostream& mTranscript;
    Contents_t mContents;
    Responder_t mResponder{mContents};
    std::list<Trouble_t> mTroubles;
    std::set<std::string> mTraits;  // the commands that are one word, such as "split"
    std::size_t mPacketSize = 512;
    std::map<std::string, std::string> mNames = {
        {"product", "Summit 7"}, {"serial", "3A91"}, {"interface", "MTP"}};
    bool mIsPlugged = true;
    int mAddress = 2;
    Words_t mEchoes;
    Packed_t mArrived;   // of the container that is coming in
    Request_t mRequest;  // the latest; its data may still be to come
    InPipe_t mIn;
};

}  // namespace mtp_device
