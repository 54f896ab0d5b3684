#include "MTP/transport/transaction_manager.h"

#include "GLO/exception.h"
#include "WIN/debug_server.h"

namespace mtp {

void TransactionManager_t::Initialize(BulkPipes_t& pipes, std::chrono::milliseconds limit) {
    const win::SmartCriticalSection_t lock(mLock);
    mWorker.emplace(pipes, limit);
}

void TransactionManager_t::Shutdown() {
    const win::SmartCriticalSection_t lock(mLock);
    mWorker.reset();
    mTransactionCount = 0;
}

void TransactionManager_t::PerformTransaction(TransactionBase_t& transaction,
                                              TransferProgress_t& progress) {
    Perform(transaction, progress);
}

void TransactionManager_t::PerformTransaction(TransactionBase_t& transaction) {
    thr::Progress_t unwatched;
    Perform(transaction, unwatched);
}

void TransactionManager_t::Perform(TransactionBase_t& transaction, thr::Progress_t& progress) {
    const win::SmartCriticalSection_t lock(mLock);
    base::Assert(mWorker.has_value());
    transaction.Operation().transactionId = ++mTransactionCount;
    if (const std::error_code error = mWorker->Perform(transaction, progress)) {
        win::DebugServer().PrintLine("MTP Device Operation ", transaction.Operation().code,
                                     " failed with error code ", error.value());
        throw glo::CommunicationsError_t(__FILE__, __LINE__, {});
    }
}

std::optional<Bytes_t> Ask(TransactionManager_t& manager, std::uint16_t code,
                           TransactionBase_t::Parameters_t parameters) {
    DataTransaction_t transaction(Direction_t::FromDevice, code, parameters);
    manager.PerformTransaction(transaction);
    return transaction.IsOk() ? transaction.Data() : std::nullopt;
}

}  // namespace mtp
