/*
 * Makes a Gps_t that talks to a scripted unit: the constructor opens one link to learn the
 * protocols and product data, and each later GetLink opens a new one to the same unit.
 */
#pragma once

#include "DXH/description/capabilities_finder.h"
#include "DXH/kinds/gps.h"
#include "IOX/testing.h"

namespace dxh::testing {

// A device whose side of the conversation is written in the test.
class ScriptedGps_t : public Gps_t {
public:
    explicit ScriptedGps_t(const std::string& protocols, const std::string& commands = "A010")
        : unit(protocols, commands) {
        const auto link = unit.NewLink();
        const ioa::Channel_t channel(*link);
        Init(channel.Protocols(), channel.ProductData(), GetAllCapabilitiesFinders(), nullptr);
    }

    const std::wstring& DisplayName() const override { return mName; }
    int ModelType() const override { return 0; }
    glo::AutoPtr<iol::Link_t> GetLink(thr::CancelRequested_t&) const override {
        return unit.NewLink();
    }

    // Mutable because the const GetLink opens links on it, and public so that a test can get at
    // the script.
    mutable iox::testing::ScriptedUnit_t unit;

private:
    std::wstring mName = L"Model X";
};

}  // namespace dxh::testing
