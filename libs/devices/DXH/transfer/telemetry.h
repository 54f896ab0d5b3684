#pragma once

#include <functional>
#include <memory>
#include <string>

// What a caller may want to make of the activities on a device, in place of tracks.
namespace telemetry {

class Telemetry_t {
public:
    virtual ~Telemetry_t() = default;
};

// Reads activity files (FIT). Gives null for one that it can't use.
class TelemetryFactoryIntf_t {
public:
    using CancelTest_t = std::function<bool()>;

    virtual ~TelemetryFactoryIntf_t() = default;
    virtual std::unique_ptr<Telemetry_t> CreateTelemetry(const std::wstring& path,
                                                         const CancelTest_t& isCancelled) const = 0;
    // Reads an activity of a device whose id is known.
    virtual std::unique_ptr<Telemetry_t> CreateTelemetryForUnit(
        const std::wstring& unitId, const std::wstring& path,
        const CancelTest_t& isCancelled) const = 0;
};

}  // namespace telemetry
