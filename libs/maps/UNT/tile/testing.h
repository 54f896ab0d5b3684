#pragma once

#include <gtest/gtest.h>

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "UNT/core/testing.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/opening/open.h"
#include "support/folder_host.h"

// For tests only: a tile out of literal bytes.
namespace unt::testing {

// A subfile: a header of zeros but for its common part, and whatever is appended.
struct Subfile_t {
    Subfile_t(const std::string& kind, std::size_t length)
        : bytes(Stored(length, 2) + "BRELKO " + kind + Hex("0100 e307 03 07 0e 05 09")) {
        bytes.resize(length);
    }

    void Put(std::size_t at, const std::string& field) { bytes.replace(at, field.size(), field); }

    // Appends a table, and writes its offset, its size and `more` at `at`.
    void Table(std::size_t at, const std::string& table, const std::string& more = {}) {
        Put(at, Stored(bytes.size(), 4) + Stored(table.size(), 4) + more);
        bytes += table;
    }

    std::string bytes;
};

// A region's record. Without `child` it is one of the most detailed level.
inline std::string Region(std::uint32_t kindsAndOffset, int lon, int lat, int halfWidth,
                          int halfHeight, int child = -1) {
    return Stored(kindsAndOffset, 4) + Stored(lon, 3) + Stored(lat, 3) + Stored(halfWidth, 2) +
           Stored(halfHeight, 2) + (child >= 0 ? Stored(child, 2) : "");
}
inline constexpr int cLastChild = 0x8000;

// Two indexed points, a line and an area.
inline std::string VillageData() {
    return Hex(
        "14002400 0409000000000000 2a110000a6ffc4ff 0601008038ff9cff0646b14459f2c8c4"
        "501b000090016400087762090000 2ca90500");
}

struct Tile_t {
    // One level of 24 bits with one region, whose centre lies at latitude 0.
    explicit Tile_t(const std::string& data = VillageData(), std::uint32_t kinds = 0xE,
                    int lon = 0) {
        tre.Put(21, Hex("001000 001000 00f0ff 00f0ff"));
        tre.Put(116, Stored(4711, 4));
        tre.Table(33, Hex("00 18 0100"));
        tre.Table(41,
                  Region(kinds << 28, lon, 0, 1000 | cLastChild, 1000) + Stored(data.size(), 4));
        rgn.Table(21, data);
    }

    // Gives RGN an extension header of zeros, whose fields begin at cExtension.
    static constexpr std::size_t cExtension = 125;
    void ExtendRgn() {
        const std::string data = rgn.bytes.substr(cExtension);
        rgn.bytes.resize(cExtension);
        rgn.bytes += Stored(192, 2) + std::string(190, '\0');
        rgn.Put(121, Stored(1, 4));
        rgn.Table(21, data);
    }

    // Gives the region extended areas, lines and points.
    void Extend(const std::string& areas, const std::string& lines, const std::string& points) {
        rgn.Table(29, areas);
        rgn.Table(57, lines);
        rgn.Table(85, points);
        tre.Table(124,
                  std::string(12, '\0') + Stored(areas.size(), 4) + Stored(lines.size(), 4) +
                      Stored(points.size(), 4),
                  Hex("0c00 07000000"));
    }

    FolderHost_t::Files_t Files() const {
        return {{"T.TRE", tre.bytes}, {"T.RGN", rgn.bytes}, {"T.LBL", lbl.bytes}};
    }

    Subfile_t tre{"TRE", 295};
    Subfile_t rgn{"RGN", 125};
    Subfile_t lbl{"LBL", 681};
};

struct OpenTile_t : MDB_work_area_type {
    explicit OpenTile_t(const Tile_t& tile, unsigned pageSize = 3) : host(tile.Files(), pageSize) {
        EXPECT_EQ(Status_t::Ok, MDB_open(*this, "T", "", host));
    }
    FolderHost_t host;
};

// Two extended areas, a line, and four points: one with details, one of an overridden type, one
// that is switched off, and a stadium that also stands for subtype 0x19.
inline Tile_t ExtendedTile() {
    Tile_t tile("", 0);
    tile.ExtendRgn();
    tile.rgn.Put(Tile_t::cExtension + 14, Hex("07"));
    tile.Extend(Hex("07e1 0100 0200 05 0a00 1b0000 8a34 05 05050a eeee"
                    "0520 0300 0400 05 0a00 010040 eeee"),
                Hex("0443 0500 0600 05 0a00 4501 07092c01 09"),
                Hex("0bb3 0100 0100 050000 c0220000   0b40 0200 0200 03 350c"
                    "3900 0300 0300   0d56 0400 0400 05 15 01 7f00000030 02000000"));
    tile.rgn.Put(41, Hex("02000000 05000020 0d000000"));  // areas: global fields, 0 and 2
    tile.rgn.Put(73, Hex("09020000 0d000000"));           // lines: always 0, 3 and 9
    tile.rgn.Put(101, Hex("20040020 0d000000"));          // points: 5 and 10
    return tile;
}

// In units of 256 semicircles: "east,north".
inline std::string Described(const scposn_type& position) {
    return std::to_string(position.lon >> 8) + "," + std::to_string(position.lat >> 8);
}

// "type.subtype #label positions"
inline std::string Described(const MDB_upnt_type& point) {
    const std::string label = point.poi_ref != gcNone ? " poi" + std::to_string(point.poi_ref)
                                                      : " #" + std::to_string(point.label_ref);
    return std::to_string(point.type) + "." + std::to_string(point.subtype) + label + " " +
           Described(point.posn);
}

inline std::string Described(const mdb_ual_type_tag& shape) {
    std::string text = std::to_string(shape.type) + "." + std::to_string(shape.subtype);
    text += shape.label_ref != gcNone ? " #" + std::to_string(shape.label_ref) : "";
    for (const scposn_type& position : shape.points) {
        text += " " + Described(position);
    }
    return text;
}

inline std::string Described(const MDB_uline_type& line) {
    return Described(line.shape) + (line.one_way ? " one-way" : "") +
           (line.net_ofs != gcNone ? " net" + std::to_string(line.net_ofs) : "");
}

// Areas, lines, then points; "failed" where an iteration did.
inline std::vector<std::string> AllFeatures(MDB_work_area_type& wa) {
    std::vector<std::string> found;
    const auto collect = [&](auto feature, auto first, auto next, auto... mode) {
        Status_t status = first(wa, feature, mode..., nullptr);
        for (; status == Status_t::Ok; status = next(wa, feature, mode..., nullptr)) {
            found.push_back(Described(feature));
        }
        if (status != Status_t::NotFound) {
            found.push_back("failed");
        }
    };
    collect(mdb_ual_type_tag(), MDB_get_1st_area, MDB_get_nxt_area, shape_mode::gcAllPoints);
    collect(MDB_uline_type(), MDB_get_1st_line, MDB_get_nxt_line, shape_mode::gcAllPoints);
    collect(MDB_upnt_type(), MDB_get_1st_pnt, MDB_get_nxt_pnt);
    return found;
}

}  // namespace unt::testing
