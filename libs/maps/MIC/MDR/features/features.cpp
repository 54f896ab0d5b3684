/*
 * Writes the tables of features one after another: records, extensions, the sparse index if
 * wanted, group headers and group members, then the lists by type. The set of kept features gives
 * every step the same new numbers. The group step hands its members on, and these are sorted by
 * type to make the last two tables. When no feature is kept, none of these tables is written.
 */
#include "MIC/MDR/features/features.h"

#include "MIC/MDR/features/groups.h"
#include "MIC/MDR/features/records.h"
#include "MIC/MDR/shared_tables.h"

namespace mdr {
namespace {

// Answers the members of the groups.
GroupMembers_t PackRecordsAndGroups(Trim_t& trim, const KeptRecords_t& features, bool hasIndex) {
    FeaturePacker_t packer(trim, features);
    // ForEach goes in rising order, which the packer needs to number the features as the set does.
    features.ForEach([&](std::uint32_t number) { packer.Add(number); });
    packer.Finish();
    // Which extensions are needed is known only after the last Add.
    packer.PackExtensions();
    if (hasIndex) {
        trim.index.feat_ndx = pack_sparse_ndx(trim, trim.source.feat_ndx, features);
    }
    return pack_feat_grp_and_hdr_tbls(trim, features, trim.source.feat_hdrs.cnt);
}

struct Type_t {
    std::uint32_t code = 0;
    std::uint32_t first = 0;
};

// For each type its features, by name. Answers where the types begin, and a last one where the list
// ends.
std::vector<Type_t> PackFeaturesByType(Trim_t& trim, GroupMembers_t members) {
    // Above any code that the groups give, so the closing entry keeps the codes in rising order.
    constexpr std::uint32_t cEndOfTypes = 0xFFFF;
    std::ranges::stable_sort(members, {}, [](const GroupMember_t& member) {
        return std::pair(member.type, member.feature);
    });
    // Twice the count leaves the top bit free for the mark: in two bytes, feature 5 is stored as
    // 0x8005 when it begins a name.
    const unsigned entrySize = unt::mdb_mdr_get_rnum_fld_sz(2 * members.size());
    std::vector<Type_t> types;
    TableWriter_t entries(trim.out);
    std::uint32_t count = 0;
    const GroupMember_t* last = nullptr;
    for (const GroupMember_t& member : members) {
        ++count;
        const bool beginsType = !last || last->type != member.type;
        // A new type needs the mark even if the name goes on from the type before.
        const bool beginsName = beginsType || last->name != member.name;
        last = &member;
        if (beginsType) {
            types.push_back({member.type, count});
        }
        entries.Put(member.feature | std::uint32_t{beginsName} << (8 * entrySize - 1),
                    8 * entrySize);
    }
    // Positions count from 1. Two features of one type and one of another give the starts 1 and 3,
    // and the end 4.
    types.push_back({cEndOfTypes, count + 1});
    trim.index.feat_rec_list = entries.Finish(entrySize, entrySize - 1);
    return types;
}

void pack_feat_flist_tbls(Trim_t& trim, GroupMembers_t members) {
    const std::vector<Type_t> types = PackFeaturesByType(trim, std::move(members));
    // The last start is the highest, so its size is enough for all.
    const unsigned firstSize = unt::BytesFor(types.back().first);
    const RecordForm_t<Type_t> form({{16, &Type_t::code}, {8 * firstSize, &Type_t::first}});
    TableWriter_t table(trim.out);
    for (const Type_t& type : types) {
        form.Write(type, table);
    }
    // The lowest two bits are the size of an entry's number less one.
    trim.index.feat_type_ndx = table.Finish(form.Bytes(), 3 + firstSize);
}

}  // namespace

void pack_features(Trim_t& trim) {
    const KeptRecords_t features = trim.maps.fetch_rnums(trim.source, RecordKind_t::Features);
    if (!features.empty()) {
        pack_feat_flist_tbls(trim, PackRecordsAndGroups(trim, features, true));
    }
}

void pack_feature_records(Trim_t& trim) {
    const KeptRecords_t features = trim.maps.fetch_rnums(trim.source, RecordKind_t::Features);
    if (!features.empty()) {
        PackRecordsAndGroups(trim, features, false);
    }
}

}  // namespace mdr
