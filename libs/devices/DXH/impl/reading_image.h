#pragma once

#include <cstdint>

#include "DSK/error.h"
#include "DXH/exception.h"
#include "FIL/error.h"

namespace dxh {

// Enough for an image of which only the directory and one file are read.
inline constexpr std::uint64_t gcCachedImageBlocks = 8;

// Runs `read`, which reads a disk image on a device. Every sign of damage becomes BadStream_t, and
// trouble with a file or the device one of the other errors.
template <typename Read>
void ReadingImage(Read read) {
    try {
        read();
    } catch (const dsk::BadStream_t&) {
        throw BadStream_t(__FILE__, __LINE__);
    } catch (const dsk::BadImageHeader_t&) {
        throw BadStream_t(__FILE__, __LINE__);
    } catch (const fil::BadFile_t&) {
        throw BadStream_t(__FILE__, __LINE__);
    } catch (const fil::BadFileName_t&) {
        throw BadStream_t(__FILE__, __LINE__);
    } catch (const fil::BadFilePosition_t&) {
        throw BadStream_t(__FILE__, __LINE__);
    } catch (const fil::FileNotFound_t&) {
        throw FileNotFound_t(__FILE__, __LINE__);
    } catch (const base::file::Exception_t&) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    } catch (const fil::MediaUnavailable_t&) {
        throw CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

}  // namespace dxh
