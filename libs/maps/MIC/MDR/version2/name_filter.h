#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "MIC/MDR/output.h"

namespace mdr {

// A Bloom filter of names, by which a search knows early that nothing is called like that. Looking
// up is the engine's: UNT/core/lookup/name_filter.h.
//
// A name is the hashes of its words, combined one by one. So the filter also knows the words with
// which a name begins, and the name together with its country.
class bloom_filter_t {
public:
    // The characters that part words.
    static constexpr std::string_view m_delim_str = ", -'/.&\\\"";

    static constexpr unsigned long get_default_city_mask_sz() { return 23; }
    static constexpr unsigned long get_default_state_mask_sz() { return 17; }
    static constexpr unsigned long get_default_cntry_mask_sz() { return 17; }

    // With 0 as many bits as for cities. Each more doubles the filter, which begins with a byte.
    // Throws Exception_t above 32.
    explicit bloom_filter_t(unsigned long hashBits);

    std::uint32_t hash(std::string_view text) const;

    // Adds a name as it is written and without its hyphens and apostrophes, so that "Saint-Jean"
    // is found as one word and as two. Answers the number of its words, empty ones included.
    std::size_t process_string(std::string_view name, std::string_view country);
    // Adds a name only as it is written.
    std::size_t process_string_ex(std::string_view name, std::string_view country);

    // Whether a country is known by this name, in capitals, and has this code of three letters.
    static bool check_country_abbrev(std::string_view name, std::string_view abbreviation);

    unt::Table_t to_file(Output_t& out) const;
    const std::vector<std::uint8_t>& Cells() const { return mCells; }

private:
    void Raise(std::uint32_t hash, std::uint8_t bits);

    unsigned mHashBits;
    std::vector<std::uint8_t> mCells;
};

}  // namespace mdr
