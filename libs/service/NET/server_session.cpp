/*
 * Sends XML questions to a server and fetches files from it. `PostXmlRequest` writes the document
 * to text, posts it, logs question and answer and parses what came back, turning failures into
 * exceptions. The binary files are made on the session's own connection with the time-outs set at
 * that moment, while `DownloadBinaryFile` opens a connection for itself.
 */
#include "NET/server_session.h"

#include "NET/exception.h"
#include "NET/registry.h"
#include "NET/url.h"
#include "THR/cancel.h"
#include "WIN/debug_server.h"
#include "XML/error.h"

namespace net {

namespace {

// A longer answer could hold enough different names to keep the parser busy for minutes.
constexpr std::size_t cLongestAnswer = 4u << 20;

}  // namespace

ServerSession_t::ServerSession_t()
    : ServerSession_t(Registry().WebServer(), Registry().ServerPort()) {}

ServerSession_t::ServerSession_t(const std::wstring& host, int port)
    : mConnection(std::make_unique<HttpConnection_t>(host, port)) {}

void ServerSession_t::PostXmlRequest(const std::wstring& serverPath, const xml::Wildcard_t& request,
                                     const xml::Namespaces_t& namespaces,
                                     xml::Document_t& response) {
    xml::OStringStream_t document;
    request.Write(document);
    const std::string question = document.Str();

    HttpFile_t file(*mConnection, mConnectionTimeout, mSendReceiveTimeout);
    file.SetVerb(HttpCommand_t::Post);
    file.OpenURL(serverPath);
    // The document is escaped because a '&' or '+' in it would otherwise end or alter the form
    // field; "<a>" goes out as "req=%3ca%3e".
    file.SetBodyData(L"application/x-www-form-urlencoded", "req=" + UrlEncodeString(question), {});
    file.SendRequest(thr::CancelRequestedFunctor_t());
    const std::string answer = file.Response();
    // Before it is read, so that the log explains an answer that cannot be.
    win::DebugServer().PrintStr(question.c_str());
    win::DebugServer().PrintStr(answer.c_str());

    // An answer of exactly 4194304 bytes still passes. A longer one throws before response is
    // touched; from the next step on, its old content is gone even if reading fails.
    if (answer.size() > cLongestAnswer) {
        throw InvalidResponse_t(__FILE__, __LINE__, {}, {}, "longer than any answer");
    }
    response = {};
    try {
        xml::IStringStream_t input(answer, namespaces);
        response.Read(input);
    } catch (const xml::Exception_t& error) {
        // A refusal is told in the body, as text that begins with "400". It is looked for only
        // once the answer has failed to parse.
        if (answer.starts_with("400")) {
            throw InvalidRequest_t(__FILE__, __LINE__, question);
        }
        unsigned int status = 0;
        // The parser's complaint goes along only with status 200; for others the text is empty.
        const bool wasAnswered = file.QueryInfoStatusCode(status) && status == gcStatusOk;
        throw InvalidResponse_t(__FILE__, __LINE__, {}, {}, wasAnswered ? error.what() : "");
    }
}

glo::SmartPtr_t<BinaryHttpFileIntf_t> ServerSession_t::CreateBinaryHttpFile(
    const std::wstring& serverPath) {
    return new BinaryHttpFile_t(*mConnection, serverPath, mConnectionTimeout, mSendReceiveTimeout);
}

glo::SmartPtr_t<BinaryHttpFileIntf_t> ServerSession_t::CreateBinaryHttpFile() {
    return new BinaryHttpFile_t(*mConnection, mConnectionTimeout, mSendReceiveTimeout);
}

void ServerSession_t::DownloadBinaryFile(const std::wstring& serverPath,
                                         const std::wstring& localPath) {
    // The host is the session's, but the port is always 443: a session on port 80 downloads over
    // HTTPS too.
    HttpConnection_t connection(mConnection->Host(), gcHttpsPort);
    BinaryHttpFile_t file(connection, serverPath, mSendReceiveTimeout, mSendReceiveTimeout);
    const thr::CancelRequestedFunctor_t never;
    unsigned int status = 0;
    bool isWhole = false;
    try {
        file.SendRequest(never);
        // Stays 0 when sending has thrown already, and the exception below then carries 0.
        file.QueryInfoStatusCode(status);
        file.ReadFile(localPath, nullptr, never);
        isWhole = file.HasFile() && !file.WasInterrupted();
    } catch (const Exception_t&) {  // it wrote itself to the log
    }
    if (!isWhole) {
        throw HttpCommError_t(__FILE__, __LINE__, serverPath, static_cast<int>(status));
    }
}

}  // namespace net
