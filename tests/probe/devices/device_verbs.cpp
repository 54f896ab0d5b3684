// Devices as the updater finds them, and the files that update them.
#include <chrono>
#include <optional>

#include "BIN/fstream.h"
#include "BIN/stringstream.h"
#include "DXH/description/capabilities_finder.h"
#include "DXH/files/device_cache.h"
#include "DXH/files/kvx_file.h"
#include "DXH/files/rgn_file.h"
#include "DXH/finding/drives.h"
#include "DXH/finding/finders.h"
#include "DXH/kinds/invalid_xml_device.h"
#include "DXH/kinds/mass_storage.h"
#include "DXH/kinds/removable_media.h"
#include "DXH/kinds/usb_gps.h"
#include "TUI/message_box.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/md5.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using Device_t = glo::SmartPtr_t<dxh::Device_t>;

// A USB unit is named by its link. For other devices the absolute path of an empty path is taken,
// which stands for the root of their files.
std::string PlaceOf(const dxh::Device_t& device) {
    if (const auto* unit = dynamic_cast<const dxh::UsbGps_t*>(&device)) {
        return TextWord(unit->LinkName());
    }
    return TextWord(device.GetFileXferIntf().AbsolutePath({}));
}

void List(const Arguments_t& arguments, Answer_t& answer) {
    // A set, so a folder given twice is searched once. Without arguments it is empty, and the mass
    // storage finder gets no folders from the command.
    std::set<std::wstring> folders;
    for (const std::string& folder : arguments) {
        folders.insert(TextOf(folder));
    }
    dxh::Finders_t finders;
    finders.push_back(dxh::UsbFinder_t());
    finders.push_back(dxh::BrelkoMassStorageFinder_t(folders));
    finders.push_back(dxh::InvalidMassStorageFinder_t());
    tui::ConsoleMessageBox_t box;
    dxh::Devices_t devices;
    dxh::AppendAvailableDevices(devices, finders, box, true, false);
    for (const Device_t& device : devices) {
        const bool isDamaged =
            dynamic_cast<const dxh::InvalidXmlDevice_t*>(device.Get()) != nullptr;
        const bool isUnit = dynamic_cast<const dxh::UsbGps_t*>(device.Get()) != nullptr;
        // The USB test comes first, then the damaged one, and what is left counts as storage. A
        // damaged device is not asked for its unit id, since the conditional evaluates only the
        // branch it takes.
        answer.Line(isUnit      ? "usb"
                    : isDamaged ? "damaged"
                                : "storage",
                    PlaceOf(*device), isDamaged ? "none" : NumberWord(device->ReceiveUnitId()),
                    TextWord(device->DisplayName()));
    }
}

// A unit by its link name, or any folder that stands for a device's volume.
Device_t DeviceAt(const std::string& place) {
    // The folder decides: only when no such directory exists is the word taken for a link name. A
    // mistyped folder therefore becomes a USB unit with that name, and not an error about the
    // folder.
    const std::wstring folder = FolderOf(place);
    if (!win::DirectoryExists(folder)) {
        return new dxh::UsbGps_t(NarrowTextOf(place));
    }
    const std::wstring description = dxh::BrelkoDeviceFilePath(folder);
    // A description that cannot be used does not end the attempt. If a part number can still be
    // found in the file, the place is opened as a damaged device; otherwise the first exception
    // goes on unchanged, and RunCommand answers with its reason.
    try {
        return new dxh::BrelkoMassStorage_t(folder, description, dxh::BrelkoDeviceFileFactory_t());
    } catch (const dxh::InvalidBrelkoDeviceFile_t&) {
        const std::wstring partNumber = dxh::PartNumberFromInvalidXml(description);
        if (partNumber.empty()) {
            throw;
        }
        return new dxh::InvalidMassStorage_t(folder, folder, partNumber);
    }
}

void Update(const Arguments_t& arguments, Answer_t& answer) {
    const Device_t device = DeviceAt(arguments[0]);
    // A damaged device knows its own place for the update, so PART is not used here, though the
    // usage text still demands it.
    if (const auto* damaged = dynamic_cast<const dxh::InvalidXmlDevice_t*>(device.Get())) {
        answer.Line(TextWord(damaged->LocationForUpdate()));
        return;
    }
    // The folder and file name are fixed here; "description update" lets the caller choose them.
    answer.Line(TextWord(device->GetIntf<dxh::BrelkoXmlDevice_t>().LocationForUpdate(
        TextOf(arguments[1]), L"Brelko", L"Update.RGN")));
}

void Inventory(const Arguments_t& arguments, Answer_t& answer) {
    // The device lives only until the end of this statement; the inventory is a value of its own
    // and stays.
    ioa::ProductInventory_t inventory = DeviceAt(arguments[0])->ReceiveProductInventory();
    inventory.TrimInventoryList();
    InventoryLines(inventory, answer);
}

void Maps(const Arguments_t& arguments, Answer_t& answer) {
    const Device_t device = DeviceAt(arguments[0]);
    for (const std::wstring& path : device->MapLocations()) {
        answer.Line("map", TextWord(path));
    }
    // Base maps are asked only of devices that have this interface. Others answer with their "map"
    // lines alone.
    if (dynamic_cast<const dxh::BrelkoXmlDevice_t*>(device.Get()) != nullptr) {
        for (const std::wstring& path : device->BaseMapLocations()) {
            answer.Line("base", TextWord(path));
        }
    }
}

void Readable(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TruthWord(DeviceAt(arguments[0])
                              ->GetIntf<dxh::BrelkoXmlDevice_t>()
                              .IsReadableFilePath(TextOf(arguments[1]))));
}

void Card(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring folder = FolderOf(arguments[0]);
    // Built straight on the folder and not through DeviceAt, so the folder needs no description
    // file.
    const Device_t card = new dxh::RemovableMedia_t(folder, folder);
    const auto id = card->UniqueDeviceId().cardId;
    // Without a card id the first field is "none", but the cache folder is printed all the same.
    answer.Line(id.IsKnown() ? TextWord(id.GetValue()) : "none",
                TextWord(dxh::DeviceCacheDataPath(*card, {})));
}

void Salvage(const Arguments_t& arguments, Answer_t& answer) {
    // The same search that DeviceAt falls back on, but given the file itself instead of the
    // volume. When nothing is found, the text is empty and not an error.
    answer.Line(TextWord(dxh::PartNumberFromInvalidXml(TextOf(arguments[0]))));
}

// A device that nobody can reach.
class UnlinkedDevice_t : public dxh::Gps_t {
public:
    // Leaves out Init, so a device made this way has no protocols. PrintingDevice_t is built on
    // this one, as it only receives regions.
    UnlinkedDevice_t() = default;
    explicit UnlinkedDevice_t(const ioa::Protocols_t& protocols) {
        // With the protocols and all finders set here, Capabilities() can be worked out from a
        // list alone, with no unit connected.
        Init(protocols, {}, dxh::GetAllCapabilitiesFinders(), nullptr);
    }
    const std::wstring& DisplayName() const override { return mName; }
    int ModelType() const override { return 0; }
    // The empty pointer means that there is no link, so this class serves only for calls that need
    // none.
    glo::AutoPtr<iol::Link_t> GetLink(thr::CancelRequested_t&) const override { return {}; }

private:
    std::wstring mName;
};

void ProtocolCapabilities(const Arguments_t& arguments, Answer_t& answer) {
    const Device_t device = new UnlinkedDevice_t(ProtocolsOf(arguments[0]));
    answer.Line(CapabilityWords(device->Capabilities()));
}

// Reads from where the stream stands and moves it on, so the caller has to place it first.
std::string Digest(bin::istream& in, std::uint32_t size) {
    std::string bytes(size, '\0');
    if (size > 0) {  // reading nothing would fail the stream
        // Cuts the buffer to what was really read. With a size of 100 and 60 bytes left, the
        // digest covers those 60 and not 40 zeros after them.
        bytes.resize(in.read(bytes.data(), size).gcount());
    }
    std::istringstream content(bytes);
    return TextWord(win::CreateMD5Sum(content));
}

void RgnList(const Arguments_t& arguments, Answer_t& answer) {
    bin::ifstream in(TextOf(arguments[0]));
    for (const dxh::RgnRegion_t& region : dxh::ReadWholeRgn(in)) {
        // ReadWholeRgn has been through the file already and Digest moves the stream as well, so
        // each region is sought by its recorded position.
        in.seekg(region.position);
        answer.Line(NumberWord(region.id), NumberWord(region.delay), NumberWord(region.size),
                    Digest(in, region.size));
    }
}

// Prints what a device would get, with the time since the start.
class PrintingDevice_t : public UnlinkedDevice_t {
public:
    explicit PrintingDevice_t(Answer_t& answer) : mAnswer(answer) {}
    bool TransferRegion(thr::CancelRequested_t&, bin::ifstream& file, std::uint16_t region,
                        std::uint32_t size, dxh::TransferProgress_t&) const override {
        // Takes the region's bytes out of the stream at the place where the library left it, so
        // the digest shows what a device would have received. Returning true reports the region as
        // sent.
        mAnswer.Line(Elapsed(), "region", NumberWord(region), NumberWord(size), Digest(file, size));
        return true;
    }
    void ShowPhase(thr::TransferPhase_t phase) const {
        mAnswer.Line(Elapsed(), "phase", NumberWord(static_cast<int>(phase)));
    }
    // Public because CancelAfter_t reads it too: the printed times and the limit for cancelling go
    // by one clock.
    win::Duration_t ElapsedTime() const { return mTimer.ElapsedTime(); }

private:
    std::string Elapsed() const { return NumberWord(ElapsedTime()); }

    Answer_t& mAnswer;
    win::Timer_t mTimer;
};

class PrintingProgress_t : public dxh::TransferProgress_t {
public:
    explicit PrintingProgress_t(const PrintingDevice_t& device) : mDevice(device) {}
    using dxh::TransferProgress_t::Phase;
    // Overriding one Phase hides the other overloads of the base class, and the using declaration
    // brings them back. The base is still called, so that the progress keeps its phase and total.
    void Phase(const thr::TransferPhase_t& phase, std::uint32_t total) override {
        mDevice.ShowPhase(phase);
        dxh::TransferProgress_t::Phase(phase, total);
    }

private:
    const PrintingDevice_t& mDevice;
};

// Asks to cancel when the time has passed.
class CancelAfter_t : public thr::CancelRequestedFunctor_t {
public:
    CancelAfter_t(const PrintingDevice_t& device, const std::optional<win::Duration_t>& time)
        : mDevice(device), mTime(time) {}
    // Without a time this never asks to cancel; a time of 0 does so at the first question. It
    // replaces the inherited answer, so a request made through the base class is not looked at
    // here.
    bool operator()() const override { return mTime && mDevice.ElapsedTime() >= *mTime; }

private:
    const PrintingDevice_t& mDevice;
    std::optional<win::Duration_t> mTime;
};

void RgnSend(const Arguments_t& arguments, Answer_t& answer) {
    // Declared first and so destroyed last, because the progress and the cancel functor below hold
    // references to the device.
    const glo::SmartPtr_t<PrintingDevice_t> device = new PrintingDevice_t(answer);
    PrintingProgress_t progress(*device);
    std::optional<win::Duration_t> time;
    if (arguments.size() > 1) {
        time = NumberOf<win::Duration_t>(arguments[1]);
    }
    CancelAfter_t cancelRequested(*device, time);
    // The output comes from inside this call, through TransferRegion and Phase. Nothing is printed
    // afterwards, so a run that is cancelled shows only the lines up to that point.
    device->SendUpdates({TextOf(arguments[0])}, cancelRequested, progress);
}

void KvxList(const Arguments_t& arguments, Answer_t& answer) {
    const Bytes_t bytes = BytesOf(arguments[0]);
    bin::stringstream in(std::vector<char>(bytes.begin(), bytes.end()));
    const dxh::KvxList_t list = dxh::ReadKvxList(in);
    for (const udb::Volume_t& volume : list.volumes) {
        answer.Line("volume", TextWord(volume.Label()), TruthWord(volume.IsAutoLabel()));
    }
    for (const udb::Map_t& map : list.maps) {
        answer.Line("map", NumberWord(map.ProductId()), NumberWord(map.MapId()),
                    TextWord(map.Name().Str()),
                    map.ExtraNumbers().empty() ? "none" : WordFrom(map.ExtraNumbers()));
    }
    // Tested after the lists are printed, so whatever could be read before the damage is still
    // shown and "false" comes as the last line.
    if (in.fail()) {
        answer.Line("false");
    }
}

// Some first words, such as "device", are also used in the table of DescriptionVerbs, so a full
// name has to be unique across both. If it were not, FindVerb would take the one from
// DescriptionVerbs, which stands earlier in cSources.
constexpr Verb_t cVerbs[] = {
    {"device list", "[FOLDER…]", "usb, storage or damaged; link name or path; unit id; name", List},
    {"device update", "PLACE PART", "absolute path where an update goes", Update},
    {"device inventory", "PLACE", "a line a region, as usb inventory", Inventory},
    {"device maps", "ROOT", "map or base, path", Maps},
    {"device readable", "ROOT PATH", "true or false", Readable},
    {"device card", "ROOT", "a plain card's id and cache folder", Card},
    {"description salvage", "FILE", "part number found in a damaged file", Salvage},
    {"protocol capabilities", "LIST", "device capabilities, as fields", ProtocolCapabilities},
    {"rgn list", "PATH", "region, delay, size, MD5", RgnList},
    {"rgn send", "PATH [MS]",
     "what the library would send: milliseconds, then phase, number or region, number, size, MD5",
     RgnSend},
    {"kvx list", "BYTES",
     "volume, name, flag; map, product, map, name, numbers; false when damaged", KvxList},
};

}  // namespace

std::span<const Verb_t> DeviceVerbs() {
    return cVerbs;
}

}  // namespace probe
