// Sorts 100,000 street names with a map's single-byte table, and with ICU's collator. Each gets the
// names in the encoding that it works in, and compares three levels.

#include <benchmark/benchmark.h>
#include <unicode/coll.h>

#include <algorithm>
#include <memory>
#include <random>

#include "UNT/core/text/collation.h"
#include "UNT/core/text/sort_table.h"
#include "UNT/core/text/testing.h"

namespace {

// Many begin alike, and some differ only in accent or case.
std::vector<std::string> StreetNames() {
    // Bytes above 0x7F are Windows-1252 letters, so that the single-byte table can weigh them as
    // they stand.
    const char* const syllables[] = {"ber",   "lin", "ma",  "r\xE9", "re", "c\xF4",
                                     "m\xFC", "ton", "wal", "den",   "o",  "ak",
                                     "field", "ha",  "ven", "s",     "Ton"};
    // The literal is split after \xDF because a hex escape swallows the hex digits that follow,
    // and "e" is one.
    const char* const kinds[] = {" Street", " Road", " Avenue",
                                 "stra\xDF"
                                 "e",
                                 "weg"};
    // The fixed seed gives both benchmarks the same names in the same order.
    std::mt19937 random(1);
    std::vector<std::string> names(100'000);
    for (std::string& name : names) {
        name = static_cast<char>('A' + random() % 26);
        for (unsigned count = 2 + random() % 3; count > 0; --count) {
            name += syllables[random() % std::size(syllables)];
        }
        name += kinds[random() % std::size(kinds)];
    }
    return names;
}

template <typename Text, typename Less>
void Sort(benchmark::State& state, const std::vector<Text>& names, Less less) {
    for (auto _ : state) {
        // Sorts pointers, so that swaps move no texts and `names` keeps its random order for the
        // next round. Filling the vector is part of the measured time.
        std::vector<const Text*> order;
        for (const Text& name : names) {
            order.push_back(&name);
        }
        std::ranges::sort(order, [&](const Text* a, const Text* b) { return less(*a, *b); });
        // Keeps the compiler from dropping a sort whose result nothing reads.
        benchmark::DoNotOptimize(order);
    }
}

void MapTable(benchmark::State& state) {
    using namespace unt;
    MDB_srt_wa_tag_type srt;
    srt.srt_file = testing::FileOf(testing::SortFile({testing::LatinTable()}), 4096);
    // Opening also loads the plain weights, before the clock starts.
    if (MDB_open_srt_work_area(srt, 7, 1) != Status_t::Ok) {
        return state.SkipWithError("the sort file does not open");
    }
    // Levels count from 0, so 2 as the highest level makes three, as many as ICU's default
    // strength compares.
    Sort(state, StreetNames(), [&](const std::string& a, const std::string& b) {
        return mdb_chr_strncmp_lvls(srt, a, b, gcWholeTexts, 2) < 0;
    });
}

void IcuCollator(benchmark::State& state) {
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::Collator> collator(
        icu::Collator::createInstance(icu::Locale::getRoot(), error));
    // The conversion to UTF-16 happens here, outside the measured loop, so that the collator is
    // timed on its native encoding.
    std::vector<icu::UnicodeString> names;
    for (const std::string& name : StreetNames()) {
        names.emplace_back(name.c_str(), "windows-1252");
    }
    Sort(state, names, [&](const icu::UnicodeString& a, const icu::UnicodeString& b) {
        return collator->compare(a, b, error) < 0;
    });
}

BENCHMARK(MapTable)->Unit(benchmark::kMillisecond);
BENCHMARK(IcuCollator)->Unit(benchmark::kMillisecond);

}  // namespace
