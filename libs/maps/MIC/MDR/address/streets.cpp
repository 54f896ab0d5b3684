#include "MIC/MDR/address/streets.h"

#include <algorithm>
#include <utility>

#include "MIC/MDR/address/street_codes.h"

namespace mdr {
namespace {

using enum unt::PlaceKind_t;

constexpr unsigned cAcceleratorKey = 4;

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
    // Nothing would say which entries are a city's.
    const unsigned keySize = kind != City ? cAcceleratorKey : 0;
    StreetCoder_t coder(trim.source, kind);
    AcceleratorEntries_t entries(trim.source, keySize, lists.Records().size());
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
