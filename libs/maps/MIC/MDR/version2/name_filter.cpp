/*
 * Fills a Bloom filter of four-bit cells, two to a byte. A name goes through process_string, which
 * adds it with and without its joining characters by process_string_ex; that one combines the
 * hashes of the words by XOR and marks a cell for each beginning, for the whole and for the whole
 * with its country. Marks are only ever added, so names may come in any order, but all must be in
 * before to_file writes the cells. The check of country codes is apart from this and uses a sorted
 * table.
 */
#include "MIC/MDR/version2/name_filter.h"

#include <algorithm>

#include "MIC/MDR/exception.h"
#include "UNT/core/lookup/name_filter.h"

namespace mdr {
namespace {

constexpr unsigned cMostHashBits = 32;
constexpr unsigned cUsualHashBits = 23;

// A cell tells the longest of what begins with its words.
enum Mark_t : std::uint8_t { BeginsName = 1, WholeName = 3 };
constexpr std::uint8_t cMarkBits = unt::gcNameMatchLevel;

// They stand inside a word as well as between two.
constexpr std::string_view cJoining = "-'";

// One code may belong to several names, but a name must stand in the table once, since a lookup
// compares the code of the first match alone.
struct Country_t {
    std::string_view name;
    std::string_view abbreviation;
};
// By name. Where a letter was lost, its replacement is part of the name.
constexpr Country_t cCountries[] = {
    {"ALBANIA", "ALB"},
    {"ANDORRA", "AND"},
    {"ARUBA", "ABW"},
    {"AUSTRALIA", "AUS"},
    {"AUSTRIA", "AUT"},
    {"BALGARIYA", "BGR"},
    {"BELARUS", "BLR"},
    {"BELARUS'", "BLR"},
    {"BELGIUM", "BEL"},
    {"BELGI\xEF\xBF\xBD", "BEL"},
    {"BOSNA I HERCEGOVINA", "BIH"},
    {"BOSNIA AND HERZEGOVINA", "BIH"},
    {"BULGARIA", "BGR"},
    {"CANADA", "CAN"},
    {"CESKA REPUBLIKA", "CZE"},
    {"CHANNEL ISLANDS", "GBR"},
    {"CROATIA", "HRV"},
    {"CZECH REPUBLIC", "CZE"},
    {"DANMARK", "DNK"},
    {"DENMARK", "DNK"},
    {"DEUTSCHLAND", "DEU"},
    {"EESTI", "EST"},
    {"ELLADA", "GRC"},
    {"ENGLAND", "GBR"},
    {"ESPA\xEF\xBF\xBD"
     "A",
     "ESP"},
    {"ESTONIA", "EST"},
    {"FINLAND", "FIN"},
    {"FRANCE", "FRA"},
    {"GERMANY", "DEU"},
    {"GIBRALTAR", "GIB"},
    {"GREECE", "GRC"},
    {"HRVATSKA", "HRV"},
    {"HUNGARY", "HUN"},
    {"ICELAND", "ISL"},
    {"IRELAND", "IRL"},
    {"ISLE OF MAN", "IMN"},
    {"ITALIA", "ITA"},
    {"ITALY", "ITA"},
    {"LATVIA", "LVA"},
    {"LATVIJA", "LVA"},
    {"LIECHTENSTEIN", "LIE"},
    {"LIETUVA", "LTU"},
    {"LITHUANIA", "LTU"},
    {"LUXEMBOURG", "LUX"},
    {"LUXEMBURG", "LUX"},
    {"MACEDONIA", "MKD"},
    {"MAGYARORSZ\xEF\xBF\xBDG", "HUN"},
    {"MAKEDONIJA", "MKD"},
    {"MEXICO", "MEX"},
    {"MOLDOVA", "MDA"},
    {"MONACO", "MCO"},
    {"MOROCCO", "MAR"},
    {"NEDERLAND", "NLD"},
    {"NETHERLANDS", "NLD"},
    {"NEW ZEALAND", "NZL"},
    {"NORGE", "NOR"},
    {"NORTHERN IRELAND", "GBR"},
    {"NORWAY", "NOR"},
    {"POLAND", "POL"},
    {"POLSKA", "POL"},
    {"PORTUGAL", "PRT"},
    {"PUERTO RICO", "PRI"},
    {"ROMANIA", "ROU"},
    {"RUSSIAN FEDERATION", "RUS"},
    {"SAN MARINO", "SMR"},
    {"SAUDI ARABIA", "SAU"},
    {"SCHWEIZ", "CHE"},
    {"SCOTLAND", "GBR"},
    {"SERBIA AND MONTENEGRO", "SCG"},
    {"SHQIP\xEF\xBF\xBDRIA", "ALB"},
    {"SLOVAK REPUBLIC", "SVK"},
    {"SLOVAKIA", "SVK"},
    {"SLOVENIA", "SVN"},
    {"SLOVENIJA", "SVN"},
    {"SLOVENSKA REPUBLIKA", "SVK"},
    {"SPAIN", "ESP"},
    {"SRBIJA I CRNA GORA", "SCG"},
    {"STATO DELLA CITT\xEF\xBF\xBD DEL VATICANO", "VAT"},
    {"SUOMI", "FIN"},
    {"SVERIGE", "SWE"},
    {"SWEDEN", "SWE"},
    {"SWITZERLAND", "CHE"},
    {"THAILAND", "THA"},
    {"TURKEY", "TUR"},
    {"UKRAINE", "UKR"},
    {"UKRAYINA", "UKR"},
    {"UNITED KINGDOM", "GBR"},
    {"UNITED STATES", "USA"},
    {"VATICAN CITY", "VAT"},
    {"WALES", "GBR"},
    {"\xEF\xBF\xBDSTERREICH", "AUT"},
};

}  // namespace

bloom_filter_t::bloom_filter_t(unsigned long hashBits) {
    Check(hashBits <= cMostHashBits, L"Bloom filter bit size is too large");
    // From here on there is at least one bit, which the shift below relies on.
    mHashBits = hashBits == 0 ? cUsualHashBits : static_cast<unsigned>(hashBits);
    // As many cells as there are hashes, at two to a byte: 17 bits make 131072 cells in 65536
    // bytes.
    mCells.resize(std::size_t{1} << (mHashBits - 1));
}

// Keeps the low mHashBits bits. The XOR of such values has no higher bits either, so a combined
// hash can't lead past the last cell.
std::uint32_t bloom_filter_t::hash(std::string_view text) const {
    return unt::Bits(unt::MDB_blm_get_hash_code(text), 0, mHashBits);
}

// Two cells share a byte, the even one in its upper half.
void bloom_filter_t::Raise(std::uint32_t hash, std::uint8_t bits) {
    // Or-ing keeps the stronger mark: WholeName (3) contains the bit of BeginsName (1), so a cell
    // that holds 3 stays at 3 when a longer name passes through it.
    mCells[hash / 2] |= hash % 2 == 0 ? bits << 4 : bits;
}

// The count is that of the name as written: "SAINT-JEAN" answers 2, though "SAINTJEAN" was added
// too. A name without joining characters is added twice, which changes no cell.
std::size_t bloom_filter_t::process_string(std::string_view name, std::string_view country) {
    std::string joined(name);
    std::erase_if(joined, [](char c) { return cJoining.find(c) != std::string_view::npos; });
    process_string_ex(joined, country);
    return process_string_ex(name, country);
}

std::size_t bloom_filter_t::process_string_ex(std::string_view name, std::string_view country) {
    // The XOR of the hashes of the words so far. It doesn't depend on their order, so "EMS BAD"
    // ends in the same cell as "BAD EMS".
    std::uint32_t words = 0;
    std::size_t count = 1;
    for (std::size_t end = name.find_first_of(m_delim_str); end != std::string_view::npos;
         end = name.find_first_of(m_delim_str)) {
        // An empty word counts but marks nothing. "ST. JEAN" has "ST", an empty word between the
        // dot and the space, and "JEAN", so the answer is 3.
        if (end != 0) {
            words ^= hash(name.substr(0, end));
            Raise(words, BeginsName);
        }
        name.remove_prefix(end + 1);
        ++count;
    }
    // After a delimiter at the end nothing is left to hash, and the whole name falls on the cell
    // of its last beginning.
    words ^= name.empty() ? 0 : hash(name);
    Raise(words, WholeName);
    if (!country.empty()) {
        // An extra cell: the country is not mixed into `words`, so the name can also be found
        // without it.
        Raise(words ^ hash(country), unt::gcNameMatchesCountry);
    }
    return count;
}

bool bloom_filter_t::check_country_abbrev(std::string_view name, std::string_view abbreviation) {
    // The table must stay sorted by bytes, compared as unsigned: names that begin with \xEF come
    // after "WALES".
    const auto country = std::ranges::lower_bound(cCountries, name, {}, &Country_t::name);
    return country != std::end(cCountries) && country->name == name &&
           country->abbreviation == abbreviation;
}

unt::Table_t bloom_filter_t::to_file(Output_t& out) const {
    // The position must be taken before the cells are appended. The flags hold the number of bits
    // less one, 16 for 17 bits.
    const unt::Table_t filter{.ofs = out.Position(),
                              .sz = static_cast<std::uint32_t>(mCells.size()),
                              .flags = mHashBits - 1};
    out.Append(mCells);
    return filter;
}

}  // namespace mdr
