#pragma once

#include <string>
#include <string_view>

#include "GLO/smart_ptr.h"
#include "WIN/lock.h"

namespace glo {

// Keeps recent events for the crash report. Short texts are added before risky steps, and the
// oldest are dropped when the buffer is full. After them comes one snapshot text, which each
// Snapshot() replaces. May be used from any thread.
class Blackbox_t : public NonCopyable_t {
public:
    Blackbox_t() = default;

    void Add(std::string_view text);       // appends
    void Update(std::string_view text);    // replaces all earlier texts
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

// The blackbox whose text crash reports show.
Blackbox_t& Blackbox();

}  // namespace glo
