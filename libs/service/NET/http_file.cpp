/*
 * Runs one HTTP exchange as a blocking loop over the events of a stream. `OpenURL` makes the
 * request that the setters then fill in; `SendRequest` sends it, repeats it for redirections and
 * proxy logins, and collects the body of the last answer in `mBody`. `HandleEvent` takes one event
 * at a time and passes it to a virtual method. Those methods steer the loops through two flags:
 * `mIsWaiting` ends with the header, `mIsReading` with the whole answer. Each attempt gets a
 * stream of its own, and response and body start empty with it.
 */
#include "NET/http_file.h"

#include <charconv>

#include "NET/exception.h"
#include "NET/http_connection.h"
#include "NET/impl/address.h"
#include "NET/impl/http_stream.h"
#include "NET/url.h"
#include "THR/cancel.h"
#include "WIN/debug_server.h"
#include "WIN/registry.h"
#include "WIN/system_info.h"
#include "base/metadata.h"
#include "base/resource.h"
#include "plat/utf8.h"

namespace net {

namespace {

using namespace std::chrono_literals;

// Counts requests, the first one included, so six redirections in a row can be followed.
constexpr int cAttempts = 7;
// Applies to each wait for a header and to the reading of the body separately, however busy the
// server keeps the line.
constexpr auto cLongestExchange = 24h;
// How long a request to cancel may stay unseen.
constexpr auto cSlice = 250ms;
constexpr std::size_t cPiece = 16384;
// No document is that long. A server that never stops must not take all memory.
constexpr std::size_t cLongestBody = 64u << 20;

// Indexed by the value of HttpCommand_t, so the order must be that of the enum: Post is 2 and
// finds "POST".
constexpr const char* cVerbs[] = {"HEAD",   "GET",   "POST",    "PUT",
                                  "DELETE", "TRACE", "OPTIONS", "CONNECT"};

std::chrono::milliseconds OrDefault(win::Duration_t timeout, win::Duration_t otherwise) {
    return std::chrono::milliseconds(timeout == 0 ? otherwise : timeout);
}

}  // namespace

HttpFile_t::HttpFile_t(HttpConnection_t& connection, win::Duration_t connectionTimeout,
                       win::Duration_t sendReceiveTimeout)
    : mConnection(connection),
      mConnectionTimeout(OrDefault(connectionTimeout, gcUsualConnectionTimeout)),
      mSendReceiveTimeout(OrDefault(sendReceiveTimeout, gcUsualSendReceiveTimeout)) {}

HttpFile_t::~HttpFile_t() = default;

HttpRequest_t& HttpFile_t::OpenRequest() {
    base::Assert(mRequest);
    return *mRequest;
}

// The cast lets both overloads share one check. Nothing is changed, and the caller gets a const
// reference.
const HttpRequest_t& HttpFile_t::OpenRequest() const {
    return const_cast<HttpFile_t*>(this)->OpenRequest();
}

bool HttpFile_t::QueryInfoStatusCode(unsigned int& status) const {
    // Called only for its check that a request is open.
    OpenRequest();
    if (mResponse.status == 0) {
        return false;
    }
    status = mResponse.status;
    return true;
}

// The exact search works because the names of response fields are in upper case. Reading stops at
// the first character that is no digit, so a field sent twice and joined to "6, 6" still gives 6.
std::optional<std::uint64_t> HttpFile_t::ContentLength() const {
    const auto field = mResponse.headers.find(L"CONTENT-LENGTH");
    if (field == mResponse.headers.end()) {
        return std::nullopt;
    }
    const std::string text = plat::ReadableUtf8(field->second);
    std::uint64_t length = 0;
    std::from_chars(text.data(), text.data() + text.size(), length);
    return length;
}

// Only sets a flag in the shared connection. The repeated request makes use of it, because its new
// stream is given that connection.
void HttpFile_t::Authenticate() {
    mConnection.NegotiateWithProxy();
}

// Replaces any earlier request with its headers and body, so the setters that fill in a request
// must come after this call. The verb is copied here, which is why `SetVerb` comes before.
void HttpFile_t::OpenURL(const std::wstring& url) {
    base::Assert(!mVerb.empty());
    std::wstring host, folder, file;
    const bool isAddress = CrackUrl(url, host, folder, file);
    mRequest.emplace();
    mRequest->verb = mVerb;
    mRequest->url = impl::EscapedUrl(isAddress ? url : ServerUrl(url));
}

std::wstring HttpFile_t::ServerUrl(const std::wstring& path) const {
    if (mConnection.Host().empty()) {
        throw Exception_t(
            __FILE__, __LINE__,
            base::string::Resource("net", "server_not_set_param_param", __FILE__, __LINE__,
                                   L"UpdateWebServer", win::MachineSettingsPath()));
    }
    const int port = mConnection.GetServerPort();
    std::wstring url = (port == gcHttpsPort ? L"https://" : L"http://") + mConnection.Host();
    if (port != gcHttpsPort && port != gcHttpPort) {
        url += L":" + std::to_wstring(port);
    }
    return url + (path.starts_with(L'/') ? L"" : L"/") + path;
}

// The user agent is added last and so replaces one that the caller set. `SendAttempts` leaves the
// stream of the last answer open after its header; `ReadToEnd` goes on from there. The resume
// offset is ignored here.
void HttpFile_t::SendRequest(const thr::CancelRequested_t& cancelled,
                             std::optional<std::uint64_t>) {
    AddUserAgent();
    SendAttempts(cancelled);
    ReadToEnd(cancelled, "net::HttpFile_t::ReadFile mSendReceiveTimeout: ");
}

void HttpFile_t::Close() {
    if (IsOpen()) {
        mRequest->url.clear();
    }
}

std::wstring HttpFile_t::Url() const {
    base::Assert(!OpenRequest().url.empty());
    return plat::ReadableWide(OpenRequest().url);
}

// Kept outside the request, so it can be called before `OpenURL`. Nothing is sent until
// `AddCredentials` copies it into the request.
void HttpFile_t::AddAuthentication(const std::wstring& user, const std::wstring& password) {
    mCredentials = {user, password};
}

// A later value replaces an earlier one, even if the name is written in another case, because the
// request's map ignores case.
void HttpFile_t::AddHeader(const std::pair<std::wstring, std::wstring>& header) {
    OpenRequest().headers[header.first] = header.second;
}

void HttpFile_t::AddHeaders(const Headers_t& headers) {
    for (const auto& header : headers) {
        AddHeader(header);
    }
}

bool HttpFile_t::SetVerb(HttpCommand_t verb) {
    // A negative value becomes a huge number here, so the one comparison below catches it too.
    const auto number = static_cast<std::size_t>(verb);
    mVerb = number < std::size(cVerbs) ? cVerbs[number] : "";
    return !mVerb.empty();
}

// The caller's headers come last, so a "content-type" among them wins over the argument.
void HttpFile_t::SetBodyData(const std::wstring& contentType, const std::string& body,
                             const Headers_t& headers) {
    OpenRequest().body = body;
    AddHeader({L"Content-Type", contentType});
    AddHeaders(headers);
}

void HttpFile_t::SetBodyData(const std::wstring& contentType, const std::wstring& path,
                             const Headers_t& headers) {
    OpenRequest().bodyFile = path;
    AddHeader({L"Content-Type", contentType});
    AddHeaders(headers);
    AddCredentials();
}

void HttpFile_t::SetMultipartFormDataRequest(const std::string& body,
                                             const std::string& contentType,
                                             const std::string& transferEncoding,
                                             const Headers_t& headers) {
    base::Assert(!body.empty());
    OpenRequest().body = body;
    AddHeader({L"Content-Type", plat::ReadableWide(contentType)});
    AddHeader({L"Content-Transfer-Encoding", plat::ReadableWide(transferEncoding)});
    AddHeaders(headers);
}

void HttpFile_t::AddUserAgent() {
    const auto& program = base::system::AppMetaData();
    AddHeader({L"User-Agent", program.productName + L" " + program.FormattedVersion()});
}

void HttpFile_t::AddCredentials() {
    OpenRequest().credentials = mCredentials;
}

// Returns with the first answer that asks for nothing more, or after the seventh. Status 0, from a
// connection lost before the header, takes the default branch as well, so a lost connection is not
// tried again. 303 is not among the cases and counts as final.
void HttpFile_t::SendAttempts(const thr::CancelRequested_t& cancelled) {
    for (int attempt = 0; attempt < cAttempts; ++attempt) {
        CreateAndOpenReadStream();
        WaitForServer(cancelled);
        switch (mResponse.status) {
            case gcStatusMovedForGood:
            case gcStatusFoundElsewhere:
            case gcStatusRepeatElsewhere:
                Redirect();
                break;
            case gcStatusProxyWantsLogin:
                Authenticate();
                break;
            default:
                return;
        }
    }
}

// Forgets all that the previous attempt left, or the body of a redirection could end up in front
// of the final one.
void HttpFile_t::CreateAndOpenReadStream() {
    CloseStream();
    mResponse = {};
    mBody.clear();
    mWasInterrupted = false;
    mStream = std::make_unique<impl::HttpStream_t>(OpenRequest(), mConnection);
}

// Any event restarts the time-out, even a sent piece of the request, so a long upload does not run
// into it while it moves. The flags are set here because `CreateAndOpenReadStream` has just
// cleared them.
void HttpFile_t::WaitForServer(const thr::CancelRequested_t& cancelled) {
    mIsReading = true;
    mIsWaiting = true;
    const auto start = Clock_t::now();
    auto lastEvent = start;
    while (mIsWaiting && Clock_t::now() - start < cLongestExchange) {
        if (HandleEvent(cancelled)) {
            lastEvent = Clock_t::now();
        } else if (Clock_t::now() - lastEvent >= mConnectionTimeout) {
            CloseStream();
            throw ConnectionTimeout_t(__FILE__, __LINE__, L"kCFRunLoopRunTimedOut");
        }
    }
}

// Only body bytes restart this time-out, through `mLastData`, so it is checked after every event
// and not just after an empty slice. If the exchange already ended during the wait for the header,
// the loop is skipped and only the stream is closed.
void HttpFile_t::ReadToEnd(const thr::CancelRequested_t& cancelled, const char* timeoutText) {
    const auto start = Clock_t::now();
    mLastData = start;
    while (mIsReading && Clock_t::now() - start < cLongestExchange) {
        HandleEvent(cancelled);
        // Silence is noticed when a slice ends: 300 ms are found to be over after the second
        // slice, at about 500 ms.
        if (Clock_t::now() - mLastData >= mSendReceiveTimeout) {
            win::DebugServer().PrintStr(timeoutText);
            win::DebugServer().PrintData(mSendReceiveTimeout.count());
            win::DebugServer().PrintStr("\n");
            ConnectionTimeoutOccurred();
        }
    }
    CloseStream();
}

// Waits a moment for the next event. False when there was none.
bool HttpFile_t::HandleEvent(const thr::CancelRequested_t& cancelled) {
    // Asked before each wait, so a request to cancel is seen about one slice later at most.
    if (cancelled()) {
        CloseStream();
        throw glo::Terminate_t(__FILE__, __LINE__);
    }
    switch (mStream->Wait(cSlice)) {
        case impl::HttpStream_t::Event_t::None:
            return false;
        case impl::HttpStream_t::Event_t::OpenCompleted:
            // Copied before the handler runs, so that overriding handlers can already use
            // `Status()`.
            mResponse = mStream->Response();
            ConnectionOpenCompleted();
            break;
        case impl::HttpStream_t::Event_t::HasBytesAvailable:
            mLastData = Clock_t::now();
            ConnectionHasBytesAvailable();
            break;
        case impl::HttpStream_t::Event_t::CanAcceptBytes:
            ConnectionCanAcceptBytes();
            break;
        case impl::HttpStream_t::Event_t::ErrorOccurred:
            ConnectionErrorOccurred();
            break;
        case impl::HttpStream_t::Event_t::EndOccurred:
            ConnectionEndOccurred();
            break;
    }
    return true;
}

std::size_t HttpFile_t::ReadBytes(void* buffer, std::size_t size) {
    return mStream->Read(buffer, size);
}

// Clears both flags too, so that no loop goes on with a stream that is gone. Whatever is still
// needed from the stream must be read before.
void HttpFile_t::CloseStream() {
    mStream.reset();
    mIsReading = false;
    mIsWaiting = false;
}

void HttpFile_t::ConnectionOpenCompleted() {
    StopWaiting();
}

void HttpFile_t::ConnectionHasBytesAvailable() {
    char piece[cPiece];
    mBody.append(piece, ReadBytes(piece, sizeof piece));
    // Checked after appending, so the body may pass the limit by one piece at most before the
    // exchange is given up.
    if (mBody.size() > cLongestBody) {
        CloseStream();
        throw HttpReadFailure_t(__FILE__, __LINE__, Url());
    }
}

// Asks the stream for its error before closing it. Any error but a refused certificate counts as
// the end of the answer: status and body stay as they are, and `mWasInterrupted` marks them as
// incomplete.
void HttpFile_t::ConnectionErrorOccurred() {
    win::Log(L"\nHttpFile Connection Error Occurred: " + std::to_wstring(mStream->ErrorCode()));
    if (mStream->IsCertificateRefused()) {
        CloseStream();
        throw CertificateRefused_t(__FILE__, __LINE__, Url());
    }
    mWasInterrupted = true;
    ConnectionEndOccurred();
}

// Keeps the stream, unlike `CloseStream`; `ReadToEnd` or the next attempt closes it.
void HttpFile_t::ConnectionEndOccurred() {
    mIsReading = false;
    mIsWaiting = false;
}

void HttpFile_t::ConnectionTimeoutOccurred() {
    CloseStream();
    win::DebugServer().PrintStr("net::HttpFile ConnectionTimeoutOccurred() \n.");
    win::DebugServer().PrintStr("HttpFile_t TimedOut");
    throw ConnectionTimeout_t(__FILE__, __LINE__, L"HttpFile_t TimedOut");
}

// Rewrites the request for the next attempt. Without a Location field it stays as it was.
void HttpFile_t::Redirect() {
    const auto location = mResponse.headers.find(L"LOCATION");
    if (location == mResponse.headers.end()) {
        return;
    }
    std::string target = impl::RedirectTarget(mRequest->url, location->second);
    // Compares with the address just asked, so each step in a chain of redirections is judged by
    // itself.
    if (!mAllowsPlainMirrors && impl::LeavesHttps(mRequest->url, target)) {
        target = impl::EscapedUrl(SecureAddress(plat::ReadableWide(target)));
        if (target.empty()) {
            return;
        }
    }
    // Another host does not get our data.
    if (mResponse.status != gcStatusRepeatElsewhere || !impl::IsSameHost(target, mRequest->url)) {
        // Once set, the flag stays: in a chain of two redirections, the second finds no body any
        // more. The new request has no headers, body or credentials, but keeps the verb, so a POST
        // goes on as a POST with an empty body.
        mWasBodyDropped = mWasBodyDropped || mRequest->body || mRequest->bodyFile;
        mRequest.emplace();
        mRequest->verb = mVerb;
    }
    // Assigned last, because the checks above still need the old address.
    mRequest->url = target;
}

}  // namespace net
