#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

// Addresses on the web and what stands in them. Wide texts hold characters, narrow ones UTF-8.
namespace net {

// For a field of a posted form: everything but ASCII letters and digits is escaped, byte by byte,
// with lower-case digits.
std::string UrlEncodeString(const std::string& text);
// For a part of an address: what may not stand there, and "?", "=", "&" and "+", with upper-case
// digits.
std::wstring UrlEncodeString(const std::wstring& text);

// If an escape is malformed, or the escapes are not valid UTF-8, none is decoded. Either way "+"
// becomes a blank, an escaped one too.
std::string UrlDecodeString(const std::string& text);
std::wstring UrlDecodeString(const std::wstring& text);

// Reads the text as bytes: each escape as its byte, and all other characters as they are.
void UrlDecodeString(const std::string& text, std::vector<std::uint8_t>& bytes);
void UriDecodeData(const std::string& text, std::vector<std::uint8_t>& bytes);

// A value in a query.
std::string UriEncodeParam(const std::string& text);
std::wstring UriEncodeParam(const std::wstring& text);
std::string UriDecodeParam(const std::string& text);
std::wstring UriDecodeParam(const std::wstring& text);

// Takes a full address apart: "http://h:8080/a/b.txt?x=1" has the folder "/a/" and the file
// "b.txt". The folder is decoded, file and query are not; a missing port is 0. False for anything
// but an address with a host or a file URL, which tells a path on a server from a full address.
bool CrackUrl(const std::wstring& url, std::wstring& host, std::wstring& folder,
              std::wstring& file);
bool CrackUrl(const std::wstring& url, std::wstring& host, std::wstring& folder, std::wstring& file,
              std::wstring& query);
bool CrackUrl(const std::wstring& url, std::wstring& scheme, std::wstring& host,
              std::uint16_t& port, std::wstring& folder, std::wstring& file, std::wstring& query);

// What an address has behind its server, as it is written there: "a/b%20c?x=1" of
// "http://h/a/b%20c?x=1". Decoded, it could lead elsewhere.
std::wstring PathOnServer(const std::wstring& url);

// The address over HTTPS, on its usual port. Empty for what is no address on a server.
std::wstring SecureAddress(const std::wstring& url);

// The address of a file that a page names relative to its own. Throws InvalidFileUrl_t for a name
// without an extension.
std::wstring ResolveRelativePath(const std::wstring& base, std::wstring relative);
std::wstring ResolveLocalFileUrlRelativePath(const std::wstring& base, std::wstring relative);

// The fields of "a=1&b=2", undecoded; the first of a name counts. Throws Exception_t for a field
// without a name.
std::map<std::wstring, std::wstring> ParseQuery(const std::wstring& query);

// Whether the machine is on a network that leads outside. Sends nothing.
bool IsInternetAvailable();
bool IsInternetConnectionAvailable();

// Shows a page or a file in the user's program for it, or begins a message to a "mailto:" address.
// Any other address needs a host: a text from outside must not start just any program.
void OpenBrowser(const std::wstring& url);

// A row of buttons, as HTML, that recommend a page on social networks.
std::wstring SocialSharingWidgetHtmlString(const std::wstring& pageUrl, bool largeIcons);

}  // namespace net
