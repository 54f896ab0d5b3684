/*
 * Posts a question about programs or devices to the update server and returns the typed answer.
 * Both overloads join the path and servlet name from the settings, let the base session exchange
 * the documents, and then look at the type of the root. A root of another type is a valid document
 * but no answer, and becomes InvalidResponse_t.
 */
#include "UPD/server_session.h"

#include "UPD/exception.h"
#include "UPD/registry.h"

namespace upd {

namespace {

constexpr xml::Schema_t cProgramSchema = {.library = L"upd",
                                          .file = L"UPDPC2/PcSoftwareUpdatev2.xsd"};
constexpr xml::Schema_t cUnitSchema = {.library = L"upd",
                                       .file = L"UPDUNIT3/UnitSoftwareUpdatev3.xsd"};

std::string TextOf(const xml::Wildcard_t& root) {
    xml::OStringStream_t text;
    root.Write(text);
    return text.Str();
}

}  // namespace

updpc2::Responses_t ServerSession_t::PostUpdateRequestsNoProgress(
    const updpc2::Requests_t& requests) {
    xml::Document_t answer;
    PostXmlRequest(FilePath() + PCUpdateServletName(), requests, updpc2::Namespaces(cProgramSchema),
                   answer);
    // The result is copied out, because the document that owns the root ends with this function.
    if (const auto* responses = dynamic_cast<const updpc2::Responses_t*>(answer.Root.Get())) {
        return *responses;
    }
    // A question without requests has no first part number to name, and calling front() on it
    // would be undefined.
    throw InvalidResponse_t(
        __FILE__, __LINE__,
        requests.Request.empty() ? std::wstring() : requests.Request.front().PartNumber.Value,
        TextOf(requests), TextOf(*answer.Root));
}

updunit3::Responses_t ServerSession_t::PostUpdateRequestsNoProgress(
    const updunit3::Requests_t& requests) {
    xml::Document_t answer;
    PostXmlRequest(FilePath() + FirmwalderServletName(), requests,
                   updunit3::Namespaces(cUnitSchema), answer);
    if (const auto* responses = dynamic_cast<const updunit3::Responses_t*>(answer.Root.Get())) {
        return *responses;
    }
    // Carries neither part number nor texts, unlike the failure for programs, so a handler finds
    // them empty.
    throw InvalidResponse_t(__FILE__, __LINE__, {});
}

}  // namespace upd
