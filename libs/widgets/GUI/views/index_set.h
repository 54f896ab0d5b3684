#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <map>
#include <vector>

namespace gui {

inline constexpr std::size_t NSNotFound = std::numeric_limits<std::int64_t>::max();

// Indexes, kept as runs: a long range costs no more than one index.
class IndexSet_t {
public:
    IndexSet_t() = default;
    explicit IndexSet_t(std::size_t index) { add(index, index); }

    void add(std::size_t first, std::size_t last);  // of which none is in the set yet
    void remove(std::size_t index);

    bool contains(std::size_t index) const;
    bool empty() const { return mRuns.empty(); }
    std::size_t count() const;
    std::size_t firstIndex() const { return empty() ? NSNotFound : mRuns.begin()->second; }
    std::size_t lastIndex() const { return empty() ? NSNotFound : mRuns.rbegin()->first; }
    std::vector<std::size_t> indexes() const;

private:
    std::map<std::size_t, std::size_t> mRuns;  // from the last index of each to its first
};

}  // namespace gui
