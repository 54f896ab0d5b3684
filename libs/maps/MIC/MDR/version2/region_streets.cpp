// The streets of each state or country, by the body of their name.
#include "MIC/MDR/address/street_writer.h"
#include "MIC/MDR/version2/steps.h"

namespace mdr {
namespace {

// The entry whose streets begin with each record.
std::map<std::uint32_t, v2_sc_spell_type*> EntriesByStreet(Regions_t& regions) {
    // Keyed by the new number of a street, not that of the source. The pointers lead into
    // regions.entries, which must not grow or shrink while the map is in use. Regions without
    // streets have no first one and are left out.
    std::map<std::uint32_t, v2_sc_spell_type*> begins;
    for (v2_sc_spell_type& entry : regions.entries) {
        if (!entry.streets.IsEmpty()) {
            begins[entry.streets.first] = &entry;
        }
    }
    return begins;
}

// One table holds the entries of all regions. Answers its number.
std::uint32_t create_blocked_sc_accel_tbl(Trim_t& trim, Regions_t& regions) {
    // The length is given because the first byte is zero and would otherwise end the string.
    const std::string cFormat("\x00\x80\x01\x00", 4);
    std::string table;
    for (v2_sc_spell_type& entry : regions.entries) {
        // Counted without the format bytes that are put in front at the end: regions with 6, 0 and
        // 9 bytes get the offsets 0, 6 and 6.
        entry.accelerator_offset = static_cast<std::uint32_t>(table.size());
        table += std::exchange(entry.accelerator_entries, {});
    }
    // If no region has entries, the table stays empty and gets no format either.
    return trim.accelerators.Add(table.empty() ? table : cFormat + table);
}

// Turns records of the source into new ones, and gathers the accelerator of each region.
class StreetPacker_t {
public:
    StreetPacker_t(Trim_t& trim, Regions_t& regions)
        : mTrim(trim),
          mRegions(regions),
          mWriter(trim, regions.kind, LayoutOfFullRecords(trim.source, regions.kind)),
          mEntries(EntriesByStreet(regions)) {
        mList.place.csc_kind = regions.kind;
        // Counts in new street numbers, hence the size.
        mRegions.name_starts = KeptRecords_t(regions.streets.size());
    }

    unt::Table_t Pack() {
        mRegions.streets.ForEach([&](std::uint32_t number) { mWriter.Write(Read(number)); });
        // A region is finished when the next one begins, so the last is finished here. This must
        // come before the shared table is made, which takes the entries out of the regions.
        FinishEntry();
        mRegions.name_starts.Count();
        return mWriter.Finish(create_blocked_sc_accel_tbl(mTrim, mRegions));
    }

private:
    Street_t Read(std::uint32_t source) {
        unt::MDB_mdr_ustreet_type street;
        Check(MDB_mdr_get_lloc_rec(mTrim.source, mList, source, street));
        // Counts the new number along with the streets, so Read must be called once for each, in
        // order.
        const bool beginsList = mEntries.contains(++mNumber);
        // Streets of one name follow each other and differ in neither label nor prefix length.
        // Those without a label each count as a name of their own.
        const bool beginsName = beginsList || street.mdr_lbl != mLast.mdr_lbl ||
                                street.pfx_len != mLast.pfx_len || street.mdr_lbl == unt::gcNone;
        // Copied before ReadName replaces it. A new name with an equal body begins a name but no
        // body.
        const std::string lastBody = mBody;
        if (beginsName) {
            mRegions.name_starts.Add(mNumber);
            Check(ReadName(mTrim.source, unt::TrimmedStreet_t{street}, mBody,
                           unt::street_form::gcBody));
        }
        if (beginsList) {
            // Must come first, as BeginEntry replaces the keys that are saved here.
            FinishEntry();
            BeginEntry(*mEntries.at(mNumber));
        }
        // A street may lie outside the current region's run. Keys count from the region's first
        // street: with a run from 11, street 14 is added as 3.
        if (mEntry && mEntry->streets.Contains(mNumber)) {
            mKeys->Add(mBody, mNumber - mEntry->streets.first);
        }
        mLast = street;
        return {.number = source,
                .record = street,
                .prefix_code = street.ext_lo,
                .suffix_code = street.ext_hi,
                .begins_body = beginsList || mBody != lastBody,
                .begins_name = beginsName};
    }

    void BeginEntry(v2_sc_spell_type& entry) {
        // Not 0, since regions without streets are not in mEntries; so count - 1, the highest
        // offset, can't wrap around.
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
            // Cuts off the two bytes of the format. The minimum keeps substr from throwing on an
            // empty table, whose format is then set to 0.
            mEntry->accelerator_entries = table.substr(std::min<std::size_t>(table.size(), 2));
            mEntry->accelerator_format = table.empty() ? 0 : mEntry->accelerator_format;
        }
    }

    Trim_t& mTrim;
    Regions_t& mRegions;
    StreetWriter_t mWriter;
    std::map<std::uint32_t, v2_sc_spell_type*> mEntries;
    unt::StreetList_t mList;

    std::uint32_t mNumber = 0;
    unt::MDB_mdr_ustreet_type mLast;
    std::string mBody;
    v2_sc_spell_type* mEntry = nullptr;
    std::optional<AcceleratorEntries_t> mKeys;
};

}  // namespace

void pack_v2_region_streets(Trim_t& trim, Regions_t& regions) {
    (regions.AreStates() ? trim.index.state_lloc : trim.index.cntry_lloc) =
        StreetPacker_t(trim, regions).Pack();
    if (!regions.AreStates()) {
        // The last new street at or before the source's end. If 2, 5 and 9 stay and the end was 6,
        // the first from 7 on is the third, so the new end is 2.
        trim.index.zone_lloc_end = regions.streets.FirstFrom(trim.source.zone_lloc_end + 1) - 1;
    }
}

}  // namespace mdr
