#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "GLO/optional.h"
#include "UDB/tracks/track_id.h"
#include "UDB/waypoints/waypoint_id.h"

namespace adv {

// What a change has touched.
enum MetadataType_t : int {
    MetadataMainTrack = 0,
    MetadataDescription = 1,
    MetadataTitle = 2,
    MetadataActivity = 3,
    MetadataTags = 4,
    MetadataDifficulty = 5,
    MetadataDeviceName = 6,
    MetadataCoverPhoto = 7,
    MetadataWaypointOrder = 8,  // or what is computed from the main track
    MetadataBranding = 9
};

// The longest texts, in bytes of UTF-8.
inline constexpr std::uint64_t gcMaxTitleByteLength = 80;
inline constexpr std::uint64_t gcMaxTypeByteLength = 45;
inline constexpr std::uint64_t gcMaxTagByteLength = 45;
inline constexpr std::uint64_t gcMaxFileNameByteLength = 45;
inline constexpr std::uint64_t gcMaxCommentByteLength = 1000;

inline constexpr double gcMaxDurationSeconds = 99999999.0;

// What the user says about an adventure. It is undone as a whole. Nothing is checked here: see
// display.h.
class AdventureMetadata_t {
public:
    const udb::TrackId_t& MainTrackId() const { return mMainTrackId; }
    void MainTrackId(const udb::TrackId_t& key) { mMainTrackId = key; }
    const glo::Optional_t<udb::WaypointId_t>& CoverPhotoId() const { return mCoverPhotoId; }
    void CoverPhotoId(const glo::Optional_t<udb::WaypointId_t>& key) { mCoverPhotoId = key; }
    const std::wstring& Description() const { return mDescription; }
    void Description(const std::wstring& description) { mDescription = description; }
    const std::wstring& Title() const { return mTitle; }
    void Title(const std::wstring& title) { mTitle = title; }
    const std::wstring& Type() const { return mType; }  // see activities.h
    void Type(const std::wstring& type) { mType = type; }
    const std::vector<std::wstring>& Tags() const { return mTags; }
    void Tags(const std::vector<std::wstring>& tags) { mTags = tags; }
    std::uint32_t Difficulty() const { return mDifficulty; }  // 1 to 5
    void Difficulty(std::uint32_t difficulty) { mDifficulty = difficulty; }

    bool operator==(const AdventureMetadata_t&) const = default;  // keys in whatever case

private:
    udb::TrackId_t mMainTrackId;
    glo::Optional_t<udb::WaypointId_t> mCoverPhotoId;
    std::wstring mDescription;
    std::wstring mTitle;
    std::wstring mType;
    std::vector<std::wstring> mTags;
    std::uint32_t mDifficulty = 1;
};

}  // namespace adv
