#include "UNT/transit/search/records.h"

#include <algorithm>
#include <bit>

namespace unt {
namespace {

bool IsBefore(const date_type& date, const time_type& time, const date_type& otherDate,
              const time_type& otherTime) {
    const DateOrder_t order = mdb_cmp_dates(date, otherDate);
    return order == DateOrder_t::Same ? MinuteOfDay(time) < MinuteOfDay(otherTime)
                                      : order == DateOrder_t::Earlier;
}

}  // namespace

std::uint8_t NodeBitsOf(const _MDB_rte_multi_config_type& cfg) {
    constexpr unsigned cKeyBits = 32;
    const unsigned highestSlot = std::max<unsigned>(cfg.max_maps, 2) - 1;
    return std::min<unsigned>(cfg.node_shift, cKeyBits - std::bit_width(highestSlot));
}

bool IsArriveBy(const _MDB_rte_multi_config_type& cfg) {
    return IsBefore(cfg.depart_date, cfg.depart_time, cfg.arrive_date, cfg.arrive_time);
}

bool IsTooLate(const _MDB_rte_multi_config_type& cfg, std::uint32_t elapsedSeconds) {
    date_type date = cfg.depart_date;
    time_type time = cfg.depart_time;
    mdb_offset_date_time(date, time, elapsedSeconds / 60);
    return IsBefore(cfg.arrive_date, cfg.arrive_time, date, time);
}

}  // namespace unt
