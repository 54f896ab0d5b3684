/*
 * Orders and searches texts by the weights of a sort table, and finds the base characters of
 * single-byte tables. A comparison goes level by level: two WeightReader_t hand out weights,
 * CompareWeights() draws from both in step, and the next level is asked when this one finds no
 * difference. Where the table can't decide, the bytes do. The search repeats that comparison from
 * one character after another. Base characters go the other way, from a weight back to the lowest
 * byte that has it.
 */
#include "UNT/core/text/collation.h"

#include <algorithm>
#include <string>

#include "UNT/core/text/characters.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/text/sort_table.h"

namespace unt {

namespace {

using Srt_t = MDB_srt_wa_tag_type;

// In the order in which the level compares them.
Status_t ReadWeights(const Srt_t& srt, std::string_view text, unsigned level,
                     SortCharacter_t& character) {
    UNT_TRY(move_next_char(srt, text, character, level));
    // The reader walks the characters of a backward level from last to first; turning the weights
    // within each one as well reverses the whole sequence.
    if (srt.IsBackward(level)) {
        std::ranges::reverse(std::span(character.weights).first(character.weight_count));
    }
    return Status_t::Ok;
}

// Hands out the weights of a text at one level; on a backward level from its last compared
// character to its first.
class WeightReader_t {
public:
    WeightReader_t(const Srt_t& srt, std::string_view text, std::size_t length, unsigned level)
        : mSrt(srt), mText(text), mLevel(level), mIsBackward(srt.IsBackward(level)) {
        mAt = mIsBackward ? mdb_chr_strbytes(srt, text, length) : 0;
        mEnd = mIsBackward ? 0 : text.size();
        // The shortcut for plain bytes steps forward, so a backward level has to do without it.
        mPlain = mIsBackward ? nullptr : srt.plain.get();
    }

    bool IsAtEnd() const { return mAt == mEnd && mNext == mCharacter.weight_count; }
    bool HasFailed() const { return mHasFailed; }

    // 0 when none is left. `ignored` counts the characters before it that have no weight.
    std::uint16_t Next(std::size_t& ignored) {
        // A character with several weights is used up first. After that, characters are entered
        // until one has a weight, and each without one adds to `ignored`.
        if (mNext < mCharacter.weight_count) {
            return mCharacter.weights[mNext++];
        }
        for (; mAt != mEnd; ++ignored) {
            if (const std::uint16_t weight = EnterCharacter(); weight != 0) {
                return weight;
            }
        }
        return 0;
    }

private:
    // Answers its first weight, if it has any.
    std::uint16_t EnterCharacter() {
        if (mPlain) {
            // A plain byte leaves mCharacter and mNext alone. Both are used up by then, so
            // IsAtEnd() still holds true at the end of the text.
            if (const std::uint8_t byte = mText[mAt]; mPlain->is_plain[byte]) {
                ++mAt;
                return mPlain->by_level[mLevel][byte];
            }
        }
        return EnterCharacterOfFile();
    }

    std::uint16_t EnterCharacterOfFile();

    const Srt_t& mSrt;
    std::string_view mText;
    unsigned mLevel;
    bool mIsBackward;
    const PlainWeights_t* mPlain;
    // Forward, mAt is where the next character begins; backward, it is where the next one to read
    // ends.
    std::size_t mAt, mEnd;
    SortCharacter_t mCharacter;
    std::uint8_t mNext = 0;
    bool mHasFailed = false;
};

std::uint16_t WeightReader_t::EnterCharacterOfFile() {
    const std::size_t start = mIsBackward ? mdb_move_prev_char(mSrt, mText, mAt) : mAt;
    if (ReadWeights(mSrt, mText.substr(start), mLevel, mCharacter) == Status_t::Ok) {
        mAt = mIsBackward ? start : start + mCharacter.size;
    } else {
        // Jumping to the end stops the loops of the callers, and the flag makes srt_strncmp_lvls()
        // discard the order they came to.
        mHasFailed = true;
        mCharacter = {};
        mAt = mEnd;
    }
    // The first weight is handed out right here, so Next() goes on with the second. A character
    // without weights answers the 0 that its array was filled with.
    mNext = std::min<std::uint8_t>(mCharacter.weight_count, 1);
    return mCharacter.weights[0];
}

int CompareWeights(WeightReader_t& left, WeightReader_t& right, std::size_t length) {
    while (length > 0) {
        // The longer text is the later one, even when the level ignores all its rest.
        if (left.IsAtEnd() || right.IsAtEnd()) {
            // If just the left text has ended this is 0 - 1 = -1, and if both have, 0.
            return right.IsAtEnd() - left.IsAtEnd();
        }
        std::size_t leftIgnored = 0;
        std::size_t rightIgnored = 0;
        const std::uint16_t leftWeight = left.Next(leftIgnored);
        const std::uint16_t rightWeight = right.Next(rightIgnored);
        if (leftWeight != rightWeight) {
            // With length 1, and 1 and 2 characters ignored, both weights lie past the compared
            // part and the texts count as equal. A text that has run out of weights gives 0 and so
            // sorts first.
            const bool bothLieBeyond = std::min(leftIgnored, rightIgnored) >= length;
            return bothLieBeyond ? 0 : leftWeight < rightWeight ? -1 : 1;
        }
        // Two ignored characters and one weight take 3 from the length. The min() keeps it from
        // wrapping below 0.
        length -= std::min(length, leftIgnored + 1);
    }
    return 0;
}

// Nothing when the table can't decide.
std::optional<int> srt_strncmp_lvls(const Srt_t& srt, std::string_view left, std::string_view right,
                                    std::size_t length, unsigned lastLevel) {
    const unsigned lastInTable = std::min({lastLevel, srt.HighestLevel(), gcSortLevelCount - 1});
    for (unsigned level = 0; level <= lastInTable; ++level) {
        WeightReader_t leftReader(srt, left, length, level);
        WeightReader_t rightReader(srt, right, length, level);
        const int order = CompareWeights(leftReader, rightReader, length);
        // Tested before the order, which means nothing once a reader was cut short. A difference
        // found ahead of the unreadable character still counts, as the reader doesn't get that
        // far.
        if (leftReader.HasFailed() || rightReader.HasFailed()) {
            return std::nullopt;
        }
        if (order != 0) {
            return order;
        }
    }
    return lastLevel > srt.HighestLevel() ? std::nullopt : std::optional(0);
}

std::size_t CharactersCovering(const Srt_t& srt, std::string_view text, std::size_t elements) {
    std::size_t count = 0;
    SortCharacter_t character;
    for (; elements > 0 && move_next_char(srt, text, character) == Status_t::Ok; ++count) {
        // An expansion that reaches past the wanted elements counts as a whole character: for 3
        // elements, characters of 1 and 3 elements give 2 characters.
        elements -= std::min<std::size_t>(elements, character.elements);
        text.remove_prefix(character.size);
    }
    return count;
}

bool HasBaseCharacters(const Srt_t& srt) {
    return srt.IsOpen() && srt.Mode() == SortMode_t::SingleByte;
}

// As the record holds it, whatever the character's flags make of it.
std::optional<std::uint16_t> StoredPrimaryWeight(const Srt_t& srt, std::uint8_t byte) {
    if (srt.plain && srt.plain->is_plain[byte]) {
        return srt.plain->by_level[0][byte];
    }
    mdb_srt_ndx_tbl_entry_type entry;
    std::uint16_t weight = 0;
    const bool isRead = mdb_chr_get_ndx_info(srt, entry, byte) == Status_t::Ok &&
                        mdb_chr_get_lvl_weight(srt, entry.weights_pos, 0, weight) == Status_t::Ok;
    return isRead ? std::optional(weight) : std::nullopt;
}

char LowestByteOfWeight(const Srt_t& srt, std::uint16_t weight, std::uint8_t otherwise) {
    // Searches upwards and stops before the character itself, so the answer is never a higher
    // byte. Byte 0 is left out because it ends a text, and bytes without a readable entry match no
    // weight.
    for (std::uint8_t byte = 1; byte < otherwise; ++byte) {
        // In labels these two stand for a blank, and must not take its place.
        const bool isAbbreviationMark = byte == 0x1E || byte == 0x1F;
        if (!isAbbreviationMark && StoredPrimaryWeight(srt, byte) == weight) {
            return static_cast<char>(byte);
        }
    }
    return static_cast<char>(otherwise);
}

bool Expands(const Srt_t& srt, std::uint8_t byte) {
    mdb_srt_ndx_tbl_entry_type entry;
    return mdb_chr_get_ndx_info(srt, entry, byte) == Status_t::Ok && entry.ElementCount() > 1;
}

void AppendBaseCharacters(const Srt_t& srt, char character, std::string& base) {
    SortCharacter_t expansion;
    // The text handed over is one byte long, so no contraction can form and the weights are those
    // of this character alone. If they can't be read, the character is appended unchanged.
    if (!Expands(srt, character) ||
        move_next_char(srt, {&character, 1}, expansion, 0) != Status_t::Ok) {
        base += MDB_chr_get_base_char(srt, character);
        return;
    }
    for (const std::uint16_t weight : std::span(expansion.weights).first(expansion.weight_count)) {
        base += LowestByteOfWeight(srt, weight, character);
    }
}

}  // namespace

int mdb_chr_strncmp_lvls(const Srt_t& srt, std::string_view left, std::string_view right,
                         std::size_t length, unsigned level) {
    if (srt.IsOpen()) {
        if (const auto order = srt_strncmp_lvls(srt, left, right, length, level)) {
            return *order;
        }
    }
    // compare() may give any number below or above 0, so it is cut down to the promised -1, 0 or
    // 1.
    return std::clamp(left.substr(0, length).compare(right.substr(0, length)), -1, 1);
}

int mdb_chr_strncmp_cp(const Srt_t& srt, std::string_view left, std::uint16_t leftCodePage,
                       std::string_view right, std::uint16_t rightCodePage, std::size_t length,
                       unsigned level) {
    // Swapping the texts gives -1 again, so for different code pages the answer tells that they
    // differ, not which comes first.
    return leftCodePage == rightCodePage ? mdb_chr_strncmp_lvls(srt, left, right, length, level)
                                         : -1;
}

std::optional<TextMatch_t> srt_strstr(const Srt_t& srt, std::string_view text,
                                      std::string_view pattern, unsigned level) {
    const std::size_t inText = MDB_chr_coll_elem_cnt(srt, text);
    const std::size_t inPattern = MDB_chr_coll_elem_cnt(srt, pattern);
    if (inPattern == 0 && !pattern.empty()) {  // it can't be read
        return std::nullopt;
    }
    std::string_view rest = text;
    // `i` counts characters but the limit counts elements, so with expansions the loop may go on
    // after the rest is empty; skipping then leaves it empty. An empty pattern matches at once,
    // with 0 characters.
    for (std::size_t i = 0; i + inPattern <= inText; ++i) {
        if (mdb_chr_strncmp_lvls(srt, rest, pattern, inPattern, level) == 0) {
            return TextMatch_t{text.size() - rest.size(), i,
                               CharactersCovering(srt, rest, inPattern)};
        }
        rest = mdb_skip_chars(srt, rest, 1);
    }
    return std::nullopt;
}

char MDB_chr_get_base_char(const Srt_t& srt, char character) {
    const std::uint8_t byte = character;
    const bool isOwnBase = byte < ' ' || (srt.code_page == gcCodePageLatin1 && byte <= 'Z');
    // For a character that expands, the level 0 weight is the number of its expansion, so looking
    // for a byte with the same weight would make no sense. The table must be known to be open
    // before Expands() reads it.
    if (isOwnBase || !HasBaseCharacters(srt) || Expands(srt, byte)) {
        return character;
    }
    const auto weight = StoredPrimaryWeight(srt, byte);
    return weight ? LowestByteOfWeight(srt, *weight, byte) : character;
}

void MDB_chr_get_base_str(const Srt_t& srt, std::string_view text, std::span<char> buffer) {
    std::string base;
    if (HasBaseCharacters(srt)) {
        for (const char character : text.substr(0, buffer.size())) {
            AppendBaseCharacters(srt, character, base);
        }
    } else {
        base = text;
    }
    // The result is complete in its own string by now, so the text may itself lie in this buffer.
    // Clearing first leaves zeros behind a shorter result.
    std::ranges::fill(buffer, '\0');
    PutText(buffer, base);
}

void MDB_chr_weights_init(MDB_chr_weights_str_type& weights, std::size_t capacity) {
    weights = {};
    weights.weights.reserve(capacity);
    weights.indexes.reserve(capacity);
}

Status_t MDB_chr_weights_fetch(const Srt_t& srt, std::string_view text, unsigned level,
                               MDB_chr_weights_str_type& out) {
    // Clearing keeps the memory, so a structure used again need not allocate anew. After a failure
    // it holds the weights of the characters before the unreadable one.
    out.weights.clear();
    out.indexes.clear();
    out.is_backward = srt.IsBackward(level);
    for (std::uint8_t index = 0; !text.empty(); ++index) {
        SortCharacter_t character;
        UNT_TRY(ReadWeights(srt, text, level, character));
        out.weights.insert(out.weights.end(), character.weights.begin(),
                           character.weights.begin() + character.weight_count);
        // Gives the weights just added the number of their character: if character 2 takes the
        // count from 3 to 5, places 3 and 4 become 2. A character without weights leaves no trace
        // but a gap in the numbers.
        out.indexes.resize(out.weights.size(), index);
        text.remove_prefix(character.size);
    }
    return Status_t::Ok;
}

}  // namespace unt
