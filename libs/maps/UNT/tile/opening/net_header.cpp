// The NET header. A group of fields counts only in a header of the length in the second column.
//
//     21  30  links: offset, size, shift (u8)
//     30  39  net lines: the same
//     39  55  link-location index
//     53  55  a byte that is 1 when the next tells the width of house numbers
//     55  56  flags of the links
//     59  60  capabilities, and flags
//     67  68  links in the second format: offset, size, shift (u8)
//     76  68  link-location index whose record size counts bits
//     86  68  index of the links' node blocks, and a word
#include "UNT/tile/opening/headers.h"

namespace unt {
namespace {

constexpr std::size_t cKnownLength = 100;
constexpr std::uint8_t cLeastHouseNumberBits = 5;

// Any of the capabilities of a row implies all of its flags.
constexpr struct {
    std::uint32_t capabilities;
    std::uint32_t flags;
} cImpliedFlags[] = {
    {1u << 5 | 1u << 7 | 1u << 8 | 1u << 9 | 1u << 10, 0x442010},
    {1u << 6, 0x400010},
    {1u << 11 | 1u << 12 | 1u << 13, 0x4000000},
};

void TakeFlags(NetFields_t& net, const Header_t& header) {
    net.net_lnk_flags = header.U32(55);
    net.net_caps = header.U32(59);
    net.net_flags = header.U32(63);
    for (const auto& implied : cImpliedFlags) {
        if ((net.net_caps & implied.capabilities) != 0) {
            net.net_flags |= implied.flags;
        }
    }
}

void TakeSecondFormat(NetFields_t& net, const Header_t& header) {
    net.lnk2_ofs = header.U32(67);
    net.lnk2_sz = header.U32(71);
    net.lnk2_shift = header.U8(75);
    if (net.lnk_loc.cnt == 0) {
        net.lnk_loc = header.Table(76);
        net.lnk_loc.cnt = RecordCount(std::uint64_t{net.lnk_loc.sz} * 8, net.lnk_loc.rec_sz);
    }
    net.lnk_blk_ndx = header.TableWithFlags(86);
}

void RankLevels(NetFields_t& net, const TreFields_t& tre) {
    std::uint8_t rank = 0;
    for (std::size_t level = 0; level < gcLevelCount; ++level) {
        net.net_lvl_rank[level] = tre.lvl_1st_subdiv[level] != 0 ? rank++ : gcNoLevelRank;
    }
}

}  // namespace

Status_t ReadNetFields(NetFields_t& net, const TreFields_t& tre) {
    Header_t header;
    UNT_TRY(header.Read(net.net_file, net.net_base, cKnownLength));
    if (!header.HasSignature("NET") || header.Version() != 1 ||
        !net.net_file.Holds(net.net_base, header.Length())) {
        return Status_t::Failure;
    }
    if (header.Reaches(30)) {
        net.lnk_ofs = header.U32(21);
        net.lnk_sz = header.U32(25);
        net.lnk_shift = header.U8(29);
    }
    if (header.Reaches(39)) {
        net.net_line_ofs = header.U32(30);
        net.net_line_sz = header.U32(34);
        net.net_line_shift = header.U8(38);
    }
    if (header.Reaches(55)) {
        net.lnk_loc = header.Table(39);
        net.net_anum_bits = header.U8(53) == 1 ? header.U8(54) + cLeastHouseNumberBits : 0;
    }
    TakeFlags(net, header);
    if (header.Reaches(68)) {
        TakeSecondFormat(net, header);
    }
    RankLevels(net, tre);
    return Status_t::Ok;
}

}  // namespace unt
