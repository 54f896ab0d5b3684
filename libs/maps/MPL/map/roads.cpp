// The road links of a map.

#include <array>
#include <cmath>
#include <utility>

#include "MPL/impl/steps.h"
#include "MPL/map/map.h"
#include "RTE/guide/signs/next_sign.h"
#include "UNT/core/bits/byte_reader.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/along/cross_references.h"
#include "UNT/road/along/link_points.h"
#include "UNT/road/graph/link_nodes.h"
#include "UNT/road/links/link_lines.h"

namespace mpl {
namespace {

using unt::Status_t;
using unt::shape_mode::gcAllPoints;

// A map has its links in one of two sections.
bool HasLink(const unt::MDB_work_area_type& wa, std::uint32_t id) {
    // A size other than 0 chooses the first section. The size and the shift must come from the
    // same section, or the id would be tested against the wrong record layout. The place found is
    // not used, only whether there is one.
    const bool isClassic = wa.lnk_sz != 0;
    unt::FilePos_t place = 0;
    return unt::PlaceInSection(0, isClassic ? wa.lnk_sz : wa.lnk2_sz, id,
                               isClassic ? wa.lnk_shift : wa.lnk2_shift, place) == Status_t::Ok;
}

std::uint8_t In256ths(double degrees) {
    // A full circle is 256 steps, and the cast wraps what falls outside: 90 degrees give 64, 360
    // give 256 and so 0, and -90 give -64 and so 192.
    return static_cast<std::uint8_t>(std::llround(degrees * 256 / 360));
}

}  // namespace

bool Map_t::XrefLine(const geo::Position_t& position, unt::MDB_uline_type& line,
                     unt::MDB_nrst_linfo_type& nearest) const {
    return IsOpen() && MdbFound(MDB_get_lnk_xref(WorkArea(), scposn_type::cvt(position), line,
                                                 gcAllPoints, nearest),
                                Id());
}

void Map_t::GetLnkHdr(std::uint32_t linkId, bool reverse, unt::MDB_ulnk_hdr_type& header) const {
    // The id is tested against the section first, so ReadLink is not reached with a link that the
    // map does not have.
    MdbAssert(HasLink(WorkArea(), linkId), __FILE__, __LINE__, Id());
    MdbCheck(ReadLink(WorkArea(), linkId, header, reverse), Id());
}

auto Map_t::FindLinkLines(const unt::MDB_ulnk_hdr_type& header) const
    -> Found_t<unt::MDB_uline_type, unt::MDB_ulnk_hdr_type, unt::MDB_ulnk_hdr_type> {
    return {*this, header, &Map_t::GetFirstLinkLine, &Map_t::GetNextLinkLine};
}

glo::AutoPtr<unt::MDB_uline_type> Map_t::GetFirstLinkLine(
    unt::MDB_ulnk_hdr_type& state, const unt::MDB_ulnk_hdr_type& header) const {
    // The engine steps through a copy, so the header in the criteria stays as it was and can start
    // another run.
    state = header;
    return impl::FirstItem<unt::MDB_uline_type>(Id(), [&](unt::MDB_uline_type& line) {
        return MDB_get_lnk_1st_line(WorkArea(), state, line, gcAllPoints);
    });
}

void Map_t::GetNextLinkLine(Item_t<unt::MDB_uline_type>& line,
                            unt::MDB_ulnk_hdr_type& state) const {
    // The line is read into the item that is already there, so the item must not be empty when
    // this is called.
    impl::KeepIfFound(line, MDB_get_lnk_next_line(WorkArea(), state, *line, gcAllPoints), Id());
}

// The header is taken by value, so whatever the lookup does to it stays in here.
std::uint16_t Map_t::GetLinkLineIndex(unt::MDB_ulnk_hdr_type header,
                                      std::uint32_t lineNumber) const {
    std::uint32_t index = 0;
    MdbCheck(MDB_line_2_lnk_feat_ndx(WorkArea(), header, lineNumber, index), Id());
    // The engine counts in 32 bits but callers get 16: 65535 still passes, while 65536 throws
    // instead of turning into 0.
    if (!std::in_range<std::uint16_t>(index)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return static_cast<std::uint16_t>(index);
}

unt::MDB_rte_aseg_info_tag_type Map_t::GetNodeSegpoint(std::uint32_t linkId,
                                                       std::uint32_t nodeId) const {
    MdbAssert(HasLink(WorkArea(), linkId) && nodeId != unt::gcNone, __FILE__, __LINE__, Id());
    // The link and the node go in by this record, and the engine fills in the rest of it. The line
    // is only there for it to work in.
    unt::MDB_rte_aseg_info_tag_type place{.lnk_id = linkId, .node_id = nodeId};
    unt::MDB_uline_type line;
    MdbCheck(MDB_get_node_segpoint(WorkArea(), line, gcAllPoints, place), Id());
    return place;
}

std::uint16_t Map_t::GetNodeSegpointIdx(std::uint32_t linkId, std::uint32_t nodeId) const {
    MdbAssert(nodeId != unt::gcNone, __FILE__, __LINE__, Id());
    unt::MDB_ulnk_hdr_type header;
    // GetLnkHdr() tests the link itself, so only the node is tested above. The header is read
    // unreversed, and the index holds for that direction.
    GetLnkHdr(linkId, false, header);
    std::uint16_t index = 0;
    MdbCheck(MDB_get_node_segpoint_idx(WorkArea(), nodeId, header, index), Id());
    return index;
}

void Map_t::GetLinkPoint(std::uint32_t linkId, const scposn_type& position,
                         unt::mdb_link_pnt_info_tag_type& point) const {
    MdbAssert(HasLink(WorkArea(), linkId), __FILE__, __LINE__, Id());
    unt::MDB_uline_type line;
    // The engine takes lists of positions and results; here each is a list of one that points at
    // the caller's own objects.
    MdbCheck(mdb_get_link_points(WorkArea(), line, gcAllPoints, linkId,
                                 {.positions = {&position, 1}}, {&point, 1}),
             Id());
}

bool Map_t::GetNextExit(const unt::MDB_nrst_linfo_type& road, const geo::Position_t& position,
                        double heading, std::wstring& first, std::wstring& second,
                        std::wstring& third, bool& isRamp) const {
    constexpr std::size_t cTextSize = 150;
    const auto search = std::make_unique<unt::MDB_rte_nxt_sign_sws_type>();
    // The search has a work area of its own, which must be filled from the map before the engine
    // call.
    MDB_copy_work_area(*search, WorkArea());
    // The road is held by its address, which is enough because the search ends within this call.
    search->start = {.posn = scposn_type::cvt(position),
                     .given_linfo = &road,
                     .snap_flag = true,
                     .heading = In256ths(heading),
                     .use_heading = true};
    // The buffers start as zeros, so a text that the engine does not write comes out empty.
    std::array<std::array<char, cTextSize>, 3> texts{};
    const bool isFound =
        MDB_get_nxt_road_sign_along_road(*search, texts[0], texts[1], texts[2], {}, isRamp);
    // The texts are converted even if no sign is found, so the caller's three strings are replaced
    // either way.
    first = unt::SystemTextIn(texts[0]);
    second = unt::SystemTextIn(texts[1]);
    third = unt::SystemTextIn(texts[2]);
    return isFound;
}

}  // namespace mpl
