#pragma once

#include <cstdint>
#include <exception>
#include <span>

#include "DSK/impl/layout.h"
#include "DSK/media.h"

namespace dsk {

// What an image holds where it holds nothing.
inline constexpr std::uint8_t gcNoData = 0xFF;

// The byte that every stored byte of an image is XOR-ed with. 0 leaves them as they are.
class Enigma_t {
public:
    explicit Enigma_t(std::uint8_t key = 0) : mKey(key) {}

    bool IsPlain() const { return mKey == 0; }
    void Apply(std::span<std::uint8_t> bytes) const;  // a second time takes it off again

private:
    std::uint8_t mKey;
};

// The bytes of an image as its users mean them: without the key, and without an end. All traffic of
// a disk with its medium passes through here, so this also knows whether any write has failed.
class Storage_t : public glo::NonCopyable_t {
public:
    Storage_t(const glo::SmartPtr_t<Media_t>& media, Enigma_t key) : mMedia(media), mKey(key) {}

    const glo::SmartPtr_t<Media_t>& Media() const { return mMedia; }
    Enigma_t Key() const { return mKey; }

    // What lies beyond the end of the medium reads as gcNoData.
    void Read(std::uint64_t position, std::span<std::uint8_t> bytes) const;
    Sector_t ReadSector(std::uint64_t sector) const;

    // Fills a gap between the end of the medium and the position with gcNoData, without the key.
    void Write(std::uint64_t position, std::span<const std::uint8_t> bytes);
    void CheckWritable() const;  // throws fil::BadFile_t

    // Throws again what the first failed write threw, since those bytes are gone for good.
    void Sync();
    bool HasLostBytes() const { return mFirstFailure != nullptr; }

private:
    void MoveTo(std::uint64_t position);
    void WriteWithKey(std::span<const std::uint8_t> bytes);

    glo::SmartPtr_t<Media_t> mMedia;
    Enigma_t mKey;
    bool mNeedsSync = false;
    std::exception_ptr mFirstFailure;
};

}  // namespace dsk
