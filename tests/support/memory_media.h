/*
 * Keeps the content in one string and a position that Seek() sets and that Read() and Write() move
 * on. Public fields let a test steer and watch it: the hooks run ahead of a transfer and `room`
 * limits the size, while the counters tell what was done.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <utility>

#include "DSK/media.h"
#include "base/files/file_error.h"

// The storage of a disk image in memory. It holds its user to the rules of dsk::Media_t, counts,
// and fails when told to.
class MemoryMedia_t : public dsk::Media_t {
public:
    static glo::SmartPtr_t<MemoryMedia_t> Writable(std::string bytes = {}) {
        return new MemoryMedia_t(std::move(bytes), false);
    }
    static glo::SmartPtr_t<MemoryMedia_t> ReadOnly(std::string bytes) {
        return new MemoryMedia_t(std::move(bytes), true);
    }

    std::uint64_t Size() const override { return bytes.size(); }
    void Seek(std::uint64_t position) override { mPosition = position; }
    std::wstring Name() const override { return name; }
    bool IsReadOnly() const override { return mIsReadOnly; }
    bool IsBandwidthLimited() const override { return false; }
    void Sync() override { isSynced = true; }

    void Write(const void* source, std::uint64_t count) override {
        // On failure this notes a fatal error and returns without writing; the caller isn't
        // stopped by an exception.
        ASSERT_TRUE(!mIsReadOnly && mPosition <= bytes.size());
        beforeWrite();
        // Checked before anything changes, so a refused write leaves content, position and
        // counters as they were.
        if (mPosition + count > room) {
            throw base::file::Exception_t(__FILE__, __LINE__, L"no room", name);
        }
        bytes.replace(mPosition, count, static_cast<const char*>(source), count);
        mPosition += count;
        bytesWritten += count;
        isSynced = false;
    }

    std::uint64_t Read(void* destination, std::uint64_t count) override {
        beforeRead();
        // Seek() may go past the end, where copy() would throw; limited to the size, such a read
        // gives 0 bytes.
        const std::uint64_t done =
            bytes.copy(static_cast<char*>(destination), count, std::min(mPosition, Size()));
        mPosition += done;
        ++reads;
        return done;
    }

    std::string bytes;
    std::wstring name = L"memory.img";
    std::uint64_t room = 64 << 20;
    std::function<void()> beforeRead = [] {};  // may throw
    std::function<void()> beforeWrite = [] {};
    std::uint64_t reads = 0;
    std::uint64_t bytesWritten = 0;
    bool isSynced = true;

private:
    MemoryMedia_t(std::string content, bool isReadOnly)
        : bytes(std::move(content)), mIsReadOnly(isReadOnly) {}

    bool mIsReadOnly;
    std::uint64_t mPosition = 0;
};
