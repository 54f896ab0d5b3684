#include "DSK/impl/first_sector.h"

#include <algorithm>
#include <bitset>
#include <source_location>
#include <utility>

#include "BIN/memstream.h"
#include "DSK/error.h"
#include "DSK/impl/padded_text.h"
#include "WIN/encoding.h"
#include "plat/utf8.h"

namespace dsk {

namespace {

constexpr char gcRegularSignature[] = "DSKIMG";
constexpr char gcDemoSignature[] = "DSDIMG";
constexpr char gcBootSignature[] = "BRELKO";
constexpr std::size_t gcSignatureLength = 6;
constexpr std::uint16_t gcEndMark = 0xAA55;

// Offsets in the sector. What lies between the fields is written as zeros and never read.
constexpr std::size_t gcVersionOffset = 8;
constexpr std::size_t gcFlagsOffset = 14;
constexpr std::size_t gcSignatureOffset = 16;
constexpr std::size_t gcPartNumberOffset = 48;
constexpr std::size_t gcBootRecordOffset = 64;
constexpr std::size_t gcLabelOffset = 73;
constexpr std::size_t gcPartitionTableOffset = 446;
constexpr std::size_t gcEndMarkOffset = 510;

constexpr std::size_t gcLabelHeadLength = 20;
constexpr std::size_t gcLabelTailLength = 30;
constexpr std::size_t gcLabelLength = gcLabelHeadLength + gcLabelTailLength;

constexpr std::size_t gcPartNumberLength = 12;
constexpr std::size_t gcBitsPerCharacter = 6;
constexpr std::size_t gcPartNumberBits = gcPartNumberLength * gcBitsPerCharacter;
using PackedPartNumber_t = std::bitset<gcPartNumberBits>;

// The middle byte of a position: the sector in its track, and above it two bits of the cylinder.
constexpr unsigned int gcTrackSectorBits = 6;
constexpr unsigned int gcMaxTrackSector = (1 << gcTrackSectorBits) - 1;
constexpr unsigned int gcMaxHead = 255;
constexpr unsigned int gcMaxCylinder = 1023;

void Require(bool holds, const wchar_t* otherwise,
             std::source_location place = std::source_location::current()) {
    if (!holds) {
        throw BadStream_t(place.file_name(), static_cast<unsigned short>(place.line()), otherwise);
    }
}

// The 72 bits are one little-endian number with the first character at its top, each as its
// distance from the blank.
std::wstring ReadPartNumber(bin::istream& in) {
    PackedPartNumber_t packed;
    for (std::size_t bit = 0; bit < gcPartNumberBits; bit += 8) {
        packed |= PackedPartNumber_t(in.get()) << bit;
    }
    std::wstring partNumber(gcPartNumberLength, L' ');
    for (wchar_t& character : partNumber) {
        character += (packed >> (gcPartNumberBits - gcBitsPerCharacter)).to_ulong();
        packed <<= gcBitsPerCharacter;
    }
    return partNumber;
}

void WritePartNumber(bin::ostream& out, const std::wstring& partNumber) {
    PackedPartNumber_t packed;
    for (const wchar_t character : partNumber) {
        packed = packed << gcBitsPerCharacter | PackedPartNumber_t(character - L' ');
    }
    for (std::size_t bit = 0; bit < gcPartNumberBits; bit += 8) {
        out << static_cast<std::uint8_t>((packed >> bit & PackedPartNumber_t(0xFF)).to_ulong());
    }
}

// Fields beyond their range carry over, so every stored time is some time.
glo::Time_t ReadTime(bin::istream& in) {
    std::uint16_t year = 0;
    std::uint8_t month = 0, day = 0, hour = 0, minute = 0, second = 0;
    in >> year >> month >> day >> hour >> minute >> second;
    return {year, month, day, hour, minute, second};
}

void WriteTime(bin::ostream& out, const glo::Time_t& time) {
    out << time.YearUtc();
    for (const unsigned short field :
         {time.MonthUtc(), time.DayUtc(), time.HourUtc(), time.MinuteUtc(), time.SecondUtc()}) {
        out << static_cast<std::uint8_t>(field);
    }
}

Geometry_t ReadGeometry(bin::istream& in) {
    std::uint16_t sectorSize = 0, sectorsPerTrack = 0, heads = 0, cylinders = 0;
    in >> sectorSize >> sectorsPerTrack >> heads >> cylinders;
    const Geometry_t geometry{static_cast<std::uint8_t>(sectorsPerTrack), heads, cylinders};
    Require(sectorSize == gcSectorSize, L"unknown sector size");
    Require(sectorsPerTrack != 0 && sectorsPerTrack == geometry.sectorsPerTrack && heads != 0 &&
                cylinders != 0,
            L"impossible geometry");
    return geometry;
}

//   8  u8, u8    version: major, minor
//  10  u8, u8    month and year since 1900 of the creation; not read
//  14  u8        flags
//  16  6 bytes   signature
//  22  4 x u16   sector size, sectors per track, heads, cylinders
//  48  9 bytes   part number
//  57  u16, 5 x u8  time of the creation in UTC, from the year down to the second
ImageHeader_t ReadHeader(bin::istream& in) {
    ImageHeader_t header;
    std::uint8_t major = 0, minor = 0;
    in.seekg(gcVersionOffset) >> major >> minor;
    header.version = static_cast<std::uint16_t>(major * ImageHeader_t::gcMinorVersions + minor);
    in.seekg(gcFlagsOffset) >> header.flags;
    const std::string signature = ReadField(in.seekg(gcSignatureOffset), gcSignatureLength);
    header.isDemo = signature == gcDemoSignature;
    Require(header.isDemo || signature == gcRegularSignature, L"no disk image");
    header.geometry = ReadGeometry(in);
    header.partNumber = ReadPartNumber(in.seekg(gcPartNumberOffset));
    header.created = ReadTime(in);
    return header;
}

void WriteHeader(bin::ostream& out, const ImageHeader_t& header) {
    out.seekp(gcVersionOffset) << static_cast<std::uint8_t>(header.version /
                                                            ImageHeader_t::gcMinorVersions)
                               << static_cast<std::uint8_t>(header.version %
                                                            ImageHeader_t::gcMinorVersions)
                               << static_cast<std::uint8_t>(header.created.MonthUtc())
                               << static_cast<std::uint8_t>(header.created.Utc().tm_year);
    out.seekp(gcFlagsOffset) << header.flags;
    out.seekp(gcSignatureOffset)
        .write(header.isDemo ? gcDemoSignature : gcRegularSignature, gcSignatureLength);
    out << std::uint16_t{gcSectorSize} << std::uint16_t{header.geometry.sectorsPerTrack}
        << header.geometry.heads << header.geometry.cylinders;
    WritePartNumber(out.seekp(gcPartNumberOffset), header.partNumber);
    WriteTime(out, header.created);
}

std::string LabelBytes(std::wstring label) {
    label.resize(std::min(label.size(), gcLabelLength));
    for (;; label.pop_back()) {
        const auto bytes = win::EncodedText(label, win::SystemEncoding());
        if (label.empty() || (bytes && bytes->size() <= gcLabelLength)) {
            return bytes.value_or("");
        }
    }
}

// A position is the head, the sector in its track counted from 1, and the cylinder.
std::int64_t SectorAt(const PartitionDescriptor_t::Position_t& position,
                      const Geometry_t& geometry) {
    const auto [head, middle, lowCylinder] = position;
    const std::int64_t cylinder = (middle >> gcTrackSectorBits) << 8 | lowCylinder;
    const std::int64_t trackSector = middle & gcMaxTrackSector;
    return (cylinder * geometry.heads + head) * geometry.sectorsPerTrack + trackSector - 1;
}

PartitionDescriptor_t::Position_t PositionOf(std::uint64_t sector, const Geometry_t& geometry) {
    const std::uint64_t track = sector / geometry.sectorsPerTrack;
    const std::uint64_t trackSector = sector % geometry.sectorsPerTrack + 1;
    const std::uint64_t head = track % geometry.heads;
    const std::uint64_t cylinder = track / geometry.heads;
    if (sector >= gcMaxSectors || trackSector > gcMaxTrackSector || head > gcMaxHead ||
        cylinder > gcMaxCylinder || cylinder >= geometry.cylinders) {
        throw DiskFull_t(__FILE__, __LINE__, L"the partition table can't hold this position");
    }
    return {static_cast<std::uint8_t>(head),
            static_cast<std::uint8_t>((cylinder >> 8) << gcTrackSectorBits | trackSector),
            static_cast<std::uint8_t>(cylinder)};
}

// Four entries:
//   0  u8        boot indicator, 0
//   1  3 bytes   position of the first sector
//   4  u8        type, 0
//   5  3 bytes   position of the last sector
//   8  u32, u32  first sector, number of sectors; an entry without sectors is unused
PartitionRecord_t ReadPartitionTable(bin::istream& in, const Geometry_t& geometry) {
    PartitionRecord_t table;
    for (std::size_t i = 0; i < gcMaxPartitions; ++i) {
        PartitionDescriptor_t entry;
        const int bootIndicator = in.get();
        in.read(entry.firstPosition.data(), entry.firstPosition.size());
        const int type = in.get();
        in.read(entry.lastPosition.data(), entry.lastPosition.size());
        in >> entry.firstSector >> entry.sectors;
        if (entry.sectors == 0) {
            continue;
        }
        Require(bootIndicator == 0 && type == 0, L"unknown kind of partition");
        Require(SectorAt(entry.firstPosition, geometry) == entry.firstSector &&
                    std::cmp_equal(SectorAt(entry.lastPosition, geometry), entry.EndSector() - 1),
                L"a partition's positions contradict its sectors");
        Require(entry.firstSector == (table.empty() ? 0 : table.back().EndSector()),
                L"the partitions don't follow one another");
        table.push_back(entry);
    }
    return table;
}

void WritePartitionTable(bin::ostream& out, const PartitionRecord_t& table) {
    for (const PartitionDescriptor_t& entry : table) {
        out.put(0).write(entry.firstPosition.data(), entry.firstPosition.size());
        out.put(0).write(entry.lastPosition.data(), entry.lastPosition.size());
        out << entry.firstSector << entry.sectors;
    }
}

}  // namespace

std::wstring StorablePartNumber(std::wstring partNumber) {
    partNumber.resize(gcPartNumberLength, L' ');
    for (wchar_t& character : partNumber) {
        if (character >= L'a' && character <= L'z') {
            character += L'A' - L'a';
        } else if (character < L' ' || character > L'_') {
            character = L' ';
        }
    }
    return partNumber;
}

BootRecord_t BootRecord_t::Make(const std::wstring& label, const Geometry_t& geometry,
                                const PartitionParams_t& params) {
    return {.storedLabel = LabelBytes(label),
            .heads = geometry.heads,
            .sectorsPerTrack = geometry.sectorsPerTrack,
            .blockExponent = params.blockExponent,
            .blockCount = params.blockCount};
}

//  64  u8        the sector where the records of the root directory begin
//  65  6 bytes   signature
//  73  20 bytes  label
//  93  u16, u16  heads, sectors per track
//  97  u8, u8    exponents: of the bytes in a sector, of the sectors in a block
//  99  u16       number of blocks
// 101  30 bytes  the rest of the label
BootRecord_t BootRecord_t::FromSector(const Sector_t& sector) {
    bin::imemstream in(sector.data(), sector.size());
    BootRecord_t record;
    std::uint8_t sectorExponent = 0;
    in.seekg(gcBootRecordOffset) >> record.directoryStartSector;
    Require(ReadField(in, gcSignatureLength) == gcBootSignature, L"no boot record");
    record.storedLabel = ReadField(in.seekg(gcLabelOffset), gcLabelHeadLength);
    in >> record.heads >> record.sectorsPerTrack >> sectorExponent >> record.blockExponent >>
        record.blockCount;
    record.storedLabel += ReadField(in, gcLabelTailLength);
    Require(sectorExponent == gcSectorExponent, L"unknown sector size");
    Require(record.blockExponent <= gcMaxBlockExponent, L"impossible block size");
    return record;
}

Sector_t BootRecord_t::ToSector() const {
    Sector_t sector{};
    bin::omemstream out(sector.data());
    out.seekp(gcBootRecordOffset) << directoryStartSector;
    out.write(gcBootSignature, gcSignatureLength);
    WriteField(out.seekp(gcLabelOffset), storedLabel, gcLabelHeadLength);
    out << heads << sectorsPerTrack << std::uint8_t{gcSectorExponent} << blockExponent
        << blockCount;
    WriteField(out, storedLabel.substr(std::min(storedLabel.size(), gcLabelHeadLength)),
               gcLabelTailLength);
    return sector;
}

std::wstring BootRecord_t::Label() const {
    std::string bytes = storedLabel.substr(0, storedLabel.find('\0'));
    bytes.erase(bytes.find_last_not_of(' ') + 1);
    const auto label = win::DecodedText(bytes, win::SystemEncoding());
    return label ? *label : plat::ReadableWide(bytes);
}

PartitionDescriptor_t PartitionDescriptor_t::Make(std::uint64_t firstSector, std::uint32_t sectors,
                                                  const Geometry_t& geometry) {
    return {static_cast<std::uint32_t>(firstSector), sectors, PositionOf(firstSector, geometry),
            PositionOf(firstSector + sectors - 1, geometry)};
}

// Both signatures begin with the same letter. FromSector() checks the others.
Enigma_t FirstImageSector_t::FindKey(Media_t& media) {
    Sector_t stored;
    media.Seek(0);
    Require(media.Read(stored.data(), stored.size()) == stored.size(), L"shorter than a sector");
    return Enigma_t(static_cast<std::uint8_t>(stored[gcSignatureOffset] ^ gcRegularSignature[0]));
}

FirstImageSector_t FirstImageSector_t::FromSector(const Sector_t& sector) {
    bin::imemstream in(sector.data(), sector.size());
    FirstImageSector_t first{ReadHeader(in), BootRecord_t::FromSector(sector), {}};
    const Geometry_t& geometry = first.header.geometry;
    first.partitions = ReadPartitionTable(in.seekg(gcPartitionTableOffset), geometry);
    std::uint16_t endMark = 0;
    in >> endMark;
    Require(endMark == gcEndMark, L"the first sector lacks its end mark");
    Require(first.bootRecord.heads == geometry.heads &&
                first.bootRecord.sectorsPerTrack == geometry.sectorsPerTrack,
            L"header and boot record differ in their geometry");
    return first;
}

Sector_t FirstImageSector_t::ToSector() const {
    Sector_t sector = bootRecord.ToSector();
    bin::omemstream out(sector.data());
    WriteHeader(out, header);
    WritePartitionTable(out.seekp(gcPartitionTableOffset), partitions);
    out.seekp(gcEndMarkOffset) << gcEndMark;
    return sector;
}

}  // namespace dsk
