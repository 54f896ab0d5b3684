/*
 * Finds, reads and groups the streets of a city, a state, a country or the whole product.
 * OpenStreetList chooses the table and the slice for a place, and the StreetList_t it fills is
 * what reading, narrowing and grouping work on. MDB_mdr_get_lloc_rec turns a number of that list
 * into a full record by following references towards the table of all streets. Places store only
 * where their streets begin, so an end is derived from the start of a later place. Runs of equal
 * names or bodies come from marks where a list holds its own full records, and from comparing text
 * otherwise.
 */
#include "UNT/index/file/street_lists.h"

#include "UNT/index/file/accelerators.h"
#include "UNT/index/file/duplicates.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;
using Block_t = MDB_mdr_city_lloc_blk_info_type;
using enum PlaceKind_t;

// The kind of the table that the records of a list refer to; its own when they are full.
PlaceKind_t ReferredKind(const Index_t& index, PlaceKind_t kind) {
    using namespace lloc_flag;
    const Table_t& table = StreetTable(index, kind);
    if (kind == City && HasFlag(table, gcCityToRegion)) {
        return KindAboveCities(index);
    }
    // For None both outcomes are None, so a chain of references ends at the table of all streets.
    return HasFlag(table, kind == City ? gcCityToStreets : gcRegionToStreets) ? None : kind;
}

// Calls itself with packed_val as the record number in the referred table. City record 7 with
// packed_val 40 leads to record 40 of the state or country table, and if that one refers on with
// 900, to street 900. The kind moves only from City to State or Country to None, so the calls come
// to an end.
Status_t GetFullRecord(const Index_t& index, PlaceKind_t kind, std::uint32_t number,
                       MDB_mdr_ustreet_type& street) {
    if (kind == None) {
        return MDB_mdr_get_street(index, street, number);
    }
    UNT_TRY(kind == City
                ? MDB_mdr_get_city_lloc(index, street, number)
                : MDB_mdr_get_cntrystate_lloc(index, StreetTable(index, kind), street, number));
    const PlaceKind_t referred = ReferredKind(index, kind);
    return referred == kind ? Status_t::Ok
                            : GetFullRecord(index, referred, street.packed_val, street);
}

bool HasOwnRecords(const Index_t& index, const StreetList_t& list) {
    return ReferredKind(index, list.place.csc_kind) == list.place.csc_kind;
}

// The block ends where that of the next city begins.
Status_t MeasureBlock(const Index_t& index, std::uint32_t city, Block_t& block) {
    // This end stands when no later city has a block of its own.
    std::uint32_t end = index.city_lloc.sz;
    for (std::uint32_t number = city + 1; number <= index.cities.cnt; ++number) {
        MDB_mdr_ucity_type next;
        UNT_TRY(MDB_mdr_get_city(index, next, number));
        // Only a base record that begins its group counts, and the lloc_ofs of other records is
        // not relied on. With this block at byte 100 and the next at 112, the size is 12.
        if (BeginsGroup(next.lbl_ref) && next.is_base) {
            end = next.lloc_ofs;
            break;
        }
    }
    // The difference wraps around when the next block starts before this one, so blk_bytes means
    // something only once the check below has passed.
    block.blk_bytes = end - block.blk_start;
    const bool isSound = block.blk_start <= end && end <= index.city_lloc.sz &&
                         index.mdr_file.Holds(index.city_lloc.ofs, end);
    return isSound ? Status_t::Ok : Status_t::Failure;
}

// Narrow entries leave room in the last byte for more, which are 0.
Status_t CountEntries(const Index_t& index, Block_t& block) {
    // The 64 bits keep eight times the byte count from overflowing. A width of 0 must not become
    // the divisor, and it yields no entries further down.
    const std::uint64_t room =
        std::uint64_t{8} * block.blk_bytes / std::max<int>(block.entry_bits, 1);
    if (room > gcFilePosLimit / 2) {
        return Status_t::Failure;
    }
    block.entry_cnt = block.entry_bits != 0 ? room : 0;
    // A lone entry of 3 bits fills one byte that has room for two, so the second reads as 0 and is
    // dropped. Entries of 8 bits or more cannot fit into the at most 7 spare bits. The first entry
    // stays even when it is 0, because 0 is also the number of the region's first street.
    for (; block.entry_bits < 8 && block.entry_cnt > 1; --block.entry_cnt) {
        std::uint32_t last = 0;
        UNT_TRY(MDB_mdr_get_bit_pckd_city_lloc_sc_ndx(index, last, block.blk_start,
                                                      block.entry_bits, block.entry_cnt - 1));
        if (last != 0) {
            break;
        }
    }
    return Status_t::Ok;
}

// Under all its names a city has the streets of its base record.
Status_t FindCityStreets(Index_t& index, std::uint32_t city, RecordRun_t& slice) {
    const auto startOf = [&](std::uint32_t number, std::uint32_t& start) {
        MDB_mdr_ucity_type record;
        UNT_TRY(MDB_mdr_get_city(index, record, number));
        start = record.city_rnum;
        return Status_t::Ok;
    };
    MDB_mdr_ucity_type named;
    std::uint32_t first = 0;
    UNT_TRY(MDB_mdr_get_city(index, named, city));
    city = named.is_base ? city : named.base_city;
    UNT_TRY(startOf(city, first));
    if (first == 0 || first > index.city_lloc.cnt) {
        return Status_t::NotFound;
    }
    // A city's last maps may be damaged. Then they are not in its group, but name the same list.
    const auto startOfOther = [&](std::uint32_t number, std::uint32_t& start) {
        UNT_TRY(startOf(number, start));
        // A start equal to the city's own is reported as 0, like that of a city without streets,
        // so that it cannot end the slice where it begins.
        start = start != first ? start : 0;
        return Status_t::Ok;
    };
    RecordRun_t group;
    std::uint32_t end = 0;
    UNT_TRY(MDB_mdr_find_exact_city_matches(index, city, group));
    // The search begins behind the city's own group, whose records share its streets. If the list
    // starts at 120 and the next one at 135, the city has records 120 to 134.
    UNT_TRY(FindSliceEnd(RecordRun_t::Between(group.End(), index.cities.cnt + 1), startOfOther,
                         index.city_lloc.cnt, end));
    return end <= first ? Status_t::NotFound : CheckedRun(first, end, index.city_lloc.cnt, slice);
}

// A city counts as having lists in every index, so one without streets ends in NotFound and is not
// given all streets instead.
bool HasLists(const Index_t& index, PlaceKind_t kind) {
    return kind == City || (HasFlag(SpellingTable(index, kind), spelling_flag::gcStreetList) &&
                            StreetTable(index, kind).cnt != 0);
}

Status_t FindRunByMark(const Index_t& index, const StreetList_t& list, std::uint32_t number,
                       bool (*isMarked)(const MDB_mdr_ustreet_type&), RecordRun_t& run) {
    const auto test = [&](std::uint32_t other, bool& answer) {
        MDB_mdr_ustreet_type street;
        UNT_TRY(MDB_mdr_get_lloc_rec(index, list, other, street));
        answer = isMarked(street);
        return Status_t::Ok;
    };
    return FindMarkedRun(list.slice, number, test, run);
}

}  // namespace

Status_t MDB_mdr_get_city_lloc_blk_info(const Index_t& index, std::uint32_t city, Block_t& block) {
    using namespace city_flag;
    // All three are needed: the group bits to find the next block, the block offset to find this
    // one, and the spelling to reach the region whose streets the entries count from.
    constexpr std::uint32_t cNeeded = gcGroupBits | gcStreetBlock | gcSpelling;
    block = {};
    if (!HasCityBlocks(index) || (index.cities.flags & cNeeded) != cNeeded) {
        return Status_t::Failure;
    }
    MDB_mdr_ucity_type record;
    UNT_TRY(MDB_mdr_get_city(index, record, city));
    const std::uint32_t base = record.base_city;
    UNT_TRY(MDB_mdr_get_city(index, record, base));
    Block_t found{.blk_start = record.lloc_ofs, .csc_rnum = record.spl_rnum};
    UNT_TRY(MeasureBlock(index, base, found));

    RecordRun_t streets;
    const MDB_csc_type region{record.spl_rnum, index.state_spl.cnt != 0 ? State : Country};
    // A region without streets is no failure here. The block then keeps 0 entries, which
    // OpenStreetList reports as NotFound.
    if (const Status_t status = FindRegionStreets(index, region, streets);
        status != Status_t::NotFound) {
        UNT_TRY(status);
        found.base_rnum = streets.first;
        // Entries count from 0, so a region of 1000 streets has 999 as its highest entry and needs
        // 10 bits. A block of 12 bytes then has room for 9 entries. The width depends on the size
        // of the region's list, not on that of the city's.
        found.entry_bits = mdb_mdr_get_offset_bit_sz(streets.count);
        UNT_TRY(CountEntries(index, found));
    }
    block = found;
    return Status_t::Ok;
}

Status_t OpenStreetList(Index_t& index, const MDB_csc_type& place, StreetList_t& list) {
    list = {};
    if (IsGiven(place)) {
        if (place.csc_kind < City || place.csc_kind > Country) {
            return Status_t::Failure;
        }
        // From here on `list.place` decides which table is read, as it differs from `place` for a
        // region without lists.
        list.place = HasLists(index, place.csc_kind) ? place : MDB_csc_type();
    }
    list.use_blk = list.place.csc_kind == City && HasCityBlocks(index);
    if (!list.use_blk) {
        return MDB_mdr_get_csc_lloc_range(index, list.place, list.slice);
    }
    UNT_TRY(MDB_mdr_get_city_lloc_blk_info(index, place.csc_id, list.blk));
    // The numbers run from 1 like those of records. A block with 9 entries gives 1 to 9, which
    // MDB_mdr_get_lloc_rec maps to the entries 0 to 8.
    list.slice = {1, list.blk.entry_cnt};
    return list.slice.IsEmpty() ? Status_t::NotFound : Status_t::Ok;
}

Status_t MDB_mdr_get_csc_lloc_range(Index_t& index, const MDB_csc_type& place, RecordRun_t& slice) {
    if (place.csc_kind == None) {
        slice = RecordRun_t::Of(index.streets);
        return slice.IsEmpty() ? Status_t::NotFound : Status_t::Ok;
    }
    return place.csc_kind == City ? FindCityStreets(index, place.csc_id, slice)
                                  : FindRegionStreets(index, place, slice);
}

// The lists of zones and those of countries each follow each other in the order of the spellings.
Status_t FindRegionStreets(const Index_t& index, const MDB_csc_type& region, RecordRun_t& slice) {
    MDB_mdr_ucntry_alpha_spl_type spelling;
    const auto get = [&](std::uint32_t number) {
        return region.csc_kind == Country ? MDB_mdr_get_cntry_alpha_spl(index, spelling, number)
                                          : GetSpelling(index, region.csc_kind, number, spelling);
    };
    UNT_TRY(get(region.csc_id));
    // Both values are taken before the search for the end, because startOf reads other spellings
    // into the same variable.
    const bool isZone = spelling.IsZone();
    const std::uint32_t first = isZone ? spelling.zone_rnum : spelling.lloc_rnum;
    const std::uint32_t count = StreetTable(index, region.csc_kind).cnt;
    if (first == 0 || first > count) {
        return Status_t::NotFound;
    }
    const auto startOf = [&](std::uint32_t number, std::uint32_t& start) {
        UNT_TRY(get(number));
        // For a zone only the base spellings of other zones can end the slice, and the rest answer
        // 0.
        start = !isZone                                 ? spelling.lloc_rnum
                : spelling.is_base && spelling.IsZone() ? spelling.zone_rnum
                                                        : 0;
        return Status_t::Ok;
    };
    const std::uint32_t spellingCount = SpellingTable(index, region.csc_kind).cnt;
    std::uint32_t end = 0;
    // The last zone has no later start to end it and must stop at zone_lloc_end, or it would take
    // in records that belong to no zone. For the others the bound is the last record of the table.
    UNT_TRY(FindSliceEnd(RecordRun_t::Between(region.csc_id + 1, spellingCount + 1), startOf,
                         isZone ? index.zone_lloc_end : count, end));
    return end <= first ? Status_t::NotFound : CheckedRun(first, end, count, slice);
}

const Table_t& StreetTable(const Index_t& index, PlaceKind_t kind) {
    return kind == City      ? index.city_lloc
           : kind == State   ? index.state_lloc
           : kind == Country ? index.cntry_lloc
                             : index.streets;
}

// Two steps are enough, since the longest chain goes from a city to its region and from there to
// all streets. A further step from None stays at None.
PlaceKind_t KindOfFullRecords(const Index_t& index, PlaceKind_t kind) {
    return ReferredKind(index, ReferredKind(index, kind));
}

Status_t MDB_mdr_get_lloc_rec(const Index_t& index, const StreetList_t& list, std::uint32_t number,
                              MDB_mdr_ustreet_type& street) {
    if (!list.use_blk) {
        return GetFullRecord(index, list.place.csc_kind, number, street);
    }
    // Without this check number 0 would wrap around in the subtraction below.
    if (number == 0 || number > list.blk.entry_cnt) {
        return Status_t::Failure;
    }
    std::uint32_t entry = 0;
    UNT_TRY(MDB_mdr_get_bit_pckd_city_lloc_sc_ndx(index, entry, list.blk.blk_start,
                                                  list.blk.entry_bits, number - 1));
    // Entry 0 is the region's first street: with base_rnum 500, entry 12 means record 512 of the
    // state or country table, which may itself refer on.
    return GetFullRecord(index, KindAboveCities(index), list.blk.base_rnum + entry, street);
}

Status_t ReadStreetName(Index_t& index, const StreetList_t& list, std::uint32_t number,
                        std::uint32_t form, std::string& name) {
    MDB_mdr_ustreet_type street;
    UNT_TRY(MDB_mdr_get_lloc_rec(index, list, number, street));
    return ReadName(index, TrimmedStreet_t{street}, name, form);
}

unsigned mdb_mdr_get_lloc_acc_tbl_num(const Index_t& index, PlaceKind_t kind) {
    const std::uint32_t flags = StreetTable(index, kind).flags;
    // The lists of countries have a second field for the number, which counts only when the first
    // is 0.
    if (kind == Country && Bits(flags, 13, 3) == 0) {
        return Bits(flags, 18, 3);
    }
    return Bits(flags, kind == None ? 2 : kind == City ? 12 : 13, 3);
}

Status_t NarrowStreets(const Index_t& index, const StreetList_t& list, std::string_view text,
                       std::size_t length, RecordRun_t& hint) {
    const PlaceKind_t kind = list.place.csc_kind;
    const unsigned number = mdb_mdr_get_lloc_acc_tbl_num(index, kind);
    if (kind == None) {
        return number != 0
                   ? Accelerate(index, number, index.streets, text, length, hint)
                   : SearchSparseIndex(index, index.street_ndx, index.streets, text, length, hint);
    }
    // Nothing says which entries of an accelerator are a city's.
    if (kind == City || number == 0) {
        return Status_t::Ok;
    }
    MDB_mdr_splfnd_tbl_type table;
    UNT_TRY(mdb_mdr_get_splfnd_tbl(index, number, StreetTable(index, kind).cnt, table));
    return mdb_mdr_csc_accel_srch(index, table, list.place, text, length, hint);
}

// Marks are of use only in the list that holds the records. If a name covers records 40 to 42 of a
// state and a city refers to 42 alone, the record it reaches does not begin the group, though it
// is the city's first of that name.
bool HasStreetGroupBits(const Index_t& index, const StreetList_t& list) {
    return HasOwnRecords(index, list) &&
           HasFlag(StreetTable(index, list.place.csc_kind), street_flag::gcGroupBits);
}

Status_t mdb_mdr_find_exact_strt_mtch_msb(const Index_t& index, const StreetList_t& list,
                                          std::uint32_t number, RecordRun_t& group) {
    const auto isMarked = [](const MDB_mdr_ustreet_type& street) {
        return BeginsGroup(street.lbl_ref);
    };
    return HasStreetGroupBits(index, list) ? FindRunByMark(index, list, number, isMarked, group)
                                           : Status_t::Failure;
}

Status_t FindStreetGroup(Index_t& index, const StreetList_t& list, std::uint32_t number,
                         RecordRun_t& group) {
    if (HasStreetGroupBits(index, list)) {
        return mdb_mdr_find_exact_strt_mtch_msb(index, list, number, group);
    }
    MDB_mdr_ustreet_type key;
    std::string keyName, name;
    UNT_TRY(MDB_mdr_get_lloc_rec(index, list, number, key));
    // The name of the record itself has to be readable, as a failure here ends the call. The names
    // of its neighbours are read through PassingOverMaps.
    UNT_TRY(ReadName(index, key, keyName, street_form::gcFull));
    const auto isAlike = [&](std::uint32_t other, bool& answer) {
        MDB_mdr_ustreet_type street;
        UNT_TRY(MDB_mdr_get_lloc_rec(index, list, other, street));
        answer = street.pfx_len == key.pfx_len && street.mdr_lbl == key.mdr_lbl;
        // Equal labels settle the matter unless both are gcNone, which only says that neither
        // record has one. Then the full names are compared.
        if (answer && street.mdr_lbl == gcNone) {
            UNT_TRY(PassingOverMaps(index, ReadName(index, street, name, street_form::gcFull)));
            answer = AreAlike(index, keyName, name);
        }
        return Status_t::Ok;
    };
    return FindRunAround(list.slice, number, isAlike, group);
}

Status_t FindBodyRun(Index_t& index, const StreetList_t& list, std::uint32_t number,
                     RecordRun_t& run) {
    const std::uint32_t flags = StreetTable(index, list.place.csc_kind).flags;
    // The table of all streets and the other lists code their flags differently, so each needs its
    // own decoder.
    const StreetLayout_t layout =
        list.place.csc_kind == None ? StreetLayout(flags) : LlocLayout(flags);
    // The marks count only in a list with its own records, for the same reason as the group bits.
    // In other lists the bodies are read and compared.
    if (HasOwnRecords(index, list) && layout.code_bytes != 0) {
        const auto isMarked = [](const MDB_mdr_ustreet_type& street) { return street.ext_flag; };
        return FindRunByMark(index, list, number, isMarked, run);
    }
    const auto readBody = [&](std::uint32_t other, std::string& body) {
        return ReadStreetName(index, list, other, street_form::gcBody, body);
    };
    return FindRunOfName(index, list.slice, number, readBody, run);
}

}  // namespace unt
