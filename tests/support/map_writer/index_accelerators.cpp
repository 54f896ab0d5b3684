// Small tables of the first bytes of names.
#include "support/map_writer/index_writer.h"

namespace map_writer {

// Sizes are stored reduced: with keys of 4 bytes and numbers of 2 this is 1 | 1 << 1 | 4 << 3 | 3
// << 8 = 0x323, if `significant` is absent. KeySize must not be 0, which AddFlatAccelerator
// checks.
int IndexWriter_t::AcceleratorFormat(int numberSize) const {
    return 1 | (numberSize - 1) << 1 | (KeySize() + numberSize - 2) << 3 | (KeySize() - 1) << 8 |
           mIndex.Value("significant", 0) << 12;
}

// `first` is the number of the first name.
std::string IndexWriter_t::AcceleratorEntries(const std::vector<std::string>& names,
                                              std::size_t first, int numberSize) const {
    // Needs sorted names, as a start is compared just with the last one entered. With keys of 2
    // bytes and no sort order, "ab", "abc" and "b" from number 1 on give "ab" with 1 and "b",
    // padded with a zero byte, with 3.
    std::string entries, lastKey;
    for (std::size_t i = 0; i < names.size(); ++i) {
        std::string start = names[i].substr(0, mIndex.Value("significant", KeySize()));
        if (const std::string key = mNames.KeyOf(start); i == 0 || key != lastKey) {
            start.resize(KeySize());
            entries += start + Number(first + i, numberSize);
            lastKey = key;
        }
    }
    return entries;
}

// Both answer its number; 0 for none.
int IndexWriter_t::AddAccelerator(const std::string& table) {
    mAccelerators.push_back(WithLength(table));
    return mAccelerators.size();
}

int IndexWriter_t::AddFlatAccelerator(const std::vector<std::string>& names) {
    const int numberSize = WidthFor(names.size());
    return KeySize() == 0 || names.empty()
               ? 0
               : AddAccelerator(Number(AcceleratorFormat(numberSize), 2) +
                                AcceleratorEntries(names, 1, numberSize));
}

void IndexWriter_t::AddSparseKeys(const std::string& table, const std::vector<std::string>& names) {
    constexpr int cKeySize = 4;
    Records_t records;
    // Takes every n-th name, n being `sparse`: of five names with 2 it takes 1, 3 and 5. Without
    // `sparse` the loop never starts.
    for (std::size_t i = 0; mIndex.Has("sparse") && i < names.size();
         i += mIndex.Value("sparse", 1)) {
        records.push_back((names[i] + Number(0, cKeySize)).substr(0, cKeySize) +
                          Number(i + 1, WidthFor(names.size())));
    }
    AddTable(table, records, cKeySize << 8);
}

}  // namespace map_writer
