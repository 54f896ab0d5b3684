#pragma once

#include <exiv2/exif.hpp>
#include <optional>
#include <string>

#include "GEO/position.h"
#include "GLO/time.h"

// The values that we use, and their forms in EXIF data.
namespace xif::impl {

inline constexpr char gcMapDatumKey[] = "Exif.GPSInfo.GPSMapDatum";
inline constexpr char gcDescriptionKey[] = "Exif.Image.ImageDescription";
inline constexpr char gcOrientationKey[] = "Exif.Image.Orientation";

std::string ReadText(const Exiv2::ExifData& exif, const char* key);  // empty when it is missing
void WriteText(Exiv2::ExifData& exif, const char* key, const std::string& text);
void Erase(Exiv2::ExifData& exif, const char* key);

std::optional<geo::Position_t> ReadPosition(const Exiv2::ExifData& exif);
void WritePosition(Exiv2::ExifData& exif, const geo::Position_t& position);

std::optional<double> ReadAltitude(const Exiv2::ExifData& exif);
void WriteAltitude(Exiv2::ExifData& exif, double metres);

std::optional<glo::Time_t> ReadTimeTaken(const Exiv2::ExifData& exif);
void UpdateDateTimeModified(Exiv2::ExifData& exif);

void UpdateGpsVersion(Exiv2::ExifData& exif);  // keeps the number, if there is one

}  // namespace xif::impl
