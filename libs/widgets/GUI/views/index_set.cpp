/*
 * Keeps the set as runs that don't overlap, keyed by their last index, so that one lower_bound
 * finds the only run that could hold an index.
 */
#include "GUI/views/index_set.h"

namespace gui {

void IndexSet_t::add(std::size_t first, std::size_t last) {
    if (first <= last) {
        mRuns.emplace_hint(mRuns.end(), last, first);
    }
}

// Removing 4 from the run 2 to 6 leaves 2 to 3 and 5 to 6. The check keeps index - 1 from wrapping
// at 0; when the last index goes, add ignores the reversed range.
void IndexSet_t::remove(std::size_t index) {
    if (!contains(index)) {
        return;
    }
    const auto run = mRuns.extract(mRuns.lower_bound(index));
    if (index > run.mapped()) {
        add(run.mapped(), index - 1);
    }
    add(index + 1, run.key());
}

bool IndexSet_t::contains(std::size_t index) const {
    const auto run = mRuns.lower_bound(index);
    return run != mRuns.end() && run->second <= index;
}

std::size_t IndexSet_t::count() const {
    std::size_t count = 0;
    for (const auto& [last, first] : mRuns) {
        count += last - first + 1;
    }
    return count;
}

std::vector<std::size_t> IndexSet_t::indexes() const {
    std::vector<std::size_t> indexes;
    for (const auto& [last, first] : mRuns) {
        for (std::size_t index = first; index <= last; ++index) {
            indexes.push_back(index);
        }
    }
    return indexes;
}

}  // namespace gui
