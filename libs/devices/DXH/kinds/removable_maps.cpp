// The operations of RemovableMedia_t that move maps.
#include "DXH/description/identifiers.h"
#include "DXH/description/keywords.h"
#include "DXH/kinds/removable_media.h"
#include "DXH/maps/overwrite_question.h"
#include "GLO/exception.h"
#include "UDB/database/database.h"
#include "base/files/path.h"

namespace dxh {

namespace {

constexpr thr::TransferPhase_t cPhase = thr::TransferPhase_t::MapOnVolume;

}  // namespace

// The result can hold files from all three folders, since each has its own pattern in the one
// search.
std::vector<std::wstring> RemovableMedia_t::MapLocations() const {
    return FindAbsolutePaths(GetFileXferIntf(),
                             {MapsIn(gcSupplementalMapsPath), MapsIn(gcSupplementalMapsAltPath),
                              MapsIn(gcSupplementalSystemMapsPath)});
}

// The general check comes first, so the user is asked about overwriting only when a transfer is
// possible at all.
bool RemovableMedia_t::SupportsMapXfer(tui::MessageBoxIntf_t& box) const {
    return FileDevice_t::SupportsMapXfer(box) &&
           IsOkToOverwriteMapSet(GetFileXferIntf(), box, StandardMapFilePath());
}

std::uint64_t RemovableMedia_t::ReceiveMapSpace() const {
    return BytesAvailable(StandardMapFilePath());
}

// Without a parent device the maps go to the fixed place. With one, its description decides: an
// external location that names a file is taken as it is, one that names a folder gets the file
// name of the first ordinary place, and without an external location that place is used whole. For
// example, the folder "Maps" and the place "Brelko/Temp.img" give "Maps/Temp.img".
std::wstring RemovableMedia_t::LocationForMapXfer(const udb::Database_t& maps,
                                                  XferDirection_t direction) const {
    if (!mParent) {
        return StandardMapFilePath();
    }
    const wchar_t* const dataType = KeepsSeveralImages() ? gcNMaps : gcSupplementalMaps;
    const auto places = mParent->LocationForXfer(dataType, ImageFormats(maps, direction), L"Brelko",
                                                 L"Temp", direction);
    const auto external =
        mParent->ExternalLocationForXfer(dataType, std::wstring(gcIMG), direction);
    // An extension is what tells a file from a folder here, so a folder with a dot in its name
    // would count as a file.
    const bool isFile =
        external.IsKnown() && !base::file::PathComponents_t(external.GetValue()).extension.empty();
    if (isFile) {
        return GetFileXferIntf().AbsolutePath(external.GetValue());
    }
    // This stands after the test for an external file, which needs no ordinary place. An external
    // folder does need one, for the file name.
    if (places.empty()) {
        throw glo::CommunicationsError_t(__FILE__, __LINE__, {});
    }
    const std::wstring& place = places.front();
    return GetFileXferIntf().AbsolutePath(
        external.IsKnown()
            ? external.GetValue() + L"/" + base::file::PathComponents_t(place).BaseExtension()
            : place);
}

void RemovableMedia_t::BuildMapImage(const udb::Database_t& maps, win::SmartTempFile_t& image,
                                     const TransferContext_t& context) const {
    BuildImage(LocationForMapXfer(maps, XferDirection_t::ToDevice), maps, image, context);
}

// The place is worked out anew from the maps, not handed over by BuildMapImage, so both calls need
// the same maps to arrive at the same path.
void RemovableMedia_t::SendMapImage(const win::SmartTempFile_t& image, const udb::Database_t& maps,
                                    const std::wstring& name,
                                    const TransferContext_t& context) const {
    SendImage(LocationForMapXfer(maps, XferDirection_t::ToDevice), image, name, cPhase, context);
}

std::wstring RemovableMedia_t::PlaceForTrails() const {
    return LocationForXfer(L"db", L"Brelko/SQL", L"Temp");
}

void RemovableMedia_t::ReceiveSupplementalMaps(udb::Database_t& maps,
                                               const TransferContext_t& context) const {
    // The old maps go first, so the location is worked out with an empty database, and they are
    // gone even if receiving fails.
    maps.clear();
    ReceiveMapLists({LocationForMapXfer(maps, XferDirection_t::FromDevice)}, cPhase, maps, context);
}

}  // namespace dxh
