/*
 * Reads the user's settings and replaces unusable values by defaults. The waypoint settings are
 * checked once, on construction; the speed threshold is kept as text and parsed when first asked
 * for.
 */
#include "UDB/registry.h"

#include <locale>
#include <optional>
#include <sstream>

namespace udb {

namespace {

constexpr unsigned int cDefaultNameLength = 32;
constexpr double cDefaultThreshold = 0.25;
// The setting is a text, so its default is needed in both forms; the two must stay equal.
constexpr wchar_t cDefaultThresholdText[] = L"0.25";

template <typename Value>
void ResetUnless(bool isValid, win::RegValue_t<Value>& setting) {
    if (!isValid) {
        setting.SetToDefault();
    }
}

template <typename Enumeration>
void ResetIfBeyond(Enumeration last, win::RegValue_t<Enumeration>& setting) {
    // Checks both ends, since a stored number may also lie below the first value.
    ResetUnless(setting.Get() >= Enumeration{} && setting.Get() <= last, setting);
}

// Nothing may stand before or behind it.
std::optional<double> DecimalNumber(const std::wstring& text) {
    std::wistringstream in(text);
    // The decimal sign is a point, whatever the user's locale.
    in.imbue(std::locale::classic());
    double number = 0;
    in >> std::noskipws >> number;
    // The end must have been reached, so "0.5 m" is refused, and noskipws refuses " 0.5".
    return !in.fail() && in.eof() ? std::optional(number) : std::nullopt;
}

}  // namespace

WaypointPreferences_t::WaypointPreferences_t(const win::RegKey_t& key)
    : mName(key, L"Name", std::wstring()),
      mSymbol(key, L"Symbol", Symbol_t::BlueFlag),
      mViaSymbol(key, L"ViaSymbol", Symbol_t::Dot),
      mDisplay(key, L"Display", DisplayMode_t::SymbolAndName),
      mUsersOptions(key, L"User's Options", Choices_t::On),
      mNameLength(key, L"Waypoint Name Length", cDefaultNameLength) {
    ResetUnless(IsValid(mSymbol.Get()), mSymbol);
    ResetUnless(IsValid(mViaSymbol.Get()), mViaSymbol);
    ResetIfBeyond(DisplayMode_t::Last, mDisplay);
    ResetIfBeyond(Choices_t::On, mUsersOptions);
    ResetUnless(mNameLength.Get() >= gcMinNameLength, mNameLength);
}

// The key is declared before the preferences, which are constructed from it.
Registry_t::Registry_t(const win::RegKey_t& key)
    : mWaypointKey(key, L"Waypoint"),
      mWaypointPreferences(mWaypointKey),
      mMovingSpeedThreshold(key, L"MovingSpeedThreshold", std::wstring(cDefaultThresholdText)),
      mSegmentHandling(key, L"SegmentHandling", SegmentHandling_t::Default) {}

double Registry_t::MovingSpeedThreshold() const {
    // Threads that call at the same time wait for a single reading.
    std::call_once(mThresholdIsRead, [this] {
        mThreshold = DecimalNumber(mMovingSpeedThreshold.Get()).value_or(cDefaultThreshold);
    });
    return mThreshold;
}

Registry_t& Registry() {
    // Made at the first call and not destroyed, so it can still be used during exit.
    static auto& registry = *new Registry_t(win::SettingsKey());
    return registry;
}

}  // namespace udb
