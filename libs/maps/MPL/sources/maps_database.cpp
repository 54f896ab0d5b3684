/*
 * Keeps the list of a database's files, grouped by extension, and picks the map that suits a
 * position and resolution. AddFile() fills the groups, FindAllMaps() reads them, and FindBestMap()
 * measures the maps found there once and then compares them pairwise.
 */
#include "MPL/sources/maps_database.h"

#include "GLO/text.h"
#include "MPL/exception.h"
#include "MPL/map/map.h"
#include "base/files/path.h"

namespace mpl {

Resolution_t FindBestResolution(std::uint8_t resolution, const Resolution_t& candidate,
                                const Resolution_t& choice) {
    // The order is the ranking, as the values are compared below. For resolution 20, a range 10 to
    // 18 is TooCoarse and 22 to 24 is TooFine, so the latter wins.
    enum Fit_t { TooCoarse, TooFine, Holds };
    const auto fit = [resolution](const Resolution_t& range) {
        return range.minimum > resolution ? TooFine
                                          : (range.maximum < resolution ? TooCoarse : Holds);
    };
    if (fit(candidate) != fit(choice)) {
        return fit(candidate) > fit(choice) ? candidate : choice;
    }
    if (fit(candidate) == TooFine) {
        return candidate.minimum < choice.minimum ? candidate : choice;
    }
    // Reached when both hold the resolution or both are too coarse; in either case the higher
    // maximum is preferred, and a tie goes to the candidate.
    return candidate.maximum >= choice.maximum ? candidate : choice;
}

Names_t MapsDatabaseImpl_t::FindAllMaps() const {
    // Containers are looked for only when there is no .TRE file; the two kinds are never mixed in
    // one list.
    for (const wchar_t* extension : {L".TRE", L".QMP"}) {
        if (Names_t names = BaseNames(extension); !names.empty()) {
            return names;
        }
    }
    throw MapException_t(__FILE__, __LINE__, L"No maps found in image.\nImage: " + mPath + L"\n");
}

std::wstring MapsDatabaseImpl_t::FindBestMap(std::uint32_t productId,
                                             const geo::Position_t& position,
                                             std::uint8_t resolution) const {
    // Measuring opens every map, so the result is kept. The product id counts only in the call
    // that fills the list.
    if (mMaps.empty()) {
        mMaps = MeasureMaps(productId);
    }
    const MapInfo_t* best = nullptr;
    for (const MapInfo_t& map : mMaps) {
        // Ranges are compared by value, so of two covering maps with equal ranges the later one is
        // taken.
        if (map.extents.Contains(position) &&
            (best == nullptr ||
             FindBestResolution(resolution, map.resolution, best->resolution) == map.resolution)) {
            best = &map;
        }
    }
    return best != nullptr ? best->name : mMaps.front().name;
}

void MapsDatabaseImpl_t::AddFile(const std::wstring& name) {
    mFiles.insert(name);
    if (const base::file::PathComponents_t parts(name); !parts.extension.empty()) {
        // A file "a.tre" is filed as "a" under ".TRE", so lookups by extension ignore case
        // although file names don't.
        mByExtension[glo::toupperstr(parts.extension)].insert(parts.base);
    }
}

Names_t MapsDatabaseImpl_t::BaseNames(const std::wstring& extension) const {
    const auto found = mByExtension.find(extension);
    return found == mByExtension.end() ? Names_t()
                                       : Names_t(found->second.begin(), found->second.end());
}

// An only map is the best one anyway, and is not opened.
std::vector<MapsDatabaseImpl_t::MapInfo_t> MapsDatabaseImpl_t::MeasureMaps(
    std::uint32_t productId) const {
    const Names_t names = FindAllMaps();
    if (names.size() == 1) {
        return {{names.front()}};
    }
    std::vector<MapInfo_t> maps;
    for (const std::wstring& name : names) {
        // The temporary handle counts a reference to this object, so another handle must already
        // hold it; otherwise its release would end the object's life here.
        const Map_t map(productId, MapsDatabase_t(this), name, std::wstring());
        maps.push_back({name, map.Extents(), {map.MinResolution(), map.MaxResolution()}});
    }
    return maps;
}

}  // namespace mpl
