#pragma once

#include <string>

#include "UDB/values/name.h"

namespace udb {

// What a record is filed under in the database.
class Key_t {
public:
    virtual ~Key_t() = default;

    virtual const Name_t& Name() const = 0;
    virtual std::wstring String() const = 0;  // for messages: "Waypoint: Home"

protected:
    Key_t() = default;
    Key_t(const Key_t&) = default;
    Key_t& operator=(const Key_t&) = default;
};

}  // namespace udb
