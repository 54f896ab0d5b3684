/*
 * Writes routes and their segments as a sequence of fields and reads them back, for a range of
 * data versions. Readers and writers must handle the same fields in the same order and under the
 * same version checks, or all that follows is misread. A route is read into a temporary one: first
 * the fields shared by the versions, then the later ones. If the input has not failed, its profile
 * is settled, its times are updated and it replaces the target; otherwise the target stays as it
 * was.
 */
#include "UDB/doc_info.h"
#include "UDB/extensions/route_trail.h"
#include "UDB/impl/stored_form.h"
#include "UDB/routes/route.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithProfile = 145;
constexpr unsigned short cFirstVersionWithProfileFlag = 149;
constexpr unsigned short cFirstVersionWithTrail = 152;
constexpr unsigned short cFirstVersionWithStartTime = 173;

// Before there was a flag, this id meant that the route goes by its own preferences.
constexpr int cOldCustomProfile = 7;

// A trail had a field of its own until it became an extension.
bool HasTrailField(const doc::Document_t& document) {
    return document.DataVersion() >= cFirstVersionWithTrail &&
           document.DataVersion() < gcFirstVersionWithExtensions;
}

void ReadTrailField(doc::Input_t& in, Extensions_t& extensions) {
    const auto trail = ReadValue<glo::Optional_t<RouteTrail_t>>(in);
    if (trail.IsKnown()) {
        extensions.AddOrReplaceExtension(std::make_shared<RouteTrail_t>(trail.GetValue()), 0);
    }
}

}  // namespace

void RouteSegment_t::Read(doc::Input_t& in) {
    RouteSegment_t read;
    in >> read.via >> read.nodes;
    in.Deliver(std::move(read), *this);
}

void RouteSegment_t::Write(doc::Output_t& out) const {
    out << via << nodes;
}

void Route_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= gcOldestRecordVersion);
    UseUtf8(in);
    Route_t read;
    bool isDirect = false;
    in >> read.mSegments >> read.mBox >> read.mLinks >> read.mColor >> read.mPreferences;
    in >> read.mDescription >> isDirect;
    // These two are of no use to the route but stand before the vehicle key, so they must be read
    // past. Write puts empty ones in their place.
    Skip<geo::Polyline_t, geo::Box_t>(in);
    in >> read.mVehicleKey;
    read.ReadLaterFields(in);
    if (!in.Failed()) {
        // Has to follow the later fields, because a direct route overrides the profile id that was
        // read with them.
        read.SettleProfile(isDirect);
        read.UpdateAllViaPointTimes();
        *this = std::move(read);
    }
}

void Route_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcOldestRecordVersion);
    UseUtf8(out);
    constexpr bool cIsDirect = false;  // the profile tells that now
    out << mSegments << mBox << mLinks << mColor;
    // A route that follows a profile is stored without preferences of its own, even if it has
    // some.
    out << (mProfileId == gcNoProfile ? mPreferences : std::nullopt);
    out << mDescription << cIsDirect << geo::Polyline_t() << geo::Box_t() << mVehicleKey;
    WriteLaterFields(out);
}

void Route_t::SettleProfile(bool isDirect) {
    if (isDirect) {
        mProfileId = gcDirectProfile;
        mPreferences.MakeUnknown();
    } else {
        EnsureValidProfile(*this, Profiles().CurrentProfileId());
    }
}

void Route_t::ReadLaterFields(doc::Input_t& in) {
    const unsigned short version = in.DataVersion();
    if (version >= cFirstVersionWithProfile) {
        in >> mProfileId;
    }
    if (version >= cFirstVersionWithProfileFlag) {
        in >> mIsProfileAssigned;
    } else if (mProfileId == cOldCustomProfile) {
        // A 7 read from version 146 thus stands for own preferences, while from version 149 on it
        // is kept as an ordinary id.
        ProfileId(gcNoProfile);
    }
    if (HasTrailField(in)) {
        ReadTrailField(in, mExtensions);
    }
    if (version >= cFirstVersionWithStartTime) {
        in >> mDefaultStartTime;
    }
    if (version >= gcFirstVersionWithExtensions) {
        in >> mExtensions;
    }
}

void Route_t::WriteLaterFields(doc::Output_t& out) const {
    const unsigned short version = out.DataVersion();
    if (version >= cFirstVersionWithProfile) {
        out << mProfileId;
    }
    if (version >= cFirstVersionWithProfileFlag) {
        out << mIsProfileAssigned;
    }
    // The empty field keeps its place, so that ReadLaterFields finds the start time after it.
    if (HasTrailField(out)) {
        out << glo::Optional_t<RouteTrail_t>();  // it is read, but no longer written
    }
    if (version >= cFirstVersionWithStartTime) {
        out << mDefaultStartTime;
    }
    if (version >= gcFirstVersionWithExtensions) {
        out << mExtensions;
    }
}

}  // namespace udb
