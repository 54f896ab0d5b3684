#pragma once

#include <cstdint>
#include <exception>
#include <source_location>
#include <string>

#include "GLO/exception.h"
#include "UNT/core/status.h"

namespace mpl {

class Exception_t : public glo::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason,
                const std::string& subId = {})
        : glo::Exception_t(sourceFile, line, reason, subId) {}
};

// A call of the engine failed. SubId() is its status, in decimal.
class MdbException_t : public Exception_t {
public:
    MdbException_t(const char* sourceFile, unsigned short line, unt::Status_t status,
                   const std::wstring& reason);
};

// A search of the engine did not start.
class SearchException_t : public MdbException_t {
public:
    SearchException_t(const char* sourceFile, unsigned short line, unt::Status_t status,
                      const std::wstring& searchText);
};

// A map, a map set or a file of one is missing, or does not open.
class MapException_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The medium of a map has gone.
class MapMediaException_t : public MapException_t {
public:
    using MapException_t::MapException_t;
};

// The system has no memory or no descriptor left to open a map. That says nothing about the map, so
// it is no Exception_t: who skips bad maps must not skip this one.
class OutOfResources_t : public glo::Exception_t {
public:
    OutOfResources_t(const char* sourceFile, unsigned short line)
        : glo::Exception_t(sourceFile, line, L"No more files can be opened.\n") {}
};

// Whether an error says nothing about the map that it came from, and would come from the next one
// too: a cancel, a medium that has gone, or a lack of memory or descriptors.
bool IsOutage(const std::exception_ptr& error);

// A product on a memory card lacks its clip layers.
class MapClipLayersException_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// A product on a memory card lacks its extents.
class MapCardExtentsException_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The statuses, beside Ok, that a caller accepts.
enum MdbReturnCodes_t {
    MdbStrictCodes = 0,    // none: for reading one record
    MdbNoResultCodes = 1,  // NotFound and Cancelled: for iterations and searches
    MdbAnyButFailure = 2,
};

// Throws MdbException_t for a status that is not accepted, and leaves a note for a crash report.
// `mapId` is 0 where no one map is concerned.
void MdbAssert(unt::Status_t status, const char* sourceFile, unsigned short line,
               MdbReturnCodes_t accepted = MdbStrictCodes, std::uint32_t mapId = 0);

// For a call that only succeeds or fails.
void MdbAssert(bool succeeded, const char* sourceFile, unsigned short line,
               std::uint32_t mapId = 0);

// The short form of MdbAssert(), which finds out the caller's place by itself. Accepts only Ok.
void MdbCheck(unt::Status_t status, std::uint32_t mapId = 0,
              std::source_location caller = std::source_location::current());
// The short form of MdbAssert() that answers false for the MdbNoResultCodes.
inline bool MdbFound(unt::Status_t status, std::uint32_t mapId = 0,
                     std::source_location caller = std::source_location::current()) {
    if (status == unt::Status_t::Ok) {
        return true;
    }
    MdbAssert(status, caller.file_name(), static_cast<unsigned short>(caller.line()),
              MdbNoResultCodes, mapId);
    return false;
}

}  // namespace mpl
