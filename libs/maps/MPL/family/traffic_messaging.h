#pragma once

#include <string>

#include "MPL/host.h"
#include "UNT/side/traffic_file.h"

namespace mpl {

// A family's file of traffic locations (TRF), open for the engine.
class TrafficMessaging_t : public glo::NonCopyable_t {
public:
    TrafficMessaging_t() = default;
    explicit TrafficMessaging_t(const std::wstring& path) { Open(path); }

    // Throws fil::FileNotFound_t, also for a damaged one, and is closed then.
    void Open(const std::wstring& path);
    void Init() { TRF_init_work_area(mWorkArea); }
    void Close() { Init(); }
    bool IsOpen() const { return MDB_fopen_chk(mWorkArea.file); }

    const unt::TRF_wa_type& WorkArea() const { return mWorkArea; }

private:
    MDB_user_hndl_type_struct mHost;
    unt::TRF_wa_type mWorkArea;
};

}  // namespace mpl
