#pragma once

#include "base/files/file_error.h"

// Each error is built with the place of the throw and a path.
namespace zip {

// A file that was to be packed is missing.
class InvalidFileException_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

class FileAlreadyExistsException_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

class WriteException_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

// The file is no archive, is damaged, or unpacks to more than it may.
class InvalidArchiveException_t : public base::file::Exception_t {
public:
    using Exception_t::Exception_t;
};

}  // namespace zip
