/*
 * Reads and writes settings as values below one registry key for each product, named by the
 * decimal product id. Most are raw binary blocks that pass through Load and Store; an absent value
 * comes back as an empty optional, and the getter picks the default. The projection angle goes
 * through RegistryUtils instead, below the shared settings. The product used last is a single
 * value outside those keys, and the only one that mMutex guards.
 */
#include "TDB/registry.h"

#include <cmath>

#include "WIN/registry_store.h"

namespace tdb {

namespace {

constexpr wchar_t cCenter[] = L"MRUCenter";
constexpr wchar_t cScale[] = L"MRUScale";
constexpr wchar_t cAngle[] = L"MRUAngle";
constexpr wchar_t cViewMask[] = L"MapViewMask";
constexpr wchar_t cRestrictions[] = L"RestrictionMessage";
constexpr wchar_t cBandwidthWarning[] = L"BandwidthWarningMessage";
constexpr wchar_t cNagDate[] = L"UpdateQuery";
constexpr wchar_t cProjectionAngle[] = L"ProjectionAngle";

constexpr unsigned int cFirstProduct = 1;

// In semicircles.
struct StoredCenter_t {
    // The block is stored byte for byte, so the order and type of these fields are the stored
    // format. Longitude comes first, whereas geo::Position_t is built from latitude first.
    double longitude;
    double latitude;
};

// Block has to be a plain type, as its bytes are filled in directly. An absent value gives
// nullopt; exceptions of the read pass through to the caller.
template <typename Block>
std::optional<Block> Load(const win::RegKey_t& key, const wchar_t* name) {
    if (!key.ValueExists(name)) {
        return std::nullopt;
    }
    Block block{};
    key.GetBinaryValue(name, &block, sizeof block);
    return block;
}

template <typename Block>
void Store(win::RegKey_t key, const wchar_t* name, const Block& block) {
    key.SetBinaryValue(name, &block, sizeof block);
}

// A value that was never stored counts as on, and so does any byte but 0.
bool IsSwitchedOn(const win::RegKey_t& key, const wchar_t* name) {
    return Load<unsigned char>(key, name).value_or(1) != 0;
}

// False for what is not a number.
bool IsWithin(double value, double lowest, double highest) {
    return value >= lowest && value <= highest;
}

// Callers check the range first, because llround has no defined result for NaN or for numbers that
// do not fit. Halves go away from zero: 2.5 becomes 3, and -2.5 becomes -3.
geo::Semicircle_t Rounded(double semicircles) {
    return static_cast<geo::Semicircle_t>(std::llround(semicircles));
}

}  // namespace

Registry_t::Registry_t()
    : mMRUProduct(win::SettingsKey(), L"MRUProduct", cFirstProduct),
      mProducts(win::SettingsKey(), L"Products"),
      mSharedProducts(win::SharedSettingsKey(), L"Products") {}

std::uint32_t Registry_t::MRUProduct() const {
    const std::scoped_lock lock(mMutex);
    return mMRUProduct.Get();
}

void Registry_t::MRUProduct(std::uint32_t productId) {
    const std::scoped_lock lock(mMutex);
    mMRUProduct.Set(productId);
}

std::optional<ProductView_t> Registry_t::ProductView(std::uint32_t productId) const {
    constexpr double cFullTurn = 360;
    const win::RegKey_t key = Key(productId);
    const auto center = Load<StoredCenter_t>(key, cCenter);
    const auto scale = Load<double>(key, cScale);
    // Center and scale are only useful together. The angle may be missing, and is then 0.
    if (!center || !scale) {
        return std::nullopt;
    }
    // A bad center discards scale and angle too. The caller gets a default view here, while
    // nullopt means that center or scale was never stored.
    if (!IsWithin(center->longitude, geo::gcMinLon, geo::gcMaxLon) ||
        !IsWithin(center->latitude, geo::gcMinLat, geo::gcMaxLat)) {
        return ProductView_t();
    }
    const double angle = Load<double>(key, cAngle).value_or(0);
    return ProductView_t{.center = {Rounded(center->latitude), Rounded(center->longitude)},
                         .scale = std::isnan(*scale) ? 0 : *scale,
                         .angle = IsWithin(angle, 0, cFullTurn) ? angle : 0};
}

void Registry_t::ProductView(std::uint32_t productId, const geo::Position_t& center, double scale,
                             double angle) {
    const win::RegKey_t key = Key(productId);
    Store(key, cCenter,
          StoredCenter_t{static_cast<double>(center.Lon()), static_cast<double>(center.Lat())});
    Store(key, cScale, scale);
    Store(key, cAngle, angle);
}

glo::Optional_t<unsigned char> Registry_t::ProjectionAngle(std::uint32_t productId) const {
    constexpr unsigned int cPole = 90;
    const win::RegKey_t key = SharedKey(productId);
    unsigned int angle = 0;
    // The limit is checked before the number is narrowed to a byte: a stored 300 is rejected,
    // where a cast alone would turn it into 44.
    if (!RegistryUtils::GetRegistryValue(key.Root(), key.Path().c_str(), cProjectionAngle, angle) ||
        angle >= cPole) {
        return {};
    }
    return static_cast<unsigned char>(angle);
}

void Registry_t::ProjectionAngle(std::uint32_t productId, glo::Optional_t<unsigned char> angle) {
    win::RegKey_t key = SharedKey(productId);
    // An unknown angle is stored as no value at all, which the getter reads back as unknown.
    if (angle.IsKnown()) {
        RegistryUtils::SetRegistryValue(key.Root(), key.Path().c_str(), cProjectionAngle,
                                        static_cast<unsigned int>(angle.GetValue()));
    } else if (key.ValueExists(cProjectionAngle)) {
        key.Delete(cProjectionAngle);
    }
}

unsigned char Registry_t::MapViewMask(std::uint32_t productId) const {
    return Load<unsigned char>(Key(productId), cViewMask).value_or(0);
}

void Registry_t::MapViewMask(std::uint32_t productId, unsigned char mask) {
    Store(Key(productId), cViewMask, mask);
}

bool Registry_t::ShowProductRestrictions(std::uint32_t productId) const {
    return IsSwitchedOn(Key(productId), cRestrictions);
}

void Registry_t::SetProductRestrictionsMessage(std::uint32_t productId, bool show) {
    // The explicit type makes the bool a single byte, the size that IsSwitchedOn reads.
    Store<unsigned char>(Key(productId), cRestrictions, show);
}

bool Registry_t::ShowBandwidthWarning(std::uint32_t productId) const {
    return IsSwitchedOn(Key(productId), cBandwidthWarning);
}

void Registry_t::SetBandwidthWarningMessage(std::uint32_t productId, bool show) {
    Store<unsigned char>(Key(productId), cBandwidthWarning, show);
}

std::optional<glo::Time_t> Registry_t::GetProductNagDate(std::uint32_t productId) const {
    try {
        const auto seconds = Load<std::int64_t>(Key(productId), cNagDate);
        return seconds ? std::optional(glo::Time_t(*seconds)) : std::nullopt;
    } catch (const win::RegException_t&) {
        return std::nullopt;
    }
}

void Registry_t::SetProductNagDate(std::uint32_t productId) {
    // The type has to match the 64-bit block that GetProductNagDate loads.
    Store<std::int64_t>(Key(productId), cNagDate, glo::Time_t().Seconds());
}

win::RegKey_t Registry_t::Key(std::uint32_t productId) const {
    return {mProducts, std::to_wstring(productId)};
}

win::RegKey_t Registry_t::SharedKey(std::uint32_t productId) const {
    return {mSharedProducts, std::to_wstring(productId)};
}

Registry_t& Registry() {
    // Created on the first call, once even if several threads make it, and never destroyed, so
    // that it still works while other static objects are torn down at exit.
    static auto& registry = *new Registry_t;
    return registry;
}

}  // namespace tdb
