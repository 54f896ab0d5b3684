#pragma once

#include <string>

#include "IOL/packet.h"
#include "IOX/records/texts.h"

namespace iox {

// The name of a category of waypoints.
class D120WptCat_t : public iol::Packet_t {
public:
    D120WptCat_t() : Packet_t(152) {}

    void AcceptWaypointCategoryName(const std::wstring& name) { mName.text = name; }
    const std::wstring& ProduceWaypointCategoryName() const { return mName.text; }  // may be empty

protected:
    void Read(iol::FrameStream_t& in) override;  // keeps as much as a category's name can have
    void Write(iol::FrameStream_t& out) const override { mName.Write(out); }

private:
    VariableIoString_t mName;
};

}  // namespace iox
