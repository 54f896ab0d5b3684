/*
 * Turns what devices tell about themselves into words for an answer, reads such words back, and
 * makes a device from a place word. Versions and protocol lists go both ways, so a word written by
 * one function can be fed to its counterpart. For a place, the "mtp:" prefix is tested first, then
 * whether a folder exists, then whether it holds a description file, and each outcome gives
 * another kind of device. Nothing is kept between calls.
 */
#include "probe/devices/device_words.h"

#include <cstdio>
#include <filesystem>
#include <sstream>

#include "DXH/finding/drives.h"
#include "DXH/kinds/mass_storage.h"
#include "DXH/kinds/removable_media.h"
#include "DXH/kinds/usb_gps.h"
#include "GLO/exception.h"
#include "IOA/candidates.h"
#include "IOU/devices.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"
#include "plat/utf8.h"

namespace probe {

namespace {

// A version is a whole number of hundredths: 305 / 100 is 3 and 305 % 100 is 5.
constexpr int cMinorVersions = 100;

}  // namespace

std::string VersionWord(int version) {
    char word[16];
    // The padding to two digits matters: without it 305 would become "3.5", which reads like 350.
    std::snprintf(word, sizeof word, "%d.%02d", version / cMinorVersions, version % cMinorVersions);
    return word;
}

int VersionOf(const std::string& word) {
    const auto point = word.find('.');
    if (point == word.npos) {
        return NumberOf<short>(word);
    }
    // "3.05" gives 3 * 100 + 5 = 305. The part behind the point is read as a number and not as a
    // fraction, so 350 has to be written "3.50"; "3.5" gives 305 too.
    return NumberOf<short>(word.substr(0, point)) * cMinorVersions +
           NumberOf<short>(word.substr(point + 1));
}

std::string ProtocolsWord(const ioa::Protocols_t& protocols) {
    std::string word;
    for (const ioa::Protocol_t& entry : protocols.entries) {
        char name[8];
        // Eight bytes hold the tag, up to six digits and the final null. Three digits are the
        // least, so tag L with number 1 gives "L001".
        std::snprintf(name, sizeof name, "%c%03d", entry.tag, entry.number);
        word += (word.empty() ? "" : " ") + std::string(name);
    }
    return word.empty() ? "none" : word;
}

ioa::Protocols_t ProtocolsOf(const std::string& word) {
    ioa::Protocols_t protocols;
    std::istringstream text(word);
    ioa::ReadProtocols(text, protocols);
    return protocols;
}

void InventoryLines(const ioa::ProductInventory_t& inventory, Answer_t& answer) {
    for (const ioa::RegionInfo_t& info : inventory.regions) {
        const std::string types = WordFrom(info.inventoryTypes);
        answer.Line(NumberWord(info.region), VersionWord(info.version),
                    types.empty() ? "none" : types, TextWord(info.partNumber),
                    TextWord(info.description));
    }
}

std::string FirstUnit() {
    const auto name = iou::FindFirstBrelkoDevice();
    if (!name) {
        throw glo::Exception_t(__FILE__, __LINE__, L"no unit is plugged in");
    }
    return *name;
}

std::wstring FolderOf(const std::string& word) {
    // The "/" is added before normalizing, which keeps one at the end but folds repeated ones, so
    // both "card" and "card/" end in "card/".
    const std::filesystem::path path = std::filesystem::absolute(NarrowTextOf(word) + "/");
    return plat::ReadableWide(path.lexically_normal().string());
}

glo::SmartPtr_t<dxh::Device_t> TransferDeviceAt(const std::string& place) {
    constexpr std::string_view cMtp = "mtp:";
    // Tested before the folder, so "mtp:65537" never reaches the file system; MtpStorageAt gets
    // "65537".
    if (place.starts_with(cMtp)) {
        return MtpStorageAt(place.substr(cMtp.size()));
    }
    const std::wstring folder = FolderOf(place);
    if (!win::DirectoryExists(folder)) {
        // Whatever is neither "mtp:" nor an existing folder is taken for a link name, so a folder
        // that is absent or misspelled ends up here as well.
        return new dxh::UsbGps_t(NarrowTextOf(place));
    }
    const std::wstring description = dxh::BrelkoDeviceFilePath(folder);
    if (win::FileExists(description)) {
        return new dxh::BrelkoMassStorage_t(folder, description, dxh::BrelkoDeviceFileFactory_t());
    }
    return new dxh::RemovableMedia_t(folder,
                                     base::file::PathComponents_t(folder).LastPathComponent());
}

std::vector<std::string> CapabilityWords(const dxh::Capabilities_t& capabilities) {
    std::vector<std::string> numbers;
    for (const dxh::Capability_t& capability : capabilities) {
        numbers.push_back(NumberWord(capability.Number()));
    }
    return numbers;
}

}  // namespace probe
