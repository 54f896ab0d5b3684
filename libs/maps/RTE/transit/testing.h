#pragma once

#include <gtest/gtest.h>

#include <string>

#include "RTE/transit/tables/tables.h"
#include "UNT/core/testing.h"
#include "UNT/road/graph/testing.h"
#include "support/map_writer/bytes.h"

// For tests only.
namespace unt::testing {

// A made town with its transit file, CITY.MMR. Stops are numbered in the order of the recipe, and
// so are entrances.
struct TransitPlaces_t : Town_t {
    explicit TransitPlaces_t(const std::string& places)
        : Town_t("format=2", places), tables{.file = host.OpenMapFile("CITY.MMR")} {
        EXPECT_EQ(Status_t::Ok, MDB_open_multimodal_wa(tables));
    }

    std::uint32_t Strand(const std::string& name) const {
        return ids.at("CITY.MMR").strands.at(name);
    }

    _MDB_multi_nod_wa_type tables;
};

// Transit files out of literal tables, which are named by their places in the header.
enum TransitTable_t : std::size_t {
    Lines = 66,
    StopLayout = 74,
    Stops = 76,
    AccessLayout = 86,
    Accesses = 88,
    StrandLayout = 98,
    Strands = 100,
    Schedules = 108,
    SegmentLayout = 116,
    ForwardSegments = 118,
    Maps = 128,
    LabelLayout = 138,
    Labels = 142,
    ReverseSegments = 152,
    CompanyLayout = 162,
    Companies = 164,
    SystemLayout = 172,
    Systems = 174,
};

inline std::string StoredMap(std::uint32_t id, std::uint32_t stopStart, std::uint32_t stopSpan,
                             std::uint32_t accessStart, std::uint32_t accessSpan) {
    return Stored(id, 4) + Stored(stopStart, 4) + Stored(stopSpan, 4) + Stored(accessStart, 4) +
           Stored(accessSpan, 4);
}

struct TransitFile_t : map_writer::Subfile_t {
    explicit TransitFile_t(std::size_t headerLength = 182) : Subfile_t("MMR", headerLength) {
        Table(Maps, "", Stored(20, 2));
    }

    Status_t Open(_MDB_multi_nod_wa_type& wa) const {
        wa = {.file = FileOf(Bytes())};
        return MDB_open_multimodal_wa(wa);
    }
    _MDB_multi_nod_wa_type Opened() const {
        _MDB_multi_nod_wa_type wa;
        EXPECT_EQ(Status_t::Ok, Open(wa));
        return wa;
    }
};

}  // namespace unt::testing
