#pragma once

// For the headers of records, which only name the documents that they are read from and written to.
namespace doc {

class Input_t;
class Output_t;

}  // namespace doc
