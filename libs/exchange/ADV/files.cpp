/*
 * Saves an adventure as a folder with a metadata XML file and a database file, and reads both
 * back. Writing turns the adventure into a qadv1::Adventure_t and then into XML; reading takes the
 * same path in reverse. InitializePaths has to come before Write and the database methods, which
 * find their files through mPaths. Reporting turns failures of writing, and of reading the
 * database, into this library's errors, while XML that cannot be parsed reaches the caller as the
 * parser's own error. Reading raises mDirty when the bundle should be saved again, and Write
 * lowers it on success.
 */
#include <cmath>

#include "ADV/adventure.h"
#include "ADV/bundle.h"
#include "ADV/moved_bundle.h"
#include "ADV/qadv1.h"
#include "DOC/exception.h"
#include "UDB/database/database_file.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "WIN/files/own_folders.h"
#include "XML/writer.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace adv {

namespace {

using Type_t = udb::WaypointType_t;

// Used in both directions, by EntryOf and ItemOf. A type that is not listed is written without a
// word and comes back as User.
constexpr struct {
    Type_t::Type_t type;
    const wchar_t* word;
} cKindWords[] = {{Type_t::Photo, L"Photo"},
                  {Type_t::Annotation, L"Annotation"},
                  {Type_t::Video, L"Video"},
                  {Type_t::Geocache, L"Geocache"}};

// Turns whatever goes wrong into one of our errors, which is made of these and a reason.
template <typename Error, typename Function, typename... About>
void Reporting(Function work, const About&... about) {
    // The first two handlers must precede the general ones. An Error from a nested call keeps its
    // own path: when WriteDatabaseFile fails inside Write, the message names the database and not
    // the metadata. SavedInPart_t has to stay recognizable, because Write treats it differently.
    try {
        work();
    } catch (const Error&) {
        throw;
    } catch (const doc::SavedInPart_t&) {
        throw;
    } catch (const base::except::Exception_t& error) {
        throw Error(__FILE__, __LINE__, about..., error.Reason());
    } catch (const std::exception&) {
        throw Error(__FILE__, __LINE__, about...);
    }
}

void RequireFile(const std::wstring& path) {
    if (!win::FileExists(path)) {
        throw FailedRead_t(__FILE__, __LINE__, path);
    }
}

// "inf" is no decimal, and would make the file unreadable.
xml::Optional_t<xml::decimal_t> Decimal(const glo::Optional_t<double>& number) {
    // NaN is left out as well, and so is a number that is not known.
    if (!number.IsKnown() || !std::isfinite(number.GetValue())) {
        return {};
    }
    return number.GetValue();
}

qadv1::Waypoint_t EntryOf(const WaypointOrderItem_t& item, const udb::Database_t& database) {
    const auto stored = database.wpt_find(item.mWptId);
    // An item read from a file without a word has the type User. The key stored in the database
    // may know better, so that a User item whose record is an annotation is written as
    // "Annotation".
    const bool isUntyped = item.mWptId.Type() == Type_t::User && stored != database.wpt_end();
    const Type_t type = isUntyped ? stored->first.Type() : item.mWptId.Type();
    qadv1::Waypoint_t entry(item.mWptId.Name().Str(), static_cast<std::uint32_t>(item.mOrder), {},
                            {});
    for (const auto& kind : cKindWords) {
        if (type == kind.type) {
            entry.WptType = xml::string_t(kind.word);
        }
    }
    return entry;
}

WaypointOrderItem_t ItemOf(const qadv1::Waypoint_t& entry) {
    // Stays User when the file has no word for the type or one that is not in the table.
    WaypointOrderItem_t item{entry.DistanceFromOrigin.Value,
                             {udb::Name_t(entry.ID.Value), Type_t::User}};
    for (const auto& kind : cKindWords) {
        if (entry.WptType.IsKnown() && entry.WptType.GetValue().Value == kind.word) {
            item.mWptId.Type(kind.type);
        }
    }
    return item;
}

xml::Optional_t<qadv1::CoverPhoto_t> CoverOf(const Adventure_t& adventure) {
    if (!adventure.CoverPhotoId().IsKnown()) {
        return {};
    }
    const udb::WaypointId_t& key = adventure.CoverPhotoId().GetValue();
    const auto stored = adventure.Database().wpt_find(key);
    // A cover that names a missing waypoint, or one without a photo, is left out of the file
    // instead of failing the save.
    if (stored == adventure.Database().wpt_end() || !stored->second.HasPhoto()) {
        return {};
    }
    const base::file::PathComponents_t photo(stored->second.PhotoPath());
    return qadv1::CoverPhoto_t(key.Name().Str(), photo.BaseExtension(), {});
}

// With only what every file must have.
qadv1::Adventure_t BareElementOf(const std::string& id, const AdventureMetadata_t& metadata) {
    // The values go by position and each {} leaves a field empty, so this list has to follow the
    // order of the constructor's parameters exactly.
    return {plat::ReadableWide(id),
            {},
            metadata.Title(),
            {},
            {},
            {},
            metadata.Description(),
            {},
            metadata.Type(),
            {},
            {},
            {},
            {},
            metadata.Difficulty(),
            {},
            {},
            metadata.MainTrackId().Name().Str(),
            {},
            {},
            {},
            {},
            {},
            {},
            {}};
}

// For other readers: we compute it anew.
void AddTrackFacts(const Adventure_t& adventure, qadv1::Adventure_t& element) {
    const geo::Position_t& start = adventure.StartPosition();
    element.StartPosition = qadv1::StartPosition_t(start.LatDegrees(), start.LonDegrees(), {});
    element.Distance = adventure.Length();
    if (adventure.Duration().IsKnown()) {
        element.Duration = Decimal(adventure.Duration().GetValue().Seconds());
    }
    element.Ascent = Decimal(adventure.Ascent());
    element.Descent = Decimal(adventure.Descent());
}

// The order is a parameter because WriteAdvFile lets its caller give another than the adventure's
// own. Tags, device name and order are left out when empty, and reading takes a missing device
// name or order as empty again.
qadv1::Adventure_t ElementOf(const Adventure_t& adventure, const WaypointOrder_t& order) {
    qadv1::Adventure_t element = BareElementOf(adventure.Id(), adventure.Metadata());
    AddTrackFacts(adventure, element);
    for (const auto& [kind, location] : adventure.DeviceUserDataFiles()) {
        element.Item.push_back({kind, location, {}});
    }
    if (const auto& tags = adventure.Tags(); !tags.empty()) {
        element.Tags = qadv1::Tags_t(std::vector<xml::string_t>(tags.begin(), tags.end()), {});
    }
    if (!adventure.DeviceName().empty()) {
        element.DeviceName = adventure.DeviceName();
    }
    if (!order.empty()) {
        qadv1::Order_t entries(xml::Vector_t<qadv1::Waypoint_t>(), {});
        for (const WaypointOrderItem_t& item : order) {
            entries.Waypoints.push_back(EntryOf(item, adventure.Database()));
        }
        element.WaypointOrder = entries;
    }
    element.CoverPhoto = CoverOf(adventure);
    if (adventure.DatePosted().IsKnown()) {
        element.DatePosted = adventure.DatePosted().GetValue();
    }
    return element;
}

void WriteElement(const qadv1::Adventure_t& element, const std::wstring& path) {
    // The stream is local, so it is gone before Write commits the file it wrote.
    xml::OFileStream_t output(path);
    element.Write(output);
}

AdventureMetadata_t MetadataOf(const qadv1::Adventure_t& element) {
    AdventureMetadata_t metadata;
    // The file holds only names, so the types are fixed here: the main track is a User track and
    // the cover a Photo waypoint.
    metadata.MainTrackId({udb::Name_t(element.MainTrackId.Value), udb::TrackType_t::User});
    metadata.Description(element.Description.Value);
    metadata.Title(element.Name.Value);
    metadata.Type(element.Activity.Value);
    metadata.Difficulty(element.Difficulty.Value);
    if (element.Tags.IsKnown()) {
        std::vector<std::wstring> tags;
        for (const xml::string_t& tag : element.Tags.GetValue().Tag) {
            tags.push_back(tag.Value);
        }
        metadata.Tags(tags);
    }
    if (element.CoverPhoto.IsKnown()) {
        metadata.CoverPhotoId(
            udb::WaypointId_t(udb::Name_t(element.CoverPhoto.GetValue().ID.Value), Type_t::Photo));
    }
    return metadata;
}

WaypointOrder_t OrderOf(const qadv1::Adventure_t& element) {
    WaypointOrder_t order;
    if (element.WaypointOrder.IsKnown()) {
        for (const qadv1::Waypoint_t& entry : element.WaypointOrder.GetValue().Waypoints) {
            order.insert(ItemOf(entry));
        }
    }
    return order;
}

// On a device each photo is a file that is named after its waypoint, listed or not.
std::vector<Adventure_t::DeviceFile_t> DeviceFilesOf(const qadv1::Adventure_t& element,
                                                     const WaypointOrder_t& order) {
    std::vector<Adventure_t::DeviceFile_t> files;
    for (const qadv1::Item_t& item : element.Item) {
        files.emplace_back(item.DataType.Value, item.Location.Value);
    }
    // Keeps a photo that the file lists itself from being added twice. A photo waypoint "View"
    // stands for "View.jpg", and is added only if no item has that same type and location.
    const std::set listed(files.begin(), files.end());
    for (const WaypointOrderItem_t& item : order) {
        const Adventure_t::DeviceFile_t photo(gcDeviceDataTypeGeotaggedPhotos,
                                              item.mWptId.Name().Str() + L".jpg");
        if (item.mWptId.Type() == Type_t::Photo && !listed.contains(photo)) {
            files.push_back(photo);
        }
    }
    return files;
}

// ElementOf writes none of these fields. TakeMetadata marks an adventure that has them as dirty,
// so that the next save drops them from the file.
bool HasServerFields(const qadv1::Adventure_t& element) {
    return element.ServerId.IsKnown() || element.Author.IsKnown() ||
           element.AuthorDisplayName.IsKnown() || element.Rating.IsKnown() ||
           element.NumRatings.IsKnown() || !element.Comment.empty();
}

}  // namespace

void Adventure_t::InitializePaths(const std::wstring& folder) {
    // The slash is added first so that the names below can be appended to the root directly.
    const std::wstring root = win::NormalizePath(folder + L"/");
    mPaths = {root, root + gcPhotosFolder + L"/", root + gcAdventureAdvFilename,
              root + gcAdventureDatabaseFilename};
}

void Adventure_t::SetPhotosPathForBulkImport() {
    // Only the photos move, to a folder two levels above the root. InitializePaths has to run
    // before, since it sets the root used here and would overwrite this path.
    mPaths.photos = mPaths.root + L"../../photos-cache/";
}

// The metadata take their place last, when nothing but the rename can fail any more.
void Adventure_t::Write() const {
    // Checked before anything is created on disk.
    if (mPaths.root.empty()) {
        throw FailedWrite_t(__FILE__, __LINE__, mId, mPaths.metadata,
                            L"The adventure has no folder");
    }
    const auto write = [&] {
        // Built first, so that a failure here leaves the folder untouched.
        const qadv1::Adventure_t element = ElementOf(*this, mWaypointOrder);
        MakeBundleFolder(mPaths.root);
        plat::fs::RemoveOldHalfWritten(base::file::SystemPath(mPaths.root));
        // The new metadata are written to a path of their own and replace the old ones only at
        // Commit. If the database fails outright, Commit is not reached.
        base::file::Replacement_t metadata(mPaths.metadata);
        WriteElement(element, metadata.Path());
        try {
            WriteDatabaseFile();
        } catch (const doc::SavedInPart_t&) {
            // The database was saved at least in part, so the metadata that belong to it are put
            // in place too. The error still goes on, and the adventure stays dirty.
            metadata.Commit();
            throw;
        }
        metadata.Commit();
    };
    Reporting<FailedWrite_t>(write, mId, mPaths.metadata);
    // Reached only when both files are written, since every failure leaves by an exception.
    mDirty = false;
}

// Writes a single metadata file to any given path. It leaves mDirty alone, because the bundle
// itself is not saved by this.
void Adventure_t::WriteAdvFile(const std::wstring& path, const WaypointOrder_t& order) const {
    const auto write = [&] {
        win::EnsureOwnPath(path);
        WriteElement(ElementOf(*this, order), path);
    };
    Reporting<FailedWrite_t>(write, mId, path);
}

void Adventure_t::WriteDatabaseFile() const {
    const auto write = [&] {
        win::EnsureOwnPath(mPaths.database);
        udb::SaveDatabase(mDatabase, mPaths.database);
    };
    Reporting<FailedWrite_t>(write, mId, mPaths.database);
}

// The start and length from the file are not needed here and are dropped.
void Adventure_t::ReadAdvFile(const std::wstring& path) {
    TakeMetadata(path);
}

Adventure_t::TrackProperties_t Adventure_t::TakeMetadata(const std::wstring& path) {
    RequireFile(path);
    xml::IFileStream_t input(path, qadv1::Namespaces());
    xml::Document_t document;
    document.Read(input);
    // The whole file is parsed before the first member changes, so XML that cannot be read leaves
    // the adventure as it was.
    const auto element = document.Root.Make<qadv1::Adventure_t>();

    mId = plat::ReadableUtf8(element.GlobalId.Value);
    mMetadata = MetadataOf(element);
    mDeviceName = element.DeviceName.IsKnown() ? element.DeviceName.GetValue().Value : L"";
    // Reset first, or the date of an earlier read would survive a file that has none.
    mDatePosted.MakeUnknown();
    if (element.DatePosted.IsKnown()) {
        mDatePosted = element.DatePosted.GetValue().Value;
    }
    mWaypointOrder = OrderOf(element);
    // Needs the order from the line before, which names the photos to add.
    mDeviceUserDataFiles = DeviceFilesOf(element, mWaypointOrder);
    // Only ever raises the flag, so changes that were not saved yet are not forgotten.
    mDirty |= HasServerFields(element);

    TrackProperties_t ofMainTrack;
    if (element.StartPosition.IsKnown()) {
        const qadv1::StartPosition_t& start = element.StartPosition.GetValue();
        ofMainTrack.start = geo::Position_t::FromDegrees(start.Lat.Value, start.Lon.Value);
    }
    if (element.Distance.IsKnown()) {
        ofMainTrack.length = element.Distance.GetValue().Value;
    }
    return ofMainTrack;
}

void Adventure_t::ReadDatabaseFile() {
    RequireFile(mPaths.database);
    const auto read = [&] {
        udb::ReadDatabase(mPaths.database, mDatabase);
        // With |= the search runs even when the adventure is dirty already, which || would skip.
        // It comes after the read because it works on the records just loaded.
        mDirty |= FindMovedFiles(mDatabase, mPaths.root);
    };
    Reporting<FailedRead_t>(read, mPaths.database);
}

}  // namespace adv
