// The fields of a waypoint and its files. Its comparisons and its stored form have sources of their
// own.
#include "UDB/waypoints/waypoint.h"

#include <algorithm>

#include "UDB/data_folders.h"
#include "UDB/files/image_files.h"
#include "UDB/impl/lists.h"
#include "UDB/waypoints/category_names.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"

namespace udb {

namespace {

// For "Camp  " the last other character is at 3, so 4 characters stay. A text of blanks alone
// gives npos, and npos + 1 wraps to 0, which leaves an empty text. Tabs and line breaks are not
// removed.
std::wstring WithoutTrailingBlanks(const std::wstring& text) {
    return text.substr(0, text.find_last_not_of(L' ') + 1);
}

}  // namespace

// Trims the description here, because the setter would also set the time stamp.
Waypoint_t::Waypoint_t(const geo::Position_t& position, const std::wstring& description,
                       const Number_t& proximity, DisplayMode_t displayMode, Symbol_t symbol)
    : mPosition(position),
      mDescription(WithoutTrailingBlanks(description)),
      mProximity(proximity),
      mDisplayMode(displayMode),
      mSymbol(symbol) {}

std::vector<std::wstring> Waypoint_t::CategoryNames() const {
    // The bits and the names are matched by index alone: bits 0 and 2 give the first and the third
    // name. If the number of names grows, the bitset must grow with it, since operator[] doesn't
    // check its index.
    static_assert(Categories_t().size() == WaypointCategoryNames_t::gcCount);
    const std::vector<std::wstring> all = WaypointCategoryNames().CategoryNames();
    std::vector<std::wstring> names;
    for (std::size_t index = 0; index < all.size(); ++index) {
        if (mCategories[index]) {
            names.push_back(all[index]);
        }
    }
    return names;
}

void Waypoint_t::UpdateTimeStamp() {
    mTimeStamp = glo::Time_t();
    if (!mCreationTime.IsKnown()) {
        // Copies the stamp instead of asking the clock again, so both times of a new waypoint are
        // exactly equal.
        mCreationTime = mTimeStamp;
    }
}

void Waypoint_t::Description(const std::wstring& description) {
    mDescription = WithoutTrailingBlanks(description);
    UpdateTimeStamp();
}

void Waypoint_t::Links(const Links_t& links) {
    mLinks = links;
    UpdateTimeStamp();
}

void Waypoint_t::AddLinks(const Links_t& links) {
    Append(mLinks, links);
    UpdateTimeStamp();
}

void Waypoint_t::RemoveLinks(const Links_t& links) {
    // Duplicates go one at a time: removing "a" from "a", "a", "b" leaves "a", "b".
    RemoveFirstOfEach(mLinks, links);
    UpdateTimeStamp();
}

void Waypoint_t::ReplaceLink(const std::wstring& oldLink, const std::wstring& newLink) {
    ReplaceFirst(mLinks, oldLink, newLink);
    UpdateTimeStamp();
}

void Waypoint_t::ContactInfos(const ContactInfos_t& entries) {
    mContactInfos = entries;
    UpdateTimeStamp();
}

void Waypoint_t::AddContactInfos(const ContactInfos_t& entries) {
    Append(mContactInfos, entries);
    UpdateTimeStamp();
}

void Waypoint_t::RemoveContactInfos(const ContactInfos_t& entries) {
    RemoveFirstOfEach(mContactInfos, entries);
    UpdateTimeStamp();
}

void Waypoint_t::UserCategories(const std::vector<std::wstring>& names) {
    mUserCategories = names;
    UpdateTimeStamp();
}

void Waypoint_t::DestinationMapIds(const MapIds_t& ids) {
    mDestinationMapIds = ids;
    UpdateTimeStamp();
}

void Waypoint_t::ShapingMapIds(const MapIds_t& ids) {
    mShapingMapIds = ids;
    UpdateTimeStamp();
}

// The shaping ids are also the answer when neither set is valid, so callers can't take the result
// as valid. The reference is to a member and lives only as long as the waypoint.
const MapIds_t& Waypoint_t::BestMapIds() const {
    return mDestinationMapIds.IsValid() ? mDestinationMapIds : mShapingMapIds;
}

// This and the setters below change one field of the destination's ids. While those ids as a whole
// are not valid, the getters still read the shaping ids and so may not return what was just set.
void Waypoint_t::MapId(std::uint32_t id) {
    mDestinationMapIds.mapId = id;
    UpdateTimeStamp();
}

void Waypoint_t::LinkId(std::uint32_t id) {
    mDestinationMapIds.linkId = id;
    UpdateTimeStamp();
}

void Waypoint_t::FeatureId(std::uint32_t id) {
    mDestinationMapIds.featureId = id;
    UpdateTimeStamp();
}

void Waypoint_t::FeatureClass(std::uint16_t featureClass) {
    mDestinationMapIds.featureClass = featureClass;
    UpdateTimeStamp();
}

void Waypoint_t::FeatureSubClass(std::uint8_t subClass) {
    mDestinationMapIds.featureSubClass = subClass;
    UpdateTimeStamp();
}

void Waypoint_t::ExtFeatureId(const ExtFeatureId_t& id) {
    mDestinationMapIds.extFeatureId = id;
    UpdateTimeStamp();
}

bool Waypoint_t::HasPhoto() const {
    return IsSupportedImageFile(PhotoPath());
}

void Waypoint_t::ResetPhotoImage(const std::wstring& path) {
    // The same path again does nothing, even if the file has changed since; RefreshThumbnail() is
    // there for that.
    if (path != PhotoPath() && IsSupportedImageFile(path)) {
        // Must be set first, because RefreshThumbnail() reads the photo from PhotoPath().
        mPhotoPath = path;
        RefreshThumbnail();
    }
}

void Waypoint_t::RefreshThumbnail() {
    // Tests only that the file exists. One that holds no readable image still replaces the old
    // thumbnail, by one that has just the source path.
    if (win::FileExists(PhotoPath())) {
        Thumbnail(Thumbnail_t(PhotoPath()));
    }
}

// False means that nothing was changed: either the photo is where it should be or no substitute
// was found. A path that works once it is normalized counts as found and stays as it was written.
bool Waypoint_t::FixPhotoPath() {
    const std::wstring normalized = base::file::NormalizePath(PhotoPath());
    if (HasPhoto() || IsSupportedImageFile(normalized)) {
        return false;
    }
    const auto moved = AdjustGeotaggedPhotoPath(normalized);
    if (!moved.IsKnown() || !IsSupportedImageFile(moved.GetValue())) {
        return false;
    }
    // This can't be ignored as the same path: the old one has just failed the test for a supported
    // image file that the new one passed.
    ResetPhotoImage(moved.GetValue());
    return true;
}

void Waypoint_t::Duplicate() {
    if (!mThumbnail.empty()) {
        mThumbnail.Edit().Duplicate();
    }
    if (mGeocacheData.IsKnown()) {
        mGeocacheData.GetValue().Duplicate();
    }
}

// Copies of the waypoint name the same photo file, so this must not run while one of them is still
// in use. The path stays set afterwards.
void Waypoint_t::CleanupFilesOnDisk() {
    if (HasPhoto()) {
        RemoveOwnFile(PhotoPath());
    }
}

void Waypoint_t::MakeStackTop(std::uint32_t stackId) {
    mStack.role = StackRole_t::Top;
    mStack.id = stackId;
}

void Waypoint_t::MakeStackChild(std::uint32_t stackId) {
    mStack.role = StackRole_t::Child;
    mStack.id = stackId;
}

void Waypoint_t::ClearStackInfo() {
    // The id keeps its old value, so only the role tells whether it means anything.
    mStack.role = StackRole_t::None;
}

glo::Optional_t<std::uint32_t> Waypoint_t::StackId() const {
    // After MakeStackTop(7) and ClearStackInfo() the id is still 7, but the result is unknown. An
    // id of 0 is as good as any other while there is a role.
    return mStack.role != StackRole_t::None ? mStack.id : glo::Optional_t<std::uint32_t>();
}

// Adds to what the text already holds. As the parts touch, a search can match across them: a
// description "Lake" before a link "side.jpg" is found by "Lakeside".
void Waypoint_t::SearchStr(std::wstring& text) const {
    text += mDescription;
    for (const std::wstring& link : mLinks) {
        text += link;
    }
    for (const std::wstring& category : mUserCategories) {
        text += category;
    }
    // The texts of the geocache come last because of this return; what applies to all waypoints
    // has to be added above it.
    if (!mGeocacheData.IsKnown()) {
        return;
    }
    const GeocacheData_t& cache = mGeocacheData.GetValue();
    text += cache.name + cache.placedBy;
    for (const auto* descriptions : {&cache.shortDescriptions, &cache.longDescriptions}) {
        for (const GeocacheData_t::Description_t& description : *descriptions) {
            text += description.text;
        }
    }
}

// Valid ids of a shaping point go to the shaping ids. All others, invalid ones included, go to the
// destination's. The set that isn't chosen keeps its value, and the time stamp doesn't move.
void Waypoint_t::SetOnlyMapIds(const MapIds_t& ids) {
    (ids.IsValid() && ids.IsShapingPoint() ? mShapingMapIds : mDestinationMapIds) = ids;
}

}  // namespace udb
