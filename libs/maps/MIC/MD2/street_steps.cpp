/*
 * Finds where street names change in the lists of one kind of place, and writes a bit for each
 * street and the first letters of new names. Add() reads the street records and queues them;
 * WriteSteps() fetches the names of a full queue map by map, then writes the bits in the order of
 * the lists. The last name and the list starts outlive a queue, so a list may stretch over
 * several. Finish() writes what is still queued, and the starts and prefixes are complete only
 * after it.
 */
#include "MIC/MD2/street_steps.h"

#include <algorithm>

#include "MIC/MDR/exception.h"
#include "UNT/core/text/collation.h"
#include "UNT/index/address/fuzzy.h"

namespace md2 {
namespace {

using mdr::Check;

// Fills the 24 bits that Write() gives to the letters of an entry.
constexpr unsigned cLetters = 3;

// Of a city whose streets have prefixes.
constexpr std::uint32_t cFewestStreets = 2500;

// Bounds the memory for queued records and names. A larger queue needs fewer passes over the maps.
constexpr std::size_t cNamesAtOnce = 1 << 16;

}  // namespace

void CheckRead(unt::Status_t status, unt::PlaceKind_t kind) {
    Check(status == unt::Status_t::Ok,
          kind == unt::PlaceKind_t::City    ? L"Error indexing city lloc table"
          : kind == unt::PlaceKind_t::State ? L"Error indexing state lloc table"
                                            : L"Error indexing country lloc table");
}

// Compares with the last entry only, which suffices because names arrive in order within a list.
// The same letters may return in a later list and then get an entry of their own.
void Prefixes_t::Add(std::string name, std::uint32_t record) {
    unt::mdb_fzy_strip_whitespace(name);
    name.resize(cLetters);  // a shorter one is filled up with zeros
    std::uint32_t letters = 0;
    for (unsigned i = 0; i < cLetters; ++i) {
        // The first letter goes into the lowest byte: OAK becomes 0x4b414f. The cast to an
        // unsigned byte keeps letters from 0x80 up from setting the bits above them.
        letters |= std::uint32_t{static_cast<std::uint8_t>(name[i])} << 8 * i;
    }
    // A name with no letters left gives 0 and gets no entry. That also lets 0 stand in mLast for
    // no entry yet.
    if (letters != 0 && letters != mLast) {
        mEntries.push_back({letters, record});
        mLast = letters;
    }
}

unt::Table_t Prefixes_t::Write(mdr::Output_t& out) const {
    constexpr std::uint32_t cFlags = 3;
    const mdr::RecordForm_t<Entry_t> form(
        {{8 * cLetters, &Entry_t::letters}, {32, &Entry_t::record}});
    mdr::TableWriter_t table(out);
    for (const Entry_t& entry : mEntries) {
        form.Write(entry, table);
    }
    return table.Finish(form.Bytes(), cFlags);
}

StreetSteps_t::StreetSteps_t(unt::MDB_mdr_work_area_type& index, unt::PlaceKind_t kind,
                             mdr::Output_t& out, StreetProgress_t& progress)
    : mIndex(index), mKind(kind), mProgress(progress), mSteps(out) {}

void StreetSteps_t::Add(const unt::StreetList_t& list) {
    const bool hasPrefixes = HasPrefixes(list);
    const bool hasGroupBits = HasStreetGroupBits(mIndex, list);
    const auto listNumber = static_cast<std::uint32_t>(mStarts.size());
    // Made for an empty list too, so that the starts stay in step with the added lists; both its
    // fields then remain gcNone.
    mStarts.emplace_back();
    for (std::uint32_t number = list.slice.first; number < list.slice.End(); ++number) {
        Street_t street{
            .record = {}, .number = number, .list = listNumber, .has_prefix = hasPrefixes};
        CheckRead(MDB_mdr_get_lloc_rec(mIndex, list, number, street.record), mKind);
        // Where the index marks the groups of equal names, only a marked street needs its name
        // read. The first of a list is read in any case, because its name must be known for the
        // prefixes and for comparing the next one.
        street.may_begin_name =
            !hasGroupBits || number == list.slice.first || unt::BeginsGroup(street.record.lbl_ref);
        mStreets.push_back(std::move(street));
        if (mStreets.size() == cNamesAtOnce) {
            WriteSteps();
        }
    }
}

// Records count from 1 and an end is exclusive: with starts 1 and 4 in a table of five streets,
// the lists are 1 to 3 and 4 to 5. Two equal starts make an empty list; falling starts, or one
// behind the table, throw.
void StreetSteps_t::Add(const std::vector<std::uint32_t>& starts) {
    unt::StreetList_t list;
    list.place.csc_kind = mKind;
    const std::uint32_t tableEnd = StreetTable(mIndex, mKind).cnt + 1;
    for (std::size_t i = 0; i < starts.size(); ++i) {
        const std::uint32_t end = i + 1 < starts.size() ? starts[i + 1] : tableEnd;
        CheckRead(starts[i] <= end && end <= tableEnd ? unt::Status_t::Ok : unt::Status_t::Failure,
                  mKind);
        list.slice = unt::RecordRun_t::Between(starts[i], end);
        Add(list);
    }
}

unt::Table_t StreetSteps_t::Finish() {
    WriteSteps();
    return mSteps.Finish(0, 0);
}

// A city needs many streets to get prefixes; a state or country gets them at any size, provided
// that the index has labels of its own.
bool StreetSteps_t::HasPrefixes(const unt::StreetList_t& list) const {
    return mKind == unt::PlaceKind_t::City ? list.slice.count >= cFewestStreets
                                           : mIndex.labels.sz != 0;
}

void StreetSteps_t::WriteSteps() {
    ReadNames();
    for (Street_t& street : mStreets) {
        ListStart_t& start = mStarts[street.list];
        // Still unset only at the first street of a list, even when the list goes on in a later
        // queue.
        const bool beginsList = start.bit == unt::gcNone;
        if (beginsList) {
            mPrefixes.BeginList();
            // Must be noted before the street's own bit and prefix are added, as both then point
            // at the first of the list.
            start = {static_cast<std::uint32_t>(mSteps.BitCount()),
                     street.has_prefix ? mPrefixes.size() : unt::gcNone};
        }
        const bool beginsName = BeginsName(street, beginsList);
        mSteps.Put(beginsName, 1);
        if (beginsName && street.has_prefix) {
            // Street numbers count from 1, the stored records from 0. The name is copied here, so
            // this must come before it is moved away below.
            mPrefixes.Add(street.name, street.number - 1);
        }
        // Other streets leave the last name alone, since theirs may not have been read and would
        // be empty.
        if (beginsName) {
            mLastName = std::move(street.name);
        }
        mProgress.Step();
    }
    mStreets.clear();
}

// In the order of their names, each street may lie in another map than the last, and a map takes
// long to open. So the names of many are read together, map by map.
void StreetSteps_t::ReadNames() {
    // Pointers are sorted instead of streets, so mStreets keeps the order in which the bits must
    // be written.
    std::vector<Street_t*> streets;
    for (Street_t& street : mStreets) {
        if (street.may_begin_name) {
            streets.push_back(&street);
        }
    }
    std::ranges::stable_sort(streets, {},
                             [](const Street_t* street) { return street->record.map_rnum; });
    for (Street_t* const street : streets) {
        const unt::TrimmedStreet_t trimmed{street->record};
        CheckRead(ReadName(mIndex, trimmed, street->name,
                           unt::street_form::gcBody | unt::lbl_option::gcBaseCharacters),
                  mKind);
    }
}

// A city's streets may go on with the last name of the city before.
bool StreetSteps_t::BeginsName(const Street_t& street, bool beginsList) const {
    // A state or country always starts with a 1. The comparison is at level 0, at which OAK and
    // Oak are one name.
    return (beginsList && mKind != unt::PlaceKind_t::City) ||
           (street.may_begin_name &&
            mdb_chr_strncmp_lvls(mIndex.srt_wa, mLastName, street.name, unt::gcWholeTexts, 0) != 0);
}

}  // namespace md2
