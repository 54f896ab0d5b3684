#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "UNT/index/file/street_lists.h"
#include "UNT/index/testing.h"
#include "support/map_writer/bytes.h"

// For tests only: indexes that list their records by map, as products' do.
namespace mdr::testing {

using Files_t = FolderHost_t::Files_t;

// The map of record `number` in the table of a kind.
using MapOfRecord_t = std::function<std::uint32_t(std::uint32_t number)>;

// Adds the lists to the index I.
class RecordLists_t {
public:
    explicit RecordLists_t(const Files_t& files) : mFiles(files), mIndex(files) {}

    Files_t Add() {
        std::string& bytes = mFiles.at("I.MDR");
        std::string maps;
        for (std::uint32_t map = 1; map <= mIndex.maps.cnt; ++map) {
            std::uint32_t id = 0;
            EXPECT_EQ(unt::Status_t::Ok, MDB_mdr_map_rnum_to_id(mIndex, map, id));
            maps += map_writer::Number(id, 4) + map_writer::Number(bytes.size(), 4);
            bytes += Block(map, false);
            maps += map_writer::Number(bytes.size(), 4);
            bytes += Block(map, true);
        }
        bytes.replace(29, 14,
                      map_writer::Number(bytes.size(), 4) + map_writer::Number(maps.size(), 4) +
                          map_writer::Number(12, 2) + map_writer::Number(mIndex.maps.flags | 1, 4));
        bytes += maps;
        return mFiles;
    }

private:
    template <typename Record>
    MapOfRecord_t By(unt::Status_t (*get)(const unt::MDB_mdr_work_area_type&, Record&,
                                          std::uint32_t)) {
        return [=, this](std::uint32_t number) {
            Record record;
            EXPECT_EQ(unt::Status_t::Ok, get(mIndex, record, number));
            return record.map_rnum;
        };
    }

    MapOfRecord_t ByStreet(unt::PlaceKind_t kind) {
        return [=, this](std::uint32_t number) {
            unt::StreetList_t list;
            list.place.csc_kind = kind;
            unt::MDB_mdr_ustreet_type street;
            EXPECT_EQ(unt::Status_t::Ok, MDB_mdr_get_lloc_rec(mIndex, list, number, street));
            return street.map_rnum;
        };
    }

    std::uint32_t MapOfGroupRecord(std::uint32_t number) {
        unt::mdr_feat_grp_rec_type record;
        EXPECT_EQ(unt::Status_t::Ok, MDB_mdr_get_feat_grp_rec(mIndex, record, number));
        const std::uint32_t mark = unt::TopBitOf(mIndex.feat_grps.rec_sz - 1);
        return By(unt::MDB_mdr_get_feat)(record.grp_val & ~mark);
    }

    // Offsets count from the block, and the lists follow it.
    std::string Block(std::uint32_t map, bool ofZones) {
        using enum unt::PlaceKind_t;
        std::string words, lists;
        const std::size_t length = ofZones ? 10 : 70;
        const auto add = [&](const unt::Table_t& table, const MapOfRecord_t& mapOf, bool hasCount,
                             std::uint32_t first = 1, std::uint32_t end = unt::gcNone) {
            words += map_writer::Number(length + lists.size(), 4);
            std::uint32_t count = 0;
            for (std::uint32_t number = first; number <= table.cnt && number < end; ++number) {
                if (mapOf(number) == map) {
                    lists += map_writer::Number(number, map_writer::WidthFor(table.cnt));
                    ++count;
                }
            }
            words += hasCount ? map_writer::Number(count, 4) : "";
        };
        const std::uint32_t firstOfCountries = mIndex.zone_lloc_end + 1;
        if (ofZones) {
            add(mIndex.cntry_lloc, ByStreet(Country), true, 1, firstOfCountries);
        } else {
            add(mIndex.features, By(unt::MDB_mdr_get_feat), true);
            add(
                mIndex.features, [&](std::uint32_t number) { return MapOfGroupRecord(number); },
                false);
            add(mIndex.streets, ByStreet(None), true);
            add(mIndex.cities, By(unt::MDB_mdr_get_city), true);
            add(mIndex.pcodes, By(unt::MDB_mdr_get_pcode), true);
            add(mIndex.city_lloc, ByStreet(City), true);
            add(mIndex.state_lloc, ByStreet(State), true);
            add(mIndex.cntry_lloc, ByStreet(Country), true, firstOfCountries);
            add(mIndex.pcode_fndrs, By(unt::MDB_mdr_get_pcode_fndr), true);
        }
        return map_writer::Number(length, 2) + words + lists;
    }

    Files_t mFiles;
    unt::testing::MadeIndex_t mIndex;
};

inline Files_t MakeProduct(const std::string& recipe) {
    return RecordLists_t(map_writer::MakeFiles(recipe)).Add();
}

}  // namespace mdr::testing
