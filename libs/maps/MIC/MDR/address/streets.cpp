#include "MIC/MDR/address/streets.h"

#include <algorithm>
#include <bit>
#include <string>
#include <tuple>
#include <utility>

#include "UNT/core/text/collation.h"
#include "UNT/index/file/street_lists.h"
#include "UNT/index/record_reader.h"

namespace mdr {
namespace {

using enum unt::PlaceKind_t;

constexpr unsigned cAllLevels = 255;
constexpr unsigned cAcceleratorKey = 4;

// A street on its way into the new table.
struct Street_t {
    std::uint32_t number = 0;  // in the source
    unt::MDB_mdr_ustreet_type record = {};
    std::string body = {}, prefix = {}, suffix = {};

    // Codes tell apart the prefixes, and the suffixes, that occur with one body.
    std::uint32_t prefix_code = 0, suffix_code = 0;
    bool begins_body = false;
    bool begins_name = false;

    bool HasNameOf(const Street_t& other) const {
        const bool isAlike = record.mdr_lbl != unt::gcNone
                                 ? record.mdr_lbl == other.record.mdr_lbl
                                 : std::tie(body, prefix, suffix) ==
                                       std::tie(other.body, other.prefix, other.suffix);
        return isAlike && record.pfx_len == other.record.pfx_len;
    }
};

// Brings the kept streets of a table into the order of the new one, and finds their codes. An index
// that has codes keeps them; otherwise the streets whose bodies sort alike are coded together.
class StreetCoder_t {
public:
    StreetCoder_t(Source_t& source, unt::PlaceKind_t kind) : mSource(source) {
        mList.place.csc_kind = kind;
        const unt::PlaceKind_t fullKind = KindOfFullRecords(source, kind);
        const std::uint32_t flags = StreetTable(source, fullKind).flags;
        mLayout = fullKind == None ? unt::StreetLayout(flags) : unt::LlocLayout(flags);
    }

    // Of the records that it reads.
    const unt::StreetLayout_t& Layout() const { return mLayout; }
    bool HasCodes() const { return mLayout.code_bytes != 0; }

    // `use` gets each street, and whether it is the first of a place.
    template <typename Use>
    void ForEach(const PlaceLists_t& lists, Use use) {
        auto nextPlace = lists.Starts().begin();
        bool beginsPlace = true;
        const auto finish = [&] {
            Close();
            for (const Street_t& street : mGroup) {
                use(street, beginsPlace);
                beginsPlace = false;
            }
            mGroup.clear();
        };
        lists.Records().ForEach([&](std::uint32_t number) {
            Street_t street = Read(number);
            const auto place = std::find_if(nextPlace, lists.Starts().end(),
                                            [&](std::uint32_t start) { return start > number; });
            const bool isOther = place != nextPlace;
            nextPlace = place;
            if (!mGroup.empty() && (isOther || !AreAlike(mGroup.back(), street))) {
                finish();
            }
            beginsPlace = beginsPlace || isOther;
            mGroup.push_back(std::move(street));
        });
        finish();
    }

private:
    Street_t Read(std::uint32_t number) {
        Street_t street{number};
        Check(MDB_mdr_get_lloc_rec(mSource, mList, number, street.record));
        const auto read = [&](std::string& name, std::uint32_t form) {
            Check(ReadName(mSource, unt::TrimmedStreet_t{street.record}, name, form));
        };
        read(street.body, unt::street_form::gcBody);
        if (!HasCodes() || street.record.mdr_lbl == unt::gcNone) {
            read(street.prefix, unt::street_form::gcPrefix);
            read(street.suffix, unt::street_form::gcSuffix);
        }
        return street;
    }

    int Compare(const std::string& a, const std::string& b, unsigned level) const {
        return mdb_chr_strncmp_lvls(mSource.srt_wa, a, b, unt::gcWholeTexts, level);
    }
    bool AreAlike(const Street_t& a, const Street_t& b) const {
        return Compare(a.body, b.body, HasCodes() ? cAllLevels : 0) == 0;
    }

    // Orders the group by the spelling of the bodies, and codes each spelling by itself.
    void Close() {
        const auto isBefore = [&](const Street_t& a, const Street_t& b) {
            return Compare(a.body, b.body, cAllLevels) < 0;
        };
        if (mGroup.size() > 1 && !HasCodes()) {
            std::ranges::stable_sort(mGroup, isBefore);
        }
        for (auto first = mGroup.begin(); first != mGroup.end();) {
            const auto end = std::find_if(first, mGroup.end(), [&](const Street_t& street) {
                return isBefore(*first, street);
            });
            first->begins_body = true;
            CodeParts({first, end});
            first = end;
        }
        for (std::size_t i = 0; i < mGroup.size(); ++i) {
            mGroup[i].begins_name = i == 0 || !mGroup[i].HasNameOf(mGroup[i - 1]);
        }
    }

    void CodeParts(std::span<Street_t> streets) const {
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

    // The place of each part among the different ones.
    void CodePart(std::span<Street_t> streets, std::string Street_t::*part,
                  std::uint32_t Street_t::*code) const {
        if (streets.size() == 1) {
            return;
        }
        const auto isBefore = [&](const std::string* a, const std::string* b) {
            return Compare(*a, *b, cAllLevels) < 0;
        };
        std::vector<const std::string*> parts;
        for (const Street_t& street : streets) {
            parts.push_back(&(street.*part));
        }
        std::ranges::sort(parts, isBefore);
        const auto isSame = [&](const std::string* a, const std::string* b) {
            return !isBefore(a, b);
        };
        parts.erase(std::ranges::unique(parts, isSame).begin(), parts.end());
        for (Street_t& street : streets) {
            const auto found = std::ranges::lower_bound(parts, &(street.*part), isBefore);
            street.*code = static_cast<std::uint32_t>(found - parts.begin());
        }
    }

    Source_t& mSource;
    unt::StreetList_t mList;
    unt::StreetLayout_t mLayout;
    std::vector<Street_t> mGroup;
};

// What the new record holds beside the codes' layout.
struct NewStreet_t {
    std::uint32_t map = 0, label = 0, prefix_length = 0, codes = 0;
};

// The two kinds of tables say the same of their records with other bits.
struct FlagPlaces_t {
    std::uint32_t hasPrefixLength;
    unsigned codeBytes;
    unsigned prefixBits;
    unsigned accelerator;
};
constexpr FlagPlaces_t FlagPlacesOf(unt::PlaceKind_t kind) {
    return kind == None ? FlagPlaces_t{0x20, 6, 9, 2}
                        : FlagPlaces_t{0x4, 3, 6, kind == Country ? 18u : 13u};
}

class StreetWriter_t {
public:
    StreetWriter_t(Trim_t& trim, unt::PlaceKind_t kind, unt::StreetLayout_t layout)
        : mMaps(trim.maps),
          mLayout(layout),
          mFlags(FlagPlacesOf(kind)),
          mForm({
              {8 * trim.maps.Width(), &NewStreet_t::map},
              {24, &NewStreet_t::label, unt::street_flag::gcGroupBits},
              {layout.has_prefix_length ? 8u : 0, &NewStreet_t::prefix_length,
               mFlags.hasPrefixLength},
              {8 * layout.code_bytes, &NewStreet_t::codes,
               layout.code_bytes << mFlags.codeBytes | layout.prefix_bits << mFlags.prefixBits},
          }),
          mTable(trim.out) {}

    void Write(const Street_t& street) {
        const std::uint64_t parts =
            std::uint64_t{street.suffix_code} << mLayout.prefix_bits | street.prefix_code;
        Check(street.prefix_code >> mLayout.prefix_bits == 0 && parts >> 31 == 0,
              L"a street has too many prefixes or suffixes");
        mForm.Write({.map = mMaps.Renumber(street.record.map_rnum),
                     .label = unt::TileLabel(street.record.lbl_ref) | street.begins_name << 23,
                     .prefix_length = street.record.pfx_len,
                     .codes = static_cast<std::uint32_t>(parts) << 1 | street.begins_body},
                    mTable);
    }

    unt::Table_t Finish(std::uint32_t accelerator) {
        return mTable.Finish(mForm.Bytes(), mForm.Flags() | accelerator << mFlags.accelerator);
    }

private:
    const KeptMaps_t& mMaps;
    unt::StreetLayout_t mLayout;
    FlagPlaces_t mFlags;
    RecordForm_t<NewStreet_t> mForm;
    TableWriter_t mTable;
};

// Remembers the order and the codes of all streets until it is known how many bits the codes take:
// about three bytes for each.
class CodedStreets_t {
public:
    void Add(const Street_t& street) {
        const auto step = static_cast<std::int64_t>(street.number) - mLast;
        mLast = street.number;
        Put(static_cast<std::uint64_t>(step < 0 ? -step : step) << 1 | (step < 0));
        Put(std::uint64_t{street.prefix_code} << 2 | street.begins_body << 1 | street.begins_name);
        Put(street.suffix_code);
        mPrefixes = std::max(mPrefixes, street.prefix_code + 1);
        mSuffixes = std::max(mSuffixes, street.suffix_code + 1);
    }

    // Adds to the layout how the codes are stored.
    unt::StreetLayout_t GetBodyFlagsFieldSize(unt::StreetLayout_t layout) const {
        layout.prefix_bits = std::bit_width(mPrefixes);
        layout.code_bytes = (layout.prefix_bits + std::bit_width(mSuffixes)) / 8 + 1;
        Check(layout.code_bytes <= 4, L"a street has too many prefixes or suffixes");
        return layout;
    }

    template <typename Use>
    void ForEach(Use use) const {
        std::int64_t number = 0;
        for (std::size_t at = 0; at < mBytes.size();) {
            const std::uint64_t step = Take(at);
            number += (step & 1) != 0 ? -static_cast<std::int64_t>(step >> 1)
                                      : static_cast<std::int64_t>(step >> 1);
            Street_t street{static_cast<std::uint32_t>(number)};
            const std::uint64_t prefix = Take(at);
            street.prefix_code = static_cast<std::uint32_t>(prefix >> 2);
            street.begins_body = (prefix & 2) != 0;
            street.begins_name = (prefix & 1) != 0;
            street.suffix_code = static_cast<std::uint32_t>(Take(at));
            use(street);
        }
    }

private:
    // Seven bits to a byte, the lowest first. The last byte has its top bit clear.
    void Put(std::uint64_t value) {
        for (; value > 0x7F; value >>= 7) {
            mBytes.push_back(static_cast<std::uint8_t>(value | 0x80));
        }
        mBytes.push_back(static_cast<std::uint8_t>(value));
    }
    std::uint64_t Take(std::size_t& at) const {
        std::uint64_t value = 0;
        for (unsigned shift = 0;; shift += 7) {
            const std::uint8_t byte = mBytes[at++];
            value |= std::uint64_t{byte & 0x7Fu} << shift;
            if (byte <= 0x7F) {
                return value;
            }
        }
    }

    std::vector<std::uint8_t> mBytes;
    std::int64_t mLast = 0;
    std::uint32_t mPrefixes = 0, mSuffixes = 0;
};

// Only all names together tell how long the codes are.
unt::Table_t PackNewlyCodedStreets(Trim_t& trim, StreetCoder_t& coder, const PlaceLists_t& lists,
                                   AcceleratorEntries_t& entries) {
    CodedStreets_t streets;
    std::uint32_t count = 0;
    coder.ForEach(lists, [&](const Street_t& street, bool) {
        ++count;
        if (street.begins_body) {
            entries.Add(street.body, count);
        }
        streets.Add(street);
        trim.progress.UpdateCallback(trim.out.Position() + std::uint64_t{4} * count);
    });
    StreetWriter_t writer(trim, None, streets.GetBodyFlagsFieldSize(coder.Layout()));
    streets.ForEach([&](Street_t& street) {
        Check(MDB_mdr_get_street(trim.source, street.record, street.number));
        writer.Write(street);
    });
    return writer.Finish(trim.accelerators.Add(entries.Table()));
}

// The codes of places' lists are as long as those of all streets, unless they are carried over.
unt::StreetLayout_t LayoutOfLists(const Trim_t& trim, const StreetCoder_t& coder) {
    const unt::StreetLayout_t all = unt::StreetLayout(trim.index.streets.flags);
    unt::StreetLayout_t layout = coder.HasCodes() ? coder.Layout() : all;
    layout.has_prefix_length = coder.Layout().has_prefix_length || all.has_prefix_length;
    return layout;
}

unt::Table_t& NewStreetTable(NewIndex_t& index, unt::PlaceKind_t kind) {
    return kind == City      ? index.city_lloc
           : kind == State   ? index.state_lloc
           : kind == Country ? index.cntry_lloc
                             : index.streets;
}

}  // namespace

PlaceLists_t::PlaceLists_t(KeptRecords_t records, std::vector<std::uint32_t> starts)
    : mRecords(std::move(records)), mStarts(std::move(starts)) {
    std::ranges::sort(mStarts);
    mStarts.erase(std::ranges::unique(mStarts).begin(), mStarts.end());
    std::erase(mStarts, 0);
}

std::uint32_t PlaceLists_t::Find(std::uint32_t start) const {
    const auto next = std::ranges::upper_bound(mStarts, start);
    const std::uint32_t first = mRecords.FirstFrom(start);
    const std::uint32_t end =
        next != mStarts.end() ? mRecords.FirstFrom(*next) : mRecords.size() + 1;
    return start != 0 && first < end ? first : 0;
}

ListEntries_t pack_addr_lloc_tbl(Trim_t& trim, unt::PlaceKind_t kind, const PlaceLists_t& lists) {
    const bool isAccelerated = kind != City && !trim.IsVersion2();
    StreetCoder_t coder(trim.source, kind);
    AcceleratorEntries_t entries(trim.source, isAccelerated ? cAcceleratorKey : 0,
                                 lists.Records().size());
    unt::Table_t& table = NewStreetTable(trim.index, kind);
    if (kind == None && !coder.HasCodes()) {
        table = PackNewlyCodedStreets(trim, coder, lists, entries);
        return {};
    }
    if (kind != None && lists.Records().empty()) {
        table = {.ofs = trim.out.Position()};
        return {};
    }
    ListEntries_t firstEntries;
    std::uint32_t count = 0;
    StreetWriter_t writer(trim, kind, LayoutOfLists(trim, coder));
    coder.ForEach(lists, [&](const Street_t& street, bool beginsPlace) {
        ++count;
        if (street.begins_body) {
            entries.Add(street.body, count, beginsPlace);
        }
        if (beginsPlace && entries.size() != 0) {
            firstEntries.emplace(count, entries.size());
        }
        writer.Write(street);
    });
    table = writer.Finish(trim.accelerators.Add(entries.Table()));
    return firstEntries;
}

}  // namespace mdr
