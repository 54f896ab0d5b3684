/*
 * Writes the postal code, place and street tables of a trimmed index, keeping the records that
 * belong to the kept maps. pack_addresses() sets the order: region names and city streets are
 * listed first, because the city table is made from them, and the cities it lists by region then
 * go into the tables of states and countries. Token lists, address formats and delimiters name no
 * map and are copied from the source.
 */
#include "MIC/MDR/address/address.h"

#include "MIC/MDR/address/cities.h"
#include "MIC/MDR/shared_tables.h"

namespace mdr {
namespace {

using enum unt::PlaceKind_t;

// The map's number in the new index, and the code's number within that map, which trimming leaves
// as it was.
struct NewPostalCode_t {
    std::uint32_t map = 0, in_map = 0;
};

// These streets are one flat table without places, so no lists are given. The sparse index is made
// anew from the kept records, since their positions have changed.
void pack_streets(Trim_t& trim) {
    const PlaceLists_t all(trim.maps.fetch_rnums(trim.source, RecordKind_t::Streets), {});
    pack_addr_lloc_tbl(trim, None, all);
    trim.index.street_ndx = pack_sparse_ndx(trim, trim.source.street_ndx, all.Records());
}

PlaceLists_t ListRegionStreets(const Trim_t& trim, const RegionNames_t& regions,
                               RecordKind_t kind) {
    return {trim.maps.fetch_rnums(trim.source, kind), regions.StreetLists()};
}

// Two values stand for a second table, of which only its place changes.
unt::Table_t CopyTokens(Trim_t& trim, const unt::Table_t& tokens,
                        const std::array<std::uint32_t, 2>& others,
                        std::array<std::uint32_t, 2>& newOthers) {
    const unt::File_t& file = trim.source.mdr_file;
    const unt::Table_t copy = trim.out.copy_tbl(file, tokens);
    const unt::Table_t second = trim.out.copy_tbl(file, {.ofs = others[0], .sz = others[1]});
    newOthers = {second.ofs, second.sz};
    return copy;
}

}  // namespace

void pack_addr_pcode_tbl(Trim_t& trim) {
    // The source's width is kept, as the numbers within a map don't change. The flags store it
    // less one.
    const unsigned numberSize = NumberInMapSize(trim.source.pcodes);
    const RecordForm_t<NewPostalCode_t> form({
        {8 * trim.maps.Width(), &NewPostalCode_t::map},
        {8 * numberSize, &NewPostalCode_t::in_map, numberSize - 1},
    });
    TableWriter_t table(trim.out);
    trim.maps.fetch_rnums(trim.source, RecordKind_t::PostalCodes)
        .ForEach([&](std::uint32_t number) {
            unt::MDB_mdr_upcode_type code;
            Check(MDB_mdr_get_pcode(trim.source, code, number));
            // When only the second map is kept, its codes 1 and 2 are written as map 1 with
            // numbers 1 and 2.
            form.Write({trim.maps.Renumber(code.map_rnum), code.pcode_ndx}, table);
        });
    trim.index.pcodes = table.Finish(form.Bytes(), form.Flags());
}

void pack_addresses(Trim_t& trim) {
    pack_streets(trim);

    // Without states in the index these names stay empty, and the city table is still made from
    // them.
    const RegionNames_t states = trim.HasStates() ? RegionNames_t(trim, State) : RegionNames_t();
    const RegionNames_t countries =
        trim.HasCountries() ? RegionNames_t(trim, Country) : RegionNames_t();
    const KeptRecords_t cities = trim.maps.fetch_rnums(trim.source, RecordKind_t::Cities);
    // Listed before the cities are written, because a city's record holds the number of its first
    // street.
    const PlaceLists_t cityStreets = ListCityStreets(trim, cities);
    const RegionCities_t listed = pack_addr_city_tbl(trim, cities, cityStreets, states, countries);
    pack_addr_lloc_tbl(trim, City, cityStreets);

    if (trim.HasStates()) {
        const PlaceLists_t streets = ListRegionStreets(trim, states, RecordKind_t::StateStreets);
        // The streets go out before the state table, which needs their entries.
        const ListEntries_t entries = pack_addr_lloc_tbl(trim, State, streets);
        pack_state_tbls(trim, states, countries, {streets, entries, listed.of_states, {}});
    }
    if (trim.HasCountries()) {
        const PlaceLists_t streets =
            ListRegionStreets(trim, countries, RecordKind_t::CountryStreets);
        const ListEntries_t entries = pack_addr_lloc_tbl(trim, Country, streets);
        // Countries may be there without states; their lists of states are then empty.
        const NumberLists_t statesOfCountries = states.Spellings().empty()
                                                    ? NumberLists_t()
                                                    : ListStates(trim.source, states, countries);
        pack_cntry_tbls(trim, countries,
                        {streets, entries, listed.of_countries, statesOfCountries});
    }
}

void pack_prefix_token_tbls(Trim_t& trim) {
    trim.index.prefix_tokens =
        CopyTokens(trim, trim.source.prefix_tokens, trim.source.prefix_token_values,
                   trim.index.prefix_token_values);
}

void pack_suffix_token_tbls(Trim_t& trim) {
    trim.index.suffix_tokens =
        CopyTokens(trim, trim.source.suffix_tokens, trim.source.suffix_token_values,
                   trim.index.suffix_token_values);
}

void pack_addr_frmt_tbl(Trim_t& trim) {
    trim.index.addr_formats = trim.out.copy_tbl(trim.source.mdr_file, trim.source.addr_formats);
}

void pack_word_delim_str(Trim_t& trim) {
    // Offset 0 means that the source has no such string, and the new index keeps its own offset as
    // it is.
    if (trim.source.delims_ofs == 0) {
        return;
    }
    trim.index.delims_ofs = trim.out.Position();
    // Any value but zero lets the loop begin. The closing zero is copied too, since it is tested
    // only after it was written. A string that runs to the end of the file fails at the read.
    std::uint8_t byte = 1;
    for (unt::FilePos_t pos = trim.source.delims_ofs; byte != 0; ++pos) {
        Check(mdb_fread_number(trim.source.mdr_file, pos, byte));
        trim.out.Append({&byte, 1});
    }
}

}  // namespace mdr
