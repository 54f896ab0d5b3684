#pragma once

#include <string>
#include <utility>
#include <vector>

#include "DOC/fwd.h"

namespace udb {

// The web links of a record, in order. Documents before version 109 hold only the first one, and
// those before 106 none.
class Links_t : public std::vector<std::wstring> {
public:
    Links_t() = default;
    explicit Links_t(std::vector<std::wstring> links) : vector(std::move(links)) {}

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;
};

}  // namespace udb
