/*
 * Checks that positions, boxes and lines with altitudes survive being stored and read back, in
 * plain binary streams and in documents. The tests compare exact byte counts, so a change of the
 * stored format shows up here. They also cut the data short by a byte to see that a failed read
 * does not deliver a part of the value.
 */
#include "GEO/with_alt.h"

#include <gtest/gtest.h>

#include <cmath>

#include "BIN/stringstream.h"
#include "DOC/input.h"
#include "DOC/output.h"
#include "GEO/testing.h"

namespace {

using geo::BoxWithAlt_t;
using geo::PositionWithAlt_t;
using geo::testing::At;

// The sizes are 8 bytes for the place, 1 for the flag and 8 for a known altitude. NaN counts as
// unknown and so takes no room.
TEST(WithAlt, StoresWhatIsKnown) {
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
        // Starts with another place and an altitude, so that a 7.0 left behind in the unknown
        // cases would be noticed.
        PositionWithAlt_t read(At(1, 1), 7.0);
        stream >> read;
        EXPECT_EQ(c.position, read);

        // Without its last byte the data ends inside the altitude (16 of 17 bytes) or before the
        // flag (8 of 9). The target must keep what the full read gave it.
        bin::stringstream cut({stream.Buffer().begin(), stream.Buffer().end() - 1});
        cut >> read;
        EXPECT_TRUE(cut.fail());
        EXPECT_EQ(c.position, read);
    }
    // Puts a NaN behind a flag that promises an altitude, which the writer above does not do. The
    // reader has to turn it into an unknown altitude.
    bin::stringstream notANumber;
    notANumber << At(1, 2) << true << double(NAN);
    PositionWithAlt_t read;
    notANumber >> read;
    EXPECT_EQ(PositionWithAlt_t(At(1, 2)), read);
}

TEST(WithAlt, OldDocumentsHaveRoomForEveryAltitude) {
    const PositionWithAlt_t known(At(47, 8), 408.5);
    const PositionWithAlt_t unknown(At(46, 7));
    // Header version 101 still reserves 8 bytes for an unknown altitude, hence 17, while 102
    // leaves them out.
    for (const auto& [version, size] : {std::pair(101, 17u), std::pair(102, 9u)}) {
        doc::Info_t info;
        info.headerVersion.number = version;
        bin::stringstream stream;
        doc::Output_t out(stream, info, L"");
        out << unknown;
        EXPECT_EQ(size, stream.Buffer().size());

        geo::PolylineWithAlt_t line;
        line.push_back(unknown);
        line.push_back(known);
        out << BoxWithAlt_t(known, unknown) << line;
        doc::Input_t in(stream, info, false, L"");
        PositionWithAlt_t position;
        BoxWithAlt_t box;
        geo::PolylineWithAlt_t read;
        in >> position >> box >> read;
        EXPECT_FALSE(stream.fail());
        EXPECT_EQ(unknown, position);
        EXPECT_EQ(known, box.NE());
        EXPECT_EQ(unknown, box.SW());
        ASSERT_EQ(2u, read.size());
        EXPECT_EQ(known, read[1]);
    }
}

TEST(WithAlt, LinesAreReadWholeOrNotAtAll) {
    const geo::Polyline_t whole(geo::testing::Of(1, 1, 0, 0));
    bin::stringstream stored;
    doc::Output_t out(stored, doc::Info_t(), L"");
    out << whole << geo::PolylineWithAlt_t(whole);
    // A count of 4 bytes and five points of 8 bytes each. The line with altitudes starts right
    // behind them.
    const std::size_t plainSize = 4 + 5 * 8;
    // Reads the bytes from start up to end into a copy of the given line, whose type picks the
    // reader. The line must come out empty exactly when the stream failed.
    const auto read = [&](std::size_t start, std::size_t end, auto line) {
        bin::stringstream stream({stored.Buffer().begin() + start, stored.Buffer().begin() + end});
        doc::Input_t in(stream, doc::Info_t(), false, L"");
        in >> line;
        EXPECT_EQ(line.empty(), stream.fail());
        return geo::Polyline_t(line);
    };
    EXPECT_TRUE(whole.Equal(read(0, plainSize, geo::FilteredPolyline_t(1e6))));
    EXPECT_TRUE(read(0, plainSize - 1, geo::Polyline_t()).empty());
    const std::size_t size = stored.Buffer().size();
    EXPECT_TRUE(whole.Equal(read(plainSize, size, geo::PolylineWithAlt_t())));
    EXPECT_TRUE(read(plainSize, size - 1, geo::PolylineWithAlt_t()).empty());
}

TEST(WithAlt, BoxesGoBothWays) {
    // East is -170 and west is 170, so this box spans the 180th meridian and must not come back
    // with its sides swapped.
    const geo::Box_t box = geo::testing::Of(1, -170, 0, 170);
    EXPECT_TRUE(box.Equals(geo::Box_t(BoxWithAlt_t(box))));
    EXPECT_TRUE(geo::Box_t(BoxWithAlt_t(geo::Box_t())).empty());
    EXPECT_THROW(BoxWithAlt_t().NE(), base::except::OutOfRange_t);

    bin::stringstream stream;
    stream << BoxWithAlt_t()
           << BoxWithAlt_t(PositionWithAlt_t(box.NE(), 9.0), PositionWithAlt_t(box.SW()));
    // The empty box is a single byte. The other has one byte of its own, then 17 for the corner
    // with an altitude and 9 for the one without.
    EXPECT_EQ(1u + 1 + 17 + 9, stream.Buffer().size());
    // Starts as a full box, so that reading the empty one has something to clear.
    BoxWithAlt_t read(box);
    stream >> read;
    EXPECT_TRUE(read.empty());
    stream >> read;
    EXPECT_EQ(PositionWithAlt_t(box.NE(), 9.0), read.NE());
    EXPECT_EQ(PositionWithAlt_t(box.SW()), read.SW());
}

}  // namespace
