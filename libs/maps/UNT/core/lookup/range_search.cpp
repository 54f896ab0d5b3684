#include "UNT/core/lookup/range_search.h"

namespace unt {

namespace {

using enum mdb_bscf_rslt_type;

// Indexes have 64 bits here, so that the neighbours of the lowest and the highest exist.
class RangeSearch_t {
public:
    RangeSearch_t(const std::function<mdb_bscf_rslt_type(std::int32_t)>& compare,
                  std::int64_t first, std::int64_t last)
        : mCompare(compare), mLow(first), mHigh(last) {}

    // False when nothing matches or the callback stops the search.
    bool Run() {
        std::int64_t match = 0;
        return FindAnyMatch(match) && FindOutermostMatch(match, mHigh) &&
               FindOutermostMatch(match, mLow) && (mLastProbe == mLow || Probe(mLow) == Match);
    }

    std::int64_t Low() const { return mLow; }
    std::int64_t High() const { return mHigh; }

private:
    mdb_bscf_rslt_type Probe(std::int64_t index) {
        mLastProbe = index;
        return mCompare(static_cast<std::int32_t>(index));
    }

    bool FindAnyMatch(std::int64_t& match) {
        while (mLow <= mHigh) {
            match = (mLow + mHigh) >> 1;
            const mdb_bscf_rslt_type result = Probe(match);
            if (result == After) {
                mHigh = match - 1;
            } else if (result == Before) {
                mLow = match + 1;
            } else {
                return result == Match;
            }
        }
        return false;
    }

    // Brings `end`, on either side of a match, to the outermost match there.
    bool FindOutermostMatch(std::int64_t match, std::int64_t& end) {
        const int outwards = end > match ? 1 : -1;
        while (match != end) {
            const std::int64_t middle = match + (end - match + outwards) / 2;
            const mdb_bscf_rslt_type result = Probe(middle);
            if (result >= Stop) {
                return false;
            }
            if (result == Match) {
                match = middle;
            } else {
                end = middle - outwards;
            }
        }
        return true;
    }

    const std::function<mdb_bscf_rslt_type(std::int32_t)>& mCompare;
    std::int64_t mLow, mHigh;
    std::int64_t mLastProbe = 0;
};

}  // namespace

std::uint32_t mdb_binary_search(const std::function<mdb_bscf_rslt_type(std::int32_t)>& compare,
                                std::int32_t first, std::int32_t last, std::int32_t& start) {
    RangeSearch_t search(compare, first, last);
    const bool isFound = search.Run();
    start = static_cast<std::int32_t>(search.Low());
    return isFound ? static_cast<std::uint32_t>(search.High() - search.Low() + 1) : 0;
}

}  // namespace unt
