/*
 * Asks about several products in one exchange: a request for each with its first region, then an
 * update for each response. Responses are matched to products by part number, not by position, so
 * one with an unknown number makes the whole call throw.
 */
#include "UPD/unit_query.h"

#include "UPD/server_session.h"
#include "base/except.h"

namespace upd {

namespace {

const UnitRegion_t& FirstRegion(const UnitProduct_t& product) {
    // Stops a product without regions before anything is sent; front() of an empty vector would be
    // undefined.
    base::Assert(!product.RegionList().empty());
    return product.RegionList().front();
}

}  // namespace

std::vector<UnitFirmwareUpdate_t> GetFirmwareUpdates(ServerSession_t& session,
                                                     const std::vector<UnitProduct_t>& products) {
    xml::Vector_t<updunit3::Request_t> requests;
    for (const UnitProduct_t& product : products) {
        requests.push_back(
            {product.PartNumber(), product.TransferType(), {FirstRegion(product).CreateRegion()}});
    }
    const updunit3::Responses_t answer = session.PostUpdateRequestsNoProgress({requests});
    std::vector<UnitFirmwareUpdate_t> updates;
    for (const updunit3::Response_t& response : answer.Response) {
        updates.emplace_back(response, products);
    }
    return updates;
}

}  // namespace upd
