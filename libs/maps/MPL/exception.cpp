/*
 * Turns statuses of the engine into exceptions. The MdbAssert() forms and MdbCheck() all end in
 * one place, which first leaves a note in the black box and then throws, so the note exists even
 * if the exception is swallowed. IsOutage() sorts caught errors afterwards, for callers that go on
 * to the next map.
 */
#include "MPL/exception.h"

#include <new>

#include "FIL/error.h"
#include "GLO/blackbox.h"

namespace mpl {
namespace {

using unt::Status_t;

std::int32_t CodeOf(Status_t status) {
    return static_cast<std::int32_t>(status);
}

// MdbAnyButFailure is the loosest level: it lets through even errors that MdbNoResultCodes
// rejects, such as Full.
bool IsAccepted(Status_t status, MdbReturnCodes_t accepted) {
    if (accepted == MdbAnyButFailure) {
        return status != Status_t::Failure;
    }
    const bool isNoResult = status == Status_t::NotFound || status == Status_t::Cancelled;
    return status == Status_t::Ok || (isNoResult && accepted == MdbNoResultCodes);
}

[[noreturn]] void Fail(const std::string& note, Status_t status, const char* sourceFile,
                       unsigned short line, std::uint32_t mapId) {
    glo::Blackbox().Add(note + " Map: " + std::to_string(mapId) + "\n File: " + sourceFile +
                        " Line: " + std::to_string(line));
    // The note names map 0 as well, but the exception's text leaves the map out when there is
    // none.
    throw MdbException_t(sourceFile, line, status,
                         mapId != 0 ? L"Map: " + std::to_wstring(mapId) + L"\n" : L"");
}

}  // namespace

MdbException_t::MdbException_t(const char* sourceFile, unsigned short line, Status_t status,
                               const std::wstring& reason)
    : Exception_t(sourceFile, line, reason, ErrString(CodeOf(status))) {
    AppendToWhat(L"Error code: " + std::to_wstring(CodeOf(status)) + L"\n");
}

SearchException_t::SearchException_t(const char* sourceFile, unsigned short line, Status_t status,
                                     const std::wstring& searchText)
    : MdbException_t(sourceFile, line, status, {}) {
    AppendToWhat(L"String: " + searchText + L"\n");
}

// Rethrows the error to sort it by type, so it must not be null. The empty handlers lead to true.
// A plain MapException_t ends in the last handler, as only its media subclass counts as an outage.
bool IsOutage(const std::exception_ptr& error) {
    try {
        std::rethrow_exception(error);
    } catch (const glo::Terminate_t&) {
    } catch (const fil::MediaUnavailable_t&) {
    } catch (const MapMediaException_t&) {
    } catch (const OutOfResources_t&) {
    } catch (const std::bad_alloc&) {
    } catch (...) {
        return false;
    }
    return true;
}

void MdbAssert(Status_t status, const char* sourceFile, unsigned short line,
               MdbReturnCodes_t accepted, std::uint32_t mapId) {
    if (!IsAccepted(status, accepted)) {
        Fail(" Error: " + std::to_string(CodeOf(status)), status, sourceFile, line, mapId);
    }
}

void MdbAssert(bool succeeded, const char* sourceFile, unsigned short line, std::uint32_t mapId) {
    if (!succeeded) {
        // A bare false carries no status, so it is reported as Failure.
        Fail({}, Status_t::Failure, sourceFile, line, mapId);
    }
}

void MdbCheck(Status_t status, std::uint32_t mapId, std::source_location caller) {
    MdbAssert(status, caller.file_name(), static_cast<unsigned short>(caller.line()),
              MdbStrictCodes, mapId);
}

}  // namespace mpl
