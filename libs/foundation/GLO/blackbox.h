#pragma once

#include <string>
#include <string_view>

#include "GLO/smart_ptr.h"
#include "WIN/lock.h"

namespace glo {

// Remembers what happened lately, for the report of a crash: short texts that are added before a
// risky step, the oldest going first, and behind them one snapshot of something that changes.
// May be used from any thread.
class Blackbox_t : public NonCopyable_t {
public:
    Blackbox_t() = default;

    void Add(std::string_view text);       // behind the others
    void Update(std::string_view text);    // in place of the others
    void Snapshot(std::string_view text);  // an empty one removes it
    std::string CurrentText() const;

    const char* Buffer() const { return mBuffer; }  // always ends in a zero byte

private:
    static constexpr std::size_t cCapacity = 9999;

    void SetText(std::size_t start, std::string_view text);
    void Finish();

    char mBuffer[cCapacity + 1] = "";
    mutable win::CriticalSection_t mLock;
    std::string mSnapshot;
    std::size_t mBaseLength = 0;  // of the texts in front of the snapshot
};

// The one whose text crash reports show.
Blackbox_t& Blackbox();

}  // namespace glo
