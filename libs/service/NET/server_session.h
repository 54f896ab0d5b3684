#pragma once

#include <memory>
#include <string>

#include "GLO/smart_ptr.h"
#include "NET/binary_http_file.h"
#include "NET/http_connection.h"
#include "WIN/timer.h"
#include "XML/binding.h"

namespace net {

// A session with one server: posts documents to it and starts downloads from it. Belongs to one
// thread at a time; a request blocks that thread until it is answered.
class ServerSession_t {
public:
    // A session with the update server, as the settings name it (NET/registry.h).
    ServerSession_t();
    // Port 443 speaks HTTPS, every other one plain HTTP.
    ServerSession_t(const std::wstring& host, int port);

    // Posts a document as the form field "req" and reads the answer, of which the namespaces tell
    // the schemas. Throws InvalidRequest_t when the server refused the document, InvalidResponse_t
    // for an answer that cannot be read; a server that is silent throws ConnectionTimeout_t. Once
    // sent, a request runs to its end: nothing cancels it.
    void PostXmlRequest(const std::wstring& serverPath, const xml::Wildcard_t& request,
                        const xml::Namespaces_t& namespaces, xml::Document_t& response);

    // The connection to the server, for exchanges that bypass the session. Lives as long as the
    // session.
    HttpConnection_t& Connection() { return *mConnection; }
    glo::SmartPtr_t<BinaryHttpFileIntf_t> CreateBinaryHttpFile(const std::wstring& serverPath);
    glo::SmartPtr_t<BinaryHttpFileIntf_t> CreateBinaryHttpFile();

    // Downloads a file in one call, over HTTPS. Throws HttpCommError_t unless the whole file has
    // arrived.
    void DownloadBinaryFile(const std::wstring& serverPath, const std::wstring& localPath);

    // Time-outs are in milliseconds, and hold for what is begun afterwards.
    void ConnectionTimeout(win::Duration_t timeout) { mConnectionTimeout = timeout; }
    void SendReceiveTimeout(win::Duration_t timeout) { mSendReceiveTimeout = timeout; }

private:
    std::unique_ptr<HttpConnection_t> mConnection;
    win::Duration_t mConnectionTimeout = gcUsualConnectionTimeout;
    win::Duration_t mSendReceiveTimeout = gcUsualSendReceiveTimeout;
};

}  // namespace net
