/*
 * Finds runs of neighbouring records by asking callbacks about single records, with as few
 * questions as it can, since each may read from the file. Sorted runs are found by binary search,
 * from a hint where there is one; runs around a known record by growing strides or by their marks;
 * slices from the starts that their owners state. Records that can't be read are passed over in
 * the sorted searches and in the strides, where they count as the next readable one. Run ends are
 * exclusive, so an empty run still has a place.
 */
#include "UNT/index/record_run.h"

#include <limits>

#include "UNT/core/lookup/range_search.h"

namespace unt {
namespace {

// Asks about the first of `count` records that can be read, each `step` behind the one before.
// Where none can, `answer` stays as it is. Among too many that can't no search makes sense.
template <typename Ask, typename Answer>
Status_t AskReadable(std::uint32_t number, int step, std::uint32_t count, const Ask& ask,
                     Answer& answer) {
    constexpr std::uint32_t cMostUnreadable = 5000;  // each tries to open its map
    // A callback may have changed `answer` before it said NotFound, so the caller's default is put
    // back each time.
    const Answer otherwise = answer;
    for (std::uint32_t passed = 0; passed < std::min(count, cMostUnreadable); ++passed) {
        if (const Status_t status = ask(number + step * static_cast<int>(passed), answer);
            status != Status_t::NotFound) {
            return status;
        }
        answer = otherwise;
    }
    return count <= cMostUnreadable ? Status_t::Ok : Status_t::Failure;
}

// A search asks about the same unreadable records again and again, but passes over each only once.
CompareWithRecord_t ComparingReadable(RecordRun_t within, const CompareWithRecord_t& compare) {
    // Remembers the last gap of unreadable records and how the key compares with the record behind
    // it. The function returned holds `compare` by reference, so `compare` must outlive it.
    RecordRun_t passed;
    int orderOfPassed = 0;
    return [=, &compare](std::uint32_t number, int& order) mutable {
        std::uint32_t readable = number;
        const auto ask = [&](std::uint32_t next, int& answer) {
            // With 5 and 6 known as a gap before 7, a question about 4 fails to read 4, meets the
            // gap at 5 and takes the stored order of 7. The gap then grows to 4 to 6.
            if (passed.Contains(next)) {
                readable = passed.End();
                answer = orderOfPassed;
                return Status_t::Ok;
            }
            readable = next;
            return compare(next, answer);
        };
        order = -1;  // the key sorts before what lies behind the last record
        UNT_TRY(AskReadable(number, 1, within.End() - number, ask, order));
        // A number inside the known gap must not replace it, or the gap would shrink to its tail.
        if (readable != number && !passed.Contains(number)) {
            passed = RecordRun_t::Between(number, readable);
            orderOfPassed = order;
        }
        return Status_t::Ok;
    };
}

Status_t Search(RecordRun_t within, const CompareWithRecord_t& compare, RecordRun_t& found) {
    using enum mdb_bscf_rslt_type;
    // The binary search counts in signed 32 bits, so the end of the run has to fit too.
    if (std::uint64_t{within.first} + within.count > std::numeric_limits<std::int32_t>::max()) {
        return Status_t::Failure;
    }
    Status_t status = Status_t::Ok;
    const auto probe = [&](std::int32_t number) {
        int order = 0;
        status = compare(number, order);
        // `order` tells where the key lies, the search wants to know where the record lies, hence
        // the reversed sides. A failure stops the search and is handed on through `status`.
        return status != Status_t::Ok ? Stop : order < 0 ? After : order > 0 ? Before : Match;
    };
    std::int32_t first = 0;
    found.count = mdb_binary_search(probe, within.first, within.Last(), first);
    found.first = first;
    return status;
}

// Whether the record compares as expected: -1, 0 or 1.
Status_t HasOrder(const CompareWithRecord_t& compare, std::uint32_t number, int expected,
                  bool& answer) {
    int order = 0;
    UNT_TRY(compare(number, order));
    // A comparison may answer with any size of number, so only its sign is compared.
    answer = OrderOf(order, 0) == expected;
    return Status_t::Ok;
}

// A hint is often the very answer, which its two ends show. They may lie on other pages of the file
// than the answer, so they are asked only when the middle is a match too.
Status_t FindRunInHint(RecordRun_t hint, const CompareWithRecord_t& compare, RecordRun_t& found) {
    // This also takes the empty hint, for which the middle below would wrap.
    if (hint.count <= 2) {
        return Search(hint, compare, found);
    }
    const std::uint32_t middle = hint.first + (hint.count - 1) / 2;
    int order = 0;
    UNT_TRY(compare(middle, order));
    if (order != 0) {
        // The middle is already ruled out, so neither half includes it.
        return Search(order < 0 ? RecordRun_t::Between(hint.first, middle)
                                : RecordRun_t::Between(middle + 1, hint.End()),
                      compare, found);
    }
    bool isWhole = false;
    // In a sorted run two matching ends prove all between them: a hint of 10 to 14 is confirmed by
    // asking 12, 10 and 14.
    UNT_TRY(HasOrder(compare, hint.first, 0, isWhole));
    UNT_TRY(isWhole ? HasOrder(compare, hint.Last(), 0, isWhole) : Status_t::Ok);
    found = hint;
    return isWhole ? Status_t::Ok : Search(hint, compare, found);
}

// How many of the `room` records on one side are alike. Strides double, because most runs are
// short.
Status_t CountAlike(std::uint32_t number, int direction, std::uint32_t room,
                    const TestOfRecord_t& isAlike, std::uint32_t& count) {
    count = 0;
    // Distance `count` is known to be alike and distance `unlike` is not, or lies just outside the
    // room. The loop closes in until they are neighbours.
    std::uint64_t unlike = std::uint64_t{room} + 1;
    while (count + 1 < unlike) {
        // Doubles until the midpoint is nearer, then halves. With a room of 10 and four alike, it
        // asks at 1, 3, 7, 5 and 4.
        const std::uint64_t distance = std::min(2 * std::uint64_t{count} + 1, (count + unlike) / 2);
        bool answer = false;
        // A stride that lands on an unreadable record looks on in the same direction, at most to
        // the end of the room. If nothing there can be read, `answer` stays false and the stride
        // counts as unlike.
        UNT_TRY(AskReadable(number + direction * static_cast<std::uint32_t>(distance), direction,
                            room + 1 - static_cast<std::uint32_t>(distance), isAlike, answer));
        if (answer) {
            count = distance;
        } else {
            unlike = distance;
        }
    }
    return Status_t::Ok;
}

}  // namespace

Status_t CheckedRun(std::uint32_t first, std::uint32_t end, std::uint32_t count, RecordRun_t& run) {
    // An `end` equal to `first` passes as an empty run, and `end` may be `count` + 1 because it is
    // exclusive. Testing `first` for 0 before the rest keeps `end - 1` from wrapping.
    if (first == 0 || end < first || end - 1 > count) {
        return Status_t::Failure;
    }
    run = RecordRun_t::Between(first, end);
    return Status_t::Ok;
}

Status_t FindRun(RecordRun_t within, const CompareWithRecord_t& compare, RecordRun_t& found) {
    return Search(within, ComparingReadable(within, compare), found);
}

Status_t FindRun(RecordRun_t within, RecordRun_t hint, const CompareWithRecord_t& compare,
                 RecordRun_t& found) {
    // All searches below share this one function and with it the gap it remembers.
    const CompareWithRecord_t readable = ComparingReadable(within, compare);
    hint = hint.Within(within);
    if (hint == within) {
        return Search(within, readable, found);
    }
    UNT_TRY(FindRunInHint(hint, readable, found));
    bool isSure = true;
    // A result at an edge of the hint may go on outside it, or the key may lie outside altogether.
    // The neighbour there must sort strictly apart from the key; if it doesn't, the whole run is
    // searched. For a hint of 10 to 14 and a result of 10 to 12, only record 9 is asked.
    if (found.first == hint.first && hint.first > within.first) {
        UNT_TRY(HasOrder(readable, hint.first - 1, 1, isSure));
    }
    if (isSure && found.End() == hint.End() && hint.End() < within.End()) {
        UNT_TRY(HasOrder(readable, hint.End(), -1, isSure));
    }
    return isSure ? Status_t::Ok : Search(within, readable, found);
}

// The record itself counts as alike without being asked. With three alike before record 20 and two
// behind it, the run is 17 to 22.
Status_t FindRunAround(RecordRun_t within, std::uint32_t number, const TestOfRecord_t& isAlike,
                       RecordRun_t& found) {
    if (!within.Contains(number)) {
        return Status_t::Failure;
    }
    std::uint32_t before = 0;
    std::uint32_t after = 0;
    UNT_TRY(CountAlike(number, -1, number - within.first, isAlike, before));
    UNT_TRY(CountAlike(number, 1, within.Last() - number, isAlike, after));
    found = {number - before, before + 1 + after};
    return Status_t::Ok;
}

// Walks one record at a time, back to the nearest mark and on to the next. With marks at 3 and 7,
// record 5 gives the run 3 to 6. The first record of `within` begins a run even without a mark, so
// it isn't asked.
Status_t FindMarkedRun(RecordRun_t within, std::uint32_t number, const TestOfRecord_t& isMarked,
                       RecordRun_t& found) {
    if (!within.Contains(number)) {
        return Status_t::Failure;
    }
    bool isFirst = false;
    std::uint32_t first = number;
    for (; first > within.first; --first) {
        UNT_TRY(isMarked(first, isFirst));
        if (isFirst) {
            break;
        }
    }
    std::uint32_t end = number + 1;
    for (; end < within.End(); ++end) {
        UNT_TRY(isMarked(end, isFirst));
        if (isFirst) {
            break;
        }
    }
    found = RecordRun_t::Between(first, end);
    return Status_t::Ok;
}

Status_t FindSliceEnd(RecordRun_t laterOwners, const StartOfSlice_t& startOf,
                      std::uint32_t lastRecord, std::uint32_t& end) {
    // Has to be 0 at the start, because the loop runs on for as long as no later owner has stated
    // a start.
    end = 0;
    for (std::uint32_t owner = laterOwners.first; end == 0 && laterOwners.Contains(owner);
         ++owner) {
        UNT_TRY(startOf(owner, end));
    }
    end = end != 0 ? end : lastRecord + 1;
    return Status_t::Ok;
}

// With starts 1, 0 and 5 and `lastRecord` 9, owner 1 gets records 1 to 4, owner 2 is NotFound and
// owner 3 gets 5 to 9. `owner` must not exceed `owners.cnt`, since the number of later owners is
// their difference.
Status_t FindSlice(const Table_t& owners, std::uint32_t owner, const StartOfSlice_t& startOf,
                   std::uint32_t lastRecord, RecordRun_t& slice) {
    std::uint32_t first = 0;
    std::uint32_t end = 0;
    UNT_TRY(startOf(owner, first));
    if (first == 0) {
        return Status_t::NotFound;
    }
    UNT_TRY(FindSliceEnd({owner + 1, owners.cnt - owner}, startOf, lastRecord, end));
    // The starts come from the file and may fall from one owner to the next, which is a Failure
    // here.
    return CheckedRun(first, end, lastRecord, slice);
}

}  // namespace unt
