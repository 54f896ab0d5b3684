/*
 * Checks the stored form of positions and boxes with an optional altitude, and the conversion to
 * and from plain boxes. Values go through a bin::stringstream, where both the byte count and the
 * value read back are compared.
 */
#include "GEO/with_alt.h"

#include <gtest/gtest.h>

#include <cmath>

#include "BIN/stringstream.h"
#include "GEO/testing.h"

namespace {

using geo::BoxWithAlt_t;
using geo::PositionWithAlt_t;
using geo::testing::At;

TEST(WithAlt, StoresWhatIsKnown) {
    // A position takes 4 + 4 bytes and a flag 1; a known altitude adds 8, which gives 17 or 9. NaN
    // is stored as unknown.
    const struct {
        const char* what;
        PositionWithAlt_t position;
        std::size_t size;
    } cases[] = {
        {"known", PositionWithAlt_t(At(47, 8), 408.5), 17},
        {"unknown", PositionWithAlt_t(At(47, 8)), 9},
        {"not a number", PositionWithAlt_t(At(47, 8), NAN), 9},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        bin::stringstream stream;
        stream << c.position;
        EXPECT_EQ(c.size, stream.Buffer().size());
        // Starts with another place and an altitude, so that leftovers would show.
        PositionWithAlt_t read(At(1, 1), 7.0);
        stream >> read;
        EXPECT_EQ(c.position, read);

        // One byte short: the read must fail and leave the earlier value untouched.
        bin::stringstream cut({stream.Buffer().begin(), stream.Buffer().end() - 1});
        cut >> read;
        EXPECT_TRUE(cut.fail());
        EXPECT_EQ(c.position, read);
    }
    bin::stringstream notANumber;
    // Written by hand, since a PositionWithAlt_t would not store NaN as known.
    notANumber << At(1, 2) << true << double(NAN);
    PositionWithAlt_t read;
    notANumber >> read;
    EXPECT_EQ(PositionWithAlt_t(At(1, 2)), read);
}

TEST(WithAlt, BoxesGoBothWays) {
    const geo::Box_t box = geo::testing::Of(1, -170, 0, 170);
    EXPECT_TRUE(box.Equals(geo::Box_t(BoxWithAlt_t(box))));
    EXPECT_TRUE(geo::Box_t(BoxWithAlt_t(geo::Box_t())).empty());
    EXPECT_THROW(BoxWithAlt_t().NE(), base::except::OutOfRange_t);

    bin::stringstream stream;
    stream << BoxWithAlt_t()
           << BoxWithAlt_t(PositionWithAlt_t(box.NE(), 9.0), PositionWithAlt_t(box.SW()));
    // The empty box is its flag alone; the other is a flag, a corner with altitude and one
    // without.
    EXPECT_EQ(1u + 1 + 17 + 9, stream.Buffer().size());
    BoxWithAlt_t read(box);
    stream >> read;
    EXPECT_TRUE(read.empty());
    stream >> read;
    EXPECT_EQ(PositionWithAlt_t(box.NE(), 9.0), read.NE());
    EXPECT_EQ(PositionWithAlt_t(box.SW()), read.SW());
}

}  // namespace
