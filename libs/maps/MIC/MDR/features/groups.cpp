#include "MIC/MDR/features/groups.h"

#include "UNT/core/feature_ref.h"
#include "UNT/index/file/duplicates.h"

namespace mdr {
namespace {

struct Record_t {
    std::uint32_t type = 0;   // of the group, or a feature's subtype
    std::uint32_t value = 0;  // its first record, or a feature and whether it begins a name
};

// Features of one name follow each other, and the first is marked. When that one is dropped, the
// next takes its mark.
class NameMarks_t {
public:
    explicit NameMarks_t(Source_t& source) : mSource(source) {}

    bool Begins(const unt::mdr_feat_grp_rec_type& member, const unt::MDB_mdr_ufeat_type& feature) {
        const bool isMarked = FeatureOf(mSource, member) != member.grp_val;
        const bool begins = isMarked || member.grp_type != mLastType || !IsLikeLast(feature);
        mLastType = member.grp_type;
        mLast = feature;
        return begins;
    }

private:
    // Names that are written otherwise may still sort alike.
    bool IsLikeLast(const unt::MDB_mdr_ufeat_type& feature) {
        if (feature.mdr_lbl != unt::gcNone && feature.mdr_lbl == mLast.mdr_lbl) {
            return true;
        }
        std::string name, last;
        Check(ReadName(mSource, feature, name));
        Check(ReadName(mSource, mLast, last));
        return AreAlike(mSource, name, last);
    }

    Source_t& mSource;
    std::optional<std::uint8_t> mLastType;
    unt::MDB_mdr_ufeat_type mLast;
};

}  // namespace

void pack_feat_grp_and_hdr_tbls(Trim_t& trim, const KeptRecords_t& features,
                                std::uint32_t groupCount, std::optional<bool> areExtended) {
    Source_t& source = trim.source;
    const KeptRecords_t members = trim.maps.fetch_rnums(source, RecordKind_t::FeatureGroups);
    const unsigned numberBits = 8 * unt::mdb_mdr_get_rnum_fld_sz(2 * features.size());
    const RecordForm_t<Record_t> headerForm(
        {{8, &Record_t::type}, {8 * unt::BytesFor(features.size()), &Record_t::value}});
    const RecordForm_t<Record_t> form({{8, &Record_t::type}, {numberBits, &Record_t::value}});

    std::vector<unt::mdr_feat_grp_rec_type> groups;
    TableWriter_t headers(trim.out);
    for (std::uint32_t group = 1; group <= groupCount; ++group) {
        unt::RecordRun_t run;
        Check(MDB_mdr_get_feat_hdr_rec(source, groups.emplace_back(), group));
        Check(FindFeatureGroup(source, group, run));
        if (members.FirstFrom(run.first) != members.FirstFrom(run.End())) {
            headerForm.Write({groups.back().grp_type, members.FirstFrom(run.first)}, headers);
        }
    }
    trim.index.feat_hdrs = headers.Finish(headerForm.Bytes(), source.feat_hdrs.flags);

    TableWriter_t table(trim.out);
    for (std::uint32_t group = 1; group <= groupCount; ++group) {
        NameMarks_t marks(source);
        ForEachMember(source, members, group, [&](const unt::mdr_feat_grp_rec_type& member) {
            const std::uint32_t number = FeatureOf(source, member);
            unt::MDB_mdr_ufeat_type feature;
            Check(MDB_mdr_get_feat_ex(source, feature, number, false));
            const bool isExtended =
                areExtended.value_or((feature.feat_key & unt::gcRefExtended) != 0);
            const auto type =
                set_flist_entry(groups[group - 1].grp_type, member.grp_type, isExtended);
            const std::uint32_t newNumber = features.find_old_rnum_idx(number);
            if (!type || newNumber == 0) {
                throw Assert_t(__FILE__, __LINE__, L"a group of features is unknown or damaged");
            }
            trim.feature_types.insert(*type);
            const std::uint32_t mark = marks.Begins(member, feature) ? 1u << (numberBits - 1) : 0;
            form.Write({member.grp_type, newNumber | mark}, table);
        });
    }
    trim.index.feat_grps = table.Finish(form.Bytes(), source.feat_grps.flags);
}

}  // namespace mdr
