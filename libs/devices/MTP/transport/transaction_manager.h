#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "MTP/transport/transaction.h"
#include "MTP/transport/transaction_worker.h"
#include "THR/progress.h"
#include "WIN/lock.h"

namespace mtp {

using TransferProgress_t = thr::PhasedProgress_t<thr::TransferPhase_t>;

// Numbers the transactions of one device from 1 and performs them, one at a time and on the calling
// thread. Any thread may call.
class TransactionManager_t {
public:
    // The time for each transfer. The answer to a file that was sent may take six times as long.
    static constexpr std::chrono::seconds gcTimeLimit{10};

    // The pipes must live until `Shutdown`.
    void Initialize(BulkPipes_t& pipes, std::chrono::milliseconds limit = gcTimeLimit);
    void Shutdown();

    // Throws glo::CommunicationsError_t when the exchange fails; a response that refuses is no
    // failure. The progress counts the bytes of data that are sent.
    void PerformTransaction(TransactionBase_t& transaction, TransferProgress_t& progress);
    void PerformTransaction(TransactionBase_t& transaction);

private:
    void Perform(TransactionBase_t& transaction, thr::Progress_t& progress);

    std::uint32_t mTransactionCount = 0;
    win::CriticalSection_t mLock;
    std::optional<TransactionWorker_t> mWorker;
};

// Performs an operation that answers with data. Nothing when the device refuses or sends none.
std::optional<Bytes_t> Ask(TransactionManager_t& manager, std::uint16_t code,
                           TransactionBase_t::Parameters_t parameters = {});

}  // namespace mtp
