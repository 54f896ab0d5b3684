/*
 * Maps activity types to texts in the user's language and to image names, by one table that pairs
 * each stored English type with the key of its translation. Find() looks a type up by exact
 * comparison, and what it doesn't find passes through: the text comes back unchanged, and the
 * images fall back to the default one. The way back from a translation compares without case
 * instead.
 */
#include "ADV/activities.h"

#include <algorithm>

#include "ADV/impl/text.h"
#include "GLO/text.h"

namespace adv {

namespace {

struct Activity_t {
    const wchar_t* type;
    const char* textKey;
};

constexpr Activity_t cActivities[] = {
    {gcActivityHiking, "IDS_ADV_ACTIVITY_HIKING"},
    {gcActivityRunning, "IDS_ADV_ACTIVITY_RUNNING"},
    {gcActivityOffRoading, "IDS_ADV_ACTIVITY_OFF_ROADING"},
    {gcActivityBicycling, "IDS_ADV_ACTIVITY_BICYCLING"},
    {gcActivityDirtBiking, "IDS_ADV_ACTIVITY_DIRT_BIKING"},
    {gcActivityMotorcycling, "IDS_ADV_ACTIVITY_MOTORCYCLING"},
    {gcActivityWalking, "IDS_ADV_ACTIVITY_WALKING"},
    {gcActivityRockClimbing, "IDS_ADV_ACTIVITY_ROCK_CLIMBING"},
    {gcActivityMountaineering, "IDS_ADV_ACTIVITY_MOUNTAINEERING"},
    {gcActivityHunting, "IDS_ADV_ACTIVITY_HUNTING"},
    {gcActivitySkiing, "IDS_ADV_ACTIVITY_SKIING"},
    {gcActivitySnowboarding, "IDS_ADV_ACTIVITY_SNOWBOARDING"},
    {gcActivityMountainBiking, "IDS_ADV_ACTIVITY_MOUNTAIN_BIKING"},
    {gcActivityGeocaching, "IDS_ADV_ACTIVITY_GEOCACHING"},
    {gcActivityGliding, "IDS_ADV_ACTIVITY_GLIDING"},
    {gcActivityHorsebackRiding, "IDS_ADV_ACTIVITY_HORSEBACK_RIDING"},
    {gcActivityTrekking, "IDS_ADV_ACTIVITY_TREKKING"},
    {gcActivityCrossCountrySkiing, "IDS_ADV_ACTIVITY_CROSS_COUNTRY_SKIING"},
    {gcActivityScenicDrive, "IDS_ADV_ACTIVITY_SCENIC_DRIVE"},
    {gcActivityTouring, "IDS_ADV_ACTIVITY_TOURING"},
    {gcActivityATV, "IDS_ADV_ACTIVITY_ATV"},
};

// Gives a pointer into the table, which stays valid for good, or null for a type that is not in
// it.
const Activity_t* Find(const std::wstring& type) {
    const auto* const found = std::ranges::find_if(
        cActivities, [&](const Activity_t& each) { return type == each.type; });
    return found == std::end(cActivities) ? nullptr : found;
}

// "Hiking" gives "Adv Activity Hiking"; "Sailing", which the table lacks, gives "Adv Activity
// Default".
std::wstring ImageStem(const std::wstring& type) {
    return L"Adv Activity " + (IsKnownActivityType(type) ? type : L"Default");
}

}  // namespace

bool IsKnownActivityType(const std::wstring& type) {
    return Find(type) != nullptr;
}

std::wstring LocalizeType(const std::wstring& type) {
    const Activity_t* const activity = Find(type);
    return activity != nullptr ? impl::Text(activity->textKey) : type;
}

std::wstring TypeOfLocalizedString(const std::wstring& text) {
    for (const Activity_t& activity : cActivities) {
        // Compares with the translations, not the stored types; should two translations be alike,
        // the first in the table wins.
        if (glo::WNoCaseEqualTo_t()(impl::Text(activity.textKey), text)) {
            return activity.type;
        }
    }
    return text;
}

std::wstring ActivityTypeImageName(const std::wstring& type) {
    return ImageStem(type) + L".tiff";
}

std::wstring ActivityTypeSmallImageName(const std::wstring& type) {
    return ImageStem(type) + L" Template";
}

}  // namespace adv
