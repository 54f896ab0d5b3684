// The maps of the index. In a version, each lists its records in the other tables.
#include "support/map_writer/index_writer.h"

namespace map_writer {
namespace {

constexpr const char* cListedTables[gcListedKinds] = {
    "features",     "features",      "streets",         "cities",  "codes",
    "city-streets", "state-streets", "country-streets", "finders",
};

// Its length, then where each list begins and how many records it has, and the lists.
class ListBlock_t {
public:
    explicit ListBlock_t(std::size_t length) : mLength(length) {}

    void Add(const std::vector<int>& records, int entrySize, bool tellsCount = true) {
        mHead += Number(mLength + mLists.size(), 4) + Number(records.size(), tellsCount ? 4 : 0);
        for (const int record : records) {
            mLists += Number(record, entrySize);
        }
    }
    std::string Bytes() const { return Number(mLength, 2) + mHead + mLists; }

private:
    std::size_t mLength;
    std::string mHead, mLists;
};

}  // namespace

std::vector<int> IndexWriter_t::RecordsOf(int map, Listed_t kind) const {
    const auto found = mListed[kind].ofMaps.find(map);
    return found == mListed[kind].ofMaps.end() || Omits(cListedTables[kind]) ? std::vector<int>()
                                                                             : found->second;
}

// Of its streets in countries, those in zones stand in a block of their own.
std::string IndexWriter_t::ListsOf(int map) const {
    ListBlock_t block(70);
    for (int number = Features; number < gcListedKinds; ++number) {
        const auto kind = static_cast<Listed_t>(number);
        std::vector<int> records = RecordsOf(map, kind);
        if (kind == CountryStreets) {
            std::erase_if(records, [&](int record) { return record <= mZoneStreetsCount; });
        }
        // As many features as records of their groups.
        block.Add(records, WidthFor(mListed[kind].count), kind != FeatureGroups);
    }
    return block.Bytes();
}

std::string IndexWriter_t::ZoneListOf(int map) const {
    std::vector<int> records = RecordsOf(map, CountryStreets);
    std::erase_if(records, [&](int record) { return record > mZoneStreetsCount; });
    ListBlock_t block(10);
    block.Add(records, WidthFor(mListed[CountryStreets].count));
    return block.Bytes();
}

void IndexWriter_t::AddMaps() {
    Records_t records;
    for (int map = 1; map <= std::ssize(mNames.maps); ++map) {
        std::string& record = records.emplace_back(Number(mNames.maps[map - 1]->Value("id", 1), 4));
        if (mVersion != 0) {
            record += Number(mFile.End(), 4);
            mFile.Append(ListsOf(map));
        }
        if (mVersion != 0 && mZoneStreetsCount != 0) {
            record += Number(mFile.End(), 4);
            mFile.Append(ZoneListOf(map));
        }
    }
    AddTable("maps", records, (mVersion != 0) | (mVersion == 2) << 1);
}

}  // namespace map_writer
