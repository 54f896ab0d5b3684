#pragma once

#include <boost/pool/pool.hpp>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <mutex>
#include <xercesc/framework/MemoryManager.hpp>

#include "XML/xerces.h"

namespace xml {

// The memory of the parser library. Small blocks come from pools. A document that wants more than a
// gigabyte is refused by the parser library's OutOfMemoryException.
class MemoryManager_t : public xercesc::MemoryManager {
public:
    MemoryManager_t();

    xercesc::MemoryManager* getExceptionMemoryManager() override;
    void* allocate(XMLSize_t size) override;
    void deallocate(void* memory) override;

    std::uint64_t Peak() const;  // the most bytes that were in use at once

private:
    mutable std::mutex mMutex;
    std::uint64_t mCurrent = 0;  // bytes in use
    std::deque<boost::pool<>> mPools;
    std::uint64_t mAllowance = 0;  // above the limit, for the parser to report the error with
    std::uint64_t mPeak = 0;
};

}  // namespace xml
