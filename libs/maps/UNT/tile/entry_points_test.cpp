/*
 * Exercises the walk over a point's entrances on hand-made LBL and RGN bytes. A test sets `pinfo`,
 * makes the first call and then repeats the next call until NotFound; the state carries the
 * position between calls, so the order matters.
 */
#include "UNT/tile/entry_points.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "UNT/core/testing.h"

namespace unt::testing {
namespace {

using ::testing::FieldsAre;

// FieldsAre needs one plain set of fields, so the state is viewed as its base and the reader's own
// bookkeeping stays out.
const EntryPoint_t& Entry(const MDB_entry_pnt_sws_type& state) {
    return state;
}

TEST(EntryPoints, FollowTheChainOfGroupsPastAnEmptyOne) {
    MDB_work_area_type wa;
    wa.lbl_file = FileOf(Hex("ff  010000 000040   40   11 020000 030080 0500c0"));
    MDB_entry_pnt_sws_type state;
    EXPECT_EQ(Status_t::Failure, MDB_get_1st_entry_point(wa, state));
    state.pinfo = {.flags = 0x41, .offset = 1};
    ASSERT_EQ(Status_t::Ok, MDB_get_1st_entry_point(wa, state));
    // The bytes 000040 are 0x400000. Bit 22 is the sign, giving -0x400000, and times 256 that is
    // -0x40000000.
    EXPECT_THAT(Entry(state), FieldsAre(-0x40000000, 256, 1, 0, 0, 0, 0, true, 0, 0, 0));
    ASSERT_EQ(Status_t::Ok, MDB_get_nxt_entry_point(wa, state));
    EXPECT_THAT(Entry(state), FieldsAre(768, 512, 2, 0, 0, 3, 0, false, 0, 0, 0));
    EXPECT_EQ(Status_t::NotFound, MDB_get_nxt_entry_point(wa, state));
}

// The entry begins at bit 7, so that its code of nine bits ends with a byte.
TEST(EntryPoints, HaveFurtherFieldsAndReferences) {
    MDB_work_area_type wa;
    wa.ext_flags = 4 << 11;
    wa.rgn_file = FileOf(Hex("800000000100800300a08ce2   feff  07 012aff  53  0900 8482"));
    MDB_entry_pnt_sws_type state;
    state.pinfo = {.flags = 0x31, .location = 8 | 7};
    ASSERT_EQ(Status_t::Ok, MDB_get_1st_entry_point(wa, state));
    EXPECT_THAT(Entry(state), FieldsAre(512 + 0x50, 256 + 0x30, 1, 7, 5, 1, 0, true, -2, 42, 0));
    // Same entrance, second reference: position and number stay.
    ASSERT_EQ(Status_t::Ok, MDB_get_nxt_entry_point(wa, state));
    EXPECT_THAT(Entry(state),
                FieldsAre(512 + 0x50, 256 + 0x30, 1, 0x40009, 2, 1, 2, true, -2, 42, 0));
    EXPECT_EQ(Status_t::NotFound, MDB_get_nxt_entry_point(wa, state));
}

}  // namespace
}  // namespace unt::testing
