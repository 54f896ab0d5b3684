#pragma once

#include <string>

namespace iox {
class Channel_t;
}
namespace udb {
class Database_t;
}

namespace dxh {

class XferTypes_t;

// After a transfer with a unit: what the one side has of the wanted types and the other can't take,
// as a text for the user. Empty when that is nothing.
std::wstring LeftOutOfSending(const udb::Database_t& database, const XferTypes_t& wanted,
                              const iox::Channel_t& channel);
std::wstring LeftOutOfReceiving(const XferTypes_t& wanted, const iox::Channel_t& channel);
std::wstring CategoriesLeftOut(const iox::Channel_t& channel);  // when only they are received

}  // namespace dxh
