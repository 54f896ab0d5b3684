#pragma once

#include "MIC/MDR/accelerators.h"
#include "MIC/MDR/exception.h"
#include "MIC/MDR/feature_types.h"
#include "MIC/MDR/header.h"
#include "MIC/MDR/kept_maps.h"
#include "MIC/MDR/output.h"
#include "MIC/MDR/table_writer.h"
#include "UNT/index/file/names.h"
#include "UNT/index/file/records.h"

namespace mdr {

using Source_t = unt::MDB_mdr_work_area_type;

// Of the tables of states' and of countries' streets: there are no such lists.
inline constexpr std::uint32_t gcNoStreetLists = 0x800;

// Which lists of streets an index has by its own word.
inline bool HasStates(const Source_t& source) {
    return !unt::HasFlag(source.state_lloc, gcNoStreetLists);
}
inline bool HasCountries(const Source_t& source) {
    return !unt::HasFlag(source.cntry_lloc, gcNoStreetLists);
}
// Cities, states, countries and features are packed more densely in the second version.
inline bool IsVersion2(const Source_t& source) {
    return unt::Bit(source.maps.flags, 1);
}

// Of cities and of postal codes: how many bytes hold the number that a record has in its map.
inline unsigned NumberInMapSize(const unt::Table_t& table) {
    return unt::Bits(table.flags, 0, 2) + 1;
}

// A map's label as unt::BeginsGroup() reads it.
constexpr std::uint32_t MarkedLabel(std::uint32_t reference, bool beginsGroup) {
    return unt::TileLabel(reference) | std::uint32_t{beginsGroup} << 23;
}

// What the steps of one trim share. A step reads records of the source through the engine's getters
// and appends its tables to a file.
struct Trim_t {
    Source_t& source;
    const KeptMaps_t& maps;
    Progress_t& progress;

    Output_t& out;
    NewIndex_t index = {};  // each step describes its tables here
    Accelerators_t accelerators = {};
    FeatureTypes_t feature_types = {};  // those of the features that were written
    bool has_companion = false;         // a second file with the features of all groups

    bool HasStates() const { return mdr::HasStates(source); }
    bool HasCountries() const { return mdr::HasCountries(source); }
    bool IsVersion2() const { return mdr::IsVersion2(source); }
};

}  // namespace mdr
