#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "MIC/MDR/progress.h"
#include "MIC/MDR/table_writer.h"
#include "UNT/index/file/street_lists.h"

namespace md2 {

// Throws mdr::Exception_t when the streets of places of that kind can't be read.
void CheckRead(unt::Status_t status, unt::PlaceKind_t kind);

// The first letters of names that follow each other, with the first record of each.
class Prefixes_t {
public:
    // The letters of the next name count as new.
    void BeginList() { mLast = 0; }
    void Add(std::string name, std::uint32_t record);

    std::uint32_t size() const { return static_cast<std::uint32_t>(mEntries.size()); }
    unt::Table_t Write(mdr::Output_t& out) const;

private:
    struct Entry_t {
        std::uint32_t letters = 0;
        std::uint32_t record = 0;
    };

    std::vector<Entry_t> mEntries;
    std::uint32_t mLast = 0;
};

// How many of the streets of all levels are done.
class StreetProgress_t {
public:
    StreetProgress_t(mdr::ProgressCallback_t callback, std::uint64_t expected)
        : mProgress(std::move(callback), expected) {
        mProgress.UpdateCallback(0);
    }

    void Step() { mProgress.UpdateCallback(++mDone); }
    void Finish() { mProgress.Finish(); }

private:
    mdr::Progress_t mProgress;
    std::uint64_t mDone = 0;
};

// Writes a bit for each street of all cities, of all states or of all countries: whether it has
// another name than the one before.
class StreetSteps_t {
public:
    // Where the bits and the prefixes of a place's streets begin.
    struct ListStart_t {
        std::uint32_t bit = unt::gcNone;
        std::uint32_t prefix = unt::gcNone;  // of Prefixes()
    };

    // `index`, `out` and `progress` must outlive the steps.
    StreetSteps_t(unt::MDB_mdr_work_area_type& index, unt::PlaceKind_t kind, mdr::Output_t& out,
                  StreetProgress_t& progress);

    // The streets of `list.slice`. Throws mdr::Exception_t when one can't be read.
    void Add(const unt::StreetList_t& list);
    // For streets that stand in the table of the kind: where each list begins, in rising order. The
    // last one ends with the table.
    void Add(const std::vector<std::uint32_t>& starts);
    unt::Table_t Finish();

    // In the order in which they were added, once all is finished. An empty list has none.
    const std::vector<ListStart_t>& Starts() const { return mStarts; }
    const Prefixes_t& Prefixes() const { return mPrefixes; }

private:
    struct Street_t {
        unt::MDB_mdr_ustreet_type record;
        std::uint32_t number = 0;
        std::uint32_t list = 0;
        bool has_prefix = false;  // if it begins a name
        bool may_begin_name = false;
        std::string name = {};  // else it is not read
    };

    bool HasPrefixes(const unt::StreetList_t& list) const;
    void WriteSteps();
    void ReadNames();
    bool BeginsName(const Street_t& street, bool beginsList) const;

    unt::MDB_mdr_work_area_type& mIndex;
    unt::PlaceKind_t mKind;
    StreetProgress_t& mProgress;
    mdr::TableWriter_t mSteps;
    std::vector<Street_t> mStreets;  // which are not written yet
    std::vector<ListStart_t> mStarts;
    Prefixes_t mPrefixes;
    std::string mLastName;
};

}  // namespace md2
