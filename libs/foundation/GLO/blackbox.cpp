#include "GLO/blackbox.h"

#include <algorithm>
#include <cstring>

#include "plat/crash.h"

namespace glo {

void Blackbox_t::Add(std::string_view text) {
    const win::SmartCriticalSection_t lock(mLock);
    text = text.substr(0, cCapacity);
    const std::size_t room = cCapacity - mBaseLength;
    if (text.size() > room) {  // the oldest go, just as much as is needed
        const std::size_t dropped = text.size() - room;
        std::memmove(mBuffer, mBuffer + dropped, mBaseLength - dropped);
        mBaseLength -= dropped;
    }
    SetText(mBaseLength, text);
}

void Blackbox_t::Update(std::string_view text) {
    const win::SmartCriticalSection_t lock(mLock);
    SetText(0, text);
}

void Blackbox_t::Snapshot(std::string_view text) {
    const win::SmartCriticalSection_t lock(mLock);
    mSnapshot = text.empty() ? "" : "\nSnapshot: " + std::string(text);
    Finish();
}

std::string Blackbox_t::CurrentText() const {
    const win::SmartCriticalSection_t lock(mLock);
    return mBuffer;
}

void Blackbox_t::SetText(std::size_t start, std::string_view text) {
    text = text.substr(0, std::min(text.find('\0'), cCapacity - start));
    std::memcpy(mBuffer + start, text.data(), text.size());
    mBaseLength = start + text.size();
    Finish();
}

// A crash may read the buffer at any moment: the zero byte behind the text is written first.
void Blackbox_t::Finish() {
    const std::size_t length = std::min(mSnapshot.size(), cCapacity - mBaseLength);
    mBuffer[mBaseLength + length] = '\0';
    std::memcpy(mBuffer + mBaseLength, mSnapshot.data(), length);
}

Blackbox_t& Blackbox() {
    static Blackbox_t& blackbox = []() -> Blackbox_t& {
        auto* created = new Blackbox_t;
        plat::crash::SetBreadcrumbs(created->Buffer());
        return *created;
    }();
    return blackbox;
}

}  // namespace glo
