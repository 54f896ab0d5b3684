#pragma once

#include <cstdint>

#include "DOC/fwd.h"
#include "UDB/maps/ext_feature_id.h"

namespace udb {

// Which feature of which map a place stands for.
struct MapIds_t {
    static constexpr std::uint32_t gcNoId = 0xFFFFFFFF;

    MapIds_t() = default;  // not valid
    MapIds_t(std::uint16_t featureClass, std::uint8_t featureSubClass, std::uint32_t featureId,
             const MDB_qmap_id_type& key);
    MapIds_t(std::uint16_t featureClass, std::uint8_t featureSubClass, std::uint32_t mapId,
             std::uint32_t linkId, std::uint32_t featureId, const ExtFeatureId_t& extFeatureId);

    // Whether these name a map, and a link or a feature.
    bool IsValid() const { return mapId != 0 && (linkId != gcNoId || featureId != gcNoId); }
    bool IsShapingPoint() const { return extFeatureId.IsShapingPoint(); }

    bool Equals(const MapIds_t& other) const { return *this == other; }
    friend bool operator==(const MapIds_t&, const MapIds_t&) = default;

    // From version 154 on, ids that are not valid are left out and come back as default ones.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    std::uint16_t featureClass = 0;
    std::uint8_t featureSubClass = 0;
    std::uint32_t mapId = 0;
    std::uint32_t linkId = gcNoId;
    std::uint32_t featureId = gcNoId;
    ExtFeatureId_t extFeatureId;
};

}  // namespace udb
