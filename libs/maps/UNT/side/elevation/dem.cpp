/*
 * Finds the height at a position in a raster of compressed tiles. MDB_dem_init_read() picks a
 * level and loads its tile index if memory allows. A query then turns the position into a column
 * and row, finds their tile, reads its index record and decodes its stream down to the row. The
 * work area remembers the tile entered last and its decoder, so neighbouring queries go on from
 * there; whatever changes the raster must make it forget them. The range of an area comes from the
 * index records and leaves that state alone.
 */
#include "UNT/side/elevation/dem.h"

#include <algorithm>
#include <array>
#include <bit>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/tile/regions/walk.h"

namespace unt {
namespace {

using Layer_t = MDB_dem_layer_info_t;

constexpr unsigned cFractionBits = 16;
// Added before the fraction is cut off, this rounds to the nearest sample.
constexpr std::uint32_t cHalfStep = 1u << (cFractionBits - 1);
constexpr std::uint32_t cMemoryPerColumn = 4;  // a sample in each of two lines
constexpr std::uint32_t cMemoryOfDecoder = 596;
// A larger index stays in the file, however much memory the caller grants, and its records are
// read one by one.
constexpr std::uint64_t cLargestLoadedIndex = 0xFFFF;
// 19975 / 65536 is 0.3048. For 100 feet the product is 1997500, and with 8 bits of fraction
// rounded off it is 7803, or 30.48 metres in 1/256 metre.
constexpr std::int32_t cMetresPerFoot = 19975;  // with 16 bits of fraction

// The level is checked before it is used as an index, since gcLevelCount stands for none. The kind
// is not checked: callers pass 0 or `layer_kind`, which mdb_dem_switch_lyr_typ() keeps in range.
const Layer_t* RasterOf(const MDB_dem_wa_type& dem, std::uint8_t kind, std::uint8_t level) {
    const bool exists = dem.dem_file && level < gcLevelCount && dem.layers[kind][level].HasRaster();
    return exists ? &dem.layers[kind][level] : nullptr;
}

const Layer_t* ChosenRaster(const MDB_dem_wa_type& dem) {
    return RasterOf(dem, dem.layer_kind, dem.dem_level);
}

// Takes off 8 bits of fraction. Negative values come out about one too low.
std::int64_t Rounded(std::int64_t value) {
    // One bit of fraction is kept for rounding: 384, or 1.5, becomes 3, then 4, then 2. But -256,
    // exactly -1, becomes -2, then -3, then -2.
    return ((value >> 7) + (value >= 0 ? 1 : -1)) >> 1;
}

// Column and row in the whole raster, with their fractions.
struct Spot_t {
    std::uint64_t x = 0, y = 0;
};

// The position must lie in the raster's box.
Spot_t SpotOf(const Layer_t& layer, const scposn_type& position) {
    const std::uint64_t east = layer.box.EastOfWestEdge(position.lon);
    // Widened first, as the difference of two latitudes may not fit 32 bits. Outside the box it
    // could be negative and turn into a huge row.
    const std::uint64_t south = std::int64_t{layer.box.north} - position.lat;
    // Shifting before dividing keeps the fraction: 640 units at a step of 256 give 163840, which
    // is column 2.5.
    return {(east << cFractionBits) / layer.lon_step, (south << cFractionBits) / layer.lat_step};
}

mdb_dem_read_struct PlaceOfSample(const Layer_t& layer, std::uint64_t column, std::uint64_t row) {
    // Rounding, or the right and lower neighbours in an interpolation, may ask for one sample
    // beyond the last.
    column = std::min(column, layer.Width() - 1);
    row = std::min(row, layer.Height() - 1);
    // The last column of tiles may be wider than the others. With two columns, `tile_w` 64 and
    // `last_w` 100, sample 150 would fall in column 2; it belongs to column 1, at x = 86.
    const auto tileColumn = std::min<std::uint64_t>(column / layer.tile_w, layer.cols - 1);
    const auto tileRow = std::min<std::uint64_t>(row / layer.tile_h, layer.rows - 1);
    return {.tile = static_cast<std::uint32_t>(tileColumn + tileRow * layer.cols),
            .x = static_cast<std::uint32_t>(column - tileColumn * layer.tile_w) << cFractionBits,
            .y = static_cast<std::uint32_t>(row - tileRow * layer.tile_h) << cFractionBits};
}

mdb_dem_read_struct NearestPlace(const Layer_t& layer, const scposn_type& position) {
    const Spot_t spot = SpotOf(layer, position);
    return PlaceOfSample(layer, (spot.x + cHalfStep) >> cFractionBits,
                         (spot.y + cHalfStep) >> cFractionBits);
}

// An index record: the stream's offset, the base, the range and the no-data codes. The layer's
// flags tell their sizes:
//
//     bits 0-1  offset: 1 to 4 bytes        bit 3  range: 2 bytes, not 1
//     bit  2    base: 2 bytes, not 1        bit 4  there is a byte of codes
Status_t ReadIndexRecord(const MDB_dem_wa_type& dem, const Layer_t& layer, std::uint32_t number,
                         DemTile_t& tile) {
    // Flags of 13, for example, mean an offset, a base and a range of 2 bytes each and no codes,
    // so 6 bytes.
    const std::uint32_t flags = layer.ndx_flags;
    const unsigned baseBits = Bit(flags, 2) ? 16 : 8;
    const FilePos_t at = FilePos_t{number} * layer.ndx_rec_sz;
    mdb_fbitbuf_tag_type reader;
    // Positions in the loaded index count from its own start, those in the file from `ndx_ofs`.
    UNT_TRY(dem.index ? mdb_fbitbuf_init(Bytes_t(*dem.index), at, 0, reader)
                      : mdb_fbitbuf_init(dem.dem_file, layer.ndx_ofs + at, 0, reader));
    std::uint32_t offset = 0, base = 0, range = 0, codes = 0;
    UNT_TRY(mdb_fbitbuf_fetch(reader, offset, 8 * (Bits(flags, 0, 2) + 1)));
    UNT_TRY(mdb_fbitbuf_fetch(reader, base, baseBits));
    UNT_TRY(mdb_fbitbuf_fetch(reader, range, Bit(flags, 3) ? 16 : 8));
    UNT_TRY(mdb_fbitbuf_fetch(reader, codes, Bit(flags, 4) ? 8 : 0));
    // The base is signed and the range is not. The tile is written only once every field has been
    // read, so a failure leaves the old one whole.
    tile = {offset, SignExtended(base, baseBits), static_cast<std::uint16_t>(range),
            static_cast<std::uint8_t>(codes)};
    return Status_t::Ok;
}

// A flat tile has a single value, so one code makes all of it void.
bool IsWithoutData(const DemTile_t& tile) {
    return tile.IsFlat() && tile.nodata != 0;
}

Status_t EnterTile(MDB_dem_wa_type& dem, const Layer_t& layer, std::uint32_t number) {
    UNT_TRY(ReadIndexRecord(dem, layer, number, dem.tile));
    const bool isInLastColumn = number % layer.cols == layer.cols - 1;
    const bool isInLastRow = number / layer.cols == layer.rows - 1;
    // The sides fit 16 bits because the header reader accepts none above 65532. Nothing is decoded
    // here: flat tiles pass through too, and their stream is never read.
    UTL_jls_set_stream(
        dem.decoder,
        {.pos = FilePos_t{layer.data_ofs} + dem.tile.ofs,
         .width = static_cast<std::uint16_t>(isInLastColumn ? layer.last_w : layer.tile_w),
         .height = static_cast<std::uint16_t>(isInLastRow ? layer.last_h : layer.tile_h),
         .maxval = dem.tile.range,
         .near = layer.near});
    // Set last, so that a tile whose record could not be read never counts as entered.
    dem.cache_tile = number;
    return Status_t::Ok;
}

// Each code takes as many of the highest samples as it may be decoded to.
std::int32_t FirstNoDataSample(const DemTile_t& tile, std::int32_t near) {
    // Bits 1 to 7 count by how many are set, not by their value.
    const int furtherCodes = std::popcount(Bits(tile.nodata, 1, 7));
    // With a range of 100 and `near` 2, bits 0 and 1 together give 100 - 2 - 5 = 93, and bit 1
    // alone gives 101 - 3 = 98. Without codes the result is range + 1, above the highest sample.
    return Bit(tile.nodata, 0) ? tile.range - near - furtherCodes * (2 * near + 1)
                               : tile.range + 1 - furtherCodes * (near + 1);
}

Status_t ReadSample(MDB_dem_wa_type& dem, const Layer_t& layer, const mdb_dem_read_struct& place,
                    std::int32_t& elevation) {
    if (place.tile != dem.cache_tile) {
        UNT_TRY(EnterTile(dem, layer, place.tile));
    }
    const DemTile_t& tile = dem.tile;
    // All samples of a flat tile equal its base, so the decoder isn't needed.
    if (tile.IsFlat()) {
        elevation = IsWithoutData(tile) ? gcNoElevation : ElevationOf(dem, tile.base);
        return Status_t::Ok;
    }
    const std::uint32_t row = place.y >> cFractionBits;
    if (!dem.decoder.HoldsRow(row) &&
        UTL_jls_read_to_line(dem.dem_file, dem.decoder, row) != Status_t::Ok) {
        return Status_t::Failure;
    }
    const std::int32_t sample = dem.decoder.Sample(place.x >> cFractionBits, row);
    // A lossy sample may be off by `near` and leave the layer's limits, so it is brought back.
    // Should the limits be the wrong way round, `highest` wins; std::clamp() would be undefined
    // there.
    const std::int32_t stored = std::min<std::int32_t>(
        std::max<std::int32_t>(sample + tile.base, layer.lowest), layer.highest);
    // The codes lie at the top of the tile's own samples, so the test takes the sample before the
    // base is added and the limits are applied.
    elevation =
        sample >= FirstNoDataSample(tile, layer.near) ? gcNoElevation : ElevationOf(dem, stored);
    return Status_t::Ok;
}

struct Corners_t {
    std::int32_t upperLeft = 0, lowerLeft = 0, upperRight = 0, lowerRight = 0;
};

// The nearer of the upper samples stands in for those that have no data.
std::int32_t mdb_dem_bilinear(const Corners_t& corners, std::int64_t fx, std::int64_t fy) {
    const std::int32_t reference = fx < cHalfStep ? corners.upperLeft : corners.upperRight;
    // Without data at the nearer upper sample the result is void, even if the other three have
    // some.
    if (reference == gcNoElevation) {
        return gcNoElevation;
    }
    const auto between = [&](std::int64_t upper, std::int64_t lower) {
        upper = upper == gcNoElevation ? reference : upper;
        lower = lower == gcNoElevation ? reference : lower;
        // The result carries 8 more bits of fraction, which Rounded() takes off at the end.
        // Halfway from 256 to 512 it is 32768 + 65536 = 98304, or 384 after rounding.
        return ((lower - upper) * fy >> 8) + upper * 256;
    };
    const std::int64_t left = between(corners.upperLeft, corners.lowerLeft);
    const std::int64_t right = between(corners.upperRight, corners.lowerRight);
    return static_cast<std::int32_t>(Rounded(left + (fx * (right - left) >> cFractionBits)));
}

// The left pair is read first, so that the edge between two tiles is crossed only once.
Status_t Interpolate(MDB_dem_wa_type& dem, const Layer_t& layer, const Spot_t& spot,
                     std::int32_t& elevation) {
    const std::uint64_t left = spot.x >> cFractionBits;
    // Round the globe, the neighbour of the last column is the first one. Elsewhere
    // PlaceOfSample() repeats the last.
    const std::uint64_t right = layer.SpansGlobe() && left + 1 == layer.Width() ? 0 : left + 1;
    const std::uint64_t upper = spot.y >> cFractionBits;
    Corners_t corners;
    // Upper before lower follows the decoder down the rows. Within one tile both rows are then
    // held, and the right pair costs no more decoding.
    UNT_TRY(ReadSample(dem, layer, PlaceOfSample(layer, left, upper), corners.upperLeft));
    UNT_TRY(ReadSample(dem, layer, PlaceOfSample(layer, left, upper + 1), corners.lowerLeft));
    UNT_TRY(ReadSample(dem, layer, PlaceOfSample(layer, right, upper), corners.upperRight));
    UNT_TRY(ReadSample(dem, layer, PlaceOfSample(layer, right, upper + 1), corners.lowerRight));
    elevation =
        mdb_dem_bilinear(corners, Bits(spot.x, 0, cFractionBits), Bits(spot.y, 0, cFractionBits));
    return Status_t::Ok;
}

Status_t WidenByTile(const MDB_dem_wa_type& dem, const Layer_t& layer, std::uint32_t number,
                     std::int32_t& highest, std::int32_t& lowest) {
    // A tile of its own, since `dem.tile` must go on matching the decoder.
    DemTile_t tile;
    UNT_TRY(ReadIndexRecord(dem, layer, number, tile));
    if (IsWithoutData(tile)) {
        return Status_t::Ok;
    }
    // The base and base + range bound the samples: 100 with a range of 40 gives 100 and 140.
    for (const std::int32_t stored : {tile.base, tile.base + tile.range}) {
        if (const std::int32_t elevation = ElevationOf(dem, stored); elevation != gcNoElevation) {
            highest = std::max(highest, elevation);
            lowest = std::min(lowest, elevation);
        }
    }
    return Status_t::Ok;
}

}  // namespace

std::uint32_t MDB_dem_get_min_mem_size(const MDB_work_area_type& wa, std::uint8_t level) {
    const Layer_t* layer = RasterOf(wa.dem_wa, 0, level);
    // The wider of the two tile widths counts, as one decoder serves both. Tiles of 64 columns
    // need 4 * 64 + 596 = 852 bytes.
    return layer ? cMemoryPerColumn * std::max(layer->tile_w, layer->last_w) + cMemoryOfDecoder : 0;
}

Status_t MDB_dem_init_read(MDB_work_area_type& wa, std::uint8_t level, std::size_t memorySize,
                           std::uint32_t& memoryUsed) {
    MDB_dem_wa_type& dem = wa.dem_wa;
    const std::uint32_t least = MDB_dem_get_min_mem_size(wa, level);
    memoryUsed = 0;
    // Too little memory also drops the raster chosen before, so after Full none is chosen.
    if (dem.dem_level != level || dem.layer_kind != 0 || memorySize < least) {
        MDB_dem_clr_read(dem);
    }
    if (least == 0 || memorySize < least) {
        return least == 0 ? Status_t::NotFound : Status_t::Full;
    }
    const Layer_t& layer = dem.layers[0][level];
    const std::uint64_t indexSize = std::uint64_t{layer.cols} * layer.rows * layer.ndx_rec_sz;
    // `memorySize` is at least `least` here, so the difference can't wrap. With 852 bytes for
    // decoding, 256 records of 6 bytes are loaded from 2388 bytes upwards.
    if (indexSize > std::min<std::uint64_t>(cLargestLoadedIndex, memorySize - least)) {
        dem.index = nullptr;
    } else if (!dem.index) {
        UNT_TRY(LoadShared(dem.dem_file, layer.ndx_ofs, indexSize, dem.index));
    }
    // Set after loading, so that a new level whose index fails to load is not taken as chosen.
    dem.dem_level = level;
    memoryUsed = least + (dem.index ? indexSize : 0);
    return Status_t::Ok;
}

Status_t mdb_dem_switch_lyr_typ(MDB_work_area_type& wa, std::uint8_t kind) {
    constexpr std::uint32_t cHasSecondKind = 1u << 0;
    MDB_dem_wa_type& dem = wa.dem_wa;
    if (kind >= dem.layers.size()) {
        return Status_t::Failure;
    }
    if (kind == 1 && (dem.dem_flags2 & cHasSecondKind) == 0) {
        return Status_t::NotFound;
    }
    // Both kinds number their tiles from 0, so an index or tile kept from the other kind would
    // pass for this one's. The index isn't loaded again here; records then come from the file.
    if (kind != dem.layer_kind) {
        dem.layer_kind = kind;
        dem.index = nullptr;
        dem.cache_tile = gcNone;
    }
    return Status_t::Ok;
}

Status_t MDB_dem_get_pnt(MDB_work_area_type& wa, const scposn_type& position, bool interpolate,
                         std::int32_t& elevation) {
    MDB_dem_wa_type& dem = wa.dem_wa;
    const Layer_t* layer = ChosenRaster(dem);
    elevation = gcNoElevation;
    if (!layer || !MDB_pnt_in_bbx(layer->box, position)) {
        return Status_t::NotFound;
    }
    const Status_t status =
        interpolate ? Interpolate(dem, *layer, SpotOf(*layer, position), elevation)
                    : ReadSample(dem, *layer, NearestPlace(*layer, position), elevation);
    // The decoder may have stopped in the middle of a row. Forgetting the tile makes the next
    // query start its stream afresh.
    if (status != Status_t::Ok) {
        dem.cache_tile = gcNone;
    }
    return status;
}

Status_t MDB_dem_get_area_elev_range(const MDB_work_area_type& wa, const MDB_bbox_type& box,
                                     std::int32_t& highest, std::int32_t& lowest) {
    // The lowest possible number, so any real elevation replaces it; if it is still there at the
    // end, no tile had data.
    highest = gcNoElevation;
    lowest = std::numeric_limits<std::int32_t>::max();
    const Layer_t* layer = ChosenRaster(wa.dem_wa);
    if (!layer || !MDB_bbxs_ovrlp(box, layer->box)) {
        return Status_t::NotFound;
    }
    const MDB_bbox_type common = MDB_combine_bbxs(box, layer->box);
    const std::uint32_t northEast = NearestPlace(*layer, common.NE()).tile;
    const std::uint32_t southWest = NearestPlace(*layer, common.SW()).tile;
    const std::uint32_t cols = layer->cols;
    // Round the globe, the last column may lie west of the first.
    const std::uint32_t west = southWest % cols;
    // With 10 columns, west 8 and east 1, east becomes 11, and the loop takes 8, 9, 0 and 1.
    const std::uint32_t east = northEast % cols + (northEast % cols < west ? cols : 0);
    for (std::uint32_t row = northEast / cols; row <= southWest / cols; ++row) {
        for (std::uint32_t column = west; column <= east; ++column) {
            UNT_TRY(WidenByTile(wa.dem_wa, *layer, row * cols + column % cols, highest, lowest));
        }
    }
    return highest != gcNoElevation ? Status_t::Ok : Status_t::NotFound;
}

Status_t mdb_dem_raster_to_geo(const MDB_work_area_type& wa, const mdb_dem_read_struct& place,
                               scposn_type& position) {
    const Layer_t* layer = ChosenRaster(wa.dem_wa);
    if (!layer) {
        return Status_t::NotFound;
    }
    // The fraction is dropped, so the answer is the position of the sample itself.
    const std::uint32_t column =
        place.tile % layer->cols * layer->tile_w + (place.x >> cFractionBits);
    const std::uint32_t row = place.tile / layer->cols * layer->tile_h + (place.y >> cFractionBits);
    // The sum is unsigned and wraps, and the cast restores the sign: north 1000 less 5 rows of 256
    // gives -280.
    position.lat = static_cast<std::int32_t>(layer->box.north - row * layer->lat_step);
    position.lon = static_cast<std::int32_t>(layer->box.west + column * layer->lon_step);
    return Status_t::Ok;
}

std::int32_t ElevationOf(const MDB_dem_wa_type& dem, std::int32_t stored) {
    constexpr std::int32_t cHighestNoDataValue = -32767;
    if (stored <= cHighestNoDataValue) {
        return gcNoElevation;
    }
    return dem.dem_in_metres
               ? stored * 256
               : static_cast<std::int32_t>(Rounded(std::int64_t{stored} * cMetresPerFoot));
}

}  // namespace unt
