#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "FIL/file.h"
#include "MIC/MDR/progress.h"
#include "UNT/core/subfile_fields.h"

namespace mdr {

// The file that a trim writes: tables that follow each other, and at last a new header over the
// first one. Failures are Exception_t, those of the disk included.
class Output_t {
public:
    // Makes the file, or empties it. The caller keeps `progress`.
    Output_t(const std::wstring& path, Progress_t& progress);

    const std::wstring& Path() const { return mPath; }
    // The end of the file, where the next bytes go.
    std::uint32_t Position() const { return static_cast<std::uint32_t>(mStored + mBuffer.size()); }

    void Append(std::span<const std::uint8_t> bytes);
    void Append(std::string_view bytes) {
        Append({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
    }

    // Appends a table of the source index as it is, and describes the copy.
    unt::Table_t copy_tbl(const unt::File_t& source, const unt::Table_t& table);

    // Changes bytes that were appended before.
    void Overwrite(std::uint32_t position, std::span<const std::uint8_t> bytes);

    // Without it the file may lack its end.
    void Close();

private:
    void Flush();

    std::wstring mPath;
    Progress_t& mProgress;
    fil::File_t mFile;
    std::uint64_t mStored = 0;          // bytes in the file,
    std::vector<std::uint8_t> mBuffer;  // and those behind them
};

}  // namespace mdr
