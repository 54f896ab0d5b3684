#include "ERR/registry.h"

#include "WIN/registry.h"

namespace err {

std::wstring ReportWebServer() {
    return win::MachineSetting(L"ReportWebServer");
}

std::wstring AnalyticsMailbox() {
    return win::MachineSetting(L"AnalyticsMailbox");
}

std::wstring InternalDomainSuffix() {
    return win::MachineSetting(L"InternalDomainSuffix");
}

}  // namespace err
