// Most indexes name only the features of the first group, that of cities. A companion file may have
// all.
#include "MIC/MDR/features/features.h"

#include "MIC/MDR/features/groups.h"
#include "MIC/MDR/features/records.h"
#include "MIC/MDR/version2/steps.h"

namespace mdr {
namespace {

// The kept features of the first group, if that is the one of cities.
KeptRecords_t FindCityFeatures(const Trim_t& trim) {
    const Source_t& source = trim.source;
    unt::mdr_feat_grp_rec_type header;
    KeptRecords_t features = NoRecordsOf(source, source.features);
    if (source.feat_hdrs.cnt != 0) {
        Check(MDB_mdr_get_feat_hdr_rec(source, header, 1));
    }
    if (header.grp_type == gcCityFeatures) {
        const KeptRecords_t members = trim.maps.fetch_rnums(source, RecordKind_t::FeatureGroups);
        ForEachMember(source, members, 1, [&](std::uint32_t, const auto& member) {
            features.Add(FeatureOf(source, member));
        });
    }
    features.Count();
    return features;
}

}  // namespace

void pack_v2_feature_tbls(Trim_t& trim) {
    if (trim.has_companion) {
        if (HasFlag(trim.source.features, gcHasAllFeatureGroups)) {
            throw Assert_t(__FILE__, __LINE__, L"an index with all features has no companion");
        }
        pack_fbn_file(trim);
    }
    if (HasFlag(trim.source.features, gcHasAllFeatureGroups)) {
        pack_features(trim);
        return;
    }
    const KeptRecords_t features = FindCityFeatures(trim);
    if (features.empty()) {
        return;
    }
    FeaturePacker_t packer(trim, features);
    features.ForEach([&](std::uint32_t number) { packer.Add(number); });
    packer.Finish();
    pack_feat_grp_and_hdr_tbls(trim, features, 1,
                               HasFlag(trim.source.features, unt::feature_flag::gcWideKey));
    packer.PackExtensions();
}

}  // namespace mdr
