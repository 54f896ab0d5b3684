/*
 * Builds an MD2 file from an opened MDR index. A blank header goes out first, then Build_t appends
 * the tables one after another and notes where they landed, and the header is written again over
 * the blank one. Street lists become steps tables; cities and regions then point into those by the
 * bit or the prefix at which their list starts. Without labels in the index, the tables of
 * regions, city names and features are left out.
 */
#include "MIC/MD2/builder.h"

#include "MIC/MD2/street_steps.h"
#include "MIC/MDR/exception.h"
#include "MIC/MDR/header.h"
#include "MIC/MDR/header_writer.h"
#include "UNT/index/address/fuzzy.h"
#include "UNT/index/file/regions.h"

namespace md2 {
namespace {

using Index_t = unt::MDB_mdr_work_area_type;
using mdr::Check;
using enum unt::PlaceKind_t;

// A "steps" table has a bit for each street, and a "prefixes" table the first letters of names.
struct Tables_t {
    unt::Table_t maps;
    unt::Table_t city_steps, state_steps, cntry_steps;
    unt::Table_t cities, states, countries;
    unt::Table_t city_prefixes;
    unt::Table_t city_street_prefixes, state_street_prefixes, cntry_street_prefixes;
    unt::Table_t feature_names, features;
};

// Ties a table to its place in the header: the byte offset, the form of its entry and the member
// that holds it.
struct Place_t {
    std::size_t at;
    unt::IndexTableShape_t shape;
    unt::Table_t Tables_t::*table;
};

using enum unt::IndexTableShape_t;
constexpr Place_t cPlaces[] = {
    {11, WideRecords, &Tables_t::maps},
    {39, Section, &Tables_t::city_steps},
    {51, Section, &Tables_t::state_steps},
    {63, Section, &Tables_t::cntry_steps},
    {75, WideRecords, &Tables_t::cities},
    {108, WideRecords, &Tables_t::city_street_prefixes},
    {124, WideRecords, &Tables_t::states},
    {140, WideRecords, &Tables_t::countries},
    {156, WideRecords, &Tables_t::state_street_prefixes},
    {172, WideRecords, &Tables_t::cntry_street_prefixes},
    {188, WideRecords, &Tables_t::city_prefixes},
    {204, Section, &Tables_t::feature_names},
    {220, WideRecords, &Tables_t::features},
};

// Called once with empty tables and once with the real ones. Both results have the same length, so
// the second fits exactly over the first.
std::vector<std::uint8_t> MakeHeader(const Tables_t& tables, const mdr::Date_t& created) {
    constexpr std::uint16_t cLength = 236;
    constexpr std::size_t cCreatedAt = 4, cPartNumberAt = 91, cVersionAt = 104;
    constexpr std::string_view cPartNumber = "000-00000-00";  // none
    mdr::HeaderWriter_t header(cLength);
    header.Put(0, cLength, 2);
    header.Put(cCreatedAt, created);
    std::ranges::copy(cPartNumber, header.bytes.begin() + cPartNumberAt);
    header.Put(cVersionAt, 2, 4);
    for (const Place_t& place : cPlaces) {
        // A table without content gets no entry, which is why empty tables are fine here.
        if (const unt::Table_t& table = tables.*place.table; table.sz != 0) {
            header.Put(place.at, place.shape, table);
        }
    }
    return header.bytes;
}

// A city's streets each count as about so many in the lists of its state or country.
std::uint64_t CountStreets(const Index_t& index) {
    constexpr std::uint64_t cCitiesOfStateStreet = 3, cCitiesOfCountryStreet = 5;
    const std::uint64_t ofCities = !HasCityBlocks(index) ? index.city_lloc.cnt
                                   : index.state_lloc.cnt != 0
                                       ? cCitiesOfStateStreet * index.state_lloc.cnt
                                       : cCitiesOfCountryStreet * index.cntry_lloc.cnt;
    return ofCities + index.state_lloc.cnt + index.cntry_lloc.cnt;
}

// The list that begins with a record, if that is not 0. Lists rise, and neighbours may share one.
std::uint32_t ListAt(std::uint32_t start, std::vector<std::uint32_t>& starts) {
    if (start == 0) {
        return unt::gcNone;
    }
    if (start != starts.back()) {
        starts.push_back(start);
    }
    return static_cast<std::uint32_t>(starts.size() - 1);
}

// Packs the tables for one file. It keeps references to the index, the output and the progress,
// which must outlive it, and gathers the results in mTables. Pack is meant to run once, since it
// appends to the output.
class Build_t {
public:
    Build_t(Index_t& index, mdr::Output_t& out, StreetProgress_t& progress)
        : mIndex(index), mHasLabels(index.labels.sz != 0), mOut(out), mProgress(progress) {}

    Tables_t Pack() {
        pack_map_id_tbl();
        Prefixes_t cityNames;
        PackCities(cityNames);
        // The steps of both regions are written now, but their prefixes wait in memory until the
        // tables that refer to them are written.
        const Region_t states = PackRegionSteps(State, mTables.state_steps);
        const Region_t countries = PackRegionSteps(Country, mTables.cntry_steps);
        if (mHasLabels) {
            mTables.states = PackRegions(states);
            mTables.state_street_prefixes = states.prefixes.Write(mOut);
            mTables.countries = PackRegions(countries);
            mTables.cntry_street_prefixes = countries.prefixes.Write(mOut);
            mTables.city_prefixes = cityNames.Write(mOut);
            PackFeatureNames();
        }
        return mTables;
    }

private:
    struct MDB_md2_city_type {
        // The defaults stand for a city without streets.
        std::uint32_t first_bit = unt::gcNone;
        std::uint32_t prefix = unt::gcNone;
    };

    struct Region_t {
        std::vector<std::uint32_t> first_prefixes;  // by spelling
        Prefixes_t prefixes;
    };

    struct FeatureName_t {
        std::uint32_t offset = 0;
        std::uint32_t feature = 0;  // the first that is called so
    };

    void pack_map_id_tbl() {
        constexpr std::uint32_t cHasNoLabels = 1;
        mdr::TableWriter_t table(mOut);
        // Records of the index are numbered from 1, so map n ends up at position n - 1 of the
        // table.
        for (std::uint32_t number = 1; number <= mIndex.maps.cnt; ++number) {
            std::uint32_t id = 0;
            Check(MDB_mdr_map_rnum_to_id(mIndex, number, id));
            table.Put(id, 8 * sizeof id);
        }
        mTables.maps = table.Finish(sizeof(std::uint32_t), mHasLabels ? 0 : cHasNoLabels);
    }

    // The steps come first, because a city's record needs the bit and the prefix at which its list
    // starts. They are finished before the city table begins in the same output.
    void PackCities(Prefixes_t& names) {
        StreetSteps_t steps(mIndex, City, mOut, mProgress);
        const std::vector<std::uint32_t> lists = FindCityLists(steps, names);
        mTables.city_steps = steps.Finish();
        pack_city_tbl(lists, steps.Starts());
        mTables.city_street_prefixes = steps.Prefixes().Write(mOut);
    }

    // Answers the list of each city.
    std::vector<std::uint32_t> FindCityLists(StreetSteps_t& steps, Prefixes_t& names) {
        const bool hasBlocks = HasCityBlocks(mIndex);
        // The first list begins at record 1 even if no city points there.
        std::vector<std::uint32_t> lists, starts{1};
        std::uint32_t list = unt::gcNone;
        for (std::uint32_t number = 1; number <= mIndex.cities.cnt; ++number) {
            unt::MDB_mdr_ucity_type city;
            CheckRead(MDB_mdr_get_city(mIndex, city, number), City);
            // In an index with group bits, a city that doesn't begin a group goes with the one
            // before it: it takes the same list and its name is not added again. The very first
            // city has none before it and is treated as the beginning of a group.
            const bool sharesLast = HasFlag(mIndex.cities, unt::city_flag::gcGroupBits) &&
                                    !unt::BeginsGroup(city.lbl_ref) && !lists.empty();
            if (!sharesLast) {
                AddName(city, number, names);
                list = hasBlocks ? AddBlock(number, city, list, steps)
                                 : ListAt(city.city_rnum, starts);
            }
            // Every city gets an entry, shared or not, so that position n - 1 is that of city n.
            lists.push_back(list);
        }
        if (!hasBlocks) {
            // Without blocks the lists are ranges of one table, known only when all cities have
            // been read, so they are added together. Blocks were added one by one above.
            steps.Add(starts);
        }
        return lists;
    }

    void AddName(const unt::MDB_mdr_ucity_type& city, std::uint32_t number, Prefixes_t& names) {
        if (mHasLabels) {
            std::string name;
            CheckRead(ReadName(mIndex, city, name, unt::lbl_option::gcBaseCharacters), City);
            // Names refer to cities by position from 0, as the city table is laid out, not by
            // record number.
            names.Add(std::move(name), number - 1);
        }
    }

    // Another name of a city has no block of its own.
    std::uint32_t AddBlock(std::uint32_t number, const unt::MDB_mdr_ucity_type& city,
                           std::uint32_t lastList, StreetSteps_t& steps) {
        unt::StreetList_t streets;
        const unt::Status_t status = OpenStreetList(mIndex, {number, City}, streets);
        if (status == unt::Status_t::NotFound) {
            return unt::gcNone;
        }
        CheckRead(status, City);
        if (!city.is_base) {
            return lastList;
        }
        steps.Add(streets);
        // The block just added is the last of the starts.
        return static_cast<std::uint32_t>(steps.Starts().size() - 1);
    }

    void pack_city_tbl(const std::vector<std::uint32_t>& lists,
                       const std::vector<StreetSteps_t::ListStart_t>& starts) {
        constexpr std::uint32_t cFlags = 3;
        // The order of the fields here is their order in the record: the first bit, then the
        // prefix.
        const mdr::RecordForm_t<MDB_md2_city_type> form(
            {{32, &MDB_md2_city_type::first_bit}, {32, &MDB_md2_city_type::prefix}});
        mdr::TableWriter_t table(mOut);
        for (const std::uint32_t list : lists) {
            MDB_md2_city_type city;
            if (list != unt::gcNone) {
                city = {starts[list].bit, starts[list].prefix};
            }
            // Devices expect no prefixes of the first list.
            city.prefix = city.first_bit == 0 ? unt::gcNone : city.prefix;
            form.Write(city, table);
        }
        mTables.cities = table.Finish(form.Bytes(), cFlags);
    }

    // Writes the steps of states or countries and answers what their own tables need later.
    // Spellings are read first, as the starts of all lists must be known before streets are added.
    Region_t PackRegionSteps(unt::PlaceKind_t kind, unt::Table_t& table) {
        StreetSteps_t steps(mIndex, kind, mOut, mProgress);
        std::vector<std::uint32_t> lists, starts{1};  // those of zones come before the first
        for (std::uint32_t number = 1; number <= SpellingTable(mIndex, kind).cnt; ++number) {
            unt::Spelling_t spelling;
            CheckRead(GetSpelling(mIndex, kind, number, spelling), kind);
            lists.push_back(ListAt(spelling.lloc_rnum, starts));
        }
        steps.Add(starts);
        table = steps.Finish();
        // The prefixes are kept in the region, because the steps they come from end with this
        // call.
        Region_t region{{}, steps.Prefixes()};
        for (const std::uint32_t list : lists) {
            // A spelling without streets keeps its place with the none value, so that position
            // still tells which spelling is meant.
            region.first_prefixes.push_back(list == unt::gcNone ? list
                                                                : steps.Starts()[list].prefix);
        }
        return region;
    }

    // Unlike a city, a region has no first bit in its record, only the prefix.
    unt::Table_t PackRegions(const Region_t& region) {
        constexpr std::uint32_t cFlags = 2;
        mdr::TableWriter_t table(mOut);
        for (const std::uint32_t prefix : region.first_prefixes) {
            table.Put(prefix, 8 * sizeof prefix);
        }
        return table.Finish(sizeof(std::uint32_t), cFlags);
    }

    // Features are sorted by name.
    void PackFeatureNames() {
        std::vector<FeatureName_t> names;
        std::uint32_t lastLabel = unt::gcNone;
        mTables.feature_names.ofs = mOut.Position();
        for (std::uint32_t number = 1; number <= mIndex.features.cnt; ++number) {
            unt::MDB_mdr_ufeat_type feature;
            Check(MDB_mdr_get_feat(mIndex, feature, number));
            // Compares with the label before and remembers the new one in the same step. As equal
            // names are neighbours, this keeps the first feature of each.
            if (feature.mdr_lbl == std::exchange(lastLabel, feature.mdr_lbl)) {
                continue;
            }
            std::string name;
            Check(ReadName(mIndex, unt::MdrLabel_t{feature.mdr_lbl}, name,
                           unt::lbl_option::gcBaseCharacters));
            unt::mdb_fzy_strip_whitespace(name);
            // A name with nothing left gets neither text nor record.
            if (!name.empty()) {
                // The offset is the size of the text so far, so it must be taken before the name
                // is counted. The records wait in memory because the text goes straight to the
                // output.
                names.push_back({mTables.feature_names.sz, number});
                mOut.Append(name);
                mTables.feature_names.sz += static_cast<std::uint32_t>(name.size());
            }
        }
        const mdr::RecordForm_t<FeatureName_t> form(
            {{32, &FeatureName_t::offset}, {32, &FeatureName_t::feature}});
        mdr::TableWriter_t table(mOut);
        for (const FeatureName_t& name : names) {
            form.Write(name, table);
        }
        mTables.features = table.Finish(form.Bytes(), 0);
    }

    Index_t& mIndex;
    bool mHasLabels;
    mdr::Output_t& mOut;
    StreetProgress_t& mProgress;
    Tables_t mTables;
};

}  // namespace

// Writes the whole file at the path.
void builder_t::build(const std::wstring& path, const mdr::ProgressCallback_t& callback) {
    mdr::Progress_t ofBytes({}, 0);  // which nobody follows
    mdr::Output_t out(path, ofBytes);
    StreetProgress_t progress(callback, CountStreets(mIndex));
    // Taken once, so that both headers carry the same time.
    const mdr::Date_t created = mdr::Now();
    out.Append(MakeHeader({}, created));  // its tables are not known yet
    // Pack runs to its end before the header is made from its tables, so the start of the file
    // stays blank until all of them are written.
    out.Overwrite(0, MakeHeader(Build_t(mIndex, out, progress).Pack(), created));
    out.Close();
    // Only after closing, so the end isn't reported while the file is still open.
    progress.Finish();
}

}  // namespace md2
