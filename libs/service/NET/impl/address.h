#pragma once

#include <string>

// Addresses as they go over the line.
namespace net::impl {

// Servers give addresses with blanks and accents in them. Escapes stay as they are.
std::string EscapedUrl(const std::wstring& url);

// Where a redirection leads, which may be told relative to the address that was asked.
std::string RedirectTarget(const std::string& asked, const std::wstring& location);

// Whether a redirection would go on in the clear.
bool LeavesHttps(const std::string& asked, const std::string& target);

// Whether the transport library connects to the same host for both.
bool IsSameHost(const std::string& url, const std::string& other);

}  // namespace net::impl
