#pragma once

#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "GEO/position.h"
#include "GLO/gps_time.h"
#include "GLO/optional.h"

// The numbers in records, and how a record lists its fields.
namespace iox {

// A field is a number or a narrow text, or reads and writes itself.
template <typename... Fields>
void ReadFields(bin::istream& in, Fields&... fields) {
    const auto read = [&in](auto& field) {
        if constexpr (requires { field.Read(in); }) {
            field.Read(in);
        } else {
            in >> field;
        }
    };
    (read(fields), ...);
}

template <typename... Fields>
void WriteFields(bin::ostream& out, const Fields&... fields) {
    const auto write = [&out](const auto& field) {
        if constexpr (requires { field.Write(out); }) {
            field.Write(out);
        } else {
            out << field;
        }
    };
    (write(fields), ...);
}

// A measurement in 32 bits that may be unknown.
class Measurement_t {
public:
    Measurement_t() = default;
    Measurement_t(const glo::Optional_t<double>& value)
        : mValue(value.IsKnown() ? static_cast<float>(value.GetValue()) : mcUnknown) {}

    glo::Optional_t<double> Value() const {
        const bool isKnown = mValue != mcUnknown && !std::isnan(mValue);
        return isKnown ? static_cast<double>(mValue) : glo::Optional_t<double>();
    }

    void Read(bin::istream& in) { in >> mValue; }
    void Write(bin::ostream& out) const { out << mValue; }

private:
    static constexpr float mcUnknown = 1.0e25f;

    float mValue = mcUnknown;
};

// Semicircles as a unit has them, which need not be a place on earth.
class WirePosition_t {
public:
    WirePosition_t() = default;
    WirePosition_t(const geo::Position_t& position) : mLat(position.Lat()), mLon(position.Lon()) {}

    std::optional<geo::Position_t> Value() const {
        if (mLat < geo::gcMinLat || mLat > geo::gcMaxLat) {
            return std::nullopt;
        }
        return geo::Position_t(mLat, mLon);
    }

    void Read(bin::istream& in) { in >> mLat >> mLon; }
    void Write(bin::ostream& out) const { out << mLat << mLon; }

private:
    std::int32_t mLat = 0;
    std::int32_t mLon = 0;
};

// `none` stands for a time that is unknown, or before units began to count. One after they stop, in
// 2126, throws base::except::OutOfRange_t.
inline glo::GpsTime_t TimeForUnit(const glo::Optional_t<glo::Time_t>& time, unsigned int none) {
    return time.IsKnown() && time.GetValue() >= glo::GpsEpoch() ? glo::GpsTime_t(time.GetValue())
                                                                : glo::GpsTime_t(none);
}

// The low bits of the number's whole part, as far as 64 bits hold that.
template <typename Integer>
Integer LowBits(double number) {
    using Whole_t = std::numeric_limits<std::int64_t>;
    if (std::isnan(number)) {
        return 0;
    }
    if (std::abs(number) >= -static_cast<double>(Whole_t::min())) {
        return static_cast<Integer>(number < 0 ? Whole_t::min() : Whole_t::max());
    }
    return static_cast<Integer>(static_cast<std::int64_t>(number));
}

}  // namespace iox
