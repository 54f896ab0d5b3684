#pragma once

#include <chrono>
#include <system_error>

#include "MTP/transport/bulk_pipes.h"
#include "MTP/transport/transaction.h"

namespace thr {
class Progress_t;
}

namespace mtp {

// Turns transactions into packets and back, for a TransactionManager_t.
class TransactionWorker_t {
public:
    TransactionWorker_t(BulkPipes_t& pipes, std::chrono::milliseconds limit);

    // Besides the errors of the pipes there is `protocol_error`, for packets that make no sense.
    std::error_code Perform(TransactionBase_t& transaction, thr::Progress_t& progress);

private:
    using Container_t = TransactionBase_t::Container_t;

    // The first packet of a container; its bytes are in the buffer.
    struct Start_t {
        Container_t container;
        std::size_t size = 0;
    };

    std::error_code WriteOperation(const Container_t& operation);
    std::error_code WriteData(TransactionBase_t& transaction, thr::Progress_t& progress);
    std::error_code ReadAnswer(TransactionBase_t& transaction);
    std::error_code ReadData(TransactionBase_t& transaction, const Start_t& start);
    std::error_code ReadResponse(TransactionBase_t& transaction);

    template <typename Test>
    std::error_code Seek(Test isWanted, Start_t& start);
    std::error_code ReadStart(Start_t& start);
    std::error_code ReadSome(std::size_t rest, std::size_t& count);
    void PutInBuffer(const Container_t& container);
    std::span<std::uint8_t> Buffer(std::size_t size) { return std::span(mBuffer).first(size); }

    BulkPipes_t& mPipes;
    std::chrono::milliseconds mLimit;
    std::chrono::milliseconds mAnswerLimit{};  // until the present transaction's answer begins
    Bytes_t mBuffer;
    // The device sends the header of its data in a packet of its own, and expects the same of us.
    bool mSplitHeaderData = false;
};

}  // namespace mtp
