#pragma once

#include <array>
#include <cstdint>
#include <exception>
#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "MTP/codes.h"

namespace fil {
class FileIntf_t;
}

namespace mtp {

using Bytes_t = std::vector<std::uint8_t>;

// A command, perhaps data in one direction, and the device's response. It is performed once, by a
// TransactionManager_t; judging the response is left to the caller.
class TransactionBase_t {
public:
    // What a command and a response both hold. The length counts the header and the parameters
    // that are there; the others are 0.
    struct Container_t {
        std::uint32_t length = 0;
        std::uint16_t type = 0;
        std::uint16_t code = 0;
        std::uint32_t transactionId = 0;
        std::array<std::uint32_t, 5> parameters = {};
    };
    using Operation_t = Container_t;
    using Response_t = Container_t;
    using Parameters_t = std::initializer_list<std::uint32_t>;

    enum class TransferDirection_t { FromDevice = 0, ToDevice = 1, None = 2 };
    enum class TransactionType_t { Data = 0, File = 1 };

    virtual ~TransactionBase_t() = default;

    Operation_t& Operation() { return mOperation; }
    const Response_t& Response() const { return mResponse; }  // all 0 until one has come
    void Response(const Response_t& response) { mResponse = response; }
    bool IsOk() const { return mResponse.code == gcMtpRespOk; }
    TransferDirection_t TransferDirection() const { return mDirection; }
    TransactionType_t TransactionType() const { return mType; }

    // The data phase, piece by piece. It never throws: a container that is left unfinished would
    // confuse all later transactions.
    virtual std::optional<std::uint32_t> SizeToSend() const = 0;  // nothing: no data phase
    virtual void Give(std::span<std::uint8_t> piece) = 0;
    virtual void Take(std::span<const std::uint8_t> piece) = 0;
    virtual void TookAll() = 0;

protected:
    TransactionBase_t(TransferDirection_t direction, std::uint16_t code, Parameters_t parameters,
                      TransactionType_t type);

private:
    Operation_t mOperation;
    Response_t mResponse;
    TransactionType_t mType;
    TransferDirection_t mDirection;
};

using Direction_t = TransactionBase_t::TransferDirection_t;

// A transaction whose data is in memory.
class DataTransaction_t : public TransactionBase_t {
public:
    DataTransaction_t(TransferDirection_t direction, std::uint16_t code,
                      Parameters_t parameters = {})
        : TransactionBase_t(direction, code, parameters, TransactionType_t::Data) {}

    // Data from the device is there only when all of it has come.
    const std::optional<Bytes_t>& Data() const { return mData; }
    void Data(Bytes_t bytes) { mData = std::move(bytes); }

    std::optional<std::uint32_t> SizeToSend() const override;
    void Give(std::span<std::uint8_t> piece) override;
    void Take(std::span<const std::uint8_t> piece) override;
    void TookAll() override { mData = std::move(mArrived); }

private:
    std::optional<Bytes_t> mData;
    std::size_t mGiven = 0;
    Bytes_t mArrived;
};

// A transaction whose data is the rest of an open file, of less than gcTooLargeSize bytes, or is
// written to one. When the file fails, the data phase goes on without it: call `ThrowFileError`
// afterwards.
class FileTransaction_t : public TransactionBase_t {
public:
    FileTransaction_t(fil::FileIntf_t& file, TransferDirection_t direction, std::uint16_t code,
                      Parameters_t parameters = {});

    fil::FileIntf_t& File() const { return mFile; }
    bool HasTakenAll() const { return mHasTakenAll; }
    void ThrowFileError() const;

    std::optional<std::uint32_t> SizeToSend() const override { return mSize; }
    void Give(std::span<std::uint8_t> piece) override;
    void Take(std::span<const std::uint8_t> piece) override;
    void TookAll() override { mHasTakenAll = true; }

private:
    template <typename Function>
    void UseFile(Function use);

    fil::FileIntf_t& mFile;
    std::uint32_t mSize;
    bool mHasTakenAll = false;
    std::exception_ptr mFileError;
};

// The bytes between the position of a file and its end.
std::uint64_t RestOf(const fil::FileIntf_t& file);

}  // namespace mtp
