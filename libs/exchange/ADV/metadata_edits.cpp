/*
 * Changes what the user has said about an adventure and keeps each such edit undoable. The
 * metadata setters go through Change, which drops an edit that alters nothing; Metadata then
 * records the old state, measures anew if the main track was chosen, and tells the observers.
 * Deletion is only a flag with its own journal entries. The remaining functions look up texts and
 * pictures or unlist a device file.
 */
#include <algorithm>

#include "ADV/actions.h"
#include "ADV/activities.h"
#include "ADV/adventure.h"
#include "ADV/display.h"
#include "ADV/impl/text.h"
#include "GLO/text.h"
#include "base/files/path.h"

namespace adv {

// Value comes from the setter alone, since type_identity_t keeps the second argument out of the
// deduction. For Title it is const std::wstring&, which also picks the setter over the getter of
// the same name.
template <typename Value>
void Adventure_t::Change(void (AdventureMetadata_t::*set)(Value), std::type_identity_t<Value> value,
                         MetadataType_t type) {
    AdventureMetadata_t changed = mMetadata;
    (changed.*set)(value);
    // Setting a difficulty of 3 to 3 ends here, so it leaves no empty step for Undo.
    if (changed != mMetadata) {
        Metadata(changed, type);
    }
}

// For a field outside the metadata: observers are told, but nothing is recorded for Undo.
void Adventure_t::Change(std::wstring& field, const std::wstring& value, MetadataType_t type) {
    if (field != value) {
        field = value;
        Tell(type);
    }
}

void Adventure_t::Metadata(const AdventureMetadata_t& metadata, const MetadataType_t& type) {
    // The exchange puts the new metadata in place and hands the old ones to the journal. It must
    // come before MeasureMainTrack, which works with the main track that is named now.
    Record(std::make_unique<MetadataChanged_t>(mId, std::exchange(mMetadata, metadata), type));
    if (type == MetadataMainTrack) {
        MeasureMainTrack();
    }
    Tell(type);
}

std::wstring Adventure_t::Title() const {
    return TitleIsDefault() ? impl::Text("IDS_ADV_NEW_ADVENTURE_DEFAULT_NAME") : mMetadata.Title();
}

void Adventure_t::Title(const std::wstring& title) {
    Change(&AdventureMetadata_t::Title, title, MetadataTitle);
}

void Adventure_t::MainTrackId(const udb::TrackId_t& key) {
    Change(&AdventureMetadata_t::MainTrackId, key, MetadataMainTrack);
}

void Adventure_t::Description(const std::wstring& description) {
    Change(&AdventureMetadata_t::Description, description, MetadataDescription);
}

void Adventure_t::Type(const std::wstring& type) {
    Change(&AdventureMetadata_t::Type, type, MetadataActivity);
}

void Adventure_t::SetTypeForLocalizedString(const std::wstring& text) {
    Type(TypeOfLocalizedString(text));
}

void Adventure_t::Tags(const std::vector<std::wstring>& tags) {
    Change(&AdventureMetadata_t::Tags, tags, MetadataTags);
}

void Adventure_t::Difficulty(std::uint32_t difficulty) {
    Change(&AdventureMetadata_t::Difficulty, difficulty, MetadataDifficulty);
}

void Adventure_t::CoverPhotoId(const glo::Optional_t<udb::WaypointId_t>& key) {
    Change(&AdventureMetadata_t::CoverPhotoId, key, MetadataCoverPhoto);
}

void Adventure_t::IsDeleted(bool isDeleted) {
    // The exchange returns the former flag, so repeating a state records nothing.
    if (std::exchange(mIsDeleted, isDeleted) == isDeleted) {
        return;
    }
    if (isDeleted) {
        Record(std::make_unique<DeletedAdventure_t>(mId));
    } else {
        Record(std::make_unique<AddedAdventure_t>(mId));
    }
    TransactionComplete();
}

// Only the argument is normalized; listed paths are compared as they stand, ignoring case. At most
// one entry goes, and neither the journal nor an observer hears of it.
bool Adventure_t::RemoveUserDataFilePath(const std::wstring& path) {
    const std::wstring location = base::file::NormalizePath(path);
    const auto file = std::ranges::find_if(mDeviceUserDataFiles, [&](const DeviceFile_t& each) {
        return glo::WNoCaseEqualTo_t()(each.second, location);
    });
    if (file == mDeviceUserDataFiles.end()) {
        return false;
    }
    mDeviceUserDataFiles.erase(file);
    return true;
}

std::wstring Adventure_t::TypeImageName() const {
    return ActivityTypeImageName(Type());
}

std::wstring Adventure_t::TypeSmallImageName() const {
    return ActivityTypeSmallImageName(Type());
}

std::wstring Adventure_t::CoverArtImageUrl() const {
    // Without adv:: the name would find this member instead of the free function.
    return adv::CoverArtImageUrl(mCoverArtBaseUrl, mCoverArtImageName);
}

}  // namespace adv
