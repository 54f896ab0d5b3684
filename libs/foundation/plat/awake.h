#pragma once

#include <memory>
#include <string>

namespace plat {

// For work that takes a while with nobody at the keyboard. While one lives, the computer doesn't go
// to sleep, even with its lid closed, and the desktop asks before it logs the user out. Both do so
// as far as they can and let this user: what they refuse is not reported.
class KeptAwake {
public:
    // The program's name and the reason are shown to users. Takes a few seconds at the longest.
    KeptAwake(const std::string& program, const std::string& reason);
    ~KeptAwake();
    KeptAwake(const KeptAwake&) = delete;
    KeptAwake& operator=(const KeptAwake&) = delete;

private:
    struct Impl;
    std::unique_ptr<Impl> mImpl;
};

}  // namespace plat
