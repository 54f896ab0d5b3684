// Mounted volumes that can be taken out.
#include "IOM/volumes.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Both verbs build their paths here, so `volume partners` prints them in the form that `volume
// list` does. VolumeList compares the text exactly, hence the closing slash counts.
std::wstring PathOf(const iom::Disk_t& disk) {
    return iom::GetBrelkoDevicePath(disk) + L"/";
}

void VolumeList(const Arguments_t&, Answer_t& answer) {
    // Fetched once and then joined to the found volumes by path: a volume without a matching disk
    // gives no line.
    const std::vector<iom::Disk_t> disks = plat::volumes::ListRemovable();
    for (const auto& [path, name] : iom::FindAllRemovableVolumes()) {
        for (const iom::Disk_t& disk : disks) {
            if (PathOf(disk) == path) {
                answer.Line(TextWord(path), TextWord(name), TextWord(disk.usbPlace),
                            iom::IsBrelkoMassStorage(disk) ? "device" : "media");
            }
        }
    }
}

void VolumePartners(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring path = TextOf(arguments[0]);
    // Both finders take a path and yield disks, so one loop serves them in turn. The path goes to
    // them as typed; if neither finds a disk, the answer has no lines.
    for (const auto find :
         {iom::FindAllMediaForDeviceAtVolume, iom::FindAllMStorsForMediaAtVolume}) {
        for (const iom::Disk_t& disk : find(path)) {
            answer.Line(TextWord(PathOf(disk)));
        }
    }
}

constexpr Verb_t cVerbs[] = {
    {"volume list", "", "path, name, USB location, device or media", VolumeList},
    {"volume partners", "PATH", "volumes on the same USB device; PATH as the list has it",
     VolumePartners},
};

}  // namespace

std::span<const Verb_t> VolumeVerbs() {
    return cVerbs;
}

}  // namespace probe
