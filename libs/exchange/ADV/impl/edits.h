#pragma once

#include <string>

#include "UDB/exception.h"
#include "WIN/system_info.h"

// What the edits of all kinds of records share: one whose record is not there is only logged.
namespace adv::impl {

inline void LogMissing(const std::wstring& action, const wchar_t* kind) {
    win::Log(L"Error: Attempted to " + action + L" nonexistant " + kind);
}

template <typename Function>
void TryTo(const wchar_t* action, const wchar_t* kind, Function edit) {
    try {
        edit();
    } catch (const udb::KeyNotFound_t&) {
        LogMissing(action, kind);
    }
}

// `erase` gives the number of records that went.
template <typename Function>
void TryToRemove(const wchar_t* kind, Function erase) {
    TryTo(L"remove", kind, [&] {
        if (erase() == 0) {
            LogMissing(L"remove", kind);
        }
    });
}

template <typename Function>
void TryToRename(const wchar_t* kind, Function rename) {
    try {
        TryTo(L"rename", kind, rename);
    } catch (const udb::KeyExists_t&) {  // the record keeps its key
    }
}

// A record that is read-only where it comes from is the adventure's own here.
template <typename Key>
Key Writable(Key key) {
    key.IsReadOnly(false);
    return key;
}

}  // namespace adv::impl
