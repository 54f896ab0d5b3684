// The operations of BrelkoXmlDevice_t that find and move maps.
#include <ranges>

#include "DXH/description/identifiers.h"
#include "DXH/description/keywords.h"
#include "DXH/files/device_paths.h"
#include "DXH/kinds/brelko_xml_device.h"
#include "GLO/exception.h"
#include "GLO/text.h"
#include "UDB/database/database.h"
#include "WIN/system_info.h"
#include "base/files/path.h"

namespace dxh {

namespace {

// Finds maps on a device from the places in its description file, and moves map images there and
// back. Searches turn those places into folder patterns and take the base maps out of what they
// find. Building and sending an image look the place up separately but in the same way, so both
// need the same maps to agree on it. Receiving gathers relative paths, takes out the system maps
// and reads the rest into the caller's database. Places are compared by upper-case keys.
constexpr thr::TransferPhase_t cPhase = thr::TransferPhase_t::Data;

constexpr const wchar_t* cMapFormats[] = {gcIMG, gcIMGFormat1, gcIMGFormat2};

}  // namespace

BrelkoXmlDevice_t::Places_t BrelkoXmlDevice_t::PossibleBaseMaps() const {
    Places_t places;
    for (const wchar_t* format : cMapFormats) {
        const std::wstring location =
            LocationForXfer(gcBaseMaps, format, cFolder, cName, XferDirection_t::ToDevice);
        // Formats that share a place leave one entry, with the spelling that came first:
        // "E:/Brelko/A.img" and "e:/brelko/a.IMG" both have the key "E:/BRELKO/A.IMG".
        places.emplace(glo::toupperstr(location), location);
    }
    places.erase(L"");
    return places;
}

std::vector<std::wstring> BrelkoXmlDevice_t::BaseMapLocations() const {
    std::vector<std::wstring> locations;
    for (const auto& [upperCase, location] : PossibleBaseMaps()) {
        if (GetFileXferIntf().FileExists(location)) {
            locations.push_back(upperCase);
        }
    }
    return locations;
}

// What finds the maps: a pattern for each folder that may hold some.
BrelkoXmlDevice_t::Places_t BrelkoXmlDevice_t::MapPatterns() const {
    Places_t patterns;
    const auto addFolderOf = [&](const std::wstring& location) {
        if (!location.empty()) {
            const std::wstring folder = base::file::PathComponents_t(location).directory;
            patterns.emplace(glo::toupperstr(folder), folder + L"*.IMG");
        }
    };
    for (const wchar_t* dataType : {gcBuiltinMaps, gcPreinstalledMaps, gcSupplementalMaps}) {
        for (const wchar_t* format : cMapFormats) {
            addFolderOf(
                LocationForXfer(dataType, format, cFolder, cName, XferDirection_t::ToDevice));
        }
    }
    // This folder is searched whatever the description says. The slash at the end makes the whole
    // text a directory; without it the last folder would be taken for a file name and cut off.
    addFolderOf(VolumePrefix() + gcSupplementalMapsPath + L"/");
    for (const wchar_t* dataType : {gcNMaps, gcSystemNMaps}) {
        // No defaults are given here, so our own folder and name can't end up in a pattern.
        addFolderOf(LocationForXfer(dataType, gcIMG, {}, {}, XferDirection_t::ToDevice));
    }
    return patterns;
}

std::vector<std::wstring> BrelkoXmlDevice_t::MapLocations() const {
    std::vector<std::wstring> maps;
    for (const auto& [upperCase, pattern] : MapPatterns()) {
        GetFileXferIntf().FindFiles(pattern, maps);
    }
    // This has to come before the comparison below, because the base maps are keyed by absolute
    // paths.
    for (std::wstring& path : maps) {
        path = GetFileXferIntf().AbsolutePath(path);
    }
    // A base map may lie in a searched folder and match its pattern. The capture looks the base
    // maps up once, not again for each path.
    std::erase_if(maps, [baseMaps = PossibleBaseMaps()](const std::wstring& path) {
        return baseMaps.contains(glo::toupperstr(path));
    });
    return maps;
}

std::uint64_t BrelkoXmlDevice_t::ReceiveMapSpace() const {
    const auto locations = mDescription->LocationForXfer(gcSupplementalMaps, ImageFormats(),
                                                         cFolder, cName, XferDirection_t::ToDevice);
    if (locations.empty()) {
        throw glo::CommunicationsError_t(__FILE__, __LINE__, {});
    }
    return GetFileXferIntf().FreeSpace(locations.front());
}

std::wstring BrelkoXmlDevice_t::LocationForMapXfer(const udb::Database_t& maps,
                                                   XferDirection_t direction,
                                                   const std::wstring& dataType) const {
    const auto locations = mDescription->LocationForXfer(dataType, ImageFormats(maps, direction),
                                                         cFolder, cName, direction);
    if (locations.empty()) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
    return GetFileXferIntf().AbsolutePath(locations.front());
}

std::wstring BrelkoXmlDevice_t::PlaceForImage(const udb::Database_t& maps) const {
    // A device that keeps several images has a data type of its own for them; the others get
    // theirs as the supplemental map.
    return LocationForMapXfer(maps, XferDirection_t::ToDevice,
                              KeepsSeveralImages() ? gcNMaps : gcSupplementalMaps);
}

void BrelkoXmlDevice_t::BuildMapImage(const udb::Database_t& maps, win::SmartTempFile_t& image,
                                      const TransferContext_t& context) const {
    // Checked before the place is looked up, so an empty database ends the thread even where the
    // device has no place for maps.
    if (maps.Maps().empty()) {
        win::Log(L"Attempted to build image from empty map database.");
        throw glo::ExitThread_t();
    }
    BuildImage(PlaceForImage(maps), maps, image, context);
}

// This asks again about maps that came with the device: the image may have been built long before.
void BrelkoXmlDevice_t::SendMapImage(const win::SmartTempFile_t& image, const udb::Database_t& maps,
                                     const std::wstring& name,
                                     const TransferContext_t& context) const {
    const std::wstring place = PlaceForImage(maps);
    AskToReplaceMaps(place, context.box);
    SendImage(place, image, name, cPhase, context);
}

std::wstring BrelkoXmlDevice_t::PlaceForTrails() const {
    return LocationForXfer(gcNamedTrails, gcNTRL, L"Brelko/SQL", cName, XferDirection_t::ToDevice);
}

std::set<std::wstring> BrelkoXmlDevice_t::ReceiveMapNames(
    const thr::CancelRequested_t& cancelRequested, TransferProgress_t*) const {
    return RelativePaths(
        LocationsForXfer(gcNMaps, ImageFormats(), cFolder, cName, XferDirection_t::FromDevice),
        cancelRequested);
}

std::set<std::wstring> BrelkoXmlDevice_t::ReceiveSystemMapNames(
    const thr::CancelRequested_t& cancelRequested, TransferProgress_t*) const {
    return RelativePaths(AllFilesForIdentifier(ImageFormats(), cFolder), cancelRequested);
}

std::set<std::wstring> BrelkoXmlDevice_t::RelativePaths(
    const std::vector<std::wstring>& paths, const thr::CancelRequested_t& cancelRequested) const {
    std::set<std::wstring> relative;
    for (const std::wstring& path : paths) {
        // A cancel is no error here: the caller gets the paths that were converted before it.
        if (cancelRequested()) {
            break;
        }
        relative.insert(GetFileXferIntf().RelativePath(path));
    }
    return relative;
}

void BrelkoXmlDevice_t::ReceiveSupplementalMaps(udb::Database_t& maps,
                                                const TransferContext_t& context) const {
    maps.clear();
    Places_t images;
    if (KeepsSeveralImages()) {
        for (const std::wstring& path : ReceiveMapNames(context.cancelRequested, nullptr)) {
            images.emplace(glo::toupperstr(path), path);
        }
        // What the device lists as a system map is not the user's. The upper-case keys match even
        // when the two lists spell a path differently.
        for (const std::wstring& path : ReceiveSystemMapNames(context.cancelRequested, nullptr)) {
            images.erase(glo::toupperstr(path));
        }
    }
    // Added after the system maps are taken out, so this image is read in any case; if it is
    // listed already, emplace changes nothing. A device without a place for it makes this throw,
    // even when other images were found.
    const std::wstring path =
        GetFileXferIntf().RelativePath(LocationForMapXfer(maps, XferDirection_t::FromDevice));
    images.emplace(glo::toupperstr(path), path);
    const auto paths = std::views::values(images);
    ReceiveMapLists({paths.begin(), paths.end()}, cPhase, maps, context);
}

}  // namespace dxh
