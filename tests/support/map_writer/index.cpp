/*
 * Writes the search index of a recipe into one subfile, table by table. The constructor of
 * IndexWriter_t does all the work in a fixed order, and IndexFile just takes the bytes. The set of
 * omitted tables comes first because the table writers ask it, and the labels come next because
 * later tables refer to their places. Later steps also collect accelerators and the records of
 * each map, which are written once they are complete. AddTable and AddPacked fill in the
 * descriptor of a table at its place in the header as they append the data.
 */
#include "support/map_writer/index.h"

#include <bit>

#include "support/map_writer/index_writer.h"

namespace map_writer {
namespace {

// Where the header tells of each table, by the name that `omit=` has for it.
const std::map<std::string, std::size_t> cTableAt = {
    {"maps", 29},
    {"cities", 85},
    {"codes", 99},
    {"streets", 113},
    {"street-keys", 127},
    {"groups", 141},
    {"features", 167},
    {"feature-keys", 181},
    {"states", 195},
    {"countries", 209},
    {"types", 258},
    {"type-members", 272},
    {"city-streets", gcCityStreetsAt},
    {"state-streets", 300},
    {"country-streets", 314},
    {"state-maps", 328},
    {"country-maps", 342},
    {"country-cities", 356},
    {"country-states", 370},
    {"state-cities", 384},
    {"state-names", 398},
    {"country-names", 412},
    {"feature-labels", 498},
    {"finders", 512},
    {"finder-blocks", 526},
    {"state-finders", 540},
    {"country-finders", 554},
};

// Of an empty table too.
constexpr std::size_t cFlagsInDescriptor = 10;

// How a version says that it has no lists of states, or of countries.
constexpr int cNoStreetLists = 0x800;

}  // namespace

IndexWriter_t::IndexWriter_t(const Recipe_t& recipe, const Group_t& index)
    : mIndex(index),
      mVersion(index.Value("version", 0)),
      mNames(recipe, index),
      mFile("MDR", index.Value("header", 784)),
      mHasLabels(index.Text("labels") != "tiles") {
    OmitTablesOfVersion();
    mFile.Put(21, Number(index.Value("codepage", 1252), 2) + Number(index.Value("sort", 1), 2));
    AddLabels();
    AddStreets();
    AddTokens();
    // The street lists go before the spellings, which take the results of these two calls.
    mStateStreets = AddRegionStreets("state", mNames.states);
    mCountryStreets = AddRegionStreets("country", mNames.countries);
    AddCities();
    AddRegionsOfMaps();
    AddSpellings("state", mNames.states, mStateStreets);
    AddSpellings("country", mNames.countries, mCountryStreets);
    AddZones();
    AddAddressFormats();
    AddCodes();
    AddFinders();
    AddFeatures();
    AddFeatureClasses();
    AddFeatureTypes();
    // Must follow the steps that add accelerators, such as AddFeatures, as their numbers are
    // positions in this list.
    mFile.Table(246, Joined(mAccelerators));
    AddSurveyGrid(
        index, mNames.maps.size(),
        [&](const std::string& name) { return mLabels.at(InCodePage(name, index)); }, mFile);
    AddJapaneseAddresses(index, mNames, mFile);
    AddPhones(index, mNames.maps.size(), mFile);
    if (index.Has("delimiters")) {
        mFile.Put(620, Number(mFile.End(), 4));
        mFile.Append(index.Text("delimiters") + '\0');
    }
    // Stays last among the tables: it writes out the record lists that the steps above have
    // gathered for each map.
    AddMaps();
}

void IndexWriter_t::OmitTablesOfVersion() {
    const auto omitRegions = [&](const std::string& kind) {
        for (const char* const table : {"-maps", "-names", "-streets", "-cities", "-finders"}) {
            mOmitted.insert(kind + table);
        }
        mOmitted.insert("country-states");
        // Written straight into the header, so the flag is there although the table is not. For
        // countries it lands at 314 + 10 = 324, behind the offset, the size and the width of a
        // record.
        mFile.Put(cTableAt.at(kind + "-streets") + cFlagsInDescriptor, Number(cNoStreetLists, 4));
    };
    const std::vector<std::string> said = mIndex.Texts("omit");
    mOmitted.insert(said.begin(), said.end());
    if (mVersion == 1) {
        mOmitted.insert({"finders", "finder-blocks", "state-finders", "country-finders"});
    } else if (mVersion == 2) {
        // Version 2 keeps one kind of region: states if there are some, otherwise countries.
        omitRegions(mNames.HasStates() ? "country" : "state");
    }
}

// The first record gives the size for the whole table, so records must have equal lengths. An
// empty or omitted table leaves its descriptor as it was.
void IndexWriter_t::AddTable(const std::string& table, const Records_t& records,
                             std::int64_t flags) {
    if (!records.empty() && !Omits(table)) {
        mFile.Table(cTableAt.at(table), Joined(records),
                    Number(records[0].size(), 2) + Number(flags, 4));
    }
}

// Its size counts bits too.
void IndexWriter_t::AddPacked(const std::string& table, const Bits_t& bits, std::size_t count,
                              int width, int flags) {
    if (count != 0 && !Omits(table)) {
        // The descriptor goes first, while the end of the file is still where the bits will begin.
        // Three entries of 13 bits give a size of 39.
        mFile.Put(cTableAt.at(table), Number(mFile.End(), 4) + Number(count * width, 4) +
                                          Number(width, 2) + Number(flags, 4));
        mFile.Append(bits.Bytes());
    }
}

// Answers the size of an entry, which is also that of a reference to one.
std::size_t IndexWriter_t::AddList(const std::string& table, const Slices_t& list,
                                   std::size_t highest) {
    // Wide enough for the largest entry as well as for a position in the list, because both are
    // written in this size.
    const int size = WidthFor(std::max(highest, list.entries.size()));
    Records_t records;
    for (const int entry : list.entries) {
        records.push_back(Number(entry, size));
    }
    AddTable(table, records);
    // Size 0 tells the caller that there is no list to refer to.
    return records.empty() || Omits(table) ? 0 : size;
}

void IndexWriter_t::AddFinderList(const std::string& table, const Slices_t& list) {
    // Finders count from 1, so the highest number is the size itself: five finders need 3 bits.
    const int width = std::bit_width(mNames.finders.size());
    Bits_t bits;
    for (const int entry : list.entries) {
        bits.LowestFirst(entry, width);
    }
    AddPacked(table, bits, list.entries.size(), width, 0);
}

// Fills mLabels even when the index has no labels of its own, since other steps look texts up
// regardless of that, AddFinders for one. In that case just the tables are left out.
void IndexWriter_t::AddLabels() {
    std::vector<const std::string*> texts;
    const auto gather = [&](const auto&... lists) {
        (std::ranges::transform(lists, std::back_inserter(texts),
                                [](const auto& name) { return &name.text; }),
         ...);
    };
    gather(mNames.countries, mNames.states, mNames.cities, mNames.streets, mNames.codes,
           mNames.finders, mNames.features);
    // A map may write a name otherwise than the spelling that it sorts with.
    const std::vector<Named_t> nations = mNames.Gather("nation"), states = mNames.Gather("state");
    gather(nations, states);
    // Filled completely before pointers to its strings are taken; a later push_back could move
    // them. Like `nations` and `states`, it has to outlive the loops over `texts`.
    std::vector<std::string> surveys;
    for (const Line_t& survey : mIndex.All("survey")) {
        surveys.push_back(InCodePage(survey.Word(0), mIndex));
    }
    std::ranges::transform(surveys, std::back_inserter(texts),
                           [](const auto& name) { return &name; });

    const bool isCoded = mIndex.Text("labels") == "huffman";
    // The leading zero byte keeps place 0 from belonging to any label. The code is built from all
    // texts together, so they are joined before the first is coded.
    std::string all, block(1, '\0');
    for (const std::string* text : texts) {
        all += isCoded ? *text : "";
    }
    const Huffman_t huffman(all);
    for (const std::string* text : texts) {
        // Takes the place before the text is appended, and a text seen before keeps its first
        // place. Uncoded, "A" and then "BC" get 1 and 3.
        if (mLabels.try_emplace(*text, block.size()).second) {
            block += isCoded ? huffman.Coded(*text) : *text + '\0';
        }
    }
    if (mHasLabels) {
        mLabelSize = std::max(WidthFor(block.size()), 3);
        mFile.Table(223, block, Number(isCoded, 1));
        mFile.Table(232, isCoded ? huffman.Table() : "", Number(1, 2));
    }
}

// The language has the lowest 6 bits, so it must stay below 64. Language 4 on a base name without
// `shown` gives 0x84.
std::string FormOf(const Named_t& name) {
    return Number(
        name.line->Value("language", 0) | name.line->Has("shown") << 6 | name.IsBase() << 7, 1);
}

std::string IndexFile(const Recipe_t& recipe, const Group_t& index) {
    return IndexWriter_t(recipe, index).Bytes();
}

}  // namespace map_writer
