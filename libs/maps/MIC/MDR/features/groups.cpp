/*
 * Writes the groups of the kept features and answers their members for the lists by type. Headers
 * come first: the start of each group is worked out from the set of kept members, before these are
 * written. The members then follow group by group in source order, which makes those starts true.
 * On the way each member gets its feature's new number and a fresh mark for the beginning of a
 * name, and its type is noted in the trim.
 */
#include "MIC/MDR/features/groups.h"

#include "UNT/core/feature_ref.h"

namespace mdr {
namespace {

struct Record_t {
    std::uint32_t type = 0;   // of the group, or a feature's subtype
    std::uint32_t value = 0;  // its first record, or a feature and whether it begins a name
};

// Features of one name follow each other, and the first is marked. When that one is dropped, the
// next takes its mark.
bool BeginsName(const Source_t& source, std::uint32_t member, std::uint32_t lastKept) {
    // Walks back from the member to the one kept before it; a mark on the way means that the name
    // has changed since. If 10 and 12 are marked and 10 and 13 are kept, 13 finds the mark of 12.
    // If 10 and 11 are kept, 11 finds none.
    for (; lastKept != 0 && member > lastKept; --member) {
        unt::mdr_feat_grp_rec_type record;
        Check(MDB_mdr_get_feat_grp_rec(source, record, member));
        if (FeatureOf(source, record) != record.grp_val) {
            return true;
        }
    }
    // The first kept member of a group begins a name whatever its own mark says.
    return lastKept == 0;
}

std::uint16_t CodeOf(const flist_info_type& type) {
    // Sorts by list, then first byte, then last: Points with 0x2A and 5 gives 0x4000 + 0x540 + 5 =
    // 0x4545.
    return static_cast<std::uint16_t>((static_cast<unsigned>(type.list) << 13) + (type.first << 5) +
                                      type.last);
}

// The groups that have features left.
void PackHeaders(Trim_t& trim, const KeptRecords_t& members, std::uint32_t featureCount,
                 std::uint32_t groupCount) {
    const Source_t& source = trim.source;
    const RecordForm_t<Record_t> form(
        {{8, &Record_t::type}, {8 * unt::BytesFor(featureCount), &Record_t::value}});
    TableWriter_t table(trim.out);
    for (std::uint32_t group = 1; group <= groupCount; ++group) {
        unt::mdr_feat_grp_rec_type header;
        unt::RecordRun_t run;
        Check(MDB_mdr_get_feat_hdr_rec(source, header, group));
        Check(FindFeatureGroup(source, group, run));
        // FirstFrom counts the kept members before a place, plus one. If it is the same at both
        // ends of the run, no member is left and the group gets no header.
        if (members.FirstFrom(run.first) != members.FirstFrom(run.End())) {
            form.Write({header.grp_type, members.FirstFrom(run.first)}, table);
        }
    }
    trim.index.feat_hdrs = table.Finish(form.Bytes(), source.feat_hdrs.flags);
}

flist_info_type TypeOf(const Source_t& source, std::uint32_t group,
                       const unt::mdr_feat_grp_rec_type& member, std::optional<bool> isExtended) {
    unt::mdr_feat_grp_rec_type header;
    unt::MDB_mdr_ufeat_type feature;
    Check(MDB_mdr_get_feat_hdr_rec(source, header, group));
    if (!isExtended) {
        // Reads the feature by its source number, since only its own key tells whether it is
        // extended.
        Check(MDB_mdr_get_feat_ex(source, feature, FeatureOf(source, member), false));
        isExtended = unt::IsExtendedRef(feature.feat_key);
    }
    const auto type = set_flist_entry(header.grp_type, member.grp_type, *isExtended);
    if (!type) {
        throw Assert_t(__FILE__, __LINE__, L"the index has an unknown group of features");
    }
    return *type;
}

}  // namespace

GroupMembers_t pack_feat_grp_and_hdr_tbls(Trim_t& trim, const KeptRecords_t& features,
                                          std::uint32_t groupCount,
                                          std::optional<bool> areExtended) {
    const Source_t& source = trim.source;
    // These are numbers of member records, while `features` holds numbers of features; the two
    // must not be mixed.
    const KeptRecords_t kept = trim.maps.fetch_rnums(source, RecordKind_t::FeatureGroups);
    PackHeaders(trim, kept, features.size(), groupCount);

    // Doubled so that the top bit stays free for the mark.
    const unsigned numberBits = 8 * unt::mdb_mdr_get_rnum_fld_sz(2 * features.size());
    const RecordForm_t<Record_t> form({{8, &Record_t::type}, {numberBits, &Record_t::value}});
    GroupMembers_t members;
    std::uint32_t name = 0;
    TableWriter_t table(trim.out);
    for (std::uint32_t group = 1; group <= groupCount; ++group) {
        std::uint32_t lastKept = 0;
        ForEachMember(source, kept, group, [&](std::uint32_t number, const auto& member) {
            // The exchange passes on the member kept before and stores this one for the next call.
            const bool beginsName = BeginsName(source, number, std::exchange(lastKept, number));
            const std::uint32_t feature = features.find_old_rnum_idx(FeatureOf(source, member));
            Check(feature != 0, L"a group names a feature of another map");
            form.Write({member.grp_type, feature | std::uint32_t{beginsName} << (numberBits - 1)},
                       table);
            const flist_info_type type = TypeOf(source, group, member, areExtended);
            trim.feature_types.insert(type);
            // Goes on counting across groups, so that names in different groups do not get the
            // same number.
            name += beginsName;
            members.push_back({CodeOf(type), feature, name});
        });
    }
    trim.index.feat_grps = table.Finish(form.Bytes(), source.feat_grps.flags);
    return members;
}

}  // namespace mdr
