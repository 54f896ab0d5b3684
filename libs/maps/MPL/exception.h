#pragma once

#include <cstdint>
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

// The short forms, which find out the caller's place by themselves. The first accepts only Ok; the
// second answers false for the MdbNoResultCodes.
void MdbCheck(unt::Status_t status, std::uint32_t mapId = 0,
              std::source_location caller = std::source_location::current());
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
