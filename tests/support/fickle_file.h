#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "FIL/error.h"
#include "FIL/file.h"

// A file in memory that promises no more than fil::FileIntf_t does. GetBuffer() shows one page, and
// every call that reads overwrites what was shown before. Whoever keeps a pointer too
// long, or counts on more bytes than were shown, gets other answers than from a file on the disk.
//
//     for (const unsigned int pageSize : FickleFile_t::cPageSizes) { ... }
class FickleFile_t : public fil::FileIntf_t {
public:
    static constexpr unsigned int cPageSizes[] = {1, 3, 512, 4096};

    FickleFile_t(std::string bytes, unsigned int pageSize)
        : mBytes(std::move(bytes)), mPageSize(pageSize) {}

    std::uint64_t Size() const override { return mBytes.size(); }

    std::uint64_t Read(void* destination, std::uint64_t count) override {
        SpoilPage();
        const std::size_t taken = mBytes.copy(static_cast<char*>(destination), count, mPosition);
        mPosition += taken;
        return taken;
    }
    std::uint64_t ReadAt(std::uint64_t offset, void* destination, std::uint64_t count) override {
        AbsoluteSeek(offset);
        return Read(destination, count);
    }
    void Write(const void*, std::uint64_t) override {
        throw fil::BadFile_t(__FILE__, __LINE__, cName);
    }

    std::uint64_t CurrentPosition() const override { return mPosition; }
    std::uint64_t RelativeSeek(std::int64_t distance) override {
        return AbsoluteSeek(mPosition + static_cast<std::uint64_t>(distance));
    }
    std::uint64_t AbsoluteSeek(std::uint64_t position) override {
        if (position > Size()) {
            throw fil::BadFilePosition_t(__FILE__, __LINE__, cName, position);
        }
        return mPosition = position;
    }

    unsigned int GetBuffer(const unsigned char*& bytes, unsigned int* back = nullptr) override {
        SpoilPage();
        const auto before = static_cast<unsigned int>(mPosition % mPageSize);
        const bool atEnd = mPosition == Size();
        if (back != nullptr) {
            *back = atEnd ? 0 : before + 1;
        }
        if (atEnd) {
            bytes = nullptr;
            return 0;
        }
        const std::string_view page =
            std::string_view(mBytes).substr(mPosition - before, mPageSize);
        mPage.assign(page.begin(), page.end());
        bytes = &mPage[before];
        return static_cast<unsigned int>(mPage.size()) - before;
    }

    glo::AutoPtr<fil::FileIntf_t> CloneForRead() const override {
        return glo::AutoPtr<fil::FileIntf_t>(new FickleFile_t(mBytes, mPageSize));
    }

private:
    static constexpr const wchar_t* cName = L"fickle file";

    // The spoiled page lives on for a while, so that the next one can't take its address.
    void SpoilPage() {
        if (mPage.empty()) {
            return;
        }
        std::fill(mPage.begin(), mPage.end(), 0xA5);
        mSpoiledPage = std::move(mPage);
        mPage = {};
    }

    const std::string mBytes;
    const unsigned int mPageSize;
    std::uint64_t mPosition = 0;
    std::vector<unsigned char> mPage;
    std::vector<unsigned char> mSpoiledPage;
};
