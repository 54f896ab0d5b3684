#pragma once

#include <string>

// Where reports go: settings of the local machine beside those of the update server. All are empty
// until somebody sets them.
namespace err {

std::wstring ReportWebServer();       // a host; without one, nothing is sent
std::wstring AnalyticsMailbox();      // who gets the usage statistics
std::wstring InternalDomainSuffix();  // of the maker's own network

}  // namespace err
