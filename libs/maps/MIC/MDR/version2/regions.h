#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "MIC/MDR/address/regions.h"

namespace mdr {

// A spelling of a state or a country that some kept map has.
struct v2_sc_spell_type {
    std::uint32_t source = 0;  // its number there
    std::uint32_t base = 0;    // the entry of its base name; its own for that itself
    unt::NameForm_t form;
    std::uint32_t address_format = 0;

    // In the new tables.
    std::uint32_t first_alpha = 0;
    unt::RecordRun_t streets;
    bool is_zone = false;  // then its streets stand among those of zones
    std::uint32_t first_finder = 0;

    std::uint32_t accelerator_offset = 0;
    std::uint16_t accelerator_format = 0;
    std::string accelerator_entries;

    std::vector<std::uint32_t> zones;  // that a country belongs to
};

// Entries of countries.
struct ZoneMember_t {
    std::uint32_t zone = 0;
    std::uint32_t member = 0;
};

// The states of a trim, or its countries.
class Regions_t {
public:
    explicit Regions_t(Trim_t& trim);

    bool AreStates() const { return kind == unt::PlaceKind_t::State; }

    // The entry of a spelling of the source; 0 for a dropped one.
    std::uint32_t EntryOf(std::uint32_t spelling) const {
        return spelling < mEntries.size() ? mEntries[spelling] : 0;
    }

    // The entry of the base name of the region that a city lies in; 0 when it lies in none. Throws
    // Exception_t for a region that the index does not list.
    std::uint32_t get_sc_spl_match_for_city(const unt::Containers_t& city) const;

    const unt::PlaceKind_t kind;
    const RegionNames_t names;
    std::vector<v2_sc_spell_type> entries;  // they count from 1
    KeptRecords_t streets;
    KeptRecords_t name_starts;        // the new records of `streets` with which a name begins
    std::vector<ZoneMember_t> zones;  // as the index sorts them
    NumberLists_t cities;             // of each entry the first of each name

private:
    using Names_t = std::pair<std::uint32_t, std::uint32_t>;  // the labels of state and country

    Names_t NamesOf(const unt::Containers_t& labels) const;
    v2_sc_spell_type EntryFor(const Source_t& source, const KeptSpelling_t& spelling) const;
    void NoteNames(Source_t& source);
    void FindBases();
    void FindZones(const Source_t& source);

    std::vector<std::uint32_t> mEntries;  // by spelling
    std::map<Names_t, std::uint32_t> mByName;
};

// The labels of an alpha record.
unt::Containers_t LabelsOf(Source_t& source, unt::PlaceKind_t kind, const RegionAlpha_t& region);

// A run of the source, which may be missing. An empty one stands for that.
unt::RecordRun_t Checked(unt::Status_t status, const unt::RecordRun_t& run);

// The records of a run that stay, by their new numbers.
inline unt::RecordRun_t KeptRun(const KeptRecords_t& kept, unt::RecordRun_t source) {
    return unt::RecordRun_t::Between(kept.FirstFrom(source.first), kept.FirstFrom(source.End()));
}

}  // namespace mdr
