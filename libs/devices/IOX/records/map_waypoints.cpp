/*
 * Converts waypoints and route nodes between the user's data and the records D108, D109 and D110.
 * For sending, an AcceptUdb method fills the members, EnforceConstraints cuts them to what the
 * class allows, and Write puts them out. For receiving, Read fills the same members and a
 * ProduceUdb method hands them on. The layouts call their base explicitly and add their own
 * fields, while the virtual TypeOnWire and HasLinkIds adapt the shared code. Accept methods also
 * reset fields that they have no data for, so that nothing of an earlier record is sent.
 */
#include "IOX/records/map_waypoints.h"

#include <cmath>
#include <limits>
#include <utility>

#include "IOX/waypoint_types.h"

namespace iox {

namespace {

using Type_t = udb::WaypointType_t;

constexpr std::size_t cMaxIdentBytes = 50;
constexpr std::size_t cMaxComment = 50;  // characters
constexpr std::size_t cMaxAddress = 50;
constexpr std::size_t cMaxCity = 24;

constexpr std::uint8_t cAttributes108 = 0x60;
constexpr std::uint8_t cAttributes109 = 0x70;
constexpr std::uint8_t cAttributes109Mask = 0xF0;
constexpr std::uint8_t cAttributes110 = 0x80;
constexpr std::uint8_t cAllBits = 0xFF;
constexpr std::uint8_t cFirstByte = 1;  // from D109 on

constexpr int cFeatureClassBits = 11;  // the subclass has the other five
constexpr std::uint16_t cMaxFeatureClass108 = std::numeric_limits<std::uint8_t>::max();

void KeepIf(bool isKept, std::size_t maxLength, VariableIoString_t& field) {
    field.text = field.text.substr(0, isKept ? maxLength : 0);
}

// Returns a reference into one of the arguments, so the result must not outlive them.
const std::wstring& FirstNotEmpty(const VariableIoString_t& a, const VariableIoString_t& b) {
    return a.text.empty() ? b.text : a.text;
}

udb::Waypoint_t WithoutFeature(const udb::Waypoint_t& waypoint) {
    udb::Waypoint_t plain(waypoint.Position(), waypoint.Description(), waypoint.Proximity(),
                          waypoint.DisplayMode(), waypoint.Symbol());
    plain.Depth(waypoint.Depth());
    return plain;
}

// A byte that tells which layout the record has.
void ReadMark(bin::istream& in, std::uint8_t expected, std::uint8_t mask) {
    // A read that fails does not throw here but leaves the error to the stream's state. With mask
    // 0xF0 and expected 0x70, a mark of 0x73 passes and 0x80 throws.
    std::uint8_t mark = 0;
    if (!(in >> mark).fail() && (mark & mask) != expected) {
        throw glo::CommunicationsError_t(__FILE__, __LINE__, std::wstring());
    }
}

}  // namespace

void MapWaypoint_t::AcceptUdbWaypoint(const udb::WaypointId_t& key,
                                      const udb::Waypoint_t& waypoint) {
    Waypoint_t::AcceptUdbWaypoint(key, waypoint);
    mType = TypeOnWire(key.Type());
    mDisplayMode = waypoint.DisplayMode();
    mSymbol = Smbl102_t(waypoint.Symbol());
    mIds = waypoint.BestMapIds();
    // One field of the record serves both ids. Where it is meant for the link id, a known link id
    // replaces the feature id.
    if (HasLinkIds() && mIds.linkId != udb::MapIds_t::gcNoId) {
        mIds.featureId = mIds.linkId;
    }
    mAltitude = waypoint.Altitude();
    mDepth = waypoint.Depth();
    mProximity = waypoint.Proximity();
    mState.text = waypoint.State();
    mCountry.text = waypoint.Country();
    mIdent = TextForUnit(key.Name().Str(), cMaxIdentBytes);
    mComment.text = waypoint.Description();
    mCity.text = waypoint.City();
    mAddress.text = waypoint.Address();
    mFacility = mCrossRoad = {};
    // Has to come last, as it goes by mType and cuts the texts set above.
    EnforceConstraints();
}

void MapWaypoint_t::ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                                       udb::Waypoint_t& waypoint) const {
    Waypoint_t::ProduceUdbWaypoint(ident, key, waypoint);
    ident = mIdent;
    key.Type(mType);
    waypoint.DisplayMode(mDisplayMode);
    waypoint.Symbol(mSymbol.Value());
    udb::MapIds_t ids = mIds;
    if (HasLinkIds()) {
        // Undoes the sharing of the field: the id moves to linkId, and featureId is left with
        // none.
        ids.linkId = std::exchange(ids.featureId, udb::MapIds_t::gcNoId);
    }
    waypoint.DestinationMapIds(ids);
    waypoint.Altitude(mAltitude.Value());
    waypoint.Depth(mDepth.Value());
    waypoint.Proximity(mProximity.Value());
    waypoint.State(mState.text);
    waypoint.Country(mCountry.text);
    waypoint.Description(mComment.text);
    // Cross road and facility have no place of their own in the user's data, so they are used only
    // where the city or the address is empty.
    waypoint.City(FirstNotEmpty(mCity, mCrossRoad));
    waypoint.Address(FirstNotEmpty(mAddress, mFacility));
}

std::wstring MapWaypoint_t::NameOnUnit(const std::wstring& name, std::size_t freeBytes) const {
    return CutForUnit(name, cMaxIdentBytes, freeBytes);
}

// As a nameless waypoint with nothing but the node's feature.
void MapWaypoint_t::AcceptUdbRouteNode(const udb::RouteNode_t& node) {
    // The qualified name bypasses the overrides of the derived layouts; D109 and D110 set their
    // own fields in their AcceptUdbRouteNode. TypeOnWire and HasLinkIds are still called virtually
    // inside.
    MapWaypoint_t::AcceptUdbWaypoint(
        {{}, node.type},
        {node.position, {}, {}, udb::DisplayMode_t::SymbolOnly, udb::Symbol_t::Dot});
    mIds = {};
    mIds.featureClass = node.featureClass;
    mIds.mapId = node.mapId;
    mIds.featureId = HasLinkIds() ? node.linkId : udb::MapIds_t::gcNoId;
    mIds.extFeatureId = node.extFeatureId;
    // The first pass ran inside AcceptUdbWaypoint, before the node's ids were set. This one
    // empties them again if the type is no map feature.
    EnforceConstraints();
}

void MapWaypoint_t::ProduceUdbRouteNode(udb::RouteNode_t& node) const {
    Waypoint_t::ProduceUdbRouteNode(node);
    node.type = mType;
    node.featureClass = mIds.featureClass;
    node.mapId = mIds.mapId;
    node.extFeatureId = mIds.extFeatureId;
    // Without link ids the field holds a feature id, so node.linkId stays as the caller had it.
    if (HasLinkIds()) {
        node.linkId = mIds.featureId;
    }
}

// Goes to the code and back, so a type without a row turns into the fallback's type before
// EnforceConstraints judges it. Type value 9 stays 9 by way of code 129, but 13 becomes 0.
Type_t::Type_t MapWaypoint_t::TypeOnWire(Type_t type) const {
    return Type108_t(type.Type()).Value();
}

// The order is that of the bytes in the record and must match WritePlace.
void MapWaypoint_t::ReadPlace(bin::istream& in) {
    ReadFields(in, mIds.mapId, mIds.featureId, mIds.extFeatureId, mPosition, mAltitude, mDepth,
               mProximity, mState, mCountry);
}

void MapWaypoint_t::WritePlace(bin::ostream& out) const {
    WriteFields(out, mIds.mapId, mIds.featureId, mIds.extFeatureId, mPosition, mAltitude, mDepth,
                mProximity, mState, mCountry);
}

void MapWaypoint_t::ReadTexts(bin::istream& in) {
    ReadFields(in, mIdent, mComment, mFacility, mCity, mAddress, mCrossRoad);
}

void MapWaypoint_t::WriteTexts(bin::ostream& out) const {
    WriteFields(out, mIdent, mComment, mFacility, mCity, mAddress, mCrossRoad);
}

// Facility and cross road need no rule: the user's data has neither.
void MapWaypoint_t::EnforceConstraints() {
    if (!IsMapFeature(mType)) {
        mIds = {};
    }
    KeepIf(Type_t(mType).IsUser(), cMaxComment, mComment);
    KeepIf(IsFacility(mType), cMaxCity, mCity);
    KeepIf(mType == Type_t::MapAddress, cMaxAddress, mAddress);
}

// ----- D108.

void D108Wpt_t::AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    // Write narrows the class to one byte, so 256 would go out as 0, which is another class. The
    // type becomes User as well, so that EnforceConstraints keeps the description.
    if (waypoint.FeatureClass() > cMaxFeatureClass108) {
        MapWaypoint_t::AcceptUdbWaypoint({key.Name(), Type_t::User}, WithoutFeature(waypoint));
    } else {
        MapWaypoint_t::AcceptUdbWaypoint(key, waypoint);
    }
}

void D108Wpt_t::AcceptUdbRouteNode(const udb::RouteNode_t& node) {
    if (node.featureClass > cMaxFeatureClass108) {
        MapWaypoint_t::AcceptUdbWaypoint({}, udb::Waypoint_t(node.position));
    } else {
        MapWaypoint_t::AcceptUdbRouteNode(node);
    }
}

void D108Wpt_t::Read(iol::FrameStream_t& in) {
    Type108_t type;
    Color108_t color;
    Dspl103_t display;
    std::uint8_t attributes = 0;
    std::uint8_t featureClass = 0;
    // The colour and the attributes are not kept, though a colour code without a row still fails
    // the stream. The feature class needs a byte of its own, because the field in mIds is wider
    // than the one in the record.
    ReadFields(in, type, color, display, attributes, mSymbol, featureClass, mIds.featureSubClass);
    mType = type.Value();
    mDisplayMode = display.Value();
    mIds.featureClass = featureClass;
    ReadPlace(in);
    ReadTexts(in);
}

void D108Wpt_t::Write(iol::FrameStream_t& out) const {
    WriteFields(out, Type108_t(mType), Color108_t(gcWaypointColor), Dspl103_t(mDisplayMode),
                cAttributes108, mSymbol, static_cast<std::uint8_t>(mIds.featureClass),
                mIds.featureSubClass);
    WritePlace(out);
    WriteTexts(out);
}

// ----- D109.

void D109Wpt_t::AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    MapWaypoint_t::AcceptUdbWaypoint(key, waypoint);
    mSecondsEnRoute = 0;
}

void D109Wpt_t::AcceptUdbRouteNode(const udb::RouteNode_t& node) {
    MapWaypoint_t::AcceptUdbRouteNode(node);
    // Rounds first, as LowBits drops the fraction: 59.6 gives 60, not 59.
    mSecondsEnRoute = LowBits<std::uint32_t>(std::round(node.TravelTime()));
}

template <typename Class, typename Look>
void D109Wpt_t::ReadFront(bin::istream& in, std::uint8_t attributes, std::uint8_t mask) {
    Class type;
    Look look;
    std::uint16_t feature = 0;
    ReadMark(in, cFirstByte, cAllBits);
    ReadFields(in, type, look);
    ReadMark(in, attributes, mask);
    ReadFields(in, mSymbol, feature);
    mType = type.Value();
    mDisplayMode = look.DisplayMode();
    // The low 11 bits are the class and the upper five the subclass: 6185 is class 41 with
    // subclass 3, since 3 * 2048 + 41 = 6185.
    mIds.featureClass = feature & ((1 << cFeatureClassBits) - 1);
    mIds.featureSubClass = static_cast<std::uint8_t>(feature >> cFeatureClassBits);
    ReadPlace(in);
    in >> mSecondsEnRoute;
}

template <typename Class, typename Look>
void D109Wpt_t::WriteFront(bin::ostream& out, std::uint8_t attributes) const {
    const auto feature =
        static_cast<std::uint16_t>(mIds.featureClass | mIds.featureSubClass << cFeatureClassBits);
    WriteFields(out, cFirstByte, Class(mType), Look(gcWaypointColor, mDisplayMode), attributes,
                mSymbol, feature);
    WritePlace(out);
    out << mSecondsEnRoute;
}

void D109Wpt_t::Read(iol::FrameStream_t& in) {
    ReadFront<Type108_t, DsplColor109_t>(in, cAttributes109, cAttributes109Mask);
    ReadTexts(in);
}

void D109Wpt_t::Write(iol::FrameStream_t& out) const {
    WriteFront<Type108_t, DsplColor109_t>(out, cAttributes109);
    WriteTexts(out);
}

// ----- D110.

void D110Wpt_t::AcceptUdbWaypoint(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    D109BWpt_t::AcceptUdbWaypoint(key, waypoint);
    mTemperature = waypoint.Temperature();
    mCreationTime = TimeForUnit(waypoint.CreationTime(), mcNoTime);
    mCategories = static_cast<std::uint16_t>(waypoint.Categories().to_ulong());
}

void D110Wpt_t::ProduceUdbWaypoint(std::string& ident, udb::WaypointId_t& key,
                                   udb::Waypoint_t& waypoint) const {
    D109BWpt_t::ProduceUdbWaypoint(ident, key, waypoint);
    waypoint.Temperature(mTemperature.Value());
    waypoint.CreationTime(mCreationTime);
    waypoint.Categories(mCategories);
}

// The base call does not reach D110Wpt_t::AcceptUdbWaypoint, so the fields that this layout adds
// have to be reset here.
void D110Wpt_t::AcceptUdbRouteNode(const udb::RouteNode_t& node) {
    D109BWpt_t::AcceptUdbRouteNode(node);
    mTemperature = {};
    mCreationTime = glo::GpsTime_t(mcNoTime);
    mCategories = 0;
}

void D110Wpt_t::Read(iol::FrameStream_t& in) {
    // Unlike D109, this accepts only the exact attributes byte 0x80, and a colour or display mode
    // without a row becomes the fallback instead of failing the stream.
    ReadFront<Type110_t, DsplColor110_t>(in, cAttributes110, cAllBits);
    ReadFields(in, mTemperature, mCreationTime, mCategories);
    ReadTexts(in);
}

void D110Wpt_t::Write(iol::FrameStream_t& out) const {
    WriteFront<Type110_t, DsplColor110_t>(out, cAttributes110);
    WriteFields(out, mTemperature, mCreationTime, mCategories);
    WriteTexts(out);
}

// Type110_t has a row for value 13, which Type108_t lacks, so that type survives here as code 1.
Type_t::Type_t D110Wpt_t::TypeOnWire(Type_t type) const {
    return Type110_t(type.Type()).Value();
}

}  // namespace iox
