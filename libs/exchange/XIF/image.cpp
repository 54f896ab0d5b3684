/*
 * Reads the position, altitude, time and texts of a photo and writes changes back. The constructor
 * loads all metadata into mImpl and copies the values out of it; the setters change only those
 * copies. SaveExifData moves them into the metadata and then writes the file, so nothing reaches
 * the disk before that call.
 */
#include "XIF/image.h"

#include "GEO/datums.h"
#include "GEO/settings.h"
#include "XIF/impl/exif_file.h"
#include "XIF/impl/values.h"
#include "base/files/path.h"
#include "plat/utf8.h"

namespace xif {

namespace {

constexpr udb::Symbol_t cCameraSymbol{48};

}  // namespace

// Keeps the library's types out of the header.
struct ImageImpl_t {
    Exiv2::ExifData exif;
};

// Members are initialised in the order of their declaration, so the class must declare mImpl
// before the values that are read from it.
Image_t::Image_t(const std::wstring& path)
    : mPath(path),
      mImpl(new ImageImpl_t{impl::ReadExif(path)}),
      mPosition(impl::ReadPosition(mImpl->exif)),
      mAltitude(impl::ReadAltitude(mImpl->exif)),
      mMapDatum(impl::ReadText(mImpl->exif, impl::gcMapDatumKey)),
      mDescription(plat::ReadableWide(impl::ReadText(mImpl->exif, impl::gcDescriptionKey))) {}

// Defined here because ImageImpl_t is complete only in this file.
Image_t::~Image_t() = default;

bool Image_t::IsValid() const {
    return impl::IsPhoto(mPath);
}

void Image_t::Position(const geo::Position_t& position) {
    mPosition = position;
    mIsPositionSet = true;
    // The datum's name goes with the position, so a new position replaces the one read from the
    // file.
    mMapDatum = plat::ReadableUtf8(geo::DatumDisplayName(geo::Settings().Datum().id));
}

void Image_t::Altitude(const glo::Optional_t<double>& altitude) {
    mAltitude = altitude;
    // Setting an unknown altitude doesn't erase the tag: SaveExifData then skips it, and never
    // asks an unknown altitude for its value.
    mIsAltitudeSet = altitude.IsKnown();
}

glo::Optional_t<glo::Time_t> Image_t::TimeCreated() const {
    return impl::ReadTimeTaken(mImpl->exif);
}

void Image_t::SaveExifData() {
    Exiv2::ExifData& exif = mImpl->exif;
    // Tags change only when a position is known, be it read or set. One that was merely read is
    // not written again.
    if (mPosition.IsKnown()) {
        impl::UpdateDateTimeModified(exif);
        impl::UpdateGpsVersion(exif);
        if (mIsPositionSet) {
            impl::WritePosition(exif, mPosition.GetValue());
        }
        if (mIsAltitudeSet) {
            impl::WriteAltitude(exif, mAltitude.GetValue());
        }
        impl::WriteText(exif, impl::gcMapDatumKey, mMapDatum);
        // One in another encoding was read with gaps, and must not be written back with them.
        if (mDescription.empty() ||
            mDescription != plat::ReadableWide(impl::ReadText(exif, impl::gcDescriptionKey))) {
            impl::WriteText(exif, impl::gcDescriptionKey, plat::ReadableUtf8(mDescription));
        }
    }
    impl::WriteExif(mPath, exif, impl::Excess_t::Refuse);
}

void Image_t::ExportExifData(const std::wstring& path) const {
    // Works on a copy, so this object keeps its orientation. Values from the setters are included
    // only after SaveExifData has put them into the metadata.
    Exiv2::ExifData exif = mImpl->exif;
    impl::Erase(exif, impl::gcOrientationKey);
    impl::WriteExif(path, exif, impl::Excess_t::Drop);
}

std::pair<udb::WaypointId_t, udb::Waypoint_t> Image_t::CreateWaypoint() const {
    // The position must be known here.
    udb::Waypoint_t waypoint = PhotoWaypoint(mPosition.GetValue(), TimeCreated());
    waypoint.ResetPhotoImage(mPath);
    const udb::Name_t name(base::file::PathComponents_t(mPath).BaseExtension());
    return {udb::WaypointId_t(name, udb::WaypointType_t::Photo), waypoint};
}

udb::Waypoint_t PhotoWaypoint(const geo::Position_t& position,
                              const glo::Optional_t<glo::Time_t>& timeTaken) {
    udb::Waypoint_t waypoint(position);
    waypoint.DisplayMode(udb::DisplayMode_t::Thumbnail);
    waypoint.Symbol(cCameraSymbol);
    waypoint.CreationTime(timeTaken);
    waypoint.UpdateTimeStamp();
    return waypoint;
}

}  // namespace xif
