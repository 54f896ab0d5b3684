/*
 * Merges the custom maps and imagery of one database into another in two passes. The first inserts
 * overlays whose key the destination lacks, and collects the keys under which the two sides hold
 * different records. The second seeks each of these clashes by content among all overlays of the
 * destination, and stores it under a new key only if nothing matches. The source's record then
 * takes the key found or made, unless that key is taken there.
 */
#include <functional>
#include <optional>
#include <set>

#include "UDB/database/files_in_use.h"
#include "UDB/files/copies.h"
#include "UDB/impl/merging.h"

namespace udb {

namespace {

// Importing a map gives its pictures new ids each time, so only its box and its file tell that it
// is there already.
std::optional<KmlOverlayDataId_t> FindSameMap(const KmlOverlayData_t& theirs,
                                              const Database_t& source,
                                              const Database_t& destination) {
    const std::wstring archive = ArchiveOf(theirs, source);
    for (const auto& [key, ours] : destination.KmlOverlays()) {
        // The box is compared first, so IsCopy() runs only for maps that cover the same area.
        if (ours.BoundingBox().Equals(theirs.BoundingBox()) &&
            IsCopy(ArchiveOf(ours, destination), archive)) {
            return key;
        }
    }
    return std::nullopt;
}

// By the name in the file. One that is still being filled may have grown, but not moved.
bool IsSameImagery(const JnxOverlayData_t& ours, const JnxOverlayData_t& theirs) {
    const geo::Box_t& box = ours.BoundingBox();
    // An empty box on either side can't prove another place, so then the name alone decides.
    const bool isElsewhere =
        !box.empty() && !theirs.BoundingBox().empty() && !box.Overlaps(theirs.BoundingBox());
    return ours.SupplementalTexts().front() == theirs.SupplementalTexts().front() && !isElsewhere;
}

std::optional<JnxOverlayDataId_t> FindSameImagery(const JnxOverlayData_t& theirs,
                                                  const Database_t& destination) {
    for (const auto& [key, ours] : destination.RasterOverlays()) {
        if (IsSameImagery(ours, theirs)) {
            return key;
        }
    }
    return std::nullopt;
}

// Calls insert(key, record) for what the destination lacks, and gives its keys of those that it has
// but that are not the same.
template <typename Table, typename Insert, typename IsSame>
auto MergeTable(const Table& source, const Table& destination, Insert insert, IsSame isSame) {
    std::set<typename Table::Map_t::key_type> clashes;
    for (const auto& [key, theirs] : source) {
        // Inside the loop, so that a failed copy costs only its own overlay. Its key doesn't
        // become a clash, so the second pass doesn't try it again.
        try {
            const auto ours = destination.find(key);
            if (ours == destination.end()) {
                insert(key, theirs);
            } else if (!isSame(ours->second, theirs)) {
                clashes.insert(ours->first);
            }
        } catch (const FileCopyFailed_t&) {  // of a derived database; that overlay is left out
        }
    }
    return clashes;
}

KmlGroundOverlays_t PartsOf(const KmlOverlayData_t& overlay, const Database_t& database) {
    KmlGroundOverlays_t parts;
    for (const KmlGroundOverlayId_t& id : overlay.GroundOverlayIds()) {
        const auto part = database.GroundOverlays().find(id);
        // Ids without a record in the database are passed over.
        if (part != database.GroundOverlays().end()) {
            parts.insert(*part);
        }
    }
    return parts;
}

// A map that was imported on both sides differs in its ids and so clashes, but FindSameMap() can
// give back the same key; then nothing is stored or renamed.
void MergeKmlOverlays(Database_t& source, Database_t& destination, bool discardsFiles) {
    for (const KmlOverlayDataId_t& key : destination.merge_kovls(source)) {
        const KmlOverlayData_t& overlay = source.kovl_find(key)->second;
        KmlOverlayDataId_t place = key;
        if (const auto same = FindSameMap(overlay, source, destination)) {
            place = *same;
            // Set only when the source is given up and shares no files, as another database could
            // still need them.
            if (discardsFiles) {
                destination.DiscardFiles(overlay, PartsOf(overlay, source));
            }
        } else {
            Database_t::GloballyUniqueKovlKey(place, {&source, &destination});
            InsertKmlOverlay(source, overlay, destination, place);
        }
        // If the source's "A" is our "B", it becomes "B" here, unless the source has its own "B".
        // This comes last because overlay refers to the record that is being rekeyed.
        if (!source.KmlOverlays().contains(place)) {
            source.kovl_change_key(key, place);
        }
    }
}

void MergeRasterOverlays(Database_t& source, Database_t& destination) {
    for (const JnxOverlayDataId_t& key : destination.merge_jovls(source)) {
        const JnxOverlayData_t& overlay = source.jovl_find(key)->second;
        JnxOverlayDataId_t place = key;
        if (const auto same = FindSameImagery(overlay, destination)) {
            place = *same;
        } else {
            // Looks at both databases, so that the new key is also free in the source and its
            // record can follow.
            Database_t::GloballyUniqueJovlKey(place, {&source, &destination});
            destination.jovl_insert(place, overlay);
        }
        if (!source.RasterOverlays().contains(place)) {
            source.jovl_change_key(key, place);
        }
    }
}

}  // namespace

void MergeOverlays(Database_t& source, Database_t& destination, bool discardsFiles) {
    MergeKmlOverlays(source, destination, discardsFiles);
    MergeRasterOverlays(source, destination);
}

void InsertKmlOverlay(const Database_t& source, const KmlOverlayData_t& overlay,
                      Database_t& destination, const KmlOverlayDataId_t& key) {
    // The overlay itself holds only the ids of its ground overlays, so their records are fetched
    // from the source and handed over with it.
    KmlGroundOverlays_t groundOverlays;
    source.GovlsFromKovl(overlay, groundOverlays);
    destination.kovl_insert(key, overlay, groundOverlays);
}

std::set<KmlOverlayDataId_t> Database_t::merge_kovls(const Database_t& source) {
    const auto insert = [&](const KmlOverlayDataId_t& key, const KmlOverlayData_t& overlay) {
        InsertKmlOverlay(source, overlay, *this, key);
    };
    return MergeTable(source.mKmlOverlays, mKmlOverlays, insert,
                      std::mem_fn(&KmlOverlayData_t::equal));
}

std::set<JnxOverlayDataId_t> Database_t::merge_jovls(const Database_t& source) {
    return MergeTable(source.mRasterOverlays, mRasterOverlays,
                      std::bind_front(&Database_t::jovl_insert, this), IsSameImagery);
}

}  // namespace udb
