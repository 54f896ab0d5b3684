/*
 * Asks the update server about all given products in one post, one request per product, and turns
 * each response into an update that is built with the whole product list.
 */
#include "UPD/unit_query.h"

#include "UPD/server_session.h"

namespace upd {

std::vector<UnitFirmwareUpdate_t> GetFirmwareUpdates(ServerSession_t& session,
                                                     const std::vector<UnitProduct_t>& products) {
    xml::Vector_t<updunit3::Request_t> requests;
    for (const UnitProduct_t& product : products) {
        // Only the product's first region is sent, so each product must come with at least one.
        requests.push_back({product.PartNumber(),
                            product.TransferType(),
                            {product.RegionList().front().CreateRegion()}});
    }
    const updunit3::Responses_t answer = session.PostUpdateRequestsNoProgress({requests});
    std::vector<UnitFirmwareUpdate_t> updates;
    for (const updunit3::Response_t& response : answer.Response) {
        updates.emplace_back(response, products);
    }
    return updates;
}

}  // namespace upd
