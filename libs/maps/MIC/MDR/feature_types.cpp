/*
 * Finds which record of the type lists a kept feature needs, and copies the needed records to the
 * new index. The first step turns a group, a subtype and the extended mark into a flist_info_type;
 * callers gather these in a set. The second step walks one list of the source and keeps the
 * records whose key is in that set, in their old order. So the set must be complete before a list
 * is copied.
 */
#include "MIC/MDR/feature_types.h"

#include "MIC/MDR/exception.h"
#include "MIC/MDR/table_writer.h"

namespace mdr {
namespace {

using enum TypeList_t;

constexpr std::size_t cLargestRecord = 16;

// The type that the features of a group have; the subtype stands for itself.
struct GroupType_t {
    std::uint8_t group;
    std::uint8_t type;
};
constexpr GroupType_t cExtendedPoints[] = {
    {1, 0x14}, {2, 0x0B}, {3, 0x0C}, {4, 0x0D},  {5, 0x0E},
    {6, 0x0F}, {7, 0x10}, {8, 0x11}, {10, 0x10}, {20, 0x3E},
};
constexpr GroupType_t cExtendedAreas[] = {{64, 0x0A}, {65, 0x0B}, {66, 0x0B}};
constexpr GroupType_t cPoints[] = {
    {2, 0x2A},  {3, 0x2B},  {4, 0x2C},  {5, 0x2D},  {6, 0x2E},  {7, 0x2F},  {8, 0x30},
    {10, 0x59}, {11, 0x64}, {12, 0x65}, {13, 0x66}, {14, 0x12}, {15, 0x31}, {16, 0x32},
};

template <std::size_t count>
const GroupType_t* Find(const GroupType_t (&types)[count], std::uint8_t group) {
    // Answers null for a group that is not in the table, which callers use to try the next table.
    const auto found = std::ranges::find(types, group, &GroupType_t::group);
    return found != std::end(types) ? found : nullptr;
}

const unt::Table_t& TableOf(const unt::IndexTables_t& index, TypeList_t list) {
    return list == Points           ? index.pnt_types
           : list == ExtendedPoints ? index.ext_pnt_types
           : list == Areas          ? index.area_types
           : list == ExtendedAreas  ? index.ext_area_types
                                    : index.other_types;
}

}  // namespace

std::optional<flist_info_type> set_flist_entry(std::uint8_t group, std::uint8_t subtype,
                                               bool isExtended) {
    if (isExtended) {
        if (const GroupType_t* point = Find(cExtendedPoints, group)) {
            // Group 2 with subtype 5 becomes 0x0B and 5 here, but 0x2A and 5 among the plain
            // points below.
            return flist_info_type{ExtendedPoints, point->type, subtype};
        }
        const GroupType_t* area = Find(cExtendedAreas, group);
        return area ? std::optional(flist_info_type{ExtendedAreas, area->type, subtype})
                    : std::nullopt;
    }
    if (const GroupType_t* point = Find(cPoints, group)) {
        return flist_info_type{Points, point->type, subtype};
    }
    // These have a type for each subtype.
    if (group == 1 || group == 9) {
        // Subtype 5 of group 1 is thus type 5 with a last byte of 0.
        return flist_info_type{Points, subtype, 0};
    }
    return group >= 64 && group <= 66 ? std::optional(flist_info_type{Areas, subtype, 0})
                                      : std::nullopt;
}

unt::Table_t pack_feat_list_tbl(const unt::MDB_mdr_work_area_type& source, TypeList_t list,
                                const FeatureTypes_t& types, Output_t& out) {
    const unt::Table_t& old = TableOf(source, list);
    TableWriter_t table(out);
    Check(old.cnt == 0 || old.rec_sz <= cLargestRecord, L"a feature type's record is too long");
    std::array<std::uint8_t, cLargestRecord> bytes;
    // An empty list is excused from the check of its record size, so its size must not be used for
    // the span either: it could be longer than the buffer.
    const auto record = std::span(bytes).first(old.cnt == 0 ? 0 : old.rec_sz);
    for (std::uint32_t i = 0; i < old.cnt; ++i) {
        Check(mdb_fread(source.mdr_file, old.RecordPos(i), record));
        const bool hasLast = list == Points || list == ExtendedPoints;
        if (types.contains({list, record.front(), hasLast ? record.back() : std::uint8_t{0}})) {
            table.Put(record);
        }
    }
    return table.Finish(old.rec_sz, old.flags);
}

}  // namespace mdr
