#pragma once

#include <string>

#include "plat/maker.h"

namespace upd {

// How a new version of this program gets onto this system.
class AppInstallerIntf_t {
public:
    virtual ~AppInstallerIntf_t() = default;

    // Versions are published for systems by their minor number; 0 where none is meant for this one.
    virtual int SystemMinorVersion() const = 0;

    // Opens the new version that a downloaded archive holds, if the archive is the maker's and
    // holds a newer version of this program. The archive is deleted either way. False when nothing
    // was opened.
    virtual bool Open(const std::wstring& archive) = 0;
};

// Where the signature of an archive is: beside it, on the server as on the disk.
inline std::wstring SignatureOf(const std::wstring& archive) {
    return archive + L".sig";
}

// For archives of the kind ".tar.gz" with a signature of 64 bytes over the whole archive (Ed25519).
// One of them holds a folder whose name ends in ".app", with the program in `bin`, or a package
// (".pkg", ".mpkg") that the user's own program for such packages opens. Beside that lies the file
// "release.txt", with the part number and the version: since the signature covers both, nobody can
// pass off an older version as a new one.
class ArchiveInstaller_t : public AppInstallerIntf_t {
public:
    // The public key is given as hexadecimal digits.
    explicit ArchiveInstaller_t(const std::string& key = plat::maker::gcSelfUpdateKey,
                                int systemMinorVersion = plat::maker::gcSelfUpdateSystem)
        : mKey(key), mSystemMinorVersion(systemMinorVersion) {}

    int SystemMinorVersion() const override { return mSystemMinorVersion; }
    bool Open(const std::wstring& archive) override;

private:
    std::string mKey;
    int mSystemMinorVersion;
};

}  // namespace upd
