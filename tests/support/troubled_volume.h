#pragma once

#include <string>

// While it lives, a folder stands for a mounted volume that gets into trouble at the chosen one of
// the system calls that touch it. What is open on it then can't be used any more. To try a transfer
// at each of its calls, go on until nothing has happened. For one thread alone.
//
// Tests that use it are linked with its source, which takes the place of parts of the C library.
struct VolumeTrouble_t {
    enum Kind_t {
        BadSector,  // all calls for one file or folder fail: the one that comes so manieth
        Dead,       // the call and all later ones fail
        Pulled,     // an empty folder is left where the volume was mounted
        Exchanged,  // another volume is mounted in its place
    };

    // Both folders are absolute, without "/" at the end. The volume itself is then at `folder` +
    // ".gone".
    VolumeTrouble_t(Kind_t kind, int call, const std::string& folder,
                    const std::string& otherVolume = {});
    ~VolumeTrouble_t();
    VolumeTrouble_t(const VolumeTrouble_t&) = delete;
    VolumeTrouble_t& operator=(const VolumeTrouble_t&) = delete;

    bool HasHappened() const;
};
