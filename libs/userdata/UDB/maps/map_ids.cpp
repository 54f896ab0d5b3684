/*
 * Builds the ids of a map feature from a key or from separate numbers, and stores and loads them.
 * The stored form depends on the document's version: from 154 on a byte tells whether the fields
 * follow, before that they are there in any case.
 */
#include "UDB/maps/map_ids.h"

#include "DOC/input.h"
#include "DOC/output.h"
#include "GEO/qmap_id.h"
#include "UDB/doc_info.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithPresenceByte = 154;

}  // namespace

MapIds_t::MapIds_t(std::uint16_t featureClass, std::uint8_t featureSubClass,
                   std::uint32_t featureId, const MDB_qmap_id_type& key)
    : MapIds_t(featureClass, featureSubClass, key.qid_w0, gcNoId, featureId, ExtFeatureId_t(key)) {
    // A key without a link id leaves linkId at gcNoId, whatever qid_w4 holds.
    if (extFeatureId.HasLinkId()) {
        linkId = key.qid_w4;
    }
}

MapIds_t::MapIds_t(std::uint16_t featureClass, std::uint8_t featureSubClass, std::uint32_t mapId,
                   std::uint32_t linkId, std::uint32_t featureId,
                   const ExtFeatureId_t& extFeatureId)
    : featureClass(featureClass),
      featureSubClass(featureSubClass),
      mapId(mapId),
      linkId(linkId),
      featureId(featureId),
      extFeatureId(extFeatureId) {}

void MapIds_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= gcOldestRecordVersion);
    bool isPresent = true;
    if (in.DataVersion() >= cFirstVersionWithPresenceByte) {
        in >> isPresent;
    }
    MapIds_t read;
    // Without the fields, read keeps its defaults, and delivering it replaces the target's old
    // ids.
    if (isPresent) {
        in >> read.mapId >> read.featureId >> read.extFeatureId >> read.featureClass >>
            read.featureSubClass >> read.linkId;
    }
    in.Deliver(read, *this);
}

void MapIds_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= gcOldestRecordVersion);
    if (out.DataVersion() >= cFirstVersionWithPresenceByte) {
        out << IsValid();
        // A map id of 0 with link 6 and feature 7 is stored as this byte alone, so those numbers
        // are lost.
        if (!IsValid()) {
            return;
        }
    }
    out << mapId << featureId << extFeatureId << featureClass << featureSubClass << linkId;
}

}  // namespace udb
