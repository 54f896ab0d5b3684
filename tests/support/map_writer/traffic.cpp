/*
 * Builds a TRF subfile from the country, spot, motorway and county lines of a recipe. The
 * constructor groups the lines by country, and `Bytes` then works in passes that depend on one
 * another: first the labels, then the infos that refer to them by offset, then the sorted records
 * that point into the infos, and last the tables of maps and countries that say where these start.
 * The passes hand on their results in members that grow, so a writer is good for one call of
 * `Bytes`. Corners and positions are derived from ids, keys and links.
 */
#include "support/map_writer/traffic.h"

#include <algorithm>
#include <array>
#include <bit>
#include <set>

#include "support/map_writer/bytes.h"

namespace map_writer {
namespace {

// The bits that `highest` needs, but at least 1: 5 takes 3 bits, and 0 still gets a field.
int BitsFor(std::int64_t highest) {
    return std::max<int>(1, std::bit_width(static_cast<std::uint64_t>(highest)));
}

// A country's own line with the lines that follow it. In both arrays, index 0 is for spots, 1 for
// motorways and 2 for counties. The places are offsets into the infos of the whole file, and a
// base is where the country's first info of that kind starts.
struct Country_t : Line_t {
    explicit Country_t(const Line_t& line) : Line_t(line) {}

    std::vector<Line_t> spots, motorways, counties;                    // as the recipe has them
    std::array<std::map<std::int64_t, std::int64_t>, 3> infoPlaces{};  // by id
    std::array<std::int64_t, 3> infoBases{};
};

// The place of a record in its table, which is sorted by ids.
std::int64_t IndexOf(const std::vector<Line_t>& table, std::int64_t id) {
    // Counts the smaller ids, so the recipe may have its lines in any order: among 30, 10 and 20,
    // the id 20 gives 1. This agrees with `Records`, which goes through a map in the order of ids.
    return std::ranges::count_if(table,
                                 [id](const Line_t& line) { return NumberOf(line.Word(0)) < id; });
}

class TrafficWriter_t {
public:
    explicit TrafficWriter_t(const Group_t& traffic)
        : mFile(traffic), mMaps(traffic.Values("maps")), mOptionBits(traffic.Value("options", 0)) {
        for (const Line_t& line : traffic.items) {
            if (line.command == "country") {
                mCountries.emplace_back(line);
                continue;
            }
            // Lines belong to the last country before them. A command that is neither spot nor
            // motorway goes to the counties.
            Require(!mCountries.empty(), line.command + " needs a country");
            Country_t& country = mCountries.back();
            (line.command == "spot"       ? country.spots
             : line.command == "motorway" ? country.motorways
                                          : country.counties)
                .push_back(line);
        }
    }

    std::string Bytes() {
        Subfile_t trf("TRF", mFile.Value("header", 73));
        trf.Put(21, Number(cCornerBits, 1) + Number(cLinkBits, 1));
        // The labels must be complete before the infos, since the width of a reference to them
        // depends on the size of their table.
        AddLabels();
        trf.Table(31, mLabelTable);
        // Also fills in the starts of the maps, and the places and bases that `Records` needs.
        const std::string infos = Infos();
        trf.Table(41, infos);
        const std::string records = Records();
        trf.Table(23, records);
        std::string maps;
        for (std::size_t i = 0; i < mMaps.size(); ++i) {
            maps += Number(mMapStarts[i], WidthFor(infos.size())) + Number(mMaps[i], 4);
        }
        PutTable(trf, 59, maps, WidthFor(infos.size()) + 4);
        std::string countries;
        for (const Country_t& country : mCountries) {
            countries += CountryRecord(country, records.size(), infos.size());
        }
        // The records of all countries have one length, since the widths of their fields come from
        // totals of the file, so this division is exact.
        PutTable(trf, 49, countries, countries.size() / mCountries.size());
        trf.Put(69, Number(mOptionBits << 2 | (IsOlder() ? 0 : 3), 4));
        return trf.Bytes();
    }

private:
    static constexpr int cCornerBits = 20, cLinkBits = 11, cPositionBits = 13;

    bool IsOlder() const { return mFile.Has("older"); }

    static void PutTable(Subfile_t& trf, std::size_t at, const std::string& table, int size) {
        // The start has to be taken before the table is appended, while the end of the file is
        // still where the table will begin.
        trf.Put(at, Number(trf.End(), 4) + Number(size, 2) + Number(table.size(), 4));
        trf.Append(table);
    }

    static std::vector<std::string> LabelsOf(const Line_t& line, const std::string& list) {
        return list == "label" ? line.Labels() : line.Texts(list);
    }
    static std::int64_t LanguageOf(const Line_t& line, std::size_t label) {
        const std::vector<std::int64_t> languages = line.Values("languages");
        return label < languages.size() ? languages[label] : 0;
    }
    // With `shared`, all languages use one text.
    std::pair<std::string, std::int64_t> KeyOf(const std::string& text,
                                               std::int64_t language) const {
        // The same text in two languages gets two entries, unless `shared` makes the language of
        // both 0.
        return {text, mFile.Has("shared") ? 0 : language};
    }

    void AddLabels() {
        for (const Line_t& line : mFile.items) {
            for (const std::string list : {"label", "list2", "list3", "list4", "list5"}) {
                const std::vector<std::string> texts = LabelsOf(line, list);
                for (std::size_t i = 0; i < texts.size(); ++i) {
                    const auto key = KeyOf(texts[i], LanguageOf(line, i));
                    // The offset is the size of the table before the text is added, and a key that
                    // is there already keeps its first one. With "A1" at 0, the next text is at 3.
                    if (!mLabels.emplace(key, mLabelTable.size()).second) {
                        continue;
                    }
                    mLabelTable += texts[i] + '\0';
                    // The part lies right behind the label and has no entry of its own, so it is
                    // reached through the label.
                    if (mOptionBits > 0 && line.command == "motorway" && list == "label") {
                        mLabelTable += line.Text("part") + '\0';
                    }
                }
            }
        }
    }

    void PutLabels(Bits_t& info, const Line_t& line, const std::string& list = "label") const {
        const std::vector<std::string> texts = LabelsOf(line, list);
        // This field is half the number of bits of a language: 2 stands for four bits, and 0
        // leaves the language out.
        const int width = line.Has("languages") ? 2 : 0;
        info.LowestFirst(width, 2);
        for (std::size_t i = 0; i < texts.size(); ++i) {
            const std::int64_t language = LanguageOf(line, i);
            info.LowestFirst(language, 2 * width);
            info.LowestFirst(mLabels.at(KeyOf(texts[i], language)), BitsFor(mLabelTable.size()));
            // A list has no count; this bit marks its last label.
            info.LowestFirst(i + 1 == texts.size(), 1);
        }
    }

    static void PutReference(Bits_t& info, const Line_t& line, const std::string& option,
                             const std::vector<Line_t>& table, int surplus = 0) {
        // The flags at the start of the info say whether the field is there, so a missing option
        // writes nothing.
        if (line.Has(option)) {
            info.LowestFirst(IndexOf(table, line.Value(option, 0)) + surplus,
                             8 * WidthFor(table.size()));
        }
    }

    // The flag of each option that the line has.
    static std::int64_t FlagsFor(const Line_t& line,
                                 std::initializer_list<std::pair<const char*, int>> flags) {
        std::int64_t sum = 0;
        for (const auto& [option, flag] : flags) {
            sum |= line.Has(option) ? flag : 0;
        }
        return sum;
    }

    // `on=MAP:LINK,…`; every other value follows from the link.
    void PutMapInfos(Bits_t& info, const Line_t& spot) const {
        const std::vector<std::string> places = spot.Texts("on");
        const int segmentBits = spot.Value("segments", 5), boxBits = spot.Value("box", 7);
        const bool statesMap = MapsOf(spot).size() > 1;
        const int bits =
            2 + (statesMap ? BitsFor(mMaps.size()) : 0) + cLinkBits + 2 * segmentBits + 4 * boxBits;
        const int size = (bits + 7) / 8;
        // Bit 0 says that maps are stated, bits 1 to 5 and 6 to 10 have the two widths less 1, and
        // bits 11 to 14 the size less 1. One map and the default widths give 2 + 11 + 10 + 28 = 51
        // bits, so 7 bytes, and the word is 4 << 1 | 6 << 6 | 6 << 11 = 12680.
        const std::int64_t word =
            statesMap | (segmentBits - 1) << 1 | (boxBits - 1) << 6 | std::min(size - 1, 15) << 11;
        info.LowestFirst(word, 16);
        // Four bits hold sizes up to 16. A larger size has 15 there and its excess in this byte; a
        // size of 16 has the byte too, as 0, except in the older form.
        if (size > 16 || (size == 16 && !IsOlder())) {
            info.LowestFirst(size - 16, 8);
        }
        for (const std::string& place : places) {
            const std::size_t colon = place.find(':');
            const std::int64_t link = NumberOf(place.substr(colon + 1));
            // Compares addresses, so an earlier place with the same text is not taken for the last
            // one.
            info.LowestFirst(&place == &places.back(), 1);
            // With a single map the index has 0 bits, as it has in the sum for `bits`; the two
            // must stay in step.
            info.LowestFirst(
                std::ranges::find(mMaps, NumberOf(place.substr(0, colon))) - mMaps.begin(),
                statesMap ? BitsFor(mMaps.size()) : 0);
            info.LowestFirst(link % 2, 1);
            info.LowestFirst(link, cLinkBits);
            info.LowestFirst(link + 1, segmentBits);
            info.LowestFirst(link + 2, segmentBits);
            for (int corner = 0; corner < 4; ++corner) {
                info.LowestFirst(3 * link + corner, boxBits);
            }
            // Fills the last byte, so that the next place starts `size` bytes after this one.
            info.LowestFirst(0, info.Spare());
        }
    }

    static std::set<std::int64_t> MapsOf(const Line_t& spot) {
        std::set<std::int64_t> maps;
        for (const std::string& place : spot.Texts("on")) {
            maps.insert(NumberOf(place.substr(0, place.find(':'))));
        }
        return maps;
    }

    // The fields have a fixed order that is not that of the flags: references, then labels, then
    // maps. The labels are filled up to a whole byte, where the maps begin.
    std::string SpotInfo(const Country_t& country, const Line_t& spot) const {
        Bits_t info;
        info.LowestFirst(FlagsFor(spot, {{"label", 1},
                                         {"on", 2},
                                         {"county", 4},
                                         {"motorway", 8},
                                         {"next", 0x10},
                                         {"back", 0x20}}),
                         8);
        PutReference(info, spot, "county", country.counties);
        PutReference(info, spot, "motorway", country.motorways);
        PutReference(info, spot, "next", country.spots);
        PutReference(info, spot, "back", country.spots);
        if (spot.Has("label")) {
            PutLabels(info, spot);
            info.LowestFirst(0, info.Spare());
        }
        if (spot.Has("on")) {
            PutMapInfos(info, spot);
        }
        return info.Bytes();
    }

    // Flag 0x40 announces the three extended flags behind the first lists, and 0x80 the option
    // bits at the end. Options set both, even if the extended flags are all 0.
    std::string MotorwayInfo(const Country_t& country, const Line_t& road) const {
        const int surplus = IsOlder() ? 2 : 0;
        const std::int64_t extended = FlagsFor(road, {{"parent", 1}, {"list4", 2}, {"list5", 4}});
        const bool hasOptions = mOptionBits > 0;
        Bits_t info;
        info.LowestFirst(FlagsFor(road, {{"label", 1},
                                         {"list2", 2},
                                         {"list3", 4},
                                         {"next", 8},
                                         {"back", 0x10},
                                         {"spot", 0x20}}) |
                             (extended != 0 || hasOptions) << 6 | hasOptions << 7,
                         8);
        PutReference(info, road, "next", country.motorways, surplus);
        PutReference(info, road, "back", country.motorways, surplus);
        PutReference(info, road, "spot", country.spots, surplus);
        for (const std::string list : {"label", "list2", "list3"}) {
            if (road.Has(list)) {
                PutLabels(info, road, list);
                info.LowestFirst(0, info.Spare());
            }
        }
        if (extended != 0 || hasOptions) {
            info.LowestFirst(extended, 3);
        }
        if (road.Has("parent")) {
            // This index is measured in bits, not bytes: with five motorways the highest is 4, so
            // it takes 3 bits.
            info.LowestFirst(IndexOf(country.motorways, road.Value("parent", 0)),
                             BitsFor(country.motorways.size() - 1));
        }
        for (const std::string list : {"list4", "list5"}) {
            if (road.Has(list)) {
                PutLabels(info, road, list);
            }
        }
        info.LowestFirst(road.Has("part"), mOptionBits);
        return info.Bytes();
    }

    std::string CountyInfo(const Country_t& country, const Line_t& county) const {
        Bits_t info;
        info.LowestFirst(FlagsFor(county, {{"label", 1}, {"parent", 2}}), 8);
        // The corners follow from the id: county 7 has 7, 8, 9 and 10. With the flags they take 8
        // + 52 bits, and four more fill the eighth byte.
        for (int corner = 0; corner < 4; ++corner) {
            info.LowestFirst(NumberOf(county.Word(0)) + corner, cPositionBits);
        }
        info.LowestFirst(0, info.Spare());
        if (county.Has("label")) {
            PutLabels(info, county);
            info.LowestFirst(0, info.Spare());
        }
        if (county.Has("parent")) {
            info.LowestFirst(IndexOf(country.counties, county.Value("parent", 0)),
                             BitsFor(country.counties.size() - 1));
        }
        return info.Bytes();
    }

    // The first info of a kind sets the base. As `infos` grows with each call, later places are
    // not below it, and their distances from it are not negative.
    static void PutInfo(Country_t& country, int table, const Line_t& line, const std::string& info,
                        std::string& infos) {
        if (country.infoPlaces[table].empty()) {
            country.infoBases[table] = infos.size();
        }
        country.infoPlaces[table][NumberOf(line.Word(0))] = infos.size();
        infos += info;
    }

    // Spots lie with the lowest of their maps; those on none come first, as map 0.
    std::string Infos() {
        std::string infos;
        std::vector<bool> isUsed;
        // Maps are the outer loop, so the spots of a map lie together across countries, and a
        // country's spots may have others between them. `maps=` has to name the lowest map of each
        // spot, and 0 if a spot is on none; otherwise the spot gets neither info nor record.
        for (const std::int64_t map : mMaps) {
            mMapStarts.push_back(infos.size());
            for (Country_t& country : mCountries) {
                for (const Line_t& spot : country.spots) {
                    const std::set<std::int64_t> maps = MapsOf(spot);
                    if ((maps.empty() ? 0 : *maps.begin()) == map) {
                        PutInfo(country, 0, spot, SpotInfo(country, spot), infos);
                    }
                }
            }
            isUsed.push_back(infos.size() > static_cast<std::size_t>(mMapStarts.back()));
        }
        for (Country_t& country : mCountries) {
            for (const Line_t& road : country.motorways) {
                PutInfo(country, 1, road, MotorwayInfo(country, road), infos);
            }
        }
        for (Country_t& country : mCountries) {
            for (const Line_t& county : country.counties) {
                PutInfo(country, 2, county, CountyInfo(country, county), infos);
            }
        }
        // Maps at the end of the list that have no spots start at the end of all infos, not at
        // that of the spots. If the spots end at 40 and the infos at 100, such a map moves from 40
        // to 100. An empty map before a used one keeps its start.
        for (std::size_t i = isUsed.size(); i-- > 0 && !isUsed[i];) {
            mMapStarts[i] = infos.size();
        }
        return infos;
    }

    // `widths=2,1` are the least ones for references of motorways and counties.
    static int InfoWidth(const Country_t& country, int table) {
        std::int64_t farthest = 0;
        for (const auto& [id, place] : country.infoPlaces[table]) {
            farthest = std::max(farthest, place - country.infoBases[table]);
        }
        const std::vector<std::int64_t> widths = country.Values("widths");
        // Motorways use the first of `widths=` and counties the second. Spots have none, so their
        // least width is 1.
        const int least = table > 0 && table <= std::ssize(widths) ? widths[table - 1] : 1;
        return std::max(least, WidthFor(farthest));
    }

    std::string Records() {
        std::string records;
        for (const Country_t& country : mCountries) {
            for (int table = 0; table < 3; ++table) {
                // An empty table has a start as well, so that `CountryRecord` can find the three
                // of a country by index.
                mTableStarts.push_back(records.size());
                for (const auto& [id, place] : country.infoPlaces[table]) {
                    records += Number(id, 2) +
                               Number(place - country.infoBases[table], InfoWidth(country, table));
                    Bits_t positions;
                    // Spots have two positions, 26 bits in four bytes; with a width of 0, the
                    // other tables have none.
                    positions.LowestFirst(id * 5, table == 0 ? cPositionBits : 0);
                    positions.LowestFirst(id * 7, table == 0 ? cPositionBits : 0);
                    records += positions.Bytes();
                }
            }
        }
        return records;
    }

    std::string CountryRecord(const Country_t& country, std::size_t recordsSize,
                              std::size_t infosSize) const {
        constexpr int cPositionBytes = (2 * cPositionBits + 7) / 8;
        const std::int64_t key = country.Value("key", 1);
        Bits_t corners;
        for (int corner = 1; corner <= 4; ++corner) {
            corners.LowestFirst(key * 100 + corner, cCornerBits);
        }
        std::string record = Number(key | (cPositionBits - 1) << 18, 3) + corners.Bytes();
        // The index comes from the address, so `country` must be an element of `mCountries` and
        // not a copy.
        const std::size_t first = 3 * (&country - mCountries.data());
        std::int64_t widths = 0;
        for (int table = 0; table < 3; ++table) {
            const int width = InfoWidth(country, table);
            record += Number(mTableStarts[first + table], WidthFor(recordsSize)) +
                      Number(2 + width + (table == 0 ? cPositionBytes : 0), 2);
            // Two bits a table: widths of 1, 2 and 1 give 1 << 2 = 4.
            widths |= (width - 1) << 2 * table;
        }
        record += Number(widths, 1);
        for (const std::int64_t base : country.infoBases) {
            record += Number(base, WidthFor(infosSize));
        }
        return record;
    }

    const Group_t& mFile;
    std::vector<std::int64_t> mMaps, mMapStarts;
    std::vector<Country_t> mCountries;
    int mOptionBits;                                                      // of a motorway
    std::map<std::pair<std::string, std::int64_t>, std::size_t> mLabels;  // text and language
    std::string mLabelTable;
    std::vector<std::size_t> mTableStarts;  // three a country
};

}  // namespace

std::string TrafficRecords(const Group_t& traffic) {
    return TrafficWriter_t(traffic).Bytes();
}

}  // namespace map_writer
