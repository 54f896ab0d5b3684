#include <algorithm>
#include <array>

#include "UNT/core/subfile.h"
#include "UNT/side/elevation/dem.h"

namespace unt {
namespace {

constexpr std::size_t cCommonHeaderSize = 21;
constexpr std::size_t cHeaderSize = 41;
constexpr std::size_t cLayerHeaderSize = 59;
constexpr std::uint32_t cLargestTileSide = 65532;
constexpr std::uint64_t cFullCircle = std::uint64_t{1} << 32;

enum Unit_t { Metres = 0, Feet = 1 };

// In semicircles. Too many samples count as no more than a full circle of them.
std::uint64_t Extent(std::uint64_t samples, std::int32_t step) {
    return std::min(samples, cFullCircle) * step;
}

bool HasSoundTiles(const MDB_dem_layer_info_t& layer) {
    const auto isSound = [](std::uint32_t side) { return side >= 1 && side <= cLargestTileSide; };
    const std::uint64_t count = std::uint64_t{layer.cols} * layer.rows;
    return std::ranges::all_of(std::array{layer.tile_w, layer.tile_h, layer.last_w, layer.last_h},
                               isSound) &&
           count > 0 && count < gcFilePosLimit;
}

Status_t PlaceOnEarth(MDB_dem_layer_info_t& layer) {
    MDB_bbox_type& box = layer.box;
    if (box.north < gcSouthPole || box.north > gcNorthPole || layer.lat_step <= 0 ||
        layer.lon_step <= 0) {
        return Status_t::Failure;
    }
    const std::uint64_t width = Extent(layer.Width(), layer.lon_step);
    const std::uint64_t height = Extent(layer.Height(), layer.lat_step);
    if (height > static_cast<std::uint64_t>(std::int64_t{box.north} - gcSouthPole)) {
        return Status_t::Failure;
    }
    const bool spansGlobe = box.west == gcWestmost && width >= cFullCircle;
    box.east = spansGlobe ? gcEastmost : static_cast<std::int32_t>(box.west + width);
    box.south = static_cast<std::int32_t>(box.north - height);
    return Status_t::Ok;
}

//      0  u8   level                    19  u32  tile columns - 1     39  s32  west
//      1  u32  tile width               23  u32  tile rows - 1        43  s32  north
//      5  u32  tile height              27  u16  index flags          47  s32  row step
//      9  u32  last row's height - 1    29  u16  index record size    51  s32  column step
//     13  u32  last column's width - 1  31  u32  index                55  s16  lowest
//     17  u16  NEAR                     35  u32  streams              57  s16  highest
Status_t ReadLayer(const MDB_work_area_type& wa, FilePos_t pos,
                   PerLevel_t<MDB_dem_layer_info_t>& layers) {
    std::array<std::uint8_t, cLayerHeaderSize> bytes{};
    UNT_TRY(mdb_fread(wa.dem_wa.dem_file, pos, bytes));
    const auto s32At = [&](std::size_t at) { return static_cast<std::int32_t>(U32At(bytes, at)); };
    const std::uint8_t level = bytes[0];
    MDB_dem_layer_info_t layer{.tile_w = U32At(bytes, 1),
                               .tile_h = U32At(bytes, 5),
                               .last_w = U32At(bytes, 13) + 1,
                               .last_h = U32At(bytes, 9) + 1,
                               .cols = U32At(bytes, 19) + 1,
                               .rows = U32At(bytes, 23) + 1,
                               .near = U16At(bytes, 17),
                               .ndx_flags = U16At(bytes, 27),
                               .ndx_rec_sz = U16At(bytes, 29),
                               .ndx_ofs = U32At(bytes, 31),
                               .data_ofs = U32At(bytes, 35),
                               .box = {.north = s32At(43), .west = s32At(39)},
                               .lat_step = s32At(47),
                               .lon_step = s32At(51),
                               .lowest = S16At(bytes, 55),
                               .highest = S16At(bytes, 57)};
    if (level < wa.min_lvl || level > std::min(wa.max_lvl, gcHighestLevel) ||
        (layer.HasRaster() && !HasSoundTiles(layer))) {
        return Status_t::Failure;
    }
    UNT_TRY(PlaceOnEarth(layer));
    layers[level] = layer;
    return Status_t::Ok;
}

// A stored length that can't be right stands for a whole header.
Status_t ReadHeader(const MDB_dem_wa_type& dem, Header_t& header) {
    std::uint16_t length = 0;
    UNT_TRY(mdb_fread_number(dem.dem_file, dem.dem_base, length));
    return length >= cCommonHeaderSize ? header.Read(dem.dem_file, dem.dem_base, cHeaderSize)
                                       : header.ReadFixed(dem.dem_file, dem.dem_base, cHeaderSize);
}

}  // namespace

//     21  u32  flags; bits 0-1: the unit    31  u16  size of a layer record    37  u32  more flags
//     25  u16  number of layers             33  u32  the layer records
//
// A layer record is a byte for its kind, and the layer's header.
Status_t mdb_dem_read_header(MDB_work_area_type& wa, bool firstLayerOnly) {
    MDB_dem_wa_type& dem = wa.dem_wa;
    MDB_dem_clr_read(dem);
    dem.layers = {};
    Header_t header;
    UNT_TRY(ReadHeader(dem, header));
    if (!header.HasSignature("DEM")) {
        return Status_t::Failure;
    }
    const std::uint32_t unit = Bits(header.U32(21), 0, 2);
    const Table_t records{.ofs = header.U32(33), .rec_sz = header.U16(31), .cnt = header.U16(25)};
    if (Bits(header.Version(), 0, 15) != 1 || unit > Feet || records.cnt == 0) {
        return Status_t::NotFound;
    }
    dem.dem_in_metres = unit == Metres;
    dem.dem_flags2 = header.U32(37);
    for (std::uint32_t i = 0; i < (firstLayerOnly ? 1 : records.cnt); ++i) {
        std::uint8_t kind = 0;
        UNT_TRY(mdb_fread_number(dem.dem_file, records.RecordPos(i), kind));
        if (kind < dem.layers.size()) {
            UNT_TRY(ReadLayer(wa, records.RecordPos(i) + 1, dem.layers[kind]));
        }
    }
    return Status_t::Ok;
}

}  // namespace unt
