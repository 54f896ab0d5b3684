/*
 * Gathers the states of the index, or its countries if it has no states, and tells in which of
 * them a city lies. The constructor makes an entry for each kept spelling and notes its number by
 * source spelling; then it notes the names, turns the bases into entry numbers and, for countries,
 * links the zones. Cities are matched by label, and the answer is the entry of the base name.
 * Entries are numbered from 1, so 0 can mean none.
 */
#include "MIC/MDR/version2/regions.h"

#include "UNT/index/file/street_lists.h"

namespace mdr {

using unt::PlaceKind_t;
using unt::RecordRun_t;

unt::Containers_t LabelsOf(Source_t& source, PlaceKind_t kind, const RegionAlpha_t& region) {
    unt::Containers_t labels;
    const std::uint32_t isCountry = kind == PlaceKind_t::Country ? unt::gcRegionIsCountry : 0;
    Check(GetRegionLabels(source, region.map, region.number | isCountry, labels));
    return labels;
}

RecordRun_t Checked(unt::Status_t status, const RecordRun_t& run) {
    // Having no records is normal for a region; other statuses go through Check.
    if (status == unt::Status_t::NotFound) {
        return {};
    }
    Check(status);
    return run;
}

// Members are initialised in the order of their declaration, so kind must be declared before
// names, and names before cities and mEntries.
Regions_t::Regions_t(Trim_t& trim)
    : kind(trim.HasStates() ? PlaceKind_t::State : PlaceKind_t::Country),
      names(trim, kind),
      streets(trim.maps.fetch_rnums(
          trim.source, AreStates() ? RecordKind_t::StateStreets : RecordKind_t::CountryStreets)),
      cities(names.Spellings().size()),
      mEntries(names.Spellings().empty() ? 1 : names.Spellings().back().source + 1) {
    // Relies on spellings that rise by source number, as mEntries is sized by the last. Spellings
    // 3 and 7 give nine less one, 8 places, with 1 at place 3 and 2 at place 7.
    for (const KeptSpelling_t& spelling : names.Spellings()) {
        entries.push_back(EntryFor(trim.source, spelling));
        mEntries[spelling.source] = static_cast<std::uint32_t>(entries.size());
    }
    NoteNames(trim.source);
    // Needs all of mEntries, since a base may stand after a spelling that refers to it.
    FindBases();
    if (!AreStates()) {
        FindZones(trim.source);
    }
}

std::uint32_t Regions_t::get_sc_spl_match_for_city(const unt::Containers_t& city) const {
    const Names_t names = NamesOf(city);
    // A city without a label for the region lies in none; that is no error.
    if ((AreStates() ? names.first : names.second) == 0) {
        return 0;
    }
    const auto found = mByName.find(names);
    Check(found != mByName.end(), L"a city lies in a region that the index does not list");
    return entries[found->second - 1].base;
}

// Countries don't ask for the state.
Regions_t::Names_t Regions_t::NamesOf(const unt::Containers_t& labels) const {
    return {AreStates() ? labels.state.Id() : 0, labels.country.Id()};
}

v2_sc_spell_type Regions_t::EntryFor(const Source_t& source, const KeptSpelling_t& spelling) const {
    v2_sc_spell_type entry;
    entry.source = spelling.source;
    entry.first_alpha = spelling.first_alpha;
    if (AreStates()) {
        unt::MDB_mdr_ustate_alpha_spl_type state;
        Check(MDB_mdr_get_state_alpha_spl(source, state, spelling.source));
        entry.form = state;
        entry.base = state.base_spl;
        entry.address_format = state.addr_frmt;
    } else {
        unt::MDB_mdr_ucntry_alpha_spl_type country;
        Check(MDB_mdr_get_cntry_alpha_spl(source, country, spelling.source));
        entry.form = country;
        entry.base = country.base_spl;
        entry.is_zone = country.IsZone();
    }
    // Streets hang on the base name; for other spellings the run stays empty.
    if (entry.form.is_base) {
        RecordRun_t run;
        const unt::Status_t status = FindRegionStreets(source, {spelling.source, kind}, run);
        entry.streets = KeptRun(streets, Checked(status, run));
    }
    return entry;
}

void Regions_t::NoteNames(Source_t& source) {
    names.ForEachAlpha(source, kind, [&](const RegionAlpha_t& region, std::uint32_t entry) {
        // If several records have the same labels, the first one's entry stays.
        mByName.try_emplace(NamesOf(LabelsOf(source, kind, region)), entry);
    });
}

// Until now, `base` is the spelling in the source; 0 for a base name.
void Regions_t::FindBases() {
    for (v2_sc_spell_type& entry : entries) {
        // With spelling 7 as entry 2, both spelling 7 itself (base 0) and a spelling 3 with base 7
        // get 2.
        entry.base = EntryOf(entry.base != 0 ? entry.base : entry.source);
        if (entry.base == 0) {
            throw Assert_t(__FILE__, __LINE__, L"no kept map has the base name of a region");
        }
    }
}

void Regions_t::FindZones(const Source_t& source) {
    for (std::uint32_t number = 1; number <= source.cntry_zones.cnt; ++number) {
        unt::mdr_cntry_zone_type record;
        Check(MDB_mdr_get_cntry_zone(source, number, record));
        const std::uint32_t zone = EntryOf(record.zone_spl);
        // Both sides must have been kept, or the link would lead to entry 0.
        if (const std::uint32_t member = EntryOf(record.member_spl); zone != 0 && member != 0) {
            entries[member - 1].zones.push_back(zone);
            zones.push_back({zone, member});
        }
    }
}

}  // namespace mdr
