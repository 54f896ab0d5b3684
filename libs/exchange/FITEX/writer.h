#pragma once

#include <exception>
#include <fstream>
#include <optional>
#include <string>

#include "FITEX/fit/encode.h"
#include "base/files/replacement.h"

namespace udb {
class Database_t;
}

namespace fitex {

// A FIT file that messages are appended to. It takes the place of the old file when it is
// complete. Errors are base::file::Exception_t.
class FitWriter_t {
public:
    // It stays closed when the file can't be made, or exists and is not to be overwritten.
    FitWriter_t(const std::wstring& path, bool overwrites);
    // Completes an open file and hides a failure, unless an exception is on its way.
    virtual ~FitWriter_t();

    bool IsOpen() const { return mStream.is_open(); }
    void AppendMessage(const fit::Mesg& message);
    void Complete();  // closes it, also when it throws

private:
    void CheckIsOpen() const;

    std::wstring mPath;
    std::optional<base::file::Replacement_t> mReplacement;
    std::fstream mStream;
    fit::Encode mEncoder{fit::ProtocolVersion::V10};
    int mExceptionsAtStart = std::uncaught_exceptions();
};

// Writes the user's waypoints as a FIT file of locations.
class UdbFitWriter_t {
public:
    // Throws base::file::Exception_t, also for more than 65,535 waypoints, and then leaves the old
    // file. The flag has no effect.
    void Write(const udb::Database_t& database, std::wstring path, bool flag) const;
    void WriteLocationMessages(const udb::Database_t& database, std::wstring path, bool flag) const;
};

}  // namespace fitex
