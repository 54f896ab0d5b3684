#pragma once

#include <gtest/gtest.h>

#include <string>

#include "UNT/core/text/encoding.h"
#include "UNT/tile/labels.h"
#include "UNT/tile/opening/open.h"
#include "support/folder_host.h"
#include "support/map_writer/map_writer.h"

// For tests only: tiles and indexes out of a recipe.
namespace unt::testing {

// The tile T of the recipe.
struct MadeTile_t : MDB_work_area_type {
    explicit MadeTile_t(const std::string& recipe) : host(map_writer::MakeFiles(recipe), 7) {
        EXPECT_EQ(Status_t::Ok, MDB_open(*this, "T", "", host));
    }

    std::string Label(std::uint32_t reference) {
        std::array<char, gcLabelBufferSize> text{};
        EXPECT_EQ(Status_t::Ok, mdb_get_lbl_offset(*this, reference, text, lbl_option::gcRaw));
        return std::string(TextIn(text));
    }

    FolderHost_t host;
};

}  // namespace unt::testing
