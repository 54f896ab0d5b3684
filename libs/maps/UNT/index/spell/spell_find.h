#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "UNT/core/text/srt_work_area.h"
#include "UNT/index/record_run.h"

// Find as you type. Every kind of place is searched alike: "nearest" puts a state of the caller's
// on an entry near the typed text, and "next" and "previous" move it on, name by name. Those two
// never wrap, and at the end they answer NotFound and stay where they are.
//
// Texts and names are narrow, in the code page of the index or tile. Start with cities.h.
namespace unt {

// With BE typed:
enum class SpellMode_t {
    Nearest,         // where BE stands or would stand
    NextPrefix,      // behind all that begin with BE, but among those that begin with B
    PreviousPrefix,  // before all that begin with BE, on the first of those that begin with BD
    MatchesOnly,     // the first that begins with BE; steps end with the last
};

// Bits of `flags`, above the two of the mode.
namespace spell_flag {
inline constexpr std::uint32_t gcMode = 0x3;
inline constexpr std::uint32_t gcLastOfPrefix = 0x4;  // not the first of those that begin alike
inline constexpr std::uint32_t gcWrap = 0x8;          // the nearest search goes round at the ends
inline constexpr std::uint32_t gcUserLanguage = 0x1000000;
inline constexpr std::uint32_t gcOnlyNdxFlag = 0x2000000;  // both: as if neither
inline constexpr std::uint32_t gcNoNdxFlag = 0x4000000;
inline constexpr std::uint32_t gcWithStreets = 0x10000000;
inline constexpr std::uint32_t gcNameOnce = 0x20000000;  // of features
}  // namespace spell_flag

struct SpellState_t {
    std::uint8_t txt_elem_cnt = 0;  // the caller's: MDB_chr_coll_elem_cnt() of the typed text
    std::uint32_t flags = 0;

    std::string name;
    std::int32_t cur_pos = 0;  // in the searched table, from 0
    RecordRun_t matches;       // places that begin with the text; steps of MatchesOnly stay there

    SpellMode_t Mode() const { return static_cast<SpellMode_t>(flags & spell_flag::gcMode); }
    bool Has(std::uint32_t flag) const { return (flags & flag) != 0; }
};

// Records of the table of maps. An empty list stands for all.
using MapList_t = std::vector<std::uint32_t>;
bool IsListed(std::span<const std::uint32_t> maps, std::uint32_t map);

// The rest is what the searches are built of.

// The text without what is too long, and without the byte 1 that some callers end it with.
std::string_view TypedText(std::string_view text);

struct PrefixCache_t;

// The part of a text that names are found by: the characters that count at the first level.
struct SoughtText_t {
    SoughtText_t(const MDB_srt_wa_tag_type& srt, std::string_view text);

    std::string text;
    std::size_t length = 0;  // in collation elements
    bool is_readable = true;

private:
    explicit SoughtText_t(std::string unreadable)
        : text(std::move(unreadable)), is_readable(false) {}
};

// A sorted list of names, whose places count from 1. Each kind of search says how its entries are
// read and which it wants; the walks are the same for all. Entries whose names can't be read,
// because their map is damaged, are passed over.
class NameWalk_t {
public:
    virtual ~NameWalk_t() = default;

    // The entries that begin with the first `length` collation elements of the text. Characters
    // that the first level ignores don't count on either side.
    Status_t FindPrefix(RecordRun_t within, std::string_view text, std::size_t length,
                        RecordRun_t& found);

    // Keeps of `range` what the mode lets a nearest search reach; NotFound when that is nothing.
    // The answer is noted in the cache, and with `reuse` taken from there.
    Status_t NarrowToMode(std::string_view text, RecordRun_t& range, PrefixCache_t* cache = nullptr,
                          bool reuse = false);

    // Finds where the text stands in `range`, and how many entries begin with it.
    Status_t Locate(std::string_view text, RecordRun_t range, std::uint32_t& place,
                    std::uint32_t& matchCount);
    // The place that the mode means, seen from where the text stands.
    std::uint32_t MovedByMode(RecordRun_t range, std::uint32_t place,
                              std::uint32_t matchCount) const;
    // Moves `place` to the wanted entry that the flags mean.
    Status_t Settle(RecordRun_t range, std::uint32_t& place);
    // Locates the text, moves as the mode means, and settles on a wanted entry.
    Status_t Nearest(std::string_view text, RecordRun_t range, std::uint32_t& place,
                     std::uint32_t& matchCount);

    // The first wanted entry beyond `current`.
    Status_t Step(RecordRun_t range, RecordRun_t current, bool forward, std::uint32_t& place);

protected:
    // The state must outlive the walk.
    NameWalk_t(const MDB_srt_wa_tag_type& srt, SpellState_t& state, bool wraps)
        : mSrt(srt), mState(state), mWraps(wraps) {}

    // Some searches have three bits for what to do at the ends, of which one value means to wrap.
    static bool WrapsByValue(const SpellState_t& state) { return Bits(state.flags, 3, 3) == 1; }

    // The entry's text in the form that the list is sorted by.
    virtual Status_t ReadKey(std::uint32_t place, std::string& key) = 0;
    // Makes NotFound of a failure that is to be passed over.
    virtual Status_t PassingOver(Status_t status) { return status; }
    virtual bool NamesLieInMaps() const { return false; }
    virtual Status_t IsWanted(std::uint32_t /*place*/, bool& answer) {
        answer = true;
        return Status_t::Ok;
    }
    // May make `hint` smaller.
    virtual Status_t Narrow(std::string_view /*text*/, std::size_t /*length*/,
                            RecordRun_t& /*hint*/) {
        return Status_t::Ok;
    }
    // Asked once by a nearest search, and at every sixteenth entry of a walk.
    virtual Status_t Progress() = 0;
    // The first wanted entry of the run, or the last.
    virtual Status_t Seek(RecordRun_t run, bool forward, std::uint32_t& place);

    Status_t ProgressAt(std::uint32_t place) { return place % 16 == 1 ? Progress() : Status_t::Ok; }

private:
    std::size_t TypedLength(std::string_view text, const SoughtText_t& sought) const;
    std::uint32_t Clamped(RecordRun_t range, std::uint32_t place) const;
    Status_t SeekReadable(RecordRun_t run, bool forward, std::uint32_t& place);
    Status_t SeekBeyond(RecordRun_t range, RecordRun_t current, bool forward, std::uint32_t& place);
    Status_t MoveToEndOfPrefix(RecordRun_t range, std::uint32_t& place);

    const MDB_srt_wa_tag_type& mSrt;
    SpellState_t& mState;
    bool mWraps;
    std::size_t mTypedLength = 0;
    std::string mKey;
};

}  // namespace unt
