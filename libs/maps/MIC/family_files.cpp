/*
 * Turns the chosen maps into the extra files that their families add to an image. The product ids
 * of the maps give the families, and a family's map index turns product and region into tiles.
 * Those tiles tell the trimmers what to keep of the installed search index and traffic file; draw
 * types are merely looked up. Output paths are noted in a WrittenFiles_t before writing starts,
 * and a builder's list of files gets what belongs in the image. All progress of a builder runs
 * through its one TrimReport_t.
 */
#include "MIC/family_files.h"

#include <algorithm>
#include <iomanip>
#include <sstream>

#include "FIL/error.h"
#include "GLO/exception.h"
#include "MIC/MD2/builder.h"
#include "MIC/MDR/trimmer.h"
#include "MIC/TRF/trimmer.h"
#include "MIC/build_folder.h"
#include "MPL/factory/mdr_maps.h"
#include "MPL/family/map_index.h"
#include "MPL/family/traffic_messaging.h"
#include "MPL/search/map_directory.h"
#include "MPL/sources/data_factory.h"
#include "MPL/sources/maps_database_bundle.h"
#include "TDB/product_dir.h"
#include "THR/progress.h"
#include "THR/throw_if_cancelled.h"
#include "UDB/database/database.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "base/files/path.h"

namespace mic {
namespace {

// The progress of a trimmer, and behind that of an index the one of its city index.
constexpr std::uint32_t cTrimmed = 100, cWithCities = 100;

// For loops that have no progress to report. While a trimmer runs, TrimReport_t asks instead.
void ExitIfCancelled(const thr::CancelRequested_t& cancelled) {
    if (cancelled()) {
        throw glo::ExitThread_t();
    }
}

// Devices know a family's files by its id.
std::wstring FileBaseName(const tdb::Family_t& family) {
    // Id 1234 becomes "00001234". The width holds for the next output alone, so it has to come
    // directly before the id.
    constexpr int cDigits = 8;
    std::wostringstream name;
    name << std::setfill(L'0') << std::setw(cDigits) << family.Id();
    return name.str();
}

// The tiles of a family by the product and the region that they belong to.
using TilesByRegion_t = std::map<std::pair<std::uint32_t, std::uint32_t>, TileIds_t>;

TilesByRegion_t TilesOfFamily(std::uint16_t familyId) {
    // Called just for its exception, so that a family that is not installed is reported before its
    // map index is asked for.
    InstalledFamily(familyId);  // or throws
    const std::shared_ptr<const mpl::MapIndex_t> index = mpl::MapIndex(familyId);
    TilesByRegion_t tiles;
    for (const auto& [id, place] : *index) {
        // The first tile of a region creates its list; later ones are appended in the order of the
        // index.
        tiles[{place.productId, place.regionId}].push_back(TileId_t{id});
    }
    return tiles;
}

}  // namespace

// Turns the null of the directory into an exception, so callers use the reference without a check.
// The directory keeps the family; callers don't own it.
const tdb::Family_t& InstalledFamily(std::uint16_t id) {
    const tdb::Family_t* const family = tdb::ProductDir().FamilyIfAny(id);
    if (family == nullptr) {
        throw tdb::BadProductInstallation_t(__FILE__, __LINE__, std::to_wstring(id),
                                            L"The family of a chosen map is not installed");
    }
    return *family;
}

// The id 0 stands for a product without a family. Being a set, the list takes many maps of one
// family as a single id.
FamilyIdList_t::FamilyIdList_t(const udb::Database_t& maps,
                               const thr::CancelRequested_t& cancelled) {
    for (const udb::Map_t& map : maps.Maps()) {
        ExitIfCancelled(cancelled);
        if (const std::uint16_t familyId = tdb::FamilyIdOf(map.ProductId()); familyId != 0) {
            insert(familyId);
        }
    }
}

// Looks up each chosen map by product and region in the tiles of a family. Maps of other families
// find nothing there and are passed over, so the full list of maps can be walked once per family.
FamilyMaps_t::FamilyMaps_t(const udb::Database_t& maps, const thr::CancelRequested_t& cancelled) {
    for (const std::uint16_t familyId : FamilyIdList_t(maps, cancelled)) {
        const TilesByRegion_t tiles = TilesOfFamily(familyId);
        TileIds_t chosen;
        // Inserting succeeds only the first time, which keeps repeated tiles out while the order
        // of arrival stays. Regions with tiles 5, 7 and then 7, 9 give 5, 7, 9.
        std::set<TileId_t> known;
        for (const udb::Map_t& map : maps.Maps()) {
            const auto region = tiles.find({map.ProductId(), map.MapId()});
            if (region != tiles.end()) {
                std::ranges::copy_if(region->second, std::back_inserter(chosen),
                                     [&](TileId_t tile) { return known.insert(tile).second; });
            }
        }
        // A family none of whose tiles were chosen gets no entry, so the builders don't start a
        // trimmer with an empty list.
        if (!chosen.empty()) {
            emplace(familyId, std::move(chosen));
        }
    }
}

// The exception is caught inside the loop: it must not leave a destructor, and one file that can't
// be removed should not keep the others from being tried.
WrittenFiles_t::~WrittenFiles_t() {
    for (const std::wstring& path : mPaths) {
        try {
            win::RemoveFile(path);
        } catch (const base::file::Exception_t&) {  // the next build tries again
        }
    }
}

TrimReport_t::TrimReport_t(thr::Progress_t& progress, const thr::CancelRequested_t& cancelled,
                           std::uint32_t total)
    : mProgress(progress), mCancelled(cancelled) {
    progress.Total(total);
    progress.Completed(0);
}

// The function keeps a pointer to this report, which must therefore outlive the trimmer's work.
// With a start of 100, 40 percent is passed on as 140. A value equal to the last one is not passed
// on again, but the question for a cancel is still asked. The result is always true, as a cancel
// leaves by exception.
std::function<bool(unsigned char)> TrimReport_t::From(std::uint32_t start) {
    return [this, start](unsigned char percent) {
        if (const std::uint32_t completed = start + percent; mLast != completed) {
            mProgress.Completed(completed);
            mLast = completed;
        }
        ThrowIfCancelled(mCancelled);
        return true;
    };
}

std::unique_ptr<mpl::MapDirectory_t> OpenIndex(const tdb::Family_t& family,
                                               const thr::CancelRequested_t& cancelled) {
    // No folder means that the family has no index, which is normal. A folder without any
    // directory in it is a broken installation and throws below.
    if (!family.MdrFolder()) {
        return nullptr;
    }
    const mpl::MapsDatabase_t files = mpl::MapsDataFactory().OpenMdrDatabase(family, cancelled);
    const mpl::Names_t names = files.FindAllDirectories();
    if (names.empty()) {
        throw tdb::BadProductInstallation_t(__FILE__, __LINE__, family.Name(), std::wstring());
    }
    return std::make_unique<mpl::MapDirectory_t>(family.Id(), files, names.front());
}

// The total is 200: trimming fills 0 to 100 and the city index 100 to 200, beginning anew with
// each family. If an exception ends this constructor, the members are destroyed all the same, and
// mWritten removes what was written so far.
IndexBuilder_t::IndexBuilder_t(thr::Progress_t& progress, const thr::CancelRequested_t& cancelled,
                               const udb::Database_t& maps)
    : mReport(progress, cancelled, cTrimmed + cWithCities) {
    // Comes before the folder is made, so a cancel or a missing family ends the build before that
    // folder is touched.
    const FamilyMaps_t families(maps, cancelled);
    const std::wstring folder = MakeIndexFolder(cancelled);
    for (const auto& [familyId, tiles] : families) {
        const tdb::Family_t& family = InstalledFamily(familyId);
        if (const auto index = OpenIndex(family, cancelled)) {
            BuildFamily(*index, tiles, folder + FileBaseName(family));
        }
    }
    // Each index lived for one turn of the loop, so none of them is open any more here.
    mpl::MdrMapCacheShutdown();
}

// The city index comes last because it is made from the files that were just written under this
// path, not from the installed ones.
void IndexBuilder_t::BuildFamily(const mpl::MapDirectory_t& index, const TileIds_t& tiles,
                                 const std::wstring& path) {
    mFiles.push_back(mWritten.Add(path + L".MDR"));
    mdr::Trimmer_t(index.WorkArea()).TrimMdr(mFiles.back(), tiles, mReport.From(0));

    const mpl::MapsDatabase_t& files = index.Database();
    const std::wstring sortFile = files.FindAllDirectories().front() + L".SRT";
    // A binary search needs the list of files in ascending order.
    if (std::ranges::binary_search(files.FindAllFiles(), sortFile)) {
        mFiles.push_back(mWritten.Add(path + L".SRT"));
        files.ExtractFile(sortFile, mFiles.back());
    }
    BuildCityIndex(index.FamilyId(), path);
}

// Devices do without one that can't be made.
void IndexBuilder_t::BuildCityIndex(std::uint16_t familyId, const std::wstring& path) {
    // Splits the path again: its folder is opened as a set of maps, and its last part, such as
    // "00001234", names the directory in it.
    const base::file::PathComponents_t parts(path);
    const mpl::MapsDatabase_t files(new mpl::MapsDatabaseBundle_t(parts.drive + parts.directory));
    // The reference points into the vector of mWritten, so nothing else may be added there while
    // it is in use.
    const std::wstring& cityIndex = mWritten.Add(path + L".MD2");
    try {
        const mpl::MapDirectory_t index(familyId, files, parts.BaseExtension());
        md2::builder_t(index.WorkArea()).build(cityIndex, mReport.From(cTrimmed));
        // Reached only after a complete build. A failed city index stays out of the image but is
        // still removed with the other files. Exceptions of other kinds, such as a cancel, go on
        // to the caller.
        mFiles.push_back(cityIndex);
    } catch (const mdr::Exception_t&) {
    } catch (const mpl::MdbException_t&) {
    }
}

TrafficBuilder_t::TrafficBuilder_t(thr::Progress_t& progress,
                                   const thr::CancelRequested_t& cancelled,
                                   const udb::Database_t& maps)
    : mReport(progress, cancelled, cTrimmed) {
    for (const auto& [familyId, tiles] : FamilyMaps_t(maps, cancelled)) {
        BuildFamily(InstalledFamily(familyId), tiles);
    }
}

void TrafficBuilder_t::BuildFamily(const tdb::Family_t& family, const TileIds_t& tiles) {
    // The family may name no traffic file, or one that is not there; neither is an error.
    if (!family.TrfFile() || !win::FileExists(*family.TrfFile())) {
        return;
    }
    try {
        const mpl::TrafficMessaging_t traffic(*family.TrfFile());
        trf::Trimmer_t trimmer(traffic.WorkArea());
        const std::wstring& path =
            mWritten.Add(win::AppTempPath() + FileBaseName(family) + L".TRF");
        trimmer.TrimTrf(path, tiles, mReport.From(0));
        // Without output the path stays in mWritten alone, so it is cleaned up but not offered to
        // the image.
        if (!trimmer.noOutput) {
            mFiles.push_back(path);
        }
    } catch (const fil::FileNotFound_t&) {  // the image does without it
    }
}

// Both lists grow together, so the same position in them means the same family. The paths are
// those of installed files and must never get into a WrittenFiles_t, which would delete them.
TypeBuilder_t::TypeBuilder_t(const thr::CancelRequested_t& cancelled, const udb::Database_t& maps) {
    for (const std::uint16_t familyId : FamilyIdList_t(maps, cancelled)) {
        ExitIfCancelled(cancelled);
        const tdb::Family_t& family = InstalledFamily(familyId);
        const tdb::Family_t::Path_t& path = family.TypFile();
        if (path && win::FileExistsOfKind(*path, L".TYP")) {
            mFiles.push_back(*path);
            mNumberNames.push_back(FileBaseName(family) + L".TYP");
        }
    }
}

}  // namespace mic
