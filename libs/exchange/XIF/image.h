#pragma once

#include <memory>
#include <string>
#include <utility>

#include "GEO/position.h"
#include "GLO/optional.h"
#include "GLO/time.h"
#include "UDB/waypoints/waypoint.h"
#include "UDB/waypoints/waypoint_id.h"
#include "XIF/exception.h"

namespace xif {

struct ImageImpl_t;

// A photo file, and what its EXIF data say of where and when it was taken.
//
// The values are read once, when it is opened; the setters change them in memory only. Writing
// never encodes the picture again, and replaces a file only by a copy that was read back whole.
class Image_t {
public:
    // Throws UnknownImage_t, InvalidExifData_t or ExivError_t.
    explicit Image_t(const std::wstring& path);
    ~Image_t();

    const std::wstring& FileName() const { return mPath; }
    bool IsValid() const;  // the file is still a photo

    // None also when the angles are impossible, as those of a camera without a fix are.
    const glo::Optional_t<geo::Position_t>& Position() const { return mPosition; }
    // The photo will name the user's datum, although the angles are not converted.
    void Position(const geo::Position_t& position);
    const glo::Optional_t<double>& Altitude() const { return mAltitude; }  // read in whole metres
    void Altitude(const glo::Optional_t<double>& altitude);
    const std::wstring& Description() const { return mDescription; }
    void Description(const std::wstring& description) { mDescription = description; }
    glo::Optional_t<glo::Time_t> TimeCreated() const;  // the camera's clock, taken as local time

    // Writes the values into the file. Without a position it saves no altitude or description
    // either. Angles and altitude that were not set keep their stored digits. A link is followed.
    // It fails rather than drop anything that the file holds, as it would have to when the EXIF
    // data outgrow their room.
    //
    // Throws ExivError_t, or base::file::Exception_t when the file is locked or can't be written,
    // and leaves it as it was.
    void SaveExifData();
    // Gives another photo these EXIF data, as last read or saved, but for their orientation. Its
    // other metadata stay. Throws UnknownImage_t without such a file, and as SaveExifData() does.
    void ExportExifData(const std::wstring& path) const;

    // A waypoint that is named like the file. The photo must have a position.
    std::pair<udb::WaypointId_t, udb::Waypoint_t> CreateWaypoint() const;

private:
    std::wstring mPath;
    std::unique_ptr<ImageImpl_t> mImpl;
    glo::Optional_t<geo::Position_t> mPosition;
    glo::Optional_t<double> mAltitude;
    std::string mMapDatum;
    std::wstring mDescription;
    bool mIsPositionSet = false;
    bool mIsAltitudeSet = false;
};

// What all waypoints of photos have in common, still without the photo.
udb::Waypoint_t PhotoWaypoint(const geo::Position_t& position,
                              const glo::Optional_t<glo::Time_t>& timeTaken);

}  // namespace xif
