#pragma once

#include <iosfwd>
#include <string>

#include "FITEX/fit/format.h"
#include "FITEX/fit/mesg.h"

namespace fit {

// Writes one FIT file. The header holds the length of the records, so all is kept until Close().
class Encode {
public:
    explicit Encode(ProtocolVersion version) : mVersion(version) {}

    void Open(std::ostream& out) { mOut = &out; }
    // A text is cut to 254 bytes, at a whole character.
    void Write(const Mesg& message);
    bool Close();  // false when the file could not be written whole

private:
    ProtocolVersion mVersion;
    std::ostream* mOut = nullptr;
    std::string mRecords;
    std::string mDefinition;  // the last one; all have the local number 0
};

}  // namespace fit
