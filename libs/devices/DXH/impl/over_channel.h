#pragma once

#include "DXH/kinds/gps.h"
#include "IOA/channel.h"

namespace dxh {

// The time-out of links on which much is sent: a unit may stop to write its memory.
inline constexpr win::Duration_t gcSendTimeout = 15000;

template <typename Channel, typename Exchange>
auto Gps_t::OverChannel(thr::CancelRequested_t& cancelRequested, Exchange exchange) const {
    const win::SmartCriticalSection_t lock(mLinkLock);
    const glo::AutoPtr<iol::Link_t> link = GetLink(cancelRequested);
    Channel channel(*link);
    return exchange(channel);
}

template <typename Exchange>
auto Gps_t::OverChannel(Exchange exchange) const {
    thr::CancelRequestedFunctor_t nobodyCancels;
    return OverChannel(nobodyCancels, exchange);
}

}  // namespace dxh
