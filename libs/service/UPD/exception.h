#pragma once

#include "NET/exception.h"
#include "WIN/error.h"

// What can go wrong with updates besides the connection.
namespace upd {

class UpdaterException_t : public glo::Exception_t {
public:
    UpdaterException_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : glo::Exception_t(sourceFile, line, reason) {}
};

// The server knows no software for a device.
class UpdateAvailabilityUnknownException_t : public UpdaterException_t {
public:
    UpdateAvailabilityUnknownException_t(const char* sourceFile, unsigned short line)
        : UpdaterException_t(sourceFile, line, L"Failed to determine update availability") {}
};

// The answer is a valid document, but does not answer the question about that part number.
class InvalidResponse_t : public net::InvalidResponse_t {
public:
    InvalidResponse_t(const char* sourceFile, unsigned short line, const std::wstring& partNumber,
                      const std::string& request = {}, const std::string& response = {})
        : net::InvalidResponse_t(sourceFile, line, request, response), mPartNumber(partNumber) {}
    const std::wstring& PartNumber() const { return mPartNumber; }

private:
    std::wstring mPartNumber;
};

// What is wrong with an answer that is no document; empty for every other failure.
inline std::string ParseErrorOf(const std::exception& failure) {
    const auto* answer = dynamic_cast<const net::InvalidResponse_t*>(&failure);
    return answer == nullptr ? std::string() : answer->ParseError();
}

// There is no folder to download into.
class UpdateFailure_t : public win::Error_t {
public:
    using Error_t::Error_t;
};

}  // namespace upd
