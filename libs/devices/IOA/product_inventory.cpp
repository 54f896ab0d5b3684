/*
 * Converts the list of software on a device to and from its packet, one region after the other
 * until the bytes run out. A region has fixed numbers, two part numbers in zero-padded fields and
 * a description that ends with a zero. TrimInventoryList works on the list in memory only.
 */
#include "IOA/product_inventory.h"

#include <algorithm>
#include <array>

#include "GLO/text.h"
#include "WIN/encoding.h"

namespace ioa {

namespace {

constexpr RegionInfo_t::InventoryType_t cLastType = 4;

// A text in a field of fixed width. Its last byte is always a zero.
using PartNumberField_t = std::array<char, 13>;

std::wstring ReadPartNumber(iol::FrameStream_t& in) {
    PartNumberField_t field{};
    in.BinInput(field.data(), field.size());
    // Thirteen bytes without a zero would let the conversion run past the field. "1234567890123"
    // is read as its first 12 characters.
    field.back() = '\0';
    return glo::wstring(field.data(), win::Utf8Encoding());
}

void WritePartNumber(iol::FrameStream_t& out, const std::wstring& partNumber) {
    const unsigned int utf8 = win::Utf8Encoding();
    PartNumberField_t field{};
    // The limit counts UTF-8 bytes, not characters. It also keeps the copy below within the field
    // and leaves at least one zero at the end.
    const std::string text =
        glo::string(glo::TrimToByteLength(partNumber, utf8, field.size() - 1), utf8);
    std::copy(text.begin(), text.end(), field.begin());
    out.write(field.data(), field.size());
}

RegionInfo_t ReadRegion(iol::FrameStream_t& in) {
    RegionInfo_t info;
    unsigned char reserved = 0;
    unsigned int types = 0;
    in >> info.region >> reserved >> info.version >> types;
    // Higher bits are ignored: 0xFFFFFF12 gives types 1 and 4.
    for (RegionInfo_t::InventoryType_t type = 0; type <= cLastType; ++type) {
        if ((types >> type & 1) != 0) {
            info.inventoryTypes.push_back(type);
        }
    }
    // The part number comes first on the wire, although RegionInfo_t declares the second one ahead
    // of it.
    info.partNumber = ReadPartNumber(in);
    info.secondPartNumber = ReadPartNumber(in);
    in >> info.description;
    return info;
}

void WriteRegion(iol::FrameStream_t& out, const RegionInfo_t& info) {
    constexpr unsigned char cReserved = 0;
    unsigned int types = 0;
    for (const RegionInfo_t::InventoryType_t type : info.inventoryTypes) {
        types |= 1u << type;
    }
    out << info.region << cReserved << info.version << types;
    WritePartNumber(out, info.partNumber);
    WritePartNumber(out, info.secondPartNumber);
    out << info.description;
}

}  // namespace

void ProductInventory_t::TrimInventoryList() {
    std::vector<RegionInfo_t> kept;
    for (const RegionInfo_t& info : regions) {
        // Compares with the regions kept so far, so the first of several with the same part number
        // stays and the order is preserved.
        const bool isKnown = std::any_of(kept.begin(), kept.end(), [&](const RegionInfo_t& other) {
            return other.partNumber == info.partNumber;
        });
        if (!info.partNumber.empty() &&
            info.partNumber.find_first_of(L"?*") == std::wstring::npos && !isKnown) {
            kept.push_back(info);
        }
    }
    regions = std::move(kept);
}

void ProductInventory_t::Read(iol::FrameStream_t& in) {
    in.encodingg(win::Utf8Encoding());
    // The check follows each ReadRegion, so a region that is cut short never gets into the list.
    for (RegionInfo_t info = ReadRegion(in); !in.fail(); info = ReadRegion(in)) {
        regions.push_back(std::move(info));
    }
    // Reaching the end is how the loop stops, and not an error of the frame.
    in.clear();
}

void ProductInventory_t::Write(iol::FrameStream_t& out) const {
    out.encodingp(win::Utf8Encoding());
    for (const RegionInfo_t& info : regions) {
        WriteRegion(out, info);
    }
}

}  // namespace ioa
