#include "DSK/impl/storage.h"

#include <algorithm>
#include <vector>

#include "FIL/error.h"

namespace dsk {

namespace {

constexpr std::uint64_t gcScratchSize = 256 * 1024;

}  // namespace

void Enigma_t::Apply(std::span<std::uint8_t> bytes) const {
    if (const std::uint8_t key = mKey; key != 0) {
        for (std::uint8_t& byte : bytes) {
            byte ^= key;
        }
    }
}

void Storage_t::Read(std::uint64_t position, std::span<std::uint8_t> bytes) const {
    std::uint64_t stored = 0;
    if (position < mMedia->Size()) {
        mMedia->Seek(position);
        stored = mMedia->Read(bytes.data(), bytes.size());
    }
    mKey.Apply(bytes.first(stored));
    std::ranges::fill(bytes.subspan(stored), gcNoData);
}

Sector_t Storage_t::ReadSector(std::uint64_t sector) const {
    Sector_t bytes;
    Read(sector * gcSectorSize, bytes);
    return bytes;
}

void Storage_t::Write(std::uint64_t position, std::span<const std::uint8_t> bytes) {
    CheckWritable();
    mNeedsSync = true;
    try {
        MoveTo(position);
        WriteWithKey(bytes);
    } catch (...) {
        if (!HasLostBytes()) {
            mFirstFailure = std::current_exception();
        }
        throw;
    }
}

void Storage_t::CheckWritable() const {
    if (mMedia->IsReadOnly()) {
        throw fil::BadFile_t(__FILE__, __LINE__, mMedia->Name());
    }
}

void Storage_t::Sync() {
    if (HasLostBytes()) {
        std::rethrow_exception(mFirstFailure);
    }
    if (mNeedsSync) {
        mMedia->Sync();
        mNeedsSync = false;
    }
}

void Storage_t::MoveTo(std::uint64_t position) {
    std::uint64_t reached = std::min(position, mMedia->Size());
    mMedia->Seek(reached);
    const std::vector<std::uint8_t> filler(std::min(position - reached, gcScratchSize), gcNoData);
    while (reached < position) {
        const std::uint64_t count = std::min<std::uint64_t>(position - reached, filler.size());
        mMedia->Write(filler.data(), count);
        reached += count;
    }
}

void Storage_t::WriteWithKey(std::span<const std::uint8_t> bytes) {
    if (mKey.IsPlain()) {
        mMedia->Write(bytes.data(), bytes.size());
        return;
    }
    std::vector<std::uint8_t> scratch;
    for (; !bytes.empty(); bytes = bytes.subspan(scratch.size())) {
        const auto part = bytes.first(std::min<std::uint64_t>(bytes.size(), gcScratchSize));
        scratch.assign(part.begin(), part.end());
        mKey.Apply(scratch);
        mMedia->Write(scratch.data(), scratch.size());
    }
}

}  // namespace dsk
