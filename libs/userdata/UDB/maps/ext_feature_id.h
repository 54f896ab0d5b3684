#pragma once

#include <array>
#include <cstdint>

#include "DOC/fwd.h"

struct MDB_qmap_id_type;

namespace bin {
class istream;
class ostream;
}  // namespace bin

namespace udb {

// The second half of the map engine's key for a feature. Its first byte tells the kind.
class ExtFeatureId_t {
public:
    using Bytes_t = std::array<std::uint8_t, 8>;

    ExtFeatureId_t() { Clear(); }
    explicit ExtFeatureId_t(const Bytes_t& bytes) : mBytes(bytes) {}
    explicit ExtFeatureId_t(const MDB_qmap_id_type& key);

    const Bytes_t& Bytes() const { return mBytes; }
    void Clear() { mBytes.fill(0xFF); }  // names no feature

    bool IsRouteNode() const;
    bool IsShapingPoint() const;
    bool HasLinkId() const;  // in the first half of the key

    // The eight bytes, in documents and in the records of devices.
    void Read(bin::istream& in);
    void Write(bin::ostream& out) const;
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    friend bool operator==(const ExtFeatureId_t&, const ExtFeatureId_t&) = default;

private:
    Bytes_t mBytes;
};

}  // namespace udb
