/*
 * Builds the libcurl share object that lets the requests of one connection reuse open lines,
 * looked-up host names and TLS sessions, and releases it with its last holder.
 */
#include "NET/http_connection.h"

#include <curl/curl.h>

namespace net {

namespace {

CURLSH* MakeLines() {
    // Being static, it runs once, before the first share is made.
    [[maybe_unused]] static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    CURLSH* const lines = curl_share_init();
    for (const int shared :
         {CURL_LOCK_DATA_CONNECT, CURL_LOCK_DATA_DNS, CURL_LOCK_DATA_SSL_SESSION}) {
        curl_share_setopt(lines, CURLSHOPT_SHARE, shared);
    }
    return lines;
}

}  // namespace

HttpConnection_t::HttpConnection_t(const std::wstring& host, int port)
    : mHost(host), mPort(port), mLines(MakeLines(), curl_share_cleanup) {}

}  // namespace net
