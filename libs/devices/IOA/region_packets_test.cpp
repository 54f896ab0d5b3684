/*
 * Pins the byte layout of the checksum request and its answer, and which error wins.
 */
#include "IOA/region_packets.h"

#include <gmock/gmock.h>

#include "IOA/exception.h"
#include "IOL/exception.h"
#include "support/scripted_link.h"

TEST(RegionPackets, TheHalvesOfASizeChangePlacesInTheAnswer) {
    const ioa::RgnChecksumRqst_t request(3, (1ull << 32) + 2);
    // Region 3, a zero, the default interval 1000 as E8 03, then the lower half 2 before the upper
    // half 1.
    EXPECT_EQ(std::string("\3\0\xE8\3\2\0\0\0\1\0\0\0", 12), BytesOf(request.ProduceFrame()));
    EXPECT_THROW(ioa::RgnChecksumRqst_t(256, 1).ProduceFrame(), base::except::OutOfRange_t);

    ioa::RgnChecksum_t answer;
    answer.AcceptFrame(Frame(993, std::string("\0\0\3\0\1\0\0\0\2\0\0\0\0\0\0\0\4\3\2\1", 20)));
    EXPECT_EQ((1ull << 32) + 2, answer.size);
    EXPECT_EQ(0x01020304u, answer.checksum);
    // Twenty bytes are a whole answer, here with status 0x0101; nineteen cut the checksum short.
    EXPECT_THROW(answer.AcceptFrame(Frame(993, std::string(20, '\1'))), ioa::ChecksumFailed_t);
    EXPECT_THROW(answer.AcceptFrame(Frame(993, std::string(19, '\1'))), iol::BadFrame_t);
}
