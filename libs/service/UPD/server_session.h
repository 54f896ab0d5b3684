#pragma once

#include "NET/server_session.h"
#include "UPD/updpc2.h"
#include "UPD/updunit3.h"

namespace upd {

// A session with the update server of the settings. It can be kept and asked again, also after a
// failure; each question blocks until it is answered, and nothing cancels it.
//
// Throws what net::ServerSession_t::PostXmlRequest throws, and upd::InvalidResponse_t when the
// answer is a request document.
class ServerSession_t : public net::ServerSession_t {
public:
    using net::ServerSession_t::ServerSession_t;

    updpc2::Responses_t PostUpdateRequestsNoProgress(const updpc2::Requests_t& requests);
    updunit3::Responses_t PostUpdateRequestsNoProgress(const updunit3::Requests_t& requests);
};

}  // namespace upd
