/*
 * Reads and writes the record of a waypoint in the form that the document's version asks for. The
 * fields have no marks of their own, so Read() and Write() must go through them in the same order
 * and under the same conditions. Fields that came later follow at the end, each from its first
 * version on. Older versions get the nearest thing they can hold, such as one list of map ids
 * instead of two.
 */
#include "UDB/doc_info.h"
#include "UDB/extensions/adventure_metadata.h"
#include "UDB/files/workspace_paths.h"
#include "UDB/impl/stored_form.h"
#include "UDB/waypoints/waypoint.h"

namespace udb {

namespace {

// Reading and writing share these limits. Changing one would shift the fields in documents that
// exist already.
constexpr unsigned short cFirstVersionWithTwoMapIds = 154;
constexpr unsigned short cFirstVersionWithCreationTime = 158;
constexpr unsigned short cFirstVersionWithMediaPaths = 160;
constexpr unsigned short cFirstVersionWithAuxText = 161;
constexpr unsigned short cFirstVersionWithAdventures = 174;
constexpr unsigned short cFirstVersionWithUserCategories = 184;

// An adventure had a field of its own until it became an extension.
bool HasAdventureField(const doc::Document_t& document) {
    // Has an upper end too: a version has either this field or the extensions, so reading the
    // extensions never overwrites an adventure taken from the field.
    return document.DataVersion() >= cFirstVersionWithAdventures &&
           document.DataVersion() < gcFirstVersionWithExtensions;
}

void ReadAdventureField(doc::Input_t& in, Rare_t<Extensions_t>& extensions) {
    glo::Optional_t<AdventureMetadata_t> adventure;
    in >> adventure;
    // Most of all for waypoints without an adventure: Edit() is not called, and the extensions
    // stay untouched.
    if (adventure.IsKnown()) {
        extensions.Edit().AddOrReplaceExtension(
            std::make_shared<AdventureMetadata_t>(adventure.GetValue()), 0);
    }
}

template <typename Value>
doc::Input_t& operator>>(doc::Input_t& in, Rare_t<Value>& field) {
    field = ReadValue<Value>(in);
    return in;
}

// Stores the plain value, so whether a field is a Rare_t makes no difference to the bytes.
template <typename Value>
doc::Output_t& operator<<(doc::Output_t& out, const Rare_t<Value>& field) {
    return out << *field;
}

}  // namespace

void Waypoint_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= gcOldestRecordVersion);
    // Has to precede the first text.
    UseUtf8(in);
    Waypoint_t read;
    in >> read.mPosition >> read.mDescription >> read.mProximity;
    in >> read.mDisplayMode >> read.mSymbol;
    in >> read.mAddress >> read.mCity >> read.mState >> read.mCountry >> read.mPostalCode;
    read.ReadMapIds(in);
    in >> read.mAltitude >> read.mDepth >> read.mLinks >> read.mTemperature >> read.mTimeStamp;
    in >> read.mGeocacheData >> read.mThumbnail >> read.mSamples >> read.mExpiration;
    // The set of categories is stored as a number of 16 bits, so it takes a detour through one.
    std::uint16_t categories = 0;
    in >> categories >> read.mContactInfos;
    read.mCategories = categories;
    read.ReadLaterFields(in);
    // Covers documents from before the creation time as well as those that store it as unknown. It
    // must follow ReadLaterFields(), or the field would not have been read yet.
    if (!read.mCreationTime.IsKnown()) {
        read.mCreationTime = read.mTimeStamp;
    }
    // Everything was read into a separate waypoint, so this one is not left half filled if reading
    // breaks off.
    in.Deliver(std::move(read), *this);
}

void Waypoint_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcOldestRecordVersion);
    UseUtf8(out);
    out << mPosition << mDescription << mProximity;
    out << mDisplayMode << mSymbol;
    out << mAddress << mCity << mState << mCountry << mPostalCode;
    WriteMapIds(out);
    out << mAltitude << mDepth << mLinks << mTemperature << mTimeStamp;
    out << mGeocacheData << mThumbnail << mSamples << mExpiration;
    out << static_cast<std::uint16_t>(mCategories.to_ulong()) << mContactInfos;
    WriteLaterFields(out);
}

void Waypoint_t::ReadMapIds(doc::Input_t& in) {
    if (in.DataVersion() >= cFirstVersionWithTwoMapIds) {
        in >> mDestinationMapIds >> mShapingMapIds;
    } else {
        // Older documents have a single list, which has to stand for both.
        MapIds_t ids;
        in >> ids;
        SetOnlyMapIds(ids);
    }
}

void Waypoint_t::WriteMapIds(doc::Output_t& out) const {
    if (out.DataVersion() >= cFirstVersionWithTwoMapIds) {
        out << mDestinationMapIds << mShapingMapIds;
    } else {
        out << BestMapIds();
    }
}

void Waypoint_t::ReadLaterFields(doc::Input_t& in) {
    // A document of version 160, for example, has the creation time and the media paths, but no
    // further text, which begins with 161.
    const unsigned short version = in.DataVersion();
    if (version >= cFirstVersionWithCreationTime) {
        in >> mCreationTime;
    }
    if (version >= cFirstVersionWithMediaPaths) {
        mPhotoPath = ReadWorkspaceFilePath(in);
        in >> mVideoPath;
    }
    if (version >= cFirstVersionWithAuxText) {
        in >> mAuxText;
    }
    if (HasAdventureField(in)) {
        ReadAdventureField(in, mExtensions);
    }
    if (version >= cFirstVersionWithUserCategories) {
        in >> mUserCategories;
    }
    if (version >= gcFirstVersionWithExtensions) {
        in >> mExtensions;
    }
}

void Waypoint_t::WriteLaterFields(doc::Output_t& out) const {
    const unsigned short version = out.DataVersion();
    if (version >= cFirstVersionWithCreationTime) {
        out << mCreationTime;
    }
    if (version >= cFirstVersionWithMediaPaths) {
        // Goes through the counterpart of ReadWorkspaceFilePath(), unlike the video path, which is
        // stored as it is.
        WriteWorkspaceFilePath(*mPhotoPath, out);
        out << mVideoPath;
    }
    if (version >= cFirstVersionWithAuxText) {
        out << mAuxText;
    }
    if (HasAdventureField(out)) {
        // Even the empty value is needed, since ReadLaterFields() expects the field in these
        // versions and would otherwise take the next bytes for it.
        out << glo::Optional_t<AdventureMetadata_t>();  // it is read, but no longer written
    }
    if (version >= cFirstVersionWithUserCategories) {
        out << mUserCategories;
    }
    if (version >= gcFirstVersionWithExtensions) {
        out << mExtensions;
    }
}

}  // namespace udb
