/*
 * Turns descriptions of objects and storages into bytes and back, and fills an object description
 * from a local file. Reading and writing an object both walk one tuple of its fields, so the two
 * directions cannot differ in order. An object that is cut short is refused with an exception,
 * while a storage is kept as far as its bytes go.
 */
#include "MTP/data/data_sets.h"

#include <tuple>

#include "MTP/data/data_stream.h"
#include "MTP/data/date.h"
#include "MTP/exception.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace mtp {

namespace {

// The `auto&` binds to a const object too, which GetData needs. A field moved in this list moves
// in the data.
auto FieldsOf(auto& info) {
    return std::tie(info.storageId, info.objectFormat, info.protectionStatus,
                    info.objectCompressedSize, info.thumbFormat, info.thumbCompressedSize,
                    info.thumbPixelWidth, info.thumbPixelHeight, info.imagePixelWidth,
                    info.imagePixelHeight, info.imageBitDepth, info.parentObject,
                    info.associationType, info.associationDescription, info.sequenceNumber,
                    info.fileName, info.dateCreated, info.dateModified, info.keywords);
}

std::wstring DateText(double secondsSince1970) {
    return MtpDateString(glo::Time_t(static_cast<long>(secondsSince1970)));
}

}  // namespace

ObjectInfo_t::ObjectInfo_t(std::uint32_t storage, std::uint32_t parent,
                           const std::wstring& localPath, const std::wstring& name)
    : storageId(storage), parentObject(parent), fileName(name) {
    plat::fs::Status status;
    // A result that counts as true ends it here: the size stays 0 and both dates stay empty.
    if (plat::fs::GetStatus(base::file::SystemPath(localPath), status)) {
        return;
    }
    // For a folder the assignment replaces the whole object, so the dates have to be set after it.
    if (status.kind == plat::fs::Kind::Folder) {
        *this = ObjectInfo_t(storage, parent, name);
    } else {
        objectCompressedSize = static_cast<std::uint32_t>(status.size);
    }
    if (status.created) {
        dateCreated = DateText(*status.created);
    }
    dateModified = DateText(status.modified);
}

ObjectInfo_t::ObjectInfo_t(std::uint32_t storage, std::uint32_t parent, const std::wstring& name)
    : storageId(storage),
      objectFormat(gcMtpObjFmtAssociation),
      parentObject(parent),
      associationType(gcMtpAssocTypeGenericFolder),
      fileName(name) {}

ObjectInfo_t::ObjectInfo_t(std::span<const std::uint8_t> bytes) {
    DataStream_t in(bytes);
    // A failed read makes the later ones fail too, so one check after the last field is enough.
    std::apply([&](auto&... fields) { (in >> ... >> fields); }, FieldsOf(*this));
    if (in.fail()) {
        throw Exception_t(__FILE__, __LINE__, L"Incorrect data size for type Object Info.");
    }
}

void ObjectInfo_t::GetData(std::vector<std::uint8_t>& bytes) const {
    DataStream_t out;
    std::apply([&](const auto&... fields) { (out << ... << fields); }, FieldsOf(*this));
    bytes = out.Bytes();
}

StorageInfo_t::StorageInfo_t(std::span<const std::uint8_t> bytes) {
    DataStream_t in(bytes);
    in >> storageType >> fileSystemType >> accessCapability >> maxCapacity >> freeSpaceInBytes >>
        freeSpaceInObjects >> storageDescription >> volumeIdentifier;
}

}  // namespace mtp
