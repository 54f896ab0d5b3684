#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "BIN/ostream.h"
#include "GEO/box.h"
#include "GLO/smart_ptr.h"
#include "JNX/file_access.h"
#include "UDB/overlays/jnx_overlay_data.h"

// The records of a JNX file; the README shows how they follow each other.
//
// Reading throws InvalidFileException_t. Writing goes to a stream in memory that stands for the
// start of the file, and throws base::except::OutOfRange_t for an empty box. A `recordPosition` is
// where the record was last read or written.
namespace jnx {

inline constexpr std::uint32_t gcFirstVersionWithEndMarker = 3;
inline constexpr std::uint32_t gcFirstVersionWithDrawOrder = 4;  // and with the texts of levels
inline constexpr std::uint32_t gcNewestVersion = 4;

inline constexpr std::string_view gcEndMarker = "Skyquilt";
inline constexpr std::string_view gcStartOfImage = "\xFF\xD8";  // of every JPEG, and so not stored

using DownloadState_t = udb::DownloadState_t;
enum class ImageryType_t : std::uint32_t { Default = 0 };

struct Header_t {
    static constexpr std::uint32_t gcLeastStoredSize = 48;

    explicit Header_t(std::uint32_t version) : version(version) {}

    void Read(FileReader_t& reader);  // tells the reader the version
    void Write(bin::ostream& out) const;

    std::uint32_t version;
    std::uint32_t reservedWord = 0;
    geo::Box_t box;
    std::uint32_t layerCount = 0;
    std::uint32_t providerId = 0;
    std::array<std::uint32_t, 3> reserved{};
    std::uint32_t reservedAreaOffset = 0;
    std::uint32_t drawOrder = 30;
};

// One level of detail.
struct Layer_t {
    Layer_t() = default;
    Layer_t(std::uint32_t tileCount, std::uint32_t scale, std::uint32_t levelKey,
            ImageryType_t imageryType, const std::wstring& text)
        : tileCount(tileCount),
          scale(scale),
          levelKey(levelKey),
          imageryType(imageryType),
          text(text) {}

    double CalculateSemisPerPixel() const { return scale * 0.001 / geo::gcMetersPerSemicircle; }

    void Read(FileReader_t& reader);
    void Write(bin::ostream& out, std::uint32_t version) const;

    std::uint32_t tileCount = 0;
    std::uint32_t tileTableOffset = 0;
    std::uint32_t scale = 0;     // millimetres a pixel
    std::uint32_t levelKey = 0;  // not stored: it is that of the provider layer in the same place
    ImageryType_t imageryType = ImageryType_t::Default;
    std::wstring text;
};

using Layers_t = std::map<std::uint32_t, Layer_t>;  // by level key

// An entry of a tile table.
struct TileMetadata_t {
    static constexpr std::uint64_t gcStoredSize = 28;

    bool HasData() const { return dataSize != 0 && dataOffset != 0; }
    void BoundingBox(const geo::Box_t& newBox) { box = newBox; }

    void Read(FileReader_t& reader);
    void Write(bin::ostream& out) const;

    geo::Box_t box;
    std::uint16_t width = 0;  // pixels
    std::uint16_t height = 0;
    std::uint32_t dataSize = 0;
    std::uint32_t dataOffset = 0;
    std::uint64_t recordPosition = 0;
};

// What it takes to download a tile, and how far that has come.
struct TileInfo_t : glo::RefCounter_t {
    static constexpr std::uint64_t gcOffsetOfState = 4;

    TileInfo_t() = default;
    TileInfo_t(std::uint32_t tileId, DownloadState_t state, const std::string& address,
               const geo::Box_t& imageBox, const geo::Box_t& clipBox)
        : tileId(tileId), state(state), address(address), imageBox(imageBox), clipBox(clipBox) {}

    void PackStrings() { address.shrink_to_fit(); }  // tiles are many

    void Read(FileReader_t& reader);  // base::except::OutOfRange_t for a latitude beyond a pole
    void Write(bin::ostream& out);

    std::uint32_t tileId = 0;
    DownloadState_t state = DownloadState_t::Pending;
    std::string address;
    geo::Box_t imageBox;  // what the downloaded image covers
    geo::Box_t clipBox;   // what the tile keeps of it; empty when it is wanted whole
    std::uint64_t recordPosition = 0;
};

// What devices don't need: the facts of the overlay, and the tiles that are still to come.
struct SupplementalInfo_t {
    using ProviderLayers_t = udb::JnxOverlayData_t::ProviderLayers_t;

    SupplementalInfo_t() = default;
    explicit SupplementalInfo_t(const udb::JnxOverlayData_t& overlay);

    void Read(FileReader_t& reader, bool withTileInfo);  // also throws FutureFileException_t
    void Write(bin::ostream& out, std::uint32_t fileVersion) const;

    // Gives each of the records the key of the provider layer in the same place.
    Layers_t ByLevelKey(const std::vector<Layer_t>& records) const;

    udb::JnxOverlayData_t::Texts_t texts;
    std::uint16_t value = 0;
    std::set<std::uint32_t> levelKeys;  // one without a provider layer is written with empty texts
    ProviderLayers_t providerLayers;
    udb::JnxSubscriptionType_t subscriptionType = udb::JnxSubscriptionType_t::Default;
    std::vector<glo::SmartPtr_t<TileInfo_t>> tileInfos;  // in the order of the tile tables
    Layers_t layers;                                     // for the tiles that are not complete
};

std::vector<Layer_t> ReadLayers(FileReader_t& reader, std::uint32_t count);

}  // namespace jnx
