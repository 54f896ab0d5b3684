#include "XML/library.h"

#include <memory>
#include <mutex>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/XMLException.hpp>
#include <xercesc/util/XMLUni.hpp>

#include "XML/error.h"
#include "XML/impl/memory_manager.h"
#include "plat/property_list.h"

namespace xml {

namespace {

// Bytes at the peak. Giving back as much is worth another start of the parser library.
constexpr std::uint64_t cMemoryWorthFreeing = 10'000'000;

// A document's tree lies in blocks that grow from the first size to the biggest. A bigger piece
// gets a block of its own; any other must fit into the first block.
constexpr XMLSize_t cFirstBlock = 1344;
constexpr XMLSize_t cBiggestBlock = 0x80000;
constexpr XMLSize_t cBiggestPiece = 1024;

// The parser library, running.
class ParserLibWrapper_t {
public:
    ParserLibWrapper_t() {
        try {
            xercesc::XMLPlatformUtils::Initialize(cFirstBlock, cBiggestBlock, cBiggestPiece,
                                                  xercesc::XMLUni::fgXercescDefaultLocale, nullptr,
                                                  nullptr, &mMemory);
        } catch (const xercesc::XMLException& error) {
            ConvertXmlException(error, {});
        }
    }
    ~ParserLibWrapper_t() {
        try {
            xercesc::XMLPlatformUtils::Terminate();
        } catch (...) {  // nobody can do anything about it
        }
    }

    std::uint64_t PeakMemory() const { return mMemory.Peak(); }

private:
    MemoryManager_t mMemory;
};

// Present while the parser library runs. Never destroyed: documents may outlive static objects.
std::unique_ptr<ParserLibWrapper_t>& ParserLibWrapper() {
    static auto& holder = *new std::unique_ptr<ParserLibWrapper_t>;
    return holder;
}

}  // namespace

std::uint64_t Lib_t::mInstanceCount = 0;

Lib_t::Lib_t() {
    const std::scoped_lock lock(plat::ParserLibraryMutex());
    if (!ParserLibWrapper()) {
        ParserLibWrapper() = std::make_unique<ParserLibWrapper_t>();
    }
    ++mInstanceCount;
}

Lib_t::~Lib_t() {
    const std::scoped_lock lock(plat::ParserLibraryMutex());
    --mInstanceCount;
    if (mInstanceCount == 0 && ParserLibWrapper()->PeakMemory() > cMemoryWorthFreeing) {
        ParserLibWrapper().reset();
    }
}

}  // namespace xml
