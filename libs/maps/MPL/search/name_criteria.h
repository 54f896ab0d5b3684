#pragma once

#include <cstdint>
#include <string>

namespace unt {
struct MDB_srt_wa_tag_type;
struct SpellState_t;
}  // namespace unt

// Every search has three types: the criteria, which say what the user asked for; the search, which
// is the engine's state between two results; and what is found. A search owns a copy of all that it
// needs, so the criteria may be temporary, and each copy of an iterator goes on by itself.
namespace mpl {

// The engine's flags (UNT/index/spell/spell_find.h).
using SearchType_t = std::uint32_t;
inline constexpr SearchType_t gcFromNearestName = 0;  // and on to the end of the list
inline constexpr SearchType_t gcOnlyMatchingNames = 3;

// The beginning of a name, as it was typed. It is kept in capitals and in the encoding of the map
// or index, and cut to the longest name that those can have. No other spelling of it is tried, such
// as ST for SAINT.
class NameCriteria_t {
public:
    NameCriteria_t(const std::wstring& text, unsigned int encoding, SearchType_t type);

    const std::string& Name() const { return mName; }
    void Name(const std::wstring& text);  // leaves its case as it is

    // Tells the engine's state the search type and the length of the name.
    void PutInto(unt::SpellState_t& state, const unt::MDB_srt_wa_tag_type& order) const;

private:
    std::string mName;
    unsigned int mEncoding;
    SearchType_t mType;
};

}  // namespace mpl
