#pragma once

#include <cstdint>
#include <string>

#include "WIN/registry.h"
#include "support/update_server.h"

// Settings of the local machine, for this process and before anybody has read them.
template <typename Value>
void SetMachineSetting(const wchar_t* name, const Value& value) {
    win::RegKey_t key = win::BrelkoLocalMachineKey();
    win::stored::Write(key, name, value);
}

// Makes the server the one that is asked for updates.
inline void UseAsUpdateServer(const UpdateServer_t& server) {
    SetMachineSetting(L"UpdateWebServer", std::wstring(L"localhost"));
    SetMachineSetting(L"UpdateServerPort", static_cast<std::uint16_t>(server.Port()));
}
