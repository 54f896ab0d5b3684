/*
 * Finds the codes that tell apart the prefixes and suffixes of streets with one body, and keeps
 * them in a compact form until the new table can be laid out. StreetCoder_t::ForEach collects
 * neighbouring streets with like bodies into mGroup, and CodeGroup sorts, codes and marks them
 * before they are handed on. CodedStreets_t packs what it is given into a row of bytes and notes
 * the highest codes. Its layout is therefore right only after the last Add, and the streets can be
 * taken back only from the start and in the same order.
 */
#include "MIC/MDR/address/street_codes.h"

#include <algorithm>
#include <bit>
#include <tuple>

#include "MIC/MDR/address/street_writer.h"
#include "UNT/core/text/collation.h"

namespace mdr {
namespace {

constexpr unsigned cAllLevels = 255;

bool HaveOneName(const Street_t& a, const Street_t& b) {
    // The label decides if the first street has one. Without it, all three parts of the name have
    // to match.
    const bool areAlike =
        a.record.mdr_lbl != unt::gcNone
            ? a.record.mdr_lbl == b.record.mdr_lbl
            : std::tie(a.body, a.prefix, a.suffix) == std::tie(b.body, b.prefix, b.suffix);
    return areAlike && a.record.pfx_len == b.record.pfx_len;
}

}  // namespace

StreetCoder_t::StreetCoder_t(Source_t& source, unt::PlaceKind_t kind)
    : mSource(source), mLayout(LayoutOfFullRecords(source, kind)) {
    mList.place.csc_kind = kind;
}

Street_t StreetCoder_t::Read(std::uint32_t number) {
    Street_t street{number};
    Check(MDB_mdr_get_lloc_rec(mSource, mList, number, street.record));
    const auto read = [&](std::string& name, std::uint32_t form) {
        Check(ReadName(mSource, unt::TrimmedStreet_t{street.record}, name, form));
    };
    read(street.body, unt::street_form::gcBody);
    // With codes and a label, nothing needs the prefix and suffix as text: the codes are copied
    // from the record, and names are compared by label.
    if (!HasCodes() || street.record.mdr_lbl == unt::gcNone) {
        read(street.prefix, unt::street_form::gcPrefix);
        read(street.suffix, unt::street_form::gcSuffix);
    }
    return street;
}

int StreetCoder_t::Compare(const std::string& a, const std::string& b, unsigned level) const {
    return mdb_chr_strncmp_lvls(mSource.srt_wa, a, b, unt::gcWholeTexts, level);
}

// Without codes, a group is gathered at level 0 and may hold several spellings of a body, which
// CodeGroup separates at all levels.
bool StreetCoder_t::AreAlike(const Street_t& a, const Street_t& b) const {
    return Compare(a.body, b.body, HasCodes() ? cAllLevels : 0) == 0;
}

// Orders the group by the spelling of the bodies, and codes each spelling by itself.
void StreetCoder_t::CodeGroup() {
    const auto isBefore = [&](const Street_t& a, const Street_t& b) {
        return Compare(a.body, b.body, cAllLevels) < 0;
    };
    // The sort is stable, so streets with equal bodies stay in the order of the source. With
    // codes, the bodies of a group are already equal at all levels.
    if (mGroup.size() > 1 && !HasCodes()) {
        std::ranges::stable_sort(mGroup, isBefore);
    }
    for (auto first = mGroup.begin(); first != mGroup.end();) {
        // The group is in order, so the first body that sorts after this one ends the run.
        const auto end = std::find_if(
            first, mGroup.end(), [&](const Street_t& street) { return isBefore(*first, street); });
        first->begins_body = true;
        CodeParts({first, end});
        first = end;
    }
    for (std::size_t i = 0; i < mGroup.size(); ++i) {
        mGroup[i].begins_name = i == 0 || !HaveOneName(mGroup[i - 1], mGroup[i]);
    }
}

void StreetCoder_t::CodeParts(std::span<Street_t> streets) const {
    if (!HasCodes()) {
        CodePart(streets, &Street_t::prefix, &Street_t::prefix_code);
        CodePart(streets, &Street_t::suffix, &Street_t::suffix_code);
        return;
    }
    for (Street_t& street : streets) {
        street.prefix_code = street.record.ext_lo;
        street.suffix_code = street.record.ext_hi;
    }
}

// A code is the place of the part among the different ones.
void StreetCoder_t::CodePart(std::span<Street_t> streets, std::string Street_t::*part,
                             std::uint32_t Street_t::*code) const {
    // A lone street keeps the code 0 that it began with, which is also what the search below would
    // give.
    if (streets.size() == 1) {
        return;
    }
    const auto isBefore = [&](const std::string* a, const std::string* b) {
        return Compare(*a, *b, cAllLevels) < 0;
    };
    // Pointers spare copies of the texts. They stay valid because only the codes of the streets
    // change here.
    std::vector<const std::string*> parts;
    for (const Street_t& street : streets) {
        parts.push_back(&(street.*part));
    }
    std::ranges::sort(parts, isBefore);
    // In sorted order the second is never before the first, so "not before" means equal. Parts
    // Avenue, Road, Avenue leave two entries and get the codes 0, 1, 0.
    const auto areAlike = [&](const std::string* a, const std::string* b) {
        return !isBefore(a, b);
    };
    parts.erase(std::ranges::unique(parts, areAlike).begin(), parts.end());
    for (Street_t& street : streets) {
        const auto found = std::ranges::lower_bound(parts, &(street.*part), isBefore);
        street.*code = static_cast<std::uint32_t>(found - parts.begin());
    }
}

// The order is nearly that of the source, so the distance from the street before is small.
void CodedStreets_t::Add(const Street_t& street) {
    const bool goesBack = street.number < mLast;
    const std::uint64_t distance = goesBack ? mLast - street.number : street.number - mLast;
    mLast = street.number;
    // The lowest bit holds the direction: from street 10 to 13 gives 6, and from 13 back to 11
    // gives 5.
    Put(distance << 1 | goesBack);
    // The two marks share a number with the prefix code: code 3 with both marks gives 15. Take has
    // to read the three numbers in this order.
    Put(std::uint64_t{street.prefix_code} << 2 | street.begins_body << 1 | street.begins_name);
    Put(street.suffix_code);
    // One more than the highest code, so these stay 0 only if no street was added.
    mPrefixes = std::max(mPrefixes, street.prefix_code + 1);
    mSuffixes = std::max(mSuffixes, street.suffix_code + 1);
}

Street_t CodedStreets_t::Take(std::size_t& at, std::uint32_t numberBefore) const {
    const std::uint64_t step = TakeNumber(at);
    const std::uint64_t prefix = TakeNumber(at);
    const auto distance = static_cast<std::uint32_t>(step >> 1);
    Street_t street{(step & 1) != 0 ? numberBefore - distance : numberBefore + distance};
    street.prefix_code = static_cast<std::uint32_t>(prefix >> 2);
    street.begins_body = (prefix & 2) != 0;
    street.begins_name = (prefix & 1) != 0;
    street.suffix_code = static_cast<std::uint32_t>(TakeNumber(at));
    return street;
}

// Beside the codes stands the mark that begins a body.
unt::StreetLayout_t CodedStreets_t::GetBodyFlagsFieldSize(unt::StreetLayout_t layout) const {
    // Three prefixes take 2 bits and five suffixes take 3. Dividing by 8 and adding 1 always
    // leaves a bit for the mark: 7 bits of codes fit in 1 byte, but 8 need 2.
    layout.prefix_bits = std::bit_width(mPrefixes);
    layout.code_bytes = (layout.prefix_bits + std::bit_width(mSuffixes)) / 8 + 1;
    Check(layout.code_bytes <= 4, L"a street has too many prefixes or suffixes");
    return layout;
}

// Seven bits to a byte, the lowest first. Only the last byte has its top bit clear.
void CodedStreets_t::Put(std::uint64_t value) {
    // The value 300 becomes the bytes 0xAC and 0x02, and 0 still takes one byte.
    for (; value > 0x7F; value >>= 7) {
        mBytes.push_back(static_cast<std::uint8_t>(value | 0x80));
    }
    mBytes.push_back(static_cast<std::uint8_t>(value));
}

// Moves `at` behind the number, so that the next call reads the next one. For 0xAC and 0x02 it
// adds 44 and 2 << 7, which is 300.
std::uint64_t CodedStreets_t::TakeNumber(std::size_t& at) const {
    std::uint64_t value = 0;
    for (unsigned shift = 0;; shift += 7) {
        const std::uint8_t byte = mBytes[at++];
        value |= std::uint64_t{byte & 0x7Fu} << shift;
        if (byte <= 0x7F) {
            return value;
        }
    }
}

}  // namespace mdr
