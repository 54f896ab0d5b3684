/*
 * Predicts how many bytes an index cut down to the kept maps will take, without writing it. Counts
 * of kept records are multiplied by the record sizes expected in the new index; tables whose
 * records are not counted by map enter whole or by the share of maps kept. Total adds these up in
 * two groups, of which only the first gets a margin. The result is an estimate, since several
 * parts assume that maps are alike.
 */
#include "MIC/MDR/estimate.h"

#include "MIC/MDR/features/groups.h"
#include "MIC/MDR/shared_tables.h"
#include "MIC/MDR/version2/name_filter.h"
#include "UNT/index/special/japanese_addresses.h"

namespace mdr {
namespace {

using Bytes_t = std::uint64_t;
using enum RecordKind_t;

constexpr Bytes_t cMapIdSize = 4;
constexpr Bytes_t cLabelSize = 3;  // of a map, which takes the place of one in the index

// 0 for a reference into an empty table.
Bytes_t BytesOf(std::uint64_t highest) {
    // 255 needs 8 bits and so 1 byte, 256 needs 9 bits and so 2.
    return (std::bit_width(highest) + 7) / 8;
}

std::uint64_t BitsOf(std::uint64_t highest) {
    // A field keeps at least one bit, even where the highest value is 0.
    return std::max<std::uint64_t>(std::bit_width(highest), 1);
}

Bytes_t BytesOfBits(std::uint64_t bits) {
    return (bits + 7) / 8;
}

constexpr Bytes_t FilterSize(unsigned long hashBits) {
    // This comes to half a byte for each value of the hash: 12 bits give 2048 bytes.
    return Bytes_t{1} << (hashBits - 1);
}

// Each function answers the size of the table that the step of its name writes.
class Estimate_t {
public:
    // mFeatures is computed from the other three members, so it has to stay declared after them.
    Estimate_t(Source_t& source, const KeptMaps_t& maps)
        : mSource(source),
          mMaps(maps),
          mHasOnlyCityFeatures(IsVersion2(source) &&
                               !HasFlag(source.features, gcHasAllFeatureGroups)),
          mFeatures(mHasOnlyCityFeatures ? CountCityFeatures() : CountOf(Features)) {}

    Bytes_t Total() const {
        const Bytes_t counted = gcHeaderLength + cMapIdSize * mMaps.size() + TypeLists() +
                                Addresses() + FeatureTables() + StateTables() + CountryTables();
        // The margin is taken from `counted` alone. What is added after it enters at its plain
        // size.
        return counted + Margin(counted) + est_feat_flist_tbl_sz() + est_feat_frecs_tbl_sz() +
               Tokens() + est_pcode_fndr_sz() + FinderLists() + mSource.japan_pois.sz +
               est_japan_addr_fndr_sz() + est_phone_num_fndr_sz();
    }

private:
    // A damaged index may tell of more records than it has bytes.
    std::uint64_t CountOf(RecordKind_t kind) const {
        // The cap keeps a false count from blowing up the products below.
        return std::min<std::uint64_t>(mMaps.CountOf(kind), mSource.mdr_file.Size());
    }

    // The part of a table that the kept maps have if all maps are alike.
    Bytes_t ShareOf(Bytes_t size) const {
        // A table of 1000 bytes with 2 of 8 maps kept counts as 250. Multiplying first avoids
        // losing the fraction, and the maximum avoids dividing by 0 when the source lists no maps.
        return size * mMaps.size() / std::max(mSource.maps.cnt, 1u);
    }

    // For accelerators, and in the second version for its filters of names.
    Bytes_t Margin(Bytes_t counted) const {
        // For 2000 counted bytes the first version adds 300. The second adds 100 and the filters,
        // where HasStates and HasCountries act as factors of 0 or 1.
        if (!IsVersion2(mSource)) {
            return counted * 15 / 100;
        }
        return counted * 5 / 100 + FilterSize(bloom_filter_t::get_default_city_mask_sz()) +
               HasStates(mSource) * FilterSize(bloom_filter_t::get_default_state_mask_sz()) +
               HasCountries(mSource) * FilterSize(bloom_filter_t::get_default_cntry_mask_sz());
    }

    Bytes_t TypeLists() const {
        // The first term is widened, so that the whole sum is done in 64 bits.
        return Bytes_t{mSource.other_types.sz} + mSource.area_types.sz + mSource.pnt_types.sz +
               mSource.ext_pnt_types.sz;
    }

    Bytes_t Tokens() const {
        return Bytes_t{mSource.prefix_tokens.sz} + mSource.prefix_token_values[1] +
               mSource.suffix_tokens.sz + mSource.suffix_token_values[1];
    }

    Bytes_t Addresses() const {
        return mSource.addr_formats.sz + est_city_tbl_sz() + est_pcode_tbl_sz() +
               est_lloc_tbl_sz() + est_lloc_ndx_sz() + est_city_lloc_tbl_sz();
    }

    // Its map and its number there, its label, its streets, and in the second version its region.
    Bytes_t est_city_tbl_sz() const {
        const unt::Table_t& regions = HasStates(mSource) ? mSource.state_spl : mSource.cntry_spl;
        const unsigned regionSize =
            IsVersion2(mSource) ? unt::mdb_mdr_get_rnum_fld_sz(regions.cnt) : 0;
        // The streets are held as a reference into the cities' street table, whose width follows
        // from the number of records kept there.
        return CountOf(Cities) * (mMaps.Width() + NumberInMapSize(mSource.cities) + cLabelSize +
                                  BytesOf(CountOf(CityStreets)) + regionSize);
    }

    Bytes_t est_pcode_tbl_sz() const {
        return CountOf(PostalCodes) * (mMaps.Width() + NumberInMapSize(mSource.pcodes));
    }

    // A street's parts get codes if they have none, since the index loses its labels.
    Bytes_t StreetSize(const unt::StreetLayout_t& layout) const {
        constexpr Bytes_t cNewCodesSize = 4;
        // With a map width of 1, a prefix length and no codes in the source, a street takes 1 + 3
        // + 1 + 4 = 9 bytes.
        return mMaps.Width() + cLabelSize + layout.has_prefix_length +
               (layout.code_bytes != 0 ? layout.code_bytes : cNewCodesSize);
    }

    Bytes_t est_lloc_tbl_sz() const {
        return IsVersion2(mSource)
                   ? 0
                   : CountOf(Streets) * StreetSize(unt::StreetLayout(mSource.streets.flags));
    }

    Bytes_t est_lloc_ndx_sz() const {
        return IsVersion2(mSource) ? 0 : SparseIndexSize(mSource.street_ndx, CountOf(Streets));
    }

    static Bytes_t SparseIndexSize(const unt::Table_t& index, std::uint64_t records) {
        const SparseLayout_t layout = SparseLayout(index);
        // An entry is a key and a record number, one for each full interval and one more. With
        // 1000 records, an interval of 256 and a key of 4 bytes, that is 4 entries of 6 bytes, or
        // 24. Without an interval or records there is no index, which also rules out a division by
        // 0.
        return layout.interval == 0 || records == 0
                   ? 0
                   : (layout.key_size + BytesOf(records)) * (records / layout.interval + 1);
    }

    // Records that refer to the table of all streets become full ones.
    Bytes_t StreetListSize(const unt::Table_t& list, std::uint32_t referringFlag) const {
        // A record that was a mere reference takes over the content of a street, so its size
        // follows the layout of all streets and not that of its own list.
        return StreetSize(HasFlag(list, referringFlag) ? unt::StreetLayout(mSource.streets.flags)
                                                       : unt::LlocLayout(list.flags));
    }

    Bytes_t est_city_lloc_tbl_sz() const {
        using namespace unt::lloc_flag;
        const unt::Table_t& list = mSource.city_lloc;
        // Only references to a region's list stay references. They are as wide as the number of
        // kept records there requires: 70000 need 3 bytes. If the list refers to all streets, or
        // to nothing, its records are counted as full ones.
        const bool refersToRegion =
            HasFlag(list, gcCityToRegion) && !HasFlag(list, gcCityToStreets);
        const RecordKind_t region = mSource.state_lloc.cnt != 0 ? StateStreets : CountryStreets;
        return CountOf(CityStreets) *
               (refersToRegion ? BytesOf(CountOf(region)) : StreetListSize(list, gcCityToStreets));
    }

    Bytes_t StateTables() const {
        // The table of names is counted whole and the two tables beside it by the share of maps.
        // The streets are counted by record, since their size may change.
        return !HasStates(mSource)
                   ? 0
                   : mSource.state_spl.sz + ShareOf(mSource.state_alpha.sz) +
                         ShareOf(mSource.state_cities.sz) +
                         CountOf(StateStreets) *
                             StreetListSize(mSource.state_lloc, unt::lloc_flag::gcRegionToStreets);
    }

    Bytes_t CountryTables() const {
        if (!HasCountries(mSource)) {
            return 0;
        }
        return mSource.cntry_spl.sz + ShareOf(mSource.cntry_alpha.sz) +
               ShareOf(mSource.cntry_zones.sz) + ShareOf(mSource.cntry_cities.sz) +
               (HasStates(mSource) ? ShareOf(mSource.cntry_states.sz) : 0) +
               CountOf(CountryStreets) *
                   StreetListSize(mSource.cntry_lloc, unt::lloc_flag::gcRegionToStreets);
    }

    // If cities have the same share of the features everywhere.
    std::uint64_t CountCityFeatures() const {
        unt::mdr_feat_grp_rec_type header;
        unt::RecordRun_t cities;
        // Both counts are needed below, the headers to read group 1 and the features as divisor.
        if (mSource.feat_hdrs.cnt == 0 || mSource.features.cnt == 0) {
            return 0;
        }
        Check(MDB_mdr_get_feat_hdr_rec(mSource, header, 1));
        Check(FindFeatureGroup(mSource, 1, cities));
        // Only the first group is looked at; if it is not that of cities, no features are
        // expected. With 200 cities among 1000 features, of which 300 are kept, the answer is 200
        // * 300 / 1000 = 60.
        return header.grp_type == gcCityFeatures
                   ? cities.count * CountOf(Features) / mSource.features.cnt
                   : 0;
    }

    Bytes_t FeatureTables() const {
        return est_feat_tbl_sz() + est_feat_ndx_sz() + est_feat_grp_tbl_sz() +
               est_feat_hdr_tbl_sz();
    }

    // Its map, its number there, its label, and what it lies in.
    Bytes_t est_feat_tbl_sz() const {
        const std::uint32_t flags = mSource.features.flags;
        const bool hasContainer = HasFlag(mSource.features, unt::feature_flag::gcContainer);
        return mFeatures *
               (mMaps.Width() + 3 + cLabelSize + (hasContainer ? 2 + unt::Bits(flags, 2, 2) : 0));
    }

    Bytes_t est_feat_ndx_sz() const {
        return mHasOnlyCityFeatures ? 0 : SparseIndexSize(mSource.feat_ndx, mFeatures);
    }

    // Doubling the highest number leaves room for one mark bit beside it. 200 features fit into 1
    // byte by themselves, but marked they need 2.
    Bytes_t MarkedFeatureSize() const { return BytesOf(2 * mFeatures); }
    Bytes_t est_feat_grp_tbl_sz() const { return mFeatures * (1 + MarkedFeatureSize()); }

    Bytes_t est_feat_hdr_tbl_sz() const {
        // If only cities are kept, there is one group, or none when no feature is left.
        const std::uint64_t groups = mHasOnlyCityFeatures ? mFeatures != 0 : mSource.feat_hdrs.cnt;
        return groups * (1 + BytesOf(mFeatures));
    }

    Bytes_t est_feat_flist_tbl_sz() const {
        const std::uint64_t types =
            std::uint64_t{mSource.other_types.cnt} + mSource.area_types.cnt + mSource.pnt_types.cnt;
        return mHasOnlyCityFeatures ? 0 : types * (1 + MarkedFeatureSize());
    }

    Bytes_t est_feat_frecs_tbl_sz() const {
        return mHasOnlyCityFeatures ? 0 : mFeatures * MarkedFeatureSize();
    }

    Bytes_t est_pcode_fndr_sz() const {
        const std::uint64_t blocks = ShareOf(mSource.pcode_fndr_blks.cnt);
        // The size of a block is in bits, and its map number shrinks with the number of maps. At
        // 40 bits, with 3 of 100 maps kept, 2 bits are added and 7 taken away, which leaves 35.
        // The minimum keeps the unsigned difference from wrapping when a block is smaller than the
        // field taken from it.
        const std::uint64_t oldSize = mSource.pcode_fndr_blks.rec_sz + BitsOf(mMaps.size());
        const std::uint64_t blockSize = oldSize - std::min(oldSize, BitsOf(mSource.maps.cnt));
        // Each finder has a block number and one further bit. The two bit streams are rounded up
        // to bytes separately.
        return BytesOfBits((BitsOf(blocks) + 1) * CountOf(PostalFinders)) +
               BytesOfBits(blockSize * blocks);
    }

    // Of states, and of countries.
    Bytes_t FinderLists() const {
        const std::uint64_t finders = CountOf(PostalFinders);
        // Each list holds a number for every finder: 1000 finders at 10 bits make 1250 bytes, and
        // 2500 if there are both states and countries.
        return (HasStates(mSource) + HasCountries(mSource)) *
               BytesOfBits(finders * BitsOf(finders));
    }

    Bytes_t est_japan_addr_fndr_sz() const {
        unt::MDB_mdr_japan_addr_sws_type addresses;
        // An index whose Japanese addresses cannot be opened adds nothing, and the estimate goes
        // on.
        if (MDB_mdr_init_japan_addr_sws(mSource, addresses) != unt::Status_t::Ok) {
            return 0;
        }
        Bytes_t levels = 0;
        for (const unt::JapaneseLevel_t& level : addresses.levels) {
            levels += level.records.sz;
        }
        // The table of levels stays whole, while the records of all levels are summed first and
        // then reduced to the share of maps, so rounding happens once.
        return Bytes_t{mSource.japan_levels.cnt} * mSource.japan_levels.rec_sz + ShareOf(levels);
    }

    Bytes_t est_phone_num_fndr_sz() const {
        // Only phones0 is taken to shrink with the number of maps.
        return mSource.phones1.sz + ShareOf(mSource.phones0.sz);
    }

    Source_t& mSource;
    const KeptMaps_t& mMaps;
    bool mHasOnlyCityFeatures;
    std::uint64_t mFeatures;  // that will be written
};

}  // namespace

std::uint64_t EstimatedSize(Source_t& source, const KeptMaps_t& maps) {
    return Estimate_t(source, maps).Total();
}

}  // namespace mdr
