/*
 * Makes the present waypoint key and record, each from both the old key and the old record. The
 * key takes its type from the presence of geocache data, while the record takes the spare country
 * and most of its map ids from the old key.
 */
#include "UDB/legacy/waypoint_100to143.h"

namespace udb {

namespace {

// Returns a reference to one of its arguments, so the result must not outlive them. If both are
// empty, the result is empty.
const std::wstring& OrElse(const std::wstring& text, const std::wstring& spare) {
    return text.empty() ? spare : text;
}

}  // namespace

// Geocache data outweighs the stored type, so such a waypoint becomes a Geocache whatever its old
// key says.
WaypointId_t::WaypointId_t(const WaypointId100to143_t& oldKey, const Waypoint100to143_t& old)
    : WaypointId_t(oldKey.name, old.geocacheData ? WaypointType_t::Geocache : oldKey.type) {}

Waypoint_t::Waypoint_t(const WaypointId100to143_t& oldKey, const Waypoint100to143_t& old)
    : mPosition(old.position.Position()),
      mDescription(old.description),
      mProximity(old.proximity),
      mDisplayMode(old.displayMode),
      mSymbol(old.symbol),
      mTemperature(old.temperature),
      mCreationTime(old.time),
      mTimeStamp(old.time),
      mCity(OrElse(old.city, old.spareCity)),
      mState(old.state),
      mAltitude(old.position.Altitude()),
      mDepth(old.depth),
      mAddress(OrElse(old.address, old.spareAddress)),
      mLinks(old.links),
      mCategories(old.categories),
      mContactInfos(old.contactInfos),
      mCountry(OrElse(old.country, oldKey.spareCountry)),
      mPostalCode(old.postalCode),
      mThumbnail(old.thumbnail),
      mSamples(old.samples),
      mExpiration(old.expiration) {
    if (old.geocacheData) {
        mGeocacheData = GeocacheData_t(*old.geocacheData);
    }
    // The ids were spread over key and record: the subclass and the feature id come from the
    // record, the other four from the key.
    SetOnlyMapIds({oldKey.featureClass, old.featureSubClass, oldKey.mapId, oldKey.linkId,
                   old.featureId, oldKey.extFeatureId});
}

}  // namespace udb
