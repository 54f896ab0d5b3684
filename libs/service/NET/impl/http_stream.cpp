/*
 * Runs one HTTP exchange as a libcurl transfer inside a loop of its own, so that it can be waited
 * for in slices. The constructor sets the options and queues the transfer. `Wait` first reports
 * what is already known and only then lets libcurl work, which calls back `OnHeader` and `OnBody`
 * meanwhile. Header lines gather in mIncoming and move to mResponse once they prove to be the
 * answer's; body bytes gather in mArrived until `Read` takes them. After `Finish`, `Wait` only
 * reports what is left.
 */
#include "NET/impl/http_stream.h"

#include <curl/curl.h>

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "base/files/path.h"
#include "plat/utf8.h"

namespace net::impl {

namespace {

// libcurl reads up to a hundred times that much before it lets us write.
constexpr long cStep = 64 * 1024;

// Seconds for all addresses of a server together. When the first doesn't answer, libcurl tries the
// next after half of them. More than gcUsualConnectionTimeout, so that a silent server still ends
// in our own time-out.
constexpr long cLongestConnecting = 70;

// Appends a line to one of libcurl's lists, which is made with its first line.
void Append(std::shared_ptr<curl_slist>& list, const std::string& line) {
    // libcurl copies the line and returns the head of the list, which changes with the first line
    // only. Resetting the pointer again later would free the list it still points to.
    curl_slist* const longer = curl_slist_append(list.get(), line.c_str());
    if (!list) {
        list.reset(longer, curl_slist_free_all);
    }
}

std::string_view Trimmed(std::string_view text) {
    constexpr char cBlanks[] = " \t\r\n";
    const std::size_t first = text.find_first_not_of(cBlanks);
    // For " text/html\r\n" the first is 1 and the last 9, which gives 9 characters. Blanks alone
    // give an empty view, by which `TakeHeaderLine` knows the end of a header.
    return first == text.npos ? std::string_view()
                              : text.substr(first, text.find_last_not_of(cBlanks) - first + 1);
}

// Header names are equal whatever their case, so "content-type" and "Content-Type" must meet in
// one key. Only ASCII letters change, independent of the locale.
std::wstring UpperCase(std::string_view name) {
    std::string upper(name);
    for (char& c : upper) {
        c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    }
    return plat::ReadableWide(upper);
}

// The status in "HTTP/1.1 200 OK".
unsigned int StatusOf(std::string_view line) {
    unsigned int status = 0;
    // In the example the blank is at 8, and reading goes from 9 to the blank after 200. Without a
    // blank the range is empty and the status stays 0. The line must not be empty; the caller has
    // seen "HTTP/" in it.
    const std::size_t blank = std::min(line.find(' '), line.size() - 1);
    std::from_chars(line.data() + blank + 1, line.data() + line.size(), status);
    return status;
}

}  // namespace

HttpStream_t::HttpStream_t(const HttpRequest_t& request, const HttpConnection_t& connection)
    : mLines(connection.Lines()),
      mTransfer(curl_easy_init(), curl_easy_cleanup),
      mLoop(curl_multi_init(), curl_multi_cleanup),
      mNegotiatesWithProxy(connection.NegotiatesWithProxy()) {
    SetLine();
    SetRequest(request);
    curl_multi_add_handle(mLoop.get(), mTransfer.get());
}

HttpStream_t::~HttpStream_t() {
    // libcurl wants a transfer taken out of its loop before either is cleaned up. The members go
    // afterwards, in reverse order: file and lists, loop, transfer, and last the share handle that
    // the transfer uses.
    curl_multi_remove_handle(mLoop.get(), mTransfer.get());
}

void HttpStream_t::SetLine() {
    CURL* const transfer = mTransfer.get();
    curl_easy_setopt(transfer, CURLOPT_SHARE, mLines.get());
    // Other schemes that libcurl may know, such as file: or ftp:, make the transfer fail.
    curl_easy_setopt(transfer, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(transfer, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);
    // Otherwise the proxy's answer to CONNECT would come through `OnHeader` like one from the
    // server. `Finish` asks for its status separately.
    curl_easy_setopt(transfer, CURLOPT_SUPPRESS_CONNECT_HEADERS, 1L);
    curl_easy_setopt(transfer, CURLOPT_BUFFERSIZE, cStep);
    curl_easy_setopt(transfer, CURLOPT_CONNECTTIMEOUT, cLongestConnecting);
    curl_easy_setopt(transfer, CURLOPT_NOSIGNAL, 1L);    // there are other threads
    curl_easy_setopt(transfer, CURLOPT_QUICK_EXIT, 1L);  // a cancel does not wait for a name server
    // With CURLAUTH_ANY libcurl first asks without a login and then picks from the methods the
    // proxy offers, so a 407 may come before the real answer. Basic is sent at once.
    curl_easy_setopt(transfer, CURLOPT_PROXYAUTH,
                     mNegotiatesWithProxy ? CURLAUTH_ANY : CURLAUTH_BASIC);
    if (const char* certificates = std::getenv("SSL_CERT_FILE")) {
        curl_easy_setopt(transfer, CURLOPT_CAINFO, certificates);
    }
    if (const char* detour = std::getenv("NET_CONNECT_TO")) {
        Append(mDetour, detour);
        // libcurl copies strings but keeps only the pointer to a list, so mDetour and mHeaders
        // have to live as long as the transfer runs.
        curl_easy_setopt(transfer, CURLOPT_CONNECT_TO, mDetour.get());
    }
}

void HttpStream_t::SetText(int option, const std::wstring& text) {
    // The converted text may be a temporary, because libcurl copies it. The option comes as an
    // int, so that the header can do without curl.h.
    curl_easy_setopt(mTransfer.get(), static_cast<CURLoption>(option),
                     plat::ReadableUtf8(text).c_str());
}

void HttpStream_t::SetRequest(const HttpRequest_t& request) {
    CURL* const transfer = mTransfer.get();
    curl_easy_setopt(transfer, CURLOPT_URL, request.url.c_str());
    curl_easy_setopt(transfer, CURLOPT_HEADERFUNCTION, OnHeader);
    curl_easy_setopt(transfer, CURLOPT_HEADERDATA, this);
    curl_easy_setopt(transfer, CURLOPT_WRITEFUNCTION, OnBody);
    curl_easy_setopt(transfer, CURLOPT_WRITEDATA, this);

    // A file wins over a body in memory. POST and PUT without either send an empty body, so that
    // the request states a length of 0.
    if (request.bodyFile) {
        SetBodyFile(*request.bodyFile);
    } else if (request.body || request.verb == "POST" || request.verb == "PUT") {
        SetBody(request.body.value_or(std::string()));
    }
    if (request.credentials) {
        SetText(CURLOPT_USERNAME, request.credentials->user);
        SetText(CURLOPT_PASSWORD, request.credentials->password);
    }
    // HEAD as a mere custom verb would leave libcurl waiting for a body that doesn't come.
    if (request.verb == "HEAD") {
        curl_easy_setopt(transfer, CURLOPT_NOBODY, 1L);
    } else {
        // This replaces only the word in the request line. A PUT is sent the way `SetBody` or
        // `SetBodyFile` set up a POST, under its own name.
        curl_easy_setopt(transfer, CURLOPT_CUSTOMREQUEST, request.verb.c_str());
    }
    SetHeaders(request);
}

void HttpStream_t::SetHeaders(const HttpRequest_t& request) {
    // What libcurl would add on its own: a pause before long bodies, and a guess at their type.
    Append(mHeaders, "Expect:");
    if (!request.headers.contains(L"Content-Type")) {
        Append(mHeaders, "Content-Type:");
    }
    for (const auto& [name, value] : request.headers) {
        const std::string field = plat::ReadableUtf8(name);
        // libcurl takes "Name:" as an order to leave that header out, so one with an empty value
        // is written "Name;".
        Append(mHeaders, value.empty() ? field + ";" : field + ": " + plat::ReadableUtf8(value));
    }
    curl_easy_setopt(mTransfer.get(), CURLOPT_HTTPHEADER, mHeaders.get());
}

void HttpStream_t::SetBody(const std::string& body) {
    CURL* const transfer = mTransfer.get();
    curl_easy_setopt(transfer, CURLOPT_POST, 1L);
    // The size must be set before the bytes are copied. Without it libcurl would take the body for
    // a C string and stop at its first zero byte.
    curl_easy_setopt(transfer, CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(body.size()));
    curl_easy_setopt(transfer, CURLOPT_COPYPOSTFIELDS, body.data());
}

void HttpStream_t::SetBodyFile(const std::wstring& path) {
    std::FILE* const file = std::fopen(base::file::SystemPath(path).c_str(), "rb");
    if (file == nullptr) {
        // The stream is finished before it began: the first `Wait` reports ErrorOccurred without
        // starting the transfer.
        Finish(CURLE_READ_ERROR);
        return;
    }
    mBodyFile.reset(file, std::fclose);
    std::fseek(file, 0, SEEK_END);
    const curl_off_t size = std::ftell(file);
    // No read function is set, so libcurl reads with fread from where the file stands; after
    // measuring, that would be its end.
    std::rewind(file);
    curl_easy_setopt(mTransfer.get(), CURLOPT_POST, 1L);
    curl_easy_setopt(mTransfer.get(), CURLOPT_POSTFIELDSIZE_LARGE, size);
    curl_easy_setopt(mTransfer.get(), CURLOPT_READDATA, file);
}

// Does at most one poll and one round of work. None may come back before the limit is over, when
// there was traffic but nothing to tell, so callers have to ask again.
HttpStream_t::Event_t HttpStream_t::Wait(std::chrono::milliseconds limit) {
    const Event_t event = NextEvent();
    if (event != Event_t::None || mIsFinished) {
        return event;
    }
    curl_multi_poll(mLoop.get(), nullptr, 0, static_cast<int>(limit.count()), nullptr);
    Transfer();
    return NextEvent();
}

HttpStream_t::Event_t HttpStream_t::NextEvent() {
    // The order matters: header, then bytes, then the end. A short answer that comes whole in one
    // round is still told as OpenCompleted, HasBytesAvailable until it is read, and EndOccurred.
    if (mResponse.status != 0 && !mIsOpenReported) {
        mIsOpenReported = true;
        return Event_t::OpenCompleted;
    }
    if (mRead < mArrived.size()) {
        return Event_t::HasBytesAvailable;
    }
    if (mIsFinished) {
        return mError == CURLE_OK ? Event_t::EndOccurred : Event_t::ErrorOccurred;
    }
    curl_off_t sent = 0;
    curl_easy_getinfo(mTransfer.get(), CURLINFO_SIZE_UPLOAD_T, &sent);
    // Stores the new count and compares the old one with it. When 65536 bytes have gone out since
    // the last look, this gives CanAcceptBytes once, then None until more are sent.
    return std::exchange(mSent, sent) == sent ? Event_t::None : Event_t::CanAcceptBytes;
}

void HttpStream_t::Transfer() {
    int count = 0;
    curl_multi_perform(mLoop.get(), &count);
    // The loop holds a single transfer, so one message is all there can be.
    if (const CURLMsg* message = curl_multi_info_read(mLoop.get(), &count)) {
        Finish(message->data.result);
    }
}

void HttpStream_t::Finish(int error) {
    mIsFinished = true;
    mError = error;
    // Takes a 407 that `TakeHeaderLine` held back and that no further header replaced. When the
    // answer was taken before, mIncoming is empty and nothing changes.
    TakeAnswer();
    // A proxy that refuses to lead us through to the server is no lost connection either.
    long proxyStatus = 0;
    curl_easy_getinfo(mTransfer.get(), CURLINFO_HTTP_CONNECTCODE, &proxyStatus);
    // libcurl calls the refused tunnel an error, and its header was suppressed. With the status
    // filled in and the error cleared, the caller sees OpenCompleted and EndOccurred, and can ask
    // for a login.
    if (error != CURLE_OK && proxyStatus == gcStatusProxyWantsLogin) {
        mResponse.status = gcStatusProxyWantsLogin;
        mError = CURLE_OK;
    }
}

bool HttpStream_t::IsCertificateRefused() const {
    return mError == CURLE_PEER_FAILED_VERIFICATION;
}

std::size_t HttpStream_t::Read(void* buffer, std::size_t size) {
    // Gives what is there, up to size, and 0 when nothing is. Of 10 bytes, reads of 4 give 4, 4
    // and 2; only then is the buffer emptied, so that the rest need not be moved each time.
    const std::size_t count = std::min(size, mArrived.size() - mRead);
    std::memcpy(buffer, mArrived.data() + mRead, count);
    mRead += count;
    if (mRead == mArrived.size()) {
        mArrived.clear();
        mRead = 0;
    }
    return count;
}

void HttpStream_t::TakeHeaderLine(std::string_view line) {
    const std::size_t colon = line.find(':');
    if (line.starts_with("HTTP/")) {
        // A status line begins a new header and drops the one before, unless it was taken as the
        // answer.
        mIncoming = {StatusOf(line), {}};
        mIsIncomingComplete = false;
    } else if (colon != line.npos) {
        // Fields that come more than once are joined: "Via: a" and "Via: b" become "a, b" under
        // "VIA".
        std::wstring& value = mIncoming.headers[UpperCase(Trimmed(line.substr(0, colon)))];
        value +=
            (value.empty() ? L"" : L", ") + plat::ReadableWide(Trimmed(line.substr(colon + 1)));
    } else if (Trimmed(line).empty()) {
        mIsIncomingComplete = true;
        // When libcurl negotiates, a 407 may be just the proxy's demand, after which the request
        // is sent again. It waits in mIncoming until another header replaces it, or a body or the
        // end of the transfer makes it the answer.
        if (!(mIncoming.status == gcStatusProxyWantsLogin && mNegotiatesWithProxy)) {
            TakeAnswer();
        }
    }
}

// An answer may come after preliminary ones, each with a header of its own: those with a status
// below 200, and the demands of a proxy that libcurl negotiates with.
void HttpStream_t::TakeAnswer() {
    if (mIsIncomingComplete && mIncoming.status >= gcStatusOk) {
        // mIncoming is left empty, with a status of 0, so the calls for later pieces of the body
        // don't take it again.
        mResponse = std::exchange(mIncoming, {});
    }
}

std::size_t HttpStream_t::OnHeader(const char* data, std::size_t, std::size_t size, void* stream) {
    static_cast<HttpStream_t*>(stream)->TakeHeaderLine({data, size});
    // Any other number than the one given would make libcurl abort the transfer; the same holds
    // for `OnBody`.
    return size;
}

std::size_t HttpStream_t::OnBody(const char* data, std::size_t, std::size_t size, void* stream) {
    auto& self = *static_cast<HttpStream_t*>(stream);
    self.TakeAnswer();
    self.mArrived.append(data, size);
    return size;
}

}  // namespace net::impl
