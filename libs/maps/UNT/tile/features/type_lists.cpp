/*
 * Reads the stored type lists of a tile or a search index into sorted lists, and uses them to tell
 * whether and where a filter can match. The standard list is read first and then the extended one;
 * each entry is decoded by a format chosen from the kind and the tile's flags, put through the
 * tile's aliases, tested and merged. For searches a cache holds the unfiltered list of one level.
 * mdb_filter_in_flist() fills it and mdb_bld_rgn_fltr_mask() only reads it, so the first must run
 * before the second can give a mask.
 */
#include "UNT/tile/features/type_lists.h"

#include <algorithm>
#include <array>

#include "UNT/tile/extended/extended_records.h"
#include "UNT/tile/features/type_rules.h"

namespace unt {
namespace {

using mpl::FilterElement_t;

// A tile with more pairs of type and class makes the read end with Full. The cache then stays
// invalid and a search is not ruled out.
constexpr std::size_t cMostCachedClasses = 255;

// A record of a list has these bytes, the later ones only where the format says so:
//
//     type, highest level, subtype, region class + 1 (0: none), two of a type override
struct Format_t {
    std::uint16_t firstType = 0;
    std::uint8_t typeMask = 0xFF;
    bool hasSubtype = true;
    bool hasClass = false;
    bool hasOverride = false;

    // Each bool counts as 0 or 1. With all fields present this gives 2 + 1 + 1 + 2 = 6, the size
    // of the buffer in ReadEntry().
    std::size_t Size() const { return 2 + hasSubtype + hasClass + 2 * hasOverride; }
};

struct Entry_t {
    std::uint16_t type = 0;
    std::uint8_t highestLevel = 0;
    std::uint8_t subtype = 0;
    std::uint8_t cls = 0;
    std::uint16_t typeOverride = 0;
};

struct Query_t {
    FeatureKind_t kind;
    // Held by reference, so a query must not outlive the filter it was made with.
    const mpl::Filter_t& filter;
    std::uint8_t level;
    ListLimits_t limits;
    const MDB_work_area_type* tile;  // none for a search index

    // Without a tile each flag reads as unset, so records of a search index are taken to have no
    // class or override bytes.
    bool TileHas(std::uint32_t flag) const { return tile != nullptr && tile->HasExtFlag(flag); }
};

std::uint16_t FirstExtendedType(FeatureKind_t kind) {
    return kind == FeatureKind_t::Area   ? gcFirstExtAreaType
           : kind == FeatureKind_t::Line ? gcFirstExtLineType
                                         : gcFirstExtPointType;
}

Format_t StandardFormat(const Query_t& query) {
    switch (query.kind) {
        case FeatureKind_t::Area:
            return {0, 0x7F, false, query.TileHas(ext_flag::gcAreaListClasses)};
        case FeatureKind_t::Line:
            return {0, 0x3F, false, query.TileHas(ext_flag::gcLineListClasses)};
        default:
            return {0, 0x7F, true, query.TileHas(ext_flag::gcPointListClasses)};
    }
}

Format_t ExtendedFormat(const Query_t& query) {
    // An extended type is stored as its distance from the first extended type of the kind, and
    // uses the whole byte.
    return {.firstType = FirstExtendedType(query.kind),
            .hasClass = query.TileHas(ext_flag::gcExtListClasses),
            .hasOverride = query.kind == FeatureKind_t::Point &&
                           query.TileHas(ext_flag::gcPointListOverrides)};
}

StoredTypeLists_t ListsOf(const TreFields_t& tre, FeatureKind_t kind) {
    switch (kind) {
        case FeatureKind_t::Area:
            return {tre.tre_file, tre.area_ovw, tre.ext_area_ovw};
        case FeatureKind_t::Line:
            return {tre.tre_file, tre.line_ovw, tre.ext_line_ovw};
        default:
            return {tre.tre_file, tre.pnt_ovw, tre.ext_pnt_ovw};
    }
}

Status_t ReadEntry(const File_t& file, FilePos_t pos, const Format_t& format, Entry_t& entry) {
    std::array<std::uint8_t, 6> bytes{};
    UNT_TRY(mdb_fread(file, pos, std::span(bytes).first(format.Size())));
    std::size_t at = 0;
    // Fields that the format lacks take no bytes, so the order of these statements must stay that
    // of the stored record.
    entry.type = format.firstType + (bytes[at++] & format.typeMask);
    entry.highestLevel = bytes[at++];
    entry.subtype = format.hasSubtype ? bytes[at++] : 0;
    entry.cls = format.hasClass ? bytes[at++] : 0;
    entry.typeOverride = format.hasOverride ? U16At(bytes, at) : 0;
    return Status_t::Ok;
}

// Points whose override we know are delivered under the new type, which has an entry of its own.
bool IsWanted(const Query_t& query, const Entry_t& entry) {
    // An entry with highest level 2 passes at levels 0, 1 and 2.
    if (entry.highestLevel < query.level || !query.filter.has(entry.type, entry.subtype)) {
        return false;
    }
    if (query.tile == nullptr || query.kind != FeatureKind_t::Point) {
        return true;
    }
    return !mdb_is_type_override_known(entry.typeOverride) &&
           mdb_map_func_is_pnt_enabled(*query.tile, entry.type);
}

Status_t NoteClass(TypeList_t& list, std::size_t capacity, const MDB_rgn_fltr_type& noted) {
    const auto same = std::ranges::find_if(list.fltrs, [&](const MDB_rgn_fltr_type& other) {
        return other.type == noted.type && other.cls_bit == noted.cls_bit;
    });
    // Each pair of type and class has one entry, which gathers its subtypes: subtypes 1 and 3 in
    // the same class give the mask 0b1010. Merging comes before the capacity test, so a full list
    // still takes subtypes for a known pair.
    if (same != list.fltrs.end()) {
        same->sub_mask |= noted.sub_mask;
    } else if (list.fltrs.size() < capacity) {
        list.fltrs.push_back(noted);
    } else {
        return Status_t::Full;
    }
    return Status_t::Ok;
}

Status_t add_type_subtype_to_flist(const Entry_t& entry, std::uint32_t subtypes,
                                   ListLimits_t limits, TypeList_t& list) {
    if (!InsertType(list, limits.types, entry.type, subtypes)) {
        return Status_t::Full;
    }
    if (limits.fltrs == 0 || entry.cls == 0) {
        return Status_t::Ok;
    }
    // The stored class is one too high, so 5 becomes bit 4. The test for 0 above must come first,
    // or an entry without a class would get bit 255.
    return NoteClass(list, limits.fltrs,
                     {entry.type, static_cast<std::uint8_t>(entry.cls - 1), subtypes});
}

std::uint32_t SubtypesOf(const Query_t& query, const Format_t& format, const Entry_t& entry) {
    if (!format.hasSubtype) {
        return FilterElement_t::gcAllSubtypes;
    }
    // The further subtypes depend on the tile's ext_info_mode, which a search index doesn't have.
    const bool standsForMore = query.tile != nullptr && query.kind == FeatureKind_t::Point &&
                               IsStadium(entry.type, entry.subtype);
    return FilterElement_t::BitOf(entry.subtype) |
           (standsForMore ? StadiumSubtypes(query.tile->ext_info_mode) : 0);
}

Status_t get_flist_cmn(const Query_t& query, const File_t& file, const Table_t& table,
                       const Format_t& format, TypeList_t& list) {
    for (std::uint32_t i = 0; table.ofs != 0 && i < table.cnt; ++i) {
        // Full means that the limit is reached and records remain, whether or not they would have
        // passed the filter. Reaching it with the last record of the table is still Ok here. An
        // absent table, with offset 0, is Ok as well.
        if (list.types.size() >= query.limits.types) {
            return Status_t::Full;
        }
        Entry_t entry;
        UNT_TRY(ReadEntry(file, table.RecordPos(i), format, entry));
        if (query.tile != nullptr) {
            mdb_rgn_alias(*query.tile, query.kind, entry.type, entry.subtype);
        }
        if (IsWanted(query, entry)) {
            UNT_TRY(add_type_subtype_to_flist(entry, SubtypesOf(query, format, entry), query.limits,
                                              list));
        }
    }
    return Status_t::Ok;
}

Status_t ReadBothLists(const Query_t& query, const StoredTypeLists_t& stored, TypeList_t& list) {
    // Empties the list even when the result is NotFound. After Full or a failed read it holds what
    // was taken in so far. For a cache this touches only the TypeList_t part, not the level.
    list = {};
    if (stored.standard.ofs == 0) {
        return Status_t::NotFound;
    }
    UNT_TRY(get_flist_cmn(query, stored.file, stored.standard, StandardFormat(query), list));
    return get_flist_cmn(query, stored.file, stored.extended, ExtendedFormat(query), list);
}

Status_t FillCache(const MDB_work_area_type& wa, FeatureKind_t kind, MDB_flist_cache_type& cache) {
    // Only the level is compared, so a cache must serve a single kind and can't go on to another
    // tile unless its level is reset.
    if (cache.level != wa.cur_lvl) {
        // Reset before the read and set only after it succeeds, so a partly filled cache is never
        // taken for a valid one.
        cache.level.reset();
        UNT_TRY(ReadTypeList(wa, kind, mpl::Filter_t(), {.fltrs = cMostCachedClasses}, cache));
        cache.level = wa.cur_lvl;
    }
    return Status_t::Ok;
}

bool ListsAnIncludedType(const TypeList_t& list, const mpl::Filter_t& filter) {
    return std::ranges::any_of(filter, [&](const FilterElement_t& element) {
        return mdb_type_in_map(list, element.type, element.subtypes).has_value();
    });
}

// Types below `firstWithSubtypes` are listed with all subtypes, but occur only with subtype 0.
bool ListsATypeNotExcluded(const TypeList_t& list, const mpl::Filter_t& filter,
                           std::uint16_t firstWithSubtypes) {
    for (std::size_t i = 0; i < list.types.size(); ++i) {
        // Trying all 32 subtypes of a type that occurs only with 0 would go wrong when the filter
        // excludes just subtype 0: subtype 1 would pass and the type would seem to be present.
        const std::uint32_t subtypes = list.types[i] >= firstWithSubtypes ? list.sub_masks[i] : 1;
        for (std::uint8_t subtype = 0; subtype < 32; ++subtype) {
            if (Bit(subtypes, subtype) && filter.has(list.types[i], subtype)) {
                return true;
            }
        }
    }
    return false;
}

// None when some of the subtypes belong to no class. One subtype can have several: types that an
// alias makes one each keep their own.
std::optional<std::uint32_t> ClassesOf(const TypeList_t& list, std::uint16_t type,
                                       std::uint32_t subtypes) {
    std::uint32_t classes = 0;
    // Starts as the subtypes asked for and loses those that an entry covers. For 0b0110, entries
    // of class 2 with 0b0010 and class 5 with 0b0100 leave 0 and give the classes 0x24. Without
    // the second entry 0b0100 remains, and the answer is none.
    std::uint32_t withoutClass = subtypes;
    for (const MDB_rgn_fltr_type& entry : list.fltrs) {
        if (entry.type != type || (entry.sub_mask & subtypes) == 0) {
            continue;
        }
        classes |= entry.cls_bit < 32 ? 1u << entry.cls_bit : 0;
        withoutClass &= ~entry.sub_mask;
    }
    return withoutClass == 0 ? std::optional(classes) : std::nullopt;
}

}  // namespace

Status_t ReadTypeList(const MDB_work_area_type& wa, FeatureKind_t kind, const mpl::Filter_t& filter,
                      ListLimits_t limits, TypeList_t& list) {
    return ReadBothLists({kind, filter, wa.cur_lvl, limits, &wa}, ListsOf(wa, kind), list);
}

Status_t MDB_mdr_get_pnt_flist(const StoredTypeLists_t& index, const mpl::Filter_t& filter,
                               std::uint8_t level, TypeList_t& list, ListLimits_t limits) {
    return ReadBothLists({FeatureKind_t::Point, filter, level, limits, nullptr}, index, list);
}

Status_t MDB_mdr_get_area_flist(const StoredTypeLists_t& index, const mpl::Filter_t& filter,
                                std::uint8_t level, TypeList_t& list, ListLimits_t limits) {
    return ReadBothLists({FeatureKind_t::Area, filter, level, limits, nullptr}, index, list);
}

bool InsertType(TypeList_t& list, std::size_t capacity, std::uint16_t type,
                std::uint32_t subtypes) {
    // The types are sorted and unique, and sub_masks runs parallel to them. Every lookup relies on
    // both, so the two vectors must change together: putting 5 into {3, 9} inserts at position 1
    // in each.
    const auto place = std::ranges::lower_bound(list.types, type);
    // Worked out before the inserts, because inserting into types invalidates place.
    const auto mask = list.sub_masks.begin() + (place - list.types.begin());
    if (place != list.types.end() && *place == type) {
        *mask |= subtypes;
        return true;
    }
    // Only a new type needs room; a known one has taken its subtypes above even in a full list.
    if (list.types.size() >= capacity) {
        return false;
    }
    list.types.insert(place, type);
    list.sub_masks.insert(mask, subtypes);
    return true;
}

std::optional<std::size_t> mdb_type_in_map(const TypeList_t& list, std::uint16_t type,
                                           std::uint32_t subtypes) {
    const std::size_t index = std::ranges::lower_bound(list.types, type) - list.types.begin();
    // The search gives the first type that is not smaller, which may be a different one or the
    // end, so both are ruled out before the mask is read.
    if (index == list.types.size() || list.types[index] != type ||
        (list.sub_masks[index] & subtypes) == 0) {
        return std::nullopt;
    }
    return index;
}

bool mdb_filter_in_flist(const MDB_work_area_type& wa, FeatureKind_t kind,
                         const mpl::Filter_t& filter, MDB_flist_cache_type& cache) {
    if (!wa.IsOpen()) {
        return false;
    }
    // A list that can't be read, or doesn't exist, also answers true: a wrong true costs a
    // needless search, a wrong false would hide features.
    if (filter.empty() || FillCache(wa, kind, cache) != Status_t::Ok) {
        return true;
    }
    if (!filter.exclusive()) {
        return ListsAnIncludedType(cache, filter);
    }
    // An alias can give a subtype to a standard area or line.
    const bool allHaveSubtypes = kind == FeatureKind_t::Point || wa.type_aliases;
    return ListsATypeNotExcluded(cache, filter, allHaveSubtypes ? 0 : FirstExtendedType(kind));
}

std::uint32_t mdb_bld_rgn_fltr_mask(const MDB_work_area_type& wa, const MDB_flist_cache_type& cache,
                                    const mpl::Filter_t& filter) {
    // An exclusive filter names what is not wanted, so its elements don't lead to the classes to
    // look for.
    if (filter.exclusive() || !wa.HasExtFlag(ext_flag::gcRegionClasses) ||
        cache.level != wa.cur_lvl) {
        return 0;
    }
    std::uint32_t mask = 0;
    for (const FilterElement_t& element : filter) {
        const std::uint32_t wanted =
            element.empty() ? FilterElement_t::gcAllSubtypes : element.subtypes;
        // A type that the tile doesn't list at this level adds nothing and doesn't spoil the mask.
        if (const auto index = mdb_type_in_map(cache, element.type, wanted)) {
            // Only subtypes that the tile lists are asked for. With 0b0111 wanted and 0b0010
            // listed, the other two would count as lacking a class and turn the whole result into
            // 0.
            const auto classes = ClassesOf(cache, element.type, wanted & cache.sub_masks[*index]);
            if (!classes) {
                // Features without a class can't be tied to certain regions, so a mask built from
                // the other elements would miss them.
                return 0;
            }
            mask |= *classes;
        }
    }
    return mask;
}

}  // namespace unt
