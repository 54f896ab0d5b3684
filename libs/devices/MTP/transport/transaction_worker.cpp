#include "MTP/transport/transaction_worker.h"

#include <algorithm>
#include <limits>

#include "GLO/exception.h"
#include "MTP/data/data_stream.h"
#include "THR/progress.h"

namespace mtp {

namespace {

using Container_t = TransactionBase_t::Container_t;

constexpr std::size_t cLargestTransfer = 64 * 1024;
// An exchange that failed may have left containers in the pipe.
constexpr int cMostStalePackets = 2;
// A device answers when it has stored the whole file, perhaps on a slow card.
constexpr int cLimitsToStoreAFile = 6;
// Stands for any length that does not fit, so the end of such data can't be told.
constexpr std::uint32_t cUnknownLength = std::numeric_limits<std::uint32_t>::max();

std::error_code ProtocolError() {
    return std::make_error_code(std::errc::protocol_error);
}

// A packet that is shorter than a header gives type 0, which nobody waits for.
Container_t ContainerIn(std::span<const std::uint8_t> packet) {
    DataStream_t in(packet.first(std::min(packet.size(), BulkPipes_t::gcSmallestPacket)));
    Container_t container;
    in >> container.length >> container.type >> container.code >> container.transactionId;
    if (in.fail()) {
        return {};
    }
    std::size_t end = gcBulkDataHeaderSize;
    for (std::uint32_t& parameter : container.parameters) {
        end += sizeof parameter;
        if (end <= container.length) {
            in >> parameter;
        }
    }
    return container;
}

bool IsResponseTo(const Container_t& operation, const Container_t& container) {
    return container.type == gcUsbOpTypeResponse &&
           container.transactionId == operation.transactionId;
}

bool IsDataOf(const Container_t& operation, const Container_t& container) {
    return container.type == gcUsbOpTypeData && container.code == operation.code &&
           container.transactionId == operation.transactionId;
}

void Advance(thr::Progress_t& progress, std::size_t count) {
    try {
        progress.Increment(static_cast<std::uint32_t>(count));
    } catch (const glo::Terminate_t&) {  // a container that has begun must be finished
    }
}

}  // namespace

TransactionWorker_t::TransactionWorker_t(BulkPipes_t& pipes, std::chrono::milliseconds limit)
    : mPipes(pipes), mLimit(limit), mBuffer(cLargestTransfer) {
    for (const std::size_t size : {pipes.InPacketSize(), pipes.OutPacketSize()}) {
        base::Assert(size >= BulkPipes_t::gcSmallestPacket && size <= cLargestTransfer);
    }
}

std::error_code TransactionWorker_t::Perform(TransactionBase_t& transaction,
                                             thr::Progress_t& progress) {
    const bool sendsFile = transaction.Operation().code == gcMtpOpSendObject;
    mAnswerLimit = mLimit * (sendsFile ? cLimitsToStoreAFile : 1);
    std::error_code error = WriteOperation(transaction.Operation());
    const Direction_t direction = transaction.TransferDirection();
    if (!error && direction == Direction_t::ToDevice && transaction.SizeToSend()) {
        error = WriteData(transaction, progress);
    }
    if (!error) {
        error = direction == Direction_t::FromDevice ? ReadAnswer(transaction)
                                                     : ReadResponse(transaction);
    }
    mPipes.ClearStalls();
    return error;
}

std::error_code TransactionWorker_t::WriteOperation(const Container_t& operation) {
    PutInBuffer(operation);
    return mPipes.Write(Buffer(operation.length), mLimit);
}

// No empty packet follows data that fills its last one: the devices go by the length.
std::error_code TransactionWorker_t::WriteData(TransactionBase_t& transaction,
                                               thr::Progress_t& progress) {
    const Container_t& operation = transaction.Operation();
    const std::uint32_t size = *transaction.SizeToSend();
    PutInBuffer(
        {gcBulkDataHeaderSize + size, gcUsbOpTypeData, operation.code, operation.transactionId});

    const std::size_t packetSize = mPipes.OutPacketSize();
    std::size_t header = gcBulkDataHeaderSize;
    std::size_t room = mSplitHeaderData ? 0 : packetSize - header;
    std::size_t rest = size;
    do {
        const std::size_t count = std::min(rest, room);
        transaction.Give(Buffer(header + count).subspan(header));
        if (const auto error = mPipes.Write(Buffer(header + count), mLimit)) {
            return error;
        }
        Advance(progress, count);
        rest -= count;
        header = 0;
        room = cLargestTransfer / packetSize * packetSize;
    } while (rest > 0);
    return {};
}

// Data and then the response, or the response alone.
std::error_code TransactionWorker_t::ReadAnswer(TransactionBase_t& transaction) {
    const Container_t& operation = transaction.Operation();
    const auto isAnswer = [&](const Container_t& container) {
        return IsDataOf(operation, container) || IsResponseTo(operation, container);
    };
    Start_t start;
    std::error_code error = ReadStart(start);
    if (error || (error = Seek(isAnswer, start))) {
        return error;
    }
    if (IsResponseTo(operation, start.container)) {
        transaction.Response(start.container);
        return {};
    }
    error = ReadData(transaction, start);
    return error ? error : ReadResponse(transaction);
}

std::error_code TransactionWorker_t::ReadData(TransactionBase_t& transaction,
                                              const Start_t& start) {
    const std::size_t length = start.container.length;
    if (length < gcBulkDataHeaderSize) {
        return ProtocolError();
    }
    if (length == cUnknownLength) {
        return std::make_error_code(std::errc::file_too_large);
    }
    if (start.size == gcBulkDataHeaderSize && length > gcBulkDataHeaderSize &&
        transaction.TransactionType() == TransactionBase_t::TransactionType_t::Data) {
        mSplitHeaderData = true;
    }
    std::size_t count = std::min(start.size, length);
    transaction.Take(Buffer(count).subspan(gcBulkDataHeaderSize));
    for (std::size_t rest = length - count; rest > 0; rest -= count) {
        if (const auto error = ReadSome(rest, count)) {
            return error;
        }
        transaction.Take(Buffer(count));
    }
    transaction.TookAll();
    return {};
}

std::error_code TransactionWorker_t::ReadResponse(TransactionBase_t& transaction) {
    const auto isResponse = [&](const Container_t& container) {
        return IsResponseTo(transaction.Operation(), container);
    };
    Start_t start;
    std::error_code error = ReadStart(start);
    if (!error && start.size == 0) {  // it ends data that filled its last packet
        error = ReadStart(start);
    }
    if (error || (error = Seek(isResponse, start))) {
        return error;
    }
    transaction.Response(start.container);
    return {};
}

// Goes on from the packet in `start` to the first that is wanted. Before it gives up it reads one
// more, which leaves that much less for the next transaction to skip.
template <typename Test>
std::error_code TransactionWorker_t::Seek(Test isWanted, Start_t& start) {
    for (int stale = 0; stale <= cMostStalePackets; ++stale) {
        if (isWanted(start.container)) {
            return {};
        }
        if (const auto error = ReadStart(start)) {
            return error;
        }
    }
    return ProtocolError();
}

std::error_code TransactionWorker_t::ReadStart(Start_t& start) {
    const auto error = mPipes.Read(Buffer(mPipes.InPacketSize()), mAnswerLimit, start.size);
    start.container = error ? Container_t() : ContainerIn(Buffer(start.size));
    return error;
}

// Gives 1 to `rest` bytes; a surplus is dropped. It asks for no packet beyond the last of the rest,
// or the response would land in the data.
std::error_code TransactionWorker_t::ReadSome(std::size_t rest, std::size_t& count) {
    const std::size_t packetSize = mPipes.InPacketSize();
    const std::size_t packets =
        std::min((rest + packetSize - 1) / packetSize, cLargestTransfer / packetSize);
    const auto end = std::chrono::steady_clock::now() + mLimit;
    do {
        if (const auto error = mPipes.Read(Buffer(packets * packetSize), mLimit, count)) {
            return error;
        }
        if (count > 0) {
            count = std::min(count, rest);
            return {};
        }
    } while (std::chrono::steady_clock::now() < end);
    return std::make_error_code(std::errc::timed_out);
}

void TransactionWorker_t::PutInBuffer(const Container_t& container) {
    DataStream_t out;
    out << container.length << container.type << container.code << container.transactionId;
    for (const std::uint32_t parameter : container.parameters) {
        out << parameter;
    }
    std::ranges::copy(out.Bytes(), mBuffer.begin());
}

}  // namespace mtp
