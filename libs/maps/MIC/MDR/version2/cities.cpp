// The cities by name, and for each a block of numbers of its streets in the list of its region.
#include "MIC/MDR/version2/name_filter.h"
#include "MIC/MDR/version2/steps.h"
#include "UNT/index/file/street_lists.h"

namespace mdr {
namespace {

using unt::MDB_mdr_ucity_type;
namespace city_flag = unt::city_flag;

// Records that follow each other and share their names and their streets.
struct Group_t {
    std::uint32_t first = 0;  // its new number
    std::uint32_t block = 0;  // where its streets begin, in bytes; of an alias, its base name
    std::uint32_t region = 0;
};

struct City_t {
    std::uint32_t map = 0;
    std::uint32_t index = 0;
    std::uint32_t label = 0;  // of the map, and whether a name begins here
    std::uint32_t block = 0;
    std::uint32_t region = 0;
    std::uint32_t form = 0;
    std::uint32_t address_format = 0;
};

// What tells one group from the next.
struct Identity_t {
    std::uint32_t city = 0, state = 0, country = 0;
    bool is_base = false, name_flag = false;

    friend bool operator==(const Identity_t&, const Identity_t&) = default;
};

class CityPacker_t {
public:
    CityPacker_t(Trim_t& trim, Regions_t& regions)
        : mTrim(trim),
          mSource(trim.source),
          mRegions(regions),
          mKept(trim.maps.fetch_rnums(trim.source, RecordKind_t::Cities)),
          mKeptStreets(trim.maps.fetch_rnums(trim.source, RecordKind_t::CityStreets)),
          mKeys(trim.source, get_acc_elem_cnt_needed(mKept.size()), mKept.size()) {}

    // Writes the blocks, and learns the groups from it.
    void PackBlocks() {
        constexpr std::uint32_t cBlocks =
            unt::lloc_flag::gcCityToRegion | unt::lloc_flag::gcCityBlocks;
        TableWriter_t blocks(mTrim.out);
        mKept.ForEach([&](std::uint32_t number) { AddCity(number, blocks); });
        mTrim.index.city_lloc = blocks.Finish(0, cBlocks);
    }

    void PackCities() {
        const RecordForm_t<City_t> form = Form();
        TableWriter_t table(mTrim.out);
        std::uint32_t number = 0;
        auto group = mGroups.begin();
        mKept.ForEach([&](std::uint32_t source) {
            ++number;
            if (const auto next = group + 1; next != mGroups.end() && next->first == number) {
                group = next;
            }
            form.Write(Convert(source, *group, number == group->first), table);
        });
        const std::uint32_t accelerator = mTrim.accelerators.Add(mKeys.Table());
        mTrim.index.cities = table.Finish(
            form.Bytes(), form.Flags() | IndexFlags() | accelerator << gcAcceleratorBit);
    }

    void PackFilter() { mTrim.index.bloom1 = AppendFilter(mTrim, mFilter); }

private:
    unt::Containers_t LabelsOf(std::uint32_t number, const MDB_mdr_ucity_type& city) {
        unt::Containers_t labels;
        Check(MDB_mdr_get_city_st_cntry(mSource, city.map_rnum, number, true, labels));
        return labels;
    }

    // Maps may write the name of one region in several ways, which all have its spelling.
    Identity_t IdentityOf(const MDB_mdr_ucity_type& city, const unt::Containers_t& labels) const {
        const std::uint32_t region = mRegions.get_sc_spl_match_for_city(labels);
        const bool areStates = mRegions.AreStates();
        return {labels.city.Id(), areStates ? region : labels.state.Id(),
                areStates ? labels.country.Id() : region, city.is_base, city.name_flag};
    }

    void AddCity(std::uint32_t number, TableWriter_t& blocks) {
        ++mCount;
        MDB_mdr_ucity_type city;
        Check(MDB_mdr_get_city(mSource, city, number));
        const unt::Containers_t labels = LabelsOf(number, city);
        const Identity_t identity = IdentityOf(city, labels);
        if (!mGroups.empty() && identity == mLast) {
            return;
        }
        mLast = identity;
        const std::uint32_t region = mRegions.get_sc_spl_match_for_city(labels);
        mGroups.push_back({mCount, 0, region});
        ListInRegions(region);
        AddNames(city, labels);
        if (!city.is_base) {
            mGroups.back().block = FindBase(city.base_city);
            return;
        }
        mGroups.back().block = static_cast<std::uint32_t>(blocks.BitCount() / 8);
        AddBlock(number, city, region, blocks);
    }

    // A zone lists the cities of its members too.
    void ListInRegions(std::uint32_t region) {
        if (region != 0) {
            mRegions.cities[region - 1].push_back(mCount);
            for (const std::uint32_t zone : mRegions.entries[region - 1].zones) {
                mRegions.cities[zone - 1].push_back(mCount);
            }
        }
    }

    void AddNames(const MDB_mdr_ucity_type& city, const unt::Containers_t& labels) {
        using namespace unt::lbl_option;
        std::string name, plain, country;
        Check(ReadName(mSource, city, name));
        mKeys.Add(name, mCount);
        if (city.ndx_flag) {  // it is a postal code
            return;
        }
        Check(ReadName(mSource, city, plain, gcBaseCharacters));
        Check(ReadName(mSource, labels.country, country, gcOnlySecondPart));
        mFilter.process_string(name, country);
        if (plain != name) {
            mFilter.process_string(plain, country);
        }
    }

    // The number of a city's base name. Where that lies in a dropped map too, another kept record
    // of the same group serves.
    std::uint32_t FindBase(std::uint32_t wanted) {
        MDB_mdr_ucity_type base;
        Check(MDB_mdr_get_city(mSource, base, wanted));
        const Identity_t identity = IdentityOf(base, LabelsOf(wanted, base));
        std::uint32_t number = wanted;
        while (number <= mSource.cities.cnt) {
            Check(MDB_mdr_get_city(mSource, base, number));
            if (mKept.contains(number) && base.is_base) {
                break;
            }
            ++number;
        }
        Check(number <= mSource.cities.cnt && IdentityOf(base, LabelsOf(number, base)) == identity,
              L"no kept map has the base name of a city");
        return mKept.find_old_rnum_idx(number);
    }

    // Up to where the next city's streets begin.
    unt::RecordRun_t StreetsOf(std::uint32_t number, const MDB_mdr_ucity_type& city) const {
        const auto startOf = [&](std::uint32_t other, std::uint32_t& start) {
            MDB_mdr_ucity_type next;
            UNT_TRY(MDB_mdr_get_city(mSource, next, other));
            start = next.city_rnum > city.city_rnum ? next.city_rnum : 0;
            return unt::Status_t::Ok;
        };
        if (city.city_rnum == 0) {
            return {};
        }
        std::uint32_t end = 0;
        Check(FindSliceEnd(unt::RecordRun_t::Between(number + 1, mSource.cities.cnt + 1), startOf,
                           mSource.city_lloc.cnt, end));
        return unt::RecordRun_t::Between(city.city_rnum, end);
    }

    // One number for each name. A search goes on from there to the same name in other maps.
    void AddBlock(std::uint32_t number, const MDB_mdr_ucity_type& city, std::uint32_t region,
                  TableWriter_t& blocks) {
        const unt::RecordRun_t streets = StreetsOf(number, city);
        std::uint32_t lastName = 0;
        for (std::uint32_t record = streets.first; record < streets.End(); ++record) {
            if (!mKeptStreets.contains(record)) {
                continue;
            }
            Check(region != 0, L"a city with streets lies in no region");
            unt::MDB_mdr_ustreet_type reference;
            Check(MDB_mdr_get_city_lloc(mSource, reference, record));
            const unt::RecordRun_t all = mRegions.entries[region - 1].streets;
            const std::uint32_t kept = mRegions.streets.find_old_rnum_idx(reference.packed_val);
            Check(all.Contains(kept), L"a city's street is not among those of its region");
            // Counts the names up to this one.
            const std::uint32_t name = mRegions.name_starts.FirstFrom(kept + 1);
            if (name != std::exchange(lastName, name)) {
                blocks.Put(kept - all.first, unt::mdb_mdr_get_offset_bit_sz(all.count));
            }
        }
        blocks.Put(0, -blocks.BitCount() % 8);  // each begins with a byte
    }

    unsigned IndexSize() const { return NumberInMapSize(mSource.cities); }
    // Those that announce no field of their own. The only address format of an index takes none.
    std::uint32_t IndexFlags() const {
        return mSource.cities.flags & (city_flag::gcNdxFlag | city_flag::gcAddressFormat);
    }

    RecordForm_t<City_t> Form() const {
        using namespace city_flag;
        const bool hasFormat = HasFlag(mSource.cities, gcAddressFormat);
        return RecordForm_t<City_t>({
            {8 * mTrim.maps.Width(), &City_t::map},
            {8 * IndexSize(), &City_t::index, IndexSize() - 1},
            {24, &City_t::label, gcGroupBits},
            {8 * unt::mdb_mdr_get_rnum_fld_sz(mTrim.index.city_lloc.sz), &City_t::block,
             gcStreetBlock},
            {8 * unt::mdb_mdr_get_rnum_fld_sz(mRegions.entries.size()), &City_t::region,
             gcSpelling},
            {HasFlag(mSource.cities, gcNameForm) ? 8u : 0, &City_t::form, gcNameForm},
            {hasFormat ? AddressFormatBits(mSource) : 0, &City_t::address_format},
        });
    }

    City_t Convert(std::uint32_t source, const Group_t& group, bool isFirst) const {
        MDB_mdr_ucity_type city;
        Check(MDB_mdr_get_city(mSource, city, source));
        return {.map = mTrim.maps.Renumber(city.map_rnum),
                .index = city.city_ndx | std::uint32_t{city.ndx_flag} << (8 * IndexSize() - 1),
                .label = MarkedLabel(city.lbl_ref, isFirst),
                .block = group.block,
                .region = std::max(group.region, 1u),
                .form = NameByte(city),
                .address_format = city.addr_frmt};
    }

    Trim_t& mTrim;
    Source_t& mSource;
    Regions_t& mRegions;
    KeptRecords_t mKept, mKeptStreets;

    std::uint32_t mCount = 0;
    Identity_t mLast;
    std::vector<Group_t> mGroups;
    AcceleratorEntries_t mKeys;
    bloom_filter_t mFilter{bloom_filter_t::get_default_city_mask_sz()};
};

}  // namespace

void pack_v2_city_and_city_lloc_tbls(Trim_t& trim, Regions_t& regions) {
    CityPacker_t packer(trim, regions);
    packer.PackBlocks();
    packer.PackCities();
    packer.PackFilter();
}

}  // namespace mdr
