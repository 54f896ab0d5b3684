#include "ERR/registry.h"

#include "WIN/registry.h"

namespace err {

namespace {

std::wstring MachineSetting(const wchar_t* name) {
    const win::ConstRegValue_t<std::wstring> setting(win::BrelkoLocalMachineKey(), name);
    return setting.HasValue() ? setting.Get() : std::wstring();
}

}  // namespace

std::wstring ReportWebServer() {
    return MachineSetting(L"ReportWebServer");
}

std::wstring AnalyticsMailbox() {
    return MachineSetting(L"AnalyticsMailbox");
}

std::wstring InternalDomainSuffix() {
    return MachineSetting(L"InternalDomainSuffix");
}

}  // namespace err
