#pragma once

#include <string>

// The activity type of an adventure is any text. These are the ones that have a translation and a
// picture; they are stored in English, and compared exactly.
namespace adv {

inline constexpr wchar_t gcActivityHiking[] = L"Hiking";
inline constexpr wchar_t gcActivityRunning[] = L"Running";
inline constexpr wchar_t gcActivityOffRoading[] = L"Off Roading";
inline constexpr wchar_t gcActivityBicycling[] = L"Bicycling";
inline constexpr wchar_t gcActivityDirtBiking[] = L"Dirt Biking";
inline constexpr wchar_t gcActivityMotorcycling[] = L"Motorcycling";
inline constexpr wchar_t gcActivityWalking[] = L"Walking";
inline constexpr wchar_t gcActivityRockClimbing[] = L"Rock Climbing";
inline constexpr wchar_t gcActivityMountaineering[] = L"Mountaineering";
inline constexpr wchar_t gcActivityHunting[] = L"Hunting";
inline constexpr wchar_t gcActivitySkiing[] = L"Skiing";
inline constexpr wchar_t gcActivitySnowboarding[] = L"Snowboarding";
inline constexpr wchar_t gcActivityMountainBiking[] = L"Mountain Biking";
inline constexpr wchar_t gcActivityGeocaching[] = L"Geocaching";
inline constexpr wchar_t gcActivityGliding[] = L"Gliding";
inline constexpr wchar_t gcActivityHorsebackRiding[] = L"Horseback Riding";
inline constexpr wchar_t gcActivityTrekking[] = L"Trekking";
inline constexpr wchar_t gcActivityCrossCountrySkiing[] = L"Cross Country Skiing";
inline constexpr wchar_t gcActivityScenicDrive[] = L"Scenic Drive";
inline constexpr wchar_t gcActivityTouring[] = L"Touring";
inline constexpr wchar_t gcActivityATV[] = L"ATV";

inline constexpr wchar_t gcActivityAll[] = L"All Activities";  // for filters; not one of them

bool IsKnownActivityType(const std::wstring& type);

// Translates a type to the user's language. Other texts stay as they are.
std::wstring LocalizeType(const std::wstring& type);
// Translates back from the user's language, in whatever case. Other texts stay as they are.
std::wstring TypeOfLocalizedString(const std::wstring& text);

std::wstring ActivityTypeImageName(const std::wstring& type);
std::wstring ActivityTypeSmallImageName(const std::wstring& type);

}  // namespace adv
