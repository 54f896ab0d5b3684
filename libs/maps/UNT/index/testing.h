#pragma once

#include <gtest/gtest.h>

#include <string>

#include "UNT/core/text/encoding.h"
#include "UNT/index/file/work_area.h"
#include "UNT/tile/labels.h"
#include "UNT/tile/opening/open.h"
#include "UNT/tile/testing.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

// For tests only: tiles and indexes out of a recipe.
namespace unt::testing {

// The tile T of the recipe, with the sort file I if there is one.
struct MadeTile_t : MDB_work_area_type {
    explicit MadeTile_t(const std::string& recipe) : MadeTile_t(map_writer::MakeFiles(recipe)) {}
    explicit MadeTile_t(const FolderHost_t::Files_t& files) : host(files, 7) {
        EXPECT_EQ(Status_t::Ok, MDB_open(*this, "T", files.contains("I.SRT") ? "I" : "", host));
    }

    std::string Label(std::uint32_t reference) {
        std::array<char, gcLabelBufferSize> text{};
        EXPECT_EQ(Status_t::Ok, mdb_get_lbl_offset(*this, reference, text, lbl_option::gcRaw));
        return std::string(TextIn(text));
    }

    FolderHost_t host;
};

// The index I of the recipe, with the sort file I if there is one.
struct MadeIndex_t : MDB_mdr_work_area_type {
    explicit MadeIndex_t(const std::string& recipe) : MadeIndex_t(map_writer::MakeFiles(recipe)) {}
    explicit MadeIndex_t(const FolderHost_t::Files_t& files) : host(files, 512) {
        EXPECT_EQ(Status_t::Ok, MDB_mdr_open(*this, "I", files.contains("I.SRT") ? "I" : "", host));
    }
    ~MadeIndex_t() { EXPECT_EQ(0, host.LentMaps()); }

    FolderHost_t host;
};

// Letters of both cases sort alike, and a hyphen like a full stop.
inline const std::string cSortRecipe =
    "sort I order=\"-. 0 1 2 3 4 5 6 7 8 9 Aa Bb Cc Dd Ee Ff Gg Hh Ii Jj Kk Ll Mm Nn Oo Pp Qq Rr "
    "Ss "
    "Tt Uu Vv Ww Xx Yy Zz\"\n";

// An index of literal bytes: the maps 4711 and up, and the label "HELLO" at offset 16.
struct LiteralIndex_t : Subfile_t {
    explicit LiteralIndex_t(std::size_t headerLength = 784, int mapCount = 1)
        : Subfile_t("MDR", 784) {
        Put(0, Stored(headerLength, 2));
        Put(21, Stored(1252, 2));
        std::string maps;
        for (int i = 0; i < mapCount; ++i) {
            maps += Stored(4711 + i, 4);
        }
        Records(29, maps, 4);
        Table(223, std::string(16, '\0') + "HELLO" + '\0');
    }

    void Records(std::size_t at, const std::string& table, int recordSize,
                 std::uint32_t flags = 0) {
        Table(at, table, Stored(recordSize, 2) + Stored(flags, 4));
    }
    FolderHost_t::Files_t Files() const { return {{"I.MDR", bytes}}; }
};

}  // namespace unt::testing
