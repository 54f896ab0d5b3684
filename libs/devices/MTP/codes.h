/*
 * Names the numbers that stand in the fields of MTP containers, so that code which builds requests
 * and code which reads answers agree on them. The values are fixed by the protocol and must not be
 * renumbered. A container's 32-bit length includes its 12-byte header, so the largest object that
 * fits has 4,294,967,283 bytes, which makes 4,294,967,295 in all. The unknown size and the root
 * handle have the same value, so only the field it stands in tells which is meant.
 */
#pragma once

#include <cstdint>

// The numbers of the protocol.
namespace mtp {

// Types of containers. Each begins with a header: length, type, code, transaction id.
inline constexpr std::uint32_t gcBulkDataHeaderSize = 12;
// The type says how to read the code field: an operation in a command, a result in a response. A
// transaction runs from command to response, with a data container between them if there is data
// to carry.
inline constexpr std::uint16_t gcUsbOpTypeCommand = 1;
inline constexpr std::uint16_t gcUsbOpTypeData = 2;
inline constexpr std::uint16_t gcUsbOpTypeResponse = 3;

// From this size on, an object does not fit the 32-bit length of a container.
inline constexpr std::uint64_t gcTooLargeSize = (std::uint64_t{1} << 32) - gcBulkDataHeaderSize;
// What a device states of an object that has 4 GiB or more, or whose size it doesn't know.
inline constexpr std::uint32_t gcUnknownSize = 0xFFFFFFFF;

// As a parent: the root of a storage.
inline constexpr std::uint32_t gcRootHandle = 0xFFFFFFFF;

// Storages, objects and their handles are reached within a session, so this comes before the
// operations on them.
inline constexpr std::uint16_t gcMtpOpOpenSession = 0x1002;
inline constexpr std::uint16_t gcMtpOpCloseSession = 0x1003;
inline constexpr std::uint16_t gcMtpOpGetStorageIds = 0x1004;
inline constexpr std::uint16_t gcMtpOpGetStorageInfo = 0x1005;
// The handles it returns are what the operations on single objects take as their parameter.
inline constexpr std::uint16_t gcMtpOpGetObjectHandles = 0x1007;
inline constexpr std::uint16_t gcMtpOpGetObjectInfo = 0x1008;
inline constexpr std::uint16_t gcMtpOpGetObject = 0x1009;
inline constexpr std::uint16_t gcMtpOpDeleteObject = 0x100B;
// Must come right before SendObject, which carries only the bytes. The name, size, format and
// parent are announced here.
inline constexpr std::uint16_t gcMtpOpSendObjectInfo = 0x100C;
inline constexpr std::uint16_t gcMtpOpSendObject = 0x100D;
// Its offset has 32 bits, so it can't reach what lies beyond the first 4 GiB of an object.
inline constexpr std::uint16_t gcMtpOpGetPartialObject = 0x101B;
// The number lies in the range left to vendors, so another make of device may not know it or may
// use it for something else.
inline constexpr std::uint16_t gcMtpOpBrelkoGetObjectHandles = 0x9002;  // shows hidden objects too
inline constexpr std::uint16_t gcMtpOpSetObjectPropValue = 0x9804;

// The only one of the responses here that means full success.
inline constexpr std::uint16_t gcMtpRespOk = 0x2001;
inline constexpr std::uint16_t gcMtpRespGeneralError = 0x2002;
inline constexpr std::uint16_t gcMtpRespSessionNotOpen = 0x2003;
inline constexpr std::uint16_t gcMtpRespInvalidTransactionId = 0x2004;
inline constexpr std::uint16_t gcMtpRespOperationNotSupported = 0x2005;
inline constexpr std::uint16_t gcMtpRespParameterNotSupported = 0x2006;
inline constexpr std::uint16_t gcMtpRespIncompleteTransfer = 0x2007;
inline constexpr std::uint16_t gcMtpRespInvalidStorageId = 0x2008;
inline constexpr std::uint16_t gcMtpRespInvalidObjectHandle = 0x2009;
inline constexpr std::uint16_t gcMtpRespDevicePropNotSupported = 0x200A;
inline constexpr std::uint16_t gcMtpRespInvalidObjectFormatCode = 0x200B;
inline constexpr std::uint16_t gcMtpRespStoreFull = 0x200C;
inline constexpr std::uint16_t gcMtpRespObjectWriteProtected = 0x200D;
inline constexpr std::uint16_t gcMtpRespStoreReadOnly = 0x200E;
inline constexpr std::uint16_t gcMtpRespAccessDenied = 0x200F;
inline constexpr std::uint16_t gcMtpRespNoThumbnailPresent = 0x2010;
inline constexpr std::uint16_t gcMtpRespSelfTestFailed = 0x2011;
// Some of the objects are gone and others remain, so a list read before the deletion no longer
// holds.
inline constexpr std::uint16_t gcMtpRespPartialDeletion = 0x2012;
inline constexpr std::uint16_t gcMtpRespStoreNotAvailable = 0x2013;
inline constexpr std::uint16_t gcMtpRespSpecificationByFormatUnsupported = 0x2014;
// The answer to a SendObject that no valid SendObjectInfo came before.
inline constexpr std::uint16_t gcMtpRespNoValidObjectInfo = 0x2015;
inline constexpr std::uint16_t gcMtpRespInvalidCodeFormat = 0x2016;
inline constexpr std::uint16_t gcMtpRespUnknownVendorCode = 0x2017;
inline constexpr std::uint16_t gcMtpRespCaptureAlreadyTerminated = 0x2018;
inline constexpr std::uint16_t gcMtpRespDeviceBusy = 0x2019;
inline constexpr std::uint16_t gcMtpRespInvalidParentObject = 0x201A;
inline constexpr std::uint16_t gcMtpRespInvalidDevicePropFormat = 0x201B;
inline constexpr std::uint16_t gcMtpRespInvalidDevicePropValue = 0x201C;
inline constexpr std::uint16_t gcMtpRespInvalidParameter = 0x201D;
// Not a success code, although a session does exist.
inline constexpr std::uint16_t gcMtpRespSessionAlreadyOpen = 0x201E;
inline constexpr std::uint16_t gcMtpRespTransactionCancelled = 0x201F;
inline constexpr std::uint16_t gcMtpRespSpecificationOfDestinationUnsupported = 0x2020;
// Responses too, despite the distant numbers: a test for the 0x20xx range alone would miss them.
inline constexpr std::uint16_t gcMtpRespInvalidObjectPropCode = 0xA801;
inline constexpr std::uint16_t gcMtpRespInvalidObjectPropFormat = 0xA802;
inline constexpr std::uint16_t gcMtpRespInvalidObjectPropValue = 0xA803;
inline constexpr std::uint16_t gcMtpRespInvalidObjectReference = 0xA804;
inline constexpr std::uint16_t gcMtpRespGroupNotSupported = 0xA805;
inline constexpr std::uint16_t gcMtpRespInvalidDataset = 0xA806;
inline constexpr std::uint16_t gcMtpRespSpecificationByGroupUnsupported = 0xA807;
inline constexpr std::uint16_t gcMtpRespSpecificationByDepthUnsupported = 0xA808;
inline constexpr std::uint16_t gcMtpRespObjectTooLarge = 0xA809;
inline constexpr std::uint16_t gcMtpRespObjectPropNotSupported = 0xA80A;

inline constexpr std::uint16_t gcMtpObjFmtUnknown = 0x3000;
// A folder is an object like any other, told apart by this format. Creating one takes
// SendObjectInfo with this format and the association type below.
inline constexpr std::uint16_t gcMtpObjFmtAssociation = 0x3001;  // a folder
inline constexpr std::uint16_t gcMtpAssocTypeGenericFolder = 1;
// Property codes are parameters of SetObjectPropValue, not operations. Setting this one renames an
// object.
inline constexpr std::uint16_t gcMtpObjPropFileName = 0xDC07;
inline constexpr std::uint16_t gcMtpObjPropDateModified = 0xDC09;

// Odd values are fixed storages and even ones removable; 1 and 2 can only be read. A memory card
// is thus 4.
inline constexpr std::uint16_t gcMtpStorageTypeFixedRom = 1;
inline constexpr std::uint16_t gcMtpStorageTypeRemovableRom = 2;
inline constexpr std::uint16_t gcMtpStorageTypeFixedRam = 3;  // the internal memory
inline constexpr std::uint16_t gcMtpStorageTypeRemovableRam = 4;

}  // namespace mtp
