#pragma once

#include "DOC/fwd.h"

// The database files of the versions 1.00 to 1.43. Their layout is not known, so both classes throw
// doc::InvalidVersionException_t with PreviousVersionMessage().
namespace udb {

class Database_t;

class Import100to143_t {
public:
    explicit Import100to143_t(Database_t&) {}
    void read(doc::Input_t& in);
};

class Export100to143_t {
public:
    explicit Export100to143_t(const Database_t&) {}
    doc::Output_t& write(doc::Output_t& out);
};

}  // namespace udb
