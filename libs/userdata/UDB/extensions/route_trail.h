/*
 * An extension that is stored with its route, as a payload that Extensions_t turns into an object
 * on request.
 */
#pragma once

#include <cstdint>
#include <string>

#include "UDB/extensions/extensions.h"

namespace udb {

// The named road or trail that a route follows.
struct RouteTrail_t : base::containers::Extension_t, SerializableIntf_t {
    // Stored in front of each payload, so it must stay the same for existing documents to be
    // understood.
    static const char* Guid() { return "6C347B16-C940-47B6-B325-B29907840871"; }

    // Needed by Extensions_t::Find(), which creates the object before it reads.
    RouteTrail_t() = default;
    RouteTrail_t(const std::wstring& name, std::uint32_t roadId, std::uint32_t productId)
        : name(name), roadId(roadId), productId(productId) {}

    bool equals(const RouteTrail_t& other) const;

    std::shared_ptr<Extension_t> Clone() const override;
    bool IsSerializable() const override { return true; }
    void Read(doc::Input_t& in) override;
    void Write(doc::Output_t& out) const override;  // only from version 152 on

    std::wstring name;
    std::uint32_t roadId = 0;
    std::uint32_t productId = 0;
};

}  // namespace udb
