#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "MTP/codes.h"

// What a device tells of its objects and storages. The fields travel in the order in which they
// stand here.
namespace mtp {

struct ObjectInfo_t {
    // Describes a local file or folder that is to be sent under that name.
    ObjectInfo_t(std::uint32_t storage, std::uint32_t parent, const std::wstring& localPath,
                 const std::wstring& name);
    // Describes a new folder.
    ObjectInfo_t(std::uint32_t storage, std::uint32_t parent, const std::wstring& name);
    // Reads what the device sent. Throws Exception_t when it is cut short.
    explicit ObjectInfo_t(std::span<const std::uint8_t> bytes);

    void GetData(std::vector<std::uint8_t>& bytes) const;

    std::uint32_t storageId = 0;
    std::uint16_t objectFormat = gcMtpObjFmtUnknown;
    std::uint16_t protectionStatus = 0;
    std::uint32_t objectCompressedSize = 0;  // simply the size
    std::uint16_t thumbFormat = 0;
    std::uint32_t thumbCompressedSize = 0;
    std::uint32_t thumbPixelWidth = 0;
    std::uint32_t thumbPixelHeight = 0;
    std::uint32_t imagePixelWidth = 0;
    std::uint32_t imagePixelHeight = 0;
    std::uint32_t imageBitDepth = 0;
    std::uint32_t parentObject = 0;
    std::uint16_t associationType = 0;
    std::uint32_t associationDescription = 0;
    std::uint32_t sequenceNumber = 0;
    std::wstring fileName;
    std::wstring dateCreated;
    std::wstring dateModified;
    std::wstring keywords;
};

struct StorageInfo_t {
    // Fields that the bytes don't reach stay 0.
    explicit StorageInfo_t(std::span<const std::uint8_t> bytes);

    std::uint16_t storageType = 0;
    std::uint16_t fileSystemType = 0;
    std::uint16_t accessCapability = 0;
    std::uint64_t maxCapacity = 0;
    std::uint64_t freeSpaceInBytes = 0;
    std::uint32_t freeSpaceInObjects = 0;
    std::wstring storageDescription;
    std::wstring volumeIdentifier;
};

}  // namespace mtp
