#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "MIC/MDR/exception.h"
#include "MIC/MDR/progress.h"
#include "MIC/tile_id.h"
#include "UNT/index/file/work_area.h"

namespace mdr {

enum class TrimmerOptions_t : std::uint8_t {
    None,
    // An index of the second version names only the features of cities. All of them go into a file
    // beside it, which is called .fbn in place of .mdr.
    CompanionFile,
};

// Makes a search index of some of a product's maps out of that of all. Its names are read from the
// maps themselves, since it has no labels of its own.
class Trimmer_t {
public:
    // The index must stay open, and nobody else may use it meanwhile.
    explicit Trimmer_t(unt::MDB_mdr_work_area_type& index);

    void SetTrimOptions(TrimmerOptions_t options) { mOptions = options; }

    // About the size of the file that TrimMdr() would write.
    std::uint64_t EstimateSize(std::span<const mic::TileId_t> maps);

    // Throws Exception_t or Abort_t, and then leaves an unfinished file.
    void TrimMdr(const std::wstring& path, std::span<const mic::TileId_t> maps,
                 const ProgressCallback_t& progress = {});

private:
    unt::MDB_mdr_work_area_type mSource;
    TrimmerOptions_t mOptions = TrimmerOptions_t::None;
};

}  // namespace mdr
