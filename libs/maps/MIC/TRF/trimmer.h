#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "MIC/tile_id.h"
#include "UNT/side/traffic_file.h"

namespace trf {

// Cuts a product's file of traffic locations down to some of its maps.
//
//     const mpl::TrafficMessaging_t source(path);
//     trf::Trimmer_t trimmer(source.WorkArea());
//     trimmer.TrimTrf(newPath, tiles);
//     if (!trimmer.noOutput) { Use(newPath); }
//
// The new file has the locations that lie on these maps, and all that those refer to: neighbouring
// locations on other maps, roads, and the areas of their countries. It reads files of the older
// form too, and always writes the newer one.
//
// The order of the tiles is free; repeated ones count once, and those that the file doesn't know
// are passed over.
class Trimmer_t {
public:
    // Gets the percentage that is done. It may throw, or stop the work by answering false.
    using Progress_t = std::function<bool(unsigned char percent)>;

    // The source must be open, and outlive the trimmer.
    explicit Trimmer_t(const unt::TRF_wa_type& source);

    // Replaces an existing file. Throws Assert_t or Abort_t, and then leaves an unfinished one.
    void TrimTrf(const std::wstring& path, const mic::TileIds_t& tiles,
                 const Progress_t& progress = {});

    // The size of the file that TrimTrf() would write, roughly: a tenth more than these maps' share
    // of the source. 0 for a source without locations.
    std::uint32_t EstimateSize(const mic::TileIds_t& tiles) const;

    // All maps of the source, in its order.
    void GetMapIds(mic::TileIds_t& tiles) const;

    // Set by TrimTrf() when no location lies on these maps. There is no new file then.
    bool noOutput = false;

private:
    const unt::TRF_wa_type& mSource;
};

}  // namespace trf
