/*
 * Finds the lines nearest to a position and ranks them by the given options. The other entry
 * points all end up in mdb_get_nrst_lines_ex3(), which blanks the result slots, searches, and then
 * reads the best line into `line` again. The search takes one line after another from a walk,
 * drops those that the options rule out, measures and judges the rest, and collects them as
 * candidates. The walk and the measuring share the work area's search box, which narrows during
 * the search. What the options point to has to live until the call returns.
 */
#include "UNT/nearest/lines/lines.h"

#include <algorithm>
#include <array>
#include <utility>

#include "UNT/core/math/geometry.h"
#include "UNT/nearest/address/nearest_address.h"
#include "UNT/nearest/lines/candidates.h"
#include "UNT/nearest/lines/judging.h"
#include "UNT/nearest/lines/line_info.h"
#include "UNT/nearest/restored.h"
#include "UNT/road/along/net_lines.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/features/features.h"

namespace unt {
namespace {

using namespace Mdb::NearestLines;
using Wanted_t = mdb_dsrd_id_info_type;

// The lines that the options let be candidates. NotFound at the end.
class UlineFetcher {
public:
    UlineFetcher(MDB_work_area_type& wa, const Options_t& options) : mWa(wa), mOptions(options) {}

    // Cancellation is checked for each line stepped to, not just for those handed out, so a long
    // run of unwanted lines can still be broken off. The end of the walk leaves the loop as
    // NotFound through UNT_TRY.
    Status_t GetNextLine(MDB_uline_type& line, std::uint16_t mode) {
        for (bool isTaken = false; !isTaken;) {
            UNT_TRY(mWa.IsCancelled() ? Status_t::Cancelled : Step(line, mode));
            UNT_TRY(IsWanted(line, isTaken));
            // The caller's filter sees only lines that are already wanted.
            isTaken = isTaken && (!mOptions.line_fltr_cb ||
                                  mOptions.line_fltr_cb(mWa, line, mOptions.line_fltr_data));
        }
        return Status_t::Ok;
    }

private:
    Status_t Step(MDB_uline_type& line, std::uint16_t mode) {
        // The first call starts the walk and later ones continue it, so a fetcher serves a single
        // search.
        const bool isFirst = std::exchange(mIsFirst, false);
        const Wanted_t* const wanted = mOptions.dsrd_id;
        if (!wanted || wanted->kind != Wanted_t::NetLines) {
            return isFirst ? MDB_get_1st_line(mWa, line, mode) : MDB_get_nxt_line(mWa, line, mode);
        }
        // `links` can be dereferenced because mdb_get_nrst_lines_ex3() refuses NetLines without
        // it.
        return isFirst ? MDB_get_1st_net_line(mWa, line, mode, *wanted->links, mNetWalk)
                       : MDB_get_nxt_net_line(mWa, line, mode, *wanted->links, mNetWalk);
    }

    Status_t IsWanted(const MDB_uline_type& line, bool& isWanted) const {
        const Wanted_t* const wanted = mOptions.dsrd_id;
        // Settles what the line itself can answer. An `id` left at gcNone makes OfLink match the
        // lines that have no link.
        isWanted = !wanted || wanted->kind == Wanted_t::NetLines ||
                   (wanted->kind == Wanted_t::OfLink && line.net_ofs == wanted->id);
        // The link's header is read only for the two kinds that need it, and a line without a link
        // can be of neither.
        if (isWanted || wanted->kind == Wanted_t::OfLink || line.net_ofs == gcNone) {
            return Status_t::Ok;
        }
        MDB_ulnk_hdr_type link;
        UNT_TRY(ReadLink(mWa, line.net_ofs, link));
        isWanted = wanted->kind == Wanted_t::WithAddresses
                       ? link.has_adr
                       : std::ranges::count(link.lbl, wanted->id,
                                            &MDB_ulnk_hdr_type::Label_t::lbl_ref) > 0;
        return Status_t::Ok;
    }

    MDB_work_area_type& mWa;
    const Options_t& mOptions;
    bool mIsFirst = true;
    MDB_netline_ws_type mNetWalk;
};

// The walk reads the search box as it goes. So once there are enough good lines, the box shrinks
// to where a better one could lie, and the walk skips the rest.
Status_t GetNearestLines(MDB_work_area_type& wa, const scposn_type position, MDB_uline_type& line,
                         std::uint16_t mode, const Options_t& options,
                         std::span<MDB_nrst_linfo_type> results) {
    // Made before the loop narrows the box, so that it is given the box as the caller set it.
    const Restored_t restored(wa.srch_bbox);
    const std::int32_t cosLat = CosOfLatitude(position.lat);
    LineSet candidates(options);
    UlineFetcher lines(wa, options);
    std::uint32_t radius = gcNone;
    Status_t status = Status_t::Ok;
    while ((status = lines.GetNextLine(line, mode)) == Status_t::Ok) {
        MDB_nrst_linfo_type info;
        // Measures against the box as narrowed so far. A line without a segment in it and one that
        // JudgeLine() answers with NotFound are both skipped; other failures end the search.
        const Status_t judged = MDB_get_nrst_linfo(position, cosLat, &wa.srch_bbox, line, info)
                                    ? JudgeLine(wa, line, mode, options, info)
                                    : Status_t::NotFound;
        if (judged == Status_t::NotFound) {
            continue;
        }
        UNT_TRY(judged);
        candidates.Insert({info, line.shape.points, options});
        // With three slots, the first two candidates leave the bound at gcNone and the box as it
        // is. From the third on, the candidate at index 2 sets the bound, since a further line has
        // to beat that one to get a slot. With empty `results` the index would wrap.
        const std::uint32_t bound =
            candidates.Size() >= results.size()
                ? candidates.GetNthBestLine(results.size() - 1).GetBoundingBoxDistance(options)
                : gcNone;
        // The radius only goes down, so a later and larger bound cannot widen the box again.
        if (bound < radius) {
            radius = bound;
            MDB_tighten_bbx(wa.srch_bbox, position, cosLat, radius);
        }
    }
    // NotFound is how the walk ends normally, and it is passed on if there are no candidates.
    // After any other status the slots stay blank.
    if (status != Status_t::NotFound || candidates.Size() == 0) {
        return status;
    }
    // Has to wait for the last Insert(), as the ranking can depend on other lines that lie between
    // the position and a candidate.
    candidates.Finalize(position);
    candidates.GetBestLines(results);
    return Status_t::Ok;
}

// The walk leaves `line` at whatever it read last, so the best one is fetched by its reference.
// Without a reference `line` stays as it is, which counts as success.
Status_t ReadAgain(MDB_work_area_type& wa, const MDB_nrst_linfo_type& best, MDB_uline_type& line,
                   std::uint16_t mode) {
    if (best.feature_ref == gcNone) {
        return Status_t::Ok;
    }
    line.shape.feature_ref = best.feature_ref;
    return MDB_get_line(wa, line, mode);
}

}  // namespace

Status_t mdb_get_nrst_lines_ex3(MDB_work_area_type& wa, const scposn_type& position,
                                MDB_uline_type& line, std::uint16_t mode,
                                std::span<MDB_nrst_linfo_type> results,
                                const mdb_get_nrst_lines_options_type& options) {
    const Wanted_t* const wanted = options.dsrd_id;
    // At least one slot is needed, for the search uses results.size() - 1 as an index and front()
    // is read below.
    if (results.empty() || (wanted && wanted->kind == Wanted_t::NetLines && !wanted->links)) {
        return Status_t::Failure;
    }
    // Done before the search, so that all slots read as empty if it fails.
    std::ranges::fill(results, MDB_nrst_linfo_type());
    UNT_TRY(GetNearestLines(wa, position, line, mode, options, results));
    return ReadAgain(wa, results.front(), line, mode);
}

Status_t MDB_get_nrst_lines(MDB_work_area_type& wa, const scposn_type& position,
                            MDB_uline_type& line, std::uint16_t mode,
                            std::span<MDB_nrst_linfo_type> results, MDB_nrst_adrs_type* address) {
    return MDB_get_nrst_lines_filtered(wa, position, line, mode, results, address, nullptr,
                                       nullptr);
}

Status_t MDB_get_nrst_lines_filtered(MDB_work_area_type& wa, const scposn_type& position,
                                     MDB_uline_type& line, std::uint16_t mode,
                                     std::span<MDB_nrst_linfo_type> results,
                                     MDB_nrst_adrs_type* address, LineFilter_t filter, void* data) {
    UNT_TRY(mdb_get_nrst_lines_ex3(wa, position, line, mode, results,
                                   {.line_fltr_cb = filter, .line_fltr_data = data}));
    if (!address) {
        return Status_t::Ok;
    }
    // Relies on `line` being the best one, as the search has just left it.
    const Status_t status = MDB_get_nrst_adr(wa, line, mode, results.front(), *address);
    // Finding no address is no failure; the lines found still count.
    UNT_TRY(status == Status_t::NotFound ? Status_t::Ok : status);
    // The address search had `line` to work with, so it is read once more to hold the best line on
    // return.
    return ReadAgain(wa, results.front(), line, mode);
}

Status_t mdb_get_nrst_lines(MDB_work_area_type& wa, const scposn_type& position,
                            MDB_uline_type& line, std::uint16_t mode,
                            std::span<MDB_nrst_linfo_type> results,
                            const mdb_dsrd_id_info_type* wanted) {
    return mdb_get_nrst_lines_ex(wa, position, line, mode, results, wanted, nullptr, {});
}

Status_t mdb_get_nrst_lines_ex(MDB_work_area_type& wa, const scposn_type& position,
                               MDB_uline_type& line, std::uint16_t mode,
                               std::span<MDB_nrst_linfo_type> results,
                               const mdb_dsrd_id_info_type* wanted,
                               const _MDB_rte_link_activity_type* activity,
                               std::wstring_view streetName) {
    return mdb_get_nrst_lines_ex2(wa, position, line, mode, results, wanted, activity, streetName,
                                  dest_type::gcAny);
}

Status_t mdb_get_nrst_lines_ex2(MDB_work_area_type& wa, const scposn_type& position,
                                MDB_uline_type& line, std::uint16_t mode,
                                std::span<MDB_nrst_linfo_type> results,
                                const mdb_dsrd_id_info_type* wanted,
                                const _MDB_rte_link_activity_type* activity,
                                std::wstring_view streetName, std::uint8_t destType) {
    Options_t options{.dsrd_id = wanted, .activity = activity, .street_name = streetName};
    // `options` may come to point to these two, so they have to live until the search returns.
    std::uint8_t tunnels = 0;
    LineClassLevels_t lineClasses{};
    // No configured levels are handed over, so gcAsConfigured adds no avoidance here, just like
    // gcAny.
    mdb_set_nrst_lines_tunnel_avoidance_from_dest_type(options, destType, nullptr, tunnels);
    mdb_set_nrst_lines_feature_type_avoidance_from_dest_type(options, destType, nullptr,
                                                             lineClasses);
    return mdb_get_nrst_lines_ex3(wa, position, line, mode, results, options);
}

Status_t MDB_get_nrst_net_line(MDB_work_area_type& wa, const scposn_type& position,
                               MDB_uline_type& line, std::uint16_t mode,
                               MDB_nrst_linfo_type& result, const MDB_lnk_dscrptr_type& links) {
    const Wanted_t wanted{.kind = Wanted_t::NetLines, .links = &links};
    // With a single slot the first candidate already narrows the box.
    return mdb_get_nrst_lines(wa, position, line, mode, {&result, 1}, &wanted);
}

}  // namespace unt
