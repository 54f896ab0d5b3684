/*
 * Packs the ids of a map feature into the fixed binary layout of the extension and unpacks them
 * again. Both functions must handle the fields in the same order.
 */
#include "GPXEX/values/subclass.h"

#include "BIN/stringstream.h"

namespace gpxex {

namespace {

constexpr std::size_t cSubclassSize = 18;
constexpr unsigned int cClassBits = 11;
constexpr unsigned int cClassMask = (1u << cClassBits) - 1;

}  // namespace

gpxx3::Subclass_t SubclassOf(const udb::MapIds_t& ids) {
    bin::stringstream out;
    // Class 5 with subclass 3 gives 5 + 3 * 2048 = 6149, which MapIdsOf splits again. A class
    // above 2047 would run into the subclass bits.
    out << static_cast<std::uint16_t>(ids.featureClass | ids.featureSubClass << cClassBits)
        << ids.mapId << (ids.linkId != udb::MapIds_t::gcNoId ? ids.linkId : ids.featureId);
    ids.extFeatureId.Write(out);
    const auto& bytes = out.str();
    return xml_schema::hex_binary(bytes.data(), bytes.size());
}

std::optional<udb::MapIds_t> MapIdsOf(const gpxx3::Subclass_t& subclass) {
    // Checked first, so that the reads below find all their bytes.
    if (subclass.size() != cSubclassSize) {
        return std::nullopt;
    }
    bin::stringstream in(std::vector<char>(subclass.begin(), subclass.end()));
    udb::MapIds_t ids;
    std::uint16_t classes = 0;
    in >> classes >> ids.mapId >> ids.linkId;
    ids.extFeatureId.Read(in);
    ids.featureClass = classes & cClassMask;
    ids.featureSubClass = classes >> cClassBits;
    return ids;
}

}  // namespace gpxex
