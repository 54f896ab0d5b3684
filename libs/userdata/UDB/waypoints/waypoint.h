#pragma once

#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "DOC/fwd.h"
#include "GEO/position.h"
#include "GLO/optional.h"
#include "GLO/smart_ptr.h"
#include "GLO/time.h"
#include "UDB/extensions/extensions.h"
#include "UDB/geocaches/geocache_data.h"
#include "UDB/maps/map_ids.h"
#include "UDB/values/links.h"
#include "UDB/values/rare.h"
#include "UDB/waypoints/contact_info.h"
#include "UDB/waypoints/display_mode.h"
#include "UDB/waypoints/symbol.h"
#include "UDB/waypoints/thumbnail.h"

namespace udb {

struct Waypoint100to143_t;
struct WaypointId100to143_t;

// A place of the user's, with all that belongs to it. Its name and type are in its key
// (WaypointId_t). Lengths are in metres, temperatures in degrees Celsius.
//
// It is a value, but its copies share its photo: see CleanupFilesOnDisk(). Only one thread may use
// it at a time, also through const members.
class Waypoint_t : public glo::RefCounter_t {
public:
    using Number_t = glo::Optional_t<double>;
    using Time_t = glo::Optional_t<glo::Time_t>;
    using Categories_t = std::bitset<16>;  // a bit for each name of WaypointCategoryNames()
    using ContactInfos_t = std::vector<ContactInfo_t>;

    // No constructor sets the times.
    Waypoint_t() = default;
    explicit Waypoint_t(const geo::Position_t& position) : mPosition(position) {}
    Waypoint_t(const geo::Position_t& position, const std::wstring& description,
               const Number_t& proximity, DisplayMode_t displayMode, Symbol_t symbol);
    Waypoint_t(const WaypointId100to143_t& oldKey, const Waypoint100to143_t& old);

    // ----- Fields whose setters leave the time stamp alone.

    const geo::Position_t& Position() const { return mPosition; }
    void Position(const geo::Position_t& position) { mPosition = position; }
    const Number_t& Altitude() const { return mAltitude; }
    void Altitude(const Number_t& altitude) { mAltitude = altitude; }
    const Number_t& Depth() const { return mDepth; }
    void Depth(const Number_t& depth) { mDepth = depth; }
    const Number_t& Proximity() const { return mProximity; }  // the radius of its alarm
    void Proximity(const Number_t& radius) { mProximity = radius; }
    const Number_t& Temperature() const { return mTemperature; }
    void Temperature(const Number_t& temperature) { mTemperature = temperature; }
    const glo::Optional_t<std::int32_t>& Samples() const { return mSamples; }  // a device averaged
    void Samples(const glo::Optional_t<std::int32_t>& count) { mSamples = count; }

    DisplayMode_t DisplayMode() const { return mDisplayMode; }
    void DisplayMode(DisplayMode_t mode) { mDisplayMode = mode; }
    Symbol_t Symbol() const { return mSymbol; }
    void Symbol(Symbol_t symbol) { mSymbol = symbol; }
    const Categories_t& Categories() const { return mCategories; }
    void Categories(const Categories_t& categories) { mCategories = categories; }
    std::vector<std::wstring> CategoryNames() const;  // of those that it is in

    const Time_t& CreationTime() const { return mCreationTime; }
    void CreationTime(const Time_t& time) { mCreationTime = time; }
    const Time_t& TimeStamp() const { return mTimeStamp; }  // of its last change
    void TimeStamp(const Time_t& time) { mTimeStamp = time; }
    const Time_t& Expiration() const { return mExpiration; }
    void Expiration(const Time_t& time) { mExpiration = time; }

    const std::wstring& Address() const { return *mAddress; }
    void Address(const std::wstring& street) { mAddress = street; }
    const std::wstring& City() const { return *mCity; }
    void City(const std::wstring& city) { mCity = city; }
    const std::wstring& State() const { return *mState; }
    void State(const std::wstring& state) { mState = state; }
    const std::wstring& Country() const { return *mCountry; }
    void Country(const std::wstring& country) { mCountry = country; }
    const std::wstring& PostalCode() const { return *mPostalCode; }
    void PostalCode(const std::wstring& code) { mPostalCode = code; }

    const std::wstring& VideoPath() const { return *mVideoPath; }
    void VideoPath(const std::wstring& path) { mVideoPath = path; }
    const glo::Optional_t<std::wstring>& AuxText() const { return mAuxText; }  // only carried along
    void AuxText(const glo::Optional_t<std::wstring>& text) { mAuxText = text; }
    const Extensions_t& Extensions() const { return *mExtensions; }
    Extensions_t& Extensions() { return mExtensions.Edit(); }

    // ----- Fields whose setters end with UpdateTimeStamp(), also when they change nothing.

    // The time stamp becomes now, and so does a creation time that is unknown.
    void UpdateTimeStamp();

    const std::wstring& Description() const { return mDescription; }
    void Description(const std::wstring& description);  // without the blanks at its end

    const Links_t& Links() const { return mLinks; }
    void Links(const Links_t& links);
    void AddLinks(const Links_t& links);
    void RemoveLinks(const Links_t& links);  // the first that equals each
    void ReplaceLink(const std::wstring& oldLink, const std::wstring& newLink);  // likewise

    const ContactInfos_t& ContactInfos() const { return mContactInfos; }
    void ContactInfos(const ContactInfos_t& entries);
    void AddContactInfos(const ContactInfos_t& entries);
    void RemoveContactInfos(const ContactInfos_t& entries);  // the first that equals each

    const std::vector<std::wstring>& UserCategories() const { return mUserCategories; }  // by name
    void UserCategories(const std::vector<std::wstring>& names);

    // The map feature that the waypoint stands for: as the end of a route's leg, and as a point
    // that only shapes one.
    const MapIds_t& DestinationMapIds() const { return mDestinationMapIds; }
    void DestinationMapIds(const MapIds_t& ids);
    const MapIds_t& ShapingMapIds() const { return mShapingMapIds; }
    void ShapingMapIds(const MapIds_t& ids);
    const MapIds_t& BestMapIds() const;  // the destination's if they are valid

    // The getters read the best ids; the setters write the destination's.
    std::uint32_t MapId() const { return BestMapIds().mapId; }
    void MapId(std::uint32_t id);
    std::uint32_t LinkId() const { return BestMapIds().linkId; }
    void LinkId(std::uint32_t id);
    std::uint32_t FeatureId() const { return BestMapIds().featureId; }
    void FeatureId(std::uint32_t id);
    std::uint16_t FeatureClass() const { return BestMapIds().featureClass; }
    void FeatureClass(std::uint16_t featureClass);
    std::uint8_t FeatureSubClass() const { return BestMapIds().featureSubClass; }
    void FeatureSubClass(std::uint8_t subClass);
    const ExtFeatureId_t& ExtFeatureId() const { return BestMapIds().extFeatureId; }
    void ExtFeatureId(const ExtFeatureId_t& id);

    // ----- What has files on the disk. None of this moves the time stamp.

    const glo::Optional_t<GeocacheData_t>& GeocacheData() const { return mGeocacheData; }
    void GeocacheData(const GeocacheData_t& data) { mGeocacheData = data; }
    const Thumbnail_t& Thumbnail() const { return *mThumbnail; }
    void Thumbnail(const Thumbnail_t& thumbnail) { mThumbnail = thumbnail; }

    const std::wstring& PhotoPath() const { return *mPhotoPath; }
    void PhotoPath(const std::wstring& path) { mPhotoPath = path; }  // the same photo, elsewhere
    bool HasPhoto() const;  // the path names a supported image file that exists
    // Takes a new photo and makes its thumbnail. Ignores what is no supported image file.
    void ResetPhotoImage(const std::wstring& path);
    // Makes the thumbnail again. Changes nothing while the photo is missing.
    void RefreshThumbnail();
    // Looks for a missing photo in the workspace's folder of photos. True when it took one there.
    bool FixPhotoPath();

    // Makes the waypoint independent of its side files, which may lie on a volume that goes away.
    void Duplicate();
    // For a waypoint that is gone for good. Deletes its photo if that is one of the workspace's own
    // files (IsOwnFile) and can be deleted.
    void CleanupFilesOnDisk();

    // ----- The waypoint's place in a stack that the map shows as one. It is never stored. A new
    // copy takes it, but assigning or reading leaves the target's.

    void MakeStackTop(std::uint32_t stackId);
    void MakeStackChild(std::uint32_t stackId);
    void ClearStackInfo();
    bool IsStackTop() const { return mStack.role == StackRole_t::Top; }
    bool IsStackChild() const { return mStack.role == StackRole_t::Child; }
    glo::Optional_t<std::uint32_t> StackId() const;

    // ----- The waypoint as a whole.

    // Appends the texts that a search looks at, with nothing between them.
    void SearchStr(std::wstring& text) const;

    // Altitudes may differ by a metre. Not compared: creation time and time stamp, what has files,
    // the video's path, AuxText() and extensions.
    bool Equals(const Waypoint_t& other) const;
    // Whether both are the same waypoint after a trip through a device or a file, which rounds and
    // drops fields: most of what one of them lacks is skipped. Map ids don't count; the paths of
    // photo and video do.
    bool FuzzyEquals(const Waypoint_t& other) const;
    bool PositionFuzzyEquals(const Waypoint_t& other) const;  // about 3 metres each way

    // ----- Merging two copies of one waypoint. All give nothing when that changes nothing.

    // With what a newer copy tells, and its time stamp. What a trip through a device or a file
    // drops, cuts, rounds or puts into capitals tells nothing, nor do the looks of a new waypoint.
    // The photo and the listing are always ours, and the links of both stay.
    std::optional<Waypoint_t> WithNewsOf(const Waypoint_t& newer) const;
    // With the photos on this computer that an older copy links to: a device may have linked them
    // while the user was writing here.
    std::optional<Waypoint_t> WithPhotosOf(const Waypoint_t& older) const;
    // With the other's description, address, links, contacts, categories and alarm where this one
    // has none. The time stamp stays, unless a description comes with a later one.
    std::optional<Waypoint_t> WithMissingDetailsOf(const Waypoint_t& other) const;

    // For documents from gcOldestRecordVersion on. Writing throws as the geocache data and the
    // thumbnail do.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

private:
    enum class StackRole_t { None, Top, Child };

    struct StackInfo_t {
        StackInfo_t() = default;
        StackInfo_t(const StackInfo_t&) = default;
        StackInfo_t& operator=(const StackInfo_t&) noexcept { return *this; }  // keeps its own

        StackRole_t role = StackRole_t::None;
        std::uint32_t id = 0;
    };

    void SetOnlyMapIds(const MapIds_t& ids);  // of old files, which know one kind
    void ReadMapIds(doc::Input_t& in);
    void WriteMapIds(doc::Output_t& out) const;
    void ReadLaterFields(doc::Input_t& in);
    void WriteLaterFields(doc::Output_t& out) const;

    // What a search or a merge asks of all waypoints lies side by side.
    geo::Position_t mPosition;
    Rare_t<std::wstring> mPhotoPath;
    Rare_t<std::wstring> mVideoPath;
    glo::Optional_t<GeocacheData_t> mGeocacheData;

    std::wstring mDescription;
    Number_t mProximity;
    DisplayMode_t mDisplayMode = DisplayMode_t::SymbolAndName;
    Symbol_t mSymbol = Symbol_t::BlueFlag;
    Number_t mTemperature;
    Time_t mCreationTime;
    Time_t mTimeStamp;
    Rare_t<std::wstring> mCity;
    Rare_t<std::wstring> mState;
    Number_t mAltitude;
    Number_t mDepth;
    Rare_t<std::wstring> mAddress;
    Links_t mLinks;
    Categories_t mCategories;
    ContactInfos_t mContactInfos;
    Rare_t<std::wstring> mCountry;
    Rare_t<std::wstring> mPostalCode;
    Rare_t<Thumbnail_t> mThumbnail;
    glo::Optional_t<std::int32_t> mSamples;
    Time_t mExpiration;
    MapIds_t mDestinationMapIds;
    MapIds_t mShapingMapIds;
    StackInfo_t mStack;
    glo::Optional_t<std::wstring> mAuxText;
    std::vector<std::wstring> mUserCategories;
    Rare_t<Extensions_t> mExtensions;
};

}  // namespace udb
