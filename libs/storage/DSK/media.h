#pragma once

#include <cstdint>
#include <string>

#include "GLO/smart_ptr.h"

namespace dsk {

// The storage under a disk image: a host file, the map area of a card, an object on a device. It is
// a run of bytes with one position for reading and writing. Failures are exceptions, and reach
// whoever uses the image.
class Media_t : public glo::NonCopyable_t, public glo::RefCounter_t {
public:
    virtual std::uint64_t Size() const = 0;

    // Writing at the end makes the storage longer. An image never writes further out than that, and
    // never to a read-only storage.
    virtual void Write(const void* source, std::uint64_t count) = 0;
    // Gives the number of bytes read: fewer than `count` only at the end of the storage.
    virtual std::uint64_t Read(void* destination, std::uint64_t count) = 0;
    virtual void Seek(std::uint64_t position) = 0;

    virtual std::wstring Name() const = 0;  // a path, where there is one
    virtual bool IsReadOnly() const = 0;
    virtual bool IsBandwidthLimited() const = 0;  // true for a slow one; images don't ask

    // Returns when all that was written would outlast a loss of power, and throws if it would not.
    virtual void Sync() {}
};

// Stands for whoever could ask the user to insert a missing medium. No storage here asks.
class MediaPrompterIntf_t {
public:
    virtual ~MediaPrompterIntf_t() = default;
};

}  // namespace dsk
