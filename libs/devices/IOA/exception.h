#pragma once

#include "IOL/exception.h"

// The errors of the application layer.
namespace ioa {

class Exception_t : public iol::Exception_t {
public:
    using iol::Exception_t::Exception_t;
};

// The unit's protocols are unknown: it sends no list, and the tables don't name it.
class InvalidProtocolInformation_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The unit could not work out the checksum of a region.
class ChecksumFailed_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

class ProtocolNotSupportedException_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// There is no record layout for what was to be sent or received.
class DataTypeNotFound_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

}  // namespace ioa
