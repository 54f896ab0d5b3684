#include "MTP/transport/transaction.h"

#include <algorithm>

#include "FIL/file.h"
#include "MTP/exception.h"

namespace mtp {

TransactionBase_t::TransactionBase_t(TransferDirection_t direction, std::uint16_t code,
                                     Parameters_t parameters, TransactionType_t type)
    : mType(type), mDirection(direction) {
    base::Assert(parameters.size() <= mOperation.parameters.size());
    mOperation.length = static_cast<std::uint32_t>(gcBulkDataHeaderSize +
                                                   parameters.size() * sizeof(std::uint32_t));
    mOperation.type = gcUsbOpTypeCommand;
    mOperation.code = code;
    std::ranges::copy(parameters, mOperation.parameters.begin());
}

std::optional<std::uint32_t> DataTransaction_t::SizeToSend() const {
    return mData ? std::optional(static_cast<std::uint32_t>(mData->size())) : std::nullopt;
}

void DataTransaction_t::Give(std::span<std::uint8_t> piece) {
    std::ranges::copy(std::span(*mData).subspan(mGiven, piece.size()), piece.begin());
    mGiven += piece.size();
}

void DataTransaction_t::Take(std::span<const std::uint8_t> piece) {
    mArrived.insert(mArrived.end(), piece.begin(), piece.end());
}

FileTransaction_t::FileTransaction_t(fil::FileIntf_t& file, TransferDirection_t direction,
                                     std::uint16_t code, Parameters_t parameters)
    : TransactionBase_t(direction, code, parameters, TransactionType_t::File),
      mFile(file),
      mSize(static_cast<std::uint32_t>(RestOf(file))) {}

void FileTransaction_t::ThrowFileError() const {
    if (mFileError) {
        std::rethrow_exception(mFileError);
    }
}

template <typename Function>
void FileTransaction_t::UseFile(Function use) {
    try {
        if (!mFileError) {
            use();
        }
    } catch (const base::except::Exception_t&) {
        mFileError = std::current_exception();
    }
}

void FileTransaction_t::Give(std::span<std::uint8_t> piece) {
    UseFile([&] {
        if (mFile.Read(piece.data(), piece.size()) != piece.size()) {
            throw Exception_t(__FILE__, __LINE__, L"The file became shorter while it was sent");
        }
    });
}

void FileTransaction_t::Take(std::span<const std::uint8_t> piece) {
    UseFile([&] { mFile.Write(piece.data(), piece.size()); });
}

std::uint64_t RestOf(const fil::FileIntf_t& file) {
    const std::uint64_t size = file.Size();
    return size - std::min(size, file.CurrentPosition());
}

}  // namespace mtp
