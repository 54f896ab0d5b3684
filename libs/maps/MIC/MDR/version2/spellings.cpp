// The states or the countries: as each map has them, and their spellings by name, which lead to
// their streets, cities and postal codes.
#include "MIC/MDR/version2/name_filter.h"
#include "MIC/MDR/version2/steps.h"

namespace mdr {
namespace {

namespace spelling_flag = unt::spelling_flag;

struct Record_t {
    std::uint32_t alphas = 0;
    std::uint32_t streets = 0;  // of an alias, its base name
    std::uint32_t cities = 0;
    std::uint32_t accelerator = 0;
    std::uint32_t accelerator_format = 0;
    std::uint32_t form = 0;
    std::uint32_t finders = 0;
    std::uint32_t zone_streets = 0;
    std::uint32_t address_format = 0;
};

// An alias puts the number of its base into `streets` instead of a street: entry 5 with base 2
// stores 2. A base stores its first street there, or in `zone_streets` when it is a zone, which
// leaves `streets` at 0. An empty run counts as street 0.
Record_t RecordOf(const v2_sc_spell_type& entry, std::uint32_t number, std::uint32_t cities) {
    const std::uint32_t streets = entry.streets.IsEmpty() ? 0 : entry.streets.first;
    return {.alphas = entry.first_alpha,
            .streets = entry.base != number ? entry.base
                       : entry.is_zone      ? 0
                                            : streets,
            .cities = cities,
            .accelerator = entry.accelerator_offset,
            .accelerator_format = entry.accelerator_format,
            .form = NameByte(entry.form),
            .finders = entry.first_finder,
            .zone_streets = entry.is_zone ? streets : 0,
            .address_format = entry.address_format};
}

// The flags of countries have one more bit in the middle, for lists of states.
RecordForm_t<Record_t> FormOf(const Trim_t& trim, const Regions_t& regions) {
    using unt::mdb_mdr_get_rnum_fld_sz;
    const bool areStates = regions.AreStates();
    const unsigned shift = areStates ? 0 : 1;
    const bool hasForm =
        HasFlag(SpellingTable(trim.source, regions.kind), unt::state_flag::gcNameForm << shift);
    // The counts are those of the new index, so the finders must be packed before this form is
    // chosen.
    const bool hasFinders = (areStates ? trim.index.state_fndrs : trim.index.cntry_fndrs).cnt != 0;
    const bool hasFormats =
        areStates && HasFlag(trim.source.state_spl, unt::state_flag::gcAddressFormat);
    const auto entryCount = static_cast<std::uint32_t>(regions.entries.size());
    const std::uint32_t streetCount = regions.streets.size();
    // The last entry's offset sets the width of the whole column, so offsets must not fall from
    // one entry to the next.
    const unsigned acceleratorSize = unt::BytesFor(regions.entries.back().accelerator_offset);
    // The width goes into two bits of the flags: 3 bytes give 3 << 3 = 0x18 for states and 3 << 4
    // = 0x30 for countries. A width of 4 would spill into the next flag.
    Check(acceleratorSize < 4, L"the accelerators of the new index are too large");
    // With name forms, the second column holds either a street or the number of a base entry, so
    // the larger of both counts sets its width. Without them it is sized for streets alone.
    return RecordForm_t<Record_t>({
        {8 * mdb_mdr_get_rnum_fld_sz(regions.names.Alphas().size()), &Record_t::alphas},
        {8 * mdb_mdr_get_rnum_fld_sz(std::max(streetCount, hasForm ? entryCount : 0)),
         &Record_t::streets, spelling_flag::gcStreetList},
        {8 * WidthOf(regions.cities), &Record_t::cities, spelling_flag::gcCityList},
        {8 * acceleratorSize, &Record_t::accelerator, acceleratorSize << (3 + shift)},
        {16, &Record_t::accelerator_format, unt::state_flag::gcAcceleratorFormat << shift},
        {hasForm ? 8u : 0, &Record_t::form, unt::state_flag::gcNameForm << shift},
        {hasFinders ? 8 * mdb_mdr_get_rnum_fld_sz(trim.index.pcode_fndrs.cnt) : 0,
         &Record_t::finders, unt::state_flag::gcFinderList << shift},
        {trim.index.zone_lloc_end != 0 ? 8 * mdb_mdr_get_rnum_fld_sz(streetCount) : 0,
         &Record_t::zone_streets, unt::country_flag::gcZone},
        {hasFormats ? AddressFormatBits(trim.source) : 0, &Record_t::address_format},
    });
}

// With every name, the filter learns its country: the part behind the mark, its abbreviation.
void AddNames(Source_t& source, const Regions_t& regions, const v2_sc_spell_type& entry,
              bloom_filter_t& filter) {
    using namespace unt::lbl_option;
    unt::MDB_mdr_ustate_alpha_spl_type state;
    unt::MDB_mdr_ucntry_alpha_spl_type country;
    Check(regions.AreStates() ? MDB_mdr_get_state_alpha_spl(source, state, entry.source)
                              : MDB_mdr_get_cntry_alpha_spl(source, country, entry.source));
    const auto read = [&](std::uint32_t options) {
        std::string name;
        Check(regions.AreStates() ? ReadName(source, state, name, options)
                                  : ReadName(source, country, name, options));
        return name;
    };
    const std::string name = read(0), plain = read(gcBaseCharacters);
    std::string abbreviation, other;
    if (regions.AreStates()) {
        // The country of a state is reached through the state's alpha record, and only the second
        // part of its label is taken. For a state with "NY" in a country with "USA", the filter
        // gets "NY" as a further name and "USA" as the country.
        const RegionAlpha_t region = GetAlpha(source, regions.kind, state.alpha_rnum);
        Check(ReadName(source, LabelsOf(source, regions.kind, region).country, abbreviation,
                       gcOnlySecondPart));
        other = read(gcSecondPart);
    } else {
        // A country stands for itself: its own abbreviation is both a further name and the country
        // that goes with each of its names.
        other = abbreviation = read(gcOnlySecondPart);
    }
    filter.process_string(name, abbreviation);
    // A name that reads the same in base characters goes in only once.
    if (plain != name) {
        filter.process_string(plain, abbreviation);
    }
    if (!other.empty()) {
        filter.process_string(other, abbreviation);
    }
}

// Both columns hold numbers of entries, so one width fits them. The rows keep the order of
// `regions.zones`, which is already that of the index.
unt::Table_t pack_cntry_zone_tbl(Trim_t& trim, const Regions_t& regions) {
    const unsigned bits = 8 * unt::mdb_mdr_get_rnum_fld_sz(regions.entries.size());
    const RecordForm_t<ZoneMember_t> form(
        {{bits, &ZoneMember_t::zone, 0x1}, {bits, &ZoneMember_t::member, 0x2}});
    TableWriter_t table(trim.out);
    for (const ZoneMember_t& member : regions.zones) {
        form.Write(member, table);
    }
    return table.Finish(form.Bytes(), form.Flags());
}

}  // namespace

void pack_v2_alpha_and_spell_tbls(Trim_t& trim, Regions_t& regions) {
    const bool areStates = regions.AreStates();
    unt::IndexTables_t& index = trim.index;
    (areStates ? index.state_alpha : index.cntry_alpha) =
        PackAlphas(trim, regions.kind, regions.names, {});
    // FormOf() looks at the last entry, so without entries only the alpha table is written.
    if (regions.entries.empty()) {
        return;
    }
    const RecordForm_t<Record_t> form = FormOf(trim, regions);
    bloom_filter_t filter(areStates ? bloom_filter_t::get_default_state_mask_sz()
                                    : bloom_filter_t::get_default_cntry_mask_sz());
    TableWriter_t table(trim.out);
    std::uint32_t cityEnd = 1;
    for (std::uint32_t number = 1; number <= regions.entries.size(); ++number) {
        const v2_sc_spell_type& entry = regions.entries[number - 1];
        // Entries count from 1, so the list of entry `number` lies at `number - 1`. The same lists
        // go to PackLists() below, and the starts written here must follow their order.
        const std::uint32_t cities = StartOfNext(regions.cities[number - 1], cityEnd);
        form.Write(RecordOf(entry, number, cities), table);
        AddNames(trim.source, regions, entry, filter);
    }
    // FormOf() gives the column of address formats no flag, so the flag comes from the source
    // table. It stays even where a single format makes the column 0 bits wide.
    const std::uint32_t formatFlag =
        areStates ? trim.source.state_spl.flags & unt::state_flag::gcAddressFormat : 0;
    (areStates ? index.state_spl : index.cntry_spl) =
        table.Finish(form.Bytes(), form.Flags() | formatFlag);
    (areStates ? index.bloom2 : index.bloom3) = AppendFilter(trim, filter);
    (areStates ? index.state_cities : index.cntry_cities) = PackLists(trim, regions.cities);
    if (!areStates) {
        index.cntry_zones = pack_cntry_zone_tbl(trim, regions);
    }
}

}  // namespace mdr
