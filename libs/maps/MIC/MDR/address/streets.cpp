/*
 * Writes one table of streets at a time, together with the entries of its accelerator.
 * StreetCoder_t supplies the streets in order, StreetWriter_t packs them, and the accelerator is
 * added before Finish, which needs its number for the flags. The table of all streets has to be
 * written before those of places, because their layout is read from its new flags.
 */
#include "MIC/MDR/address/streets.h"

#include <algorithm>
#include <utility>

#include "MIC/MDR/address/street_writer.h"

namespace mdr {
namespace {

using enum unt::PlaceKind_t;

constexpr unsigned cAcceleratorKey = 4;

// Only all names together tell how long the codes are.
unt::Table_t PackNewlyCodedStreets(Trim_t& trim, StreetCoder_t& coder, const PlaceLists_t& lists,
                                   AcceleratorEntries_t& entries) {
    CodedStreets_t streets;
    std::uint32_t count = 0;
    // This pass only collects, so that the coder's layout is final before the writer is made.
    // Counting before Add makes record numbers start at 1.
    coder.ForEach(lists, [&](const Street_t& street, bool) {
        ++count;
        if (street.begins_body) {
            entries.Add(street.body, count);
        }
        streets.Add(street);
        // No record is written yet, so progress is advanced by an assumed 4 bytes a street.
        trim.progress.UpdateCallback(trim.out.Position() + std::uint64_t{4} * count);
    });
    StreetWriter_t writer(trim, None, streets.GetBodyFlagsFieldSize(coder.Layout()));
    streets.ForEach([&](Street_t& street) {
        // The record is read from the source just before it is written, by the number kept in the
        // first pass.
        Check(MDB_mdr_get_street(trim.source, street.record, street.number));
        writer.Write(street);
    });
    return writer.Finish(trim.accelerators.Add(entries.Table()));
}

// The codes of places' lists are as long as those of all streets, unless they are carried over.
unt::StreetLayout_t LayoutOfLists(const Trim_t& trim, const StreetCoder_t& coder) {
    const unt::StreetLayout_t all = unt::StreetLayout(trim.index.streets.flags);
    unt::StreetLayout_t layout = coder.HasCodes() ? coder.Layout() : all;
    layout.has_prefix_length = coder.Layout().has_prefix_length || all.has_prefix_length;
    return layout;
}

unt::Table_t& NewStreetTable(NewIndex_t& index, unt::PlaceKind_t kind) {
    return kind == City      ? index.city_lloc
           : kind == State   ? index.state_lloc
           : kind == Country ? index.cntry_lloc
                             : index.streets;
}

}  // namespace

PlaceLists_t::PlaceLists_t(KeptRecords_t records, std::vector<std::uint32_t> starts)
    : mRecords(std::move(records)), mStarts(std::move(starts)) {
    std::ranges::sort(mStarts);
    mStarts.erase(std::ranges::unique(mStarts).begin(), mStarts.end());
    // Find answers 0 for places without streets, so 0 must not stay as a start.
    std::erase(mStarts, 0);
}

std::uint32_t PlaceLists_t::Find(std::uint32_t start) const {
    // With lists starting at 1, 5 and 9 and records 2, 6 and 7 kept, the list at 5 begins at new
    // record 2 and ends before 4. The list at 9 would begin at 4, which is also the end, so it
    // yields 0.
    const auto next = std::ranges::upper_bound(mStarts, start);
    const std::uint32_t first = mRecords.FirstFrom(start);
    const std::uint32_t end =
        next != mStarts.end() ? mRecords.FirstFrom(*next) : mRecords.size() + 1;
    return start != 0 && first < end ? first : 0;
}

ListEntries_t pack_addr_lloc_tbl(Trim_t& trim, unt::PlaceKind_t kind, const PlaceLists_t& lists) {
    // Nothing would say which entries are a city's.
    const unsigned keySize = kind != City ? cAcceleratorKey : 0;
    StreetCoder_t coder(trim.source, kind);
    AcceleratorEntries_t entries(trim.source, keySize, lists.Records().size());
    unt::Table_t& table = NewStreetTable(trim.index, kind);
    if (kind == None && !coder.HasCodes()) {
        table = PackNewlyCodedStreets(trim, coder, lists, entries);
        return {};
    }
    if (kind != None && lists.Records().empty()) {
        table = {.ofs = trim.out.Position()};
        return {};
    }
    ListEntries_t firstEntries;
    std::uint32_t count = 0;
    StreetWriter_t writer(trim, kind, LayoutOfLists(trim, coder));
    coder.ForEach(lists, [&](const Street_t& street, bool beginsPlace) {
        ++count;
        if (street.begins_body) {
            entries.Add(street.body, count, beginsPlace);
        }
        // Without entries there is nothing to point to, so the place is left out of the map.
        if (beginsPlace && entries.size() != 0) {
            firstEntries.emplace(count, entries.size());
        }
        writer.Write(street);
    });
    table = writer.Finish(trim.accelerators.Add(entries.Table()));
    return firstEntries;
}

}  // namespace mdr
