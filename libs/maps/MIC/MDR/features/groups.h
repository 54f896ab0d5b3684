#pragma once

#include <optional>

#include "MIC/MDR/trim.h"

namespace mdr {

// The group of those that are cities, which comes first.
inline constexpr std::uint8_t gcCityFeatures = 1;

// Of the table of features: an index of the second version has those of all groups.
inline constexpr std::uint32_t gcHasAllFeatureGroups = 0x1000;

// A feature in its group.
struct GroupMember_t {
    std::uint16_t type = 0;     // a code, by which the lists of types are sorted
    std::uint32_t feature = 0;  // new number
    std::uint32_t name = 0;     // features that follow each other under one name have the same
};
using GroupMembers_t = std::vector<GroupMember_t>;

// Writes the first `groupCount` groups of features: a header record for each that is left, and a
// record for each feature. `features` are all that the kept maps have in those groups. Their types
// are noted; `areExtended` says for all what otherwise each feature's own type tells. Answers what
// it wrote.
GroupMembers_t pack_feat_grp_and_hdr_tbls(Trim_t& trim, const KeptRecords_t& features,
                                          std::uint32_t groupCount,
                                          std::optional<bool> areExtended = {});

// Calls `use` with the record of each kept feature in a group of the source, and with its number.
template <typename Use>
void ForEachMember(const Source_t& source, const KeptRecords_t& kept, std::uint32_t group,
                   Use use) {
    unt::RecordRun_t members;
    Check(FindFeatureGroup(source, group, members));
    for (std::uint32_t number = members.first; number < members.End(); ++number) {
        if (kept.contains(number)) {
            unt::mdr_feat_grp_rec_type member;
            Check(MDB_mdr_get_feat_grp_rec(source, member, number));
            use(number, member);
        }
    }
}

// The feature of a group record, without the mark that begins a name.
inline std::uint32_t FeatureOf(const Source_t& source, const unt::mdr_feat_grp_rec_type& member) {
    return member.grp_val & ~unt::TopBitOf(source.feat_grps.rec_sz - 1);
}

}  // namespace mdr
