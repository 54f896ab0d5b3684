// The streets of each state or country, by the body of their name.
#include "MIC/MDR/version2/steps.h"
#include "UNT/index/file/street_lists.h"

namespace mdr {
namespace {

using unt::PlaceKind_t;

struct RegionStreet_t {
    std::uint32_t map = 0;
    std::uint32_t label = 0;  // of the map, and whether a name begins here
    std::uint32_t prefix_length = 0;
    std::uint32_t codes = 0;  // of prefix and suffix, and whether a body begins here
};

// What the records that lists end up in say of their layout.
unt::StreetLayout_t LayoutOfFullRecords(const Source_t& source, PlaceKind_t kind) {
    const PlaceKind_t full = KindOfFullRecords(source, kind);
    return full == PlaceKind_t::None ? unt::StreetLayout(source.streets.flags)
                                     : unt::LlocLayout(StreetTable(source, full).flags);
}

RecordForm_t<RegionStreet_t> FormOf(const Trim_t& trim, const unt::StreetLayout_t& layout) {
    constexpr unsigned cHasPrefixLength = 0x4;
    return RecordForm_t<RegionStreet_t>({
        {8 * trim.maps.Width(), &RegionStreet_t::map},
        {24, &RegionStreet_t::label, unt::street_flag::gcGroupBits},
        {layout.has_prefix_length ? 8u : 0, &RegionStreet_t::prefix_length, cHasPrefixLength},
        {8 * layout.code_bytes, &RegionStreet_t::codes,
         layout.code_bytes << 3 | layout.prefix_bits << 6},
    });
}

// The entry whose streets begin with each record.
std::map<std::uint32_t, v2_sc_spell_type*> EntriesByStreet(Regions_t& regions) {
    std::map<std::uint32_t, v2_sc_spell_type*> begins;
    for (v2_sc_spell_type& entry : regions.entries) {
        if (!entry.streets.IsEmpty()) {
            begins[entry.streets.first] = &entry;
        }
    }
    return begins;
}

// Turns records of the source into new ones, and gathers the accelerator of each region.
class StreetPacker_t {
public:
    StreetPacker_t(Trim_t& trim, Regions_t& regions)
        : mTrim(trim),
          mRegions(regions),
          mLayout(LayoutOfFullRecords(trim.source, regions.kind)),
          mEntries(EntriesByStreet(regions)) {
        mList.place.csc_kind = regions.kind;
        mRegions.name_starts = KeptRecords_t(regions.streets.size());
    }

    unt::Table_t Pack() {
        const RecordForm_t<RegionStreet_t> form = FormOf(mTrim, mLayout);
        TableWriter_t table(mTrim.out);
        mRegions.streets.ForEach([&](std::uint32_t number) { form.Write(Convert(number), table); });
        FinishEntry();
        mRegions.name_starts.Count();
        return table.Finish(form.Bytes(), form.Flags());
    }

private:
    RegionStreet_t Convert(std::uint32_t source) {
        unt::MDB_mdr_ustreet_type street;
        Check(MDB_mdr_get_lloc_rec(mTrim.source, mList, source, street));
        const bool beginsList = mEntries.contains(++mNumber);
        const bool beginsName = beginsList || street.mdr_lbl != mLast.mdr_lbl ||
                                street.pfx_len != mLast.pfx_len || street.mdr_lbl == unt::gcNone;
        const std::string lastBody = mBody;
        if (beginsName) {
            mRegions.name_starts.Add(mNumber);
            Check(ReadName(mTrim.source, unt::TrimmedStreet_t{street}, mBody,
                           unt::street_form::gcBody));
        }
        if (beginsList) {
            FinishEntry();
            BeginEntry(*mEntries.at(mNumber));
        }
        if (mEntry && mEntry->streets.Contains(mNumber)) {
            mKeys->Add(mBody, mNumber - mEntry->streets.first);
        }
        mLast = street;
        const std::uint32_t parts = street.ext_hi << mLayout.prefix_bits | street.ext_lo;
        return {.map = mTrim.maps.Renumber(street.map_rnum),
                .label = unt::TileLabel(street.lbl_ref) | std::uint32_t{beginsName} << 23,
                .prefix_length = street.pfx_len,
                .codes = parts << 1 | (beginsList || mBody != lastBody)};
    }

    void BeginEntry(v2_sc_spell_type& entry) {
        const std::uint32_t count = entry.streets.count;
        const unsigned keySize = get_acc_elem_cnt_needed(count);
        mEntry = &entry;
        mKeys.emplace(mTrim.source, keySize, count - 1);
        entry.accelerator_format = get_acc_flags(count - 1, keySize);
    }

    // Its format stands in the spelling, not before its entries.
    void FinishEntry() {
        if (mEntry) {
            const std::string& table = mKeys->Table();
            mEntry->accelerator_entries = table.substr(std::min<std::size_t>(table.size(), 2));
            mEntry->accelerator_format = table.empty() ? 0 : mEntry->accelerator_format;
        }
    }

    Trim_t& mTrim;
    Regions_t& mRegions;
    unt::StreetLayout_t mLayout;
    std::map<std::uint32_t, v2_sc_spell_type*> mEntries;
    unt::StreetList_t mList;

    std::uint32_t mNumber = 0;
    unt::MDB_mdr_ustreet_type mLast;
    std::string mBody;
    v2_sc_spell_type* mEntry = nullptr;
    std::optional<AcceleratorEntries_t> mKeys;
};

// One table holds the entries of all regions. Answers its number.
std::uint32_t create_blocked_sc_accel_tbl(Trim_t& trim, Regions_t& regions) {
    const std::string cFormat("\x00\x80\x01\x00", 4);
    std::string table;
    for (v2_sc_spell_type& entry : regions.entries) {
        entry.accelerator_offset = static_cast<std::uint32_t>(table.size());
        table += std::exchange(entry.accelerator_entries, {});
    }
    return trim.accelerators.Add(table.empty() ? table : cFormat + table);
}

}  // namespace

void pack_v2_region_streets(Trim_t& trim, Regions_t& regions) {
    constexpr unsigned cAcceleratorOfState = 13, cAcceleratorOfCountry = 18;
    unt::Table_t& table = regions.AreStates() ? trim.index.state_lloc : trim.index.cntry_lloc;
    table = StreetPacker_t(trim, regions).Pack();
    table.flags |= create_blocked_sc_accel_tbl(trim, regions)
                   << (regions.AreStates() ? cAcceleratorOfState : cAcceleratorOfCountry);
    if (!regions.AreStates()) {
        trim.index.zone_lloc_end = regions.streets.FirstFrom(trim.source.zone_lloc_end + 1) - 1;
    }
}

}  // namespace mdr
