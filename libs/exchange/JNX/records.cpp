/*
 * Reads and writes the records of a JNX file field by field, in the order in which they are
 * stored. The header has to be read first: it gives the reader the file's version, which
 * Layer_t::Read then uses to decide which fields follow. The supplemental block has a version of
 * its own, but the layers inside it still follow that of the file. Level keys are not stored with
 * layers; ByLevelKey restores them from the order of the provider layers.
 */
#include "JNX/records.h"

#include <type_traits>

namespace jnx {

namespace {

// Versions of the supplemental block.
constexpr std::uint32_t cFirstWithFourthText = 2;
constexpr std::uint32_t cFirstWithDownloads = 8;
constexpr std::uint32_t cNewestSupplement = 9;

template <typename Value>
Value Next(FileReader_t& reader) {
    // An enum is read as its underlying type, so its size in the file is that of the type it is
    // declared with.
    if constexpr (std::is_enum_v<Value>) {
        return Value{Next<std::underlying_type_t<Value>>(reader)};
    } else {
        Value value{};
        reader.Stream() >> value;
        reader.Require();
        return value;
    }
}

// North, east, south, west.
geo::Box_t ReadEdges(FileReader_t& reader) {
    const auto corner = [&] {
        const auto latitude = Next<geo::Semicircle_t>(reader);
        reader.Require(latitude >= geo::gcMinLat && latitude <= geo::gcMaxLat);
        // The latitude has a statement of its own because the order in which arguments in
        // parentheses are evaluated is not fixed.
        return geo::Position_t(latitude, Next<geo::Semicircle_t>(reader));
    };
    // Braces evaluate from left to right, so the first call reads north and east, the second south
    // and west. Parentheses would not promise that.
    return {corner(), corner()};
}

void WriteEdges(bin::ostream& out, const geo::Box_t& box) {
    out << box.North() << box.East() << box.South() << box.West();
}

// Whether it is empty; if not, two corners. Each may have an altitude, which we drop.
geo::Box_t ReadBoxWithAltitude(FileReader_t& reader) {
    const auto corner = [&] {
        const auto latitude = Next<geo::Semicircle_t>(reader);
        const auto longitude = Next<geo::Semicircle_t>(reader);
        // A flag tells whether an altitude follows. It must be read even though it is dropped, or
        // the next field would start too early.
        if (Next<bool>(reader)) {
            Next<double>(reader);
        }
        return geo::Position_t(latitude, longitude);
    };
    // True means empty, and then no corners follow.
    return Next<bool>(reader) ? geo::Box_t() : geo::Box_t{corner(), corner()};
}

void WriteBoxWithAltitude(bin::ostream& out, const geo::Box_t& box) {
    out << box.empty();
    // An empty box has no edges to ask for, so the flag is all that is written. Otherwise the
    // false after each corner says that no altitude follows.
    if (!box.empty()) {
        out << box.North() << box.East() << false << box.South() << box.West() << false;
    }
}

}  // namespace

void Header_t::Read(FileReader_t& reader) {
    version = Next<std::uint32_t>(reader);
    reader.Version(version);
    reservedWord = Next<std::uint32_t>(reader);
    box = ReadEdges(reader);
    reader.Stream() >> layerCount >> reserved[0] >> providerId >> reserved[1] >> reserved[2] >>
        reservedAreaOffset;
    // The fields so far are twelve of four bytes, the 48 of gcLeastStoredSize. Version 4 adds the
    // draw order for 52; in older files it keeps its default of 30.
    if (version >= gcFirstVersionWithDrawOrder) {
        reader.Stream() >> drawOrder;
    }
    reader.Require();
}

void Header_t::Write(bin::ostream& out) const {
    out << version << reservedWord;
    WriteEdges(out, box);
    out << layerCount << reserved[0] << providerId << reserved[1] << reserved[2]
        << reservedAreaOffset;
    if (version >= gcFirstVersionWithDrawOrder) {
        out << drawOrder;
    }
}

void Layer_t::Read(FileReader_t& reader) {
    reader.Stream() >> tileCount >> tileTableOffset >> scale;
    if (reader.Version() >= gcFirstVersionWithDrawOrder) {
        imageryType = Next<ImageryType_t>(reader);
        reader.Stream() >> text;
    }
    reader.Require();
}

void Layer_t::Write(bin::ostream& out, std::uint32_t version) const {
    out << tileCount << tileTableOffset << scale;
    if (version >= gcFirstVersionWithDrawOrder) {
        out << static_cast<std::uint32_t>(imageryType) << text;
    }
}

std::vector<Layer_t> ReadLayers(FileReader_t& reader, std::uint32_t count) {
    std::vector<Layer_t> layers;
    // The vector grows only as records are read, so an oversized count in a damaged file ends in a
    // failed read, not in a huge allocation.
    while (layers.size() < count) {
        layers.emplace_back().Read(reader);
    }
    return layers;
}

void TileMetadata_t::Read(FileReader_t& reader) {
    recordPosition = reader.Stream().tellg();
    box = ReadEdges(reader);
    reader.Stream() >> width >> height >> dataSize >> dataOffset;
    reader.Require();
}

void TileMetadata_t::Write(bin::ostream& out) const {
    WriteEdges(out, box);
    out << width << height << dataSize << dataOffset;
}

void TileInfo_t::Read(FileReader_t& reader) {
    recordPosition = reader.Stream().tellg();
    // The id takes the first four bytes, which puts the state at recordPosition + gcOffsetOfState.
    tileId = Next<std::uint32_t>(reader);
    state = Next<DownloadState_t>(reader);
    address = Next<std::string>(reader);
    imageBox = ReadBoxWithAltitude(reader);
    clipBox = ReadBoxWithAltitude(reader);
    PackStrings();
}

void TileInfo_t::Write(bin::ostream& out) {
    // Changes the record even when called from the const SupplementalInfo_t::Write, which reaches
    // it through a smart pointer.
    recordPosition = out.tellp();
    // Without a zero character, find gives npos and substr keeps the whole address.
    out << tileId << static_cast<std::int32_t>(state) << address.substr(0, address.find('\0'));
    WriteBoxWithAltitude(out, imageBox);
    WriteBoxWithAltitude(out, clipBox);
}

// The level keys, tile infos and layers start empty. Until there are level keys, Write stores none
// of the provider layers.
SupplementalInfo_t::SupplementalInfo_t(const udb::JnxOverlayData_t& overlay)
    : texts(overlay.SupplementalTexts()),
      value(overlay.SupplementalNumber()),
      providerLayers(overlay.ProviderLayers()),
      subscriptionType(overlay.SubscriptionType()) {}

void SupplementalInfo_t::Read(FileReader_t& reader, bool withTileInfo) {
    *this = {};
    const auto version = Next<std::uint32_t>(reader);
    reader.Require(version != 0);
    if (version > cNewestSupplement) {
        throw FutureFileException_t(__FILE__, __LINE__, reader.Path(),
                                    L"Unknown supplemental info version");
    }
    reader.Stream() >> texts[0] >> texts[1] >> texts[2] >> value;
    // The fourth text comes after the number, not after the third text, so that the start of the
    // block is the same in all versions.
    if (version >= cFirstWithFourthText) {
        reader.Stream() >> texts[3];
    }
    for (auto left = Next<std::uint32_t>(reader); left > 0; --left) {
        udb::JnxProviderLayer_t layer;
        reader.Stream() >> layer.texts[0] >> layer.texts[1] >> layer.texts[2];
        layer.number = Next<std::uint32_t>(reader);
        // When a number occurs twice, the set keeps one key and the later layer replaces the
        // earlier.
        levelKeys.insert(layer.number);
        providerLayers[layer.number] = layer;
    }
    if (version < cFirstWithDownloads) {
        return;
    }
    subscriptionType = Next<udb::JnxSubscriptionType_t>(reader);
    // Needs the level keys from the loop above.
    layers = ByLevelKey(ReadLayers(reader, Next<std::uint32_t>(reader)));
    // Without tile infos, reading stops ahead of their count.
    for (auto left = withTileInfo ? Next<std::uint32_t>(reader) : 0; left > 0; --left) {
        tileInfos.emplace_back(new TileInfo_t)->Read(reader);
    }
}

void SupplementalInfo_t::Write(bin::ostream& out, std::uint32_t fileVersion) const {
    // Written in the newest layout whatever version was read; fileVersion only shapes the layers
    // below.
    out << cNewestSupplement << texts[0] << texts[1] << texts[2] << value << texts[3];
    out << Stored(levelKeys.size());
    for (const std::uint32_t key : levelKeys) {
        const auto known = providerLayers.find(key);
        const auto layer =
            known != providerLayers.end() ? known->second : udb::JnxProviderLayer_t();
        out << layer.texts[0] << layer.texts[1] << layer.texts[2] << key;
    }
    out << static_cast<std::int32_t>(subscriptionType) << Stored(layers.size());
    // Both the keys above and these layers go out in ascending order, and reading pairs them by
    // place. So each level key needs its layer: with keys 3 and 7, a lone layer 7 would come back
    // as 3.
    for (const auto& [key, layer] : layers) {
        layer.Write(out, fileVersion);
    }
    out << Stored(tileInfos.size());
    for (const auto& info : tileInfos) {
        info->Write(out);
    }
}

Layers_t SupplementalInfo_t::ByLevelKey(const std::vector<Layer_t>& records) const {
    Layers_t byKey;
    auto key = levelKeys.begin();
    // Stops at the shorter of the two. Keys 3 and 7 with three records give the first record key 3
    // and the second 7, and the third is dropped.
    for (auto record = records.begin(); record != records.end() && key != levelKeys.end();
         ++record, ++key) {
        byKey.emplace(*key, *record).first->second.levelKey = *key;
    }
    return byKey;
}

}  // namespace jnx
